import { browserChecks } from '../../../common/dom/browserChecks';
import { BoxHistory } from '../../../common/dom/undo/BoxHistory';
import { browserStep, historyKey } from '../../../common/dom/undo/historyKeys';
import { convertDomToDarkMode, convertDomToLightMode } from '../colours/darkmode';
import type { Editor } from '../editor/Editor';
import { BasePlugin } from '../plugins/BasePlugin';
import { scrollSelectionIntoView } from '../range/scrollSelectionIntoView';
import { isDarkmodeEnabled } from '../store/dravoStoreSelectors';
import { ChangeHistory } from './ChangeHistory';
import { WritingPlace } from './WritingPlace';

/** A pause in writing ends a step. */
const pause = 1000;

/** Keeps the field's history, also in view mode, and steps through it for "+undo" and "+redo". */
export class UndoRedo extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  readonly boxes = new BoxHistory();
  private history?: ChangeHistory;
  private timer?: ReturnType<typeof setTimeout>;
  /** Commands that run within commands: together they are one step. */
  private running = 0;
  private steps = 0;
  readonly place = new WritingPlace();
  private room: 'being made' | 'made' | null = null;
  private hasDeleted = false;
  /** What is deleted letter by letter is one step: a key held down would soon push all others out of the history. */
  private deletesOn = false;
  /** A command runs while a word is composed. Only if it changes the note it parts the word from what follows. */
  private isWordWhole = false;

  constructor() {
    super('UndoRedo');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    this.history = new ChangeHistory(editor.field);
    this.history.isDark = isDarkmodeEnabled();
    editor.listen(document, 'beforeinput', event => this.takeBrowserStep(event), true);
    this.boxes.follow(
      (...given) => editor.listen(...given),
      command => editor.execCommand(command),
    );
    // WebKit deletes what a word will replace before it tells that the word begins.
    let isReplacing = false;
    editor.listen(editor.field, 'beforeinput', (event: InputEvent) => {
      isReplacing = event.inputType === 'deleteByComposition';
      if (!event.inputType.startsWith('delete')) this.hasDeleted = false;
      // The keyboard selects the word that it corrects: brought back so, the next letter would delete it.
      const isCorrected = event.inputType === 'insertReplacementText';
      if (isReplacing || this.place.isNew(event, editor.config.implicitBackspace))
        editor.dispatchEvent('newstep', { isCorrected });
      this.updateUndoCursorPosition(isCorrected);
    });
    // Once all who follow the input have placed the caret.
    editor.listen(window, 'input', () => this.place.note());
    editor.on('newstep', () => this.updateCurrentState_());
    editor.listen(editor.field, 'compositionstart', () => isReplacing || this.updateCurrentState_());
    editor.on('beforechange', () => {
      if (this.isWordWhole && !this.goesOn) this.history?.record();
      else this.updateCurrentState_();
      this.isWordWhole = false;
      // A column follows the pointer for a while: the pause after the last letter doesn't part that.
      if (!this.goesOn) clearTimeout(this.timer);
    });
    editor.on('beforeexeccommand', ({ command, value }) => {
      const deletes = command === 'delete' && value === undefined;
      this.deletesOn = deletes && this.hasDeleted && !this.place.isLeft();
      this.hasDeleted = deletes;
      if (!this.running && editor.context.isComposing) this.isWordWhole = true;
      else this.updateCurrentState_();
      this.running += 1;
    });
    editor.on('afterexeccommand', () => {
      this.running -= 1;
      if (!this.isWordWhole) this.updateCurrentState_();
      else if (!this.running) this.isWordWhole = false;
      // A shared note keeps steps of its own, and asks only once it hears of this, too.
      queueMicrotask(() => {
        this.deletesOn = false;
      });
      this.place.note();
    });
    editor.on('change', ({ isByOthers }) => {
      if (this.room === 'made') this.room = null;
      if (!isByOthers) this.place.note();
      this.history?.markChanged();
      clearTimeout(this.timer);
      this.timer = setTimeout(() => {
        this.room = null;
        // Who looks for the right sign has not ended the word.
        if (!editor.context.isComposing) this.updateCurrentState_();
      }, pause);
    });
  }

  override unregisterFieldObject(): void {
    clearTimeout(this.timer);
    this.history?.stop();
    super.unregisterFieldObject();
  }

  /** The browser keeps steps of its own, which know nothing of commands, and reach back into other notes. */
  private takeBrowserStep(event: InputEvent): void {
    const command = browserStep(event);
    if (!command || !this.editor?.field.contains(event.target as Node)) return;
    event.preventDefault();
    this.editor.execCommand(command);
  }

  /** The browser tells of these keys only while it has a step of its own to take. */
  override handleKeyboardShortcut(event: KeyboardEvent): boolean {
    const command = historyKey(event);
    // A host that takes the keys itself sends the command.
    if (!command || event.defaultPrevented) return false;
    this.editor?.execCommand(command);
    return true;
  }

  override isSupportedCommand(name: string): boolean {
    return name === '+undo' || name === '+redo';
  }

  override isSilentCommand(): boolean {
    return true;
  }

  override execCommandInternal(name: string): boolean {
    const { history, editor } = this;
    if (editor?.readOnly) return false;
    this.room = null;
    const isStepped = Boolean(name === '+undo' ? history?.undo() : history?.redo());
    if (isStepped) {
      editor?.dispatchChange();
      // The step back is in the history already.
      history?.record();
      this.followDarkmode();
      if (editor?.context.isComposing) this.partWord();
      editor?.dispatchSelectionChangeEvent();
      if (editor) scrollSelectionIntoView(editor);
    }
    return isStepped;
  }

  override queryCommandValue(name: string): boolean {
    return Boolean(name === '+undo' ? this.history?.canUndo() : this.history?.canRedo());
  }

  /**
   * Safari's engine knows the place of a composed word by counting the letters of its text: what is left of one that was
   * taken back would be written over those behind the caret. They get a text of their own.
   */
  private partWord(): void {
    const { focusNode: text, focusOffset } = document.getSelection()!;
    if (!browserChecks.isWebKit || !(text instanceof Text) || focusOffset === text.length) return;
    text.splitText(focusOffset);
    this.history?.record();
  }

  /** Gives the content the page's colours where it has the others. That is neither a change nor a step. */
  followDarkmode(): void {
    const { history, editor } = this;
    const isDark = isDarkmodeEnabled();
    if (!history || !editor || history.isDark === isDark) return;
    history.record();
    history.isDark = isDark;
    if (isDark) convertDomToDarkMode(editor.field);
    else convertDomToLightMode(editor.field);
    editor.execCommand('forceRenderResource');
    history.record();
  }

  updateUndoCursorPosition(atEnd?: boolean): void {
    if (!this.running && !this.goesOn) this.history?.noteCaret(atEnd);
  }

  /** The content is the base state: nothing before it can come back. */
  refreshCurrentState(): void {
    clearTimeout(this.timer);
    this.history?.clear();
  }

  /** All that the function changes, by commands too, is taken back at once. */
  asOneStep<Result>(change: () => Result): Result {
    this.editor?.dispatchEvent('newstep');
    return this.endStepWith(change);
  }

  /** What the function changes is taken back together with what has changed since the last step. */
  endStepWith<Result>(change: () => Result): Result {
    this.running += 1;
    this.steps += 1;
    try {
      return change();
    } finally {
      this.running -= 1;
      this.steps -= 1;
      this.history?.markChanged();
      this.updateCurrentState_();
    }
  }

  /** The function deletes what the text that is coming will replace: both are one step. False: it did nothing. */
  makeRoom(change: () => boolean): boolean {
    if (this.room === 'being made') return change();
    this.editor?.dispatchBeforeChange();
    this.room = 'being made';
    let isMade = false;
    try {
      isMade = change();
    } finally {
      this.room = isMade ? 'made' : null;
    }
    return isMade;
  }

  /** Whether the running step goes on, whatever else begins. */
  get goesOn(): boolean {
    return this.room !== null || this.deletesOn;
  }

  /** Within a function whose changes are one step. */
  get isWithinStep(): boolean {
    return this.steps > 0;
  }

  unrecorded(draw: () => void): void {
    const taken = this.editor?.context.copyPaste.taken;
    this.history?.unrecorded(() => (taken ? taken.unrecorded(draw) : draw()));
  }

  /** For what the editor does by itself some time after a change. */
  tidyUp(change: () => void): void {
    if (!this.history || this.running || this.goesOn) change();
    else this.history.tidyUp(change);
  }

  /** Makes what was written so far a step. */
  updateCurrentState_(): void {
    if (!this.running && !this.goesOn) this.history?.record();
  }
}
