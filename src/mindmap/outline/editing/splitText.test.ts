/*
 * Tries splitText on 500 generated pairs of text and caret place. The letters of both parts, one
 * after the other, must equal those of the editor's own text, which can still be read afterwards
 * because splitText works on a clone.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { edit, place, richTexts, select } from '../../base/testing/anyRichText';
import { splitText } from './splitText';

/** Each letter with the elements around it, but for how many lists and lines there are. */
function lettersIn(html: string): string[] {
  const holder = document.createElement('div');
  holder.innerHTML = html;
  const letters: string[] = [];
  const walk = (node: Node, around: string) => {
    if (node.nodeType === Node.TEXT_NODE)
      letters.push(...[...node.nodeValue!].map(letter => around + letter));
    // An a in a paragraph gives "DIV P a", a bold b there "DIV P STRONG b".
    for (const child of node.childNodes) walk(child, `${around}${node.nodeName} `);
  };
  walk(holder, '');
  return letters;
}

test('a text that is parted anywhere keeps all its letters, in their order and with their formats', () => {
  fc.assert(
    fc.property(richTexts, place, (html, at) => {
      const editor = edit(html);
      select(editor, at, at);
      const { kept, moved } = splitText(editor);
      expect([...lettersIn(kept.html), ...lettersIn(moved.html)]).toEqual(
        lettersIn(editor.serializing().html),
      );
    }),
    { numRuns: 500 },
  );
});
