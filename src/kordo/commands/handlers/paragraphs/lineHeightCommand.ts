/*
 * Sets or clears the line height of the selected paragraphs and reports the one in force. The
 * height is kept not on the paragraph but as an abbr mark over its text, which is why both
 * directions work with text.
 */
import type { Node } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import type { CommandModule } from '../../../base/commands/commandModule';
import { lineHeightOfText, takesLineHeight } from '../../../base/utils/lineHeightMarks';

export const defaultLineHeight = '1.65';

function eachParagraph({ ranges }: Selection, visit: (paragraph: Node, pos: number) => boolean): boolean {
  let found = false;
  let goOn = true;
  for (const { $from, $to } of ranges) {
    $from.doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
      if (goOn && takesLineHeight(node, parent)) {
        found = true;
        // A visitor that returns false ends the walk for the remaining ranges too.
        goOn = visit(node, pos);
      }
      return goOn && !node.isTextblock;
    });
  }
  return found;
}

export const lineHeightCommand: CommandModule = {
  execCommand(_name, value, { selection, schema, tr }, dispatch) {
    const { abbr } = schema.marks;
    // No value, "1.65" and "1.650" all mean the default, which is stored as no mark.
    const resets = !value || Number(value) === Number(defaultLineHeight);
    const found = eachParagraph(selection, ({ content }, pos) => {
      // One matching paragraph settles a dry run.
      if (!dispatch) return false;
      const from = pos + 1;
      const to = from + content.size;
      tr.removeMark(from, to, abbr);
      if (!resets) tr.addMark(from, to, abbr.create({ lang: 'lineHeight', style: `line-height: ${value};` }));
      return true;
    });
    if (found) dispatch?.(tr);
    return found;
  },
  queryCommandValue(_name, _value, { selection }) {
    const { $from, empty } = selection;
    let height: string | null = null;
    for (const range of selection.ranges) {
      $from.doc.nodesBetween(range.$from.pos, range.$to.pos, node => {
        // The first height found wins, even when the selection mixes several.
        height ??= lineHeightOfText(node)[1];
        return height === null;
      });
    }
    // A caret at the edge of a text may meet no text node in its range, so its neighbours are
    // asked, the one before it first.
    if (empty) height ??= lineHeightOfText($from.nodeBefore)[1] ?? lineHeightOfText($from.nodeAfter)[1];
    return height ?? defaultLineHeight;
  },
};
