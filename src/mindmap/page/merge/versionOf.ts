import { findLetters, isInWord } from './findLetters';
import type { Letter, SpeltText } from './letters';

/** What one of the two has made of the texts. */
export interface Version {
  texts: Map<string, SpeltText>;
  /** Where the former letters stand now. */
  found: Map<Letter, Letter>;
  /** What was written behind a letter. */
  added: Map<Letter, Letter[]>;
  /** The letters that follow another one than before. */
  moved: Map<Letter, Letter>;
  /** The former letters that go back to their text from the one into which they were put. */
  back: Set<Letter>;
}

/** `isUndone`: whether what one has put from a text into another goes back. */
export function versionOf(
  former: Map<string, SpeltText>,
  texts: Map<string, SpeltText>,
  isUndone: (from: string, to: string) => boolean,
): Version {
  const found = findLetters(former, texts);
  const formerOf = new Map([...found].map(([old, now]) => [now, old]));
  const [added, moved]: [Version['added'], Version['moved']] = [new Map(), new Map()];
  const away = [...found].filter(([old, now]) => old.text.id !== now.text.id);
  // A text takes back all of its words or none: else some would stand twice.
  const undone = new Set(
    away.filter(([old, now]) => isUndone(old.text.id, now.text.id)).map(([{ text }]) => text),
  );
  const back = new Set(away.map(([old]) => old).filter(({ text }) => undone.has(text)));
  for (const { letters } of texts.values()) {
    let last = formerOf.get(letters[0]) ?? letters[0];
    /** The last letter from each former text. */
    const lastOf = new Map([[last.text, last]]);
    /** The last letter, if it goes back to where it was. */
    let lastBack: Letter | undefined;
    let written: Letter[] = [];
    const addBehind = (place: Letter, letters: Letter[]) => {
      if (letters.length > 0) added.set(place, [...(added.get(place) ?? []), ...letters]);
    };
    const addWritten = (next?: Letter) => {
      if (lastBack) {
        // What stands between two of those goes along, and the rest of a word.
        const end = [lastBack, ...written].findIndex(letter => !isInWord(letter));
        const isBetween = next?.text === lastBack.text || end < 0;
        addBehind(lastBack, written.splice(0, isBetween ? written.length : Math.max(end - 1, 0)));
      }
      addBehind(last, written);
      written = [];
    };
    for (const letter of letters.slice(1)) {
      const old = formerOf.get(letter);
      if (!old) {
        written.push(letter);
        continue;
      }
      const next = back.has(old) ? old : undefined;
      addWritten(next);
      lastBack = next;
      if (next) continue;
      const olds = old.text.letters;
      const before = lastOf.get(old.text);
      const place = before && before.at < old.at ? before : last;
      let at = old.at - 1;
      while (at >= 0 && (!found.has(olds[at]) || back.has(olds[at]))) at--;
      // Where nothing is left before it, the place before the text goes along.
      if (olds[at] !== place) moved.set(at < 0 ? olds[0] : old, place);
      lastOf.set(old.text, old);
      last = old;
    }
    addWritten();
  }
  return { texts, found, added, moved, back };
}
