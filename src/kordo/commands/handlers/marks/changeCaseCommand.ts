import type { Node } from 'prosemirror-model';
import { type SelectionRange, TextSelection, type Transaction } from 'prosemirror-state';
import type { CommandModule } from '../../../base/commands/commandModule';
import { letters } from './letters';

const words = new RegExp(letters, 'gu');

const conversions: { [command: string]: (word: string) => string } = {
  lowercase: word => word.toLocaleLowerCase(),
  uppercase: word => word.toLocaleUpperCase(),
  capitalize: word => word.charAt(0).toLocaleUpperCase() + word.slice(1).toLocaleLowerCase(),
};

interface Extent {
  from: number;
  to: number;
}

/** The whole words that the range touches; at a caret, the one it stands in or right before. */
function* wordsIn(doc: Node, { $from, $to }: SelectionRange): Generator<Extent> {
  const caret = $from.pos === $to.pos;
  if (caret && !$from.textOffset) return;
  const blocks: [Node, number][] = [];
  doc.nodesBetween($from.pos, caret ? $to.pos + 1 : $to.pos, (node, pos) => {
    if (node.isTextblock) blocks.push([node, pos + 1]);
    return !node.isTextblock;
  });
  for (const [block, start] of blocks) {
    // Something inline that isn't text takes one position and ends a word.
    const text = block.textBetween(0, block.content.size, undefined, '\ufffc');
    for (const match of text.matchAll(words)) {
      const from = start + match.index;
      const to = from + match[0].length;
      if (to > $from.pos && (caret ? from <= $to.pos : from < $to.pos)) yield { from, to };
    }
  }
}

/**
 * Converts a word, each of its text nodes keeping its marks. Where the word's length changes ("ß" becomes
 * "SS"), the last of them takes what is over.
 */
function convertWord(tr: Transaction, { from, to }: Extent, convert: (word: string) => string): void {
  const start = tr.mapping.map(from, 1);
  const end = start + to - from;
  const parts: { pos: number; node: Node }[] = [];
  tr.doc.nodesBetween(start, end, (node, pos) => {
    const cut = Math.max(start - pos, 0);
    if (node.isText)
      parts.unshift({ pos: pos + cut, node: node.cut(cut, Math.min(end - pos, node.nodeSize)) });
  });
  let converted = convert(tr.doc.textBetween(start, end));
  for (const { pos, node } of parts) {
    const text = converted.slice(pos - start);
    converted = converted.slice(0, pos - start);
    if (text === node.text) continue;
    tr.replaceWith(pos, pos + node.nodeSize, text ? tr.doc.type.schema.text(text, node.marks) : []);
  }
}

export const changeCaseCommand: CommandModule = {
  execCommand(name, _value, { doc, selection, tr }, dispatch) {
    const { ranges } = selection;
    if (!dispatch) return ranges.some(range => !wordsIn(doc, range).next().done);
    const found = ranges.map(range => [...wordsIn(doc, range)]).filter(extents => extents.length);
    if (!found.length) return false;
    for (const word of found.flat()) convertWord(tr, word, conversions[name]);
    const converted = found.map(extents => ({
      $from: tr.doc.resolve(tr.mapping.map(extents[0].from, -1)),
      $to: tr.doc.resolve(tr.mapping.map(extents[extents.length - 1].to, 1)),
    }));
    const next = new TextSelection(converted[0].$from, converted[0].$to);
    // In a selection of table cells, what comes next goes for the words of all of them.
    if (converted.length > 1) Object.assign(next, { ranges: converted });
    dispatch(tr.setSelection(next));
    return true;
  },
};
