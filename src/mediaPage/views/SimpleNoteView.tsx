/*
 * Sets RecordingView up for an audio note, with its own names, overlay and text for an empty
 * transcript.
 */
import { useMediaState } from '../base/mediaStore';
import type { MediaPageBridge } from '../bridge/MediaPageBridge';
import { StatusOverlay } from '../overlays/StatusOverlay';
import { mediaAnalytics } from '../texts/mediaAnalytics';
import { RecordingView } from './RecordingView';

/** An audio note, whose text the assistant polishes. */
export function SimpleNoteView({ wjurl, bridge }: { wjurl?: string; bridge: MediaPageBridge }) {
  // Read from the store here, while MediaNoteView gets the same two as props.
  const { mediaData, originalContent } = useMediaState();
  // The click on the transcript is reported on each press of its tab, even when it is already
  // selected.
  return (
    <RecordingView
      wjurl={wjurl}
      bridge={bridge}
      mediaData={mediaData}
      originalContent={originalContent}
      group="audioNote"
      Overlay={StatusOverlay}
      noteName="common.note"
      transcriptName="common.original"
      emptyText="audioNote.noContent"
      onTranscript={() => mediaAnalytics.audioNote.clickOriginal()}
    />
  );
}
