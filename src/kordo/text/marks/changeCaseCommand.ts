import { Fragment, type Node } from 'prosemirror-model';
import { type SelectionRange, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { letterCases } from '../../../common/text/letterCases';
import type { CommandModule } from '../../base/commands/commandModule';
import { lendSelection } from '../../base/writer/lendSelection';

/**
 * What words are made of: the letters of Unicode 6.3 inside the Basic Multilingual Plane, however new the
 * browser's own tables are. First what became a letter later, then the two that no longer are.
 */
const later =
  '\\u037F\\u0528-\\u052F\\u0560\\u0588\\u05EF\\u0860-\\u086A\\u0870-\\u0887\\u0889-\\u088F\\u08A1\\u08AD-\\u08C9\\u0978\\u0980\\u09FC\\u0AF9\\u0C34\\u0C5A\\u0C5C\\u0C5D\\u0C80\\u0CDC\\u0CDD\\u0D04\\u0D54-\\u0D56\\u0D5F\\u0E86\\u0E89\\u0E8C\\u0E8E-\\u0E93\\u0E98\\u0EA0\\u0EA8\\u0EA9\\u0EAC\\u13F5\\u13F8-\\u13FD\\u16F1-\\u16F8\\u170D\\u171F\\u1878\\u191D\\u191E\\u19B0-\\u19C0\\u19C8\\u19C9\\u1B4C\\u1C80-\\u1C8A\\u1C90-\\u1CBA\\u1CBD-\\u1CBF\\u1CF2\\u1CF3\\u1CFA\\u2C2F\\u2C5F\\u312E\\u312F\\u31BB-\\u31BF\\u4DB6-\\u4DBF\\u9FCD-\\u9FFF\\uA698-\\uA69D\\uA78F\\uA794-\\uA79F\\uA7AB-\\uA7DC\\uA7F1-\\uA7F7\\uA8FD\\uA8FE\\uA9E0-\\uA9E4\\uA9E6-\\uA9EF\\uA9FA-\\uA9FE\\uAA7E\\uAA7F\\uAB30-\\uAB5A\\uAB5C-\\uAB69\\uAB70-\\uABBF\\u{10000}-\\u{10FFFF}';

const letters = `(?:(?![${later}])[\\p{L}\\u1885\\u1886])+`;

/** An accent that is stored apart parts no word, nor does the apostrophe of "don't" and "we'll". */
const wordPattern = new RegExp(`${letters}(?:\\p{M}+${letters}|['’]\\p{L}{1,2}(?!\\p{L}))*`, 'gu');

interface Extent {
  from: number;
  to: number;
}

/** A line of text with the words in it to convert, as offsets in the line. */
interface Line {
  block: Node;
  start: number;
  words: Extent[];
}

/** The whole words that the range touches; at a caret, the one it stands in or right before. */
function* linesIn(doc: Node, { $from, $to }: SelectionRange): Generator<Line> {
  const caret = $from.pos === $to.pos;
  if (caret && !$from.textOffset) return;
  const lines: Line[] = [];
  doc.nodesBetween($from.pos, caret ? $to.pos + 1 : $to.pos, (block, pos) => {
    if (block.isTextblock) lines.push({ block, start: pos + 1, words: [] });
    return !block.isTextblock;
  });
  for (const { block, start } of lines) {
    // Something inline that isn't text takes one position and ends a word.
    const text = block.textBetween(0, block.content.size, undefined, '\ufffc');
    const words = Array.from(text.matchAll(wordPattern), match => ({
      from: match.index,
      to: match.index + match[0].length,
    })).filter(
      ({ from, to }) => start + to > $from.pos && (caret ? start + from <= $to.pos : start + from < $to.pos),
    );
    if (words.length) yield { block, start, words };
  }
}

/**
 * The line's content with its words converted, each text node keeping its marks. Where a word's length changes
 * ("ß" becomes "SS"), the last of its nodes takes what is over.
 */
function convertLine({ block, words }: Line, convert: (word: string) => string): Fragment {
  const text = block.textBetween(0, block.content.size, undefined, '\ufffc');
  const pieces: Node[] = [];
  let next = 0;
  block.forEach((node, offset) => {
    if (!node.isText) {
      pieces.push(node);
      return;
    }
    const end = offset + node.nodeSize;
    let result = '';
    let at = offset;
    while (next < words.length && words[next].from < end) {
      const { from, to } = words[next];
      const start = Math.max(from, offset);
      const endsHere = to <= end;
      const converted = convert(text.slice(from, to)).slice(start - from, endsHere ? undefined : end - from);
      result += text.slice(at, start) + converted;
      at = Math.min(to, end);
      if (!endsHere) break;
      next++;
    }
    result += text.slice(at, end);
    if (result) pieces.push(block.type.schema.text(result, node.marks));
  });
  return Fragment.fromArray(pieces);
}

export const changeCaseCommand: CommandModule = {
  execCommand({ name, state: { doc, selection, tr }, dispatch, view }) {
    const { ranges } = selection;
    if (!dispatch) return ranges.some(range => !linesIn(doc, range).next().done);
    const found = ranges.map(range => [...linesIn(doc, range)]).filter(lines => lines.length);
    if (!found.length) return false;
    const extents = found.map(lines => {
      const from = tr.mapping.map(lines[0].start + lines[0].words[0].from);
      let to = from;
      for (const line of lines) {
        const { block, words } = line;
        const content = convertLine(line, letterCases[name as keyof typeof letterCases]);
        const start = tr.mapping.map(line.start);
        // What follows the last word hasn't changed.
        to = start + content.size - (block.content.size - words[words.length - 1].to);
        const end = start + words[words.length - 1].to;
        if (!content.eq(block.content))
          tr.replaceWith(start + words[0].from, end, content.cut(words[0].from, to - start));
      }
      return { from, to, later: tr.steps.length };
    });
    const converted = extents.map(({ from, to, later }) => {
      const rest = tr.mapping.slice(later);
      return { $from: tr.doc.resolve(rest.map(from)), $to: tr.doc.resolve(rest.map(to)) };
    });
    // Cells stay selected, so that what comes next goes for all of them, too.
    if (!(selection instanceof CellSelection))
      tr.setSelection(new TextSelection(converted[0].$from, converted[0].$to));
    dispatch(tr);
    // Nobody has chosen the word around a caret: one writes on in it, and not over it.
    if (selection.empty) lendSelection(view, TextSelection.create(view.state.doc, selection.from));
    return true;
  },
};
