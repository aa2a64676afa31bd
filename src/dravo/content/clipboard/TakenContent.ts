import { parseInert } from '../../../common/dom/inertDocument';
import type { Editor } from '../../base/editor/Editor';
import { allChanges, takeBack } from '../../base/field/ChangeHistory';
import { EventType } from '../../base/field/eventTypes';
import type { CommandEvent } from '../../base/plugins/BasePlugin';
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
  const objects = [...content.querySelectorAll<HTMLElement>('img, embed, object, hr')];
  return (
    letters || objects.map(each => each.dataset.hash || each.getAttribute('src') || each.localName).join()
  );
}

/** They renew the note, or what shows a file or an encrypted text in it, and that is no change. */
const renewing = ['content', 'resources', 'forceRenderResource', 'crypt'];

const isBare = (html: string) => !parseInert(html).querySelector(':not(meta)');

const mark = ' data-vq-taken="true"';

/** WebKit's clipboard drops the mark in the style, and gives a bare text an element. An attribute it keeps. */
export const withMark = (html: string): string =>
  /^<\w/.test(html) ? html.replace(/^<[\w-]+/, `$&${mark}`) : `<span${mark}>${html}</span>`;

/**
 * What was last copied or cut in the note. A clipboard holds it without what was around it, and a browser
 * writes the page's looks into it. Pasted where it has just been taken, the note is as it was.
 */
export class TakenContent {
  private readonly key: string;
  private readonly observer = new MutationObserver(changes => this.changes.push(...changes));
  private changes: MutationRecord[] = [];
  private before: Place | null = null;
  private after: Place | null = null;
  private stopWaiting?: () => void;

  constructor(
    private readonly editor: Editor,
    private readonly payload: ClipboardPayload,
  ) {
    this.key = keyOf(payload.html);
    const { copyPaste } = editor.context;
    copyPaste.taken?.forget();
    copyPaste.taken = this;
  }

  /** The form in which the note had it, if this is it. */
  formOf(html: string): string | null {
    const own = this.payload.html;
    return own && keyOf(html) === this.key && this.isMarked(html) ? own : null;
  }

  /**
   * What the page itself has put on the clipboard comes back with its mark, unless it is a bare text. The same text
   * without has got other looks elsewhere.
   */
  private isMarked(html: string): boolean {
    const { config, context } = this.editor;
    if (!config.clipboard.intercept || html.includes(mark)) return true;
    return isBare(this.payload.html) ? isBare(html) : !context.copyPaste.externalContent;
  }

  beginCut(): void {
    this.before = placeIn(this.editor);
    this.observer.observe(this.editor.field, allChanges);
  }

  /** It has been copied or cut. */
  awaitPaste(): void {
    const { editor } = this;
    this.after = placeIn(editor);
    this.before ??= this.after;
    const forget = () => this.forget();
    const follow = ({ command }: CommandEvent) => renewing.includes(command) && forget();
    editor.on('change', forget);
    editor.on('beforeexeccommand', follow);
    const stay = editor.life.onEnd(forget);
    this.stopWaiting = () => {
      editor.off('change', forget);
      editor.off('beforeexeccommand', follow);
      stay();
    };
  }

  /** The note has changed: this is content like any other. */
  forget(): void {
    this.stopWaiting?.();
    this.observer.disconnect();
    this.after = null;
  }

  /** The attributes that the function sets are the page's own drawing, which putting back leaves alone. */
  unrecorded(draw: () => void): void {
    this.changes.push(...this.observer.takeRecords());
    draw();
    this.changes.push(...this.observer.takeRecords().filter(({ type }) => type !== 'attributes'));
  }

  /** False: it was never there, or the note or the caret is another one by now. */
  putBack(): boolean {
    const { editor, before, after } = this;
    const now = placeIn(editor);
    if (!before || !after || !now || !(isSamePlace(now, after) || editor.empty)) return false;
    const changes = [...this.changes, ...this.observer.takeRecords()];
    if (changes.length) editor.dispatchBeforeChange();
    // The field's own attributes are how the page shows the note: its zoom and its margins.
    takeBack(changes.filter(({ type, target }) => type !== 'attributes' || target !== editor.field));
    if (!before.cells.length) selectFromInfo(before.end);
    if (changes.length) editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    if (changes.length && this.payload.resources.length) editor.dispatchEvent(EventType.RESOURCES_CHANGED);
    return true;
  }
}
