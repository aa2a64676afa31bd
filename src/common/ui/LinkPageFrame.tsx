import { useEffect, useEffectEvent, useRef } from 'react';
import { fromWindow, receiveMessages } from '../trust/windowMessages';

interface LinkPageFrameProps {
  /** The page that draws the graph. */
  url: string;
  title: string;
  /** The linked notes; each new record is told once. */
  graph: object;
  graphConfig: { locale?: string; darkmode?: boolean };
  client?: string;
  notify: (name: string, info: object) => unknown;
}

/** A local file has no origin that a message could be sent to. */
function originOf(url: string): string {
  const { origin } = new URL(url, document.baseURI);
  return origin === 'null' || origin.startsWith('file:') ? '*' : origin;
}

/** The host's page of two-way links in a frame, which gets its data by messages. */
export function LinkPageFrame({ url, title, graph, graphConfig, client, notify }: LinkPageFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const post = useEffectEvent((name: string, info: unknown) =>
    frame.current?.contentWindow?.postMessage({ name, info }, originOf(url)),
  );
  const load = useEffectEvent((shown: object = graph) =>
    post('loadListAndGraph', { ...shown, graphConfig, client }),
  );
  const askHost = useEffectEvent((info: unknown) => notify('getLinkInfo', Object(info)));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the framed page takes its colours as it loads
  useEffect(() => load(graph), [graph, graphConfig.darkmode]);
  useEffect(() => {
    const tell = (event: Event) => post('linkInfo', (event as CustomEvent).detail);
    window.addEventListener('showLinkInfo', tell);
    const stop = receiveMessages(
      fromWindow(() => frame.current?.contentWindow),
      ({ origin, name, info }) => {
        if (origin !== 'bidi') return;
        if (name === 'biDiReady') load();
        if (name === 'getLinkInfo') askHost(info);
      },
    );
    return () => {
      window.removeEventListener('showLinkInfo', tell);
      stop();
    };
  }, []);
  return <iframe ref={frame} src={url} title={title} />;
}
