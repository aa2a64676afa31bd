/*
 * Makes or takes over the bridge, tells the host that the page is ready, and then draws the view
 * that suits the recording in the store. The bridge lives in state, so the views appear only after
 * it is set and the store holds a content class.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import { getLogger } from '../../common/log/loggers';
import { notifyHost } from '../base/hostChannels';
import { MediaContentClass } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import { MediaPageBridge, selectedContent } from '../bridge/MediaPageBridge';
import { MediaNoteView } from './MediaNoteView';
import { SimpleNoteView } from './SimpleNoteView';

/** The page: nothing until the host has handed a recording over. */
export function MediaPageApp({ onReady }: { onReady?: (bridge: MediaPageBridge) => void }) {
  const [bridge, setBridge] = useState<MediaPageBridge>();
  const { mediaData, originalContent, wjurl, margin, client } = useMediaState();

  // biome-ignore lint/correctness/useExhaustiveDependencies: once in the page's life.
  useLayoutEffect(() => {
    getLogger('media').debug('The bridge is made: this happens once per page.');
    // A second mount takes the existing instance instead of making another bridge.
    const made = MediaPageBridge.instance ?? new MediaPageBridge();
    setBridge(made);
    notifyHost('mediaPageReady');
    onReady?.(made);
  }, []);

  useEffect(() => {
    const copy = () => {
      const content = selectedContent();
      // An empty selection is not forwarded, nor is a copy made before the bridge is there.
      if (content.plain) bridge?.forwardToClient({ name: 'copyToClipboard', info: content });
    };
    window.addEventListener('copy', copy);
    return () => window.removeEventListener('copy', copy);
  }, [bridge]);

  // Sides that are left out count as 0: a margin with only top 10 becomes 10px 0px 0px 0px.
  const { top = 0, right = 0, bottom = 0, left = 0 } = margin ?? {};
  const space = margin ? [top, right, bottom, left].map(length => `${length}px`).join(' ') : '0px';
  const isSimple = mediaData?.contentClass === MediaContentClass.SIMPLE_NOTE;
  // Android gets the space as padding, other clients as margin. Every content class but
  // SIMPLE_NOTE goes to MediaNoteView.
  return (
    <div style={client === 'android' ? { padding: space } : { margin: space }}>
      {bridge && mediaData?.contentClass && isSimple && <SimpleNoteView wjurl={wjurl} bridge={bridge} />}
      {bridge && mediaData?.contentClass && !isSimple && (
        <MediaNoteView
          wjurl={wjurl}
          mediaData={mediaData}
          originalContent={originalContent}
          bridge={bridge}
        />
      )}
    </div>
  );
}
