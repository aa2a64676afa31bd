import {
  ContentFormat,
  ContentString,
  type Item,
  iterateDeletedStructs,
  type Transaction,
  XmlText,
} from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { commentsAttribute } from '../binding/sharedMarks';
import type { FormatChanges } from './formatChanges';
import {
  type Counts,
  type Formats,
  isLive,
  itemsOf,
  type Letter,
  lettersOfText,
  stoodBefore,
  writtenIn,
} from './letters';

/** How a change has found letters formatted, and how it left them. */
export interface Formatting {
  /** All formats of letters that it has deleted, and what it has changed of the others'. */
  before: FormatChanges;
  /** All formats of letters that it wrote while it deleted some, and what it has changed of the others'. */
  after: FormatChanges;
  /** What stands right beside letters that it has deleted, and how it has left that. */
  beside: Map<XmlText, Pick<Letter, 'id' | 'formats'>[]>;
}

/**
 * What undo goes by. The library keeps only where formats begin and end, which other pages tidy up, and puts an end that
 * comes back before letters that are to come back later. Comments are no step of anybody's history.
 */
export function formattingOf(transaction: Transaction): Formatting {
  const wasThere = stoodBefore(transaction);
  const texts = new Set<XmlText>();
  let hasDeleted = false;
  iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
    const { content, parent } = struct as Item;
    const isString = content instanceof ContentString;
    if (!(isString || content instanceof ContentFormat) || !(parent instanceof XmlText)) return;
    hasDeleted ||= isString;
    texts.add(parent);
  });
  // A line that is new isn't among what has changed.
  for (const item of writtenIn(transaction))
    if ((hasDeleted || isFormat(item)) && item.parent instanceof XmlText) texts.add(item.parent);

  const [before, after]: FormatChanges[] = [new Map(), new Map()];
  const beside: Formatting['beside'] = new Map();
  for (const text of texts) {
    if (![...itemsOf(text)].some(isFormat)) continue;
    const found = new Map(lettersOfText(text, wasThere).map(({ id, formats }) => [id, formats]));
    const order = [...found.keys()];
    const left = lettersOfText(text, isLive);
    for (const { id, formats } of left) {
      const had = found.get(id);
      found.delete(id);
      const names = had && changedNames(had, formats).filter(name => name !== commentsAttribute);
      if (!names) after.set(id, formats);
      else if (names.length) {
        before.set(id, formatsNamed(names, had));
        after.set(id, formatsNamed(names, formats));
      }
    }
    for (const [id, formats] of found) before.set(id, formats);
    if (!found.size) continue;
    const edges = new Set(order.filter((_, i) => [i - 1, i + 1].some(at => found.has(order[at]))));
    const kept = left.filter(({ id }) => edges.has(id));
    beside.set(text, kept);
  }
  return { before, after, beside };
}

/** Null stands for a format that isn't there. */
export const formatsNamed = (names: readonly string[], formats: Formats): Formats =>
  Object.fromEntries(names.map(name => [name, formats[name] ?? null]));

/** What a letter is formatted like once a change is undone: others may have formatted it since. */
export function formatsUndone(now: Formats, before: Formats = {}, after: Formats = {}): Formats {
  const formats = { ...now };
  for (const name of changedNames(before, after)) {
    if (name === commentsAttribute || !deepEqual(now[name] ?? null, after[name] ?? null)) continue;
    if ((before[name] ?? null) === null) delete formats[name];
    else formats[name] = before[name];
  }
  return formats;
}

export const isFormat = ({ content }: Item): boolean => content instanceof ContentFormat;

/**
 * Who formats a stretch anew puts the new format right before the one that it takes the place of, which may be
 * another's that was there before.
 */
export function isReplaced(format: Item, isNew: Counts = () => false): boolean {
  const { id, content, left } = format;
  const { key } = content as ContentFormat;
  const isOld = !isNew(format);
  for (let item = left; item?.content instanceof ContentFormat; item = item.left) {
    const isLater = item.id.client === id.client ? item.id.clock > id.clock : isOld && isNew(item);
    if (item.content.key === key && isLater) return true;
  }
  return false;
}

/** The formats in which two letters differ. */
export const changedNames = (one: Formats, other: Formats): string[] =>
  one === other
    ? []
    : Object.keys({ ...one, ...other }).filter(name => !deepEqual(one[name] ?? null, other[name] ?? null));
