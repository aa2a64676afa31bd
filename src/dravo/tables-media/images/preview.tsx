/*
 * Shows the note's pictures in a full-screen gallery, in steps: `requestOpen` remembers the
 * picture and asks for full size, `fullsizeOpened` builds the gallery, and `fullsizeClosed` takes
 * it down. The gallery's own close button goes through `closeFullSize` too. While it is open, the
 * note scrolls along with the picture shown.
 */
import { createRoot, type Root } from 'react-dom/client';
import { Gallery } from '../../../common/ui/gallery/Gallery';
import type { Editor } from '../../base/editor/Editor';
import { closeFullSize, openFullSize } from '../../base/editor/fullSize';
import { loc } from '../../base/l10n/loc';
import { fileNameFor, findByHash, hashFor, urlFor } from '../resources/resource';
import { scrollCellIntoView } from '../tables/adornments/activeTable';
import { tdFor } from '../tables/model/findTables';
import { setSelected } from './imageSelection';
import { allImages, isImageSlug } from './imageSlug';

let asked: HTMLImageElement | null = null;
let root: Root | null = null;

/** Asks the host for the whole screen; its answer opens the pictures. */
export function requestOpen(editor: Editor, image: HTMLImageElement | null): void {
  if (!image) return;
  asked = image;
  openFullSize(editor, 'preview', {
    hash: hashFor(image) ?? undefined,
    url: urlFor(image) ?? undefined,
    filename: fileNameFor(image) ?? undefined,
    type: 'image',
  });
}

/** Scrolls the frozen note along, with a little room around the picture. */
function follow(editor: Editor, image: HTMLImageElement): void {
  if (!editor.readOnly) setSelected(image, editor);
  const { field } = editor;
  const frame = field.getBoundingClientRect();
  const { top, bottom } = image.getBoundingClientRect();
  // Positive numbers say how far the picture, with 10 pixels of room, sticks out above or below
  // the field.
  const [above, below] = [frame.top - (top - 10), bottom + 10 - frame.bottom];
  const isTaller = bottom - top + 20 > frame.height;
  // In a frame from 100 to 500, a picture from 60 to 200 has above 50 and below -290, so the note
  // scrolls up by 50. One taller than the frame moves only until its nearer edge meets the
  // frame's. If it sticks out on both sides, nothing moves.
  if (above > 0 && below < 0) field.scrollTop -= isTaller ? -below : above;
  else if (below > 0 && above < 0) field.scrollTop += isTaller ? -above : below;
  const cell = tdFor(image);
  if (cell) scrollCellIntoView(cell);
}

export function fullsizeOpened(editor: Editor, { hash }: { hash?: string }): boolean {
  const found = allImages(editor.field);
  // If all pictures share one source, the gallery shows just one instead of the same picture
  // repeatedly.
  const images = new Set(found.map(({ src }) => src)).size > 1 ? found : found.slice(0, 1);
  const named = hash ? findByHash(hash, editor.field)[0] : null;
  // The remembered picture wins while it is still in the document; otherwise the host's hash has
  // to lead to a picture.
  const first = asked?.isConnected ? asked : isImageSlug(named) ? named : null;
  if (!first || !images.length) return false;
  const container = document.createElement('vq-preview');
  document.body.append(container);
  root = createRoot(container);
  root.render(
    <Gallery
      pictures={images.map(image => ({ src: image.src, alt: image.dataset.filename ?? '' }))}
      initialIndex={Math.max(images.indexOf(first), 0)}
      animated
      translucent
      labels={{ previous: loc.t('Previous'), next: loc.t('Next'), close: loc.t('Close') }}
      onClose={() => closeFullSize(editor, 'preview')}
      onChange={at => follow(editor, images[at])}
    />,
  );
  return true;
}

/**
 * Forgets the remembered picture too, so the next opening can go by its hash. Without an open
 * gallery this does nothing.
 */
export function fullsizeClosed(): void {
  asked = null;
  root?.unmount();
  root = null;
  document.querySelector('vq-preview')?.remove();
}
