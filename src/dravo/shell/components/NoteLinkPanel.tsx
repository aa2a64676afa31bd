import { useEffect, useRef } from 'react';
import { fromWindow, receiveMessages } from '../../../common/trust/windowMessages';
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

/** A local file has no origin that a message could be sent to. */
function originOf(url: string): string {
  const { origin } = new URL(url, document.baseURI);
  return origin === 'null' || origin.startsWith('file:') ? '*' : origin;
}

/** How the note is linked with others: a page in a frame, which gets its data by messages. */
export function NoteLinkPanel({ state, url, graphConfig, client, notify }: Props) {
  const frame = useRef<HTMLIFrameElement>(null);
  const latest = useRef<() => void>(() => {});
  const post = (name: string, info: unknown) =>
    frame.current?.contentWindow?.postMessage({ name, info }, originOf(url));
  const { visible, ...graph } = state;
  latest.current = () => post('loadListAndGraph', { ...graph, graphConfig, client });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new state is told once.
  useEffect(() => latest.current(), [state]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the listeners last as long as the address.
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('showLinkInfo', event => post('linkInfo', (event as CustomEvent).detail), {
      signal,
    });
    const stop = receiveMessages(
      fromWindow(() => frame.current?.contentWindow),
      ({ origin, name, info }) => {
        if (origin !== 'bidi') return;
        if (name === 'biDiReady') latest.current();
        if (name === 'getLinkInfo') notify('getLinkInfo', Object(info));
      },
    );
    return () => {
      listening.abort();
      stop();
    };
  }, [url]);
  return (
    <section className="vq-note-link" hidden={!visible}>
      <header>
        {loc.t('Note Link')}
        <button
          type="button"
          aria-label={loc.t('Close')}
          onClick={() => dispatch(hideBiDirectionalLinkPage())}
        >
          ✕
        </button>
      </header>
      <iframe ref={frame} src={url} title={loc.t('Note Link')} />
    </section>
  );
}
