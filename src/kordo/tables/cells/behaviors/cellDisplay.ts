import type { Node } from 'prosemirror-model';

const places: { readonly [value: string]: string } = {
  right: 'flex-end',
  center: 'center',
  bottom: 'flex-end',
  middle: 'center',
};

/** The layer that shows a value over the cell's text looks like the cell. */
export function fitLayer(layer: HTMLElement, { attrs }: Node): void {
  layer.style.justifyContent = places[attrs.textAlign] ?? 'flex-start';
  layer.style.alignItems = places[attrs.verticalAlign] ?? 'flex-start';
  layer.style.backgroundColor = attrs.backgroundColor || '';
}

export function showText(layer: HTMLElement | null, cell: Node, text: string, className: string): void {
  if (!layer) return;
  fitLayer(layer, cell);
  let box = layer.firstElementChild;
  if (!box || layer.childElementCount > 1) {
    layer.replaceChildren();
    box = layer.appendChild(document.createElement('span'));
  }
  box.className = className;
  if (box.textContent !== text) box.textContent = text;
}
