/*
 * Shows the editor in a frame and hands that frame to the bridge once it has loaded.
 */
import { useRef } from 'react';
import { addressRuns } from '../../common/trust/addresses';
import type { MediaPageBridge } from '../bridge/MediaPageBridge';
import { translate } from '../texts/translate';
import classes from './views.module.css';

/** The editor page with the note itself. */
export function EditorFrame({ wjurl, bridge }: { wjurl?: string; bridge: MediaPageBridge }) {
  const frame = useRef<HTMLIFrameElement>(null);
  // Without an address, or when addressRuns objects to it, no frame is made and the bridge gets
  // none.
  if (!wjurl || addressRuns(wjurl)) return null;
  return (
    <iframe
      ref={frame}
      title="content"
      className={classes.frame}
      src={wjurl}
      aria-label={translate('meetingNote.aiSummary')}
      onLoad={() => {
        if (!frame.current) return;
        // The bridge must know the frame before it initializes it. Both calls come again after
        // each load.
        bridge.setIframe(frame.current);
        bridge.initializeIframe();
      }}
    />
  );
}
