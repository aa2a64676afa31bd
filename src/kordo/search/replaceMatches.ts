import { Mark } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { editInPieces } from '../base/commands/editInPieces';
import { pickedCellAround } from '../base/tables/cellTypeInfo';
import { leaveText } from '../base/writer/leaveSelection';

/**
 * Puts a text in the place of matches that stand in their order: plain, or looking like what it replaces. What was selected
 * before may be one of them: one writes on behind it. A value that is picked, like a date or a level, isn't written over.
 */
export function replaceMatches(
  tr: Transaction,
  found: readonly { from: number; to: number }[],
  text: string,
  { keepsMarks }: { keepsMarks: boolean },
): void {
  const matches = found.filter(({ from }) => !pickedCellAround(tr.doc.resolve(from)));
  if (!matches.length) return;
  const whole = { from: matches[0].from, to: matches[matches.length - 1].to };
  editInPieces(tr, whole, (piece, { $from, $to }, offset) => {
    const { doc } = piece;
    const own = matches.filter(({ from }) => from >= offset + $from.pos && from < offset + $to.pos);
    for (const match of own.reverse()) {
      const [from, to] = [match.from - offset, match.to - offset];
      let marks: readonly Mark[] = (keepsMarks && doc.nodeAt(from)?.marks) || Mark.none;
      // What was said of a part of the words is about those that take their place.
      doc.nodesBetween(from, to, node => {
        for (const mark of node.marks) if (mark.type.name === 'comment') marks = mark.addToSet(marks);
      });
      piece.replaceWith(from, to, text ? doc.type.schema.text(text, marks) : []);
    }
  });
  leaveText(tr);
}
