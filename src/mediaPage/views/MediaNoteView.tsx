/*
 * Fixes the names, texts and overlay with which RecordingView shows a meeting or voice note.
 */
import type { MediaData, OriginalContent } from '../base/mediaRecords';
import type { MediaPageBridge } from '../bridge/MediaPageBridge';
import { BannerStatusOverlay } from '../overlays/BannerStatusOverlay';
import { RecordingView } from './RecordingView';

/**
 * These props are spread first in the view, so the fixed values after them would win over a prop
 * of the same name.
 */
export interface MediaNoteViewProps {
  wjurl?: string;
  mediaData?: MediaData;
  originalContent?: Partial<OriginalContent>;
  bridge: MediaPageBridge;
}

/** A meeting or voice note, of which the assistant makes a summary. */
export const MediaNoteView = (props: MediaNoteViewProps) => (
  <RecordingView
    {...props}
    group="meetingNote"
    Overlay={BannerStatusOverlay}
    noteName="meetingNote.aiSummary"
    transcriptName="meetingNote.transcript"
  />
);
