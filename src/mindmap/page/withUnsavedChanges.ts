import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { locate, walkTree } from '../base/tree/walkTree';
import { openMixedSides } from '../core/layout/sides';
import { NODE_PATH_TYPE, TREE_DIRECTION } from '../core/layoutConstants';
import { openTree } from '../core/nodeRecords';
import { isSameTree } from './isSameTree';

const lists = ['children', '_children'] as const;
const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;
/** What brings a node back that somebody else has deleted meanwhile. */
const ownContent = ['name', 'remark', 'relatedUrl', 'relatedImage'] as const;
/** How the whole map is drawn. */
const looks = [['treeDirection', 'treeDirectionNewClient'], ['pathType'], ['treeTheme']] as const;
const usualLook: Partial<MindMapRoot> = {
  treeDirection: TREE_DIRECTION.RIGHT,
  pathType: NODE_PATH_TYPE.DEFAULT,
};

const byId = (tree: MindMapNode) => new Map([...walkTree(tree)].map(node => [node.id, node]));
const below = (node?: MindMapNode) => lists.flatMap(list => node?.[list] ?? []);

const parentsOf = (tree: MindMapNode) =>
  new Map([...walkTree(tree)].flatMap(node => below(node).map(({ id }) => [id, node.id] as const)));

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || isSameTree({ it: one }, { it: other });

/** What has been put into the node since it was given. Formats alone give way to another's words. */
function ownFields(node: MindMapNode, given: MindMapNode, newer: MindMapNode): (keyof MindMapNode)[] {
  const { name, html } = node;
  const isWritten = name !== given.name || (html !== given.html && name === newer.name);
  const isNews = isWritten && (name !== newer.name || html !== newer.html);
  const beside = ([...besideText, 'direction'] as const).filter(
    field => !isSame(node[field], given[field]) && !isSame(node[field], newer[field]),
  );
  return isNews ? ['name', 'html', ...beside] : beside;
}

/** A node that somebody had deleted for a while is in no earlier tree: the words that go on from the others are newer. */
const formerOf = ({ id, name = '', html }: MindMapNode, newer: MindMapNode): MindMapNode =>
  newer.name?.includes(name) ? { id, name, html } : { id };

/** What was chosen for the whole map since it was given: a tree that doesn't say is drawn as usual. */
function ownLooks(current: MindMapRoot, given: MindMapRoot): Partial<MindMapRoot> {
  const chosen = looks.filter(fields => {
    const says = (tree: MindMapRoot) => fields.some(field => tree[field]);
    const lookOf = (tree: MindMapRoot) =>
      Object.fromEntries(fields.map(field => [field, (says(tree) ? tree : usualLook)[field]]));
    return says(current) && !isSameTree(lookOf(current), lookOf(given));
  });
  return Object.fromEntries(chosen.flat().map(field => [field, current[field]]));
}

/** The nodes that no longer stand below the same one, or behind one that they stood before. */
function movedSince(given: Map<string, MindMapNode>, current: MindMapNode): Set<string> {
  const moved = new Set<string>();
  for (const parent of walkTree(current)) {
    const places = new Map(below(given.get(parent.id)).map(({ id }, place) => [id, place]));
    let last = -1;
    for (const { id } of below(parent)) {
      const place = places.get(id) ?? -1;
      if (place < last || place < 0) moved.add(id);
      else last = place;
    }
  }
  return moved;
}

/** Behind the node that stood before it, or first. */
function insert(node: MindMapNode, parent: MindMapNode, before: MindMapNode | undefined): void {
  const list = lists.find(name => before && parent[name]?.includes(before));
  const name = list ?? (parent._children?.length && !parent.children?.length ? '_children' : 'children');
  const nodes = [...(parent[name] ?? [])];
  nodes.splice(list ? nodes.indexOf(before!) + 1 : 0, 0, node);
  parent[name] = nodes;
  node.parent = parent.id;
}

function remove(parent: MindMapNode, isGone: (node: MindMapNode) => boolean): void {
  for (const list of lists) if (parent[list]) parent[list] = parent[list].filter(node => !isGone(node));
}

/** Whether the host sends the tree that it knew. Each core fills in how it draws one that doesn't say. */
export function isNoNews(newer: MindMapRoot, known: MindMapRoot): boolean {
  const { treeDirection, pathType, treeTheme, ...given } = openTree(known);
  const look = { treeDirection, pathType, treeTheme };
  return isSameTree({ ...look, ...openTree(newer), mode: given.mode }, { ...look, ...given });
}

/**
 * The host's newer tree with what was done since the host was last given the note: one that comes while
 * somebody writes takes neither words nor new nodes away, and brings none back. Nothing where there is nothing
 * to add.
 */
export function withUnsavedChanges(
  ...trees: [newer: MindMapRoot, given: MindMapRoot, current: MindMapRoot]
): MindMapRoot | undefined {
  // What a view reads out of an earlier client's tree is no change.
  const [newer, given, current] = trees.map(openTree);
  if (newer.id !== current.id || isSameTree(given, current)) return;
  const tree = openTree(newer);
  const known = byId(given);
  const there = byId(tree);
  const here = byId(current);
  const moved = movedSince(known, current);
  const formerParents = parentsOf(given);
  /** Who deletes a branch doesn't mean what somebody else has taken out of it. */
  const isTakenOut = (id: string, parents: Map<string, string>, others: Map<string, MindMapNode>) => {
    const [from, to] = [formerParents, parents].map(list => list.get(id));
    if (!from || !to || from === to || others.has(from)) return false;
    return others.has(to) || !known.has(to);
  };
  const [ownParents, theirParents] = [parentsOf(current), parentsOf(newer)];
  const takenOut = new Set<string>();

  /** Answers with the node behind which the next one stands. */
  const keep = (node: MindMapNode, parent: MindMapNode, before?: MindMapNode): MindMapNode | undefined => {
    const former = known.get(node.id);
    let kept = there.get(node.id);
    if (!kept && (takenOut.has(parent.id) || isTakenOut(node.id, ownParents, there))) takenOut.add(node.id);
    const isOwn = !former || takenOut.has(node.id);
    if (kept) {
      const fields = ownFields(node, former ?? formerOf(node, kept), kept);
      for (const field of fields) Object.assign(kept, { [field]: node[field] });
      if (former && kept !== tree && moved.has(node.id) && !locate(kept, parent.id)) {
        const place = locate(tree, node.id);
        if (place?.parent) remove(place.parent, child => child === kept);
        insert(kept, parent, before);
      }
    } else if (isOwn || ownContent.some(field => !isSame(node[field], former?.[field]))) {
      kept = { ...node, children: [], _children: [], isFolded: false };
      insert(kept, parent, before);
    }
    // What stood below a node that is gone stands in its place.
    let last = kept ? undefined : before;
    for (const child of below(node)) last = keep(child, kept ?? parent, last);
    if (!kept) return last;
    return lists.some(list => parent[list]?.includes(kept)) ? kept : before;
  };
  keep(current, tree);
  Object.assign(tree, ownLooks(current, given));

  /** Deleted, taken back or joined to another text, and nobody else has written in it or below it. */
  const isGone = (node: MindMapNode): boolean => {
    if (!here.has(node.id) && isTakenOut(node.id, theirParents, here)) return false;
    remove(node, isGone);
    const former = known.get(node.id);
    if (!former || here.has(node.id) || below(node).length > 0) return false;
    return (['name', 'html', ...besideText] as const).every(field => isSame(node[field], former[field]));
  };
  remove(tree, isGone);
  openMixedSides(tree);
  return isSameTree(tree, newer) ? undefined : tree;
}
