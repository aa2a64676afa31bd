/*
 * Rewrites text whose spaces and line ends count, so that it shows the same without preformatting:
 * line ends become `br`, tabs four no-break spaces. `replacePreElements` turns each `pre` into a
 * `div`, while `convertPreformatted` follows `white-space` styles down through the children and
 * removes them.
 */
import { inertDocument } from '../../../../common/dom/inertDocument';
import { replaceElementTag, replaceWithAll } from '../../page/domNodes';
import { removeStyleProperty } from '../styles';
import { isInCodeBlock } from './codeBlocks';
import { isAmongCells, textNodes } from './layoutSpace';

/** Writes a text so that its spaces and lines show without preformatting. */
function writePreformatted(text: Text): void {
  if (isAmongCells(text)) return;
  if (text.data === ' ') {
    text.data = '\u00a0';
    return;
  }
  const lines = text.data.split(/\r?\n/).map(line => line.replace(/\t/g, '\u00a0'.repeat(4)));
  const parts = lines.flatMap((line, i) => {
    // Four spaces become no-break, plain, no-break, plain: none collapses, and the line can still
    // wrap.
    const written = line.replace(/ {2}/g, '\u00a0 ');
    return i ? [inertDocument.createElement('br'), written] : [written];
  });
  // An empty line leaves only its `br`: "a", blank, "b" gives a, br, br, b.
  replaceWithAll(
    text,
    parts.filter(part => part !== ''),
  );
}

export function replacePreElements(container: Element): void {
  for (const pre of container.querySelectorAll('pre')) {
    const div = replaceElementTag(pre, 'div') as HTMLElement;
    for (const text of textNodes(div)) {
      const lines = text.data.replace(/\t/g, '\u00a0'.repeat(4)).split(/\r?\n/);
      if (lines.length === 1) text.data = lines[0];
      else
        replaceWithAll(
          text,
          lines.flatMap((line, i) => (i ? [inertDocument.createElement('br'), line] : [line])),
        );
    }
  }
}

export function convertPreformatted(container: Element): void {
  const done = new Set<Element>();
  const convert = (element: Element) => {
    done.add(element);
    // What is written out needs no such style any more; a second read would change it again.
    const style = removeStyleProperty(element.getAttribute('style'), 'white-space');
    if (style) element.setAttribute('style', style);
    else element.removeAttribute('style');
    // A copy, since writing a text replaces it among the live child nodes.
    for (const child of Array.from(element.childNodes)) {
      if (child.nodeType === Node.TEXT_NODE) writePreformatted(child as Text);
      else if (child.nodeType === Node.ELEMENT_NODE && child.nodeName !== 'VQ-CRYPT') {
        const { whiteSpace } = (child as HTMLElement).style;
        // A child with another value, `normal` or `nowrap` say, is left out with all it holds.
        if (!whiteSpace || /^(?:pre|pre-wrap|inherit|unset)$/.test(whiteSpace)) convert(child as Element);
      }
    }
  };
  // Code blocks keep their line ends as text.
  for (const element of container.querySelectorAll<HTMLElement>('[style*="white-space" i]'))
    if (!done.has(element) && /^pre(?:-wrap)?$/.test(element.style.whiteSpace) && !isInCodeBlock(element))
      convert(element);
}
