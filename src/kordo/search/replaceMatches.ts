import { Mark, type Node } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import { StepMap } from 'prosemirror-transform';
import { editInPieces, pieces } from '../base/commands/editInPieces';
import { pickedCellAround } from '../base/tables/cellTypeInfo';
import { leaveText } from '../base/writer/leaveSelection';

interface Change {
  from: number;
  to: number;
  content: readonly Node[];
}

/** The changes of each line, from the last one. */
function byLine(doc: Node, changes: readonly Change[]): Change[][] {
  const lines = new Map<number, Change[]>();
  for (const change of changes) {
    const start = doc.resolve(change.from).start();
    if (!lines.get(start)?.push(change)) lines.set(start, [change]);
  }
  return [...lines.values()].reverse();
}

/** Each step keeps a copy of its line's text: thousands in long code would take all memory. */
function changeAtOnce(tr: Transaction, changes: readonly Change[]): void {
  const $first = tr.doc.resolve(changes[0].from);
  const start = $first.start();
  const { content } = $first.parent;
  const nodes: Node[] = [];
  let end = changes[0].from;
  for (const change of changes) {
    nodes.push(...content.cut(end - start, change.from - start).content, ...change.content);
    end = change.to;
  }
  tr.replaceWith(changes[0].from, end, nodes);
}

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
  const { selection } = tr;
  let isAtOnce = false;
  editInPieces(tr, whole, (piece, { $from, $to }, offset) => {
    const { doc } = piece;
    const own = matches.filter(({ from }) => from >= offset + $from.pos && from < offset + $to.pos);
    const changes = own.map(match => {
      const [from, to] = [match.from - offset, match.to - offset];
      let marks: readonly Mark[] = (keepsMarks && doc.nodeAt(from)?.marks) || Mark.none;
      // What was said of a part of the words is about those that take their place.
      doc.nodesBetween(from, to, node => {
        for (const mark of node.marks) if (mark.type.name === 'comment') marks = mark.addToSet(marks);
      });
      return { from, to, content: text ? [doc.type.schema.text(text, marks)] : [] };
    });
    for (const line of byLine(doc, changes)) {
      if (line.length > pieces.length) {
        changeAtOnce(piece, line);
        isAtOnce = true;
      } else for (const { from, to, content } of line.reverse()) piece.replaceWith(from, to, content);
    }
  });
  if (isAtOnce && selection instanceof TextSelection) {
    const map = new StepMap(matches.flatMap(({ from, to }) => [from, to - from, text.length]));
    const [anchor, head] = [selection.anchor, selection.head].map(pos => tr.doc.resolve(map.map(pos)));
    tr.setSelection(TextSelection.between(anchor, head));
  }
  leaveText(tr);
}
