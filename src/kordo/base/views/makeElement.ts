export function makeElement(tag: string, className = ''): HTMLElement {
  const element = document.createElement(tag);
  if (className) element.className = className;
  return element;
}

/** An element beside a block's text, in which nobody writes. */
export function fixedElement(tag: string, className: string): HTMLElement {
  const element = makeElement(tag, className);
  element.contentEditable = 'false';
  return element;
}
