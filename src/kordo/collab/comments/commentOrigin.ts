/*
 * Describes one change of the comment document, as it travels from whoever makes it to those who
 * bring the note in line with it. The lists start empty and are filled along the way.
 */
import type { CommentEntry, CommentThread } from './commentAccessors';

export interface NoteMeta {
  guid: string;
  shard: number;
  userId: string | number;
}

export interface Mention {
  threadGuid: string;
  commentGuid: string;
  to: number;
}

export type OriginType = 'LOCAL' | 'REMOTE' | 'AUDIT';

/** Says who made a change of the comment document, and after it what has changed. */
export interface CommentChangeOrigin {
  noteMeta: NoteMeta;
  type: OriginType;
  new: { threads: CommentThread[]; comments: CommentEntry[]; mentions?: Mention[] };
  updated: {
    threads: CommentThread[];
    comments: CommentEntry[];
    /**
     * Both maps are looked up by guid and hold the names of the properties that changed, such as
     * `auditStatus`.
     */
    threadChangedProperties: Map<string, Set<string>>;
    commentChangedProperties: Map<string, Set<string>>;
  };
}

/**
 * Each call makes its own arrays and maps, so that two changes don't gather in the same lists.
 * `mentions` stays unset until there are some.
 */
export const createChangeOrigin = (type: OriginType, noteMeta: NoteMeta): CommentChangeOrigin => ({
  noteMeta,
  type,
  new: { threads: [], comments: [] },
  updated: {
    threads: [],
    comments: [],
    threadChangedProperties: new Map(),
    commentChangedProperties: new Map(),
  },
});
