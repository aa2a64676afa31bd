import { isRecord } from '../../../common/data/isRecord';
import { joinChanges } from '../../../common/data/joinChanges';

function decoded(marks: unknown): unknown {
  try {
    return JSON.parse(decodeURIComponent(String(marks)));
  } catch {
    return undefined;
  }
}

/** The texts of a recording's memos, by their times. */
const textsOf = (memos: unknown): Map<unknown, string> =>
  new Map(
    (Array.isArray(memos) ? memos : []).filter(isRecord).map(({ time, text }) => [time, `${text ?? ''}`]),
  );

/** One that somebody has taken away stays where the other has written in it. */
function joinTexts(before?: string, first?: string, second?: string): string | undefined {
  if (first === undefined || second === undefined) {
    const left = first ?? second;
    return left === before ? undefined : left;
  }
  if (first === before) return second;
  if (second === before) return first;
  if (second.includes(first)) return second;
  return first.includes(second) ? first : [first, second].sort().join('_');
}

/**
 * What two have made of a resource's marks without knowing of each other: the memos on a recording, or how a picture
 * stands and where it leads. Of anything else, such as a mind map, the second counts.
 */
export function joinMarks(before: unknown, first: unknown, second: unknown): unknown {
  const [old, one, other] = [before, first, second].map(decoded);
  const encode = (marks: unknown) => encodeURIComponent(JSON.stringify(marks));
  if (isRecord(one) && isRecord(other)) return encode(joinChanges(isRecord(old) ? old : {}, one, other));
  // One that has none yet may get some from both.
  if (!Array.isArray(one ?? other) || !Array.isArray(other ?? one)) return second;
  const [start, ...texts] = [old, one, other].map(textsOf);
  const times = [...new Set(texts.flatMap(known => [...known.keys()]))].sort((a, b) => Number(a) - Number(b));
  const memos = times.map(time => ({
    time,
    text: joinTexts(start.get(time), texts[0].get(time), texts[1].get(time)),
  }));
  return encode(memos.filter(({ text }) => text !== undefined));
}
