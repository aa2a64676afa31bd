import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { innermostList, isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';

/** In an answer, a task is an item with bullets. */
const kindOf = (list?: Node | null) => (list?.type.name === 'todolist' ? 'ul' : (list?.type.name ?? ''));

const hasBox = ({ firstChild }: Node) => firstChild?.type.name === 'todo';

/** The lines of a list that has no more than those. */
const linesOf = (node: Node): readonly Node[] | undefined => {
  const items = isList(node) ? node.children : [];
  const isPlain = items.every(
    ({ childCount, firstChild, attrs }) => childCount === 1 && firstChild?.isTextblock && !attrs.checked,
  );
  return items.length && isPlain ? items.map(({ firstChild }) => firstChild!) : undefined;
};

/**
 * Items and tasks are plain lines to the assistant, and it likes to answer with bullets. Those that stand for them are
 * lines here: the tasks keep their boxes and ticks, and inner items their level.
 */
export function keepItems(answer: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const { doc } = $from;
  const olds: { line: Node; $line: ResolvedPos; isTask: boolean; kind: string }[] = [];
  doc.nodesBetween(from, to, (line, pos) => {
    if (!line.isTextblock || !line.textContent.trim()) return;
    const $line = doc.resolve(pos);
    const list = innermostList($line);
    const isTask = hasBox(line) || list?.type.name === 'todolist';
    olds.push({ line, $line, isTask, kind: isTask ? 'ul' : kindOf(list) });
  });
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
