import type { Node } from 'prosemirror-model';

/** A text node, and where its text lies in that of the whole note. */
export interface TextRun {
  text: string;
  pos: number;
  startIndex: number;
  endIndex: number;
  wordOffsetInTextNode: 0;
  parent: Node;
}

export interface TextBlock {
  node: Node;
  pos: number;
  /** Where its text begins in `lines`. */
  start: number;
}

export interface NoteText {
  /** All text of the note, with nothing between its blocks. */
  text: string;
  runs: TextRun[];
  /** The same text with a line break after each block. */
  lines: string;
  blocks: TextBlock[];
  blockNodes: Node[];
}

/** A document never changes, and a find bar searches the same one at every letter. */
const known = new WeakMap<Node, NoteText>();

export function noteTextOf(doc: Node): NoteText {
  const noteText = known.get(doc) ?? readText(doc);
  known.set(doc, noteText);
  return noteText;
}

function readText(doc: Node): NoteText {
  const runs: TextRun[] = [];
  const blocks: TextBlock[] = [];
  const texts: string[] = [];
  const lines: string[] = [];
  let length = 0;
  const visit = (node: Node, start: number) => {
    let pos = start;
    for (const child of node.children) {
      const { text } = child;
      if (text) {
        const endIndex = length + text.length;
        runs.push({ text, pos, startIndex: length, endIndex, wordOffsetInTextNode: 0, parent: node });
        texts.push(text);
        lines.push(text);
        length = endIndex;
      } else if (!child.isLeaf) {
        if (child.isTextblock) blocks.push({ node: child, pos, start: length + blocks.length });
        visit(child, pos + 1);
        if (child.isTextblock) lines.push('\n');
      }
      pos += child.nodeSize;
    }
  };
  visit(doc, 0);
  return {
    text: texts.join(''),
    runs,
    lines: lines.join(''),
    blocks,
    blockNodes: blocks.map(({ node }) => node),
  };
}

/** The first run that reaches past an offset. */
export function runAt(runs: readonly TextRun[], offset: number): number {
  let low = 0;
  let high = runs.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (runs[middle].endIndex <= offset) low = middle + 1;
    else high = middle;
  }
  return low;
}
