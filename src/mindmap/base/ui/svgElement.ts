/**
 * Makes SVG elements and sets attributes on elements of either kind; undefined removes an
 * attribute, and an unchanged value isn't written again, so observers hear nothing of it.
 */
type Attributes = Record<string, string | number | undefined>;

export function setAttributes(element: Element, attributes: Attributes): void {
  for (const [name, value] of Object.entries(attributes))
    if (value === undefined) element.removeAttribute(name);
    else if (element.getAttribute(name) !== String(value)) element.setAttribute(name, String(value));
}

export function svgElement<Name extends keyof SVGElementTagNameMap>(
  name: Name,
  attributes: Attributes = {},
): SVGElementTagNameMap[Name] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name);
  setAttributes(element, attributes);
  return element;
}

/** What XML can't hold: most control characters, and halves of surrogate pairs. */
const notXml = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

/**
 * The characters go first: encodeURIComponent throws at half a surrogate pair, and an XML reader
 * rejects the rest.
 */
export const svgAddress = (svg: string): string =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg.replace(notXml, ''))}`;
