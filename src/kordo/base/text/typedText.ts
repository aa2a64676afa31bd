import { Fragment, type Node } from 'prosemirror-model';
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import type { MatchResult, Trigger } from './TypebehindRule';

const log = getLogger('typebehind');

export const byPattern =
  (pattern: RegExp) =>
  (_state: EditorState, text: string): MatchResult | null =>
    pattern.exec(text);

/** An address between brackets. Others in it come in pairs: the first that has no partner closes it. */
export const addressInBrackets = '(?:[^\\s()]|\\([^\\s()]*\\))+';

/** How many characters the trigger has typed behind the pattern; Enter has begun a line instead. */
export const typedLength = (trigger: Trigger): number => (trigger === '\n' ? 0 : trigger.length);

/** Takes back the line that Enter began: its text goes on at `start`. */
export function processLineBreak(tr: Transaction, start: number, end: number): void {
  const at = tr.mapping.map(start);
  const below = tr.doc.resolve(tr.doc.resolve(tr.mapping.map(end)).after());
  const line = below.nodeAfter;
  if (!line?.isTextblock) {
    log.warn('TYPEBEHIND: call processLineBreak without new paragraph created.');
    return;
  }
  tr.delete(below.pos, below.pos + line.nodeSize).insert(at, line.content);
  tr.setSelection(TextSelection.create(tr.doc, at));
}

/** Deletes a pattern that makes something of its line, and what its trigger did. */
export function deleteTyped({ tr }: EditorState, start: number, end: number, trigger: Trigger): Transaction {
  tr.delete(start, end + typedLength(trigger));
  if (trigger === '\n') processLineBreak(tr, start, end);
  return tr;
}

/** Deletes a pattern within a line. Of the blanks that followed it, one stays. */
export const deleteWithin = (tr: Transaction, start: number, end: number, trigger: Trigger): Transaction =>
  tr.delete(start, end + Math.max(0, typedLength(trigger) - 1));

/**
 * Puts a block in place of a typed range. Text on its two sides stays on lines of its own; the caret goes
 * behind the block, where `needsLine` makes a line even without text.
 */
export function replaceTyped(
  { tr, schema }: EditorState,
  start: number,
  end: number,
  trigger: Trigger,
  block: Node,
  needsLine = true,
): { tr: Transaction; pos: number } | null {
  const $start = tr.doc.resolve(start);
  const line = $start.parent;
  const before = line.cut(0, $start.parentOffset);
  const after = line.content.cut(end + typedLength(trigger) - $start.start());
  const index = $start.index(-1);
  if (!$start.node(-1).canReplaceWith(index, index + 1, block.type)) return null;
  const blocks = before.content.size ? [before, block] : [block];
  // After Enter a new line stands below.
  const addsLine = trigger !== '\n' && (needsLine || after.size > 0);
  if (addsLine) blocks.push(schema.nodes.p.create(null, after));
  tr.replaceWith($start.before(), $start.after(), Fragment.from(blocks));
  const pos = $start.before() + (before.content.size ? before.nodeSize : 0);
  const below = pos + block.nodeSize;
  if (tr.doc.resolve(below).nodeAfter?.isTextblock) {
    tr.setSelection(TextSelection.create(tr.doc, below + 1));
  }
  return { tr, pos };
}
