import type { MindMapNode } from '../tree/treeRecord';

/** A tree in one line, with all that its nodes have beside their names: `[…]` is folded. */
export function describeTree(node: MindMapNode, passing: readonly string[]): string {
  const own = Object.entries(node).filter(
    ([name, value]) => !passing.includes(name) && value && !(Array.isArray(value) && !value.length),
  );
  const below = (list: MindMapNode[] | null | undefined, [open, close]: string) =>
    list?.length ? `${open}${list.map(child => describeTree(child, passing)).join(' ')}${close}` : '';
  const more = own
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => ` ${name}=${typeof value === 'string' ? value : JSON.stringify(value)}`);
  return `${node.name || '-'}${more.length ? `<${more.join('').trim()}>` : ''}${below(node.children, '()')}${below(node._children, '[]')}`;
}
