/*
 * Splits the panel's state into its visibility and the graph, and passes the graph with the page's
 * settings to `LinkPageFrame`. The close button only dispatches to the store; the panel hides when
 * the new state comes back as props.
 */
import { useMemo } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { LinkPageFrame } from '../../../common/ui/LinkPageFrame';
import { loc } from '../../base/l10n/loc';
import { hideBiDirectionalLinkPage } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import type { LinkPanelState } from '../../base/store/slices/biDirectionalLink';

interface Props {
  state: LinkPanelState;
  /** The page that draws the graph. */
  url: string;
  graphConfig: { locale?: string; darkmode?: boolean };
  client?: string;
  notify: (name: string, info: object) => unknown;
}

/** How the note is linked with others: a page in a frame, which gets its data by messages. */
export function NoteLinkPanel({ state, ...page }: Props) {
  // The rest pattern makes a new object each time. Kept by `state`, `graph` stays the same object
  // when only other props change.
  const { visible, graph } = useMemo(() => {
    const { visible, ...graph } = state;
    return { visible, graph };
  }, [state]);
  // Hidden, not unmounted, so the framed page stays in the document while the panel is closed.
  return (
    <section className="vq-note-link" hidden={!visible}>
      <header>
        {loc.t('Note Link')}
        <button
          type="button"
          aria-label={loc.t('Close')}
          onMouseDown={event => event.preventDefault()}
          onClick={() => dispatch(hideBiDirectionalLinkPage())}
        >
          <Icon icon={commonIcons.close} />
        </button>
      </header>
      <LinkPageFrame {...page} graph={graph} title={loc.t('Note Link')} />
    </section>
  );
}
