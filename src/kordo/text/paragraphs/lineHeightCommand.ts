/*
 * Sets and reads line height, which is kept as an abbr mark on text rather than as an attribute of
 * the paragraph. The command checks the value, looks for a paragraph that takes a height, and then
 * changes the marks piece by piece. The query looks at stored marks, then at the selected text,
 * then at the caret's neighbours.
 */
import type { Node } from 'prosemirror-model';
import type { SelectionRange } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { editSelection } from '../../base/commands/editInPieces';
import { findLineHeightMark, lineHeightOfText, takesLineHeight } from '../../base/document/lineHeightMarks';

export const defaultLineHeight = '1.65';

function eachParagraph(
  ranges: readonly SelectionRange[],
  visit: (paragraph: Node, pos: number) => boolean,
): boolean {
  let found = false;
  let goOn = true;
  for (const { $from, $to } of ranges) {
    $from.doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
      if (goOn && takesLineHeight(node, parent)) {
        found = true;
        goOn = visit(node, pos);
      }
      return goOn && !node.isTextblock;
    });
  }
  return found;
}

export const lineHeightCommand: CommandModule<string | number> = {
  execCommand({ value, state: { selection, schema, tr }, dispatch }) {
    // Lets '2' and '1.5' through but not '1.' or '2px'. A missing value passes, as it means the
    // default.
    if (value && !/^\d+(\.\d+)?$/.test(String(value))) return false;
    const { abbr } = schema.marks;
    // Compared as numbers, so '1.650' is the default too, which is written as no mark at all.
    const isDefault = !value || Number(value) === Number(defaultLineHeight);
    const mark = isDefault ? null : abbr.create({ lang: 'lineHeight', style: `line-height: ${value};` });
    const found = eachParagraph(selection.ranges, () => false);
    if (!found || !dispatch) return found;
    editSelection(tr, (piece, range) =>
      eachParagraph([range], ({ content }, pos) => {
        // A paragraph at 4 with the text 'ab' has its content from 5 to 7.
        const [from, to] = [pos + 1, pos + 1 + content.size];
        piece.removeMark(from, to, abbr);
        if (mark) piece.addMark(from, to, mark);
        return true;
      }),
    );
    // An empty line takes it with the first text.
    if (selection.empty && !selection.$from.parent.content.size) {
      if (mark) tr.addStoredMark(mark);
      else tr.removeStoredMark(abbr);
    }
    dispatch(tr);
    return true;
  },
  queryCommandValue({ state: { selection, storedMarks, schema } }) {
    const { $from, empty } = selection;
    const stored = empty && findLineHeightMark(storedMarks ?? []);
    if (stored) return lineHeightOfText(schema.text(' ', [stored]))[1];
    let height: string | null = null;
    for (const range of selection.ranges) {
      $from.doc.nodesBetween(range.$from.pos, range.$to.pos, node => {
        height ??= lineHeightOfText(node)[1];
        return height === null;
      });
    }
    // nodesBetween passes over text that merely touches the caret, as at the end of a line, so
    // both neighbours are asked here.
    if (empty) height ??= lineHeightOfText($from.nodeBefore)[1] ?? lineHeightOfText($from.nodeAfter)[1];
    return height ?? defaultLineHeight;
  },
};
