/*
 * Pairs the text lines of the selected cells with the answer's paragraphs by their order, and
 * gives for each the range to replace and its new words. It answers undefined unless the two match
 * one to one, and `replaceByAnswer` then puts the answer below instead.
 */
import type { Node } from 'prosemirror-model';
import type { CellSelection } from 'prosemirror-tables';
import { hasRole } from '../../base/schema/nodeRoles';
import { findSmartTable } from '../../base/tables/tableFinders';
import { keepMarks } from './keepMarks';
import type { Range } from './meantText';
import type { Line } from './rewrittenLines';
import { startOfWords } from './selectedLines';

/** An answer with a line for each of those in the selected cells, as a translation has, is about their words alone. */
export function rewrittenCells(
  answer: readonly Node[],
  { $from, ranges }: CellSelection,
): Line[] | undefined {
  const { doc } = $from;
  const news = answer.filter(({ childCount }) => childCount);
  const olds: Range[] = [];
  let isText = !findSmartTable($from) && news.every(({ type }) => type.name === 'p');
  // Lines are paired by index, so cells must go in document order, which the ranges of a cell
  // selection needn't have. The copy leaves the selection's own array as it is.
  for (const cell of [...ranges].sort((a, b) => a.$from.pos - b.$from.pos))
    doc.nodesBetween(cell.$from.pos, cell.$to.pos, (node, pos) => {
      // Blank lines don't count, just as childless nodes of the answer were dropped above.
      if (!node.isTextblock || !node.textContent.trim()) return;
      isText &&= hasRole(node, 'line');
      const start = startOfWords(node, pos);
      olds.push({ start, end: pos + 1 + node.content.size });
    });
  if (!isText || !olds.length || olds.length !== news.length) return;
  return olds.map(({ start, end }, i) => {
    const [{ content: words }] = keepMarks([news[i]], doc, start, end);
    return { start, end, words };
  });
}
