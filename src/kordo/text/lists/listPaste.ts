import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { asParagraphs } from '../../base/clipboard/sliceTransforms';
import { itemEdge } from '../../base/lists/itemEdge';
import { liFor } from '../../base/lists/listItems';
import { isList } from '../../base/lists/lists';

const depthAt = (fragment: Fragment, side: 'firstChild' | 'lastChild') => {
  let depth = 0;
  for (let node = fragment[side]; node && !node.isLeaf; node = node[side]) depth++;
  return depth;
};

const asItem = (block: Node): Node => {
  const { schema } = block.type;
  return schema.nodes.li.create(null, asParagraphs(block, schema));
};

/** A line in front of a list becomes the first of its items. */
function joinFirstLine({ content, openStart, openEnd }: Slice): Slice | null {
  const [first, list, ...rest] = content.content;
  if (openStart === 0 || !isList(list) || !first.isTextblock) return null;
  const joined = list.copy(Fragment.from(asItem(first)).append(list.content));
  return new Slice(Fragment.from([joined, ...rest]), openStart + 2, openEnd);
}

/** After the first, each further line becomes an item; not where that is a heading, which ends the list. */
function linesToItems({ content, openStart, openEnd }: Slice): Slice | null {
  const [first, second, ...rest] = content.content;
  if (openStart === 0 && first?.type.name === 'h') return null;
  if (!first?.isTextblock || !second?.isTextblock) return null;
  const items = [second, ...rest].map(node => (node.isTextblock ? asItem(node) : node));
  const endsInItem = (rest.at(-1) ?? second).isTextblock;
  return new Slice(Fragment.from([first, ...items]), openStart, openEnd + (endsInItem ? 1 : 0));
}

/** A closed list opens, so that its items join those around the caret; beside an item they stay whole. */
function openList({ content, openStart, openEnd }: Slice): Slice | null {
  const list = content.firstChild;
  if (openStart > 0 || !isList(list)) return null;
  if (!isList(list.firstChild)) return new Slice(content, depthAt(content, 'firstChild'), openEnd);
  const opened = list.content.append(Fragment.from(content.content.slice(1)));
  return new Slice(opened, 0, depthAt(opened, 'lastChild'));
}

/** Gives content that is pasted into a list item the shape of items. */
export function fitSliceIntoItem(slice: Slice, { state }: EditorView): Slice {
  if (!liFor(state.selection.$from)) return slice;
  let fitted = slice;
  const steps = [joinFirstLine, linesToItems, ...(itemEdge(state.selection) === null ? [openList] : [])];
  for (const step of steps) fitted = step(fitted) ?? fitted;
  return fitted;
}
