/*
 * Checks the layout without a browser page: where nodes are placed, how branches are split into
 * sides and folded, which sibling comes next, and what paths links get. The trees are built by
 * `node`, whose one-letter ids let `ids` show an order as a short string.
 */
import { expect, test } from 'vitest';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { constructNodesAndLinks } from './constructNodesAndLinks';
import { findSiblingNode } from './findSiblingNode';
import { generatePathByType } from './generatePathByType';
import { findNode } from './LayoutNode';
import { setSize } from './measureNode';
import { handleInitData, sideState, splitSides, storeSides } from './sides';
import { toggleChildren } from './toggleChildren';

/**
 * The size is set here because `constructNodesAndLinks` needs each node measured beforehand.
 */
function node(id: string, children: MindMapNode[] = [], more: Partial<MindMapNode> = {}): MindMapNode {
  const made = { id, children, ...more };
  setSize(made, { width: 160, height: 40 });
  return made;
}
const ids = (nodes: MindMapNode[] | null | undefined) => (nodes ?? []).map(({ id }) => id).join('');
const childrenOf = ({ children }: MindMapNode) => children;

test.each(['right', 'left', 'both', 'organization', 'dendriform'])(
  'no two nodes of the %s layout overlap, and the root has a place',
  direction => {
    const root = node('1', [node('a', [node('b'), node('c')]), node('d'), node('e', [node('f')]), node('g')]);
    // Must come before the layout, which sorts the root's branches by their side.
    if (direction === 'both') splitSides(root);
    const { nodes, positions, links } = constructNodesAndLinks(root, direction, childrenOf);
    // Eight nodes, of which each but the root has one link to its parent.
    expect(links).toHaveLength(7);
    expect(positions.has('1')).toBe(true);
    const boxes = nodes.map(({ data, xSize, ySize, depth }) => {
      const { x, y } = positions.get(data.id)!;
      // The dendriform root hangs above its position.
      const top = direction === 'dendriform' && depth === 0 ? x - xSize : x - xSize / 2;
      // 60 is taken off along the growth, so boxes may reach that far into each other before the
      // test fails.
      return { top, bottom: top + xSize, left: y, right: y + ySize - 60 };
    });
    for (const [i, a] of boxes.entries())
      for (const b of boxes.slice(i + 1))
        expect(a.right <= b.left || b.right <= a.left || a.bottom <= b.top || b.bottom <= a.top).toBe(true);
  },
);

test('the left side ends where its parents begin', () => {
  // Each node is 160 wide and the root begins at 0, so `a` begins at 0 - 160 and `b` at -160 -
  // 160.
  const { positions } = constructNodesAndLinks(node('1', [node('a', [node('b')])]), 'left', childrenOf);
  expect([positions.get('a')!.y, positions.get('b')!.y]).toEqual([-160, -320]);
});

test('five branches are split three to two, and a folded side is stored and found again', () => {
  const root: MindMapRoot = node(
    '1',
    [...'abcde'].map(id => node(id)),
  );
  splitSides(root);
  toggleChildren(root, 'both', 'left');
  expect([ids(root.children), ids(root._children)]).toEqual(['abc', 'de']);
  // The deep copy shares no node with `root`, so what follows can't lean on changes made to the
  // first tree.
  const stored: MindMapRoot = structuredClone(storeSides(root));
  expect(stored.children!.map(({ display }) => display)).toEqual([true, true, true, false, false]);
  handleInitData(stored);
  expect(sideState(stored, 'left').isShow).toBe(false);
  // The second toggle opens the side again: `d` and `e` return behind the others, and nothing
  // stays folded.
  toggleChildren(stored, 'both', 'left');
  expect([ids(stored.children), ids(stored._children)]).toEqual(['abcde', '']);
});

test('what the outline has added to a folded side stays where it is, and opens the side', () => {
  // `c` lies on the left without `display: false`, and this one shown branch is enough to open the
  // side for `b` and `d` too.
  const left = { direction: 'left' };
  const root: MindMapRoot = node('1', [
    node('a'),
    node('b', [], { ...left, display: false }),
    node('c', [], left),
    node('d', [], { ...left, display: false }),
  ]);
  handleInitData(root);
  expect([ids(root.children), ids(root._children)]).toEqual(['abcd', '']);
});

test('siblings go round, on their own side only', () => {
  const root = node(
    '1',
    [...'abcde'].map(id => node(id)),
  );
  splitSides(root);
  const tree = constructNodesAndLinks(root, 'both', childrenOf).root;
  const from = (id: string, which: 'previous' | 'next') =>
    findSiblingNode(which, findNode(id, tree)!, 'both')?.data.id;
  // The right side holds `a`, `b` and `c`, the left `d` and `e`. Before `a` the index is -1, which
  // `at` reads as the last, `c`; after `c` it is 3 % 3 = 0, so `a`; before `d` it is again -1, now
  // `e`.
  expect([from('a', 'previous'), from('c', 'next'), from('d', 'previous')]).toEqual(['c', 'a', 'e']);
});

test.each([
  ['rightAngle', 'right', 'M10,0L40,0L40,50L100,50'],
  ['rightAngle', 'left', 'M10,0L-20,0L-20,50L100,50'],
  ['rightAngle', 'dendriform', 'M10,0L10,0L10,50L100,50'],
  ['fillet', 'right', 'M10,0L40,0L40,35A15,15 0 0 0 55,50L100,50'],
  [undefined, 'right', 'M10,0C55,0 55,50 100,50'],
])('a %s link of the %s layout', (type, direction, path) => {
  // `x` runs across the growth, so on the screen the line goes from 10,0 to 100,50. The target is
  // the same for the left layout, where only the first leg turns round, to -20.
  const points = { source: { x: 0, y: 10 }, target: { x: 50, y: 100 }, direction };
  expect(generatePathByType(type, points)).toBe(path);
});
