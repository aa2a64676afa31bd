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
import { addedIn, type Formats, isLive, itemsOf, lettersOfText, stoodBefore } from './letters';

/**
 * How letters were formatted before a change: all formats of those that it has deleted, and what it has changed of the
 * others'. The library keeps only where formats begin and end, and puts an end that comes back before letters that
 * are to come back later.
 */
export function formatsBefore(transaction: Transaction): FormatChanges {
  const [isNew, wasThere] = [addedIn(transaction), stoodBefore(transaction)];
  const texts = new Set<XmlText>();
  iterateDeletedStructs(transaction, transaction.deleteSet, struct => {
    const { content, parent } = struct as Item;
    const isText = content instanceof ContentString || content instanceof ContentFormat;
    if (isText && parent instanceof XmlText) texts.add(parent);
  });
  for (const text of transaction.changed.keys())
    if (text instanceof XmlText && [...itemsOf(text)].some(item => isFormat(item) && isNew(item)))
      texts.add(text);

  const before: FormatChanges = new Map();
  for (const text of texts) {
    if (![...itemsOf(text)].some(isFormat)) continue;
    const now = new Map(lettersOfText(text, isLive).map(({ id, formats }) => [id, formats]));
    for (const { id, formats } of lettersOfText(text, wasThere)) {
      const is = now.get(id);
      const names = is ? changedNames(formats, is) : Object.keys(formats);
      const had = names.filter(name => name !== commentsAttribute).map(name => [name, formats[name] ?? null]);
      if (!is || had.length) before.set(id, Object.fromEntries(had));
    }
  }
  return before;
}

export const isFormat = ({ content }: Item): boolean => content instanceof ContentFormat;

/** The formats in which two letters differ. */
export const changedNames = (one: Formats, other: Formats): string[] =>
  one === other
    ? []
    : Object.keys({ ...one, ...other }).filter(name => !deepEqual(one[name] ?? null, other[name] ?? null));
