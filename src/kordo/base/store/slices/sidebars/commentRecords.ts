export interface Contact {
  userId: number;
  avatarUrl: string;
  nickname: string;
  email: string;
  [field: string]: unknown;
}

/** What a new thread is about: its ends in the shared document, and what stands between them. */
export interface CommentedSelection {
  range: number[];
  quote: { type: string; text: string };
}

/** A comment as the host and the panel receive it. */
export interface CommentInfo {
  guid: string;
  text: string;
  author: number;
  createTime: number;
  updateTime: number;
  status: number;
  auditStatus: number;
  version: number;
  nickname: string;
  avatarUrl: string;
  mentions?: Contact[];
}

/** A thread as the host and the panel receive it. */
export interface ThreadRecord {
  guid: string;
  resolver: number | null;
  quoteType: string;
  quote: string;
  status: number;
  auditStatus: number;
  comments: CommentInfo[] | null;
  commentCount: number;
}
