import type { Editor } from '../../base/editor/Editor';
import { asideTag } from '../../base/field/ChangeHistory';
import { fromInfo, selectRange } from '../../base/range/rangePoints';

/**
 * The keyboard of iOS begins a sentence only after a new line of its own: it gets one aside, while
 * the caret's real place waits.
 */
export class CaretParking {
  static readonly isNeeded = () => /iP(?:hone|ad|od)/.test(navigator.userAgent);
  private place: Range | null = null;
  private blocks = new Set<Node>();

  park(editor: Pick<Editor, 'field' | 'getRange'>): void {
    const { field } = editor;
    this.place = editor.getRange()?.cloneRange() ?? null;
    this.blocks = new Set(field.childNodes);
    const aside = document.createElement(asideTag);
    aside.setAttribute('style', 'width:1px;height:1px;top:-9999px;left:-9999px;position:absolute');
    aside.tabIndex = -1;
    aside.append(document.createElement('br'));
    field.append(aside);
    selectRange(fromInfo({ container: aside, offset: 0 }));
  }

  /** Leaves nothing of the line aside in the note. */
  leave({ field }: Pick<Editor, 'field'>): void {
    const { place } = this;
    if (!place) return;
    this.place = null;
    for (const node of [...field.childNodes]) if (!this.blocks.has(node)) node.remove();
    for (const aside of field.querySelectorAll(asideTag)) aside.remove();
    selectRange(place);
  }
}
