import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { innermostList, isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { hasBox } from './keepItems';
import { countLines } from './keepMarks';
import { endsAbove, type Range } from './meantText';

/** What an answer becomes in place of selected lines: the assistant knows nothing of their kinds. */

const isLine = (node: Node) => hasRole(node, 'line');

export interface Line extends Range {
  words: Fragment;
}

/** Code that an answer repeats stays as it is: read as plain text, it would come back as lines without their indent. */
export function withCode(answer: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const textOf = (nodes: readonly Node[]) =>
    nodes
      .flatMap(({ textContent }) => textContent.split('\n'))
      .map(line => line.trim())
      .filter(Boolean);
  let nodes = answer;
  $from.doc.nodesBetween(from, to, code => {
    if (!hasRole(code, 'code')) return !code.isTextblock;
    const text = textOf([code]);
    // It comes as a block of code, or as a line for each of its own.
    for (const size of text.length ? [1, text.length] : []) {
      const at = nodes.findIndex((_, i) => textOf(nodes.slice(i, i + size)).join('\n') === text.join('\n'));
      if (at < 0) continue;
      nodes = [...nodes.slice(0, at), code, ...nodes.slice(at + size)];
      break;
    }
    return false;
  });
  return nodes;
}

/** What an answer has rewritten line by line stays what it is: items, tasks, headings, indented lines and cells. */
export function rewrittenLines(answer: readonly Node[], { $from, from, to }: Selection): Line[] | undefined {
  const { doc } = $from;
  const news = answer.filter(({ childCount }) => childCount);
  const lines: Line[] = [];
  let isText = answer.every(node => node.type.name === 'p' || hasRole(node, 'code'));
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type.name === 'smarttable') isText = false;
    if (!isText || !node.isTextblock) return isText;
    const box = hasBox(node) ? 1 : 0;
    const [start, end] = [Math.max(from, pos + 1 + box), Math.min(to, pos + 1 + node.content.size)];
    if (start >= end || !doc.textBetween(start, end, '', ' ').trim()) return false;
    const next = news[lines.length];
    isText = next === node || (isLine(node) && isLine(next));
    lines.push({ start, end, words: next?.content ?? Fragment.empty });
    return false;
  });
  return isText && lines.length > 0 && lines.length === news.length ? lines : undefined;
}

/** What an answer with more or fewer lines repeats. */
function findOld(line: Node, olds: readonly Node[]): Node | undefined {
  const wordsOf = ({ textContent }: Node) => textContent.toLowerCase().replace(/[\s\p{P}]+/gu, '');
  return olds.find(old => wordsOf(old) === wordsOf(line));
}

/** Tasks that an answer only puts in another order take their ticks along. */
export function moveTicks(tr: Transaction, lines: readonly Line[]): void {
  const { doc } = tr;
  const olds = lines.map(({ start, end }) => {
    const $start = doc.resolve(start);
    const pos = hasBox($start.parent) ? $start.start() : $start.depth > 1 ? $start.before(-1) : 0;
    return { text: doc.textBetween(start, end), pos, checked: doc.nodeAt(pos)?.attrs.checked };
  });
  const news = lines.map(({ words }) => words.textBetween(0, words.size));
  const areMoved = news.every(text => olds.some(old => old.text === text));
  if (!areMoved || olds.some(({ checked }) => checked === undefined)) return;
  for (const [i, { pos, text, checked }] of olds.entries()) {
    const old = olds.find(other => other.text === news[i])!;
    if (text !== news[i] && old.checked !== checked) tr.setNodeAttribute(pos, 'checked', old.checked);
  }
}

/** Lines that take the place of several items are items, too, be they more or fewer: all would be lines of the first. */
export function asItems(lines: readonly Node[], { $from, $to }: Selection): readonly Node[] {
  const list = innermostList($from);
  const areItems = list !== null && list === innermostList($to) && $from.node(-1) !== $to.node(-1);
  const news = lines.filter(({ childCount }) => childCount);
  if (!areItems || news.length < 2 || lines.some(({ type }) => type.name !== 'p')) return lines;
  const { li } = $from.doc.type.schema.nodes;
  const items = news.map(line => li.create({ checked: findOld(line, list.children)?.attrs.checked }, line));
  return [list.type.create(list.attrs, items)];
}

/** The same for tasks: the first line goes on behind its box, and the others would have none. */
export function asTasks(lines: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const { doc } = $from;
  const olds: Node[] = [];
  doc.nodesBetween(from, to, node => {
    if (node.isTextblock && node.childCount) olds.push(node);
  });
  const areTasks = olds.length > 1 && olds.every(hasBox);
  if (!areTasks || lines.some(({ type }) => type.name !== 'p')) return lines;
  const { todo } = doc.type.schema.nodes;
  const withBox = (line: Node) => {
    const checked = findOld(line, olds)?.firstChild?.attrs.checked;
    return line.copy(line.content.addToStart(todo.create({ checked })));
  };
  return lines.map(line => (line.childCount ? withBox(line) : line));
}

/** Lines with boxes bring the first one's, too; amid a task, the words go on behind its own. */
export function withFirstBox(
  nodes: readonly Node[],
  all: Selection,
): [nodes: readonly Node[], all: Selection] {
  const { doc, parent, parentOffset } = all.$from;
  if (!nodes.some(hasBox) || !hasBox(parent)) return [nodes, all];
  if (parentOffset < 2) return [nodes, TextSelection.create(doc, all.$from.start(), all.to)];
  const [first, ...others] = nodes;
  return [[hasBox(first) ? first.cut(1) : first, ...others], all];
}

/** The lines at both ends go on in those that are selected, and so do the items of a list in one of its kind. */
export function opened(nodes: readonly Node[], selection: Selection): Slice {
  const { $from, $to } = selection;
  const open = (node: Node, $side: ResolvedPos) =>
    (node.isTextblock && isLine(node)) || (isList(node) && node.type === innermostList($side)?.type);
  // The lines above and below a table aren't meant where the selection only comes to their edge.
  const isBelow = !$from.sameParent($to) && isAtEnd($from) && !isAtStart($from);
  const { content, openStart, openEnd } = Slice.maxOpen(Fragment.from(nodes));
  const [first] = nodes;
  const isOther = isLine(first) && isLine($from.parent) && first.type !== $from.parent.type;
  // What sums up a heading and the lines below it is none.
  const isSummary = isAtStart($from) && countLines(nodes) < countLines(selection.content().content.content);
  const goesOn = !isBelow && !(isOther && isSummary) && open(first, $from);
  return new Slice(
    content,
    goesOn ? openStart : 0,
    !endsAbove(selection) && open(nodes.at(-1)!, $to) ? openEnd : 0,
  );
}
