/**
 * Covers the page below a top strip with one fixed layer that lets clicks through and whose
 * background repeats a canvas drawing of the text. `showWatermark` builds the layer, and a
 * MutationObserver restores its style and its place in the body. The shown text and the function
 * that ends the watch are module state, so a new text first takes the old layer away.
 */
export interface WatermarkLayout {
  /** Of one tile. */
  height: number;
  /** How far down its tile the text starts. */
  y: number;
  /** Of the page, what stays free above. */
  top: number;
}

const across = 10;

/** Longer texts need wider tiles. */
const tileWidth = ({ length }: string) => (length > 35 ? 600 : length > 25 ? 500 : 400);

function drawTile(text: string, { height, y }: WatermarkLayout): string {
  const width = tileWidth(text);
  // The canvas is sized in device pixels while drawing stays in CSS pixels. A text of 30
  // characters at a ratio of 2 gets a canvas 1000 wide, which `backgroundSize` shows at 500.
  const scale = window.devicePixelRatio || 1;
  const canvas = document.createElement('canvas');
  canvas.width = width * scale;
  canvas.height = height * scale;
  const context = canvas.getContext('2d')!;
  context.scale(scale, scale);
  context.globalAlpha = 0.2;
  context.fillStyle = '#808080';
  context.font = '14px PingFangSC-Regular, sans-serif';
  // Moving the origin before turning it makes the text tilt around its own start, not around the
  // tile's corner.
  context.translate(across, y);
  context.rotate((-15 * Math.PI) / 180);
  context.fillText(text, 0, 0);
  return canvas.toDataURL();
}

function makeOverlay(text: string, layout: WatermarkLayout): HTMLElement {
  const overlay = document.createElement('div');
  overlay.setAttribute('aria-hidden', 'true');
  Object.assign(overlay.style, {
    position: 'fixed',
    inset: '0',
    top: `${layout.top}px`,
    zIndex: '999',
    pointerEvents: 'none',
    backgroundImage: `url(${drawTile(text, layout)})`,
    backgroundSize: `${tileWidth(text)}px ${layout.height}px`,
  });
  return overlay;
}

let shownText = '';
let stopKeeping = () => {};

/** Writes the text all over the page, and again when something takes it away or hides it. */
export function showWatermark(text = '', layout: WatermarkLayout = { height: 300, y: 150, top: 50 }): void {
  if (text === shownText) return;
  stopKeeping();
  shownText = text;
  if (!text) return;
  const overlay = makeOverlay(text, layout);
  // Read back after the browser has serialised it, so that the observer compares like with like.
  const style = overlay.getAttribute('style') ?? '';
  const keeper = new MutationObserver(() => {
    // Both repairs change what is observed and so call the observer again; the comparisons end
    // that loop.
    if (overlay.getAttribute('style') !== style) overlay.setAttribute('style', style);
    if (overlay.parentNode !== document.body) document.body.append(overlay);
  });
  document.body.append(overlay);
  keeper.observe(document.body, { childList: true });
  keeper.observe(overlay, { attributes: true });
  stopKeeping = () => {
    // A watch left running would put the removed overlay back.
    keeper.disconnect();
    overlay.remove();
  };
}
