/*
 * Draws the small tile of a file on a canvas and turns it into an image element. render() looks up
 * the painter for the file's state, lays the AI symbol over it where that applies, logs the
 * drawing and hands the canvas to createTile(). The painters share writeCompact() for their text,
 * which places the lines by how many there are.
 */
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import type { ResourceProps } from '../resources/ResourceProps';
import { STATES } from '../resources/states';
import { enable } from './audioToText';
import { createCanvas } from './canvas';
import { fileKind, isReadable } from './fileKinds';
import { drawError, drawKind, drawRing, drawSymbol, family } from './symbols';
import { createTile, reportDrawn, sizeOf, stateOf, type Texts, writeLines } from './tile';

type Context = CanvasRenderingContext2D;

function writeCompact(context: Context, { name, size, action }: Texts): void {
  const dark = isDarkmodeEnabled();
  // sizeOf() gives '' for an unknown size, so such a file takes the layout without a size.
  const isFull = Boolean(name && size);
  // With an action, a name and a size the baselines are 46, 73 and 88. If name or size is missing,
  // both get the same baseline, 80 or 90, so the one that is left stands there whichever it is.
  // Absent texts are skipped later, which makes their positions harmless.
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

const drawCompact: Record<string, (context: Context, props: ResourceProps, editor: Editor) => void> = {
  [STATES.LOADING](context, props) {
    writeCompact(context, { name: props.filename, size: sizeOf(props) });
    // The default of 0.3 is for a missing progress only; a progress of 0 stays 0 and shows an
    // empty ring.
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
    drawKind(context, fileKind(props.filename), 45, 24, 40);
    // The symbol covers 8 to 28 both ways, inside the corner of 36 that AttachmentListener tests.
    if (enable(props.filename, editor)) drawSymbol(context, 'AudioToText', 8, 8, 20, '#4475ff');
  },
  failed(context) {
    writeCompact(context, { name: loc.t('Download failed') });
    drawError(context, 45, 24, 40);
  },
};

/** A tile of 130 by 119. */
export function render(props: ResourceProps, editor: Editor): HTMLImageElement {
  const canvas = createCanvas(130, 119);
  const context = canvas.getContext('2d')!;
  const state = stateOf(props);
  // Object.hasOwn keeps inherited names such as toString from being taken for painters. A state
  // without a painter is drawn as failed.
  drawCompact[Object.hasOwn(drawCompact, state) ? state : 'failed'](context, props, editor);
  const hasBadge = state === STATES.UNLOADED || state === STATES.LOADED;
  // The symbol covers x 105 to 125 and y 5 to 25, within the area that AttachmentListener tests on
  // ios.
  if (hasBadge && editor.config.helpMeReadEnabled && isReadable(props.filename))
    drawSymbol(context, 'Ai', 105, 5, 20, '#7a5cd6');
  reportDrawn(props, editor);
  return createTile(props, canvas);
}
