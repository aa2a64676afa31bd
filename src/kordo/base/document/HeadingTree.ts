import type { Node } from 'prosemirror-model';

export interface HeadingTreeNode {
  parent: HeadingTreeNode | null;
  children: HeadingTreeNode[];
  depth: number;
  /** Empty where a level was skipped. */
  node: Node | null;
  pos: number | null;
}

/** A note's headings, each below the one that its section belongs to. */
export class HeadingTree {
  readonly root: HeadingTreeNode;
  private current: HeadingTreeNode;
  private readonly headings: HeadingTreeNode[] = [];

  constructor(rootDepth = 0) {
    this.root = { parent: null, children: [], depth: rootDepth, node: null, pos: null };
    this.current = this.root;
  }

  /** Adds the next heading of the note. */
  arrangeNode(node: Node, pos: number, depth: number): void {
    this.searchUpSpecificDepthAncestralNodeFromCurrent(depth);
    while (this.current.depth < depth - 1) {
      this.current = this.current.children.at(-1) ?? this.append(null, null, this.current.depth + 1);
    }
    this.current = this.append(node, pos, depth);
    this.headings.push(this.current);
  }

  /** Goes up to what a heading of this depth can stand below. */
  searchUpSpecificDepthAncestralNodeFromCurrent(depth: number): HeadingTreeNode {
    while (this.current.parent && this.current.depth >= depth) this.current = this.current.parent;
    return this.current;
  }

  /** Visits each entry before those below it. */
  iterateTreeDeeply(visit: (entry: HeadingTreeNode) => void): void {
    const enter = (entry: HeadingTreeNode) => {
      visit(entry);
      entry.children.forEach(enter);
    };
    enter(this.root);
  }

  isLike(other: HeadingTree): boolean {
    return (
      this.headings.length === other.headings.length &&
      this.headings.every(({ node, pos }, at) => {
        const twin = other.headings[at];
        return twin.node === node && twin.pos === pos;
      })
    );
  }

  /** The last heading that begins at a position or before it. */
  headingBefore(pos: number): number | null {
    return this.headings.filter(heading => Number(heading.pos) <= pos).at(-1)?.pos ?? null;
  }

  headingWithin(from: number, to: number): number | null {
    return this.headings.find(({ pos }) => Number(pos) >= from && Number(pos) <= to)?.pos ?? null;
  }

  private append(node: Node | null, pos: number | null, depth: number): HeadingTreeNode {
    const entry: HeadingTreeNode = { parent: this.current, children: [], depth, node, pos };
    this.current.children.push(entry);
    return entry;
  }
}

export function headingTreeOf(doc: Node): HeadingTree {
  const tree = new HeadingTree();
  doc.forEach((node, pos) => {
    if (node.type.name === 'h') tree.arrangeNode(node, pos, node.attrs.level);
  });
  return tree;
}
