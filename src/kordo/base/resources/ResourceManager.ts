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

function withDefaults(record: ResourceRecord): ResourceRecord {
  if (typeof record.metaexist !== 'boolean') record.metaexist = Boolean(record.url);
  record.state ||= 'unloaded';
  record.uploadstate ||= 'uploading';
  return record;
}

/** States only go forward: what is loaded, uploaded or known to exist stays so. */
function merge(entry: ResourceRecord, news: ResourceRecord): void {
  for (const field of ['filesize', 'mime', 'src', 'url', 'filename', 'mark'])
    if (news[field]) entry[field] = news[field];
  if (news.state && entry.state !== 'loaded') entry.state = news.state;
  if (news.uploadstate && entry.uploadstate !== 'uploaded') entry.uploadstate = news.uploadstate;
  if (typeof news.viewAsAttachment === 'boolean') entry.viewAsAttachment = news.viewAsAttachment;
  if (typeof news.metaexist === 'boolean' && !entry.metaexist) entry.metaexist = news.metaexist;
}

/** What the host has said of the note's images, audio, video and files, by hash. */
export const ResourceManager = {
  setResource(record: ResourceRecord): void {
    if (!record?.hash) {
      log.error(`ResourceManager.setResource Error,param:${JSON.stringify(withoutSecrets(record))}`);
      return;
    }
    const entry = resourceMap.get(record.hash);
    if (entry) merge(entry, record);
    else resourceMap.set(record.hash, withDefaults(record));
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
  },
};
