import { type ContentFormat, XmlElement, XmlText } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import {
  commentIdsIn,
  commentsAttribute,
  formatsAttribute,
  formatsWithThreads,
  sharedComments,
} from '../../binding/sharedMarks';
import { endFormats } from '../endFormats';
import { changeFormats, type FormatChanges } from '../formatChanges';
import {
  changedNames,
  type Formatting,
  formatsNamed,
  formatsUndone,
  isFormat,
  isReplaced,
} from '../formatting';
import {
  type Counts,
  type Formats,
  formatsBehind,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  letterId,
  lettersOfText,
  sharedId,
  stoodBefore,
  typeIn,
  writtenIn,
} from '../letters';
import type { Mover } from '../Mover';
import { covers, type Knowledge, type Step } from './Step';

/** What letters are formatted like once a step is undone: those that come back, go back, or stay. */
export class ReturnedFormats {
  private readonly doc;
  /** What this page had of everybody's changes when the step was made. */
  private readonly known: ReadonlyMap<number, number>;
  /** What the library has restored already, formats too, wasn't there until now. */
  private stood: Counts;
  private readonly formatting: Formatting;
  /** A thread that isn't named stays as it is. */
  private readonly reformatted: FormatChanges = new Map();
  private readonly foundByText = new Map<XmlText, FormatChanges>();
  private readonly othersByText = new Map<XmlText, FormatChanges>();
  /** Letters in a row share their formats: of these, what others have left. */
  private readonly lastingOf = new Map<Formats, Formats>();

  constructor(
    private readonly mover: Mover,
    private readonly step: Step,
  ) {
    this.doc = mover.transaction.doc;
    this.stood = stoodBefore(mover.transaction);
    this.known = step.meta.get('known');
    this.formatting = step.meta.get('formatting');
  }

  set(id: LetterId, formats: Formats): void {
    this.reformatted.set(id, formats);
  }

  /** What this user has done since the step is undone by now. */
  private readonly isOthersNews: Counts = ({ id: { client, clock } }) =>
    client !== this.doc.clientID && clock >= (this.known.get(client) ?? 0);

  /** What a letter was formatted like when the undo began. */
  private found(id: LetterId): Formats | undefined {
    const { parent } = itemOf(this.doc, id)!;
    return parent instanceof XmlText ? this.foundIn(parent).get(id) : undefined;
  }

  private foundIn(text: XmlText): FormatChanges {
    let found = this.foundByText.get(text);
    if (!found) {
      found = new Map(lettersOfText(text, this.stood).map(({ id, formats }) => [id, formats]));
      this.foundByText.set(text, found);
    }
    return found;
  }

  /** What a letter was formatted like before the step moved it, with what has been made of it since. */
  ofMoved(id: LetterId, now: LetterId): Formats {
    const { before, after } = this.formatting;
    const found = this.found(now) ?? {};
    const copy = this.mover.ledger.lineageOf(now).find(member => covers(this.step.insertions, member));
    const formats = copy === undefined ? found : formatsUndone(found, before.get(id), after.get(copy));
    return { [commentsAttribute]: null, ...formats };
  }

  /**
   * What a letter that comes back is formatted like: as it was when the step deleted it, with what somebody who didn't
   * know that it was gone has made of it since. The library has tidied that away, as it stood on no text.
   */
  ofReturned(id: LetterId): Formats | undefined {
    const text = itemOf(this.doc, id)!.parent;
    if (!(text instanceof XmlText)) return;
    let others = this.othersByText.get(text);
    if (!others) {
      others = new Map();
      this.othersByText.set(text, others);
      const isNews: Counts = item => isFormat(item) && this.isOthersNews(item) && !isReplaced(item);
      let [lasting, all]: Formats[] = [{}, {}];
      for (const item of [...itemsOf(text)].some(isNews) ? itemsOf(text) : []) {
        const [isThere, isMade] = [this.stood(item), isNews(item)];
        if (!isFormat(item)) {
          // The library tidies away what stands on no text. Other formats that are gone were taken back.
          if (isThere) all = lasting;
          for (let i = 0; i < item.length; i++) others.set(letterId(item.id) + i, all);
        } else if (isThere || isMade) {
          const { key, value } = item.content as ContentFormat;
          // What others have made may end with a format of this user, or an older one.
          const made = { key, value: isMade ? value : null };
          all = formatsBehind(all, made);
          if (isThere) lasting = formatsBehind(lasting, made);
        }
      }
    }
    const own = this.formatting.before.get(id);
    if (!own && !others.size) return;
    const { [commentsAttribute]: _, ...formats } = {
      ...(own && this.withoutLost(text, own)),
      ...others.get(id),
    };
    return formats;
  }

  /** A format that others have taken from all that had it beside the deleted letters is gone from those, too. */
  private withoutLost(text: XmlText, own: Formats): Formats {
    let lasting = this.lastingOf.get(own);
    if (lasting) return lasting;
    const beside = this.formatting.beside.get(text)?.filter(({ id }) => this.found(id));
    const isKept = ([name, value]: [string, unknown]) => {
      const same = beside?.filter(({ formats }) => deepEqual(formats[name], value));
      return !same?.length || same.some(({ id }) => name in this.found(id)!);
    };
    lasting = Object.fromEntries(Object.entries(own).filter(isKept));
    this.lastingOf.set(own, lasting);
    return lasting;
  }

  /**
   * What comes back has the threads that it had, and those of both its neighbours. Where others end that were made
   * meanwhile is chance.
   */
  comment(
    returned: ReadonlySet<LetterId>,
    movedBack: ReadonlySet<LetterId>,
    lines: Iterable<XmlElement>,
    { threadsOf }: Knowledge,
  ): void {
    const { reformatted, mover } = this;
    const shownOn = ({ id, formats }: Letter) => commentIdsIn({ ...formats, ...reformatted.get(id) });
    for (const id of [...returned, ...movedBack]) {
      const element = typeIn(itemOf(this.doc, id)!);
      if (!(element instanceof XmlElement)) continue;
      const formats = formatsWithThreads(element, threadsOf(id));
      if (formats) element.setAttribute(formatsAttribute, formats);
    }
    for (const line of lines) {
      const letters = mover.lines.letters(line, isLive).filter(({ element }) => !element);
      const stays = letters.map(({ id }) => !returned.has(id));
      let before: readonly string[] = [];
      let behind = -1;
      for (const [i, letter] of letters.entries()) {
        if (stays[i]) {
          before = shownOn(letter);
          continue;
        }
        if (before.length && behind < i) {
          behind = stays.indexOf(true, i);
          if (behind < 0) behind = letters.length;
        }
        const after = before.length && letters[behind] ? shownOn(letters[behind]) : [];
        const around = after.filter(thread => before.includes(thread));
        const threads = [...new Set([...threadsOf(letter.id), ...around])];
        const now = shownOn(letter);
        if (threads.length === now.length && threads.every(thread => now.includes(thread))) continue;
        const comments = threads.length ? sharedComments(threads) : { [commentsAttribute]: null };
        reformatted.set(letter.id, { ...reformatted.get(letter.id), ...comments });
      }
    }
  }

  /** Letters that the step has formatted, and left where they were: others may have moved them since. */
  private addChanged(): void {
    const { mover, step, reformatted, formatting } = this;
    const { ledger } = mover;
    for (const [id, before] of formatting.before) {
      const now = covers(step.deletions, id) ? undefined : ledger.whereIs(id);
      if (now === undefined || reformatted.has(now)) continue;
      const stood = ledger.lineageOf(now).find(member => this.found(member));
      if (stood === undefined) continue;
      const formats = formatsUndone(this.found(stood)!, before, formatting.after.get(id));
      reformatted.set(now, { [commentsAttribute]: null, ...formats });
    }
  }

  /**
   * What others have typed between two letters is formatted along with them. At the edge of such letters it loses what
   * they lose, and takes on nothing.
   */
  private between(sides: readonly (LetterId | undefined)[], typed: Formats = {}): Formats | undefined {
    const [one, other] = sides.map(id => {
      const had: Formats | undefined = id === undefined ? {} : this.found(id);
      const wanted = id === undefined ? had : (this.reformatted.get(id) ?? had);
      const names = had && wanted && changedNames(had, wanted).filter(name => name !== commentsAttribute);
      return names && [formatsNamed(names, wanted), formatsNamed(names, had)];
    });
    if (!one || !other) return;
    const isWithin = deepEqual(one, other);
    const undone = [one, other].reduce(
      (formats: Formats, [before, after]) => formatsUndone(formats, before, after),
      typed,
    );
    const kept = Object.entries(undone).filter(([name]) => isWithin || name in typed);
    return { [commentsAttribute]: null, ...Object.fromEntries(kept) };
  }

  /**
   * What the library has restored of a format may run on over letters that have nothing to do with the step. What others
   * have typed beside them since is formatted along with that.
   */
  write(): void {
    const { mover, doc, known, reformatted } = this;
    const { ledger, transaction } = mover;
    this.stood = stoodBefore(transaction);
    this.addChanged();
    const isKnown = (id: LetterId) => {
      const { client, clock } = sharedId(ledger.originalOf(id));
      return clock < (known.get(client) ?? 0);
    };
    const texts = new Set<unknown>(transaction.changed.keys());
    for (const id of reformatted.keys()) texts.add(itemOf(doc, id)?.parent);
    const changes: FormatChanges = new Map();
    for (const text of texts) {
      if (!(text instanceof XmlText) || isGone(text)) continue;
      const found = this.foundIn(text);
      const letters = lettersOfText(text, isLive);
      const isTyped = letters.map(({ id }) => found.has(id) && !reformatted.has(id) && !isKnown(id));
      let sides: number[] = [];
      for (const [i, { id, formats }] of letters.entries()) {
        if (!isTyped[i]) sides = [];
        else if (!isTyped[i - 1]) sides = [i - 1, isTyped.indexOf(false, i)];
        const meant =
          reformatted.get(id) ??
          this.between(
            sides.map(side => letters[side]?.id),
            found.get(id),
          );
        const wanted = meant ?? found.get(id);
        const names = (wanted ? changedNames(wanted, formats) : []).filter(name =>
          name === commentsAttribute ? !meant || name in meant : meant || isKnown(id),
        );
        if (names.length) changes.set(id, formatsNamed(names, wanted!));
      }
    }
    changeFormats(doc, changes);
    endFormats(transaction);
    const formatted = writtenIn(transaction).flatMap(item =>
      isFormat(item) ? (item.parent as XmlText) : [],
    );
    mover.formatted.push(...new Set(formatted));
  }
}
