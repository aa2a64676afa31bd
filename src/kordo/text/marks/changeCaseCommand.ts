import { Fragment, type Node } from 'prosemirror-model';
import { type SelectionRange, TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { letters } from './letters';

const wordPattern = new RegExp(letters, 'gu');

const conversions: { [command: string]: (word: string) => string } = {
  lowercase: word => word.toLocaleLowerCase(),
  uppercase: word => word.toLocaleUpperCase(),
  capitalize: word => word.charAt(0).toLocaleUpperCase() + word.slice(1).toLocaleLowerCase(),
};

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
  execCommand({ name, state: { doc, selection, tr }, dispatch }) {
    const { ranges } = selection;
    if (!dispatch) return ranges.some(range => !linesIn(doc, range).next().done);
    const found = ranges.map(range => [...linesIn(doc, range)]).filter(lines => lines.length);
    if (!found.length) return false;
    const extents = found.map(lines => {
      const from = tr.mapping.map(lines[0].start + lines[0].words[0].from);
      let to = from;
      for (const line of lines) {
        const { block, words } = line;
        const content = convertLine(line, conversions[name]);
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
    const next = new TextSelection(converted[0].$from, converted[0].$to);
    // In a selection of table cells, what comes next goes for the words of all of them.
    if (converted.length > 1) Object.assign(next, { ranges: converted });
    dispatch(tr.setSelection(next));
    return true;
  },
};
