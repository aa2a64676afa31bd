import { createContext } from 'react';
import { CommentDrafts } from '../../../common/collab/CommentDrafts';
import type { Matcher } from '../markup/CommentContent';

/** What the column hands to every comment box. */
export const ColumnContext = createContext<{
  findMentions?: Matcher;
  /** What was typed and not sent: a box goes when the caret leaves its thread. */
  drafts: CommentDrafts<string>;
}>({ drafts: new CommentDrafts('') });
