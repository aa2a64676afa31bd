import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import { openResource } from '../../base/resources/openResource';
import type { ResourceView } from '../../base/resources/resourceInsertion';
import { setEditingMindmapModule } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { isPcImageOrPdf, isPcOrWebImage } from '../../base/utils/fileTypes';
import { parseLinkUrl } from '../../base/utils/linkUrl';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { resourceIcons } from '../resources/resourceIcons';
import { resourceMenuActions } from '../resources/resourceMenuActions';
import { encodeExtras, type ImageExtras, imageExtras, isMindMap, mindMapTree } from './imageMarks';

type Block = Pick<NodeViewRecord, 'view' | 'node' | 'getPos'>;

const t = (key: string, values?: Record<string, string>) => kordoL10n.t(key, values);

function setExtras({ view, node, getPos }: Block, change: ImageExtras): void {
  const pos = getPos();
  if (pos === undefined) return;
  const { align, link, ...others } = { ...imageExtras(node.attrs.marks), ...change };
  const marks = encodeExtras({ ...others, ...(align && { align }), ...(link && { link }) });
  view.dispatch(view.state.tr.step(new SetAttrsStep(pos, { ...node.attrs, marks })));
  view.focus();
}

export const setAlignment = (block: Block, alignment: 'left' | 'center' | 'right') =>
  setExtras(block, { align: alignment === 'left' ? undefined : alignment });

export const setImageLink = (block: Block, link: string) =>
  setExtras(block, { link: link.trim() ? parseLinkUrl(link)?.full : undefined });

/** Hands a mind map to the host's editor; its answer replaces this block. */
function editMindMap({ view, node }: Block): void {
  const { marks, reference } = node.attrs;
  dispatchToStore(setEditingMindmapModule({ head: view.state.selection.head }));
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
  const { align = 'left' } = imageExtras(marks);
  const actions = resourceMenuActions(view, node, getPos);
  const pos = getPos();

  const alignment = (id: 'left' | 'center' | 'right', tip: string, icon: HoverMenuItem['icon']) => ({
    id,
    tip: t(tip),
    icon,
    className: align === id ? 'vq-media-image-active-menu-item' : undefined,
    action: () => setAlignment(block, id),
  });
  const items: [shown: unknown, item: HoverMenuItem][] = [
    [!isMap, linkItem],
    [!isMap, { id: 'divider1', type: 'divider' }],
    [!isMap, alignment('left', 'SelectMenu.LeftAlign', hoverMenuIcons.justifyLeft)],
    [!isMap, alignment('center', 'SelectMenu.CenterAlign', hoverMenuIcons.justifyMiddle)],
    [!isMap, alignment('right', 'SelectMenu.RightAlign', hoverMenuIcons.justifyRight)],
    [!isMap, { id: 'divider2', type: 'divider' }],
    [
      isMap && !env.isSabrotel,
      { id: 'edit', tip: t('ImagePopover.Edit'), icon: resourceIcons.edit, action: () => editMindMap(block) },
    ],
    [
      isMap && !env.isSabrotel,
      {
        id: 'copy',
        tip: t('ImagePopover.Copy'),
        icon: hoverMenuIcons.copy,
        action() {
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
          requestFullsizeOpen(view, view.state.doc.resolve(getPos() ?? 0));
          analyticsHelper('preview_attachement', 'rightclick');
        },
      },
    ],
    [
      !isMap && isResource && !images.disableImageSave,
      {
        id: 'download',
        tip: t(platform.getIsWin() ? 'file menu save as' : 'file menu download'),
        icon: hoverMenuIcons.download,
        action: actions.download,
      },
    ],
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
  return [...shown, ...commentMenuItem({ view, getPos })];
}

/** The menu that the Windows client shows at a right click. */
export function imageContextMenu({ view, node, getPos }: Block) {
  const { url, hash, reference, mime, filename } = node.attrs;
  const command = (cmd: string, more: object = {}) =>
    HostNotifier.send('menuCmd', { cmd, hash, url, ...more });
  const item = (id: string, text: string, action: () => unknown, label?: string) => ({
    id,
    text,
    action() {
      action();
      if (label) analyticsHelper(label, 'rightclick');
    },
  });
  const canAnnotate = isPcImageOrPdf(mime, filename, url);
  const canRead = isPcOrWebImage(mime, filename, url) && editorConfig.getConfig().images.ocr;
  return [
    item('1', t('contextmenu:cut'), () => command('cut')),
    item('2', t('contextmenu:copy'), () => HostNotifier.send('copy'), 'copy_block'),
    item('3', t('contextmenu:paste'), () => HostNotifier.send('paste')),
    item('4', t('contextmenu:delete'), resourceMenuActions(view, node, getPos).delete),
    item('5', t('contextmenu:open'), () => openResource(view, node, 'tap')),
    item('6', t('contextmenu:rename'), () => command('rename'), 'rename_attachment'),
    item('7', t('contextmenu:saveas'), () => command('saveas'), 'download_block'),
    ...(canAnnotate
      ? [
          item(
            '8',
            t('contextmenu:markup', { name: t('Photo') }),
            () => command('markup', { reference }),
            'annotation',
          ),
        ]
      : []),
    ...(canRead ? [item('9', t('OCR'), () => command('ocr'))] : []),
  ];
}
