/** Changes an element's style text; an empty one leaves no attribute. */
export function updateStyle(element: Element, change: (style: string) => string): void {
  const style = change(element.getAttribute('style') ?? '').trim();
  if (style) element.setAttribute('style', style);
  else element.removeAttribute('style');
}
