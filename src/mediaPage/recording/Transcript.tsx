/*
 * Lists the passages of a recording, marks the one being played and offers the whole text for
 * copying. `Transcript` receives each change of playback time and reduces it to a passage index,
 * which it gives to the memoized `Passages`. The list is thus spared most time updates, and each
 * `Passage` is memoized in turn. Clicks on a time go to the player, and clicks on a speaker go to
 * the host.
 */
import { memo } from 'react';
import { AIErrorCode } from '../../common/ai/AIErrorCode';
import { useIsDark } from '../base/darkTheme';
import { notifyHost } from '../base/hostChannels';
import type { DialogueEntry, OriginalContent } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import { translate } from '../texts/translate';
import { CopyButton } from './CopyButton';
import { leaveKeys } from './leaveKeys';
import classes from './recording.module.css';
import { speakerColours } from './speakerColours';
import type { Recording } from './useRecording';

/**
 * Speakers are counted from 0 but shown from 1, so speaker 0 gets the number 1. The `||` makes an
 * empty name fall back to the numbered label as well.
 */
const nameOf = ({ speaker, speakerName }: DialogueEntry) =>
  speakerName || `${translate('meetingNote.speaker')}${speaker + 1}`;

/**
 * Each passage becomes a line with name and time followed by its words, with a blank line between
 * passages.
 */
const textOf = (entries: readonly DialogueEntry[]) =>
  entries.map(entry => `${nameOf(entry)} ${entry.time}\n${entry.content}`).join('\n\n');

/** The last passage that has begun and goes on. */
export function currentPassage(entries: readonly DialogueEntry[], seconds: number): number {
  // Playback time comes in seconds, the passage limits in milliseconds.
  const time = seconds * 1000;
  let current = -1;
  entries.forEach(({ startMs, endMs }, index) => {
    // The start belongs to the passage, the end does not. Where passages overlap, the later entry
    // wins: with 0 to 5000 and 4000 to 9000, 4.5 seconds gives index 1. At 9 seconds nothing
    // matches and the result is -1, as in any gap.
    if (startMs <= time && time < endMs) current = index;
  });
  return current;
}

interface PassageProps {
  entry: DialogueEntry;
  name: string;
  isCurrent: boolean;
  isDark: boolean;
  onSeek: (time: string) => void;
}

/**
 * When the current passage changes, two passages at most need drawing again, provided that `entry`
 * and `onSeek` keep their identity. The rename message carries the name as shown, which may be the
 * numbered label.
 */
const Passage = memo(({ entry, name, isCurrent, isDark, onSeek }: PassageProps) => (
  <section className={`${classes.passage} ${isCurrent ? classes.current : ''}`}>
    <button
      type="button"
      className={classes.speaker}
      style={speakerColours(entry.speaker, isDark)}
      onMouseDown={leaveKeys}
      onClick={() => notifyHost('renameSpeaker', { speakerId: entry.speaker, speakerName: name })}
    >
      {name}
    </button>{' '}
    <button type="button" className={classes.seek} onMouseDown={leaveKeys} onClick={() => onSeek(entry.time)}>
      {entry.time}
    </button>
    <p>{entry.content}</p>
  </section>
));

interface TranscriptProps {
  content?: Partial<OriginalContent>;
  /** What is said when there is no text. */
  emptyText?: string;
}

const Passages = memo(
  ({
    content,
    emptyText = 'meetingNote.invalidDialogue',
    current,
    onSeek,
  }: TranscriptProps & { current: number; onSeek: PassageProps['onSeek'] }) => {
    const { mediaData } = useMediaState();
    const isDark = useIsDark();
    const entries = content?.dialogueData ?? [];
    const { convertCode, polishCode } = mediaData?.status ?? {};
    // Either step may report that the original is gone. This changes the wording of the empty
    // state and nothing else; text that is present is still shown.
    const isGone = [convertCode, polishCode].includes(AIErrorCode.ORIGIN_CONTENT_DROPED);
    // Plain text without dialogue entries is enough to go on: it is then shown as one paragraph
    // and copied as it is.
    if (!entries.length && !content?.content)
      return (
        <p className={classes.empty}>{translate(isGone ? 'meetingNote.originalContentDroped' : emptyText)}</p>
      );
    return (
      <>
        {!entries.length && <p className={classes.plain}>{content?.content}</p>}
        {entries.map((entry, index) => (
          <Passage
            // biome-ignore lint/suspicious/noArrayIndexKey: passages may share speaker and time.
            key={index}
            name={nameOf(entry)}
            isCurrent={index === current}
            {...{ entry, isDark, onSeek }}
          />
        ))}
        <CopyButton content={entries.length ? textOf(entries) : (content?.content ?? '')} />
      </>
    );
  },
);

/** Who said what. A passage plays from its start, a speaker can be given a name. */
export function Transcript({ player, ...shown }: TranscriptProps & { player: Recording }) {
  const { time, seekTo } = player;
  // At time 0 no passage is marked, even if the first one starts at 0, so the list looks neutral
  // before playback begins.
  const current = time ? currentPassage(shown.content?.dialogueData ?? [], time) : -1;
  return <Passages {...shown} current={current} onSeek={seekTo} />;
}
