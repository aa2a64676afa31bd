import type { Untie } from '../../../common/note/NoteLife';
import { closest, endContent } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { allChanges, takeBack } from '../../base/field/ChangeHistory';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { equal, type RangePoint, selectFromInfo, selectRange } from '../../base/range/rangePoints';

/** Unlike a range, these stay as they are when the note changes. */
type Ends = [start: RangePoint, end: RangePoint];

/** The note as it was before a backspace: where the selection stood, and what has changed since. */
interface Snapshot {
  ends: Ends;
  changes: MutationRecord[];
}

const structures = 'vq-table, table, ul, ol, blockquote, .vq-code, .vq-media, .vq-crypt, magic-drawing';

const endsOf = (range: Range): Ends => [
  { container: range.startContainer, offset: range.startOffset },
  { container: range.endContainer, offset: range.endOffset },
];

/** Whether a backspace there may need one of the command's rules. */
function isDelicate({ collapsed, startContainer, startOffset }: Range, field: Node): boolean {
  if (!collapsed) return true;
  if (startOffset > 0) return false;
  let at = startContainer;
  while (at !== field && !at.previousSibling) at = at.parentNode!;
  const before = at === field ? null : endContent(at.previousSibling!);
  return [startContainer, before].some(node => closest(node, structures));
}

/**
 * Some keyboards name no key, and tell of a backspace only when it can't be stopped any more. Where the
 * browser's deletion may have broken something, it is taken back and made again by the command.
 */
export class ImplicitBackspace extends BasePlugin {
  private readonly observer = new MutationObserver(changes => this.keep(changes));
  private snapshot: Snapshot | null = null;
  private cancelRenewal?: Untie;
  /** The editor itself is changing the note: the deletions of this turn are its own, or it has allowed them. */
  private isOwnTurn = false;
  /** Where a replay left the selection. The keyboard may still move it to where its own deletion ended. */
  private remembered: Range | null = null;

  constructor() {
    super('dravo.listeners.ImplicitBackspace');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    if (!editor.config.implicitBackspace) return;
    const { field, life } = editor;
    for (const interaction of ['keydown', 'mousedown', 'touchstart', 'focus'])
      life.listen(field, interaction, () => this.interact(), { passive: true, capture: true });
    for (const type of ['beforechange', 'beforeexeccommand'])
      editor.on(type, () => {
        this.remembered = null;
        this.isOwnTurn = true;
        this.renewSoon();
      });
    life.onEnd(() => this.observer.disconnect());
  }

  private get isOn(): boolean {
    return Boolean(this.editor!.config.implicitBackspace);
  }

  private interact(): void {
    this.remembered = null;
    this.isOwnTurn = false;
    this.takeSnapshot();
  }

  override handleUniqueSelectionChange(): void {
    if (!this.isOn) return;
    const { remembered } = this;
    this.remembered = null;
    if (remembered && !equal(remembered, this.editor!.getRange())) selectRange(remembered);
    this.takeSnapshot();
  }

  override handleBeforeInput(event: InputEvent): boolean {
    if (!this.isOn || event.inputType !== 'deleteContentBackward' || this.isOwnTurn) return false;
    if (this.isStretchedCaret()) return false;
    this.takeSnapshot();
    if (!event.cancelable) return false;
    const isDone = this.runRules();
    if (isDone) event.preventDefault();
    return isDone;
  }

  override handleInput({ inputType }: InputEvent): void {
    if (!this.isOn) return;
    const { snapshot, editor } = this;
    if (snapshot && inputType === 'deleteContentBackward' && !this.isOwnTurn) {
      const replay = () => this.replay(snapshot);
      const isDone = editor!.undoRedo?.endStepWith(replay) ?? replay();
      if (isDone) this.remembered = editor!.getRange()?.cloneRange() ?? null;
      this.isOwnTurn = false;
    }
    this.takeSnapshot();
  }

  /** An input method first selects what it is going to delete, backwards from the caret. */
  private isStretchedCaret(): boolean {
    const range = this.editor!.getRange();
    if (!this.snapshot || this.snapshot.changes.length || !range || range.collapsed) return false;
    return this.snapshot.ends.every(
      ({ container, offset }) => container === range.endContainer && offset === range.endOffset,
    );
  }

  private runRules(): boolean {
    return this.editor!.execCommand('delete', undefined, { native: true }, true);
  }

  /** False: no rule applied, and the browser's deletion stands. */
  private replay({ ends, changes }: Snapshot): boolean {
    const after = this.editor!.getRange();
    if (!after) return false;
    const endsAfter = endsOf(after);
    takeBack([...changes, ...this.observer.takeRecords()]);
    selectFromInfo(...ends);
    if (this.runRules()) return true;
    takeBack(this.observer.takeRecords());
    selectFromInfo(...endsAfter);
    return false;
  }

  private takeSnapshot(): void {
    const { field } = this.editor!;
    const range = this.editor!.getRange();
    this.observer.disconnect();
    const isNeeded = range && field.contains(range.commonAncestorContainer) && isDelicate(range, field);
    this.snapshot = isNeeded ? { ends: endsOf(range), changes: [] } : null;
    if (isNeeded) this.observer.observe(field, allChanges);
  }

  /** Changes that no input follows in the same turn are not the keyboard's, and must stay. */
  private keep(changes: MutationRecord[]): void {
    if (this.snapshot) this.snapshot.changes = this.snapshot.changes.concat(changes);
    this.renewSoon();
  }

  private renewSoon(): void {
    this.cancelRenewal?.();
    this.cancelRenewal = this.editor?.life.setTimeout(() => {
      this.isOwnTurn = false;
      this.takeSnapshot();
    });
  }
}
