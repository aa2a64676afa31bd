/*
 * Draws one resource as a 320 by 60 picture and hands it back as an image element. The resource's
 * state picks the layout: a progress ring, a file symbol with an offer to download, a file symbol
 * with a row of actions, or an error symbol. All positions are fixed pixels shared between the
 * helpers, so moving one symbol or text means checking its neighbours. Search results come in
 * through an exported mutable object that is read while a loaded tile is drawn.
 */
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import type { ResourceProps } from '../resources/ResourceProps';
import { STATES } from '../resources/states';
import { enable } from './audioToText';
import { createCanvas, roundedRect } from './canvas';
import { fileKind, isAudio, isReadable, supportAnnotate } from './fileKinds';
import { drawError, drawKind, drawRing, drawSymbol, family } from './symbols';
import { createTile, reportDrawn, sizeOf, stateOf, type Texts, writeLines } from './tile';

type Context = CanvasRenderingContext2D;

/** Hashes of the files in which a search found something: in their name, or in their content. */
export const searchHits: { findHashList: string[] | null; deepFindHashList: string[] | null } = {
  findHashList: null,
  deepFindHashList: null,
};

/** An action ends before the symbol at the right. */
function writeWide(context: Context, { name, size, action }: Texts, hasBadge = false): void {
  const colour = isDarkmodeEnabled() ? '#EAEAEA' : '#696969';
  // A loading or loaded tile has no action, so the text here can be undefined and still goes to
  // `writeLines`.
  const line = { text: action, y: 34, font: `500 12px ${family}`, colour };
  // Anchored at its right edge, a label of any length stops at 280, short of the badge that starts
  // at 286.
  if (hasBadge) writeLines(context, 280, 137, 'right', [line]);
  else writeLines(context, 210, 137, 'left', [line]);
  writeLines(context, 50, hasBadge ? 125 : 137, 'left', [
    { text: name, y: 28.5, font: `500 12px PingFangSC-Medium, ${family}`, colour },
    { text: size, y: 43.5, font: `400 12px ${family}`, colour: '#A6A6A6' },
  ]);
}

function drawActions(context: Context, { filename, type }: ResourceProps, editor: Editor): void {
  const colour = isDarkmodeEnabled() ? '#d0d0d0' : '#6a6a70';
  if (enable(filename, editor)) drawSymbol(context, 'AudioToText', 2, 2, 20, '#4475ff');
  if (supportAnnotate(type ?? '', filename ?? '')) drawSymbol(context, 'Annotation', 197, 22, 16, colour);
  // The row advances by 31: 197, 228, 259, and then 290 for the badge of a loaded tile.
  drawSymbol(context, isAudio(filename) ? 'Play' : 'Preview', 228, 22, 16, colour);
  drawSymbol(context, 'Download', 259, 22, 16, colour);
}

function drawHitFrame(context: Context, isInContent: boolean, locale: string): void {
  context.strokeStyle = '#FBB50C';
  context.fillStyle = '#FBB50C';
  context.lineWidth = 2;
  // Half of the line width lies outside the path, so the frame covers 0 to 280 across and 0 to 60
  // down. The badge at 290 stays outside it.
  context.stroke(roundedRect(1, 1, 278, 58, [6, 6, 6, 6]));
  if (!isInContent) return;
  const wider = locale === 'en' ? 60 : 0;
  // The tab grows to the left only: 181 + 99 and, for English, 121 + 159 both end at 280.
  const tab = roundedRect(181 - wider, 1, 99 + wider, 16, [0, 6, 0, 6]);
  context.fill(tab);
  context.stroke(tab);
  drawSymbol(context, 'DeepFind', 183 - wider, 3, 12, '#A67500');
  context.fillStyle = '#A67500';
  context.font = `400 10px PingFangSC-Regular, ${family}`;
  context.textAlign = 'left';
  context.fillText(loc.t('deep find content'), 197 - wider, 12);
}

/**
 * The values are also the names of the attributes set on the tile.
 */
type Hit = 'hit-deep-find' | 'hit-find' | null;

/**
 * A hit in the content wins when a hash is in both lists. A missing hash or a list that is null
 * counts as no hit.
 */
function hitOf(hash: string | undefined): Hit {
  if (!hash) return null;
  if (searchHits.deepFindHashList?.includes(hash)) return 'hit-deep-find';
  return searchHits.findHashList?.includes(hash) ? 'hit-find' : null;
}

/** A tile of 320 by 60, with a symbol for each thing that a click there does. */
export function renderByMac(props: ResourceProps, editor: Editor): HTMLImageElement {
  const canvas = createCanvas(320, 60);
  const context = canvas.getContext('2d')!;
  const state = stateOf(props);
  const texts = { name: props.filename, size: sizeOf(props) };
  const hasBadge = editor.config.helpMeReadEnabled && isReadable(props.filename);
  const hit = state === STATES.LOADED ? hitOf(props.hash) : null;
  if (state === STATES.LOADING) {
    // A progress of 0 is drawn as 0.3 too, not just a missing one.
    drawRing(context, 27, 31.5, props.progress || 0.3);
    writeWide(context, texts);
  } else if (state === STATES.UNLOADED) {
    drawKind(context, fileKind(props.filename), 8, 12, 36);
    writeWide(context, { ...texts, action: loc.t('Tap to Download') }, hasBadge);
    if (hasBadge) drawSymbol(context, 'Ai', 286, 22, 16, '#7a5cd6');
  } else if (state === STATES.LOADED) {
    drawKind(context, fileKind(props.filename), 8, 12, 36);
    writeWide(context, texts);
    drawActions(context, props, editor);
    if (hasBadge) drawSymbol(context, 'Ai', 290, 22, 16, '#7a5cd6');
    if (hit) drawHitFrame(context, hit === 'hit-deep-find', editor.config.locale);
  } else {
    // Every state not handled above ends here, with the same error symbol; only the texts tell a
    // mock from a failed download.
    const isMock = state === STATES.MOCK;
    drawError(context, 8, 12, 36);
    writeWide(context, isMock ? { name: 'Mock resource' } : { ...texts, action: loc.t('Download failed') });
  }
  reportDrawn(props, editor);
  const tile = createTile(props, canvas);
  tile.classList.add('vq-wide-tile');
  if (hit) tile.setAttribute(hit, 'true');
  return tile;
}
