import { expect, test } from 'vitest';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import type { MindMapNode } from '../base/tree/treeRecord';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import { descendants } from './layout/LayoutNode';
import { bothSides } from './layout/sides';
import { TREE_DIRECTION } from './layoutConstants';
import { MindMap } from './MindMap';
import type { TreeLayout } from './TreeLayout';

const openMap = () =>
  new Promise<MindMap>(resolve => {
    const configs = { locale: 'en', theme: 'light', platform: 'mac', aiConfig: {}, scale: 1 };
    const map: MindMap = new MindMap({ ...configs, callback: () => resolve(map) } as MindMapConfigs);
  });

/** What the tree says, folded or not: adding to a folded branch unfolds it for good. */
function contentOf(layout: TreeLayout, node: MindMapNode = layout.data): unknown {
  const isSplit = node === layout.data && layout.treeDirection === TREE_DIRECTION.BOTH;
  const children = isSplit ? bothSides(node) : [...(node.children ?? []), ...(node._children ?? [])];
  return [node.id, node.name, node.icons?.join() ?? '', children.map(child => contentOf(layout, child))];
}

test.each([7, 99, 2024])('whatever was done (%i) is undone and done again step by step', async seed => {
  const map = await openMap();
  const layout = map.layout!;
  const { changes, handler } = layout;
  let state = seed;
  const random = (below: number) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
  const directions = Object.values(TREE_DIRECTION);
  const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;

  const states = [contentOf(layout)];
  while (states.length < 60) {
    const node = layout.nodes[random(layout.nodes.length)];
    const { id } = node.data;
    const steps = handler.history.previous.size();
    layout.clickedNode = node;
    const side = layout.treeDirection === TREE_DIRECTION.BOTH && node.depth === 0 ? 'left' : undefined;
    const own = new Set(descendants(node));
    const parent = layout.nodes.find(other => !own.has(other) && random(3) === 0);
    [
      () => changes.handleNodeAdd({ type: ADD_CHILD_NODE, openEdit: false }),
      () => changes.handleNodeAdd({ type: ADD_CHILD_NODE, openEdit: false }),
      () => changes.handleNodeAdd({ type: ADD_SIBLING_NODE, openEdit: false }),
      () => changes.handleNodeDelete(),
      () => changes.handleCurrentNodeDelete(id),
      () => changes.handleParentNodeAdd(id),
      () => changes.handeNodeCollapsibleStateChange(id, side),
      () => changes.handleNodeIconChange(id, `star${random(9)}`, 'click_icon'),
      () => changes.handleNodeValueUpdate({ plain: `text ${random(99)}`, html: '' }, id),
      () => parent && changes.handleNodeDrag(id, { parentId: parent.data.id, index: 0 }),
      () => changes.changeDirection(directions[random(directions.length)]),
    ][random(11)]();
    layout.template.textBox.discard();
    if (handler.history.previous.size() > steps) states.push(contentOf(layout));
  }
  for (const expected of states.slice(0, -1).reverse()) {
    map.undo();
    expect(contentOf(layout)).toEqual(expected);
  }
  for (const expected of states.slice(1)) {
    map.redo();
    expect(contentOf(layout)).toEqual(expected);
  }
  map.cleanup();
});
