/*
 * Lets the writer drag a handle at the lower right corner of a picture to change its width. A
 * press records the gesture and lays a frame over the picture, moves resize only that frame, and
 * the release writes the last width to the picture as one change. While a gesture runs, attaching
 * and detaching do nothing, so the picture can't be exchanged under it. The handle itself is never
 * added to the page here, only the frame is.
 */
import { getContainer } from '../../base/dom/tools';
import { closest } from '../../base/dom/walkNodes';
import { getZoom, noteRect } from '../../base/dom/zoom';
import type { Editor } from '../../base/editor/Editor';
import { takeEvent } from '../../base/field/takeEvent';
import { getNoteWidth } from '../../base/styles/noteWidth';
import { layout } from '../../tables/adornments/adornments';
import { contentBox } from './contentBox';
import { setWidth } from './imageSlug';

interface Gesture {
  fromPoint: { x: number; y: number };
  rect: DOMRect;
  ratio: number;
  /** The last width shown. */
  width?: number;
  maxWidth: number;
  minWidth: number;
}

const div = (className: string) => {
  const element = document.createElement('div');
  element.className = className;
  return element;
};

function place(element: HTMLElement, left: number, top: number): void {
  element.style.left = `${left + window.scrollX}px`;
  element.style.top = `${top + window.scrollY}px`;
}

/** The handle in the corner of the selected picture. */
export class ImageResizer {
  resizing = false;
  readonly element = div('vq-imageresizer-trigger');
  private readonly frame = div('vq-imageresizer-frame');
  private readonly listening = new AbortController();
  private target: HTMLImageElement | null = null;
  private meta: Gesture | null = null;

  /** `release` gives up the selected picture, which can't be resized any more. */
  constructor(
    private readonly editor: Editor,
    private readonly release: () => void,
  ) {
    const { signal } = this.listening;
    this.element.style.display = 'none';
    // The press is heard on the handle, the rest on the window, as the pointer may leave the
    // handle while dragging. One signal takes the window's listeners off again in remove.
    this.element.addEventListener('pointerdown', event => this.start(event));
    window.addEventListener('pointermove', event => this.move(event), { signal });
    window.addEventListener('pointerup', event => this.end(event), { signal });
    window.addEventListener('pointercancel', event => this.end(event), { signal });
    window.addEventListener('contextmenu', event => this.resizing && event.preventDefault(), { signal });
  }

  get attached(): boolean {
    return this.target !== null;
  }

  attach(image: HTMLImageElement | null): void {
    if (this.resizing || !image) return;
    this.detach();
    this.element.style.display = 'block';
    this.target = image;
    this.layout();
  }

  detach(): void {
    if (this.resizing) return;
    this.element.style.display = 'none';
    this.frame.remove();
    this.target = null;
  }

  remove(): void {
    this.listening.abort();
    document.documentElement.classList.remove('nwse-resizing');
    this.frame.remove();
    this.element.remove();
  }

  /** False: there is nothing to stand beside. */
  layout(): boolean {
    const box = this.target && contentBox(this.target);
    // A picture that is hidden or has no size yet offers no corner, and the handle isn't moved.
    if (!box || box.width <= 0 || box.height <= 0) return false;
    place(this.element, box.right, box.bottom);
    return true;
  }

  private start(event: PointerEvent): void {
    const { target } = this;
    if (!target || event.button !== 0) return;
    const rect = contentBox(target);
    const cell = closest(target, 'td');
    this.resizing = true;
    place(this.frame, rect.left - 2, rect.top - 2);
    this.frame.style.width = `${rect.width}px`;
    this.frame.style.height = `${rect.height}px`;
    // The pointer is kept relative to the picture's upper left corner. A picture whose own size is
    // unknown takes its ratio from what is shown and sets no limit; otherwise the width ends at
    // the smallest of its own, the note's and, in a table, the cell's less 20.
    this.meta = {
      fromPoint: { x: event.clientX - rect.left, y: event.clientY - rect.top },
      rect,
      ratio: target.naturalWidth / target.naturalHeight || rect.width / rect.height,
      maxWidth: Math.min(
        target.naturalWidth || Number.POSITIVE_INFINITY,
        getNoteWidth(this.editor.field),
        cell ? noteRect(cell).width - 20 : Number.POSITIVE_INFINITY,
      ),
      minWidth: 54,
    };
    getContainer().append(this.frame);
    document.documentElement.classList.add('nwse-resizing');
    takeEvent(event);
  }

  private move(event: PointerEvent): void {
    const { meta } = this;
    if (!meta) return;
    const { rect, ratio, fromPoint, maxWidth, minWidth } = meta;
    const x = event.clientX - rect.left;
    const y = event.clientY - rect.top;
    // For a picture of 200 by 100 held at its corner, a pointer at 150, 90 is steep (2 against
    // 1.67), and the height decides: 100 × 0.9 × 2 = 180. At 150, 60 the width decides and gives
    // 150.
    const isSteep = ratio > Math.abs(x / y);
    const wanted = isSteep ? rect.height * (y / fromPoint.y) * ratio : rect.width * (x / fromPoint.x);
    // The pointer and the frame count in the window's pixels, the width in the note's.
    const zoom = getZoom();
    // The lower limit is applied last and wins: a picture only 30 wide by nature still comes out
    // at 54. At a zoom of 2, a wanted 400 becomes a width of 200 and a frame of 400.
    const width = Math.round(Math.max(Math.min(wanted / zoom, maxWidth), minWidth));
    if (width !== meta.width) {
      meta.width = width;
      this.frame.style.width = `${width * zoom}px`;
      this.frame.style.height = `${(width * zoom) / ratio}px`;
    }
    takeEvent(event);
  }

  /** Ends the gesture where it stands; the picture keeps the size that it had. */
  cancel(): void {
    this.frame.remove();
    this.meta = null;
    this.resizing = false;
    document.documentElement.classList.remove('nwse-resizing');
  }

  private end(event: Event): void {
    const { meta, target, editor } = this;
    if (!meta) return;
    takeEvent(event);
    // The host has put another note in its place.
    if (!target?.isConnected) {
      // Before the release, since detach does nothing as long as a gesture runs.
      this.cancel();
      this.release();
      return;
    }
    // A press without any move has set no width, so it changes nothing and leaves no step to undo.
    if (meta.width) {
      // One step to undo, with the old width before it.
      editor.dispatchBeforeChange();
      setWidth(target, meta.width);
    }
    this.cancel();
    // The handle follows the corner to its new place, and the adornments of a table around the
    // picture are laid out for its new size.
    this.layout();
    layout(closest(target, 'vq-table'));
    // A command would end the step before it counts as a change.
    if (meta.width) editor.dispatchChange();
    editor.execCommand('focus', true);
  }
}
