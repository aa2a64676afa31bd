/*
 * Shows the note's pictures in a full-size preview and keeps the note scrolled to the one on view.
 * A request remembers the picture and asks for full size. Once that is open, the remembered
 * element or the hash picks where the preview starts, and closing clears both the memory and the
 * preview. The remembered picture is module state, shared by all editors on the page.
 */
import type { Editor } from '../../base/editor/Editor';
import { closeFullSize, openFullSize } from '../../base/editor/fullSize';
import { renderPreview } from '../../base/store/ComponentManager';
import { scrollCellIntoView } from '../../tables/adornments/activeTable';
import { tdFor } from '../../tables/model/findTables';
import { fileNameFor, findByHash, hashFor, urlFor } from '../resources/resource';
import { setSelected } from './imageSelection';
import { allImages, isImageSlug } from './imageSlug';

let initialNode: HTMLImageElement | null = null;

/** Asks the host for the whole screen; its answer opens the pictures. */
export function requestOpen(editor: Editor, image: HTMLImageElement | null): void {
  // Somebody else may have deleted it since its menu opened.
  if (!image || !(image.isConnected || findByHash(hashFor(image) ?? '', editor.field).length)) return;
  // Kept as an element because a hash can't tell two copies of one picture apart.
  initialNode = image;
  editor.lentSelection.lend();
  openFullSize(editor, 'preview', {
    hash: hashFor(image) ?? undefined,
    url: urlFor(image) ?? undefined,
    filename: fileNameFor(image) ?? undefined,
    type: 'image',
  });
}

/** Scrolls the frozen note along, with a little room around the picture. */
function follow(editor: Editor, image: HTMLImageElement): void {
  if (!editor.readOnly) {
    setSelected(image, editor);
    editor.lentSelection.lend();
  }
  const { field } = editor;
  const frame = field.getBoundingClientRect();
  const { top, bottom } = image.getBoundingClientRect();
  // Positive numbers are pixels hidden beyond that edge, with 10 of room. With a frame from 100 to
  // 500 and a picture from 60 to 160, above is 50 and below is -330, so the field scrolls up by
  // 50. A picture taller than the frame moves only until its other edge meets the frame.
  const [above, below] = [frame.top - (top - 10), bottom + 10 - frame.bottom];
  const isTaller = bottom - top + 20 > frame.height;
  if (above > 0 && below < 0) field.scrollTop -= isTaller ? -below : above;
  else if (below > 0 && above < 0) field.scrollTop += isTaller ? -above : below;
  const cell = tdFor(image);
  if (cell) scrollCellIntoView(cell);
}

export function fullsizeOpened(editor: Editor, { hash }: { hash?: string }): boolean {
  const found = allImages(editor.field);
  // Distinct addresses are counted, not elements: three copies of one picture give a single item,
  // while a, a, b gives all three.
  const images = new Set(found.map(({ src }) => src)).size > 1 ? found : found.slice(0, 1);
  const named = hash ? findByHash(hash, editor.field)[0] : null;
  // The remembered element may have been replaced meanwhile, so the hash is the fallback, and only
  // if it leads to a picture.
  const first = initialNode?.isConnected ? initialNode : isImageSlug(named) ? named : null;
  if (!first || !images.length) return false;
  renderPreview({
    items: images,
    initialIndex: images.indexOf(first),
    animated: true,
    translucent: true,
    scrollYOffset: editor.context.fullsize?.scrollY,
    onClose: () => closeFullSize(editor, 'preview'),
    onChange: image => follow(editor, image),
    isVisibleInView,
  });
  return true;
}

function isVisibleInView(image: Element): boolean {
  const { top, bottom, left, right } = image.getBoundingClientRect();
  return bottom > 0 && top < window.innerHeight && right > 0 && left < window.innerWidth;
}

export function fullsizeClosed(): void {
  initialNode = null;
  renderPreview(null);
}
