import { Fragment, type Node, type NodeType, type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { asParagraphs } from '../../base/clipboard/asParagraphs';
import { itemEdge } from '../../base/lists/itemEdge';
import { isLi, liFor } from '../../base/lists/listItems';
import { innermostList, isList } from '../../base/lists/lists';

const depthAt = (fragment: Fragment, side: 'firstChild' | 'lastChild') => {
  let depth = 0;
  for (let node = fragment[side]; node && !node.isLeaf; node = node[side]) depth++;
  return depth;
};

/** A task is an item like those of its new list: its box would be that of all when the note is loaded. */
const asItem = (block: Node, kind: NodeType): Node => {
  const { schema } = block.type;
  const box = block.firstChild?.type.name === 'todo' ? block.firstChild : null;
  const checked = box && kind.name === 'todolist' ? box.attrs.checked : null;
  const line = box ? block.cut(1) : block;
  return isLi(block) ? block : schema.nodes.li.create({ checked }, asParagraphs(line, schema));
};

/** How much deeper the end of a line or item is open when it has become one of a list. */
const deeper = (line: Node) => (isLi(line) ? 1 : 2);

/** A line in front of a list becomes the first of its items. */
function joinFirstLine({ content, openStart, openEnd }: Slice): Slice | null {
  const [first, list, ...rest] = content.content;
  if (openStart === 0 || !isList(list) || !(first.isTextblock || isLi(first))) return null;
  const joined = list.copy(Fragment.from(asItem(first, list.type)).append(list.content));
  return new Slice(Fragment.from([joined, ...rest]), openStart + deeper(first), openEnd);
}

/** Lines behind a list become the last of its items. */
function joinLastLines({ content, openStart, openEnd }: Slice): Slice | null {
  const [list, ...lines] = content.content;
  if (!isList(list) || !lines.length) return null;
  if (lines.some(({ type }) => type.name !== 'li' && type.name !== 'p')) return null;
  const joined = list.copy(list.content.append(Fragment.from(lines.map(line => asItem(line, list.type)))));
  return new Slice(Fragment.from(joined), openStart, openEnd && openEnd + deeper(lines.at(-1)!));
}

/**
 * After the first, each further line becomes an item; not where that is a heading or code, which ends the list. Behind a
 * block that parts the list it goes on with one of its kind, for its own items as well.
 */
function linesToItems({ content, openStart, openEnd }: Slice, kind: NodeType): Slice | null {
  const [first, second, ...rest] = content.content;
  if (openStart === 0 && first?.type.name !== 'p') return null;
  if (!first?.isTextblock || !second?.isTextblock) return null;
  const fitted = [first];
  let isParted = false;
  for (const node of [second, ...rest]) {
    const last = fitted.at(-1)!;
    if (!node.isTextblock) fitted.push(node);
    else if (!isParted) fitted.push(asItem(node, kind));
    else if (last.type === kind) fitted.splice(-1, 1, last.copy(last.content.addToEnd(asItem(node, kind))));
    else fitted.push(kind.create(null, asItem(node, kind)));
    isParted ||= !node.isTextblock && !isList(node);
  }
  const endsInItem = (rest.at(-1) ?? second).isTextblock;
  const depth = endsInItem ? (isParted ? 2 : 1) : 0;
  return new Slice(Fragment.from(fitted), openStart, openEnd + depth);
}

/** A closed list opens, so that its items join those around the caret; beside an item they stay whole. */
function openList({ content, openStart, openEnd }: Slice): Slice | null {
  const list = content.firstChild;
  if (openStart > 0 || !isList(list)) return null;
  // What follows the caret goes on in the same list.
  const end = content.childCount > 1 ? openEnd : Math.max(openEnd, 1);
  if (!isList(list.firstChild)) return new Slice(content, depthAt(content, 'firstChild'), end);
  const opened = list.content.append(Fragment.from(content.content.slice(1)));
  return new Slice(opened, 0, depthAt(opened, 'lastChild'));
}

/** A check list takes the place of an empty item of another list: in that, its boxes would be gone. */
const replacesItem = ({ content }: Slice, $from: ResolvedPos, { name }: NodeType) =>
  content.firstChild?.type.name === 'todolist' &&
  name !== 'todolist' &&
  !$from.parent.content.size &&
  $from.node(-1).childCount === 1;

/** Gives content that is pasted into a list item the shape of items. */
export function fitSliceIntoItem(slice: Slice, { state }: EditorView): Slice {
  const { $from } = state.selection;
  const list = innermostList($from);
  if (!liFor($from) || !list) return slice;

  let fitted = slice;
  const steps = [
    joinFirstLine,
    joinLastLines,
    linesToItems,
    ...(itemEdge(state.selection) === null && !replacesItem(slice, $from, list.type) ? [openList] : []),
  ];
  for (const step of steps) fitted = step(fitted, list.type) ?? fitted;
  return fitted;
}
