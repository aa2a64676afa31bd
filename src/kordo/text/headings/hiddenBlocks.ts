import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { FoldState } from '../../base/blocks/foldedBlocks';
import { changedBlocks } from '../../base/document/changedBlocks';

const isFolded = (node: Node) => node.type.name === 'h' && node.attrs.opened === FoldState.Close;

/** The top-level blocks that folded headings hide. */
export function computeHiddenBlocks(doc: Node): { node: Node; from: number; to: number }[] {
  const hidden: { node: Node; from: number; to: number }[] = [];
  const isOpen = [true, true, true, true, true, true];
  doc.forEach((node, from) => {
    const { level } = node.attrs;
    const isHeading = node.type.name === 'h';
    const above = isHeading ? isOpen.slice(0, level - 1) : isOpen;
    if (above.includes(false)) hidden.push({ node, from, to: from + node.nodeSize });
    if (isHeading) isOpen.fill(!isFolded(node), level - 1);
  });
  return hidden;
}

const sameFold = (a: Node, b: Node) =>
  a.type === b.type && a.attrs.level === b.attrs.level && a.attrs.opened === b.attrs.opened;

/** Where blocks stand that were in sight, and are under a folded heading now. */
function swallowedBlocks(before: Node, after: Node): number[] {
  const inSight = new Set(before.children);
  for (const { node } of computeHiddenBlocks(before)) inSight.delete(node);
  return computeHiddenBlocks(after).flatMap(({ node, from }) => (inSight.has(node) ? from : []));
}

const hide = (doc: Node) =>
  DecorationSet.create(
    doc,
    computeHiddenBlocks(doc).map(({ from, to }) =>
      Decoration.node(from, to, { class: 'hiddenBlock' }, { isHiddenBlock: true }),
    ),
  );

/** Marks hidden blocks. Typing moves the marks along; only what changes blocks or folds computes them anew. */
export class HiddenBlocks {
  private constructor(
    readonly decorations: DecorationSet,
    private readonly hasFolds: boolean,
    /** What the last change has put under a folded heading, though it was in sight. */
    readonly swallowed: readonly number[] = [],
  ) {}

  static of(doc: Node, before?: Node): HiddenBlocks {
    if (!doc.children.some(isFolded)) return new HiddenBlocks(DecorationSet.empty, false);
    return new HiddenBlocks(hide(doc), true, before && swallowedBlocks(before, doc));
  }

  /** Whether the position is in a hidden block, or right before one. */
  hides($pos: ResolvedPos): boolean {
    if (!this.hasFolds) return false;
    const start = $pos.before(1);
    return this.decorations.find(start, start + 1).some(({ from }) => from === start);
  }

  apply(tr: Transaction): HiddenBlocks {
    if (!tr.docChanged) return this;
    const { olds, news, start } = changedBlocks(tr.before, tr.doc);
    if (olds.length === news.length && olds.every((node, i) => sameFold(node, news[i]))) {
      if (!this.hasFolds) return this;
      // A block that is put in the place of another, by somebody else say, has no mark.
      const isAnew = olds.length > 1 || tr.mapping.mapResult(tr.before.resolve(0).posAtIndex(start)).deleted;
      if (!isAnew) return new HiddenBlocks(this.decorations.map(tr.mapping, tr.doc), true);
    }
    return this.hasFolds || news.some(isFolded) ? HiddenBlocks.of(tr.doc, tr.before) : this;
  }
}
