/*
 * Draws the wide, low tile whose symbols are far enough apart for touch. draw() puts a ring or the
 * file's picture on the left, name and size in the middle, and on the right a text or the action
 * symbols, depending on the state. renderForTouch() leaves out the drawing for other states and
 * fixes the size of the element. The symbols' places are tied to the areas that AttachmentListener
 * tests.
 */
import type { Editor } from '../../base/editor/Editor';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import type { ResourceProps } from '../resources/ResourceProps';
import { STATES } from '../resources/states';
import { createCanvas, fillText } from './canvas';
import { fileKind, getFileTypeFromMime } from './fileKinds';
import { drawKind, drawRing, drawSymbol } from './symbols';
import { createTile, sizeOf, stateOf, writeLines } from './tile';

/**
 * AttachmentListener divides the real width by this to scale its AI area, so a change here moves
 * that area too.
 */
export const touchTileWidth = 320;
const touchTileHeight = 60;

const family = '"Helvetica Neue", Helvetica, Arial, sans-serif';
const grey = '#8E8E93';

function drawActions(context: CanvasRenderingContext2D, { type }: ResourceProps, { config }: Editor): void {
  // The type alone decides here, while the picture on the left also considers the file name.
  const kind = getFileTypeFromMime(type);
  // The symbol covers 235 to 255, inside the touch area from 225 to 260.
  if (config.helpMeReadEnabled && (kind === 'pdf' || kind === 'word'))
    drawSymbol(context, 'Ai', 235, 20, 20, '#7a5cd6');
  drawSymbol(context, kind === 'audio' || kind === 'video' ? 'Play' : 'Open', 274, 21, 18, grey);
  drawSymbol(context, 'More', 300, 21, 18, grey);
}

function draw(props: ResourceProps, editor: Editor): HTMLCanvasElement {
  const { filename, type, title, downloaded, progress } = props;
  const state = stateOf(props);
  const dark = isDarkmodeEnabled();
  // On a dark page the style sheet gives the ground.
  const canvas = createCanvas(touchTileWidth, touchTileHeight, dark ? undefined : '#fff');
  const context = canvas.getContext('2d')!;
  // Right-aligned at 308 and at most 88 wide, the text starts no further left than 220. Name and
  // size begin at 70 and may take 145, so they end by 215 and the two can't meet.
  const aside = (text: string | undefined, font: string, colour: string) =>
    writeLines(context, 308, 88, 'right', [{ text, y: 35, font: `${font} ${family}`, colour }]);
  if (state === STATES.LOADING) {
    drawRing(context, 32, 30, progress);
    aside(downloaded, '12px', grey);
  } else {
    drawKind(context, fileKind(filename, type), 12, 10, 40);
    if (state === STATES.UNLOADED) aside(title, '700 14px', '#167EFB');
    else drawActions(context, props, editor);
  }
  // These settings have to come after the branches above: aside() leaves its own font, colour and
  // right alignment behind, and the name would be written with them.
  context.font = `12px ${family}`;
  context.fillStyle = dark ? '#A6A6AB' : grey;
  context.textAlign = 'left';
  // No ending is kept here, so a name that is too long loses its extension.
  fillText(context, filename, 70, 25, 145);
  fillText(context, sizeOf(props), 70, 45, 145);
  return canvas;
}

/** A tile for fingers. A file that failed to come has no picture: the style sheet shows where it is. */
export function renderForTouch(props: ResourceProps, editor: Editor): HTMLImageElement {
  const isKnown = [STATES.UNLOADED, STATES.LOADING, STATES.LOADED].some(state => state === stateOf(props));
  const tile = createTile(props, isKnown ? draw(props, editor) : null);
  tile.classList.add('vq-touch-tile');
  // The picture has as many pixels as the screen needs, 640 by 120 at a ratio of 2; without a set
  // size it would be shown that large.
  tile.width = touchTileWidth;
  tile.height = touchTileHeight;
  return tile;
}
