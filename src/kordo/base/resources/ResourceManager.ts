import { deepEqual } from '../../../common/data/deepEqual';
import { withoutSecrets } from '../../../common/host/redaction';
import { getLogger } from '../../../common/log/loggers';

export interface ResourceRecord {
  hash: string;
  reference?: string;
  filename?: string;
  displayname?: string;
  mime?: string;
  filesize?: number;
  /** Where the host keeps the data. */
  url?: string;
  /** What the view shows: a local or inline address, say. */
  src?: string;
  state?: 'loaded' | 'unloaded';
  uploadstate?: 'uploading' | 'uploaded';
  viewAsAttachment?: boolean;
  /** The host has the resource's metadata. */
  metaexist?: boolean;
  marks?: unknown[];
  [field: string]: unknown;
}

const log = getLogger('resources');
let resourceMap = new Map<string, ResourceRecord>();

/** What the host had said of each resource before the note went on from there. */
let overtaken = new Map<string, Partial<ResourceRecord>>();

function withDefaults(record: ResourceRecord): ResourceRecord {
  if (typeof record.metaexist !== 'boolean') record.metaexist = Boolean(record.url);
  record.state ||= 'unloaded';
  record.uploadstate ||= 'uploading';
  return record;
}

/** States only go forward: what is loaded, uploaded or known to exist stays so. */
function merge(entry: ResourceRecord, news: ResourceRecord): void {
  for (const field of ['filesize', 'mime', 'src', 'url', 'filename', 'mark', 'vqml', 'width', 'height'])
    if (news[field]) entry[field] = news[field];
  if (news.state && entry.state !== 'loaded') entry.state = news.state;
  if (news.uploadstate && entry.uploadstate !== 'uploaded') entry.uploadstate = news.uploadstate;
  if (typeof news.viewAsAttachment === 'boolean') entry.viewAsAttachment = news.viewAsAttachment;
  if (typeof news.metaexist === 'boolean' && !entry.metaexist) entry.metaexist = news.metaexist;
}

/** The host is asked for each new name. One that it tells alone is its answer, also if it is the old one. */
const answersName = ({ action: _, hash, reference, originalURL, ...said }: Partial<ResourceRecord>) =>
  !!said.filename && Object.keys(said).length === 1;

const isNothing = (value: unknown) => !value || (Array.isArray(value) && !value.length);

/** What the host has said of the note's images, audio, video and files, by hash. */
export const ResourceManager = {
  setResource(record: ResourceRecord): void {
    if (!record?.hash) {
      log.error(`ResourceManager.setResource Error,param:${JSON.stringify(withoutSecrets(record))}`);
      return;
    }
    const entry = resourceMap.get(record.hash);
    if (!entry) resourceMap.set(record.hash, withDefaults(record));
    else if (entry !== record) {
      const news = ResourceManager.withoutRepeated(record);
      const old = overtaken.get(record.hash);
      for (const field in old) if (news[field]) delete old[field];
      merge(entry, news);
    }
  },

  /** The note has something else by now than the host has said: that no longer counts, nor does it when repeated. */
  overtake(hash: string, now: Partial<ResourceRecord>): void {
    const entry = resourceMap.get(hash);
    if (!entry) return;
    const old = overtaken.get(hash) ?? {};
    overtaken.set(hash, old);
    for (const field in now) {
      if (!(field in old)) old[field] = entry[field];
      entry[field] = now[field];
    }
  },

  /** The host has given a resource another hash. */
  follow(before: string, hash: string): void {
    const entry = resourceMap.get(before);
    if (!entry || resourceMap.has(hash)) return;
    resourceMap.set(hash, { ...entry, hash });
    overtaken.set(hash, { ...overtaken.get(before) });
  },

  /** The host tells what became of a file with all it knows, also what is otherwise in the note by now. */
  withoutRepeated<R extends ResourceRecord>(record: R, hash = record.hash): R {
    const old = overtaken.get(hash) ?? {};
    if (answersName(record)) return record;
    const isNews = ([field, value]: [string, unknown]) =>
      !(field in old) || !(deepEqual(value, old[field]) || (isNothing(value) && isNothing(old[field])));
    return Object.fromEntries(Object.entries(record).filter(isNews)) as R;
  },

  setResourceList(records: unknown): void {
    if (Array.isArray(records)) for (const record of records) ResourceManager.setResource(record);
  },

  setResourceMap(records: unknown): void {
    if (records && typeof records === 'object')
      for (const record of Object.values(records)) ResourceManager.setResource(record);
  },

  getResource(hash: string): ResourceRecord | null {
    return resourceMap.get(hash) ?? null;
  },

  /** The live map; callers only read it. */
  getResourceMap(): ReadonlyMap<string, ResourceRecord> {
    return resourceMap;
  },

  clear(): void {
    resourceMap = new Map();
    overtaken = new Map();
  },
};
