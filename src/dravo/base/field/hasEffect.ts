import { isFollowedByContent } from '../dom/emptiness';
import { matches } from '../dom/nodeKinds';
import { closest } from '../dom/walkNodes';

/** More changes than these are no slip; to look through them all would take longer than they did. */
const many = 500;

/** What stood under the node before these changes of it, the last of which has just been made. */
function childrenBefore(parent: Node, records: readonly MutationRecord[]): Node[] {
  const children: Node[] = [...parent.childNodes];
  for (const { addedNodes, removedNodes, previousSibling, nextSibling } of [...records].reverse()) {
    for (const node of addedNodes) {
      const at = children.indexOf(node);
      if (at >= 0) children.splice(at, 1);
    }
    const next = nextSibling ? children.indexOf(nextSibling) : children.length;
    const behind = previousSibling ? children.indexOf(previousSibling) + 1 : 0;
    children.splice(next < 0 ? behind : next, 0, ...removedNodes);
  }
  return children;
}

/** Without what both begin and end with: in a long note that is nearly all. One node before tells whether a line is empty. */
function whereTheyDiffer(before: readonly Node[], now: readonly Node[]): [Node[], Node[]] {
  const shorter = Math.min(before.length, now.length);
  let start = 0;
  while (start < shorter && before[start] === now[start]) start++;
  if (start === before.length && start === now.length) return [[], []];
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === now.at(-1 - end)) end++;
  const from = Math.max(start - 1, 0);
  return [before.slice(from, before.length - end), now.slice(from, now.length - end)];
}

/** How the texts are divided doesn't show, nor does a break that ends a line. */
function markupOf(nodes: readonly Node[], endsLine: boolean): string {
  const holder = document.createElement('div');
  holder.append(...nodes.map(node => node.cloneNode(true)));
  return endsLine ? holder.innerHTML.replace(/([^>]|<\/\w+>)<br>$/, '$1') : holder.innerHTML;
}

/** What the page draws over selected tables, cells and pictures. */
const drawnClasses =
  /\b(?:vq-media-(?:selected|missing)|[xy]line-visible|selected|wselected|multirange|selecting|active)\b/g;

/** A table's handles come when the pointer does, and what holds the caret while cells are selected. */
function isDrawn({ target, attributeName, addedNodes, removedNodes }: MutationRecord): boolean {
  const nodes = [...addedNodes, ...removedNodes];
  return (
    attributeName === 'data-lazy' ||
    closest(target, 'vq-adornments, .vq-cell-btn, cursor-proxy') !== null ||
    (nodes.length > 0 && nodes.every(node => matches(node, 'cursor-proxy')))
  );
}

const currentValue = (target: Node, attribute: string | null) =>
  attribute === null ? (target as CharacterData).data : (target as Element).getAttribute(attribute);

const isSame = (attribute: string | null, before: string | null, now: string | null) => {
  const kept = (value: string | null) =>
    (attribute === 'class' ? value?.replace(drawnClasses, '').trim() : value) || '';
  return kept(before) === kept(now);
};

/** Whether the page's last changes leave anything behind, or have taken each other back. */
export function hasEffect(records: readonly MutationRecord[]): boolean {
  if (records.length > many) return true;
  const lists = new Map<Node, MutationRecord[]>();
  /** Of each text and attribute what it was first. */
  const values: [Node, string | null, string | null][] = [];
  const added = new Set<Node>();
  for (const record of records) {
    if (isDrawn(record)) continue;
    const { type, target, attributeName, oldValue } = record;
    if (type === 'childList') {
      lists.set(target, lists.get(target) ?? []);
      lists.get(target)!.push(record);
      for (const node of record.addedNodes) added.add(node);
    } else if (!values.some(([node, name]) => node === target && name === attributeName))
      values.push([target, attributeName, oldValue]);
  }
  const before = [...lists].map(([parent, changes]) => [parent, childrenBefore(parent, changes)] as const);
  for (const [, children] of before) for (const child of children) added.delete(child);
  // What came with the changes is looked at as a whole, where it stands.
  const isNew = (node: Node | null): boolean => node !== null && (added.has(node) || isNew(node.parentNode));
  return (
    values.some(([node, name, old]) => !isSame(name, old, currentValue(node, name)) && !isNew(node)) ||
    before.some(([parent, children]) => {
      const [old, now] = whereTheyDiffer(children, [...parent.childNodes]);
      if (!old.length && !now.length) return false;
      const endsLine = !isFollowedByContent(now.at(-1) ?? parent);
      return markupOf(old, endsLine) !== markupOf(now, endsLine) && !isNew(parent);
    })
  );
}
