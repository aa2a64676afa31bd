import type { CarryOver } from '../../base/EditorDelegator';
import { openTree } from '../../base/tree/nodeRecords';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import { type Deed, UnsavedChanges } from '../../base/unsavedChanges';
import { openMixedSides } from '../../core/layout/sides';
import { isSameTree } from './isSameTree';
import { TreeMerge } from './TreeMerge';
import { byId } from './treeRows';

/** Whether the host sends the tree that it knew. Each core fills in how it draws one that doesn't say. */
export function isNoNews(newer: MindMapRoot, known: MindMapRoot): boolean {
  const { treeDirection, pathType, treeTheme, ...given } = openTree(known);
  const look = { treeDirection, pathType, treeTheme };
  return isSameTree({ ...look, ...openTree(newer), mode: given.mode }, { ...look, ...given });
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
  new TreeMerge(tree, given, current, hasDone).run();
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
