/*
 * Draws a row for a resource whose data isn't at hand and finds out from the host how it stands.
 * The node's attributes hold all the state: Status picks a warning, a progress note, buttons or an
 * error text from them, and the effect in ResourcePlaceholder asks as long as `metaexist` is
 * unset. When an update changes the attributes, the row is drawn anew with another status.
 * ResourceRow is the bare row and serves other blocks as well.
 */
import type { Node } from 'prosemirror-model';
import { memo, type ReactNode, useEffect } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { pageCommands } from '../../base/editor/pageCommands';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockControls } from '../../base/widgets/chrome/BlockControls';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { fileTypeIcon } from '../../base/widgets/fileTypeIcons';
import { sizeOf } from './ResourceTitle';
import { AiButton } from './resourceButtons';
import { resourceIcons } from './resourceIcons';
import { STATE } from './resourceState';

export interface ResourcePlaceholderProps extends NodeViewProps {
  /** The icon of the file's type when absent. */
  logo?: IconSymbol;
}

/**
 * The cases are tried from the top and the first that fits wins. With `metaexist` false,
 * 'uploading' gives the warning and 'uploaded' the buttons; with it true, 'loading' gives the
 * download note and 'unloaded' the buttons.
 */
function Status({ node }: { node: Node }): ReactNode {
  const { metaexist, uploadstate, state, hash, filesize, mime, url, filename } = node.attrs;
  const size = sizeOf(node);
  // Without a size this is the empty string, for which React draws nothing.
  const inParentheses = size && <span className="placeholder-size">({size})</span>;
  // Nothing is known yet, which differs from false: false is an answer and goes on to the cases
  // below.
  if (metaexist === null || metaexist === undefined) return null;
  if (!metaexist && uploadstate === 'uploading')
    return (
      <TipTarget tip={kordoL10n.t('Attachment upload imcomplete')} delay={100}>
        <span className="placeholder-warning">
          {inParentheses}
          <Icon icon={resourceIcons.warning} size={18} />
        </span>
      </TipTarget>
    );
  // Mac gets the words and Windows the spinner; on other platforms only the size is left.
  if (metaexist && state === STATE.LOADING)
    return (
      <>
        {platform.getIsMac() && kordoL10n.t('Downloading...')}
        {inParentheses}
        {platform.getIsWin() && <span className="placeholder-spinner" />}
      </>
    );
  // Once `metaexist` is true, `state` alone decides and `uploadstate` is ignored; otherwise it is
  // the other way round.
  if (metaexist ? state === STATE.UNLOADED : uploadstate === 'uploaded')
    return (
      <>
        <AiButton filename={filename} about={() => ({ hash, filesize, mime, url, filename })} />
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
  // What is left over, such as `metaexist` true with 'loaded', or false with 'failed'.
  return `error - ${size}`;
}

/**
 * A given `logo` wins over the icon found from type and name. Children land in the status place,
 * which stays empty without them.
 */
export function ResourceRow({
  node,
  logo,
  children,
}: {
  node: Node;
  logo?: IconSymbol;
  children?: ReactNode;
}) {
  const { mime, filename } = node.attrs;
  return (
    <div className="placeholder-row">
      <Icon icon={logo ?? fileTypeIcon(mime, filename)} size={32} />
      <span className="placeholder-title">{filename || kordoL10n.t('Untitled Attachment')}</span>
      <span className="placeholder-status">{children}</span>
    </div>
  );
}

/** A resource whose data isn't here yet: what it is, and how far the host has come with it. */
export const ResourcePlaceholder = memo(function ResourcePlaceholder(props: ResourcePlaceholderProps) {
  const { node, selected, logo } = props;
  const editable = useCanWrite();
  // Here `progress` is a fraction, since the bar ends at 1: 0.4 fills two fifths, and a missing
  // value draws an empty bar.
  const { mime, state, progress, metaexist, uploadstate, hash, reference } = node.attrs;

  // Asked again at every drawing, until the host has said what it knows.
  useEffect(() => {
    // The effect has no dependency list and so runs after each drawing; this check is what stops
    // the asking. False counts as known, hence no plain truth test.
    if (metaexist !== null && metaexist !== undefined) return;
    // A picture in a read-only history view is simply declared present and loaded, without asking
    // the host.
    const isHistory = editorConfig.getConfig().mode === 'history' && !editable && node.type.name === 'image';
    const timer = setTimeout(() => {
      if (isHistory) {
        // Setting `metaexist` to true also ends the asking, as the check above then returns early.
        const record = { action: 'update', hash, metaexist: true, state: STATE.LOADED };
        pageCommands().execCommand('resources', [record]);
      } else HostNotifier.send('fetchResourceState', { hash });
    });
    // A new drawing before the timer fires cancels it and sets another, so one placeholder has at
    // most one question waiting.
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
      <BlockControls block={props} />
      <BlockBorder node={node} selected={selected} style={{ inset: 0, borderRadius: 5 }} />
      <ResourceRow node={node} logo={logo}>
        <Status node={node} />
      </ResourceRow>
      {metaexist === true && state === STATE.LOADING && (
        <progress className="placeholder-progress" max={1} value={progress ?? 0} />
      )}
    </div>
  );
});
