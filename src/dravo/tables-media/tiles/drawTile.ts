/*
 * Draws the tiles that stand for files in a note and returns them as PNG data URLs. There are
 * three forms, compact, wide and touch, and each chooses what to draw by the state of the
 * resource; a missing state counts as loaded. They share helpers for symbols, file pictures, the
 * progress ring and lines of text. Colours, texts and search hits are fixed at the moment of
 * drawing, so a change of any of them shows only once the tile is drawn again.
 */
import { formatFileSize } from '../../../common/text/formatFileSize';
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import type { ResourceProps } from '../resources/ResourceProps';
import { STATES } from '../resources/states';
import { enable } from './audioToText';
import { createCanvas, fitText, rad } from './canvas';
import { fileKind, isAudio, isReadable, supportAnnotate } from './fileKinds';

type Context = CanvasRenderingContext2D;
/**
 * As a type, this name hides the built-in `Symbol` within the module.
 */
type Symbol = 'annotate' | 'play' | 'preview' | 'download' | 'ai' | 'text' | 'search';

const family = 'BlinkMacSystemFont, "Helvetica Neue", Helvetica, Arial, sans-serif';

/** Hashes of the files in which a search found something: in their name, or in their content. */
export const searchHits: { findHashList: string[] | null; deepFindHashList: string[] | null } = {
  findHashList: null,
  deepFindHashList: null,
};

/** Each in a square of 16. */
const symbols: Record<Symbol, string> = {
  annotate: 'M3 13l1-4 7-7 3 3-7 7zM9 4l3 3',
  play: 'M4 2l10 6-10 6z',
  preview: 'M1 8c4-6 10-6 14 0-4 6-10 6-14 0zM8 6a2 2 0 1 0 0 4 2 2 0 0 0 0-4z',
  download: 'M8 2v8M4 7l4 4 4-4M2 14h12',
  ai: 'M8 1l1.8 5.2L15 8l-5.2 1.8L8 15l-1.8-5.2L1 8l5.2-1.8z',
  text: 'M2 5v6M5 3v10M9 5h5M9 8h5M9 11h3',
  search: 'M7 2a5 5 0 1 0 0 10A5 5 0 0 0 7 2zM11 11l4 4',
};

function drawSymbol(
  context: Context,
  name: Symbol,
  x: number,
  y: number,
  size: number,
  colour: string,
): void {
  // The shift and scale hold for this symbol only. Without the restore, all that is drawn later
  // would be moved and scaled as well.
  context.save();
  context.translate(x, y);
  // The line width scales too: at a size of 20 the factor is 1.25, and 1.3 becomes about 1.6.
  context.scale(size / 16, size / 16);
  context.strokeStyle = colour;
  context.lineWidth = 1.3;
  context.lineJoin = 'round';
  context.lineCap = 'round';
  context.stroke(new Path2D(symbols[name]));
  context.restore();
}

/**
 * Draws a page with a folded corner in a square of 40, scaled to the size asked for, and puts the
 * label on it. The page reaches from 6 to 33, so the label is centred at 19.5.
 */
function drawKind(context: Context, x: number, y: number, size: number, label: string, colour: string): void {
  context.save();
  context.translate(x, y);
  context.scale(size / 40, size / 40);
  context.fillStyle = colour;
  context.fill(new Path2D('M9 2h15l9 9v24a3 3 0 0 1-3 3H9a3 3 0 0 1-3-3V5a3 3 0 0 1 3-3z'));
  context.fillStyle = 'rgba(255, 255, 255, 0.45)';
  context.fill(new Path2D('M24 2l9 9h-7a2 2 0 0 1-2-2z'));
  context.fillStyle = '#fff';
  // Labels of three or more characters get the smaller type, so that they fit on the page.
  context.font = `700 ${label.length > 2 ? 10 : 14}px ${family}`;
  context.textAlign = 'center';
  context.fillText(label, 19.5, 28);
  context.restore();
}

/** The picture for a file of that name. */
export const drawFile = (
  context: Context,
  filename: string | undefined,
  x: number,
  y: number,
  size: number,
) => {
  const { label, colour } = fileKind(filename);
  drawKind(context, x, y, size, label, colour);
};

const drawError = (context: Context, x: number, y: number, size: number) =>
  drawKind(context, x, y, size, '!', '#c9453f');

/** What is still to come is light. */
export function drawRing(context: Context, x: number, y: number, progress: unknown): void {
  // What is no number counts as 0, and values outside 0 to 1 are brought to the nearer end.
  const done = Math.min(Math.max(Number(progress) || 0, 0), 1);
  context.fillStyle = '#a1a1a1';
  context.beginPath();
  context.arc(x, y, 14, 0, rad(360));
  context.fill();
  if (done === 1) return;
  context.fillStyle = '#dedede';
  context.beginPath();
  context.moveTo(x, y);
  // Angles start at the right and run clockwise, so -90 and 270 are both the top. At 0.25 the
  // light part goes from the right (0) round to the top (270), which leaves the first quarter
  // dark. At 0 it covers the whole disc.
  context.arc(x, y, 14, rad(360 * done - 90), rad(270));
  context.fill();
}

interface Line {
  text: string | undefined;
  y: number;
  font: string;
  colour: string;
}

function writeLines(context: Context, x: number, width: number, align: CanvasTextAlign, lines: Line[]): void {
  context.textAlign = align;
  for (const { text, y, font, colour } of lines) {
    // A missing text would otherwise be written as the word "undefined".
    if (!text) continue;
    // The font comes before the fitting, as text on a canvas is measured in the current font.
    context.font = font;
    context.fillStyle = colour;
    context.fillText(fitText(context, text, width, 3), x, y);
  }
}

interface Texts {
  name?: string;
  size?: string;
  action?: string;
}

/**
 * A size that is missing, 0 or no number gives an empty text, which `writeLines` skips.
 */
const sizeOf = ({ filesize }: ResourceProps) => (Number(filesize) ? formatFileSize(Number(filesize)) : '');

function writeCompact(context: Context, { name, size, action }: Texts): void {
  const dark = isDarkmodeEnabled();
  const isFull = Boolean(name && size);
  // The heights depend on how many lines there are. With an action, name and size they are 46, 73
  // and 88; with an action and a name alone, 52 and 80. Where name and size share a height, at
  // most one of them is there, so they can't overlap. The 0 is never used, as there is no action
  // to write.
  const [actionAt, nameAt, sizeAt] = action
    ? isFull
      ? [46, 73, 88]
      : [52, 80, 80]
    : isFull
      ? [0, 84, 99]
      : [0, 90, 90];
  const colour = dark ? '#A0A0A0' : '#666';
  writeLines(context, 65, 110, 'center', [
    { text: action, y: actionAt, font: `500 12px ${family}`, colour: '#4475ff' },
    { text: name, y: nameAt, font: `500 11px ${family}`, colour },
    { text: size, y: sizeAt, font: `10px ${family}`, colour: dark ? '#A6A6A6' : colour },
  ]);
}

/** Without a progress the ring still shows that something comes. */
const progressOf = ({ progress }: ResourceProps) => progress || 0.3;

/**
 * One drawing for each state. `failed` is no key from `STATES`: it takes the states that have no
 * entry here. While loading, a progress of 0 stays 0 and gives a wholly light ring; only a missing
 * one becomes 0.3.
 */
const drawCompact: Record<string, (context: Context, props: ResourceProps, editor: Editor) => void> = {
  [STATES.LOADING](context, props) {
    writeCompact(context, { name: props.filename, size: sizeOf(props) });
    drawRing(context, 65, 41.5, props.progress ?? 0.3);
  },
  [STATES.UNLOADED](context, props) {
    writeCompact(context, { name: props.filename, size: sizeOf(props), action: loc.t('Tap to Download') });
  },
  [STATES.MOCK](context) {
    writeCompact(context, { name: 'Mock resource' });
    drawError(context, 45, 24, 40);
  },
  [STATES.LOADED](context, props, editor) {
    writeCompact(context, { name: props.filename, size: sizeOf(props) });
    drawFile(context, props.filename, 45, 24, 40);
    if (enable(props.filename, editor)) drawSymbol(context, 'text', 8, 8, 20, '#4475ff');
  },
  failed(context) {
    writeCompact(context, { name: loc.t('Download failed') });
    drawError(context, 45, 24, 40);
  },
};

/** A tile of 130 by 119. */
export function drawCompactTile(props: ResourceProps, editor: Editor): string {
  const canvas = createCanvas(130, 119);
  const context = canvas.getContext('2d')!;
  const state = props.state || STATES.LOADED;
  (drawCompact[state] ?? drawCompact.failed)(context, props, editor);
  // A file that is still coming, failed or a mock gets no badge, even if its name is readable.
  const hasBadge = state === STATES.UNLOADED || state === STATES.LOADED;
  if (hasBadge && editor.config.helpMeReadEnabled && isReadable(props.filename))
    drawSymbol(context, 'ai', 105, 5, 20, '#7a5cd6');
  return canvas.toDataURL('image/png');
}

function writeWide(context: Context, { name, size, action }: Texts): void {
  const colour = isDarkmodeEnabled() ? '#EAEAEA' : '#696969';
  // Name and size end at 187 at the latest (50 + 137), so the action at 210 stays clear of them.
  // It takes the place of the symbols, which are drawn only for loaded files.
  writeLines(context, 210, 137, 'left', [{ text: action, y: 34, font: `500 12px ${family}`, colour }]);
  writeLines(context, 50, 137, 'left', [
    { text: name, y: 28.5, font: `500 12px PingFangSC-Medium, ${family}`, colour },
    { text: size, y: 43.5, font: `400 12px ${family}`, colour: '#A6A6A6' },
  ]);
}

/**
 * The symbols have fixed places, 31 apart. If a file can't be annotated, the place at 197 stays
 * empty and the others don't move up.
 */
function drawActions(context: Context, { filename, type }: ResourceProps, editor: Editor): void {
  const colour = isDarkmodeEnabled() ? '#d0d0d0' : '#6a6a70';
  if (enable(filename, editor)) drawSymbol(context, 'text', 2, 2, 20, '#4475ff');
  if (supportAnnotate(type ?? '', filename ?? '')) drawSymbol(context, 'annotate', 197, 22, 16, colour);
  drawSymbol(context, isAudio(filename) ? 'play' : 'preview', 228, 22, 16, colour);
  drawSymbol(context, 'download', 259, 22, 16, colour);
}

/**
 * Frames the tile up to 280, so the badge at 290 stays outside. A hit in the content also gets a
 * flag with text in the upper right corner.
 */
function drawHitFrame(context: Context, isInContent: boolean, locale: string): void {
  context.strokeStyle = '#FBB50C';
  context.fillStyle = '#FBB50C';
  context.lineWidth = 2;
  context.beginPath();
  context.roundRect(1, 1, 278, 58, 6);
  context.stroke();
  if (!isInContent) return;
  // The English flag begins 60 further left: 121 instead of 181. The width grows by the same
  // amount, so the right edge stays at 280 in both cases.
  const wider = locale === 'en' ? 60 : 0;
  context.beginPath();
  context.roundRect(181 - wider, 1, 99 + wider, 16, [0, 6, 0, 6]);
  context.fill();
  drawSymbol(context, 'search', 183 - wider, 3, 12, '#A67500');
  context.fillStyle = '#A67500';
  context.font = `400 10px PingFangSC-Regular, ${family}`;
  context.textAlign = 'left';
  context.fillText(loc.t('deep find content'), 197 - wider, 12);
}

type Hit = 'hit-deep-find' | 'hit-find' | null;

/**
 * A hit in the content goes before one in the name if a file has both. Lists that are null, as
 * after a cleared search, give no hit.
 */
export function hitOf(hash: string | undefined): Hit {
  if (!hash) return null;
  if (searchHits.deepFindHashList?.includes(hash)) return 'hit-deep-find';
  return searchHits.findHashList?.includes(hash) ? 'hit-find' : null;
}

/** A tile of 320 by 60, with a symbol for each thing that a click there does. */
export function drawWideTile(props: ResourceProps, editor: Editor): string {
  const canvas = createCanvas(320, 60);
  const context = canvas.getContext('2d')!;
  const state = props.state || STATES.LOADED;
  const texts = { name: props.filename, size: sizeOf(props) };
  const hasBadge = editor.config.helpMeReadEnabled && isReadable(props.filename);
  if (state === STATES.LOADING) {
    // Unlike in the compact tile, a progress of 0 counts as missing here, and the ring shows 0.3.
    drawRing(context, 27, 31.5, progressOf(props));
    writeWide(context, texts);
  } else if (state === STATES.UNLOADED) {
    drawFile(context, props.filename, 8, 12, 36);
    writeWide(context, { ...texts, action: loc.t('Tap to Download') });
    if (hasBadge) drawSymbol(context, 'ai', 286, 22, 16, '#7a5cd6');
  } else if (state === STATES.LOADED) {
    drawFile(context, props.filename, 8, 12, 36);
    writeWide(context, texts);
    drawActions(context, props, editor);
    if (hasBadge) drawSymbol(context, 'ai', 290, 22, 16, '#7a5cd6');
    const hit = hitOf(props.hash);
    if (hit) drawHitFrame(context, hit === 'hit-deep-find', editor.config.locale);
  } else {
    // All that is neither loading, unloaded nor loaded ends here. A mock shows a fixed name only,
    // the rest keep their name and size beside the message.
    const isMock = state === STATES.MOCK;
    drawError(context, 8, 12, 36);
    writeWide(context, isMock ? { name: 'Mock resource' } : { ...texts, action: loc.t('Download failed') });
  }
  return canvas.toDataURL('image/png');
}

const androidFont = '12px "Helvetica Neue", Helvetica, Arial, sans-serif';

/** A tile of 320 by 60 for fingers. A file that failed to come has no picture. */
export function drawTouchTile(props: ResourceProps, editor: Editor): string | null {
  const { filename, filesize, title, downloaded, progress } = props;
  const state = props.state || STATES.LOADED;
  // The states left are the three handled below. The cast lets `includes` take a state of any
  // value.
  if (!([STATES.UNLOADED, STATES.LOADING, STATES.LOADED] as string[]).includes(state)) return null;
  const canvas = createCanvas(320, 60, '#fff');
  const context = canvas.getContext('2d')!;
  const colour = '#8E8E93';
  const size = sizeOf({ filesize });
  const centred = (text: string | undefined, y: number, font: string, fill: string) =>
    writeLines(context, 160, 150, 'center', [{ text, y, font, colour: fill }]);
  if (state === STATES.UNLOADED) {
    centred(title, 15, '700 14px "Helvetica Neue", Helvetica, Arial, sans-serif', '#167EFB');
    centred(size, 58, androidFont, colour);
  } else if (state === STATES.LOADING) {
    centred(downloaded, 58, androidFont, colour);
    drawRing(context, 34, 30, progress);
  } else {
    drawSymbol(context, isAudio(filename) ? 'play' : 'preview', 216, 22, 18, colour);
    if (editor.config.helpMeReadEnabled) drawSymbol(context, 'ai', 251, 21, 18, '#7a5cd6');
    context.fillStyle = colour;
    // Three dots one above the other, with the middle one at 30, half the height of the tile.
    for (const y of [22, 30, 38]) {
      context.beginPath();
      context.arc(308, y, 2, 0, rad(360));
      context.fill();
    }
  }
  // While loading, the ring stands in the place of the file picture.
  if (state !== STATES.LOADING) drawFile(context, filename, 12, 10, 40);
  // `centred` leaves its own font, colour and alignment behind, so all three are set again.
  // Otherwise the name would be centred on 70 instead of starting there.
  context.font = androidFont;
  context.fillStyle = colour;
  context.textAlign = 'left';
  context.fillText(fitText(context, filename ?? '', 140), 70, 25);
  context.fillText(size, 70, 45);
  return canvas.toDataURL('image/png');
}
