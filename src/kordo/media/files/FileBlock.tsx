import type { ComponentType, MouseEvent } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { commentsForMenu } from '../../base/editor/commentHooks';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { openResource } from '../../base/resources/openResource';
import { showContextMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import {
  isMacAudio,
  isMacNonMedia,
  isPcImageOrPdf,
  isWebImageOrPdf,
  isWinPdfOrMacDocument,
} from '../../base/utils/fileTypes';
import { isInSmartTable } from '../../base/utils/tableFinders';
import { wholeRect } from '../../base/utils/wholeRect';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { ResourceFrame } from '../resources/ResourceFrame';
import { ResourceStatus, ResourceTitle, useRename } from '../resources/ResourceTitle';
import { resourceIcons } from '../resources/resourceIcons';
import { resourceMenuActions } from '../resources/resourceMenuActions';
import { STATE } from '../resources/resourceState';
import {
  openFile,
  requestAttachmentDisplay,
  requestAudioPlay,
  requestResourcePreview,
  simulateResourceLoading,
  simulateResourceState,
} from './fileActions';
import { PdfObjectViewer } from './PdfObjectViewer';
import { TextViewer } from './TextViewer';
import '../resources/resources.css';
import './files.css';

const largestInline = 10 * 1024 * 1024;
const readableByAi = ['.doc', '.docx', '.pdf'];
const icons = {
  play: defineIcon('file-play', '<path d="M8 5.500l11 6.500-11 6.500z"/>'),
  pause: defineIcon('file-pause', '<path d="M8.500 5.500v13M15.500 5.500v13"/>'),
  inline: defineIcon(
    'file-inline',
    '<rect x="4.500" y="4.500" width="15" height="15" rx="1.5"/><path d="M4.500 9h15"/>',
  ),
  more: defineIcon('file-more', '<path d="M6 12h.01M12 12h.01M18 12h.01" stroke-width="2.500"/>'),
};

type Viewer = ComponentType<{ client: string; node: NodeViewRecord['node'] }>;

function viewerOf({ mime, filename, url }: Record<string, any>): Viewer | null {
  if (platform.getIsMac() || !mime) return null;
  if (mime === 'text/plain') return TextViewer;
  return isWinPdfOrMacDocument(mime, filename, url) ? PdfObjectViewer : null;
}

/** An attached file. */
export function FileNodeView(block: NodeViewRecord) {
  const { node, view, getPos } = block;
  const { hash, url, mime, filename, filesize, reference, state, playing } = node.attrs;
  const config = editorConfig.getConfig();
  const { helpMeWriteEnabled, clientEnabled } = config.artificialIntelligence;
  const canSave = !config.resourceConfig.disableResourceSave;
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const rename = useRename(view, node, getPos);

  const t = (key: string, values?: Record<string, string>) => kordoL10n.t(key, values);
  const pos = getPos();
  const $pos = pos === undefined ? null : view.state.doc.resolve(pos);
  const { ext } = rename;
  const isAttachment = node.attrs.viewAsAttachment !== false;
  const Viewer = viewerOf(node.attrs);
  const canInline = Boolean(Viewer) && Number(filesize) <= largestInline && !isInSmartTable($pos);
  const isInline = (!state || state === STATE.LOADED) && !isAttachment && canInline;
  const actions = resourceMenuActions(view, node, getPos);
  const command = (cmd: string, more?: object) => HostNotifier.send('menuCmd', { cmd, hash, url, ...more });

  const toggle = () => requestAttachmentDisplay(node, getPos, !isAttachment);
  const toggleText = t(isAttachment ? 'Display inline' : 'Display as attachment');
  const annotate = () => {
    if (platform.getIsMac()) HostNotifier.send('annotate', { src: url, reference });
    else if (platform.getIsWin()) command('markup', { reference });
    analyticsHelper('annotation', 'rightclick');
  };
  const askAi = (event: MouseEvent) => {
    if (!clientEnabled) return HostNotifier.send('aiClientDisabled');
    const rect = wholeRect(event.currentTarget);
    const about = { ...commentsForMenu(view), pos: getPos(), rect };
    return HostNotifier.send('aiFile', { ...node.attrs, ...about });
  };

  const canMarkupOnWeb = isWebImageOrPdf(mime, filename, url);
  const menu = (): HoverMenuItem[] => {
    const items: [shown: unknown, item: HoverMenuItem][] = [
      [
        isPcImageOrPdf(mime, filename, url) || canMarkupOnWeb,
        {
          id: 'annotation',
          tip: t('Annotate'),
          icon: resourceIcons.annotate,
          disabled: canMarkupOnWeb,
          action: annotate,
        },
      ],
      [
        true,
        {
          id: 'rename',
          tip: t('file menu rename'),
          icon: resourceIcons.edit,
          action: rename.start,
        },
      ],
      [canInline, { id: 'toggle', tip: toggleText, icon: icons.inline, action: toggle }],
      [
        platform.getIsWeb(),
        { id: 'preview', tip: t('file menu quick look'), icon: hoverMenuIcons.preview, disabled: true },
      ],
      [
        isMacAudio(mime, filename, url),
        {
          id: 'play',
          tip: t('Play'),
          icon: playing ? icons.pause : icons.play,
          action: () => requestAudioPlay(node, getPos),
        },
      ],
      [
        canSave,
        {
          id: 'download',
          tip: t(platform.getIsWin() ? 'file menu save as' : 'file menu download'),
          icon: hoverMenuIcons.download,
          action: () => openFile(view, node),
        },
      ],
      [true, { id: 'delete', tip: t('file menu delete'), icon: hoverMenuIcons.del, action: actions.delete }],
    ];
    const simulations: [string, string, () => void][] = [
      ['7', 'Simulate Loaded', () => simulateResourceState(view, getPos, STATE.LOADED)],
      ['8', 'Simulate Unloaded', () => simulateResourceState(view, getPos, STATE.UNLOADED)],
      ['9', 'Simulate Loading', () => simulateResourceLoading(view, getPos)],
      ['10', 'Simulate Error', () => simulateResourceState(view, getPos, 'error')],
    ];
    return [
      ...items.filter(([isShown]) => isShown).map(([, item]) => item),
      ...(config.includeResourceSimulations
        ? simulations.map(([id, tip, action]) => ({ id, tip, icon: commonIcons.plus, action }))
        : []),
      ...commentMenuItem({ view, getPos }),
    ];
  };

  const onContextMenu = (event: MouseEvent) => {
    if (!platform.getIsWin() || !editable) return;
    event.preventDefault();
    event.stopPropagation();
    const item = (id: string, text: string, run: () => unknown, label?: string) => ({
      id,
      text,
      action() {
        run();
        if (label) analyticsHelper(label, 'rightclick');
      },
    });
    const menus = [
      item('1', t('contextmenu:cut'), () => command('cut')),
      canSave && item('2', t('contextmenu:copy'), () => HostNotifier.send('copy'), 'copy_block'),
      item('3', t('contextmenu:paste'), () => HostNotifier.send('paste')),
      item('4', t('contextmenu:delete'), actions.delete),
      item('5', t('contextmenu:open'), () => openResource(view, node, 'tap')),
      item('6', t('contextmenu:rename'), rename.start, 'rename_attachment'),
      canSave && item('7', t('contextmenu:saveas'), () => command('saveas'), 'download_block'),
      canInline && item('8', toggleText, toggle),
      isPcImageOrPdf(mime, filename, url) &&
        item(
          '9',
          t('contextmenu:markup', { name: 'PDF' }),
          () => command('markup', { reference }),
          'annotation',
        ),
    ].filter(entry => entry !== false);
    dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
  };

  return (
    <ResourceFrame
      block={block}
      className={isInline ? 'file-block file-inline' : 'file-block'}
      menu={menu()}
      onContextMenu={onContextMenu}
    >
      <div className="file-header">
        <Icon icon={fileTypeIcon(mime, filename)} size={32} />
        <ResourceTitle rename={rename} />
        {isMacNonMedia(mime, filename, url) && (
          <button
            type="button"
            aria-label={t('file menu quick look')}
            onClick={() => requestResourcePreview(node)}
          >
            <Icon icon={hoverMenuIcons.preview} size={18} />
          </button>
        )}
        {helpMeWriteEnabled && readableByAi.includes(ext) && (
          <button type="button" className="aifile" aria-label="AI" onClick={askAi}>
            <Icon icon={resourceIcons.ai} size={18} />
          </button>
        )}
        <ResourceStatus node={node} />
        {platform.getIsMobile() && (
          <button type="button" data-attachment-menu="true" aria-label={t('More')}>
            <Icon icon={icons.more} size={20} />
          </button>
        )}
      </div>
      {isInline && Viewer && (
        <div className="file-viewer">
          <Viewer client={platform.getClient()} node={node} />
        </div>
      )}
    </ResourceFrame>
  );
}
