import type { Mark, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';

/** What Enter parts from a task has a box, too. Where all words go there, their tick goes along. */
export function addNextBox(tr: Transaction, $from: ResolvedPos, marks?: readonly Mark[]): void {
  const checked = $from.parentOffset === 1 && !!$from.nodeAfter && !!$from.nodeBefore?.attrs.checked;
  if (checked) tr.setNodeAttribute($from.start(), 'checked', false);
  const { todo } = tr.doc.type.schema.nodes;
  tr.insert(tr.selection.$from.start(), todo.create({ checked }, null, marks));
}
