import { parseInert } from '../../../common/dom/inertDocument';
import type { Editor } from '../../base/editor/Editor';
import { allChanges, takeBack } from '../../base/field/ChangeHistory';
import { EventType } from '../../base/field/eventTypes';
import { type RangePoint, selectFromInfo } from '../../base/range/rangePoints';
import { selectedCells } from '../../base/range/selected';
import type { ClipboardPayload } from './copy';

interface Place {
  start: RangePoint;
  end: RangePoint;
  cells: HTMLElement[];
}

function placeIn(editor: Editor): Place | null {
  const range = editor.getRange();
  if (!range) return null;
  const { startContainer, startOffset, endContainer, endOffset } = range;
  return {
    start: { container: startContainer, offset: startOffset },
    end: { container: endContainer, offset: endOffset },
    cells: selectedCells(editor),
  };
}

const isSamePoint = (a: RangePoint, b: RangePoint) => a.container === b.container && a.offset === b.offset;

const isSamePlace = (a: Place, b: Place) =>
  a.cells.length === b.cells.length &&
  a.cells.every((cell, index) => cell === b.cells[index]) &&
  (a.cells.length > 0 || (isSamePoint(a.start, b.start) && isSamePoint(a.end, b.end)));

/** By its letters content is known again, whatever a clipboard has made of its form. Check boxes come as "[]". */
function keyOf(html: string): string {
  const content = parseInert(html);
  const letters = (content.textContent ?? '').replace(/[\s\u200b]+|\[x?\]/gi, '');
  return letters || `${content.querySelectorAll('img, embed, object, hr').length} objects`;
}

/**
 * What was last copied or cut in the note. A clipboard holds it without what was around it, and a browser
 * writes the page's looks into it. Pasted where it has just been cut, the note is put back as it was.
 */
export class TakenContent {
  private readonly key: string;
  private readonly observer = new MutationObserver(changes => this.changes.push(...changes));
  private changes: MutationRecord[] = [];
  private before: Place | null = null;
  private after: Place | null = null;

  constructor(
    private readonly editor: Editor,
    private readonly payload: ClipboardPayload,
  ) {
    this.key = keyOf(payload.html);
  }

  /** The form in which the note had it, if this is it. */
  formOf(html: string): string | null {
    return this.payload.html && keyOf(html) === this.key ? this.payload.html : null;
  }

  beginCut(): void {
    this.before = placeIn(this.editor);
    this.observer.observe(this.editor.field, allChanges);
  }

  endCut(): void {
    this.after = placeIn(this.editor);
    const forget = () => {
      this.editor.off('change', forget);
      this.observer.disconnect();
      this.after = null;
    };
    this.editor.on('change', forget);
    this.editor.life.onEnd(forget);
  }

  /** False: it wasn't cut, or the note or the caret is another one by now. */
  putBack(): boolean {
    const { editor, before, after } = this;
    const now = placeIn(editor);
    if (!before || !after || !now || !(isSamePlace(now, after) || editor.empty)) return false;
    editor.dispatchBeforeChange();
    takeBack([...this.changes, ...this.observer.takeRecords()]);
    if (!before.cells.length) selectFromInfo(before.end);
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    if (this.payload.resources.length) editor.dispatchEvent(EventType.RESOURCES_CHANGED);
    return true;
  }
}
