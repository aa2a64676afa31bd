/** A style's declarations as written, also those that no browser knows. */
export function declarationsOf(style: string): [name: string, value: string][] {
  // A semicolon within quotes or brackets belongs to the value.
  const pieces = style.match(/(?:[^;"'(]|"[^"]*"|'[^']*'|\([^)]*\)|["'(])+/g) ?? [];
  // "color: red; x" gives color with "red", and x with an empty value.
  return pieces
    .filter(piece => piece.trim())
    .map(piece => {
      // Only the first colon divides, so a value such as "url(data:x)" stays whole.
      const colon = piece.indexOf(':');
      return colon < 0 ? [piece.trim(), ''] : [piece.slice(0, colon).trim(), piece.slice(colon + 1).trim()];
    });
}

const written = (declarations: [string, string][]) =>
  declarations.map(([name, value]) => `${name}: ${value};`).join(' ');

/**
 * An empty list removes the attribute rather than leaving it blank.
 */
export function writeStyle(element: Element, declarations: [string, string][]): void {
  if (declarations.length) element.setAttribute('style', written(declarations));
  else element.removeAttribute('style');
}

export function getStyle(element: Element, name: string): string {
  // Of repeated declarations the last wins, as the map overwrites earlier ones.
  return new Map(declarationsOf(element.getAttribute('style') ?? '')).get(name) ?? '';
}

export function setStyle(element: Element, name: string, value: unknown): void {
  // Drops every earlier declaration of the name; the new one goes to the end.
  const others = declarationsOf(element.getAttribute('style') ?? '').filter(([known]) => known !== name);
  writeStyle(element, [...others, [name, String(value)]]);
}

export function removeStyle(element: Element, name: string): void {
  const before = declarationsOf(element.getAttribute('style') ?? '');
  const after = before.filter(([known]) => known !== name);
  // Written only if something was dropped, so an unaffected attribute keeps its exact text.
  if (after.length < before.length) writeStyle(element, after);
}
