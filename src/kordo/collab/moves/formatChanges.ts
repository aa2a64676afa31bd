import { ContentFormat, type Doc, type Item, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { changedNames, formatsNamed } from './formatting';
import { type Counts, type Formats, isLive, itemOf, itemsOf, type LetterId, lettersOfText } from './letters';

/** What has become of the formats of letters. Null takes a format away. */
export type FormatChanges = Map<LetterId, Formats>;

/** What the formats that are `later` have changed in a text, of those that count. */
export function formatChangesIn(text: XmlText, counts: Counts, later: Counts): FormatChanges {
  const changes: FormatChanges = new Map();
  const isLater = (item: Item) => item.content instanceof ContentFormat && counts(item) && later(item);
  if (![...itemsOf(text)].some(isLater)) return changes;
  const now = lettersOfText(text, () => true, counts);
  const then = lettersOfText(
    text,
    () => true,
    item => counts(item) && !later(item),
  );
  now.forEach(({ id, formats }, i) => {
    const before = then[i].formats;
    const names = changedNames(before, formats);
    if (names.length) changes.set(id, formatsNamed(names, formats));
  });
  return changes;
}

/** What others have typed meanwhile is formatted along with the letters on both its sides, or not at all. */
export function meantChanges(text: XmlText, changes: FormatChanges, isNews: Counts): FormatChanges {
  if (!changes.size) return changes;
  const meant: FormatChanges = new Map();
  let news: LetterId[] = [];
  let before: Formats | undefined;
  for (const { id } of lettersOfText(text, () => true)) {
    if (isNews(itemOf(text.doc!, id)!)) {
      news.push(id);
      continue;
    }
    const change = changes.get(id);
    if (change && deepEqual(before, change)) for (const typed of news) meant.set(typed, change);
    if (change) meant.set(id, change);
    before = change;
    news = [];
  }
  return meant;
}

export function changeFormats(doc: Doc, changes: FormatChanges): void {
  const texts = new Set([...changes.keys()].map(id => itemOf(doc, id)?.parent));
  for (const text of texts) {
    if (!(text instanceof XmlText)) continue;
    const wanted = lettersOfText(text, isLive).map(({ id }) => changes.get(id));
    for (let from = 0, to = 0; from < wanted.length; from = to) {
      const change = wanted[from];
      for (to = from + 1; to < wanted.length && deepEqual(wanted[to], change); ) to++;
      if (change) text.format(from, to - from, change);
    }
  }
}
