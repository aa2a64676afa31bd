import { getLogger } from '../../../common/log/loggers';

/** A place in a recording, with what the writer noted of it. */
export interface AudioMark {
  /** In seconds. */
  time: number;
  text: string;
}

export const encodeMarks = (marks: readonly AudioMark[]): string =>
  encodeURIComponent(JSON.stringify(marks.map(({ time, text }) => ({ time, text }))));

const isMark = (value: Partial<AudioMark> | null) => typeof value?.time === 'number';

/**
 * The stored marks by time. Two that writers made at one moment become one, with both texts. What can't
 * be read counts as none.
 */
export function decodeMarks(stored: unknown): AudioMark[] {
  if (typeof stored !== 'string' || !stored) return [];
  let marks: AudioMark[];
  try {
    const list = JSON.parse(decodeURIComponent(stored));
    marks = list.filter(isMark).map(({ time, text }: AudioMark) => ({ time, text: String(text ?? '') }));
  } catch (error) {
    getLogger('audio').warn('audio marks update decode error message:', error);
    return [];
  }
  return marks
    .sort((a, b) => a.time - b.time)
    .reduce<AudioMark[]>((merged, mark) => {
      const last = merged.at(-1);
      if (last?.time === mark.time) last.text = [last.text, mark.text].filter(Boolean).join('_');
      else merged.push(mark);
      return merged;
    }, []);
}

/** The moment of a mark made at the playhead. */
export const markTime = (seconds: number): number => Math.round(seconds * 100) / 100;

const regionLength = 0.1;
/** A mark's time is rounded, and a player stops only nearly where it is sent. */
const slack = 0.01;

/** The time of the mark in whose region the playhead is. */
export const regionAt = (marks: readonly AudioMark[], playhead: number): number | null =>
  marks.filter(({ time }) => playhead >= time - slack && playhead <= time + regionLength).at(-1)?.time ??
  null;
