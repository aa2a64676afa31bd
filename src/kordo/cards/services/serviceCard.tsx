/*
 * Holds what the cards of other services have in common: the items of their menu and the frame
 * around their body. The items are bound to one block, and `CardFrame` passes the function that
 * makes them on to `BlockControls`. The body carries the node's type as its `type` attribute, by
 * which `serviceCardPlugin` tells a press on the body from one beside it.
 */
import { type HTMLAttributes, useState } from 'react';
import { kordoL10n } from '../../base/l10n/localizer';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { type BlockPlace, copyBlock, deleteBlock } from '../../base/views/blockActions';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockControls } from '../../base/widgets/chrome/BlockControls';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';

/**
 * The tip is translated when the item is built, so an item that is kept also keeps its language.
 */
export const copyItem = (block: BlockPlace, id: string): HoverMenuItem => ({
  id,
  tip: kordoL10n.t('file menu copy'),
  icon: hoverMenuIcons.copy,
  eventLabel: 'copy_block',
  action: () => copyBlock(block),
});

export const deleteItem = (block: BlockPlace, id: string): HoverMenuItem => ({
  id,
  tip: kordoL10n.t('file menu delete'),
  icon: hoverMenuIcons.del,
  eventLabel: 'delete_block',
  action() {
    deleteBlock(block);
    // Focus goes to the editor after the deletion, so that the next keys reach the note.
    block.view.focus();
  },
});

export const serviceCardMenu = (block: BlockPlace, copyId: string, deleteId: string): HoverMenuItem[] => [
  copyItem(block, copyId),
  deleteItem(block, deleteId),
  ...commentMenuItem(block),
];

interface CardFrameProps extends HTMLAttributes<HTMLDivElement> {
  block: NodeViewProps;
  innerClass?: string;
  /**
   * A function instead of a list, which leaves it to `BlockControls` when the items are built.
   */
  menu: () => HoverMenuItem[];
}

/** The frame of a card: its handle, its menu, and the body that `children` fill. */
export function CardFrame({ block, innerClass = '', menu, children, ...attributes }: CardFrameProps) {
  const { node, selected, decorations } = block;
  // State instead of a plain ref: the element is null in the first render, and setting it renders
  // again, so that `BlockControls` gets its anchor.
  const [body, setBody] = useState<HTMLDivElement | null>(null);
  return (
    <>
      <BlockControls block={block} menu={menu} anchor={body} />
      <NodeAwareness decorations={decorations} />
      <div
        className={`kordo-block-inner service-card ${innerClass} ${selected ? 'selected' : ''}`}
        {...attributes}
      >
        <BlockBorder node={node} selected={selected} />
        <div ref={setBody} {...{ type: node.type.name }} className="service-card-body">
          {children}
        </div>
      </div>
    </>
  );
}
