/*
 * Holds what the tile painters share: writing lines of text, reading size and state from the
 * props, making the image element and logging the result. The state goes through stateOf() for the
 * element as well as the log, so both name the same one.
 */
import { formatFileSize } from '../../../common/text/formatFileSize';
import type { Editor } from '../../base/editor/Editor';
import { logResource } from '../resources/logResource';
import type { ResourceProps } from '../resources/ResourceProps';
import { STATES } from '../resources/states';
import { fitText } from './canvas';

type Context = CanvasRenderingContext2D;

interface Line {
  text: string | undefined;
  y: number;
  font: string;
  colour: string;
}

export function writeLines(
  context: Context,
  x: number,
  width: number,
  align: CanvasTextAlign,
  lines: Line[],
): void {
  context.textAlign = align;
  for (const { text, y, font, colour } of lines) {
    if (!text) continue;
    // The font has to be set before fitText() measures, or the text would be cut to the width of
    // another font.
    context.font = font;
    context.fillStyle = colour;
    // The last 3 characters are kept, so a long name still shows its kind: for 'Quarterly
    // report.pdf' the first try is 'Quarterly report...pdf', and then the front gets shorter.
    context.fillText(fitText(context, text, width, 3), x, y);
  }
}

export interface Texts {
  name?: string;
  size?: string;
  action?: string;
}

/**
 * A size that is 0, missing or not a number gives '', which the painters leave out.
 */
export const sizeOf = ({ filesize }: ResourceProps) =>
  Number(filesize) ? formatFileSize(Number(filesize)) : '';

/**
 * An empty state counts as loaded, just like a missing one.
 */
export const stateOf = ({ state }: ResourceProps): string => state || STATES.LOADED;

/** The element of a tile: a picture that the page draws. */
export function createTile(props: ResourceProps, canvas: HTMLCanvasElement | null): HTMLImageElement {
  const tile = document.createElement('img');
  tile.className = 'vq-media-rendered';
  if (props.hash) tile.dataset.hash = props.hash;
  if (props.type) tile.dataset.type = props.type;
  // Set in any case, because AttachmentListener reads it to decide whether a click may open the
  // file.
  tile.dataset.state = stateOf(props);
  // Screen readers can't read what is drawn.
  if (props.filename) tile.setAttribute('aria-label', props.filename);
  // This copies the pixels as they are now; later drawing on the canvas wouldn't show. Without a
  // canvas the image has no source.
  if (canvas) tile.src = canvas.toDataURL('image/png');
  return tile;
}

export function reportDrawn(props: ResourceProps, editor: Editor): void {
  const state = stateOf(props);
  // A progress of 0.456 is logged as 46%, and values outside 0 to 1 are held to 0% or 100%. It
  // appears in the message only while loading.
  const percent = Math.round(Math.min(Math.max(Number(props.progress) || 0, 0), 1) * 100);
  logResource(
    editor,
    props.hash,
    `Client reported resource ${state}${state === STATES.LOADING ? ` (${percent}%)` : ''}.`,
  );
}
