import type { Node } from 'prosemirror-model';
import type { Decoration } from 'prosemirror-view';
import type { CSSProperties } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { NodeAwareness } from '../awareness/NodeAwareness';
import { BlockBorder } from './BlockBorder';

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
  private root?: Root;

  constructor(private readonly container: HTMLElement) {}

  update({ node, decorations, selected, style }: PresenceProps): void {
    const isEmpty = !Array.isArray(node.attrs.comment) && !decorations.some(({ spec }) => spec.awareness);
    if (isEmpty && !this.root) return;
    this.root ??= createRoot(this.container);
    this.root.render(
      <>
        <NodeAwareness decorations={decorations} />
        <BlockBorder node={node} selected={selected} style={style} />
      </>,
    );
  }

  destroy(): void {
    const { root } = this;
    this.root = undefined;
    // A view can go while the page is being drawn.
    if (root) setTimeout(() => root.unmount());
  }
}
