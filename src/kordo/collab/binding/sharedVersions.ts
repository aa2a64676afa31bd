import type { Doc } from 'yjs';

/** A page that has made a shared note of an ordinary one, and the saved version that it had. */
interface SharedVersion {
  client: number;
  /** Its blocks have this one as their writer. */
  version: number;
  time: number;
}

const recordsOf = (doc: Doc) => doc.getMap('versions');

export function noteVersion(doc: Doc, version: number): void {
  recordsOf(doc).set(String(doc.clientID), [version, Date.now()]);
}

/** The oldest comes first, on every page. */
export function sharedVersions(doc: Doc): SharedVersion[] {
  const versions = [...recordsOf(doc)].flatMap(([client, record]) => {
    const [version, time] = Array.isArray(record) ? record : [];
    const isSound = [Number(client), version, time].every(Number.isSafeInteger);
    return isSound ? [{ client: Number(client), version, time }] : [];
  });
  return versions.sort((a, b) => a.time - b.time || a.version - b.version);
}

/** Who wrote those versions of the note that stand beside the one that was shared first. */
export function laterWriters(doc: Doc): Set<number> {
  const [first, ...others] = sharedVersions(doc);
  const later = others.filter(({ version }) => version !== first.version);
  return new Set(later.flatMap(({ client, version }) => [client, version]));
}

export function forgetLaterVersions(doc: Doc): void {
  const later = laterWriters(doc);
  for (const { client } of sharedVersions(doc)) if (later.has(client)) recordsOf(doc).delete(String(client));
}
