import type { CarryOver } from '../../base/EditorDelegator';
import { openTree } from '../../base/tree/nodeRecords';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate, walkTree } from '../../base/tree/walkTree';
import { type Deed, UnsavedChanges } from '../../base/unsavedChanges';
import { openMixedSides, sideOf, sideState, toggleSide } from '../../core/layout/sides';
import { toggleChildren } from '../../core/layout/toggleChildren';
import { TREE_DIRECTION } from '../../core/layoutConstants';
import { hasFoldedChildren } from '../../outline/tree/findNodeById';
import { isSame, isSameTree } from './isSameTree';
import { below, byId, insert, lists, parentsOf, remove } from './treeRows';
import { weaveNodes } from './weaveNodes';

/** What brings a node back that somebody else has deleted meanwhile. */
const ownContent = ['name', 'remark', 'relatedUrl', 'relatedImage'] as const;
const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;
const content = ['name', 'html', ...besideText] as const;
/** How the whole map is drawn. */
const looks = [['treeDirection', 'treeDirectionNewClient'], ['pathType'], ['treeTheme']] as const;

const hasSameContent = (one: MindMapNode, other: MindMapNode): boolean =>
  content.every(field => isSame(one[field], other[field]));

/** Whether the host sends the tree that it knew. Each core fills in how it draws one that doesn't say. */
export function isNoNews(newer: MindMapRoot, known: MindMapRoot): boolean {
  const { treeDirection, pathType, treeTheme, ...given } = openTree(known);
  const look = { treeDirection, pathType, treeTheme };
  return isSameTree({ ...look, ...openTree(newer), mode: given.mode }, { ...look, ...given });
}

/** The root of a map that grows both ways folds one side at a time. */
function foldSides(tree: MindMapRoot, given: MindMapRoot, current: MindMapRoot): void {
  if (current.treeDirection !== TREE_DIRECTION.BOTH) return;
  for (const side of [TREE_DIRECTION.RIGHT, TREE_DIRECTION.LEFT]) {
    const [was, is, wanted] = [given, tree, current].map(root => sideState(root, side).isShow);
    if (was !== is || is === wanted) continue;
    toggleSide(tree, side);
    for (const node of tree.children ?? []) if (sideOf(node) === side) node.display = true;
  }
}

/**
 * Not one branch is in both: the host has turned to another note, and no step back leads into the one before. A map
 * that lost all its branches has still its name.
 */
export function isOtherMap(newer: MindMapRoot, shown: MindMapRoot): boolean {
  const [there, here] = [newer, shown].map(tree => new Set([...walkTree(tree)].slice(1).map(({ id }) => id)));
  const isNamed = there.size > 0 || newer.name !== shown.name;
  return isNamed && here.size > 0 && ![...there].some(id => here.has(id));
}

/**
 * The host's newer tree with what the user has done since the host was last given the note: one that comes while
 * somebody writes takes neither words nor new nodes away, and brings none back. Nothing where there is nothing
 * to add.
 */
export function withUnsavedChanges(
  trees: Record<'newer' | 'given' | 'current', MindMapRoot>,
  hasDone: (id: string, deed: Deed) => boolean,
): MindMapRoot | undefined {
  // Trees of earlier clients are read as the views read them.
  const [tree, given, current] = [trees.newer, trees.given, trees.current].map(openTree);
  if (tree.id !== current.id) return;
  const known = byId(given);
  const here = byId(current);
  const there = byId(tree);
  const isOwn = (node: MindMapNode | undefined, field: keyof MindMapNode) =>
    node !== undefined && hasDone(node.id, field) && !isSame(node[field], known.get(node.id)?.[field]);
  const [written, changed, changedThere] = [
    [...here.values()].filter(node => isOwn(node, 'name')),
    [...here.values()].filter(node => ownContent.some(field => isOwn(node, field))),
    [...there.values()].filter(node => !hasSameContent(node, known.get(node.id) ?? node)),
  ].map(nodes => new Set(nodes.map(({ id }) => id)));
  const nodes = { known, here, there };
  const { homes, parted } = weaveNodes(nodes, hasDone, { written, changed, changedThere });
  /** A new row whose words are back where they came from. */
  const isEmptied = (node: MindMapNode) =>
    !known.has(node.id) && homes.has(node.id) && besideText.every(field => isSame(node[field], undefined));
  const formerParents = parentsOf(given);
  const [ownParents, theirParents] = [parentsOf(current), parentsOf(tree)];
  // What hangs below such a row goes along with its words.
  for (const node of [...there.values()].filter(isEmptied)) {
    const { parent } = locate(tree, node.id)!;
    const home = there.get(homes.get(node.id)!);
    const heir = home && !locate(node, home.id) ? home : parent!;
    let last = heir === home ? below(home).at(-1) : node;
    for (const child of below(node)) {
      insert(child, heir, last);
      last = child;
    }
    remove(parent!, other => other === node);
    there.delete(node.id);
  }
  /** Who deletes a branch doesn't mean what somebody else has taken out of it. */
  const isTakenOut = (id: string, parents: Map<string, string>, others: Map<string, MindMapNode>) => {
    const [from, to] = [formerParents, parents].map(list => list.get(id));
    if (!from || !to || from === to || others.has(from)) return false;
    return others.has(to) || !known.has(to);
  };
  const takenOut = new Set<string>();
  /** What came to its row, and all of a row that has another order. A move that was taken back isn't in it. */
  const moved = new Set<string>();
  for (const parent of here.values()) {
    const [was, is] = [known.get(parent.id), parent].map(node => new Set(below(node).map(({ id }) => id)));
    const before = [...was].filter(id => is.has(id));
    const after = [...is].filter(id => was.has(id));
    const isReordered = before.some((id, i) => id !== after[i]);
    for (const id of is) if (isReordered || !was.has(id)) moved.add(id);
  }
  const isMoved = (id: string) => hasDone(id, 'place') && moved.has(id);

  const ownFields = (node: MindMapNode, { relatedImage }: MindMapNode): (keyof MindMapNode)[] => {
    // As a size alone does to another picture.
    const hash = node.relatedImage?.hash;
    const isOutdated = hash === known.get(node.id)?.relatedImage?.hash && hash !== relatedImage?.hash;
    return ([...besideText, 'direction'] as const).filter(
      field => isOwn(node, field) && !(field === 'relatedImage' && isOutdated),
    );
  };

  /** Answers with the node behind which the next one stands. */
  const keep = (node: MindMapNode, parent: MindMapNode, before?: MindMapNode): MindMapNode | undefined => {
    const isNew = !known.has(node.id);
    let kept = there.get(node.id);
    const isOut = () =>
      takenOut.has(parent.id) || (hasDone(node.id, 'place') && isTakenOut(node.id, ownParents, there));
    if (!kept && !homes.has(node.id) && isOut()) takenOut.add(node.id);
    if (kept) {
      for (const field of ownFields(node, kept)) Object.assign(kept, { [field]: node[field] });
      if (!isNew && kept !== tree && isMoved(node.id) && !locate(kept, parent.id)) {
        const place = locate(tree, node.id);
        if (place?.parent) remove(place.parent, child => child === kept);
        insert(kept, parent, before);
      }
    } else if (
      (isNew && !isEmptied(node)) ||
      takenOut.has(node.id) ||
      parted.has(node.id) ||
      changed.has(node.id)
    ) {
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
  for (const fields of looks)
    if (hasDone(current.id, fields[0]) && fields.some(field => !isSame(current[field], given[field])))
      for (const field of fields) Object.assign(tree, { [field]: current[field] });

  /** Deleted, taken back or joined to another text, and nobody else has written in it. */
  const isGone = (node: MindMapNode): boolean => {
    const former = hasDone(node.id, 'removal') && known.get(node.id);
    if (!former || parted.has(node.id) || here.has(node.id)) return false;
    return hasSameContent(node, former);
  };
  /** What others have put below a deleted node keeps it. The words of one that was joined stand elsewhere. */
  const removeGone = (parent: MindMapNode): void => {
    for (const list of lists)
      parent[list] &&= parent[list].flatMap(node => {
        const isJoined = homes.has(node.id);
        if (!here.has(node.id) && !isJoined && isTakenOut(node.id, theirParents, here)) return node;
        removeGone(node);
        const rest = below(node);
        if (!isGone(node) || (rest.length > 0 && !isJoined)) return node;
        for (const child of rest) child.parent = parent.id;
        return rest;
      });
  };
  removeGone(tree);
  for (const [id, node] of here) {
    const [was, is] = [known, there].map(nodes => hasFoldedChildren(nodes.get(id) ?? node));
    if (was === is && is !== hasFoldedChildren(node) && hasDone(id, 'isFolded'))
      toggleChildren(there.get(id)!, TREE_DIRECTION.RIGHT);
  }
  foldSides(tree, given, current);
  openMixedSides(tree);
  if (isSameTree(tree, openTree(trees.newer))) return;
  // A map is new until its first text is written: who writes in it goes on.
  if (!current.initCreated) delete tree.initCreated;
  return tree;
}

/** A node that others have deleted stays away, and one that they have kept stays as they left it. */
export const carryOver: CarryOver = (newer, given, current) => {
  const [there, known] = [newer, given].map(byId);
  const step = new UnsavedChanges();
  step.noteChange(known.values(), current);
  const hasDone = step.sinceSaved();
  const isDone: typeof hasDone = (id, deed) => there.has(id) === known.has(id) && hasDone(id, deed);
  return withUnsavedChanges({ newer, given, current }, isDone) ?? newer;
};
