/*
 * Drives a real map through long runs of random steps and checks that undo and redo lead back to
 * exactly the content recorded for each point. Beside that, each round checks that a step loses no
 * nodes it shouldn't and leaves the other nodes' own content alone. `contentOf` gives the
 * snapshots for undo and redo, while `ownOf` and `withBelow` strip ids and places so that moved or
 * pasted nodes can be compared. The last test covers a text that is stored repeatedly during
 * writing.
 */
import { expect, test } from 'vitest';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { beginNote } from '../base/testing/beginNote';
import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import { descendants, type LayoutNode } from './layout/LayoutNode';
import { TREE_DIRECTION } from './layoutConstants';
import { MindMap } from './MindMap';

/**
 * Lets a run be repeated or varied from outside. A value that is missing, zero or not a number
 * gives 5; zero would be useless, as the generator below would never leave it.
 */
const seed = Number((import.meta as { env?: Record<string, string> }).env?.VITE_SEED) || 5;

/** As the outline leaves it, with one side of the map folded away. */
const folded = (): MindMapRoot => ({
  id: '1',
  name: 'root',
  treeDirection: 'both',
  children: [
    { id: 'a', name: 'a', isFolded: true, children: [], _children: [{ id: 'a1', name: 'a1' }] },
    { id: 'b', name: 'b', children: [{ id: 'b1', name: 'b1', relatedImage: { hash: 'b1' } }] },
    { id: 'l', name: 'l', direction: 'left', display: false, children: [{ id: 'l1', name: 'l1' }] },
  ],
});

const openMap = (data?: MindMapRoot) =>
  new Promise<MindMap>(resolve => {
    const life = beginNote();
    const configs = { data, locale: 'en', theme: 'light', platform: 'mac', aiConfig: {}, scale: 1 };
    const callback = () => {
      life.stand();
      resolve(map);
    };
    // The callback reads `map`, so it may run only after the constructor has returned; before
    // that, the constant can't be read yet.
    const map: MindMap = new MindMap({ ...configs, callback } as MindMapConfigs);
  });

/** All that a save would hold; an empty list says no more than none, and `display` is about folded sides only. */
function contentOf(map: MindMap): unknown {
  const tree = map.getData() as MindMapRoot;
  return JSON.parse(
    JSON.stringify(tree, (field, value) => {
      // Returning undefined drops the field. A false `display` is kept as a word, since the next
      // line would drop false.
      if (field === 'display') return tree.treeDirection === 'both' && value === false ? 'hidden' : undefined;
      return value === null || value === false || (Array.isArray(value) && !value.length) ? undefined : value;
    }),
  );
}

/**
 * What moving, folding or laying out a node may change without touching its own content.
 */
const ofPlace =
  'id parent direction display isFolded children _children size realW realH translateX translateY';
const ofMap = 'treeDirection treeDirectionNewClient pathType treeTheme mode initCreated wrappedText';
/**
 * The replacer in `ownOf` meets nested fields too, so these names are dropped at every depth, not
 * just on the node itself.
 */
const notOwn = new Set(`${ofPlace} ${ofMap}`.split(' '));

/** Text, link, remark, picture and whatever else is a node's own. */
const ownOf = (node: MindMapNode): object =>
  JSON.parse(
    JSON.stringify(node, (field, value) =>
      notOwn.has(field) || value === null || (Array.isArray(value) && !value.length) ? undefined : value,
    ),
  );
/**
 * Ids are left out, so a pasted branch with new ids equals its copy. Shown and folded children are
 * joined, so folding makes no difference either, but the order of the children does.
 */
const withBelow = (node: MindMapNode): unknown[] => [
  ownOf(node),
  ...[...(node.children ?? []), ...(node._children ?? [])].map(withBelow),
];
const ownOfAll = (map: MindMap) =>
  new Map([...walkTree(map.getData() as MindMapRoot)].map(node => [node.id, ownOf(node)]));

const idsOf = (map: MindMap) => [...walkTree(map.getData() as MindMapRoot)].map(({ id }) => id);

test.each([7, 99, 2024, seed])(
  'whatever was done (%i) is undone and done again step by step',
  { timeout: 120_000 },
  async seed => {
    const map = await openMap(folded());
    const layout = map.layout!;
    const { changes, handler } = layout;
    let state = seed;
    const random = (below: number) => {
      // The same seed gives the same run, so a failure can be repeated. Seed 7 first gives 7 *
      // 48271 = 337897, and `random(6)` is then 1, so the first round undoes nothing. The product
      // stays below 2^53 and is therefore exact.
      state = (state * 48271) % 2147483647;
      return state % below;
    };
    const directions = Object.values(TREE_DIRECTION);
    const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;
    // Kept outside `steps`, which is built anew each round, so that a later round can paste what
    // an earlier one copied.
    let copies: MindMapNode[] = [];
    const done: string[] = [];
    const steps = (
      node: LayoutNode,
      side: 'left' | 'right' | undefined,
      parent: string | undefined,
      { id } = node.data,
    ) => ({
      'add child': () => changes.handleNodeAdd({ type: ADD_CHILD_NODE, openEdit: false }),
      'add another child': () => changes.handleNodeAdd({ type: ADD_CHILD_NODE, openEdit: false }),
      'add sibling': () => changes.handleNodeAdd({ type: ADD_SIBLING_NODE, openEdit: false }),
      'add parent': () => changes.handleParentNodeAdd(id),
      delete: () => changes.handleNodeDelete(),
      'delete alone': () => changes.handleCurrentNodeDelete(id),
      fold: () => changes.handeNodeCollapsibleStateChange(id, side),
      icon: () => changes.handleNodeIconChange(id, `star${random(9)}`, 'click_icon'),
      'delete icon': () => changes.handleNodeIconDelete(),
      // `plain` is evaluated first, so `state` in the html is already the number drawn for it. The
      // html can thus differ even when the plain text repeats.
      write: () =>
        changes.handleNodeValueUpdate({ plain: `text ${random(99)}`, html: `<p>${state}</p>` }, id),
      link: () => changes.handleNodeLinkChange(id, { type: 'link', url: `https://x.test/${random(9)}` }),
      'delete link': () => changes.handleNodeLinkDelete(id),
      remark: () => changes.handleNodeRemarkChange(id, { htmlContent: `<p>${random(9)}</p>` }),
      'delete remark': () => changes.handleNodeRemarkDelete(id),
      image: () =>
        changes.handleNodeImageChange(id, { hash: `h${random(9)}`, width: 20 + random(50), height: 20 }),
      copy() {
        // Half of the copies take a second node as well, which may be the same one or lie within
        // the first one's branch.
        if (random(2)) layout.clickedNode = [node, layout.nodes[random(layout.nodes.length)]];
        const { html, resources = [] } = JSON.parse(map.handleCopy() as string);
        // The copied text holds one node or a list of them; both become a list.
        copies = [JSON.parse(html)].flat();
        const all = copies.flatMap(copy => [...walkTree(copy)]);
        // An empty list vanishes in `flatMap`, so nodes without a picture add nothing.
        const pictures = all.flatMap(({ relatedImage }) => relatedImage?.hash ?? []);
        // Of another note, the host has no others.
        expect(new Set(resources.map(({ hash }: { hash: string }) => hash))).toEqual(new Set(pictures));
        // Copies of copies would soon be all that the test waits for.
        if (all.length > 12) copies = [];
      },
      paste: () => copies[0] && map.handlePaste({ html: copies }),
      // Without a `parent` to drag to, nothing happens and the round isn't recorded.
      drag: () => parent && changes.handleNodeDrag(id, { parentId: parent, index: 0, direction: side }),
      direction: () => changes.changeDirection(directions[random(directions.length)]),
      lines: () => changes.changePathType(['default', 'rightAngle', 'fillet'][random(3)]),
      theme: () => changes.changeTreeTheme(`ztv_theme${random(12)}`),
    });

    // `states[i]` is the content after `i` steps, so this list is one longer than `done`.
    const states = [contentOf(map)];
    /** How many of the steps stand. The others can be done again, until something new is done. */
    let standing = 0;
    // With three steps standing, undo makes it two, names `done[2]` and expects `states[2]`; redo
    // then makes it three, names `done[2]` again and expects `states[3]`.
    const step = (way: 'undo' | 'redo') => {
      map[way]();
      standing += way === 'undo' ? -1 : 1;
      const name = done[way === 'undo' ? standing : standing - 1];
      expect(contentOf(map), `${way} of "${name}", after ${done.slice(0, standing).join(', ')}`).toEqual(
        states[standing],
      );
    };
    while (states.length < 90) {
      if (random(6) === 0) {
        // Goes back at most four steps and then forward by none to all of them. Where some remain
        // undone, the next new step has to discard them.
        const back = Math.min(random(5), standing);
        for (let i = 0; i < back; i++) step('undo');
        for (let i = random(back + 1); i > 0; i--) step('redo');
      }
      // Picked after the undoing, which may have changed the nodes that are laid out.
      const node = layout.nodes[random(layout.nodes.length)];
      const count = handler.history.previous.size();
      layout.clickedNode = node;
      const branch = new Set(descendants(node));
      // A node can't be moved into its own branch. Each other node has one chance in three, so
      // there may be no parent at all.
      const parent = layout.nodes.find(other => !branch.has(other) && random(3) === 0);
      const isSplit = layout.treeDirection === TREE_DIRECTION.BOTH;
      // A side matters only in a two-sided map, when the root is folded or a node is dragged to
      // the root.
      const side =
        isSplit && (node.depth === 0 || parent?.depth === 0)
          ? (['left', 'right'] as const)[random(2)]
          : undefined;
      // The number must equal the count of entries in `steps`: a smaller one would leave out the
      // last entries, a larger one could pick none and fail.
      const [name, run] = Object.entries(steps(node, side, parent?.data.id))[random(21)];
      const before = idsOf(map);
      const own = ownOfAll(map);
      run();
      layout.template.textBox.discard();
      const left = new Set(idsOf(map));
      // The node itself may go, but its children must still be in the map.
      if (name === 'delete alone') left.add(node.data.id);
      if (name !== 'delete')
        expect(
          before.filter(id => !left.has(id)),
          `lost by "${name}"`,
        ).toEqual([]);
      for (const [id, now] of ownOfAll(map))
        if (own.has(id) && id !== node.data.id)
          expect(now, `${id} after "${name}" at another`).toEqual(own.get(id));
      // New nodes whose parent was there before are the tops of the pasted branches; `withBelow`
      // then compares all that hangs from them.
      if (name === 'paste' && copies[0]) {
        const pasted = [...walkTree(map.getData() as MindMapRoot)].filter(
          ({ id, parent = '' }) => !own.has(id) && own.has(parent),
        );
        expect(pasted.map(withBelow), 'pasted').toEqual(copies.map(withBelow));
      }
      // Copying, or pasting before anything was copied, adds nothing to the history, so there is
      // no state to record.
      if (handler.history.previous.size() === count) continue;
      expect(map.canRedo(), `after a new "${name}"`).toBe(false);
      // Drops the undone steps before adding the new one. With three of five standing, four names
      // remain; `standing` becomes 4, and the states are then cut to five.
      done.splice(standing, done.length, name);
      standing++;
      states.splice(standing, states.length, contentOf(map));
    }
    // Walks the whole history once more in both directions, with each step checked against its
    // state.
    while (standing < done.length) step('redo');
    while (standing > 0) step('undo');
    while (standing < done.length) step('redo');
    map.cleanup();
  },
);

test('a text that is stored several times while it is written is one step', async () => {
  const map = await openMap();
  const { changes, root } = map.layout!;
  const before = contentOf(map);
  // The same object goes with all three calls, which belong to one stretch of writing.
  const writing = {};
  for (const plain of ['a', 'ab', 'abc'])
    changes.storeText({ plain, html: `<p>${plain}</p>` }, root!.data.id, writing);
  const written = contentOf(map);
  // A single undo has to take back `a`, `ab` and `abc` together.
  map.undo();
  expect(contentOf(map)).toEqual(before);
  map.redo();
  expect(contentOf(map)).toEqual(written);
  map.cleanup();
});
