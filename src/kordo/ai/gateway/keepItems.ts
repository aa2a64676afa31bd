import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { innermostList, isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { countLines } from './keepMarks';

/** In an answer, a task is an item with bullets. */
const kindOf = (list?: Node | null) => (list?.type.name === 'todolist' ? 'ul' : (list?.type.name ?? ''));

export const hasBox = ({ firstChild }: Node): boolean => firstChild?.type.name === 'todo';

/** The lines of a list that has no more than those. */
const linesOf = (node: Node): readonly Node[] | undefined => {
  const items = isList(node) ? node.children : [];
  const isPlain = items.every(
    ({ childCount, firstChild, attrs }) => childCount === 1 && firstChild?.isTextblock && !attrs.checked,
  );
  return items.length && isPlain ? items.map(({ firstChild }) => firstChild!) : undefined;
};

interface OldLine {
  line: Node;
  $line: ResolvedPos;
  isTask: boolean;
  kind: string;
}

function selectedLines({ $from, from, to }: Selection): OldLine[] {
  const { doc } = $from;
  const olds: OldLine[] = [];
  doc.nodesBetween(from, to, (line, pos) => {
    if (!line.isTextblock || !line.textContent.trim()) return;
    const $line = doc.resolve(pos);
    const list = innermostList($line);
    const isTask = hasBox(line) || list?.type.name === 'todolist';
    olds.push({ line, $line, isTask, kind: isTask ? 'ul' : kindOf(list) });
  });
  return olds;
}

const isTitle = (line?: Node) => line?.type.name === 'h' || /[:：]\s*$/.test(line?.textContent ?? '');

/** Whether an answer says "Here is the list:" first, and doesn't only repeat a title of the selected lines. */
export function isAnnounced([first, next]: readonly Node[], selection: Selection): boolean {
  const isRepeated = isTitle(selectedLines(selection)[0]?.line) && !isTitle(next);
  return first.type.name === 'p' && isTitle(first) && !first.firstChild!.marks.length && !isRepeated;
}

/** Bullets that stand for tasks among other lines are these: their boxes and ticks would be gone. */
export function keepTasks(answer: readonly Node[], selection: Selection): readonly Node[] {
  const olds = selectedLines(selection);
  const more = countLines(answer) - olds.length;
  // A title may have come above them.
  if (more !== 0 && !(more === 1 && answer[0].isTextblock)) return answer;
  return answer.flatMap((node, i) => {
    const start = countLines(answer.slice(0, i)) - more;
    const tasks = olds.slice(Math.max(start, 0), start + countLines([node]));
    const lines = kindOf(node) === 'ul' ? linesOf(node) : undefined;
    if (lines?.length !== tasks.length || !tasks.every(({ isTask }) => isTask)) return node;
    if (tasks.every(({ line }) => hasBox(line)))
      return lines.map((line, at) => line.copy(line.content.addToStart(tasks[at].line.firstChild!)));
    const list = innermostList(tasks[0].$line);
    const isOne = tasks.every(({ $line }) => innermostList($line) === list);
    const items = lines.map((line, at) => tasks[at].$line.parent.copy(Fragment.from(line)));
    return list && isOne ? list.copy(Fragment.from(items)) : node;
  });
}

/**
 * Items and tasks are plain lines to the assistant, and it likes to answer with bullets. Those that stand for them are
 * lines here: the tasks keep their boxes and ticks, and inner items their level.
 */
export function keepItems(answer: readonly Node[], selection: Selection): readonly Node[] {
  const { doc } = selection.$from;
  const olds = selectedLines(selection);
  const news = answer
    .filter(({ childCount }) => childCount)
    .flatMap(node => linesOf(node)?.map(line => ({ line, kind: kindOf(node) })) ?? { line: node, kind: '' });
  if (!news.some(({ kind }) => kind)) return answer;
  const isSame =
    news.length === olds.length &&
    news.every(({ line, kind }, i) => {
      const old = olds[i];
      return kind === old.kind && line.type === old.line.type && hasRole(line, 'line');
    });
  const areTasks =
    olds.length > 1 &&
    news.every(({ kind }) => kind === 'ul') &&
    olds.every(({ isTask, $line }) => isTask && innermostList($line) === innermostList(olds[0].$line));
  if (!isSame && !areTasks) return answer;
  return news.map(({ line }) => doc.type.schema.nodes.p.create(null, line.content));
}

/** What is around a line; a cell has its place in that, and the first row of an answer's table is always its head. */
const partOf = (node: Node, index: number): string =>
  hasRole(node, 'row', 'cell') ? ` ${node.type.name.replace('th', 'td')}${index}` : ` ${kindOf(node)}`;

const linesWithin = (nodes: readonly Node[], around = ''): { line: Node; around: string }[] =>
  nodes.flatMap((node, i) => {
    if (node.isTextblock && !node.childCount) return [];
    if (node.isTextblock || node.isLeaf) return { line: node, around };
    return linesWithin(node.children, `${around}${partOf(node, i)}${node.attrs.checked ? '!' : ''}`);
  });

/** Where an answer has the headings, items, quotes and cells that are selected, these only get its words: as plain lines. */
export function repeatedLines(answer: readonly Node[], selection: Selection): readonly Node[] | undefined {
  const olds = selectedLines(selection);
  const news = linesWithin(answer);
  const aroundOf = ({ line, $line }: OldLine) => {
    const parts = Array.from({ length: $line.depth }, (_, i) => partOf($line.node(i + 1), $line.index(i)));
    return parts.filter(part => part !== ' callout').join('') + (hasBox(line) ? ' ul li' : '');
  };
  const isSame =
    news.length === olds.length &&
    news.every(({ line, around }, i) => line.type === olds[i].line.type && around === aroundOf(olds[i]));
  const { p } = selection.$from.doc.type.schema.nodes;
  return isSame
    ? news.map(({ line }) => (hasRole(line, 'line') ? p.create(null, line.content) : line))
    : undefined;
}
