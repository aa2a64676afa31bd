/*
 * Checks with random nested lists that reading and writing clipboard markup keep the same tree.
 * Each sample is written as HTML and read by both `transfromToData` and `batchGenerateNodes`; then
 * the nodes are written by `transfromToList` and read once more. All of these are compared as
 * `Shape`, which holds words and nesting but no ids.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import { batchGenerateNodes } from '../../base/tree/batchGenerateNodes';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { transfromToData, transfromToList } from './clipboardLists';
import { wordsOf } from './nodeText';
import { fold } from './treeEdits';

interface Item {
  text: string;
  /** Lists stand in their item, or behind it. */
  inside: Item[];
  behind: Item[];
}

/**
 * `anyItem()` without a number takes one level less than the call around it, so `anyItem(3)` nests
 * three levels at most and ends at depth 1 with empty lists.
 */
const anyItem = fc.memo((depth): fc.Arbitrary<Item> => {
  const items = depth > 1 ? fc.array(anyItem(), { maxLength: 2 }) : fc.constant<Item[]>([]);
  const text = fc.constantFrom('tea', 'a < b & c', '100 %', '"milk"', 'x  y', '茶');
  return fc.record({ text, inside: items, behind: items });
});

/**
 * The ampersand goes first: `a < b` becomes `a &lt; b`, while the other order would turn it into
 * `a &amp;lt; b`.
 */
const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
const list = (items: Item[], blank: string): string =>
  items.length
    ? `<ul>${blank}${items.map(item => `<li>${escaped(item.text)}${list(item.inside, blank)}</li>${list(item.behind, blank)}`).join(blank)}${blank}</ul>`
    : '';

type Shape = [name: string, ...below: Shape[]];
/**
 * Children inside an item come before those behind it, in the order of the markup.
 */
const wanted = ({ text, inside, behind }: Item): Shape => [
  text.replace(/\s+/g, ' '),
  ...[...inside, ...behind].map(wanted),
];
/** With the words of each node, as `read` finds them. */
const shapeOf =
  (parent: string, read = ({ name = '' }: MindMapNode) => name) =>
  (node: MindMapNode): Shape => {
    // The parent ids are checked on the way down, since the shape itself doesn't hold them.
    expect(node.parent).toBe(parent);
    return [read(node).replace(/\s+/g, ' '), ...(node.children ?? []).map(shapeOf(node.id, read))];
  };
/**
 * Folds from the leaves up; a node without children comes back from `fold` unfolded.
 */
const foldAll = (node: MindMapNode): MindMapNode => fold({ ...node, children: node.children?.map(foldAll) });
const standalone = (node: MindMapNode) => wordsOf(node, true);

test('each item of a list becomes a node below the right one, and nodes become lists that say the same', () => {
  fc.assert(
    fc.property(
      fc.array(anyItem(3), { minLength: 1, maxLength: 3 }),
      fc.constantFrom('', '\n  '),
      fc.boolean(),
      (items, blank, isFolded) => {
        // At least one item is drawn, so there is a list and the `!` below holds.
        const markup = parseInert(list(items, blank));
        const expected = items.map(wanted);
        const nodes = transfromToData(markup.firstElementChild!, 'p')!;
        expect(nodes.map(shapeOf('p', standalone))).toEqual(expected);
        expect(batchGenerateNodes({ node: markup, parentId: 'p' })[0].map(shapeOf('p'))).toEqual(expected);
        const root: MindMapRoot = { id: 'p', name: 'p', children: isFolded ? nodes.map(foldAll) : nodes };
        const written = parseInert(
          transfromToList(
            nodes.map(({ id }) => id),
            root,
          ),
        );
        // Each id is written as a list of its own: three items at the top give three `<ul>`, which
        // are joined again here.
        const again = [...written.children].flatMap(each => transfromToData(each, 'q')!);
        expect(again.map(shapeOf('q', standalone))).toEqual(expected);
      },
    ),
    { numRuns: 300 },
  );
});
