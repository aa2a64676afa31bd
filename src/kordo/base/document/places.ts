import type { Node, ResolvedPos } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import { isList } from '../lists/lists';
import { pickedCellAround } from '../tables/cellTypeInfo';
import { blocksAround } from './findNodes';

/** Where the caret stands in text; null for every other selection. */
export function caretIn(selection: Selection): ResolvedPos | null {
  return selection instanceof TextSelection ? selection.$cursor : null;
}

export const isAtStart = ({ parentOffset }: ResolvedPos): boolean => parentOffset === 0;

export const isAtEnd = ({ parent, parentOffset }: ResolvedPos): boolean =>
  parentOffset === parent.content.size;

/** Text, a part of it or a caret, in one text block. */
export const isInOneTextblock = (selection: Selection): boolean =>
  selection instanceof TextSelection &&
  selection.$from.sameParent(selection.$to) &&
  selection.$from.parent.isTextblock;

/**
 * What is meant by a selection that begins with a task's line, by who writes there and by a tool for words: nothing shows
 * that its box is selected, too. Nor does a caret that a key has led to the line's start mean words in front of the box.
 */
export function besideBox(selection: Selection): Selection {
  const { $from, from, to, empty } = selection;
  const hasWords = empty ? isAtStart($from) : to > from + 1;
  if (!hasWords || $from.nodeAfter?.type.name !== 'todo') return selection;
  return TextSelection.create($from.doc, from + 1, Math.max(from + 1, to));
}

/** Whether a block's first text can go on in the line before: not out of a table, nor past a picture. */
export const startsWithLine = (block: Node | null): boolean =>
  !!block && (block.isTextblock ? !block.type.spec.isolating : isList(block));

/** A line that changes its kind, or goes into a box or a list, is drawn anew. */
export const kindOfLine = ($place: ResolvedPos): string =>
  blocksAround($place)
    .map(({ type, attrs }) => type.name + attrs.level)
    .join();

/** What goes over the edge of a text block; the web view may delete within a line as it likes. */
export const leavesLine = (selection: Selection, isAtEdge: typeof isAtStart): boolean => {
  const $caret = caretIn(selection);
  return $caret ? isAtEdge($caret) : !isInOneTextblock(selection);
};

/** Past the tables whose next cell takes no letters. */
function nextText($place: ResolvedPos, side: 1 | -1): Selection | null {
  const text = Selection.findFrom($place, side, true);
  const table = text && pickedCellAround(text.$head)?.table;
  if (!table) return text;
  return nextText($place.doc.resolve(table.pos + (side > 0 ? table.node.nodeSize : 0)), side);
}

/** The nearest text to write in on one side of a place, or on the other where there is none. */
export const textBeside = ($place: ResolvedPos, side: 1 | -1 = 1): Selection | null =>
  nextText($place, side) ?? nextText($place, side > 0 ? -1 : 1);

/** Where one writes on once a block was selected: behind a chip, at the end of its own text, or else in that beside it. */
export function textAfterBlock(selection: Selection): Selection | null {
  if (!(selection instanceof NodeSelection)) return null;
  const { node, $to } = selection;
  return node.isInline ? new TextSelection($to) : textBeside($to, node.isAtom ? 1 : -1);
}
