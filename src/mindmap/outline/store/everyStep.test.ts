/*
 * Drives the reducer through 400 random rounds for each seed and checks after a step that nothing
 * was lost, doubled or misplaced, then walks the last hundred steps back and forth. A round picks
 * nodes among those shown, builds the candidate actions for them and applies one. Trees are
 * frozen, so a reducer that wrote into an old one would throw. Failure messages name the latest
 * ten steps, and the seed stands in the test's title.
 */
import { expect, test } from 'vitest';
import { freezeDeep } from '../../../common/testing/freezeDeep';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import * as actions from './actions';
import type { OutlineAction } from './OutlineAction';
import { initialState } from './OutlineState';
import { outlineReducer } from './outlineReducer';

/**
 * The remark repeats the id, so a missing remark points to the node that it came from.
 */
const node = (id: string, more: Partial<MindMapNode> = {}): MindMapNode => ({
  id,
  name: id,
  remark: { htmlContent: `<p>${id}</p>` },
  ...more,
});

/** As the map leaves it: one side of the root folded, and a folded branch on the other. */
const tree: MindMapRoot = freezeDeep(
  node('1', {
    treeDirection: 'both',
    children: [
      node('a', { children: [node('a1'), node('a2')] }),
      node('b', { isFolded: true, _children: [node('b1', { children: [node('b11')] })] }),
    ],
    _children: [
      node('l', { direction: 'left', display: false, children: [node('l1')] }),
      node('m', { direction: 'left' }),
    ],
  } as Partial<MindMapRoot>),
);

/**
 * Folded nodes count too, or folding a branch would look like a loss.
 */
const idsOf = (root: MindMapNode) => [...walkTree(root)].map(({ id }) => id);
/** What the remarks say, line by line: a node can have taken over those of others. */
const remarksOf = (root: MindMapNode) =>
  [...walkTree(root)].flatMap(({ remark }) => remark?.htmlContent?.match(/<p>.*?<\/p>/g) ?? []);
/** Text, link, picture and whatever else is a node's own: a step changes that of one node only. */
const ownOf = ({ children, _children, isFolded, display, parent, direction, ...own }: MindMapNode) => own;

/** Where a step puts its node: beside another, or among those below it. */
type Place = ['before' | 'after' | 'first' | 'last', id: string];

/**
 * Reads back the id that the step was given: for 'before' the next sibling, for 'after' the
 * previous one, for 'first' and 'last' the parent, provided that the node is at that end. Among a,
 * b, c, a node b that was put 'before' yields c. A wrong place yields another id or undefined.
 */
function placeOf(root: MindMapNode, id: string, [at]: Place): string | undefined {
  const parent = [...walkTree(root)].find(({ children }) => children?.some(child => child.id === id));
  const siblings = parent?.children ?? [];
  const index = siblings.findIndex(child => child.id === id);
  if (at === 'first' || at === 'last')
    return index === (at === 'first' ? 0 : siblings.length - 1) ? parent?.id : undefined;
  return siblings[index + (at === 'before' ? 1 : -1)]?.id;
}

/**
 * The fixed seeds make a failure repeatable. The last one comes from VITE_SEED and falls back to 5
 * when that is missing, no number or 0; a seed of 0 would yield nothing but zeros.
 */
const seeds = [3, 17, 230, Number((import.meta as { env?: Record<string, string> }).env?.VITE_SEED) || 5];

test.each(seeds)(
  'nothing goes unless it was deleted, all stands where it was put, each step is undone and redone (%i)',
  seed => {
    let random = seed;
    // The same seed gives the same run: 3 becomes 3 * 48271 = 144813, so `below(10)` returns 3.
    // The product stays under 2^53, which keeps it exact.
    const below = (count: number) => {
      random = (random * 48271) % 2147483647;
      return random % count;
    };
    const text = () => ({ plain: `t${below(99)}`, html: `<p>t${below(99)}</p>` });
    let state = { ...initialState(), data: tree };
    // The starting tree and then the result of each recorded step, compared by identity at the
    // end.
    const trees = [tree];
    const done: string[] = [];

    for (let i = 0; i < 400; i++) {
      // Pairs of a node and its parent. Only `children` is followed, so folded nodes are never
      // picked.
      const shown: [MindMapNode, MindMapNode | undefined][] = [];
      const collect = (at: MindMapNode, parent?: MindMapNode) => {
        shown.push([at, parent]);
        for (const child of at.children ?? []) collect(child, at);
      };
      collect(state.data);
      const [at, parent] = shown[below(shown.length)];
      const [target, targetParent] = shown[below(shown.length)];
      const grandParent = shown.find(([each]) => each === parent)?.[1];
      // For a first child the index is -1, which reads as undefined, and no indent is offered.
      const beside = parent?.children?.[parent.children.indexOf(at) - 1];
      const nodeId = at.id;
      const side = (['before', 'after'] as const)[below(2)];
      const dropsAt = (['before', 'after', 'child'] as const)[below(3)];
      // Falsy entries are steps that this node cannot take. A pair adds the place where the node
      // has to end up. An action listed more than once is drawn more often.
      const wanted: (OutlineAction | undefined | false | [OutlineAction, Place | undefined])[] = [
        [actions.appendChildNode(nodeId, text()), ['first', nodeId]],
        [actions.appendChildNode(nodeId), ['first', nodeId]],
        parent && [
          actions.insertAdjacentNode({
            position: side,
            baseNodeId: nodeId,
            insertedNodeId: parent.id,
            data: text(),
            transformChild: below(2) === 0,
            direction: at.direction,
          }),
          [side, nodeId],
        ],
        actions.batchAppendChildNode(nodeId, below((at.children?.length ?? 0) + 1), [text(), text()]),
        [actions.paste(nodeId, [node(`p${i}`, { children: [node(`p${i}a`)] })]), ['last', nodeId]],
        [actions.batchUpdateNodes({ editNodeId: nodeId, batchNodes: [node(`q${i}`)] }), ['last', nodeId]],
        actions.changeFoldingStatus({ nodeId, status: below(2) === 0 }),
        actions.changeFoldingStatus({ nodeId, status: true }),
        actions.changeFoldingStatus({ nodeId, status: true }),
        parent &&
          beside && [
            actions.increaseIndent({ baseNodeId: nodeId, siblingNodeId: beside.id, parentNodeId: parent.id }),
            ['last', beside.id],
          ],
        parent &&
          grandParent && [
            actions.decreaseIndent({
              baseNodeId: nodeId,
              parentNodeId: parent.id,
              grandParentNodeId: grandParent.id,
            }),
            ['after', parent.id],
          ],
        parent &&
          targetParent &&
          target !== at && [
            actions.dragNode({
              position: dropsAt,
              baseNodeId: nodeId,
              baseNodeParentId: parent.id,
              targetNodeId: target.id,
              targetNodeParentId: targetParent.id,
            }),
            // Nothing moves into itself.
            idsOf(at).includes(target.id) ? undefined : [dropsAt === 'child' ? 'first' : dropsAt, target.id],
          ],
        parent && actions.deleteNode(nodeId, parent.id),
        parent && actions.deleteNode(nodeId, parent.id, { heirId: parent.id }),
        parent && actions.addToSelectedGroup(nodeId),
        actions.batchRemoveNodes(),
        actions.updateNodeContent(nodeId, text()),
        actions.editLink({ nodeId, link: { url: `u${below(3)}` } }),
        actions.deleteLink(nodeId),
        actions.editNodeIcon({ nodeId, icons: below(2) ? ['star'] : [] }),
        actions.editImage({ nodeId, image: { hash: `h${below(3)}` } }),
        actions.resizeImage({ nodeId, width: below(99), height: 20 }),
      ];
      const chosen = wanted[below(wanted.length)];
      if (!chosen) continue;
      const [action, place] = Array.isArray(chosen) ? chosen : [chosen];
      const before = state;
      // History and host hold the same records.
      state = freezeDeep(outlineReducer(state, freezeDeep(action)));
      const deleted: MindMapNode[] = [];
      if (action.type === 'Node/DELETE_NODE') deleted.push(at);
      if (action.type === 'Node/BATCH_REMOVE_NODES')
        deleted.push(...[...walkTree(before.data)].filter(({ id }) => before.selectedGroup.has(id)));
      const hasHeir = action.type === 'Node/DELETE_NODE' && action.payload.heirId !== undefined;
      const row = [...done.slice(-9), action.type].join(', ');
      // `left` joins what the new tree still tells with what was allowed to go; anything else that
      // the old tree told is lost.
      const lost = (tellAll: (root: MindMapNode) => string[], mayGo: MindMapNode[]) => {
        const left = new Set([...tellAll(state.data), ...mayGo.flatMap(tellAll)]);
        return tellAll(before.data).filter(each => !left.has(each));
      };
      expect(lost(idsOf, deleted), `lost by ${row}`).toEqual([]);
      // With an heir the node's own remark has to survive, so only those of the nodes below it may
      // go.
      const withoutHeir = hasHeir ? [...(at.children ?? []), ...(at._children ?? [])] : deleted;
      expect(lost(remarksOf, withoutHeir), `remarks lost by ${row}`).toEqual([]);
      expect(new Set(idsOf(state.data)).size, `twice after ${row}`).toBe(idsOf(state.data).length);
      const known = new Set(idsOf(before.data));
      const made = idsOf(state.data).filter(id => !known.has(id));
      const owns = new Map([...walkTree(before.data)].map(each => [each.id, ownOf(each)]));
      const heir = hasHeir && parent?.id;
      // The step's own node and the heir may change their content; all others that were there
      // before must keep theirs.
      for (const each of walkTree(state.data))
        if (owns.has(each.id) && each.id !== nodeId && each.id !== heir)
          expect(ownOf(each), `${each.id} after ${row}`).toEqual(owns.get(each.id));
      // Moved and deleted nodes are left out with everything below them, and the rest must keep
      // its order. If the step made new nodes, the picked one has not moved and stays in the
      // comparison.
      const movesOrGoes = new Set([...(place && !made.length ? [at] : []), ...deleted].flatMap(idsOf));
      const othersOf = (root: MindMapNode) => idsOf(root).filter(id => known.has(id) && !movesOrGoes.has(id));
      expect(othersOf(state.data), `order after ${row}`).toEqual(othersOf(before.data));
      // When nodes were made, the first of them in tree order is looked up, otherwise the one that
      // moved.
      if (place) expect(placeOf(state.data, made[0] ?? nodeId, place), `${place} by ${row}`).toBe(place[1]);
      // The check for losses shows that not too much went; this one shows that enough did.
      const gone = shown.flatMap(([each]) => (deleted.includes(each) ? idsOf(each) : []));
      const left = new Set(idsOf(state.data));
      expect(
        gone.filter(id => left.has(id)),
        `still there after ${row}`,
      ).toEqual([]);
      // Selecting a node, or a step without effect, records nothing and leaves no tree to undo to.
      if (state.past.length === before.past.length && state.data === before.data) continue;
      expect(state.future, 'a new change ends redo').toEqual([]);
      // Contents are compared here, so a recorded step that only rebuilt an equal tree fails.
      expect(state.data, `an empty step by ${row}`).not.toEqual(before.data);
      done.push(action.type);
      trees.push(state.data);
    }
    // The last tree is the current one, so the hundred before it are taken, newest first, as undo
    // meets them. The redo loop below starts one tree later, which fits only when at least 101
    // trees were collected.
    const undone = trees.slice(-101, -1).reverse();
    for (const expected of undone) {
      state = outlineReducer(state, actions.undo());
      // The very same object has to come back, not merely an equal one.
      expect(state.data).toBe(expected);
    }
    for (const expected of trees.slice(-100)) {
      state = outlineReducer(state, actions.redo());
      expect(state.data).toBe(expected);
    }
  },
);
