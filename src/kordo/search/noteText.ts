import type { Node } from 'prosemirror-model';
import { leafText } from '../base/text/readableText';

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
  /** The blocks of foreign markup, whose text is no text of the document. */
  foreign: { pos: number; text: string }[];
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
  const foreign: NoteText['foreign'] = [];
  let length = 0;
  doc.descendants((node, pos, parent) => {
    const { text } = node;
    if (node.type.name === 'foreigncontent') foreign.push({ pos, text: leafText(node) });
    if (!text || !parent) return;
    runs.push({
      text,
      pos,
      startIndex: length,
      endIndex: length + text.length,
      wordOffsetInTextNode: 0,
      parent,
    });
    length += text.length;
  });
  return { text: runs.map(({ text }) => text).join(''), runs, foreign };
}

/** The index of the first run that passes a test which all later ones pass too. */
function firstRun(runs: readonly TextRun[], passes: (run: TextRun) => boolean): number {
  let low = 0;
  let high = runs.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (passes(runs[middle])) high = middle;
    else low = middle + 1;
  }
  return low;
}

/** Where a range of the note's text stands in the document. */
export function placeOf(
  runs: readonly TextRun[],
  [start, end]: [number, number],
): { from: number; to: number } {
  const first = runs[firstRun(runs, run => run.endIndex > start)];
  const last = runs[firstRun(runs, run => run.endIndex >= end)];
  return { from: first.pos + start - first.startIndex, to: last.pos + end - last.startIndex };
}

/** The runs that a range of the document touches. */
export const runsBetween = (runs: readonly TextRun[], from: number, to: number): TextRun[] =>
  runs.slice(
    firstRun(runs, ({ pos, text }) => pos + text.length > from),
    firstRun(runs, ({ pos }) => pos >= to),
  );
