import type { Doc, Array as SharedArray, Map as SharedMap } from 'yjs';
import type { LetterId } from '../../../common/collab/letterIds';
import { guid } from '../../base/text/guid';
import { type Formats, pack, plain, type Texts, unpack } from '../units';
import { idsIn, stretchesOf } from './stretches';

/** The empty text takes a format away. */
type Change = string;

export function changeBetween(before: Formats, after: Formats): Change {
  const [was, is] = [unpack(before), unpack(after)];
  const names = Object.keys({ ...was, ...is }).filter(name => was[name] !== is[name]);
  return pack(Object.fromEntries(names.map(name => [name, is[name] ?? ''])));
}

/** Remembers the answers for the few pairs of texts that a note has. */
function remembering(combine: (first: Texts, second: Texts) => Texts) {
  const answers = new Map<string, Map<string, string>>();
  return (first: string, second: string): string => {
    const known = answers.get(first) ?? answers.set(first, new Map()).get(first)!;
    if (!known.has(second)) known.set(second, pack(combine(unpack(first), unpack(second))));
    return known.get(second)!;
  };
}

/**
 * The formats of a note's units. Each is written with the formats that it has then; later changes name the
 * very units that they mean. Marks between the letters, as the library has them, would spread over the rest
 * of the note when one person takes a format away while another writes within it.
 */
export class FormatLog {
  readonly changes: SharedArray<unknown>;
  private readonly sets: SharedMap<unknown>;
  private readonly names = new Map<Formats, string>();
  private readonly byName = new Map<string, Formats>();
  private readonly changed = new Map<LetterId, Change>();
  private replayed: unknown[] = [];
  private readonly joined = remembering((first, second) => ({ ...first, ...second }));
  private readonly applied = remembering((formats, change) =>
    Object.fromEntries(Object.entries({ ...formats, ...change }).filter(([, value]) => value)),
  );

  constructor(private readonly doc: Doc) {
    this.sets = doc.getMap('formats');
    this.changes = doc.getArray('formatChanges');
  }

  /** The short name under which units carry these formats. */
  nameOf(formats: Formats): string {
    if (!this.names.has(formats)) {
      const name = guid().slice(-10);
      this.sets.set(name, formats);
      this.names.set(formats, name);
    }
    return this.names.get(formats)!;
  }

  change(origins: readonly LetterId[], change: Change): void {
    this.changes.push([{ units: stretchesOf(origins), change }]);
  }

  /** Takes in the changes that have come or gone since the last call, and answers whether there are any. */
  catchUp(): boolean {
    const records = this.changes.toArray();
    const hasOnlyGrown = this.replayed.every((record, i) => record === records[i]);
    if (!hasOnlyGrown) this.changed.clear();
    for (const record of records.slice(hasOnlyGrown ? this.replayed.length : 0)) {
      const { units, change } = Object(record) as Record<string, unknown>;
      if (!Array.isArray(units) || typeof change !== 'string') continue;
      for (const stretch of units)
        for (const id of idsIn(this.doc, stretch))
          this.changed.set(id, this.joined(this.changed.get(id) ?? plain, change));
    }
    const isSame = hasOnlyGrown && records.length === this.replayed.length;
    this.replayed = records;
    return !isSame;
  }

  formatsOf(origin: LetterId, name: unknown): Formats {
    const written = this.named(name);
    const change = this.changed.get(origin);
    return change ? this.applied(written, change) : written;
  }

  /** The formats that a unit was written with. */
  named(name: unknown): Formats {
    if (typeof name !== 'string') return plain;
    if (!this.byName.has(name) && this.sets.has(name)) {
      const formats = pack(unpack(this.sets.get(name)));
      this.byName.set(name, formats);
      this.names.set(formats, name);
    }
    return this.byName.get(name) ?? plain;
  }
}
