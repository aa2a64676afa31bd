/*
 * Checks which nodes come from the HTML of lists, given in a parsed document as the function takes
 * it. Each result is written as one line, with children in brackets, and compared together with
 * the number of nodes made.
 */
import { expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { batchGenerateNodes } from './batchGenerateNodes';
import type { MindMapNode } from './treeRecord';

/**
 * A node A with the children A1 and A2 becomes 'A(A1 A2)'.
 */
const outline = ({ name, children }: MindMapNode): string =>
  children?.length ? `${name}(${children.map(outline).join(' ')})` : String(name);

test.each([
  ['a list', '<ol><li>A</li><li>B</li></ol>', 'A B', 2],
  ['a list inside an item', '<ol><li>A<ol><li>A1</li><li>A2</li></ol></li></ol>', 'A(A1 A2)', 3],
  ['a list after an item', '<ol><li>A</li><ol><li>A1</li></ol><li>B</li></ol>', 'A(A1) B', 3],
  ['bare items', '<p>Here:</p><li>A</li><li>B</li>', 'A B', 2],
  ['no list', '<p>a</p>', '', 0],
  ['bulleted lists', '<ul><li>A\n<ul>\n<li>A1</li></ul></li></ul>', 'A(A1)', 2],
  ['lists in and after an item', '<li>A<ol><li>A1</li></ol></li><ol><li>A2</li></ol>', 'A(A1 A2)', 3],
  ['an item with a bold start', '<ol><li><strong>T</strong> more</li></ol>', 'T more', 1],
])('makes nodes of %s', (_, html, expected, count) => {
  // The number counts nodes at every depth: 'A(A1) B' is two outermost nodes, but three made.
  const [nodes, made] = batchGenerateNodes({ node: parseInert(html), parentId: 'p' });
  expect([nodes.map(outline).join(' '), made]).toEqual([expected, count]);
  // Only the outermost nodes are looked at here; they belong to the given parent.
  expect(nodes.every(({ parent }) => parent === 'p')).toBe(true);
});

test('a name of markup characters stays text', () => {
  const [[node]] = batchGenerateNodes({ node: parseInert('<li>a &lt; b &amp; c</li>'), parentId: 'p' });
  // The name holds the bare letters, while the html has them escaped again.
  expect(node).toMatchObject({ name: 'a < b & c', html: "<p style='margin: 0;'>a &lt; b &amp; c</p>" });
});
