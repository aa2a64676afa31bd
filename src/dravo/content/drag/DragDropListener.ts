import { closest } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { createFromPoints, selectRange } from '../../base/range/rangePoints';
import { saveCursor } from '../../base/range/saveCursor';

const ends = '.vq-crypt-revealed';

/** Text and pictures that are dragged: what is dropped comes in as what is pasted does. */
export class DragDropListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** What is on its way within the note. */
  private dragged: Range | null = null;

  constructor() {
    super('dravo.listeners.DragDropListener');
  }

  override handleDragStart(event: DragEvent): boolean {
    const range = this.editor!.getRange();
    const isCut = range && closest(range.startContainer, ends) !== closest(range.endContainer, ends);
    if (isCut || (event.target as Element).matches?.('.vq-todo')) {
      event.preventDefault();
      return true;
    }
    this.dragged = range?.collapsed ? this.rangeAround(event.target as Node) : (range?.cloneRange() ?? null);
    return false;
  }

  private rangeAround(node: Node): Range | null {
    if (!node.parentNode) return null;
    const range = document.createRange();
    range.selectNode(closest(node, 'a') ?? node);
    return range;
  }

  override handleDragOver(event: DragEvent): void {
    // A file that the browser took itself would replace the page.
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  }

  override handleDrop(event: DragEvent): void {
    event.preventDefault();
    const editor = this.editor!;
    const { dragged } = this;
    this.dragged = null;
    const place = createFromPoints(event.clientX, event.clientY);
    const { dataTransfer } = event;
    if (!place || !dataTransfer || editor.readOnly || !editor.field.contains(place.startContainer)) return;
    if (dragged?.isPointInRange(place.startContainer, place.startOffset)) return;
    const values = ['text/html', 'text/plain']
      .map(type => ({ type, value: dataTransfer.getData(type) }))
      .filter(({ value }) => value);
    if (!values.length) return;
    const move = () => {
      const moves = dragged && !event.ctrlKey && !event.altKey;
      const target = moves ? saveCursor(place, editor.field) : null;
      if (moves) {
        selectRange(dragged);
        editor.execCommand('delete', 'selection');
      }
      selectRange(target?.restore() ?? place);
      editor.execCommand('paste', { values, fromDrag: true });
    };
    editor.undoRedo?.asOneStep(move);
    editor.dispatchChange();
  }

  override handleDragEnd(): void {
    this.dragged = null;
  }
}
