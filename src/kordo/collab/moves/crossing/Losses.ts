import {
  ContentFormat,
  createID,
  decodeUpdate,
  Item,
  isDeleted,
  iterateDeletedStructs,
  mergeDeleteSets,
  type Transaction,
  type XmlElement,
  XmlText,
} from 'yjs';
import { commentsAttribute } from '../../binding/sharedMarks';
import { incoming } from '../incoming';
import {
  addedIn,
  asLetter,
  type Counts,
  isGone,
  itemOf,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  sharedId,
  typeIn,
} from '../letters';
import type { MoveLedger } from '../MoveLedger';
import type { Move, Span } from '../spans';

/** What one change from elsewhere has taken out of the note. */
interface Loss {
  deleted: Transaction['deleteSet'];
  /** The formats that the library took away since, as they stood on nothing any more. */
  tidied: Transaction['deleteSet'][];
  /** Its writer had it in the note until then. */
  isCutOff: Counts;
  lines: Set<XmlElement>;
  /** Lines that this user moved or deleted, not knowing what others had written in them, who have left since. */
  buried: Set<XmlElement>;
}

/** After a gap in the traffic deletions take effect at once, while their records wait for what is missing. */
const lossesKept = 200;

/** Whoever is there hears of a change sooner. */
const answersWithin = 10_000;

/** Knows what changes from elsewhere have taken out of the note, and what others left in lines that had gone here. */
export class Losses {
  private readonly losses: Loss[] = [];

  /**
   * What others who are still there have written in lines that this user had moved or deleted, and when it came: they
   * bring it along once they hear of that, unless they leave first.
   */
  private readonly entrusted = new Map<LetterId, number>();

  constructor(
    private readonly ledger: MoveLedger,
    private readonly lines: Lines,
    private readonly isOwn: (id: LetterId) => boolean,
  ) {}

  noteTidied(deleteSet: Transaction['deleteSet']): void {
    if (deleteSet.clients.size) this.losses.at(-1)?.tidied.push(mergeDeleteSets([deleteSet]));
  }

  /** The loss by this change, and earlier ones of which its records tell. */
  learnFrom(
    merge: Transaction,
    orphans: readonly Item[],
    spans: readonly Span[],
    gone: readonly LetterId[],
  ): Loss[] {
    const loss = this.lossOf(merge, orphans);
    const losses = [loss, ...this.lossesExplainedBy(merge, spans, gone)];
    if (loss.lines.size && this.losses.push(loss) > lossesKept) this.losses.shift();
    return losses;
  }

  private lossOf(merge: Transaction, orphans: readonly Item[]): Loss {
    const { lines } = this;
    const { update, kept } = incoming.get(merge.doc) ?? {};
    const deleted = mergeDeleteSets([merge.deleteSet]);
    const isNew = addedIn(merge);
    const tidied: Loss['tidied'] = [];
    const buried = this.buriedAmong(orphans);
    const meant = update && buried.size ? decodeUpdate(update).ds : kept?.deletions;
    const isBuried: Counts = item => !!kept || buried.has(lines.around(item)!);
    // It stood here when this device closed the note. Whoever reshaped its line since may have left, too.
    const wasKept: Counts = ({ id, deleted }) => !!kept && deleted && kept.stood(letterId(id));
    const isCutOff: Counts = item =>
      wasKept(item) ||
      (isDeleted(deleted, item.id) &&
        (!isNew(item) || (!!meant && !isDeleted(meant, item.id) && isBuried(item)))) ||
      tidied.some(later => isDeleted(later, item.id));
    const touched = new Set<XmlElement>();
    // This user may have just begun a line.
    const isOwnLine = (item: Item) =>
      lines.holdsText(typeIn(item)) &&
      this.isOwn(letterId(item.id)) &&
      lines.nodeTypeOf(item.parent as SharedType)?.spec.tableRole !== 'cell';
    iterateDeletedStructs(merge, deleted, struct => {
      const line =
        struct instanceof Item &&
        (lines.isLetter(struct) || isOwnLine(struct)) &&
        isCutOff(struct) &&
        lines.around(struct);
      if (line) touched.add(line);
    });
    for (const client of kept?.ends.keys() ?? [])
      for (const struct of merge.doc.store.clients.get(client) ?? []) {
        const line =
          struct instanceof Item && wasKept(struct) && lines.isLetter(struct) && lines.around(struct);
        if (line && isGone(line)) touched.add(line);
      }
    return { deleted, tidied, isCutOff, lines: touched, buried };
  }

  /** What others had written until they left the note, of what a change has brought into deleted blocks, or deleted. */
  orphansIn(merge: Transaction): Item[] {
    const source = incoming.get(merge.doc);
    const orphans: Item[] = [];
    if (!source) return orphans;
    const isNew = addedIn(merge);
    iterateDeletedStructs(merge, merge.deleteSet, struct => {
      // It comes to the deletion, or what was kept brings the deletion to it.
      if (struct instanceof Item && isNew(struct) === !source.kept) orphans.push(struct);
    });
    const isPresent = ({ id }: Item) => source.isPresent(id.client);
    this.entrust(orphans.filter(isPresent), source.update);
    return orphans.filter(item => !isPresent(item));
  }

  private entrust(items: readonly Item[], update: Uint8Array): void {
    const { entrusted, lines } = this;
    const buried = this.buriedAmong(items);
    if (!buried.size && !entrusted.size) return;
    const { ds } = decodeUpdate(update);
    const isMeant = (id: LetterId) => isDeleted(ds, sharedId(id));
    const now = performance.now();
    // Their writers have heard by now, or have deleted it themselves.
    for (const [id, time] of entrusted) if (now - time > answersWithin || isMeant(id)) entrusted.delete(id);
    const letters = items
      .filter(
        item => lines.isLetter(item) && buried.has(lines.around(item)!) && !this.isOwn(letterId(item.id)),
      )
      .flatMap(({ id, length }) => Array.from({ length }, (_, i) => letterId(id) + i));
    // A service that had heard of the move says of all that came to it since that it is deleted.
    const isAll = letters.every(isMeant);
    for (const id of letters) if (isAll || !isMeant(id)) entrusted.set(id, now);
  }

  /** What these writers, who have just left, have written in lines that this user had moved or deleted. */
  takeEntrusted(writers: readonly number[]): LetterId[] {
    const { entrusted } = this;
    const since = performance.now() - answersWithin;
    const letters = [...entrusted].flatMap(([id, time]) =>
      writers.includes(sharedId(id).client) && time >= since ? id : [],
    );
    for (const id of letters) entrusted.delete(id);
    return letters;
  }

  private readonly isByUser = ({ client, start }: Move): boolean =>
    this.isOwn(letterId(createID(client, start)));

  private buriedAmong(orphans: readonly Item[]): Set<XmlElement> {
    const { ledger, lines, isByUser } = this;
    const letters = orphans.filter(item => lines.isLetter(item));
    const around = new Set(letters.flatMap(item => lines.around(item) ?? []));
    return new Set([...around].filter(line => ledger.deletersAround(line).some(isByUser)));
  }

  /** The attributes and formats that others gave to blocks which this user had moved; along with those moves. */
  settingsAmong(orphans: readonly Item[]): { isSetting: Counts; texts: Set<XmlText>; spans: Span[] } {
    const { ledger, lines, isByUser } = this;
    const settings = new Set<LetterId>();
    const texts = new Set<XmlText>();
    const blocks = new Set<SharedType>();
    for (const { parentSub, content, parent, lastId } of orphans) {
      const type = parent as SharedType;
      const isFormat = content instanceof ContentFormat && content.key !== commentsAttribute;
      const isUnseen = (move: Move) => isByUser(move) && !move.hasSeen(letterId(lastId));
      if (!(isFormat || parentSub !== null) || !ledger.deletersAround(type).some(isUnseen)) continue;
      settings.add(letterId(lastId));
      if (type instanceof XmlText) texts.add(type);
      blocks.add(type instanceof XmlText ? parentOf(type)! : type);
    }
    const spans = new Set<Span>();
    for (const line of [...blocks].flatMap(block => lines.within(block, () => true)))
      for (const { id } of [asLetter(line), ...lines.letters(line, () => true)])
        for (const copy of ledger.descendantsOf(id)) {
          const span = ledger.sourceOf(copy)?.span;
          if (span && isByUser(span.move)) spans.add(span);
        }
    return {
      isSetting: item => settings.has(letterId(item.lastId)),
      texts,
      spans: [...spans].sort((a, b) => a.move.start - b.move.start),
    };
  }

  /** Earlier losses that these records speak of. What was moved back since, and again, is another's. */
  private lossesExplainedBy(merge: Transaction, spans: readonly Span[], gone: readonly LetterId[]): Loss[] {
    const { lines } = this;
    if (!this.losses.length) return [];
    const named = [...spans, ...gone.map(from => ({ from, length: 1 }))].map(({ from, length }) => {
      const item = itemOf(merge.doc, from);
      const around = item ? (lines.around(item) ?? lines.within(typeIn(item), () => true)) : [];
      return { ...sharedId(from), length, lines: [around].flat() };
    });
    return this.losses.flatMap(loss => {
      const deletes = ({ client, clock, length }: (typeof named)[number]) =>
        loss.deleted.clients
          .get(client)
          ?.some(gap => gap.clock < clock + length && clock < gap.clock + gap.len);
      const found = new Set(named.filter(deletes).flatMap(({ lines }) => lines));
      const explained = [...loss.lines].filter(line => found.has(line));
      if (!explained.length) return [];
      // Its items have been joined with their deleted neighbours since: this parts them again.
      iterateDeletedStructs(merge, loss.deleted, () => {});
      return { ...loss, lines: new Set(explained) };
    });
  }
}
