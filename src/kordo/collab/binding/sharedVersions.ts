import type { Doc, Item } from 'yjs';
import { itemsOf, type SharedType, typeIn } from '../moves/letters';
import { namesOfBlocks } from './plainBlocks';

/** A page that has made a shared note of an ordinary one, and the saved version that it had. */
interface SharedVersion {
  client: number;
  /** Its blocks have this one as their writer. */
  version: number;
  time: number;
  /** What that version was made of, as far as the page knows. */
  older: unknown[];
}

const recordsOf = (doc: Doc) => doc.getMap('versions');

export function noteVersion(doc: Doc, version: number, older: readonly number[]): void {
  recordsOf(doc).set(String(doc.clientID), [version, Date.now(), ...older]);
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

/** Who wrote those versions of the note that stand beside the one that was shared first. */
export function laterWriters(doc: Doc): Set<number> {
  const [first, ...others] = sharedVersions(doc);
  const later = others.filter(({ version }) => version !== first.version);
  return new Set(later.flatMap(({ client, version }) => [client, version]));
}

/** Versions of which somebody has made another, which is there too. */
export function olderVersions(doc: Doc): Set<number> {
  const versions = sharedVersions(doc);
  const isMadeOf = (version: number, older: number) =>
    versions.some(other => other.version === version && other.older.includes(older));
  const older = versions.filter(({ version }) =>
    versions.some(other => isMadeOf(other.version, version) && !isMadeOf(version, other.version)),
  );
  return new Set(older.map(({ version }) => version));
}

/** Whether nobody has changed a block since it was written as part of one of these versions. */
export function isUntouched(type: SharedType | undefined, versions: ReadonlySet<number>): boolean {
  const isOriginal = ({ id, deleted }: Item) => !deleted && versions.has(id.client);
  if (!versions.size || !type?._item || !isOriginal(type._item)) return false;
  const settings = [...type._map].filter(([name]) => !namesOfBlocks.includes(name));
  return (
    settings.every(([, item]) => isOriginal(item)) &&
    [...itemsOf(type)].every(
      item => isOriginal(item) && (!typeIn(item) || isUntouched(typeIn(item), versions)),
    )
  );
}

export function forgetLaterVersions(doc: Doc): void {
  const later = laterWriters(doc);
  for (const { client } of sharedVersions(doc)) if (later.has(client)) recordsOf(doc).delete(String(client));
}
