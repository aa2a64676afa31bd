import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { TREE_DIRECTION } from '../layoutConstants';

const { LEFT, RIGHT } = TREE_DIRECTION;

/** The two sides of a map that grows both ways. What says nothing of its side stands on the right. */
export type Side = typeof LEFT | typeof RIGHT;

export const sideOf = (node: MindMapNode): Side => (node.direction === LEFT ? LEFT : RIGHT);

const onSide = (side: Side, nodes: MindMapNode[] | null | undefined): MindMapNode[] =>
  (nodes ?? []).filter(node => sideOf(node) === side);

export interface SideState {
  children: MindMapNode[];
  _children: MindMapNode[];
  /** Whether the side is unfolded. */
  isShow: boolean;
}

export function sideState(root: MindMapNode, side: Side): SideState {
  const folded = onSide(side, root._children);
  return { children: onSide(side, root.children), _children: folded, isShow: folded.length === 0 };
}

/** All first-level nodes, folded or not: the right side's, then the left's. */
export function bothSides(root: MindMapNode): MindMapNode[] {
  const all = [...(root.children ?? []), ...(root._children ?? [])];
  return [...onSide(RIGHT, all), ...onSide(LEFT, all)];
}

/** One order for all: a place among the root's children, once recorded, stays the same place. */
export function sortSides(root: MindMapNode): void {
  if (root.children) root.children = [...onSide(RIGHT, root.children), ...onSide(LEFT, root.children)];
}

export function toggleSide(root: MindMapNode, side: Side): void {
  const { isShow } = sideState(root, side);
  const other = sideState(root, side === LEFT ? RIGHT : LEFT);
  const nodes = onSide(side, bothSides(root));
  const join = (own: MindMapNode[], others: MindMapNode[]) =>
    side === RIGHT ? [...own, ...others] : [...others, ...own];
  root.children = isShow ? other.children : join(nodes, other.children);
  root._children = isShow ? join(nodes, other._children) : other._children;
}

/** Puts the first half of the first level on the right, the rest on the left. */
export function splitSides(root: MindMapNode): void {
  const children = root.children ?? [];
  const half = Math.ceil(children.length / 2);
  children.forEach((child, i) => {
    child.direction = i < half ? RIGHT : LEFT;
  });
}

/** A stored map names the nodes of its folded sides by `display`. */
export function handleInitData(root: MindMapRoot): void {
  const all = root.children ?? [];
  if (all.length === 0) return;
  openMixedSides(root);
  root.children = all.filter(node => node.display !== false);
  root._children = [...all.filter(node => node.display === false), ...(root._children ?? [])];
  for (const node of all) node.display = true;
}

/** A side is folded as a whole: one that holds something to show, from a tree that had it open, opens. */
export function openMixedSides(root: MindMapRoot): void {
  for (const side of [RIGHT, LEFT] as const) {
    const nodes = onSide(side, root.children);
    if (nodes.some(node => node.display !== false))
      for (const node of nodes) if (node.display === false) node.display = true;
  }
}

export function storeSides(root: MindMapRoot): MindMapRoot {
  for (const node of root.children ?? []) node.display = true;
  for (const node of root._children ?? []) node.display = false;
  return { ...root, children: bothSides(root), _children: [] };
}
