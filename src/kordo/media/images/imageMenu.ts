/*
 * Builds the choices offered for a picture, in the bar over it and at a right click, and carries
 * out changes to its alignment and link. Which items appear depends on the node type, on whether
 * the marks hold a mind map, and on configuration. Alignment and link share one path, which merges
 * the change into the marks and writes only when something differs. A mind map is instead
 * selected, noted in the store and passed to the host.
 */
import { addressRuns } from '../../../common/trust/addresses';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { keepNode } from '../../base/document/keptRanges';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { isPcImageOrPdf, isPcOrWebImage } from '../../base/resources/fileTypes';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import type { ResourceView } from '../../base/resources/resourceInsertion';
import { setEditingMindmapModule } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { parseLinkUrl } from '../../base/text/linkUrl';
import { blockAt, selectBlock, setBlockAttrs, spareBlock } from '../../base/views/blockActions';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import type { OfferedItem } from '../../base/widgets/chrome/blockMenus';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { beginAt } from '../../base/writer/beginAt';
import { resourceIcons } from '../resources/resourceIcons';
import { type ResourceBlock as Block, resourceMenuActions } from '../resources/resourceMenuActions';
import { downloadItem, menuItem, windowsMarkupItem, windowsMenuItems } from '../resources/resourceMenuItems';
import { changeMovedResource } from '../resources/resourcesPlugin';
import { encodeExtras, type ImageExtras, imageExtras, isMindMap, mindMapTree } from './imageMarks';

const t = (key: string) => kordoL10n.t(key);

/**
 * Merges the change into the marks of the block as it stands in the document now, or of the node
 * it was drawn with if it is not found there. Members that are neither alignment nor link are
 * carried along by imageExtras.
 */
function updateMarksAttr(block: Block, change: ImageExtras, isWriting = false): void {
  spareBlock(block.view);
  const found = blockAt(block);
  const before = imageExtras((found?.node ?? block.node).attrs.marks);
  const marks = encodeExtras({ ...before, ...change });
  // Both sides are encoded afresh, so marks in the older form are not rewritten when nothing
  // changes. Centring a picture that is centred already gives the same text and no transaction.
  if (marks !== encodeExtras(before)) {
    // A block that is no longer at its place cannot be set directly; the change goes through
    // changeMovedResource, where the marks are named `vqml`.
    if (!found) changeMovedResource(block, block.node, { vqml: marks });
    else if (!setBlockAttrs(block, { marks })) return;
  }
  // Moving the caret and the focus would take them from whoever is still typing.
  if (isWriting) return;
  beginAt(block);
  block.view.focus();
}

/**
 * Left is stored as absence: JSON.stringify leaves out a member that is undefined.
 */
const handleAlignChanged = (block: Block, alignment: 'left' | 'center' | 'right') =>
  updateMarksAttr(block, { align: alignment === 'left' ? undefined : alignment });

/** `isWriting`: somebody is still at it, or has turned to something else. */
export function handleLinkChanged(block: Block, link: string, isWriting?: boolean): void {
  // A text that parseLinkUrl cannot read gives undefined, and that removes the stored link. An
  // address that addressRuns reports changes nothing.
  if (!addressRuns(link)) updateMarksAttr(block, { link: parseLinkUrl(link.trim())?.full }, isWriting);
}

/** Hands a mind map to the host's editor; its answer replaces this block. */
function editMindMap(block: Block): void {
  const { view, node } = block;
  // Has to come before the dispatch below, which keeps the place found at the start of the
  // selection.
  selectBlock(block);
  const { marks, reference } = node.attrs;
  dispatchToStore(setEditingMindmapModule({ place: keepNode(view, view.state.selection.from), reference }));
  const tree = mindMapTree(marks);
  if (tree) {
    (view as ResourceView).insertMindMapPos = undefined;
    HostNotifier.send('mindmapmodule', {
      vqml: marks,
      reference,
      outlineModeEnabled: tree.mode === 'outline',
    });
  }
  analyticsHelper('tab_with_editor', 'note_editor_hover', 'brimleaf_outline');
}

/** What the bar over a picture offers; `linkItem` shows the link menu. */
export function imageMenu(block: Block, linkItem: HoverMenuItem): HoverMenuItem[] {
  const { view, node, getPos } = block;
  const { url, hash, reference, mime, filename, marks } = node.attrs;
  const { images, env } = editorConfig.getConfig();
  const isResource = node.type.name === 'image';
  const isMap = isMindMap(marks);
  // A picture of the web keeps nothing but its address and size.
  const hasExtras = isResource && !isMap;
  // imageExtras gives undefined for a missing or unknown alignment, and both count as left here.
  const { align = 'left' } = imageExtras(marks);
  const actions = resourceMenuActions(block);
  const pos = getPos();

  const alignment = (id: 'left' | 'center' | 'right', tip: string, icon: HoverMenuItem['icon']) => ({
    id,
    tip: t(tip),
    icon,
    className: align === id ? 'vq-media-image-active-menu-item' : undefined,
    action: () => handleAlignChanged(block, id),
  });
  // The order here is the order in the bar. Each condition is only tested for truth, so it may be
  // any value, and a failing one drops its item further down.
  const items: [shown: unknown, item: HoverMenuItem][] = [
    [hasExtras, linkItem],
    [hasExtras, { id: 'divider1', type: 'divider' }],
    [hasExtras, alignment('left', 'SelectMenu.LeftAlign', hoverMenuIcons.justifyLeft)],
    [hasExtras, alignment('center', 'SelectMenu.CenterAlign', hoverMenuIcons.justifyMiddle)],
    [hasExtras, alignment('right', 'SelectMenu.RightAlign', hoverMenuIcons.justifyRight)],
    [hasExtras, { id: 'divider2', type: 'divider' }],
    [
      isMap && !env.isSabrotel,
      { id: 'edit', tip: t('ImagePopover.Edit'), icon: commonIcons.pencil, action: () => editMindMap(block) },
    ],
    [
      isMap && !env.isSabrotel,
      {
        id: 'copy',
        tip: t('ImagePopover.Copy'),
        icon: hoverMenuIcons.copy,
        action() {
          // The message names no block, so the selection must already be on the mind map when the
          // host receives it.
          selectBlock(block);
          HostNotifier.send('copy');
          analyticsHelper('tab_with_copy', 'note_editor_hover', 'brimleaf_outline');
        },
      },
    ],
    [
      !isMap && editorStore.getState().noteInformation.imageAnnotate && isPcImageOrPdf(mime, filename, url),
      {
        id: 'annotate',
        tip: t('Annotate'),
        icon: resourceIcons.annotate,
        action() {
          HostNotifier.send('annotate', { module: 'ui-img-buttons', src: url, reference });
          analyticsHelper('annotation', 'rightclick');
        },
      },
    ],
    [
      !isMap && images.ocr && isPcOrWebImage(mime, filename, url),
      {
        id: 'ocr',
        tip: t('OCR'),
        icon: resourceIcons.ocr,
        action: () => HostNotifier.send('ocr', { hash, url }),
      },
    ],
    [
      !isMap && images.preview && pos !== undefined,
      {
        id: 'preview',
        tip: t('Full-Screen Preview'),
        icon: resourceIcons.fullSize,
        action() {
          // The position is asked for again because the note may have changed since the menu was
          // built; the earlier one only decided whether the item is offered.
          requestFullsizeOpen(view, view.state.doc.resolve(getPos() ?? 0));
          analyticsHelper('preview_attachement', 'rightclick');
        },
      },
    ],
    [!isMap && isResource && !images.disableImageSave, downloadItem(actions.download)],
    [
      true,
      {
        id: 'delete',
        tip: t(isResource ? 'Delete' : 'contextmenu:delete'),
        icon: hoverMenuIcons.del,
        action() {
          actions.delete();
          if (isMap) analyticsHelper('tab_with_delete', 'note_editor_hover', 'brimleaf_outline');
          else analyticsHelper('delete_block', 'rightclick');
        },
      },
    ],
  ];
  const shown = items.filter(([isShown]) => isShown).map(([, item]) => item);
  // The comment entry comes as a list and stands last, whatever else is shown.
  return [...shown, ...commentMenuItem({ view, getPos })];
}

/** The menu that the Windows client shows at a right click. */
export function imageContextMenu(block: Block): OfferedItem[] {
  const { url, mime, filename } = block.node.attrs;
  const { menuCmd } = resourceMenuActions(block);
  const canOcrImage = isPcOrWebImage(mime, filename, url) && editorConfig.getConfig().images.ocr;
  // A condition that fails leaves a falsy entry in the list instead of shortening it, so whoever
  // reads the list has to pass over such entries.
  return [
    ...windowsMenuItems(block, () => menuCmd('rename')),
    isPcImageOrPdf(mime, filename, url) && windowsMarkupItem(block, t('Photo')),
    canOcrImage && menuItem('OCR', undefined, () => menuCmd('ocr')),
  ];
}
