/*
 * Draws a video block: a header with icon, name and status above a native player that is hidden
 * while the block is folded. Folding is read from the node's attributes, so a toggle only sends a
 * request and the view follows when the attributes change. One set of menu items serves the hover
 * menu, the context menu and the rename button, and renaming starts in the title through the state
 * they share.
 */
import { type MouseEvent, type SyntheticEvent, useRef } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { showContextMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { requestAttachmentDisplay } from '../files/fileActions';
import { asContextMenu, mediaMenuItems } from '../resources/mediaMenu';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceStatus, ResourceTitle, useRename } from '../resources/ResourceTitle';
import { resourceIcons } from '../resources/resourceIcons';

/**
 * One arrow serves both states: it points down when folded and is turned by 180 degrees when open.
 */
const fold = defineIcon('video-fold', '<path d="M6 9.500l6 5.500 6-5.500"/>');

/**
 * Given to the player's `onDragStart`, it cancels the browser's own drag and keeps the event from
 * handlers further up.
 */
const stop = (event: SyntheticEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/** A video of the note, in the web view's own player; the host decides whether it is folded. */
export function VideoBlockView(block: NodeViewRecord) {
  const { node, view, getPos } = block;
  // The player takes `src` and falls back to `url` when that is empty.
  const { url, src, mime, filename, viewAsAttachment } = node.attrs;
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const rename = useRename(view, node, getPos);
  const player = useRef<HTMLVideoElement>(null);
  // Only an explicit `true` folds the block; a node without the attribute is shown open.
  const isOpen = viewAsAttachment !== true;
  const isMobile = platform.getIsMobile();
  const t = (key: string) => kordoL10n.t(key);

  const toggle = () => {
    // A folded player is hidden but stays mounted, so without this its sound would go on.
    if (isOpen) player.current?.pause();
    requestAttachmentDisplay(node, getPos, isOpen);
  };
  // The ref is read when the callback runs, as it is still null during the first render.
  const items = mediaMenuItems(block, () => player.current?.pause(), rename.start);
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    // Checked after the event is stopped: in a note that can't be edited, neither this menu nor
    // the browser's own appears.
    if (!view.editable) return;
    // Takes over the remaining fields of the copy item and replaces what tells it apart.
    const folding = {
      ...items.copy,
      id: 'fold',
      tip: t(isOpen ? 'video menu fold video' : 'video menu unfold video'),
      action: toggle,
    };
    // `delete` is a reserved word and `rename` is already taken here, so both get other names.
    const { preview, copy, rename: renaming, download, delete: remove } = items;
    const menus = asContextMenu([platform.getIsMac() && preview, copy, renaming, download, folding, remove]);
    dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
  };
  // Renaming and folding are left out, as the header has buttons for them. Off the Mac the first
  // entry is `false`, which the filter drops along with any `null`.
  const hoverMenu = [
    platform.getIsMac() && items.preview,
    items.copy,
    items.download,
    items.delete,
    ...commentMenuItem({ view, getPos }),
  ].filter(item => item !== null && item !== false);
  return (
    <ResourceFrame
      block={block}
      className={isOpen ? 'video-block open' : 'video-block'}
      menu={hoverMenu}
      onContextMenu={onContextMenu}
    >
      <div className="file-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={28} />
        <ResourceTitle rename={rename} />
        <ResourceStatus node={node} />
        {isMobile && (
          <button type="button" data-attachment-menu="true" aria-label={t('More')}>
            ⋯
          </button>
        )}
        {editable && !isMobile && (
          <>
            <button type="button" aria-label={t('file menu rename')} onClick={items.rename.action}>
              <Icon icon={resourceIcons.edit} size={16} />
            </button>
            <button
              type="button"
              aria-expanded={isOpen}
              aria-label={t(isOpen ? 'video menu fold video' : 'video menu unfold video')}
              onClick={() => {
                toggle();
                analyticsHelper('fold_unfold_block_toggle', 'rightclick');
              }}
            >
              <Icon icon={fold} size={18} style={isOpen ? { rotate: '180deg' } : undefined} />
            </button>
          </>
        )}
      </div>
      {/* biome-ignore lint/a11y/useMediaCaption: a writer's own video has no captions. */}
      <video
        ref={player}
        src={src || url}
        hidden={!isOpen}
        controls
        controlsList="nodownload"
        draggable
        preload="metadata"
        onDragStart={stop}
        onPointerEnter={() => isMobile && view.dom.blur()}
      />
    </ResourceFrame>
  );
}
