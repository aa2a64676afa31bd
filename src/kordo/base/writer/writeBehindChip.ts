import type { Mark } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';

/**
 * Puts the caret behind a date or locked text. Such a chip has no format: one writes on in that of the text before it, or
 * in the given one. A link or comment stays on its own words.
 */
export function writeBehindChip(
  tr: Transaction,
  chip: number,
  marks: readonly Mark[] = tr.doc.resolve(chip).marks(),
): Transaction {
  const kept = marks.filter(({ type }) => type.spec.inclusive !== false);
  return tr.setSelection(TextSelection.create(tr.doc, chip + 1)).ensureMarks(kept);
}
