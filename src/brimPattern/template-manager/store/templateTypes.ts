/** A collection or category of the gallery. */
export interface GalleryGroup {
  label: string;
  type: string;
  /** The address of a small picture. */
  badge?: string;
  new?: boolean;
}

/** A template as the service sends it and the manager shows it. */
export interface TemplateItem {
  guid: string;
  /** The title. */
  description?: string;
  access?: 'private' | 'business';
  content_class?: string;
  created_by_id?: string | number;
  created_by_name?: string;
  /** An answer of the service that has it is a whole template. */
  created_ts?: string;
  last_edited_by_id?: string | number;
  last_edited_by_name?: string;
  last_edited_ts?: string;
  orig_note_guid?: string;
  isBusinessNote?: boolean;
  /** User ids, separated by commas. */
  ids_allowed_to_fetch?: string;
  /** The team that owns it. */
  bid?: number;
  /** The collections and categories of the gallery that list it. */
  metadata?: GalleryGroup[];
  public?: boolean;
  /** Picture and content have to be fetched again. */
  contentChanged?: boolean;
  /** An address of the picture, for this page only. */
  previewImage?: string;
  /** The note's markup. */
  content?: string;
  id?: string;
  /** Made by the current user. */
  mine?: boolean;
}

export type PendingMark = 'pending_create' | 'pending_update' | 'pending_delete' | 'pending_fetch';

/**
 * A template as the device keeps it. The marks say what the service has yet to hear, and since when:
 * milliseconds since 1970.
 */
export interface TemplateEntry {
  id: string;
  item: TemplateItem;
  lastServiceFetch?: number;
  lastPublicServiceFetch?: number;
  public?: boolean;
  /** Stands for an id that was asked for and isn't known yet. */
  tmp?: boolean;
  pending_create?: number;
  pending_update?: number;
  pending_delete?: number;
  pending_fetch?: number | true;
  /** The deletion takes back a creation. */
  isUndo?: number;
}

export interface TemplateCollection {
  lastServiceFetch?: number;
  lastPublicServiceFetch?: number;
  items: TemplateEntry[];
}
