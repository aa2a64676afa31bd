import type { Node } from 'prosemirror-model';
import type { Decoration } from 'prosemirror-view';
import type { CSSProperties } from 'react';
import { LazyRoot } from '../../views/LazyRoot';
import { lateComponent } from '../../views/lateComponent';

const NodeAwareness = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ '../awareness/NodeAwareness')).NodeAwareness,
);
const BlockBorder = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './BlockBorder')).BlockBorder,
);

interface PresenceProps {
  node: Node;
  decorations: readonly Decoration[];
  selected: boolean;
  /** How the outline of a commented block fits the block. */
  style?: CSSProperties;
}

/**
 * What a block of plain elements shows of others: who has selected it, and that it has comments. Its component
 * is only there while there is something to show.
 */
export class BlockPresence {
  private readonly root: LazyRoot;

  constructor(container: HTMLElement) {
    this.root = new LazyRoot(container);
  }

  update({ node, decorations, selected, style }: PresenceProps): void {
    const isEmpty = !Array.isArray(node.attrs.comment) && !decorations.some(({ spec }) => spec.awareness);
    if (isEmpty && !this.root.isMounted) return;
    this.root.render(
      <>
        <NodeAwareness decorations={decorations} />
        <BlockBorder node={node} selected={selected} style={style} />
      </>,
    );
  }

  destroy(): void {
    this.root.destroy();
  }
}
