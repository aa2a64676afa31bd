import type { MindMapNode } from '../../base/tree/treeRecord';

/** A record with its place in the drawn tree: only what isn't folded away has one. */
export interface LayoutNode {
  data: MindMapNode;
  depth: number;
  parent: LayoutNode | null;
  children: LayoutNode[] | null;
  /** Across the direction of growth: the centre. */
  x: number;
  /** Along the direction of growth: the near edge. */
  y: number;
  readonly xSize: number;
  readonly ySize: number;
  /** The colour of its branch, in the themes that have such colours. */
  color?: string;
}

export interface LayoutLink {
  source: LayoutNode;
  target: LayoutNode;
}

export interface Position {
  x: number;
  y: number;
  /** The root of a map that grows both ways has none. */
  direction?: string;
}

export type PositionMap = Map<string, Position>;

export function* descendants(node: LayoutNode): Generator<LayoutNode> {
  let level = [node];
  while (level.length) {
    yield* level;
    level = level.flatMap(({ children }) => children ?? []);
  }
}

export function findNode(id: string | undefined, root: LayoutNode | null): LayoutNode | null {
  if (root) for (const node of descendants(root)) if (node.data.id === id) return node;
  return null;
}
