/*
 * Makes up to eight random changes in one copy of a small tree and a single rename in another, and
 * builds the result it wants from them: the changed copy with that rename in it. The renamed node
 * "z" belongs to somebody else, so the changes neither write in it nor take it away. Trees are
 * compared as text, by names and order but not by ids. A second test uses a fixed case, in which a
 * branch is deleted here and written in there.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { locate, walkTree } from '../base/tree/walkTree';
import { withUnsavedChanges } from './withUnsavedChanges';

/**
 * The first tree gives "1(a(b c(d)) e(f) g z)".
 */
const shape = ({ name, children }: MindMapNode): string =>
  name + (children?.length ? `(${children.map(shape).join(' ')})` : '');

/** Nodes of one letter each, "z" last: that one is another's. */
const tree = (): MindMapRoot => {
  const node = (id: string, ...children: MindMapNode[]) => ({ id, name: id, children });
  return node('1', node('a', node('b'), node('c', node('d'))), node('e', node('f')), node('g'), node('z'));
};

type Change = (tree: MindMapRoot, at: number, to: number) => void;
const changes: Record<string, Change> = {
  write: (root, at) => {
    pick(root, at).name += '+';
  },
  add(root, at) {
    const { record, parent } = locate(root, pick(root, at).id)!;
    const id = `n${[...walkTree(root)].length}`;
    parent!.children!.splice(parent!.children!.indexOf(record) + 1, 0, { id, name: id });
  },
  remove: (root, at) => void take(root, pick(root, at)),
  join(root, at) {
    const { record, parent } = locate(root, pick(root, at).id)!;
    const above = parent!.children![parent!.children!.indexOf(record) - 1];
    // The first of a row has nothing to be joined to, and children would be lost with their node.
    if (!above || record.children?.length) return;
    above.name += record.name!;
    take(root, record);
  },
  move(root, at, to) {
    const node = pick(root, at);
    const target = pick(root, to);
    // A node can't go into itself or below itself: taken out first, it would carry the target away
    // with it.
    if (locate(node, target.id)) return;
    take(root, node);
    target.children = [node, ...(target.children ?? [])];
  },
};
const pick = (root: MindMapRoot, at: number): MindMapNode => {
  // The root and "z" are not picked while there is another node.
  const own = [...walkTree(root)].filter(({ id }) => id !== '1' && id !== 'z');
  return own[at % own.length] ?? root.children!.at(-1)!;
};
function take(root: MindMapRoot, node: MindMapNode): void {
  const siblings = locate(root, node.id)!.parent!.children!;
  // Neither "z" nor a branch that holds it is removed.
  if (node.id !== 'z' && !locate(node, 'z')) siblings.splice(siblings.indexOf(node), 1);
}

test("what was changed since the last save stays so beside another's change", () => {
  const step = fc.tuple(fc.constantFrom(...Object.keys(changes)), fc.nat(20), fc.nat(20));
  fc.assert(
    fc.property(fc.array(step, { minLength: 1, maxLength: 8 }), steps => {
      const current = tree();
      // Stops changing once a single child is left below the root, as there may be nothing but "z"
      // to pick.
      for (const [name, at, to] of steps) if (current.children!.length > 1) changes[name](current, at, to);
      const newer = tree();
      newer.children!.at(-1)!.name = 'theirs';
      const wanted = structuredClone(current);
      locate(wanted, 'z')!.record.name = 'theirs';
      expect(shape(withUnsavedChanges(newer, tree(), current) ?? newer)).toBe(shape(wanted));
    }),
    { numRuns: 1000 },
  );
});

test('what somebody else has written in or below a deleted node comes back', () => {
  const current = tree();
  // Drops "a" and "e" with all below them, so "d", which is renamed next in the other copy, is
  // gone here.
  current.children = current.children!.slice(2);
  const newer = tree();
  Object.assign(locate(newer, 'd')!.record, { name: 'theirs' });
  expect(shape(withUnsavedChanges(newer, tree(), current)!)).toBe('1(a(c(theirs)) g z)');
});
