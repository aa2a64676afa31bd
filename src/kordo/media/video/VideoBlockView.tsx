/*
 * Shows a video block of the note: a header with title, upload state and buttons above the native
 * player, plus the block's menus. The node's attributes are the source of what is shown, and
 * nothing here keeps its own copy of the folded state. Folding is only requested through toggle,
 * and the view changes once viewAsAttachment does. One ref to the player serves pausing and
 * loading again. Key presses are split between the player, which keeps its own, and the note,
 * which gets typed characters.
 */
import { type SyntheticEvent, useRef } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { loadAgain } from '../../../common/ui/player/usePlayback';
import { platform } from '../../base/config/platform';
import { useCanWrite } from '../../base/editor/useCanWrite';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { spareBlock } from '../../base/views/blockActions';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { cancel, cancelRightPress, numbered, openContextMenu } from '../../base/widgets/chrome/blockMenus';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { reportFolding, requestAttachmentDisplay } from '../files/fileActions';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceTitle, sizeOf } from '../resources/ResourceTitle';
import { MoreButton, ResourceButton } from '../resources/resourceButtons';
import { menuItem, playerMenuItems } from '../resources/resourceMenuItems';
import { UploadStatus } from '../resources/UploadStatus';
import { usePlayableAddress } from '../resources/usePlayableAddress';
import { useRename } from '../resources/useRename';
import { useTryAgain } from '../resources/useTryAgain';

/** The buttons within the web view's player keep all keys to themselves. The player answers the same ones, and no letters. */
function takeKeysOfButtons({ currentTarget: player }: SyntheticEvent<HTMLElement>): void {
  // While a control inside the player has the focus, the document reports the video element itself
  // as active, and focusing it again moves the focus from the control to the player. The check
  // matters because play, pause and seek events also come while the writer is elsewhere in the
  // note, and must not pull the focus away from there.
  if (document.activeElement === player) player.focus({ preventScroll: true });
}

/** A video of the note, in the web view's own player; the host decides whether it is folded. */
export default function VideoBlockView(block: NodeViewProps) {
  const { node, view } = block;
  const { url, src, mime, filename, viewAsAttachment, uploadstate } = node.attrs;
  const editable = useCanWrite();
  const rename = useRename(block, { style: null });
  // The url attribute goes before src when a node has both.
  const address = usePlayableAddress(url || src || '');
  const player = useRef<HTMLVideoElement>(null);
  // The ref is read when the callback runs, not while rendering: on the first render there is no
  // element in it yet.
  useTryAgain(uploadstate, () => loadAgain(player.current));
  // Only an explicit true folds the video; a node whose attribute is missing or null shows it
  // open.
  const isOpen = viewAsAttachment !== true;
  const isMobile = platform.getIsMobile();

  const pauseVideo = () => player.current?.pause();
  const foldText = isOpen ? 'video menu fold video' : 'video menu unfold video';
  const toggle = () => {
    // Folding merely hides the element, which stays mounted and would go on sounding unseen.
    // Unfolding starts nothing by itself.
    if (isOpen) pauseVideo();
    // The second argument asks for the attachment form: an open video passes true and gets folded,
    // a folded one passes false.
    requestAttachmentDisplay(block, isOpen);
    reportFolding();
  };
  const items = playerMenuItems(block, pauseVideo, rename.start);
  // Off a Mac this is false instead of an item, so both menu lists below then hold false in the
  // first place.
  const preview = platform.getIsMac() && items.preview;
  const { copy, download } = items;
  return (
    <ResourceFrame
      block={block}
      tag="vq-video"
      classes={['video-block', isOpen && 'open']}
      data-src={address}
      menu={() => [...numbered([preview, copy, download, items.delete]), ...commentMenuItem(block)]}
      onMouseDown={cancelRightPress}
      onContextMenu={event => {
        // The item shares its text and action with the chevron button, so both say the same about
        // the current state.
        const fold = menuItem(foldText, undefined, toggle);
        // Without the right to write, no menu opens here at all, and the event is cancelled
        // instead.
        if (editable) openContextMenu(event, [preview, copy, items.rename, download, fold, items.delete]);
        else cancel(event);
      }}
    >
      <div className="resource-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={32} />
        <ResourceTitle rename={rename} size={sizeOf(node)} />
        {editable && !isMobile && !rename.isRenaming && (
          <ResourceButton icon={commonIcons.pencil} label="file menu rename" onClick={items.rename.action} />
        )}
        {isMobile && <MoreButton />}
        <UploadStatus node={node} />
        {editable && !isMobile && (
          <ResourceButton
            icon={isOpen ? commonIcons.chevronUp : commonIcons.chevronDown}
            label={foldText}
            aria-expanded={isOpen}
            onClick={toggle}
          />
        )}
      </div>
      {/* biome-ignore lint/a11y/useMediaCaption: a writer's own video has no captions. */}
      <video
        ref={player}
        src={address}
        hidden={!isOpen}
        controls
        controlsList="nodownload"
        draggable
        preload="metadata"
        onDragStart={cancel}
        // A finger comes to play it. A tablet's mouse may only pass while one writes.
        onPointerEnter={({ pointerType }) => isMobile && pointerType !== 'mouse' && view.dom.blur()}
        onFocus={takeKeysOfButtons}
        onPlay={takeKeysOfButtons}
        onPause={takeKeysOfButtons}
        onSeeked={takeKeysOfButtons}
        onVolumeChange={takeKeysOfButtons}
        onRateChange={takeKeysOfButtons}
        onKeyDown={({ key, ctrlKey, metaKey }) => {
          // Named keys such as "ArrowLeft" are longer than one character and stay with the player,
          // as do the space bar and shortcuts with Ctrl or Meta. A plain "k" has length 1 and goes
          // on to the note.
          if (key.length !== 1 || key === ' ' || ctrlKey || metaKey) return;
          // Who watches and writes means the note, and not the video's place.
          spareBlock(view);
          // The key press isn't cancelled, so with the focus moved during keydown the character
          // itself is typed into the note.
          view.focus();
        }}
      />
    </ResourceFrame>
  );
}
