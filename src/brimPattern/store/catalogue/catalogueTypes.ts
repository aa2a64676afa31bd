export const TemplateType = { SPACE: 'SPACE', NOTEBOOK: 'NOTEBOOK', NOTE: 'NOTE' } as const;
export type TemplateType = keyof typeof TemplateType;
export type TemplateState = 'DRAFT' | 'PRODUCTION' | 'HISTORY' | 'NONUSE' | 'RESCIND' | 'ISLET';
export type Badge = 'BADGE_NO' | 'LATESR' | 'HOT' | 'FEATURED';

/** What a series lists. */
export const SeriesKind = { morvilen: 1, baidu: 2, searchResult: 3 } as const;

export interface TemplateNoteRef {
  noteid: string;
  version: number;
  title: string;
  noteurl?: string;
  order: number;
  /** The note's export text. */
  content?: string;
}

export interface Construction {
  notes?: TemplateNoteRef[];
  notebooks?: { bookName: string; order: number; notes: TemplateNoteRef[] }[];
}

export interface TemplateRecord {
  templateId: number;
  state?: TemplateState;
  title: string;
  description?: string;
  templateType: TemplateType;
  construction?: Construction;
  thumbnailUrl?: string;
  previewImage?: string;
  badge?: Badge;
  usageCount?: number;
  order: number;
  /** Suggested to new users, at this place. */
  isNux?: boolean;
  nuxOrder?: number;
  /** Of a document of the library. */
  url?: string;
  docId?: string;
}

export interface Subseries {
  seriesId: number;
  name: string;
  order: number;
  isRecommend?: boolean;
  templates: TemplateRecord[];
}

export interface SeriesRecord {
  seriesId: number;
  name: string;
  type: number;
  order: number;
  iconUrl?: string;
  subseriesInfo: Subseries[];
}

export interface Collection<Item> {
  /** Milliseconds since 1970. */
  lastPublicServiceFetch?: number;
  /** The version of the catalogue. */
  productionversion?: number;
  items: Item[];
}

export interface Catalogue {
  seriesCollection: Collection<SeriesRecord>;
  templateCollection: Collection<TemplateRecord>;
}

export interface Banner {
  bannerimage: string;
  type: number;
  value: string;
}

/** A template as the service sends it: its notes are JSON text. */
export type SentTemplate = Omit<TemplateRecord, 'construction'> & { construction: string };

/** The device keeps nothing without one. */
const isId = (id: unknown): boolean => typeof id === 'number' || typeof id === 'string';

/** One series that can't be read would take the others along. */
export const isSeries = (sent: SeriesRecord): boolean =>
  isId(sent.seriesId) && Array.isArray(sent.subseriesInfo ?? []);

/** Nothing for a template whose notes can't be read. */
export function readTemplate(sent: SentTemplate): TemplateRecord | undefined {
  if (!isId(sent.templateId)) return;
  try {
    return { ...sent, construction: JSON.parse(sent.construction) ?? {} };
  } catch {
    return undefined;
  }
}

/** A copy with the lowest `order` first. */
export const inOrder = <Item extends { order: number }>(items?: readonly Item[]): Item[] =>
  [...(items ?? [])].sort((a, b) => a.order - b.order);

/** Every note of a template, those in notebooks too. */
export const notesOf = ({ notes, notebooks }: Construction = {}): TemplateNoteRef[] => [
  ...(notes ?? []),
  ...(notebooks ?? []).flatMap(notebook => notebook.notes ?? []),
];

export const countTemplateNotes = (construction?: Construction): [notes: number, notebooks: number] => [
  notesOf(construction).length,
  construction?.notebooks?.length ?? 0,
];
