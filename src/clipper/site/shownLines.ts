import {
  closest,
  computedStyleOf,
  isElement,
  matches,
  nodeType,
  nodeValue,
  outerNode,
  ownStyleOf,
} from '../page/dom';
import { isShownAsBlock } from '../serializer/looksOfName';

/** A site's rules stay behind, and with them what shows the lines and indents that a text has by itself. */

const isInLine = (node: Node | null) =>
  !isElement(node) || /^(?:inline|contents)/.test(computedStyleOf(node).display);

const keepGap = (blanks: string) => '\u00a0'.repeat(blanks.length);

/** A copy of the text, with a break for each line that the page begins in it. */
export function copyOfText(text: Node): Node[] {
  const value = nodeValue(text) ?? '';
  const outer = outerNode(text);
  const whole = [text.cloneNode()];
  if (nodeType(text) !== 3 || !/\n|\t| {2}/.test(value) || !isElement(outer) || closest(outer, 'pre'))
    return whole;
  const { whiteSpace } = computedStyleOf(outer);
  if (!/^(?:pre|break-spaces)/.test(whiteSpace)) return whole;
  // Between boxes it is only how the page is written.
  if (!value.trim() && !(isInLine(text.previousSibling) && isInLine(text.nextSibling))) return whole;
  const lines =
    whiteSpace === 'pre-line'
      ? value.split(/[ \t]*\n[ \t]*/)
      : value
          .replace(/\t/g, '    ')
          .split('\n')
          .map((line, i) => line.replace(i > 0 ? /^ +| {2,}/g : / {2,}/g, keepGap));
  return lines.flatMap((line, i) => [
    ...(i > 0 ? [document.createElement('br')] : []),
    ...(line ? [document.createTextNode(line)] : []),
  ]);
}

/** Whether only the page's rules put the element on a new line of code. */
export function beginsLineOfCode(element: Element): boolean {
  const { previousSibling: before } = element;
  if (!isElement(before) || !matches(element, 'pre span, pre code') || isInLine(element)) return false;
  // The clip says this itself.
  if (ownStyleOf(element)?.display || (element.localName === 'span' && isShownAsBlock(element))) return false;
  const hasEnded = before.textContent?.endsWith('\n') || before.lastElementChild?.localName === 'br';
  return !hasEnded && element.getBoundingClientRect().top >= before.getBoundingClientRect().bottom - 1;
}
