/*
 * Checks what markup looks like after a trip through the structure schema: throughStructure parses
 * it with white space kept in full, serializes the nodes into an empty document and hands back its
 * HTML for an exact string comparison.
 */
import { expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { markupStructureSchema } from './htmlStructureSchema';
import { VqmlParser } from './vqmlParser';
import { VqmlSerializer } from './vqmlSerializer';

const throughStructure = (html: string) => {
  const doc = VqmlParser.fromSchema(markupStructureSchema).parse(parseInert(html), {
    preserveWhitespace: 'full',
  });
  const target = parseInert('');
  VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(doc.content, {}, target);
  return target.innerHTML;
};

test('markup comes back element by element', () => {
  const markup =
    '<h1 style="other-props:eyJ9">a<b class="x">b</b></h1><table><tbody><tr><td data-colwidth="1,2">x</td></tr></tbody></table>' +
    '<p><abbr style="line-height: 2;" lang="lineHeight">text<span>more</span></abbr><vq-todo checked="true"></vq-todo></p>';
  expect(throughStructure(markup)).toBe(markup);
});

// The last item covers an edge case: it holds nothing but a list, so no empty item may stay behind
// in front of that list.
test('a list inside an item becomes its sibling, and what followed it there more items', () => {
  expect(
    throughStructure('<ul><li>A<ul><li>B</li></ul><div>C</div></li><li><ol><li>D</li></ol></li></ul>'),
  ).toBe('<ul><li>A</li><ul><li>B</li></ul><li>C</li><ol><li>D</li></ol></ul>');
});
