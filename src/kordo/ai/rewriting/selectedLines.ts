import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { blocksAround } from '../../base/document/findNodes';
import { hasRole } from '../../base/schema/nodeRoles';
import type { Range } from './meantText';

/** The lines that the assistant has read, and those of its answer, each with what it stands in. */

export interface OldLine extends Range {
  line: Node;
  $line: ResolvedPos;
}

export interface NewLine {
  line: Node;
  around: string;
  isDone: boolean;
  /** It stands in an item, below the line of that. */
  isBelow: boolean;
}

export const hasBox = ({ firstChild }: Node): boolean => firstChild?.type.name === 'todo';

/** Where the words of a line begin. */
export const startOfWords = (line: Node, pos: number): number => pos + (hasBox(line) ? 2 : 1);

/** In an answer, a task is an item with bullets. */
export const kindOf = (list?: Node | null): string =>
  list?.type.name === 'todolist' ? 'ul' : (list?.type.name ?? '');

/** The lines of which words are selected: the assistant has read these. */
export function selectedLines({ $from, from, to }: Selection): OldLine[] {
  const { doc } = $from;
  const lines: OldLine[] = [];
  doc.nodesBetween(from, to, (line, pos) => {
    if (!line.isTextblock) return;
    const start = Math.max(from, startOfWords(line, pos));
    const end = Math.min(to, pos + 1 + line.content.size);
    if (start < end && doc.textBetween(start, end, '', ' ').trim())
      lines.push({ start, end, line, $line: doc.resolve(pos) });
  });
  return lines;
}

/** What is around a line; a cell has its place in that, and the first row of an answer's table is always its head. */
const partOf = (node: Node, index: number): string =>
  hasRole(node, 'row', 'cell') ? ` ${node.type.name.replace('th', 'td')}${index}` : ` ${kindOf(node)}`;

export function answeredLines(answer: readonly Node[], around = '', isDone = false): NewLine[] {
  return answer.flatMap((node, i) => {
    if (node.isTextblock && !node.childCount) return [];
    const isBelow = i > 0 && around.endsWith(' li');
    if (node.isTextblock || node.isLeaf) return { line: node, around, isDone: isDone && !isBelow, isBelow };
    return answeredLines(node.children, around + partOf(node, i), isDone || !!node.attrs.checked);
  });
}

/** The assistant knows nothing of callouts. */
export const aroundOf = ({ line, $line }: OldLine): string =>
  blocksAround($line)
    .map((node, i) => (node.type.name === 'callout' ? '' : partOf(node, $line.index(i))))
    .join('') + (hasBox(line) ? ' ul li' : '');

export const texts = (lines: readonly { line: Node }[]): string[] =>
  lines.map(({ line }) => line.textContent);

export const isItem = ({ line, $line }: OldLine): boolean => hasBox(line) || hasRole($line.parent, 'item');
export const isTask = ({ line, $line }: OldLine): boolean =>
  hasBox(line) || ($line.depth > 1 && $line.node(-1).type.name === 'todolist');
export const isDone = ({ line, $line }: OldLine): boolean =>
  !!(hasBox(line) ? line.firstChild : $line.parent)?.attrs.checked;

export const isWhole = ({ start, end, line, $line }: OldLine): boolean =>
  start <= startOfWords(line, $line.pos) && end === $line.pos + line.nodeSize - 1;
