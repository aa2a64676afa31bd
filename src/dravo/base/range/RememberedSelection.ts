import type { Untie } from '../../../common/note/NoteLife';
import type { EditableField, FieldEvent } from '../field/EditableField';
import { currentRange, equal, selectRange } from './rangePoints';

const modifiers = ['Shift', 'Control', 'Alt', 'Meta'];

/**
 * A selection that something else is about to take away. It can be given back once, and no more after a press,
 * a key, another selection or a change that no other person has made: from then on one is elsewhere.
 */
export class RememberedSelection {
  private range: Range | null = null;
  private ties: Untie[] = [];

  constructor(private readonly editor: EditableField) {}

  keep(range = currentRange()): void {
    this.forget();
    const { editor } = this;
    if (!range || !editor.field.contains(range.commonAncestorContainer)) return;
    this.range = range.cloneRange();
    const forget = () => this.forget();
    const follow = ({ isByOthers }: FieldEvent) => isByOthers || forget();
    editor.on('change', follow);
    this.ties = [
      () => editor.off('change', follow),
      editor.life.listen(document, 'pointerdown', forget, true),
      editor.life.listen(document, 'drop', forget, true),
      editor.life.listen(document, 'keydown', ({ key }) => modifiers.includes(key) || forget(), true),
      editor.life.listen(document, 'selectionchange', () => {
        const now = currentRange();
        if (now && !now.collapsed && !equal(now, this.range)) forget();
      }),
    ];
  }

  /** False: there is nothing to give back any more. */
  giveBack(): boolean {
    const { range } = this;
    this.forget();
    if (!range || !this.editor.field.contains(range.commonAncestorContainer)) return false;
    selectRange(range);
    return true;
  }

  forget(): void {
    this.range = null;
    for (const untie of this.ties.splice(0)) untie();
  }
}
