/** A drawing of the page's icon sprite. */
export interface IconSymbol {
  readonly id: string;
  readonly viewBox: string;
}

const drawings = new Map<string, { viewBox: string; drawing: string }>();
const svgNamespace = 'http://www.w3.org/2000/svg';
let sprite: SVGSVGElement | undefined;

/** Names a drawing (SVG markup, lines by default). It joins the page's sprite when it is first shown. */
export function defineIcon(id: string, drawing: string, viewBox = '0 0 24 24'): IconSymbol {
  drawings.set(id, { viewBox, drawing });
  return { id, viewBox };
}

/** Level lines, as a drawing of text has them: each from, to and at which height. */
export const iconLines = (...rows: [from: number, to: number, y: number][]) =>
  `<path d="${rows.map(([from, to, y]) => `M${from} ${y}H${to}`).join('')}"/>`;

/** The element that holds the drawings which have been shown. */
export function iconSprite(): SVGSVGElement {
  if (sprite?.isConnected) return sprite;
  sprite = document.createElementNS(svgNamespace, 'svg');
  sprite.style.cssText = 'position:absolute;width:0;height:0';
  sprite.setAttribute('aria-hidden', 'true');
  document.body.append(sprite);
  return sprite;
}

/** Makes sure that `<use href="#id">` finds the drawing. */
export function provideSymbol(id: string): void {
  const defined = drawings.get(id);
  if (!defined || document.getElementById(id)) return;
  const symbol = document.createElementNS(svgNamespace, 'symbol');
  symbol.id = id;
  symbol.setAttribute('viewBox', defined.viewBox);
  symbol.innerHTML = `<g fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round">${defined.drawing}</g>`;
  iconSprite().append(symbol);
}

/** An icon for views that are made of plain elements. */
export function iconElement({ id, viewBox }: IconSymbol, size: number): SVGSVGElement {
  provideSymbol(id);
  const icon = document.createElementNS(svgNamespace, 'svg');
  for (const [name, value] of Object.entries({ viewBox, width: size, height: size, 'aria-hidden': true }))
    icon.setAttribute(name, String(value));
  icon.appendChild(document.createElementNS(svgNamespace, 'use')).setAttribute('href', `#${id}`);
  return icon;
}
