import type { Node } from 'prosemirror-model';
import { textColorOn } from '../../../base/tables/cellPalette';

const places: { readonly [value: string]: string } = {
  left: 'flex-start',
  top: 'flex-start',
  right: 'flex-end',
  center: 'center',
  bottom: 'flex-end',
  middle: 'center',
};

/** Aligns what a table or a cell holds, and the layers over it. A cell that says nothing follows its table. */
export function alignContent({ style }: HTMLElement, { attrs: { textAlign, verticalAlign } }: Node): void {
  style.textAlign = textAlign ?? '';
  style.verticalAlign = verticalAlign ?? '';
  style.setProperty('--cell-vertical-align', places[verticalAlign] ? verticalAlign : '');
  style.setProperty('--cell-layer-x', places[textAlign] ?? '');
  style.setProperty('--cell-layer-y', places[verticalAlign] ?? '');
}

/** The layer that shows a value over the cell's text has the cell's colour, on which it can be read. */
export function fitLayer(layer: HTMLElement, { attrs }: Node): void {
  layer.style.backgroundColor = attrs.backgroundColor || '';
  layer.style.color = textColorOn(attrs.backgroundColor);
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
