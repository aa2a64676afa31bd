import { Fragment, type Mark, type Node } from 'prosemirror-model';
import { hasRole } from '../../base/schema/nodeRoles';
import { type TextEdit, textEdits } from '../../base/text/textEdits';

/** The selected words of a line, and what others have said of some of them. */
interface Line {
  text: string;
  remarks: { mark: Mark; from: number; to: number }[];
}

function linesIn(doc: Node, from: number, to: number): Line[] {
  const lines: Line[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock && node.content.size) lines.push({ text: '', remarks: [] });
    const line = lines.at(-1);
    if (!line || !node.isInline) return;
    const start = line.text.length;
    line.text += node.text?.slice(Math.max(from - pos, 0), to - pos) ?? ' ';
    for (const mark of node.marks)
      if (mark.type.name === 'comment') line.remarks.push({ mark, from: start, to: line.text.length });
  });
  return lines;
}

/** Where words of the old text stand in the new one, or those that have taken their place. */
function wordsAfter(edits: readonly TextEdit[], from: number, to: number): [from: number, to: number] {
  const first = edits.findLast(edit => edit.from <= from);
  const last = edits.findLast(edit => edit.from < to);
  return [
    first ? (from < first.to ? first.newFrom : from - first.to + first.newTo) : from,
    last ? (to <= last.to ? last.newTo : to - last.to + last.newTo) : to,
  ];
}

function withRemarks(line: Node, { text, remarks }: Line): Node {
  const { textContent } = line;
  if (!hasRole(line, 'line') || textContent.length !== line.content.size) return line;
  const edits = textEdits(text, textContent);
  return remarks.reduce(({ content }, { mark, ...words }) => {
    const [from, to] = wordsAfter(edits, words.from, words.to);
    const marked = content.cut(from, to).content.map(node => node.mark(mark.addToSet(node.marks)));
    return line.copy(content.cut(0, from).append(Fragment.fromArray(marked)).append(content.cut(to)));
  }, line);
}

/** Empty ones don't count. */
export const countLines = (nodes: readonly Node[]): number =>
  nodes.reduce(
    (count, node) => count + (node.isTextblock ? Math.sign(node.childCount) : countLines(node.children)),
    0,
  );

/**
 * What others have remarked on words is about those that take their place, where the answer has a line for each. Undo
 * takes away no remark: words that stay have none but their own.
 */
export function keepRemarks(answer: readonly Node[], doc: Node, from: number, to: number): readonly Node[] {
  const lines = linesIn(doc, from, to);
  if (countLines(answer) !== lines.length || !lines.some(({ remarks }) => remarks.length)) return answer;
  const take = (node: Node): Node => {
    if (node.isTextblock) return node.childCount ? withRemarks(node, lines.shift()!) : node;
    return node.isLeaf ? node : node.copy(Fragment.fromArray(node.children.map(take)));
  };
  return answer.map(take);
}
