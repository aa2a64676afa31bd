/** Belongs to no page: what is built or parsed in it runs no handler and loads nothing. */
export const inertDocument: Document = document.implementation.createHTMLDocument('');

/** An element outside every page that holds what the HTML text describes. */
export function parseInert(html: string): HTMLElement {
  const container = inertDocument.createElement('div');
  container.innerHTML = html;
  return container;
}
