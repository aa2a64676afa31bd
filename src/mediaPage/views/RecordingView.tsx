import { type ComponentType, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ConvertStatus, type MediaData, type OriginalContent } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import type { MediaPageBridge } from '../bridge/MediaPageBridge';
import type { OverlayProps } from '../overlays/overlayProps';
import { AudioPlayer } from '../recording/AudioPlayer';
import { writtenElement } from '../recording/leaveKeys';
import { Transcript } from '../recording/Transcript';
import { useRecording } from '../recording/useRecording';
import { translate } from '../texts/translate';
import { EditorFrame } from './EditorFrame';
import { Tabs } from './Tabs';
import { useWorkOverlay } from './useWorkOverlay';
import classes from './views.module.css';

export interface RecordingViewProps {
  wjurl?: string;
  bridge: MediaPageBridge;
  mediaData?: MediaData;
  originalContent?: Partial<OriginalContent>;
  group: 'audioNote' | 'meetingNote';
  Overlay: ComponentType<OverlayProps>;
  /** The keys of what the note and the transcript are called here. */
  noteName: string;
  transcriptName: string;
  emptyText?: string;
  onTranscript?: () => void;
}

/** The recording above, the note and the transcript below it: side by side where there is room. */
export function RecordingView(props: RecordingViewProps) {
  const { wjurl, bridge, mediaData, originalContent, group, Overlay } = props;
  const { showMedia } = useMediaState();
  const [tab, setTab] = useState<'note' | 'transcript'>('note');
  const player = useRecording();
  const overlay = useWorkOverlay(mediaData, group, bridge);
  const isCovered = overlay.status && overlay.status !== ConvertStatus.FINISHED;
  const written = useRef<HTMLElement>(undefined);
  const transcript = useRef<HTMLDivElement>(null);
  const recording = mediaData?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each recording opens at its note.
  useLayoutEffect(() => {
    written.current = undefined;
    setTab('note');
  }, [recording]);
  useLayoutEffect(() => {
    // What is away would still take the keys. In Safari a frame does until something else is in focus.
    const shown = tab === 'note' ? written.current : written.current && transcript.current;
    shown?.focus({ preventScroll: true });
  }, [tab]);
  useEffect(() => {
    // Who has written beside the transcript goes on when there is room for one of them only.
    const width = matchMedia('(min-width: 960px)');
    const showWritten = () => {
      const element = writtenElement();
      if (!element) return;
      written.current = element;
      setTab('note');
    };
    width.addEventListener('change', showWritten);
    return () => width.removeEventListener('change', showWritten);
  }, []);
  const select = (name: typeof tab) => {
    if (tab === 'note') written.current = writtenElement();
    setTab(name);
    if (name === 'transcript') props.onTranscript?.();
  };
  return (
    <div className={classes.view}>
      {showMedia && <AudioPlayer player={player} url={mediaData?.url} />}
      <Tabs
        selected={tab}
        onSelect={select}
        tabs={[
          { name: 'note', text: translate(props.noteName) },
          { name: 'transcript', text: translate(props.transcriptName) },
        ]}
      />
      <div className={classes.panes}>
        <div
          className={`${classes.note} ${tab === 'note' ? '' : classes.away} ${isCovered ? classes.covered : ''}`}
        >
          {/* The editor looks for this place when it loads, and draws its toolbar into it. */}
          <div id="top-menu-container" className={classes.toolbarPlace} />
          <EditorFrame wjurl={wjurl} bridge={bridge} />
          <Overlay key={recording} {...overlay} />
        </div>
        <div
          ref={transcript}
          tabIndex={-1}
          className={`${classes.transcript} ${tab === 'transcript' ? '' : classes.away}`}
        >
          <Transcript content={originalContent} player={player} emptyText={props.emptyText} />
        </div>
      </div>
    </div>
  );
}
