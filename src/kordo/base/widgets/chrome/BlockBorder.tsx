/*
 * Draws an empty div whose classes depend on the comment threads in the node's attributes and on
 * the selection.
 */
import type { Node } from 'prosemirror-model';
import type { CSSProperties } from 'react';
import { isDevEnvironment } from '../../config/buildFlags';
import classes from './chrome.module.css';

interface CommentThread {
  info?: { resolved?: boolean };
}

export interface BlockBorderProps {
  node: Node;
  selected?: boolean;
  style?: CSSProperties;
}

/** The outline of a block that has comments. */
export function BlockBorder({ node, selected, style }: BlockBorderProps) {
  const threads: unknown = node.attrs.comment;
  // No array means no outline at all, not even the div.
  if (!Array.isArray(threads)) return null;
  // An empty array counts as resolved, and a thread without info as unresolved, so one such thread
  // keeps the border.
  const isResolved = threads.every((thread: CommentThread) => thread.info?.resolved);
  const names = [
    classes.border,
    selected && classes.selected,
    isResolved && classes.noBorder,
    isResolved && isDevEnvironment && classes.resolved,
  ];
  return <div className={names.filter(Boolean).join(' ')} style={style} />;
}
