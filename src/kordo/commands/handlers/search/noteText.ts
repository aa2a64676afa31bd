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

export interface NoteText {
  /** All text of the note, with nothing between its blocks. */
  text: string;
  runs: TextRun[];
  blocks: { node: Node; pos: number }[];
}

export function noteTextOf(doc: Node): NoteText {
  const runs: TextRun[] = [];
  const blocks: NoteText['blocks'] = [];
  const texts: string[] = [];
  let length = 0;
  const visit = (node: Node, start: number) => {
    let pos = start;
    for (const child of node.children) {
      const { text } = child;
      if (text) {
        const endIndex = length + text.length;
        runs.push({ text, pos, startIndex: length, endIndex, wordOffsetInTextNode: 0, parent: node });
        texts.push(text);
        length = endIndex;
      } else if (!child.isLeaf) {
        if (child.isTextblock) blocks.push({ node: child, pos });
        visit(child, pos + 1);
      }
      pos += child.nodeSize;
    }
  };
  visit(doc, 0);
  return { text: texts.join(''), runs, blocks };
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
