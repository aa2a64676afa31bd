import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { LentCells } from '../../base/tables/LentCells';
import type { Stretch } from '../../base/text/textEdits';

/** Lines have come into the middle of one: what stood behind that place has left it, though they may end alike. */
interface PartedLine {
  line: Node;
  at: number;
}

/** What somebody has done at the caret. Two documents alone don't tell which of two equal letters is the new one. */
export interface ChangeAtCaret {
  $caret: ResolvedPos;
  /** What was selected in the caret's line, and is typed over. */
  selected?: Stretch;
  parted?: PartedLine;
  /** Where in another line that stood which is behind the caret now. */
  $rest?: ResolvedPos;
}

/** What was selected in the line in which the caret is now: all that follows, if the next line was too. */
function selectedInLine(selection: Selection, $caret: ResolvedPos): Stretch | undefined {
  const { $from, $to, empty } = selection;
  if (empty || selection instanceof LentCells) return;
  const start = $caret.start();
  const { parentOffset: from } = $from;
  const { parentOffset: to } = $to;
  if ($from.parent.isTextblock && $from.start() === start)
    return { from, to: $from.sameParent($to) ? to : Number.POSITIVE_INFINITY };
  if ($to.parent.isTextblock) {
    // What was typed stands in the last of the selected lines.
    const behind = ($pos: ResolvedPos) => $pos.doc.content.size - $pos.end();
    return behind($to) === behind($caret) ? { from: 0, to } : undefined;
  }
  // A cell, or whole lines.
  if ($from.pos >= start || $to.pos <= start) return;
  const { parent, parentOffset } = $from.doc.resolve(start);
  return parent.isTextblock && !parentOffset ? { from: 0, to: parent.content.size } : undefined;
}

const restOf = ({ parent, parentOffset }: ResolvedPos) => parent.content.cut(parentOffset);

function partedLine({ $from, $to }: Selection, $caret: ResolvedPos): PartedLine | undefined {
  if ($from.pos >= $caret.start() || !$from.parent.inlineContent || !$to.parent.inlineContent) return;
  const $start = $caret.doc.resolve($from.pos);
  const isParted = $start.start() === $from.start() && restOf($to).eq(restOf($caret));
  return isParted ? { line: $start.parent, at: $from.parentOffset } : undefined;
}

/** Who deletes, or writes, from one line into another has the rest of that at the caret. */
function restAtCaret({ $from, $to }: Selection, $caret: ResolvedPos): ResolvedPos | undefined {
  const isRest = !$from.sameParent($to) && $to.parent.isTextblock && restOf($to).eq(restOf($caret));
  return isRest && $to.parentOffset < $to.parent.content.size ? $to : undefined;
}

export function changeAtCaret(
  before: Selection | undefined,
  { $head: $caret, empty }: Selection,
): ChangeAtCaret {
  if (!before) return { $caret };
  return {
    $caret,
    // What stays selected was formatted or commented, and nothing typed over it.
    selected: empty ? selectedInLine(before, $caret) : undefined,
    parted: partedLine(before, $caret),
    $rest: restAtCaret(before, $caret),
  };
}
