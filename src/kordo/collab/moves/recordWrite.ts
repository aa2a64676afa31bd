import { type XmlElement, XmlText } from 'yjs';
import { commonEnds } from '../../base/text/commonEnds';
import { commonRun, type Shared, type Stretch } from '../../base/text/textEdits';
import {
  charactersIn,
  leastCharacters,
  type Piece,
  splitsWord,
  wordCharacter,
  wordsIn,
} from '../../base/text/words';
import {
  addedIn,
  asLetter,
  attributesOf,
  type Counts,
  deletedIn,
  type Formats,
  indexOf,
  isAlive,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  letterId,
  sharedId,
  typeIn,
} from './letters';
import type { Mover } from './Mover';
import { placeAmong } from './rehome';

/** What stood at the end of one line and stands at that of another now, as who deletes from one into the other wants it. */
export interface JoinedRest {
  from: XmlElement;
  to: XmlElement;
  size: number;
}

/** Letters in a row that a change has deleted, or added. Runs of the same `text` read the same. */
interface Run {
  letters: Letter[];
  text: string;
  line: XmlElement;
  /** It was typed or pasted over a selection. */
  isTyped?: boolean;
  /** It is all of a new line. */
  isLine?: boolean;
  /** A line that still stands began with it. */
  isStart?: boolean;
  /** Its words, or letters, once they are looked for elsewhere. */
  pieces?: Piece[];
}

/** Fewer letters than these may be the same by chance. */
const leastOverlap = 4;
const mostComparisons = 100_000;
/** So many letters against letters take some hundredths of a second. */
const mostLetters = 10_000_000;

/** Letters in capitals are still the same ones. */
const anyCase = (text: string) => {
  const lower = text.toLowerCase();
  return lower.length === text.length ? lower : text;
};

const isText = ({ letters }: Run) => !letters[0].element;

/** The lines that a transaction has changed, deleted or added. */
function touchedLines({ transaction, lines }: Mover, isChanged: Counts): Set<XmlElement> {
  const found = new Set<XmlElement>();
  for (const [type, keys] of transaction.changed) {
    if (!keys.has(null)) continue;
    const line = type._item && lines.around(type._item);
    if (line) found.add(line);
    else
      for (const item of itemsOf(type))
        if (isChanged(item)) for (const inner of lines.within(typeIn(item), isChanged)) found.add(inner);
  }
  return found;
}

function runsIn(line: XmlElement, letters: Letter[], isIn: (id: LetterId) => boolean, counts: Counts): Run[] {
  const runs: Run[] = [];
  let open: Run | undefined;
  for (const letter of letters) {
    const { element, text, id } = letter;
    if (!isIn(id)) open = undefined;
    else if (element) {
      const { blockId, ...attrs } = attributesOf(element, counts);
      const name = `\0${element.nodeName}${JSON.stringify(Object.entries(attrs).sort())}`;
      runs.push({ letters: [letter], text: name, line });
      open = undefined;
    } else if (open) {
      open.letters.push(letter);
      open.text += anyCase(text);
    } else {
      open = { letters: [letter], text: anyCase(text), line };
      runs.push(open);
    }
  }
  return runs;
}

/** Of two versions that were joined, each letter comes from one of them. Else, a few may be the same by chance. */
function commonStretch(source: Run, run: Run, isJoined: boolean): Shared | undefined {
  const [olds, nows] = [source, run].map(some => {
    some.pieces ??= isJoined ? charactersIn(some.text) : wordsIn(some.text);
    return some.pieces;
  });
  return isJoined ? commonRun(olds, nows, 1) : commonRun(olds, nows);
}

/** Where two runs read the same: one stands whole in the other, or they begin or end alike, or share a stretch. */
function overlap(
  source: Run,
  run: Run,
  isAnywhere: boolean,
  least: number,
): { from: number; to: number; length: number } {
  const [a, b] = [source.text, run.text];
  const inB = b.indexOf(a);
  if (inB >= 0) return { from: 0, to: inB, length: a.length };
  const inA = a.lastIndexOf(b);
  if (inA >= 0) return { from: inA, to: 0, length: b.length };
  // Of a note that is replaced as a whole, a line may have changed at both ends before it was joined to another.
  const common = isAnywhere ? commonStretch(source, run, least === 1) : undefined;
  if (common) return { from: common.from, to: common.newFrom, length: common.size };
  const [start, end] = commonEnds(a, b);
  if (Math.max(start, end) < least) return { from: 0, to: 0, length: 0 };
  return start >= end
    ? { from: 0, to: 0, length: start }
    : { from: a.length - end, to: b.length - end, length: end };
}

/** Who types a word over another writes all of it anew, though both may begin alike. */
function wholeWords(text: string, found: ReturnType<typeof overlap>): ReturnType<typeof overlap> {
  let [start, end] = [found.to, found.to + found.length];
  while (start < end && splitsWord(text, start)) start++;
  while (start < end && splitsWord(text, end)) end--;
  return { from: found.from + start - found.to, to: start, length: end - start };
}

function without(run: Run, start: number, length: number): Run[] {
  const { letters, text } = run;
  const part = (from: number, to?: number) => ({
    ...run,
    letters: letters.slice(from, to),
    text: text.slice(from, to),
    pieces: undefined,
    isLine: false,
    isStart: run.isStart && !from,
  });
  return [part(0, start), part(start + length)].filter(rest => rest.text);
}

/** Who drags a word within its line has it change places with what lay between, however short both are. */
function turnedOrder({ line, text }: Run, b: Run): number[] | undefined {
  if (line !== b.line || text.length !== b.text.length) return;
  const order = Array.from({ length: text.length }, (_, i) => i);
  const start = (text + text).indexOf(b.text);
  if (start >= 0) return [...order.slice(start), ...order.slice(0, start)];
  // The blank between two words stays between them.
  const second = `${text} ${text}`.indexOf(b.text);
  if (second > 0 && text[second - 1] === ' ')
    return [...order.slice(second), second - 1, ...order.slice(0, second - 1)];
}

/** Texts of the same letters have the same one: of a thousand words that were replaced, few need to be compared. */
const sumOf = ({ text }: Run): number => {
  let sum = text.length;
  for (let i = 0; i < text.length; i++) sum += text.charCodeAt(i);
  return sum;
};

/** Where each of some lines stands in a text that has nothing but these, one below the other. */
function placesOfLines({ text, isTyped }: Run, lines: readonly Run[]): Map<Run, number> | undefined {
  if (isTyped || !text.includes('\n')) return;
  const nextLine = (from: number) => {
    let at = from;
    while (text[at] === '\n') at++;
    return at;
  };
  const places = new Map<Run, number>();
  let at = nextLine(0);
  for (const line of lines) {
    const end = at + line.text.length;
    if (line.isTyped || !text.startsWith(line.text, at) || (end < text.length && text[end] !== '\n'))
      continue;
    places.set(line, at);
    at = nextLine(end);
  }
  return at === text.length ? places : undefined;
}

/** Code is made of lines, or lines of code: thousands are paired at once. Answers what is left of both. */
function matchLines(
  texts: Run[],
  lines: Run[],
  pair: (inText: Letter, inLine: Letter) => void,
): [texts: Run[], lines: Run[]] {
  let rest = lines;
  const others = texts.filter(text => {
    const places = placesOfLines(text, rest);
    if (!places) return true;
    for (const [{ letters }, at] of places)
      for (const [i, letter] of letters.entries()) pair(text.letters[at + i], letter);
    rest = rest.filter(line => !places.has(line));
    return false;
  });
  return [others, rest];
}

/** Pairs what was deleted with what was added and reads the same. */
function matchRuns(
  deleted: Run[],
  added: Run[],
  renewed: ReadonlySet<XmlElement>,
  isReplaced: boolean | 'joined',
  pair: (source: Letter, copy: Letter) => void,
): void {
  const byText = new Map<string, Run[]>();
  for (const run of [...deleted].reverse()) {
    if (!byText.get(run.text)?.push(run)) byText.set(run.text, [run]);
  }
  const bySum = new Map<number, Run[]>();
  for (const run of deleted) if (!bySum.get(sumOf(run))?.push(run)) bySum.set(sumOf(run), [run]);
  const unmatched = added.filter(run => {
    if (run.isTyped && run.text.length < leastOverlap) return false;
    const source = byText.get(run.text)?.pop();
    source?.letters.forEach((letter, i) => {
      pair(letter, run.letters[i]);
    });
    if (source || !isText(run)) return false;
    const turned = run.isTyped ? undefined : bySum.get(sumOf(run))?.find(other => turnedOrder(other, run));
    const same = turned && byText.get(turned.text);
    if (!turned || !same?.includes(turned)) return true;
    same.splice(same.indexOf(turned), 1);
    for (const [i, from] of turnedOrder(turned, run)!.entries()) pair(turned.letters[from], run.letters[i]);
    return false;
  });
  // A locked text, a formula or a picture among words parts them: what stood behind it is written anew.
  const parted = new Set(added.filter(run => !isText(run)).map(({ line }) => line));
  const unpaired = new Set([...byText.values()].flat());
  const [texts, sources] = matchLines(
    unmatched,
    deleted.filter(run => unpaired.has(run) && isText(run)),
    (copy, source) => pair(source, copy),
  );
  const [left, waiting] = matchLines(sources, texts, pair);
  waiting.sort((a, b) => a.text.length - b.text.length);
  /** Too short to be more than chance, unless what is left of a source reads just the same. */
  const passedOver = new Map<string, Run[]>();
  let [comparisons, letters] = [0, 0];
  for (let run = waiting.pop(); run && comparisons < mostComparisons; run = waiting.pop()) {
    let best = { from: 0, to: 0, length: 0, index: -1 };
    const leastInWords = isReplaced && wordCharacter.test(run.text) ? leastCharacters : leastOverlap;
    const least = isReplaced === 'joined' ? 1 : leastInWords;
    comparisons += left.length;
    for (const [index, source] of left.entries()) {
      if (isReplaced) letters += source.text.length * run.text.length;
      // Who presses Enter over a selection near the start of a line has that start written anew, above the rest.
      const isStart =
        !isReplaced && !run.isTyped && run.isLine && source.isStart && source.text.startsWith(run.text);
      const common = isStart
        ? { from: 0, to: 0, length: run.text.length }
        : overlap(source, run, !!isReplaced && letters < mostLetters, least);
      const found = run.isTyped ? wholeWords(run.text, common) : common;
      // What is typed over a selection is new, though the selection had such a letter. The rest of a line that
      // was joined to another is as short at times.
      const isShort = found.length < Math.min(least, source.text.length);
      const isElsewhere = source.line !== run.line || parted.has(run.line) || renewed.has(run.line);
      const isRest = isElsewhere && found.from + found.length === source.text.length;
      const isChance = run.isTyped ? found.length < least : isShort && !isRest && !isStart;
      if (found.length > best.length && !isChance) best = { ...found, index };
    }
    if (!best.length) {
      if (!run.isTyped && !passedOver.get(run.text)?.push(run)) passedOver.set(run.text, [run]);
      continue;
    }
    const { from, to, length, index } = best;
    const source = left[index];
    for (let i = 0; i < length; i++) pair(source.letters[from + i], run.letters[to + i]);
    const rests = without(source, from, length).filter(rest => {
      const same = passedOver.get(rest.text)?.pop();
      for (const [i, letter] of same?.letters.entries() ?? []) pair(rest.letters[i], letter);
      return !same;
    });
    left.splice(index, 1, ...rests);
    waiting.push(...without(run, to, length));
  }
}

/** Gives copies the formats of their sources that this editor doesn't show. */
function carryFormats({ transaction }: Mover, copies: Map<LetterId, Formats>): void {
  for (const [id, formats] of copies) {
    if (copies.get(id - 1) === formats) continue;
    // Copies in a row are one item, or neighbours.
    let length = 1;
    while (copies.get(id + length) === formats) length++;
    const item = itemOf(transaction.doc, id);
    if (item?.parent instanceof XmlText)
      item.parent.format(indexOf(item) + id - letterId(item.id), length, { ...formats });
  }
}

/** A write of all that was changed since the note was saved: what went from the line of a new lock is in that. */
function recordSavedLocks(mover: Mover, deleted: readonly Run[], added: readonly Run[]): void {
  for (const { line, letters } of added) {
    if (letters[0].element?.nodeName !== 'crypt') continue;
    const inside = deleted.filter(run => run.line === line && isText(run));
    for (const { id } of inside.flatMap(run => run.letters)) mover.lock(id, letters[0].id);
  }
}

/** Text went into a locked block, or what such a block held stands in its place for good. */
function recordLock(mover: Mover, deleted: readonly Run[], added: readonly Run[]): void {
  const { ledger, lines } = mover;
  const isBlock = ({ letters: [{ element }] }: Run) => lines.isLeaf(element);
  const blocks = added.filter(isBlock);
  const unlocked = deleted.find(isBlock);
  if (unlocked) {
    const letters = added.flatMap(run => run.letters);
    for (const [index, { id }] of letters.entries()) {
      const source = ledger.letterIn(unlocked.letters[0].id, index);
      if (source !== undefined) mover.copied(source, id, true);
    }
    // Another's lock on the same text, which stands beside it, stays so.
    for (const id of ledger.lockedIn(unlocked.letters[0].id))
      for (const { to } of ledger.locksOf(id)) mover.see(sharedId(to).client);
  } else if (blocks.length)
    for (const { line, letters } of deleted.filter(isText)) {
      const block = blocks.find(other => other.line === line) ?? blocks[0];
      for (const { id } of letters) mover.lock(id, block.letters[0].id);
    }
}

/** Who has cut a locked block pastes the same one: whoever locked it may take that back yet. */
export function recordPastedLocks(mover: Mover): void {
  const { transaction, lines, ledger } = mover;
  const cut = ledger.deletedBlocks();
  if (!cut.length) return;
  const isNew = addedIn(transaction);
  const textIn = (id: LetterId) => {
    const item = itemOf(transaction.doc, id);
    const element = item && typeIn(item);
    return element && attributesOf(element, () => true).ciphertext;
  };
  for (const line of touchedLines(mover, isNew))
    for (const { id, element } of lines.letters(line, isLive)) {
      if (element?.nodeName !== 'crypt' || !isNew(element._item!) || ledger.sourceOf(id)) continue;
      const at = cut.findIndex(block => textIn(block) === textIn(id));
      if (at >= 0) mover.copied(cut.splice(at, 1)[0], id, true);
    }
}

/** What the shared document alone doesn't tell of a write. */
export interface WriteDetails {
  /** What the editor doesn't show, and so couldn't write again, goes along with the text that it stood in. */
  isHidden?(element: XmlElement): boolean;
  hiddenFormats?(formats: Formats): Formats | undefined;
  /** Where the lines hold what was typed over a selection: that is new, though the selection had such letters. */
  typed?: ReadonlyMap<XmlElement, Stretch>;
  isLock?: boolean | 'perhaps';
  /** Another text has taken the note's place. If versions were joined, each letter comes from one of them. */
  isReplaced?: boolean | 'joined';
  rest?: JoinedRest;
}

/**
 * Finds what the write of the editor's document has moved, and records it. Answers the copies of the elements that the
 * editor doesn't show.
 */
export function recordWrite(
  mover: Mover,
  {
    isHidden = () => false,
    hiddenFormats = () => undefined,
    typed = new Map(),
    isLock = false,
    isReplaced = false,
    rest,
  }: WriteDetails = {},
): XmlElement[] {
  const { transaction, lines, ledger } = mover;
  const { doc } = transaction;
  if (!transaction.deleteSet.clients.size) return [];
  const [isDeleted, isNew] = [deletedIn(transaction), addedIn(transaction)];
  const wasThere: Counts = item => !isNew(item) && (isLive(item) || isDeleted(item));
  mover.counts = item => isLive(item) || isDeleted(item);
  const moved = new Set<LetterId>();
  const placed = new Set<LetterId>();
  const formatsOf = new Map<Formats, Formats | undefined>();
  const carried = new Map<LetterId, Formats>();
  const pair = ({ id, formats }: Letter, copy: Letter) => {
    mover.copied(id, copy.id);
    moved.add(id);
    placed.add(copy.id);
    if (!formatsOf.has(formats)) formatsOf.set(formats, hiddenFormats(formats));
    const hidden = formatsOf.get(formats);
    if (hidden) carried.set(copy.id, hidden);
  };
  const isShown = ({ element }: Letter) => !element || !isHidden(element);
  if (rest && isGone(rest.from)) {
    // Other lines may end alike.
    const sources = lines.letters(rest.from, wasThere).filter(isShown).slice(-rest.size);
    const copies = lines.letters(rest.to, isLive).filter(isShown).slice(-rest.size);
    if (copies.length === sources.length && copies.every(({ id }) => isNew(itemOf(doc, id)!)))
      for (const [i, source] of sources.entries()) pair(source, copies[i]);
  }
  const deleted: Run[] = [];
  const added: Run[] = [];
  const sources: Letter[][] = [];
  /** Lines of which no letter has stayed: who deletes from the start of another into one has its rest written anew. */
  const renewed = new Set<XmlElement>();
  for (const line of touchedLines(mover, item => isNew(item) || isDeleted(item))) {
    const before = lines.letters(line, wasThere);
    const now = lines.letters(line, isLive);
    const shown = before.filter(isShown);
    if (shown.length < before.length) sources.push(before);
    if (now.every(({ id }) => isNew(itemOf(doc, id)!))) renewed.add(line);
    for (const run of runsIn(line, shown, id => !isAlive(doc, id) && !moved.has(id), wasThere))
      deleted.push({ ...run, isStart: run.letters[0] === shown[0] && !isGone(line) });
    const { from, to } = typed.get(line) ?? { from: 0, to: 0 };
    for (const part of [now.slice(0, from), now.slice(from, to), now.slice(to)])
      for (const run of runsIn(line, part, id => isNew(itemOf(doc, id)!) && !placed.has(id), isLive))
        added.push({
          ...run,
          isTyped: part[0] === now[from] && to > from && isText(run),
          isLine: run.letters.length === now.length && isNew(line._item!),
        });
    // An empty line has a successor too: somebody may be writing in it.
    const empty = { letters: [asLetter(line)], text: '\0', line };
    if (!shown.length && isGone(line) && wasThere(line._item!) && lines.holdsText(line)) deleted.push(empty);
    if (!now.length && !isGone(line) && isNew(line._item!)) added.push(empty);
  }

  matchRuns(deleted, added, renewed, isReplaced, pair);
  // Who deletes one of two copies wants the other to stay.
  for (const { letters } of deleted)
    for (const { id } of letters)
      if (!moved.has(id) && ledger.whereIs(id) === undefined) ledger.markErased(id);
  if (isLock) {
    const rest = (runs: Run[], taken: Set<LetterId>) =>
      runs.flatMap(run => {
        const letters = run.letters.filter(({ id }) => !taken.has(id));
        return letters.length ? { ...run, letters } : [];
      });
    const record = isLock === 'perhaps' ? recordSavedLocks : recordLock;
    record(mover, rest(deleted, moved), rest(added, placed));
  }
  carryFormats(mover, carried);

  const copies: XmlElement[] = [];
  for (const letters of sources) {
    letters.forEach((letter, i) => {
      if (!letter.element || !isHidden(letter.element)) return;
      const neighbours = [letters[i - 1], letters[i + 1]].filter(Boolean);
      const isAlone = neighbours.length > 0 && neighbours.every(({ id }) => !isAlive(doc, id));
      if (isAlive(doc, letter.id) && !isAlone) return;
      const others = letters.filter(other => other !== letter);
      const place = placeAmong(others, i, id => ledger.whereIs(id));
      if (!place) return;
      mover.put([letter], place);
      copies.push(typeIn(itemOf(doc, ledger.whereIs(letter.id)!)!) as XmlElement);
    });
  }
  return copies;
}
