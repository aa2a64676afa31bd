/*
 * Draws a bookmark node as a card and, while the note can be edited, puts the controls around it.
 * The card's text and pictures come straight from the node's attributes; hovering or selection
 * decides whether the controls show, and the platform decides which. The hover menu is built anew
 * on each render that shows it, so its actions work on the current node and its labels follow the
 * current language.
 */
import { useState } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { copyAddress } from '../../base/page/copyAddress';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { copyBlock, deleteBlock } from '../../base/views/blockActions';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { useBlockHover } from '../../base/widgets/chrome/useBlockHover';

function menuOf(block: NodeViewProps): HoverMenuItem[] {
  const { view, node } = block;
  const t = (key: string) => kordoL10n.t(key);
  return [
    {
      id: 'bookmark-copy',
      tip: t('Bookmark_Copy'),
      icon: hoverMenuIcons.copy,
      eventLabel: 'copy_block',
      // Copies the card as a block, while the next entry copies only the address it stands for.
      action: () => copyBlock(block),
    },
    {
      id: 'bookmark-simplecopy',
      tip: t('Bookmark_Simple_Copy'),
      icon: hoverMenuIcons.link,
      eventLabel: 'copy_link',
      // A card without an address passes an empty string.
      action: () => copyAddress(node.attrs.href ?? ''),
    },
    {
      id: 'bookmark-delete',
      tip: t('Bookmark_Delete'),
      icon: hoverMenuIcons.del,
      eventLabel: 'delete_block',
      action() {
        // The menu goes with its card, so the focus returns to the editor after the deletion and
        // the writer can type on.
        deleteBlock(block);
        view.focus();
      },
    },
    ...commentMenuItem(block),
  ];
}

/** A web page as a card: what it is called and says, and where it is. */
export function BookmarkCard(block: NodeViewProps) {
  const { view, node, dom, selected, decorations, getPos } = block;
  // State instead of a ref: on the first render the element doesn't exist yet, and storing it
  // causes a second render in which the hover menu has something to attach to. A plain ref would
  // change without a new render.
  const [card, setCard] = useState<HTMLDivElement | null>(null);
  const isHovered = useBlockHover(dom);
  // The position is read on each render, since edits elsewhere in the note shift it.
  const pos = getPos();
  // A node view can be drawn once more when its node has left the document. Then there is no
  // position, or one beyond the end, for which `resolve` below would throw: with a content size of
  // 40, 41 draws nothing. This return must stay below the hooks, because React needs them to run
  // in the same order on each render.
  if (typeof pos !== 'number' || pos > view.state.doc.content.size) return null;

  // Only the address is drawn unconditionally. An empty title, description or thumbnail leaves out
  // its element, and a missing icon gives way to the link icon.
  const { title, description, icon, thumbnail, href } = node.attrs;
  // The handles need a desktop besides; the hover menu needs a platform that isn't mobile and a
  // mounted card.
  const hasControls = view.editable && (isHovered || selected);
  return (
    <>
      {hasControls && platform.getIsDesktop() && (
        <div className="block-hover-button-warp">
          <BlockHandles view={view} getPos={getPos} node={node} />
        </div>
      )}
      {hasControls && !platform.getIsMobile() && card && (
        <HoverMenu menus={menuOf(block)} pos={view.state.doc.resolve(pos)} el={card} selected={selected} />
      )}
      <NodeAwareness decorations={decorations} />
      <div className="kordo-block-inner bookmark-inner-container">
        <div ref={setCard} {...{ type: 'bookmark' }} className={selected ? 'bookmark selected' : 'bookmark'}>
          <BlockBorder node={node} selected={selected} style={{ inset: 0, borderRadius: 9 }} />
          <div className="contentWrap">
            {title && <div className="title">{title}</div>}
            {description && <div className="description">{description}</div>}
            <div className="icon">
              {icon ? <img src={icon} alt="" /> : <Icon icon={hoverMenuIcons.link} size={16} />}
              <span className="href">{href}</span>
            </div>
          </div>
          {thumbnail && (
            <div className="thumbnail">
              <img src={thumbnail} alt="" />
            </div>
          )}
        </div>
      </div>
    </>
  );
}
