import { ContentDeleted, ContentFormat, ContentString, type Doc, type Item, XmlText } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import {
  attributesOf,
  type Counts,
  type Formats,
  formatsBehind,
  isLive,
  itemsOf,
  lettersOfText,
  type SharedType,
  typeIn,
} from '../../moves/letters';
import { isColumnHead } from '../columnHeads';
import { formatsAttribute } from '../sharedMarks';
import { namesOfBlocks } from './plainBlocks';

/** A page that has made a shared note of an ordinary one, and the saved version that it had. */
interface SharedVersion {
  client: number;
  /** Its blocks have this one as their writer: the page itself where the host handed them over before the service did. */
  version: number;
  time: number;
  /** What that version was made of, as far as the page knows. */
  older: unknown[];
}

const recordsOf = (doc: Doc) => doc.getMap('versions');

/** Which letters of a version another one, that is older, lacks: their first clock, their number, and so on. */
export type AddedLetters = [older: number, ...ranges: number[]];

export function noteVersion(
  doc: Doc,
  version: number,
  older: readonly number[],
  added: readonly AddedLetters[],
): void {
  recordsOf(doc).set(String(doc.clientID), [version, Date.now(), ...older, ...added]);
}

/** The oldest comes first, on every page. */
export function sharedVersions(doc: Doc): SharedVersion[] {
  const versions = [...recordsOf(doc)].flatMap(([client, record]) => {
    const [version, time, ...older] = Array.isArray(record) ? record : [];
    const isSound = [Number(client), version, time].every(Number.isSafeInteger);
    return isSound ? [{ client: Number(client), version, time, older }] : [];
  });
  return versions.sort((a, b) => a.time - b.time || a.version - b.version);
}

/** A version of the note that stands beside the one which was shared first. */
export interface LaterVersion {
  writers: Set<number>;
  /** Which versions have given way to a newer one when this one becomes part of the note. */
  older: Set<number>;
}

const joined = 'joined';

/** They become part of the note in this order. */
export function laterVersions(doc: Doc): LaterVersion[] {
  const versions = sharedVersions(doc);
  const madeOf = (version: number): Set<unknown> => {
    const found = new Set<unknown>([version]);
    for (const one of found)
      for (const { older } of versions.filter(({ version }) => version === one))
        for (const other of older) found.add(other);
    return found;
  };
  const isNewer = (version: number, than: number) => madeOf(version).has(than) && !madeOf(than).has(version);
  const parts = new Set(
    versions
      .filter(({ client, version, older }, i) => (!i && version !== client) || older.includes(joined))
      .map(({ version }) => version),
  );
  const later = new Map<number, LaterVersion>();
  for (const { client, version } of versions) {
    if (!parts.has(version)) {
      const isOld = [...parts].some(part => isNewer(part, version));
      const older = isOld ? [version] : [...parts].filter(part => isNewer(version, part));
      later.set(version, { writers: new Set([version]), older: new Set(older) });
      parts.add(version);
    }
    later.get(version)?.writers.add(client);
  }
  return [...later.values()];
}

/**
 * Which letters of a line weren't in the latest version that its page and another line's both had. Nothing if there is
 * none, or nobody has told: pages of earlier releases don't. What stands behind a new lock or picture is written anew:
 * nobody knows whether it was there.
 */
export function addedSince(
  doc: Doc,
  line: SharedType | undefined,
  other: SharedType | undefined,
): (boolean | undefined)[] | undefined {
  if (!line?._item || !other?._item) return;
  const versions = sharedVersions(doc);
  const madeOf = ({ _item }: SharedType) => {
    const writer = _item!.id.client;
    const own = versions.find(({ client, version }) => writer === client || writer === version)?.version;
    return versions
      .filter(({ version }) => version === own)
      .flatMap(({ version, older }) => [version, ...older]);
  };
  const [own, known] = [madeOf(line), new Set(madeOf(other))];
  const isNewLine = !own.includes(line._item.id.client);
  const told = own.find((record): record is number[] => Array.isArray(record) && known.has(record[0]));
  const isCommon = isNewLine ? own.some(version => known.has(version)) : known.has(own[0]);
  if (!told && !isCommon) return;
  const ranges = told?.slice(1) ?? [];
  const isAdded = ({ id: { client } }: Item, clock: number) =>
    isNewLine ||
    client !== line._item!.id.client ||
    ranges.some((first, i) => i % 2 === 0 && clock >= first && clock < first + ranges[i + 1]);
  const all = [...itemsOf(line)];
  const parts = all.filter(isLive);
  const isText = parts.every(item => typeIn(item) instanceof XmlText);
  return parts.flatMap(item => {
    const inner = typeIn(item);
    if (!(inner instanceof XmlText)) return false;
    // The only text that ever stood there came into an empty line.
    const isKnown = isNewLine ? isText : item.id.client === line._item!.id.client || all.length === 1;
    const letters = [...itemsOf(inner)].filter(item => isLive(item) && item.content instanceof ContentString);
    return letters.flatMap(item =>
      Array.from({ length: item.length }, (_, i) => (isKnown ? isAdded(item, item.id.clock + i) : undefined)),
    );
  });
}

const settingIn = ({ content }: Item): unknown => content.getContent().at(-1);

/** Formats without the name that each page gives a link. */
const unnamed = (formats: Formats): Formats =>
  Object.fromEntries(
    Object.entries(formats).map(([name, value]) => [
      name,
      typeof value === 'object' && value && 'guid' in value ? { ...value, guid: null } : value,
    ]),
  );

const sameFormats = (one: Formats, other: Formats): boolean =>
  one === other || deepEqual(unnamed(one), unnamed(other));

/** Whether nobody has changed a block since it was written as part of one of these versions. */
export function isUntouched(type: SharedType | undefined, versions: ReadonlySet<number>): boolean {
  const isFirst: Counts = ({ id }) => versions.has(id.client);
  const isOriginal: Counts = item => !item.deleted && isFirst(item);
  if (!versions.size || !type?._item || !isOriginal(type._item)) return false;
  const items = [...itemsOf(type)];
  if (type instanceof XmlText) {
    if (items.every(isOriginal)) return true;
    if (!items.every(item => item.content instanceof ContentFormat || isOriginal(item))) return false;
    const before = lettersOfText(type, isFirst);
    return lettersOfText(type, isLive).every(({ formats }, i) => sameFormats(formats, before[i].formats));
  }
  const isSame = ([name, item]: [string, Item]) => {
    if (namesOfBlocks.includes(name) || isOriginal(item)) return true;
    if (name !== formatsAttribute || item.deleted) return false;
    let before: Item | null = item;
    while (before && !isFirst(before)) before = before.left;
    return !!before && sameFormats(settingIn(item) as Formats, settingIn(before) as Formats);
  };
  return (
    [...type._map].every(isSame) &&
    items.every(item => isOriginal(item) && (!typeIn(item) || isUntouched(typeIn(item), versions)))
  );
}

/**
 * What a line held in one of these versions, with the letters that were deleted since. Of those that went before anybody
 * else had the note only the number is known.
 */
export function contentIn(
  line: SharedType | undefined,
  versions: ReadonlySet<number>,
  unknown: string,
): ({ text: string; formats: Formats } | SharedType)[] | undefined {
  const isFirst: Counts = ({ id }) => versions.has(id.client);
  if (!line?._item || !isFirst(line._item)) return;
  return [...itemsOf(line)]
    .filter(isFirst)
    .flatMap((item): ({ text: string; formats: Formats } | SharedType)[] => {
      const inner = typeIn(item);
      if (!(inner instanceof XmlText)) return inner && !item.deleted ? [inner] : [];
      let formats: Formats = {};
      return [...itemsOf(inner)].filter(isFirst).flatMap(({ content, length }) => {
        if (content instanceof ContentFormat) formats = formatsBehind(formats, content);
        const isUnknown = content instanceof ContentDeleted;
        const text = content instanceof ContentString ? content.str : isUnknown ? unknown.repeat(length) : '';
        return text ? { text, formats } : [];
      });
    });
}

/** Which attributes of a block were set since it was written as part of one of these versions. */
export function namesSetSince(
  block: SharedType | undefined,
  versions: ReadonlySet<number>,
): string[] | undefined {
  if (!block?._item || !versions.has(block._item.id.client)) return;
  const names = Object.keys(attributesOf(block, item => !item.deleted && !versions.has(item.id.client)));
  // The list of a table's heads is written anew along with what says which cell belongs to which column.
  return names.some(isColumnHead) ? names : names.filter(name => name !== 'headInfos');
}

/** All versions are part of the note now. What was made of them may come yet. */
export function noteJoined(doc: Doc): void {
  const later = new Set(laterVersions(doc).flatMap(({ writers }) => [...writers]));
  for (const { client, version, time, older } of sharedVersions(doc))
    if (later.has(client)) recordsOf(doc).set(String(client), [version, time, ...older, joined]);
}
