import { charsOf, findLetters, isInWord } from './findLetters';
import { type Letter, readLetters, type SpeltText, type Text, textOf } from './letters';

type Texts = Map<string, Text>;

/** What one of the two has made of the texts. */
interface Version {
  texts: Map<string, SpeltText>;
  /** Where the former letters stand now. */
  found: Map<Letter, Letter>;
  /** What was written behind a letter. */
  added: Map<Letter, Letter[]>;
  /** The letters that follow another one than before. */
  moved: Map<Letter, Letter>;
}

function versionOf(
  former: Map<string, SpeltText>,
  texts: Map<string, SpeltText>,
  isUndone: (from: string, to: string) => boolean,
): Version {
  const found = findLetters(former, texts);
  const formerOf = new Map([...found].map(([old, now]) => [now, old]));
  const [added, moved]: [Version['added'], Version['moved']] = [new Map(), new Map()];
  const goesBack = (old: Letter): boolean => {
    const [from, to] = [old.text.id, found.get(old)!.text.id];
    return from !== to && isUndone(from, to);
  };
  for (const { letters } of texts.values()) {
    let last = formerOf.get(letters[0]) ?? letters[0];
    /** The last letter from each former text. */
    const lastOf = new Map([[last.text, last]]);
    /** The last letter, if it goes back to where it was. */
    let back: Letter | undefined;
    let written: Letter[] = [];
    const addBehind = (place: Letter, letters: Letter[]) => {
      if (letters.length > 0) added.set(place, [...(added.get(place) ?? []), ...letters]);
    };
    const addWritten = (next?: Letter) => {
      if (back) {
        // What stands between two of those goes along, and the rest of a word.
        const end = [back, ...written].findIndex(letter => !isInWord(letter));
        const isBetween = next?.text === back.text || end < 0;
        addBehind(back, written.splice(0, isBetween ? written.length : Math.max(end - 1, 0)));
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
      const isBack = goesBack(old);
      addWritten(isBack ? old : undefined);
      back = isBack ? old : undefined;
      if (isBack) continue;
      const olds = old.text.letters;
      const before = lastOf.get(old.text);
      const place = before && before.at < old.at ? before : last;
      let at = old.at - 1;
      while (at >= 0 && (!found.has(olds[at]) || goesBack(olds[at]))) at--;
      // Where nothing is left before it, the place before the text goes along.
      if (olds[at] !== place) moved.set(at < 0 ? olds[0] : old, place);
      lastOf.set(old.text, old);
      last = old;
    }
    addWritten();
  }
  return { texts, found, added, moved };
}

/**
 * What both have written behind a letter. It stands once where they have mended the same word, or one has written on.
 * The rest of the letter's own word comes first.
 */
function inOne(place: Letter, first: Letter[], second: Letter[]): Letter[] {
  const [one, longer] = first.length > second.length ? [second, first] : [first, second];
  const isSame = charsOf(one).join('') === charsOf(longer.slice(0, one.length)).join('');
  const cutsWord = isInWord(one.at(-1)) && isInWord(longer[one.length]);
  if (isSame && !cutsWord) return longer;
  const endsWord = isInWord(place) && isInWord(second[0]) && !isInWord(first[0]);
  return endsWord ? [...second, ...first] : [...first, ...second];
}

/** The nodes in which the user has written, or changed anything, and those that somebody else has changed. */
export type Changes = Record<'written' | 'changed' | 'changedThere', Set<string>>;

export interface Woven {
  texts: Texts;
  /** Where the words of a text stand that has none left. */
  homes: Map<string, string>;
  /** What one has joined to another text and the other has changed: it is on its own again. */
  parted: Set<string>;
}

/**
 * The texts with what two people have written in them. Each letter stays behind the one that it followed, or that one
 * of the two has put it behind: words that are joined, split off or put elsewhere take along what the other writes there.
 */
export function weaveTexts(
  [given, own, theirs]: Texts[],
  { written, changed, changedThere }: Changes,
): Woven {
  const isSame = (id: string, texts: Texts) =>
    given.get(id)?.name === texts.get(id)?.name && given.get(id)?.html === texts.get(id)?.html;
  const ids = new Set([...given.keys(), ...own.keys(), ...theirs.keys()]);
  for (const id of ids) if (isSame(id, own) && isSame(id, theirs)) ids.delete(id);
  const former = new Map<string, SpeltText>();
  const read = (texts: Texts, spelt = new Map<string, SpeltText>()) => {
    for (const id of ids) {
      const text = texts.get(id);
      const known = isSame(id, texts) && former.get(id);
      if (text) spelt.set(id, known || readLetters(id, text));
    }
    return spelt;
  };
  read(given, former);
  const parted = new Set<string>();
  const homes = new Map<string, string>();
  /** The text is one that the other has changed, too: it takes its words back. */
  const part = (from: string, to: string) => {
    parted.add(from);
    if (!former.has(to)) homes.set(to, from);
    return true;
  };
  const mine = versionOf(
    former,
    read(own),
    (from, to) => !own.has(from) && changedThere.has(from) && part(from, to),
  );
  const other = versionOf(
    former,
    read(theirs),
    (from, to) => own.has(from) && (changed.has(from) || written.has(to)) && part(from, to),
  );
  const follows = new Map([...other.moved, ...mine.moved]);
  const behind = new Map<Letter, Letter[]>();
  for (const [letter, place] of follows) behind.set(place, [letter, ...(behind.get(place) ?? [])]);

  const deleted = new Set<Letter>();
  for (const { found, added } of [mine, other])
    for (const { id, letters } of new Set([...found.keys()].map(({ text }) => text))) {
      // A text that only lacks words may be older than the user's.
      const isOlder = found === other.found && written.has(id);
      let last = letters[0];
      for (const letter of letters)
        if (found.has(letter)) last = letter;
        else if (!isOlder || added.has(last)) deleted.add(letter);
    }
  /** As whoever has changed its formats sees it. */
  const asShown = (letter: Letter): Letter => {
    const shown = [mine, other].map(({ found }) => found.get(letter) ?? letter);
    return shown.find(({ look }) => look !== letter.look) ?? letter;
  };
  /** What is written like the letter before it still is when the other changes that one's formats. */
  const addedBehind = (place: Letter, { found, added }: Version): Letter[] => {
    const { look, formats } = asShown(place);
    return (added.get(place) ?? []).map(letter =>
      place.at > 0 && letter.look === found.get(place)?.look ? { ...letter, look, formats } : letter,
    );
  };
  const seen = new Set<Letter>();
  const write = (from: Letter, text: Letter[] = []): Letter[] => {
    for (let letter: Letter | undefined = from; letter && !seen.has(letter); ) {
      seen.add(letter);
      if (letter.at > 0 && !deleted.has(letter)) text.push(letter);
      text.push(...inOne(letter, addedBehind(letter, mine), addedBehind(letter, other)));
      for (const moved of behind.get(letter) ?? []) write(moved, text);
      const next: Letter | undefined = former.get(letter.text.id)?.letters[letter.at + 1];
      letter = next && !follows.has(next) ? next : undefined;
    }
    return text;
  };
  const woven = new Map<string, Letter[]>();
  for (const [id, text] of [...former, ...mine.texts, ...other.texts]) {
    const [start] = (former.get(id) ?? text).letters;
    if (!woven.has(id) && !follows.has(start)) woven.set(id, write(start));
  }
  // Texts that were joined to each other, each by one of the two, have no start.
  for (const [id, { letters }] of former)
    for (const letter of letters)
      if (!seen.has(letter)) {
        woven.set(id, write(letter, woven.get(id)));
        parted.add(id);
      }

  /** Words that nobody has joined stay apart. */
  const withBlanks = (letters: Letter[]) =>
    letters.flatMap((letter, i) => {
      const versions = [letter, mine.found.get(letter), other.found.get(letter)];
      const isJoined = versions.some(each => each && isInWord(each.text.letters[each.at - 1]));
      const isWithin = isInWord(letters[i - 1]) && isInWord(letter);
      const shown = asShown(letter);
      return isWithin && !isJoined ? [{ ...shown, char: ' ' }, shown] : shown;
    });
  const spellingOf = (letters: Letter[]) =>
    [...charsOf(letters), ...letters.map(({ look }) => look)].join('\0');
  const texts: Texts = new Map();
  for (const [id, written] of woven) {
    const letters = withBlanks(written);
    const spelling = spellingOf(letters);
    const isWhole = (text?: SpeltText) => text && spellingOf(text.letters.slice(1)) === spelling;
    const whole = [mine.texts, other.texts, former].map(texts => texts.get(id)).find(isWhole);
    texts.set(id, whole?.source ?? textOf(letters));
  }

  for (const id of homes.keys()) if (texts.get(id)?.name?.trim()) homes.delete(id);
  for (const [{ at, text }, place] of follows) if (at === 0) homes.set(text.id, place.text.id);
  return { texts, homes, parted };
}
