const tileHeight = 300;
const offset = { across: 10, down: 150 };

/** Longer texts need wider tiles. */
const tileWidth = ({ length }: string) => (length > 35 ? 600 : length > 25 ? 500 : 400);

function drawTile(text: string): string {
  const width = tileWidth(text);
  const scale = window.devicePixelRatio || 1;
  const canvas = document.createElement('canvas');
  canvas.width = width * scale;
  canvas.height = tileHeight * scale;
  const context = canvas.getContext('2d')!;
  context.scale(scale, scale);
  context.globalAlpha = 0.2;
  context.fillStyle = '#808080';
  context.font = '14px PingFangSC-Regular, sans-serif';
  context.translate(offset.across, offset.down);
  context.rotate((-15 * Math.PI) / 180);
  context.fillText(text, 0, 0);
  return canvas.toDataURL();
}

function makeOverlay(text: string): HTMLElement {
  const overlay = document.createElement('div');
  overlay.setAttribute('aria-hidden', 'true');
  Object.assign(overlay.style, {
    position: 'fixed',
    inset: '0',
    top: '50px',
    zIndex: '999',
    pointerEvents: 'none',
    backgroundImage: `url(${drawTile(text)})`,
    backgroundSize: `${tileWidth(text)}px ${tileHeight}px`,
  });
  return overlay;
}

let shownText = '';
let stopKeeping = () => {};

/** Writes the text all over the page, and again when something takes it away or hides it. */
export function showWatermark(text = ''): void {
  if (text === shownText) return;
  stopKeeping();
  shownText = text;
  if (!text) return;
  const overlay = makeOverlay(text);
  const style = overlay.getAttribute('style') ?? '';
  const keeper = new MutationObserver(() => {
    if (overlay.getAttribute('style') !== style) overlay.setAttribute('style', style);
    if (overlay.parentNode !== document.body) document.body.append(overlay);
  });
  document.body.append(overlay);
  keeper.observe(document.body, { childList: true });
  keeper.observe(overlay, { attributes: true });
  stopKeeping = () => {
    keeper.disconnect();
    overlay.remove();
  };
}
