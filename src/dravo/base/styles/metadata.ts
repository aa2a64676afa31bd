import { declarationsOf, writeStyle } from './styleText';

/**
 * What a note says of an element beyond its looks stands in its style, under names of our own. A
 * browser drops those as soon as it rewrites the style, so in the editor they are data attributes.
 */
const rxCorvantaCustomStyleAttr = /^(?:-(?:vq|corvanta)-[\w-]+|other-props)$/;
const rxCorvantaCustomDataAttr = /^data-(?:(?:vq|corvanta)-[\w-]+|other-props)$/;
const marker = 'data-has-metadata';

/** Marks a date of the newer editor with the day, or day and time, that belongs to its moment. */
export const dateWords = 'data-date';

export const metadataImportSelectors: readonly string[] = [
  '[style*="-vq-"]',
  '[style*="-corvanta-"]',
  '[style*="other-props"]',
];
export const metadataExportSelectors: readonly string[] = [`[${marker}]`];

const attributeName = (name: string) => (name.startsWith('data-') ? name : `data-${name.replace(/^-/, '')}`);
const styleName = (attribute: string) =>
  attribute.replace(/^data-(?!other-props)/, '-').replace(/^data-/, '');

export const isMetadataAttribute = (name: string): boolean =>
  name === marker || name === dateWords || rxCorvantaCustomDataAttr.test(name);

export const hasMetadata = (element: Element): boolean =>
  element.getAttributeNames().some(name => rxCorvantaCustomDataAttr.test(name));

/** Null takes the entry away. */
export function setMetadata(element: Element, name: string, value: unknown): void {
  const attribute = attributeName(name);
  if (value === null) element.removeAttribute(attribute);
  else element.setAttribute(attribute, String(value));
  element.toggleAttribute(marker, false);
  if (hasMetadata(element)) element.setAttribute(marker, 'true');
}

export const getMetadata = (element: Element, name: string): string | null =>
  element.getAttribute(attributeName(name));

export function convertStylesToDataAttributes(element: Element): void {
  const declarations = declarationsOf(element.getAttribute('style') ?? '');
  const isMetadata = ([name]: [string, string]) => rxCorvantaCustomStyleAttr.test(name);
  const metadata = declarations.filter(isMetadata);
  if (!metadata.length) return;
  for (const [name, value] of metadata) element.setAttribute(attributeName(name), value);
  element.setAttribute(marker, 'true');
  writeStyle(
    element,
    declarations.filter(declaration => !isMetadata(declaration)),
  );
}

export function convertDataAttributesToStyles(element: Element): void {
  const names = element.getAttributeNames().filter(name => rxCorvantaCustomDataAttr.test(name));
  const metadata = names.map((name): [string, string] => [styleName(name), element.getAttribute(name) ?? '']);
  writeStyle(element, [...declarationsOf(element.getAttribute('style') ?? ''), ...metadata]);
  for (const name of [...names, marker]) element.removeAttribute(name);
}
