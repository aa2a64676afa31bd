/*
 * Draws an attached file as a header with icon, title, buttons, size and upload state, and below
 * it the content when that can be shown inline. fileViewer picks the component by platform and
 * type; size and place in the document may still rule it out. The result goes to both menus as
 * `canInline`, while the node's `viewAsAttachment` decides whether the viewer is really drawn.
 */
import type { Node } from 'prosemirror-model';
import type { ComponentType } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { platform } from '../../base/config/platform';
import { commentsForMenu } from '../../base/editor/commentHooks';
import { wholeRect } from '../../base/geometry/domGeometry';
import { isMacNonMedia, isWinPdfOrMacDocument } from '../../base/resources/fileTypes';
import { isInSmartTable } from '../../base/tables/tableFinders';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { openContextMenu } from '../../base/widgets/chrome/blockMenus';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceTitle, sizeOf } from '../resources/ResourceTitle';
import { AiButton, MoreButton, ResourceButton } from '../resources/resourceButtons';
import { UploadStatus } from '../resources/UploadStatus';
import { useRename } from '../resources/useRename';
import { whenLoaded } from '../resources/whenLoaded';
import { requestResourcePreview } from './fileActions';
import { fileContextMenu, fileHoverMenu } from './fileMenus';
import { PdfObjectViewer } from './PdfObjectViewer';
import { TextViewer } from './TextViewer';

/**
 * The limit itself still fits: only a size above 10485760 is too large. A missing size turns into
 * NaN, compares as false and so doesn't forbid the viewer.
 */
const largestInline = 10 * 1024 * 1024;

function fileViewer({
  mime,
  filename,
  url,
}: Node['attrs']): ComponentType<{ client: string; node: Node }> | null {
  // Without a type, or on a Mac, there is no viewer, whatever the file's name says.
  if (platform.getIsMac() || !mime) return null;
  if (mime === 'text/plain') return TextViewer;
  return isWinPdfOrMacDocument(mime, filename, url) ? PdfObjectViewer : null;
}

function FileNodeView(block: NodeViewProps) {
  const { node, view, getPos } = block;
  const { url, mime, filename, filesize, viewAsAttachment } = node.attrs;
  const rename = useRename(block, { style: null });
  const pos = getPos();
  const Viewer = fileViewer(node.attrs);
  const overSizeLimit = Number(filesize) > largestInline;
  // A block without a position counts as outside a table, since there is nothing to resolve.
  const inSmartTableCell = pos !== undefined && isInSmartTable(view.state.doc.resolve(pos));
  // Says what is possible, not what is shown. A file of 20971520 gives false here, so it stays a
  // plain header even if its attribute asks for the inline view.
  const canInline = Viewer !== null && !overSizeLimit && !inSmartTableCell;
  // Compared strictly: an attribute that was never set leaves the file in its attachment form.
  const viewFile = canInline && viewAsAttachment === false;
  return (
    <ResourceFrame
      block={block}
      classes={['file-block', viewFile && 'file-inline']}
      menu={() => fileHoverMenu(block, rename.start, canInline)}
      onContextMenu={event => {
        // Elsewhere, or in a note that can't be edited, the event is left as it is.
        if (platform.getIsWin() && view.editable)
          openContextMenu(event, fileContextMenu(block, rename.start, canInline));
      }}
    >
      <div className="resource-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={32} />
        <ResourceTitle rename={rename} />
        {isMacNonMedia(mime, filename, url) && (
          <ResourceButton
            icon={hoverMenuIcons.preview}
            label="file menu quick look"
            onClick={() => requestResourcePreview(node)}
          />
        )}
        <AiButton
          filename={filename}
          about={button => ({
            ...node.attrs,
            ...commentsForMenu(view),
            pos: getPos(),
            rect: wholeRect(button),
          })}
        />
        <span className="resource-size">{sizeOf(node)}</span>
        <UploadStatus node={node} />
        {platform.getIsMobile() && <MoreButton />}
      </div>
      {viewFile && (
        <div className="file-viewer">
          <Viewer client={platform.getClient()} node={node} />
        </div>
      )}
    </ResourceFrame>
  );
}

/** An attached file. */
export const FileBlock = whenLoaded(FileNodeView);
