/*
 * Sends actions through outlineReducer and checks the resulting tree, editing state, node count
 * and history. The tests share one small tree: root 1 with child a, which holds a1, and child b,
 * which is folded over b1 and b2. They start from that state or from a copy with another tree, and
 * since the reducer returns new states, no test disturbs the next.
 */
import { expect, test } from 'vitest';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import * as actions from './actions';
import { capabilitiesOf } from './capabilities';
import { initialState } from './OutlineState';
import { outlineReducer } from './outlineReducer';

const node = (id: string, children: MindMapNode[] = [], more = {}): MindMapNode => ({
  id,
  name: id,
  children,
  ...more,
});
const tree = node('1', [
  node('a', [node('a1')]),
  { ...node('b'), isFolded: true, _children: [node('b1'), node('b2')] },
]) as MindMapRoot;
const state = { ...initialState(), data: tree };
/**
 * Nodes made by the reducer get ids that a test can't foresee, so a name is preferred where there
 * is one.
 */
const ids = (nodes: MindMapNode[] | null | undefined) => nodes?.map(({ id, name }) => name || id);

test('a first child of a folded node stands before those that were folded', () => {
  const next = outlineReducer(state, actions.appendChildNode('b', { plain: 'new', html: '<p>new</p>' }));
  const [, b] = next.data.children!;
  expect(ids(b.children)).toEqual(['new', 'b1', 'b2']);
  expect(b).toMatchObject({ isFolded: false, _children: [] });
  expect(next.editNodeId).toBe(b.children![0].id);
  // The tree now has seven nodes, and the root isn't counted.
  expect(next.nodeAmount).toBe(6);
});

test('a node that takes over folded children keeps them folded', () => {
  const next = outlineReducer(
    state,
    actions.insertAdjacentNode({
      position: 'after',
      baseNodeId: 'b',
      insertedNodeId: '1',
      transformChild: true,
      direction: 'left',
    }),
  );
  const [, b, made] = next.data.children!;
  expect(b).toMatchObject({ isFolded: false, children: [], _children: [] });
  expect(made).toMatchObject({ isFolded: true, direction: 'left', parent: '1' });
  // The children must name their new parent, not only stand in its list.
  expect(made._children?.every(child => child.parent === made.id)).toBe(true);
});

test('what is joined to a text that ends with a quote goes on behind that', () => {
  const quoting = node('a', [], { name: 'x quote', html: '<p>x</p><blockquote>quote</blockquote>' });
  const next = outlineReducer(
    { ...state, data: node('1', [quoting]) as MindMapRoot },
    actions.supplyNodeContent('a', { plain: ' on', html: '<p> on</p>' }),
  );
  expect(next.data.children![0].html).toBe('<p>x</p><blockquote>quote on</blockquote>');
});

test('several nodes come in order where they are wanted', () => {
  const lines = ['x', 'y', 'z'].map(plain => ({ plain, html: `<p>${plain}</p>` }));
  const next = outlineReducer(state, actions.batchAppendChildNode('1', 1, lines));
  expect(ids(next.data.children)).toEqual(['a', 'x', 'y', 'z', 'b']);
  // Six nodes and three new ones make nine, less the root.
  expect(next.nodeAmount).toBe(8);
});

// The first level stands in the order r1, r2, l1, l2. Behind r2 is the seam between the sides, and
// a node dropped there joins the right.
test.each([
  ['behind', 'l2', 'left'],
  ['between', 'l1', 'left'],
  ['at the seam', 'r2', 'right'],
  ['between those on the right', 'r1', 'right'],
])('a node that comes to the first level %s joins the side that it stands on', (_, targetNodeId, side) => {
  // A node that names no side stands on the right.
  for (const right of ['right', undefined])
    for (const from of ['r1', 'l1']) {
      // Each row runs four times: with the right side named or left out, and with a node that
      // comes from a parent on the right or on the left.
      const sides = { r1: right, r2: right, l1: 'left', l2: 'left' };
      // An undefined direction passes undefined as the last argument, so node falls back to its
      // empty default and the field is missing altogether.
      const level = Object.entries(sides).map(([id, direction]) =>
        node(id, [node(`${id}'s`)], direction && { direction }),
      );
      const place = { targetNodeId, targetNodeParentId: '1', position: 'after' as const };
      const drop = actions.dragNode({ ...place, baseNodeId: `${from}'s`, baseNodeParentId: from });
      const { children } = outlineReducer({ ...state, data: node('1', level) as MindMapRoot }, drop).data;
      const moved = children?.find(({ id }) => id === `${from}'s`);
      expect(moved?.direction ?? 'right').toBe(side);
    }
});

test('the map shows several nodes of both sides in the order in which they came', () => {
  const sides = ['right', 'left', 'right', undefined, 'left'];
  const came = sides.map((direction, i) => node(String(i), [], direction && { direction }));
  for (const level of [[], [node('r', [], { direction: 'right' })], [node('l', [], { direction: 'left' })]]) {
    const { children } = outlineReducer(
      { ...state, data: node('1', level) as MindMapRoot },
      actions.paste('1', came),
    ).data;
    // Puts the right side before the left. The sort is stable, so each side keeps its order. Had
    // the pasted nodes kept their own sides, an empty level would show 0, 2, 3, 1, 4.
    const shown = [...children!].sort(
      (a, b) => Number(a.direction === 'left') - Number(b.direction === 'left'),
    );
    // Behind a node on the left, this order can only come out if all five nodes have joined the
    // left.
    expect(ids(shown)).toEqual([...ids(level)!, '0', '1', '2', '3', '4']);
  }
});

// Each action misses in its own way: an unknown id, a parent that isn't the node's own, a node
// without an image, a move into the node's own branch, or an empty history.
test.each([
  actions.appendChildNode('nobody'),
  actions.deleteNode('a', 'b'),
  actions.editLink({ nodeId: 'nobody', link: { url: 'x' } }),
  actions.resizeImage({ nodeId: 'a', width: 100, height: 100 }),
  actions.increaseIndent({ baseNodeId: 'a', siblingNodeId: 'a1', parentNodeId: '1' }),
  actions.undo(),
  actions.redo(),
])('$type that can do nothing leaves everything as it is', action => {
  // toBe compares identity, so even an equal copy of the state would fail.
  expect(outlineReducer(state, action)).toBe(state);
});

test('the history is limited, and a new change ends what could be made again', () => {
  let current = state;
  // The edits name the node 0 to 119. The last 100 trees are kept, the oldest of them from before
  // edit 20, so undoing everything ends at 19 and one redo gives 20.
  for (let i = 0; i < 120; i++)
    current = outlineReducer(current, actions.updateNodeContent('a', { plain: String(i), html: '' }));
  let steps = 0;
  for (; current.past.length; steps++) current = outlineReducer(current, actions.undo());
  expect(steps).toBe(100);
  expect(current.data.children![0].name).toBe('19');
  current = outlineReducer(current, actions.redo());
  expect(current.data.children![0].name).toBe('20');
  expect(outlineReducer(current, actions.deleteNode('a1', 'a')).future).toEqual([]);
});

test('what can be done with a node depends on where it stands', () => {
  // The flags are compared as a list, so the expected values depend on the order of keys in what
  // capabilitiesOf returns.
  const can = (id: string) => Object.values(capabilitiesOf(tree, id));
  expect(can('1')).toEqual([false, false, false]);
  expect(can('a')).toEqual([false, false, true]);
  // b differs from a by the sibling before it, and a1 differs by standing below the first level.
  expect(can('b')).toEqual([true, false, true]);
  expect(can('a1')).toEqual([false, true, true]);
});
