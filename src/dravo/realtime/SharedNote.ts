import { Doc, type Transaction } from 'yjs';
import { remoteOrigin } from '../../common/collab/syncMessages';
import type { Untie } from '../../common/note/NoteLife';
import type { Editor } from '../base/editor/Editor';
import type { ChangeKind } from '../base/editor/RealtimeLayer';
import { asideTag } from '../base/field/ChangeHistory';
import { ReadingPlace } from '../base/range/ReadingPlace';
import { scrollSelectionIntoView } from '../base/range/scrollSelectionIntoView';
import { Connector, type Refusal } from './connection/Connector';
import { DomBinding, firstVersionOf } from './DomBinding';
import { UnsentWork } from './UnsentWork';

export interface SharedNoteListener {
  /** The page shows the shared note from now on. */
  joined(): void;
  /** Others' changes, or an undo's, have been drawn into these children of the field. */
  drawn(nodes: ChildNode[]): void;
  /** The page no longer follows the note, and must take no more input. */
  stopped(reason: Refusal | 'failed', error?: unknown): void;
}

/** So long the service may take to store a change before the page keeps it too. */
const patience = 1000;

/** Safari's engine moves what one reads when lines come or go above it. */
const holdsReadingPlace = CSS.supports('overflow-anchor: auto');

/** How often the page looks whether a drag is over. */
const dragPause = 50;

/** A note that several people write in: its document, the connection, and when the page is read and drawn. */
export class SharedNote {
  readonly doc = new Doc();
  readonly connector: Connector;
  /** From the first contact with the service on. */
  binding?: DomBinding;
  /** The last change of the page was somebody else's. */
  changedByOthers = false;
  private cancelDrawing?: Untie;
  private keeping?: Untie;
  private readonly unsent: UnsentWork;
  /** The note before this person's changes, until it is joined. */
  private loaded: readonly ChildNode[];
  /** Within a command the page passes through states that nobody means. */
  private runningCommands = 0;
  /** What comes next is taken back for itself. */
  private isStepDue = false;

  constructor(
    private readonly editor: Editor,
    loaded: readonly ChildNode[],
    private readonly listener: SharedNoteListener,
  ) {
    this.unsent = new UnsentWork(editor, this.doc);
    this.loaded = this.unsent.baseOf(loaded);
    this.connector = new Connector(editor, this.doc, {
      firstVersion: () => firstVersionOf(editor, this.loaded),
      synced: () => this.binding ?? this.join(),
      saved: () => this.unsent.forget(),
      refused: reason => this.stop(reason),
    });
    editor.life.onEnd(() => this.binding?.destroy());
    editor.on('change', () => this.keepSoon());
    editor.life.beforeEnd(() => this.keep());
    editor.listen(window, 'pagehide', () => this.keep());
    // In the background timers rest, and an app may be ended there without a word.
    editor.listen(document, 'visibilitychange', () => document.hidden && this.keep());
  }

  private keepSoon(): void {
    const { editor } = this;
    // A connected service is about to store it itself.
    const delay = editor.context.realtime.connected ? patience : 100;
    this.keeping ??= editor.life.setTimeout(() => this.keep(), delay);
  }

  private keep(): void {
    this.keeping?.();
    this.keeping = undefined;
    if (this.editor.context.realtime.saved) return;
    this.write();
    if (this.binding) this.unsent.keepChanges();
    else if (this.loaded.length) this.unsent.keepBase(this.loaded);
  }

  private join(): void {
    const { editor } = this;
    const binding = new DomBinding(editor, this.doc);
    this.binding = binding;
    binding.onDrawn = nodes => this.listener.drawn(nodes);
    binding.onMutation = () => this.write();
    binding.onBehind = () => this.drawSoon();
    this.unsent.restore();
    this.attempt(() => binding.start(this.loaded));
    // From now on they are changes of the document, and not to be found in the host's copy again.
    if (!this.connector.isSaved) this.unsent.keepChanges();
    else if (this.binding) this.unsent.forgetBase();
    this.draw();
    this.loaded = [];
    if (!this.binding) return;
    this.doc.on('afterTransaction', ({ origin, changed }: Transaction) => {
      if (origin !== remoteOrigin || !changed.size) return;
      binding.isBehind = true;
      this.drawSoon();
    });
    this.followSteps();
    editor.listen(editor.field, 'compositionend', () => this.drawSoon());
    editor.on('change', () => {
      this.changedByOthers = false;
      // Which tasks a list has is kept beside the page.
      for (const list of editor.field.getElementsByClassName('tasklist')) binding.touch(list);
      queueMicrotask(() => this.write());
    });
    this.listener.joined();
  }

  private followSteps(): void {
    const { editor } = this;
    const endStep = () => {
      this.binding?.replaced.clear();
      this.beginChange(true);
    };
    const replaceSelected = () => this.attempt(binding => binding.replaceSelected());
    // WebKit deletes what a word will replace before it tells that the word begins.
    let isReplacing = false;
    const beginWord = () => {
      if (!isReplacing) endStep();
      replaceSelected();
    };
    const beginInput = ({ inputType }: InputEvent) => {
      isReplacing = inputType === 'deleteByComposition';
      this.beginChange(isReplacing);
      // What a running composition selects is its own.
      if (inputType === 'insertText') replaceSelected();
    };
    editor.listen(editor.field, 'compositionstart', beginWord, true);
    editor.listen(editor.field, 'beforeinput', beginInput, true);
    editor.on('newstep', ({ isCorrected }) => this.beginChange(true, Boolean(isCorrected)));
    editor.on('beforechange', endStep);
    editor.on('beforeexeccommand', () => {
      endStep();
      this.runningCommands++;
    });
    editor.on('afterexeccommand', () => {
      // The note may have been joined within a command.
      this.runningCommands = Math.max(this.runningCommands - 1, 0);
      endStep();
    });
  }

  private beginChange(isNewStep: boolean, isCorrected = false): void {
    const { undoRedo } = this.editor;
    this.changedByOthers = false;
    if (this.runningCommands) return;
    this.isStepDue ||= isNewStep;
    if (undoRedo?.isWithinStep) return;
    this.attempt(binding => {
      binding.write();
      if (this.isStepDue && !undoRedo?.goesOn) binding.history.endStep();
      this.isStepDue = false;
      binding.history.selection = binding.selectionAnchors(isCorrected);
    });
  }

  private write(kind?: ChangeKind): void {
    this.attempt(binding => binding.write(kind));
  }

  change<Result>(kind: ChangeKind, run: () => Result): Result {
    this.write();
    this.runningCommands++;
    try {
      return run();
    } finally {
      this.runningCommands--;
      this.write(kind);
    }
  }

  /** A burst of changes is drawn once. */
  private drawSoon(delay = 0): void {
    this.cancelDrawing ??= this.editor.life.setTimeout(() => {
      this.cancelDrawing = undefined;
      const { field, context } = this.editor;
      const { nativeDrag, dragStartedInNote } = context.dragState;
      // The browser carries a copy from the drag's start: the drop would delete what was drawn in since. So would an
      // Enter for which the caret stands aside.
      if ((nativeDrag && dragStartedInNote) || field.getElementsByTagName(asideTag).length)
        this.drawSoon(dragPause);
      else this.draw();
    }, delay);
  }

  private draw(): void {
    const { editor } = this;
    const place = holdsReadingPlace ? undefined : new ReadingPlace(editor.field);
    place?.note();
    const writeOn = editor.undoRedo?.place.hold();
    if (!editor.caretFormat.keep(() => this.attempt(binding => binding.draw()))) return;
    writeOn?.();
    place?.restore();
    editor.dispatchChange(true);
    this.changedByOthers = true;
  }

  /** The host saves. */
  settle(): void {
    if (this.loaded.length) {
      this.unsent.noteCopy();
      this.keep();
    }
    const { context, caretFormat } = this.editor;
    const { nativeDrag, dragStartedInNote } = context.dragState;
    if (this.runningCommands || context.isComposing || (nativeDrag && dragStartedInNote)) return;
    caretFormat.keep(() => {
      this.draw();
      this.attempt(binding => binding.settle());
    });
  }

  holdSelection(): (() => void) | undefined {
    this.write();
    const anchors = this.attempt(binding => binding.lastingAnchors());
    return (
      anchors &&
      (() => {
        this.write();
        this.attempt(binding => binding.select(anchors));
      })
    );
  }

  can(direction: 'undo' | 'redo'): boolean {
    return this.attempt(binding => binding.history.can(direction)) ?? false;
  }

  step(direction: 'undo' | 'redo'): boolean {
    const { editor } = this;
    const isStepped = this.attempt(binding => {
      binding.write();
      let step = binding.history.step(direction);
      const isStepped = step !== null;
      // What others have done since may leave nothing to see of a step. A composed line is drawn later.
      while (step && !binding.draw() && !editor.context.isComposing) step = binding.history.step(direction);
      if (step?.selection) binding.select(step.selection);
      return isStepped;
    });
    if (!isStepped) return false;
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    scrollSelectionIntoView(editor);
    return true;
  }

  /** A page that has failed to read or draw would take words that it never sends. */
  private attempt<Result>(work: (binding: DomBinding) => Result): Result | undefined {
    if (!this.binding || this.editor.life.isOver) return;
    try {
      return work(this.binding);
    } catch (error) {
      this.connector.close();
      this.editor.context.realtime.saved = false;
      this.stop('failed', error);
    }
  }

  private stop(reason: Refusal | 'failed', error?: unknown): void {
    this.binding?.destroy();
    this.binding = undefined;
    this.listener.stopped(reason, error);
  }
}
