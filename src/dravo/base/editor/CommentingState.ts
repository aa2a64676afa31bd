import type { CommentDrafts } from '../../../common/collab/CommentDrafts';

/** Somebody who can be mentioned. */
export interface Person {
  name?: string;
  initial?: string;
  color?: string;
  username?: string;
  email?: string;
  photoUrl?: string;
  title?: string;
}

export interface UserRecord extends Person {
  id: string;
  name: string;
  initial: string;
  color: string;
  location?: string;
}

export interface CommentRecord {
  id: string;
  /** The thread's first comment; null for that one. */
  parentId: string | null;
  userId: string;
  name: string;
  initial: string;
  color: string;
  created: number;
  updated: number;
  resolved: boolean;
  removed: boolean;
  /** In comment markup. */
  text: string;
  /** Null: this page wrote it, and the service hasn't taken it yet. */
  saved: boolean | null;
  editable: boolean;
  selectedText?: string | null;
  editing?: boolean;
}

export interface ThreadRecord {
  /** That of its first comment. */
  id: string;
  active: boolean;
  /** Where its first marker begins in the page; no `y` while the note has none. */
  x?: number;
  y: number | null;
  comments: CommentRecord[];
  /** Until its first comment is posted. */
  selectedText?: string | null;
  /** Where its first comment waits, which was begun as an answer in a thread that somebody has removed. */
  draftKey?: string;
}

export interface ArchiveState {
  threads: ThreadRecord[];
  title: string;
  close: () => void;
}

/** All that the comment column shows. */
export interface CommentUiState {
  /** Null for somebody who isn't among the note's users. */
  user: UserRecord | null;
  findMentions: (query: string) => Person[];
  drafts: CommentDrafts<string>;
  collapsed: boolean;
  compact: boolean;
  archive: ArchiveState | null;
  threads: ThreadRecord[];
  readonly: boolean;
  field: HTMLElement;
  /** Where the button for a new comment stands. */
  focusY?: number;
}

export interface CommentingState {
  skipSelection: boolean;
  /** The thread that was closed while one wrote at its words: writing on there opens it no more. */
  left?: string;
  comments: Record<string, CommentRecord>;
  threads: Record<string, ThreadRecord>;
  /** Replies that have come before their thread's first comment. */
  threadPlaceholders: Record<string, CommentRecord[]>;
  /** Empty until the shared document is there. */
  ui: Partial<CommentUiState>;
}
