export type { AIDescription, AIRequestInfo } from '../../base/store/slices/popovers/aiRecords';

export interface AIResultInline {
  /** "text", or the name of an element. */
  tag: string;
  /** The text; an element's own text stands before its children. */
  content: string;
  attrs: Record<string, string>;
  children: AIResultInline[];
  id?: string;
  requestId?: string | null;
}

export interface AIResultBlock {
  requestId?: string | null;
  id: string;
  parentId?: string;
  /** The name of the block's element. */
  type: string;
  attrs: Record<string, string | boolean>;
  closed: boolean;
  children: AIResultBlock[];
  content: AIResultInline[];
  contentText: string;
}
