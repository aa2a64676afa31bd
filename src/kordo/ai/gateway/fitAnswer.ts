import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { innermostList, isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { countLines } from './keepMarks';
import { endsAbove } from './meantText';

/** What an answer becomes in place of selected lines: the assistant knows nothing of their kinds. */

const isLine = (node: Node) => hasRole(node, 'line');

/** They part scenes, and markdown reads them as a rule. */
const areStars = ({ textContent }: Node) => /^\s*([*_-])(?:\s*\1){2,}\s*$/.test(textContent);

/** Code that an answer repeats stays as it is: read as plain text, it would come back as lines without their indent. So do stars. */
export function withCode(answer: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const textOf = (nodes: readonly Node[]) =>
    nodes
      .flatMap(({ textContent }) => textContent.split('\n'))
      .map(line => line.trim())
      .filter(Boolean);
  let nodes = answer;
  $from.doc.nodesBetween(from, to, code => {
    const rule = isLine(code) && areStars(code) ? nodes.findIndex(({ type }) => type.name === 'hr') : -1;
    if (rule >= 0) nodes = nodes.map((node, i) => (i === rule ? code : node));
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

/** "1. Bees" and "- Hi!" may be lines of the note's own, which come back as items with all that stands below them. */
export function withMarkers(
  answer: readonly Node[],
  { $from, from, to }: Selection,
): readonly Node[] | undefined {
  const markers = new Map<string, string>();
  $from.doc.nodesBetween(from, to, node => {
    if (isList(node)) markers.set(node.type.name, '');
    const [marker, number] = (isLine(node) && /^(?:(\d+)[.)]|[-*+])\s+/.exec(node.textContent)) || [];
    const name = number ? 'ol' : 'ul';
    if (marker && !markers.has(name)) markers.set(name, marker);
  });
  if (!answer.some(({ type }) => markers.get(type.name))) return;
  return answer.flatMap(list => {
    const marker = markers.get(list.type.name);
    if (!marker) return list;
    let number = Number(list.attrs.start) || 1;
    return list.children.flatMap(item => {
      if (!hasRole(item, 'item')) return item;
      const [line, ...others] = item.children;
      const start = line.type.schema.text(marker.replace(/\d+/, String(number++)));
      return [line.copy(Fragment.from(start).append(line.content)), ...others];
    });
  });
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
  // Lines that stand for several items, or for a list and what is below that, would all go into the first item.
  const leavesList = isAtStart($from) && !!innermostList($from) && !$from.sameParent($to) && nodes.length > 1;
  const goesOn = !isBelow && !(isOther && isSummary) && !(leavesList && isLine(first)) && open(first, $from);
  return new Slice(
    content,
    goesOn ? openStart : 0,
    !endsAbove(selection) && open(nodes.at(-1)!, $to) ? openEnd : 0,
  );
}
