import { createContext } from 'react';
import type { Matcher } from '../markup/CommentContent';

/** What the column hands to every comment box. */
export const ColumnContext = createContext<{
  findMentions?: Matcher;
  /** What was typed and not sent, by thread: a box goes when the caret leaves its thread. */
  drafts: Map<string, string>;
}>({ drafts: new Map() });
