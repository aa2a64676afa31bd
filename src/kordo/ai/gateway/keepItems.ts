import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { innermostList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';

const bulleted = ['ul', 'todolist'];

const hasBox = ({ firstChild }: Node) => firstChild?.type.name === 'todo';

/** The lines of a list that is no more than its bullets. */
const linesOf = (node: Node): readonly Node[] | undefined => {
  const items = bulleted.includes(node.type.name) ? node.children : [];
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
  const olds: { line: Node; $line: ResolvedPos; isTask: boolean; isItem: boolean }[] = [];
  doc.nodesBetween(from, to, (line, pos) => {
    if (!line.isTextblock || !line.textContent.trim()) return;
    const $line = doc.resolve(pos);
    const list = innermostList($line)?.type.name ?? '';
    const isTask = hasBox(line) || list === 'todolist';
    olds.push({ line, $line, isTask, isItem: isTask || bulleted.includes(list) });
  });
  const news = answer
    .filter(({ childCount }) => childCount)
    .flatMap(node => linesOf(node)?.map(line => ({ line, isItem: true })) ?? { line: node, isItem: false });
  if (!news.some(({ isItem }) => isItem)) return answer;
  const isSame =
    news.length === olds.length &&
    news.every(({ line, isItem }, i) => {
      const old = olds[i];
      return isItem === old.isItem && line.type === old.line.type && hasRole(line, 'line');
    });
  const areTasks =
    olds.length > 1 &&
    news.every(({ isItem }) => isItem) &&
    olds.every(({ isTask, $line }) => isTask && innermostList($line) === innermostList(olds[0].$line));
  if (!isSame && !areTasks) return answer;
  return news.map(({ line }) => doc.type.schema.nodes.p.create(null, line.content));
}
