/*
 * Builds HTML elements and icons directly in the DOM. iconButton joins the other two: element
 * makes the button, iconElement its drawing, which refers by id to a symbol that provideSymbol is
 * asked for first.
 */
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { provideSymbol } from '../../../common/ui/icons/iconSprite';
import { setAttributes, svgElement } from './svgElement';

type Attributes = Record<string, string | number | undefined>;

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  attributes: Attributes = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  setAttributes(made, attributes);
  made.append(...children);
  return made;
}

export function iconElement({ id, viewBox }: IconSymbol, size = 20): SVGSVGElement {
  provideSymbol(id);
  const icon = svgElement('svg', { viewBox, width: size, height: size, 'aria-hidden': 'true' });
  icon.append(svgElement('use', { href: `#${id}` }));
  return icon;
}

/** A button that shows only its drawing; its name is read out and shown as a tip. */
export function iconButton(
  icon: IconSymbol,
  name: string,
  attributes: Attributes,
  onClick: (event: MouseEvent) => void,
): HTMLButtonElement {
  // The caller's attributes come last, so they can replace the type, title or label given here.
  const button = element(
    'button',
    { type: 'button', title: name, 'aria-label': name, ...attributes },
    iconElement(icon),
  );
  button.addEventListener('click', onClick);
  return button;
}

export function removeById(...ids: string[]): void {
  // An id that isn't on the page is passed over.
  for (const id of ids) document.getElementById(id)?.remove();
}
