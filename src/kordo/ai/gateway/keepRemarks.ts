import { Fragment, type Mark, type Node } from 'prosemirror-model';

interface Remark {
  mark: Mark;
  words: string;
}

/** What others have said of the words in each selected line. */
function remarksIn(doc: Node, from: number, to: number): Remark[][] {
  const lines: Remark[][] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock && node.content.size) lines.push([]);
    const words = node.text?.slice(Math.max(from - pos, 0), to - pos) ?? '';
    for (const mark of node.marks) {
      if (mark.type.name !== 'comment') continue;
      const known = lines.at(-1)?.find(remark => remark.mark.eq(mark));
      if (known) known.words += words;
      else lines.at(-1)?.push({ mark, words });
    }
  });
  return lines;
}

/** The remark is on the same words, or on the line if they aren't there any more. */
function withRemark(line: Node, { mark, words }: Remark): Node {
  const { content, textContent, type } = line;
  if (!type.allowsMarkType(mark.type) || textContent.length !== content.size) return line;
  const at = textContent.indexOf(words);
  const [from, to] = at < 0 ? [0, content.size] : [at, at + words.length];
  const marked = content.cut(from, to).content.map(node => node.mark(mark.addToSet(node.marks)));
  return line.copy(content.cut(0, from).append(Fragment.fromArray(marked)).append(content.cut(to)));
}

const countLines = (nodes: readonly Node[]): number =>
  nodes.reduce((count, node) => count + (node.isTextblock ? 1 : countLines(node.children)), 0);

/** An answer that takes the place of lines takes over, line by line, what others have remarked on these. */
export function keepRemarks(answer: readonly Node[], doc: Node, from: number, to: number): readonly Node[] {
  const remarks = remarksIn(doc, from, to);
  if (!remarks.flat().length) return answer;
  let left = countLines(answer);
  const take = (node: Node): Node => {
    if (node.isLeaf) return node;
    if (!node.isTextblock) return node.copy(Fragment.fromArray(node.children.map(take)));
    left--;
    // The last line has all that is left.
    return remarks
      .splice(0, left ? 1 : remarks.length)
      .flat()
      .reduce(withRemark, node);
  };
  return answer.map(take);
}
