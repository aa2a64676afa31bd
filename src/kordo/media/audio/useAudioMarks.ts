import { useMemo, useRef, useState } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { blockAt, setBlockAttrs } from '../../base/views/blockActions';
import { changeMovedResource } from '../resources/resourcesPlugin';
import { type AudioMark, decodeMarks, encodeMarks, markTime, regionAt } from './audioMarks';
import { reportAudio } from './reportAudio';
import type { Recording } from './useRecording';

/** A second press of the mark button within this time would take the mark away again. */
const pressPause = 1000;

/** A memo with this writer's part of it as it is now, beside what a peer has written there meanwhile. */
const replaceOwn = (memo: string, known: string, text: string) =>
  known && memo.includes(known) ? memo.replace(known, () => text) : [memo, text].filter(Boolean).join('_');

export type AudioMarks = ReturnType<typeof useAudioMarks>;

/** The marks of a recording. Each is known by its time; the node's attribute is all that is kept of them. */
export function useAudioMarks(block: NodeViewProps, recording: Recording) {
  const stored = block.node.attrs.marks;
  const list = useMemo(() => decodeMarks(stored), [stored]);
  /** As it was when its field opened. It keeps its row, whatever a peer or the host does to it meanwhile. */
  const [editing, setEditing] = useState<AudioMark | null>(null);
  const ended = useRef<AudioMark>(null);
  const [hoverRegionTime, setHoverRegionTime] = useState<number | null>(null);
  const lastPress = useRef(Number.NEGATIVE_INFINITY);

  // A mark is current while the playhead is in its region, unless the user has let go of it there.
  const [released, release] = useState<number | null>(null);
  const underPlayhead = regionAt(list, recording.time);
  if (released !== null && released !== underPlayhead) release(null);
  const currentRegion = underPlayhead === released ? null : underPlayhead;
  const clearRegionActive = () => release(underPlayhead);

  const inNote = () => decodeMarks((blockAt(block)?.node ?? block.node).attrs.marks);
  const updateEditorMarks = (time: number, mark?: AudioMark) => {
    const others = inNote().filter(other => other.time !== time);
    const marks = [...others, ...(mark ? [mark] : [])].sort((a, b) => a.time - b.time);
    if (blockAt(block)) setBlockAttrs(block, { marks: encodeMarks(marks) });
    else changeMovedResource(block, block.node, { mark: marks });
  };

  /** What a field has put into the note since it opened. It may tell of its end when the next one is open. */
  const written = useRef<{ mark: AudioMark; text: string }>(undefined);
  const write = (mark: AudioMark, text: string) => {
    const { time, text: before } = mark;
    const own = written.current?.mark === mark ? written.current.text : undefined;
    if (text === before && own === undefined) return;
    const known = own ?? before;
    const stored = inNote().find(other => other.time === time);
    written.current = { mark, text };
    // A peer may have taken the mark away meanwhile, or written into it what is to stay.
    if (!stored) updateEditorMarks(time, { time, text });
    else if (text !== stored.text && text !== known)
      updateEditorMarks(time, { time, text: replaceOwn(stored.text, known, text) });
  };

  return {
    block,
    list,
    /** The one that is being written stands on top. */
    rows: editing ? [editing, ...list.filter(({ time }) => time !== editing.time)] : list,
    editing,
    currentRegion,
    hoverRegionTime,
    setHoverRegionTime,
    edit: (mark: AudioMark) => setEditing({ ...(inNote().find(({ time }) => time === mark.time) ?? mark) }),
    remove: (time: number) => updateEditorMarks(time),
    jumpTo(time: number) {
      if (!recording.ready) return;
      if (time === currentRegion) clearRegionActive();
      else {
        release(null);
        recording.moveTo(time);
      }
    },
    /** The mark button: makes a mark at the playhead, or takes away the one that is there. */
    toggle({ timeStamp }: { timeStamp: number }) {
      if (timeStamp - lastPress.current < pressPause) return;
      lastPress.current = timeStamp;
      reportAudio('audio_playing_click_tagbutton', 'tag_playing_audio_audio');
      if (!recording.ready) return;
      // The memo that is being written counts first.
      if (editing) (document.activeElement as HTMLElement).blur();
      const mark = { time: markTime(recording.now()), text: '' };
      // While it plays, the playhead may have left the region since it was last drawn.
      if (currentRegion !== null && currentRegion === regionAt(list, recording.now()))
        updateEditorMarks(currentRegion);
      else if (!list.some(({ time }) => time === mark.time)) {
        updateEditorMarks(mark.time, mark);
        setEditing(mark);
      }
    },
    write,
    finish(mark: AudioMark, text: string) {
      // The field tells of its end more than once.
      if (ended.current === mark) return;
      ended.current = mark;
      setEditing(current => (current === mark ? null : current));
      clearRegionActive();
      write(mark, text);
      reportAudio('audio_playing_click_entertext', 'save_audio_annotation_audio');
    },
  };
}
