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

const nameOf = ({ speaker, speakerName }: DialogueEntry) =>
  speakerName || `${translate('meetingNote.speaker')}${speaker + 1}`;

const textOf = (entries: readonly DialogueEntry[]) =>
  entries.map(entry => `${nameOf(entry)} ${entry.time}\n${entry.content}`).join('\n\n');

/** The last passage that has begun and goes on. */
export function currentPassage(entries: readonly DialogueEntry[], seconds: number): number {
  const time = seconds * 1000;
  let current = -1;
  entries.forEach(({ startMs, endMs }, index) => {
    if (startMs <= time && time < endMs) current = index;
  });
  return current;
}

interface TranscriptProps {
  content?: Partial<OriginalContent>;
  player: Recording;
  /** What is said when there is no text. */
  emptyText?: string;
}

/** Who said what. A passage plays from its start, a speaker can be given a name. */
export function Transcript({ content, player, emptyText = 'meetingNote.invalidDialogue' }: TranscriptProps) {
  const { mediaData } = useMediaState();
  const isDark = useIsDark();
  const entries = content?.dialogueData ?? [];
  const { convertCode, polishCode } = mediaData?.status ?? {};
  const isGone = [convertCode, polishCode].includes(AIErrorCode.ORIGIN_CONTENT_DROPED);
  if (!entries.length && !content?.content)
    return (
      <p className={classes.empty}>{translate(isGone ? 'meetingNote.originalContentDroped' : emptyText)}</p>
    );
  const current = player.time ? currentPassage(entries, player.time) : -1;
  return (
    <>
      {!entries.length && <p className={classes.plain}>{content?.content}</p>}
      {entries.map((entry, index) => (
        <section
          // biome-ignore lint/suspicious/noArrayIndexKey: passages may share speaker and time.
          key={index}
          className={`${classes.passage} ${index === current ? classes.current : ''}`}
        >
          <button
            type="button"
            className={classes.speaker}
            style={speakerColours(entry.speaker, isDark)}
            onMouseDown={leaveKeys}
            onClick={() =>
              notifyHost('renameSpeaker', { speakerId: entry.speaker, speakerName: nameOf(entry) })
            }
          >
            {nameOf(entry)}
          </button>{' '}
          <button
            type="button"
            className={classes.seek}
            onMouseDown={leaveKeys}
            onClick={() => player.seekTo(entry.time)}
          >
            {entry.time}
          </button>
          <p>{entry.content}</p>
        </section>
      ))}
      <CopyButton content={entries.length ? textOf(entries) : (content?.content ?? '')} />
    </>
  );
}
