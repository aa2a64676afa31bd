import { encodeRecord } from '../text/base64';

/** What a paragraph of a marked passage is: a line of the book, or of the reader's own thoughts on it. */
export const MarkerKind = { bookFragment: 'bookFragment', userExperience: 'userExperience' } as const;
export type MarkerKindName = keyof typeof MarkerKind;

export interface MarkerPayload {
  /** The same for every paragraph of one group. */
  guid?: string;
  pageNum?: string | number;
  time?: string | number;
}

/** Has one member, named after the kind. */
export type MarkerSummary = { [kind in MarkerKindName]?: MarkerPayload };

const kinds = Object.keys(MarkerKind) as MarkerKindName[];
const decoded = new Map<string, MarkerSummary | null>();

function read(text: string): MarkerSummary | null {
  try {
    return JSON.parse(atob(text));
  } catch {
    return null;
  }
}

/** The record in a paragraph's `summary`; null for every other text. Callers don't change the record. */
function decode(text: unknown): MarkerSummary | null {
  if (typeof text !== 'string' || text === '') return null;
  let record = decoded.get(text);
  if (record === undefined) {
    if (decoded.size > 1000) decoded.clear();
    record = read(text);
    decoded.set(text, record);
  }
  return record;
}

const encode = (record: MarkerSummary | null | undefined): string | null =>
  record ? encodeRecord(record) : null;

function kindOf(record: unknown): MarkerKindName | null {
  if (typeof record !== 'object' || record === null) return null;
  return kinds.find(kind => (record as MarkerSummary)[kind]) ?? null;
}

function payloadOf(record: MarkerSummary | null | undefined): MarkerPayload | undefined {
  const kind = kindOf(record);
  return kind ? record?.[kind] : undefined;
}

/** Kind and payload in one record. */
function flatten(text: unknown): (MarkerPayload & { module: MarkerKindName }) | null {
  const record = decode(text);
  const module = kindOf(record);
  return module ? { ...record![module]!, module } : null;
}

export const markerSummaryCodec = {
  MarkerKind,
  decode,
  encode,
  kindOf,
  payloadOf,
  flatten,
};
