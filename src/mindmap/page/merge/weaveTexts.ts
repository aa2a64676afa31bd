import { charsOf, isInWord } from './findLetters';
import { type Letter, type NodeText, readLetters, type SpeltText, textOf } from './letters';
import { type Version, versionOf } from './versionOf';

type Texts = Map<string, NodeText>;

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

const spellingOf = (letters: Letter[]) =>
  [...charsOf(letters), ...letters.map(({ look }) => look)].join('\0');

/** What is no longer in a text that is still there. One that only lacks words may be older than what the user wrote. */
function deletedIn({ found, added }: Version, written?: Set<string>): Letter[] {
  const texts = new Set([...found.keys()].map(({ text }) => text));
  return [...texts].flatMap(({ id, letters }) => {
    let last = letters[0];
    return letters.filter(letter => {
      if (found.has(letter)) last = letter;
      return !found.has(letter) && (!written?.has(id) || added.has(last));
    });
  });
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
  const read = (texts: Texts, known?: Map<string, SpeltText>) => {
    const spelt = new Map<string, SpeltText>();
    for (const id of ids) {
      const text = texts.get(id);
      if (text) spelt.set(id, (isSame(id, texts) && known?.get(id)) || readLetters(id, text));
    }
    return spelt;
  };
  const former = read(given);
  // What one has joined to another text goes back where somebody else has changed it meanwhile.
  const mine = versionOf(former, read(own, former), from => !own.has(from) && changedThere.has(from));
  const other = versionOf(
    former,
    read(theirs, former),
    (from, to) => own.has(from) && (changed.has(from) || written.has(to)),
  );
  const parted = new Set<string>();
  const homes = new Map<string, string>();
  for (const { back, found } of [mine, other])
    for (const letter of back) {
      const [from, to] = [letter, found.get(letter)!].map(({ text }) => text.id);
      parted.add(from);
      if (!former.has(to)) homes.set(to, from);
    }
  const follows = new Map([...other.moved, ...mine.moved]);
  const behind = new Map<Letter, Letter[]>();
  for (const [letter, place] of follows) behind.set(place, [letter, ...(behind.get(place) ?? [])]);

  const deleted = new Set([...deletedIn(mine), ...deletedIn(other, written)]);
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
  const texts: Texts = new Map();
  for (const [id, text] of woven) {
    const letters = withBlanks(text);
    const spelling = spellingOf(letters);
    const isWhole = (text?: SpeltText) => text && spellingOf(text.letters.slice(1)) === spelling;
    const whole = [mine.texts, other.texts, former].map(texts => texts.get(id)).find(isWhole);
    texts.set(id, whole?.source ?? textOf(letters));
  }

  for (const id of homes.keys()) if (texts.get(id)?.name?.trim()) homes.delete(id);
  for (const [{ at, text }, place] of follows) if (at === 0) homes.set(text.id, place.text.id);
  return { texts, homes, parted };
}
