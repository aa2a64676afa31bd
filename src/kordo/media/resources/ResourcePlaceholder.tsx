import { memo, type ReactNode, useEffect } from 'react';
import { formatFileSize } from '../../../common/text/formatFileSize';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { splitFileName } from '../../base/utils/fileTypes';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { resourceIcons } from './resourceIcons';
import { STATE } from './resourceState';

export interface ResourcePlaceholderProps
  extends Pick<NodeViewRecord, 'node' | 'view' | 'getPos' | 'selected'> {
  editable: boolean;
  /** The icon of the file's type when absent. */
  logo?: IconSymbol;
}

type Attrs = NodeViewRecord['node']['attrs'];

const readableByAi = ['.doc', '.docx', '.pdf'];

function AiButton({ hash, filesize, mime, url, filename }: Attrs) {
  const { helpMeWriteEnabled, clientEnabled } = editorConfig.getConfig().artificialIntelligence;
  if (!helpMeWriteEnabled || !readableByAi.includes(splitFileName(filename).ext ?? '')) return null;
  const ask = () =>
    clientEnabled
      ? HostNotifier.send('aiFile', { hash, filesize, mime, url, filename })
      : HostNotifier.send('aiClientDisabled');
  return (
    <button type="button" className="aifile" aria-label="AI" onClick={ask}>
      <Icon icon={resourceIcons.ai} size={18} />
    </button>
  );
}

function Status(attrs: Attrs): ReactNode {
  const { metaexist, uploadstate, state, hash, filesize } = attrs;
  const size = filesize ? formatFileSize(Number(filesize)) : '';
  const inParentheses = size && <span className="placeholder-size">({size})</span>;
  if (metaexist === null || metaexist === undefined) return null;
  if (!metaexist && uploadstate === 'uploading')
    return (
      <TipTarget tip={kordoL10n.t('Attachment upload imcomplete')}>
        <span className="placeholder-warning">
          {inParentheses}
          <Icon icon={resourceIcons.warning} size={18} />
        </span>
      </TipTarget>
    );
  if (metaexist && state === STATE.LOADING)
    return (
      <>
        {platform.getIsMac() && kordoL10n.t('Downloading...')}
        {inParentheses}
        {platform.getIsWin() && <span className="placeholder-spinner" />}
      </>
    );
  if (metaexist ? state === STATE.UNLOADED : uploadstate === 'uploaded')
    return (
      <>
        <AiButton {...attrs} />
        <button
          type="button"
          className="placeholder-download"
          aria-label={`${kordoL10n.t('file menu download')} ${size}`}
          onClick={() => HostNotifier.send('downloadResource', { hash })}
        >
          {size} <Icon icon={hoverMenuIcons.download} size={18} />
        </button>
      </>
    );
  return `error - ${size}`;
}

/** A resource whose data isn't here yet: what it is, and how far the host has come with it. */
export const ResourcePlaceholder = memo(function ResourcePlaceholder(props: ResourcePlaceholderProps) {
  const { node, view, getPos, selected, editable, logo } = props;
  const { filename, mime, state, progress, metaexist, uploadstate, hash, reference } = node.attrs;

  // Asked again at every drawing, until the host has said what it knows.
  useEffect(() => {
    if (metaexist !== null && metaexist !== undefined) return;
    const isHistory = editorConfig.getConfig().mode === 'history' && !editable && node.type.name === 'image';
    const timer = setTimeout(() => {
      if (isHistory) {
        const record = { action: 'update', hash, metaexist: true, state: STATE.LOADED };
        pageCommands().execCommand('resources', [record]);
      } else HostNotifier.send('fetchResourceState', { hash });
    });
    return () => clearTimeout(timer);
  });

  const classes = ['kordo-block-inner', 'resource-placeholder', 'vq-media-resource', selected && 'selected'];
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      data-meta-exist={String(metaexist)}
      data-state={state}
      data-upload-state={uploadstate}
      data-hash={hash}
      data-mime={mime}
      data-progress={String(progress ?? null)}
      data-reference={reference}
    >
      {editable && platform.getIsDesktop() && (
        <div className="block-hover-button-warp">
          <BlockHandles view={view} getPos={getPos} node={node} />
        </div>
      )}
      <BlockBorder node={node} selected={selected} style={{ inset: 0, borderRadius: 5 }} />
      <div className="placeholder-row">
        <Icon icon={logo ?? fileTypeIcon(mime, filename)} size={32} />
        <span className="placeholder-title">{filename || kordoL10n.t('Untitled Attachment')}</span>
        <span className="placeholder-status">
          <Status {...node.attrs} />
        </span>
      </div>
      {metaexist === true && state === STATE.LOADING && (
        <progress className="placeholder-progress" max={1} value={progress ?? 0} />
      )}
    </div>
  );
});
