import { getStyleProperty, setStyleProperty } from '../styles';

const lines = /^(?:DIV|P|CENTER|BLOCKQUOTE|H[1-6])$/;

const linesIn = (wrapper: Element): Element[] =>
  Array.from(wrapper.children).filter(
    child => lines.test(child.nodeName) && !child.getAttribute('style')?.includes('-vq-'),
  );

function setStyle(element: Element, name: string, value: string): void {
  element.setAttribute('style', setStyleProperty(element.getAttribute('style'), name, value));
}

const pixels = (element: Element, name: string) =>
  Number.parseInt(getStyleProperty(element.getAttribute('style'), name) ?? '', 10) || 0;

/**
 * Older editors align and indent several lines by an element around them. Here each line says so itself:
 * the elements around it are left out when a note is read.
 */
export function spreadBlockStyles(container: Element): void {
  for (const wrapper of container.querySelectorAll('center, div[style*="text-align"]')) {
    const align =
      getStyleProperty(wrapper.getAttribute('style'), 'text-align') ??
      (wrapper.nodeName === 'CENTER' ? 'center' : null);
    if (!align) continue;
    for (const line of linesIn(wrapper))
      if (line.nodeName !== 'CENTER' && !getStyleProperty(line.getAttribute('style'), 'text-align'))
        setStyle(line, 'text-align', align);
  }
  // What browsers write for an indented line: a quote that has only a margin at its left.
  for (const wrapper of container.querySelectorAll('blockquote[style*="margin"]')) {
    const indent =
      pixels(wrapper, 'margin-left') ||
      Number.parseInt(getStyleProperty(wrapper.getAttribute('style'), 'margin')?.split(' ')[3] ?? '', 10);
    if (!indent) continue;
    for (const line of linesIn(wrapper))
      setStyle(line, 'margin-left', `${pixels(line, 'margin-left') + indent}px`);
  }
}
