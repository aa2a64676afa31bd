/*
 * Writes an editor state as one line of text that can be compared. A recursive walk carries each
 * node's document position along, to set bars at the selection's ends and a star before selected
 * nodes or cells.
 */
import type { Mark, Node } from 'prosemirror-model';
import { type EditorState, NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';

/** These are other ones each time, or drawn and not saved. */
const passing = ['blockId', 'guid', 'id', 'cellId', 'rowId', 'colId'];

function attributes(attrs: Node['attrs'], specs: object = {}): string {
  const own = Object.entries(attrs).filter(([name, value]) => {
    // Compared as JSON, so equal objects count as the same. An attribute without a default is
    // shown unless it is undefined.
    const usual = (specs as Record<string, { default?: unknown }>)[name]?.default;
    return !passing.includes(name) && JSON.stringify(value) !== JSON.stringify(usual);
  });
  return own.map(([name, value]) => ` ${name}=${JSON.stringify(value)}`).join('');
}

const wrap = (inner: string, { type, attrs }: Mark) =>
  `${type.name}${attributes(attrs, type.spec.attrs)}(${inner})`;

/** The whole note in one line, with all that isn't as usual, and with the caret or the ends of the selection. */
export function describeNote({ doc, selection }: EditorState): string {
  const isOfNode = selection instanceof NodeSelection || selection instanceof CellSelection;
  // The set merges equal ends, so a caret gives one bar.
  const ends = isOfNode ? [] : [...new Set([selection.from, selection.to])];
  // A cell's range starts inside the cell, one position after the cell itself.
  const isSelected = (pos: number) =>
    isOfNode &&
    selection.ranges.some(({ $from, $to }) =>
      selection instanceof CellSelection
        ? $from.pos === pos + 1
        : $from.pos <= pos && pos < $to.pos && $from.pos === pos,
    );
  const write = (node: Node, pos: number): string => {
    const bar = (at: number) => (ends.includes(at) ? '|' : '');
    if (node.isText) {
      // The bar before the first letter is left to the parent, which has already written it.
      const text = Array.from(
        { length: node.text!.length },
        (_, i) => (i ? bar(pos + i) : '') + node.text![i],
      );
      return node.marks.reduceRight(wrap, JSON.stringify(text.join('')).slice(1, -1));
    }
    let inner = '';
    let at = pos + 1;
    node.forEach(child => {
      inner += bar(at) || (inner && !node.isTextblock ? ' ' : '');
      inner += write(child, at);
      at += child.nodeSize;
    });
    if (!node.isLeaf) inner += bar(at);
    const name = `${isSelected(pos) ? '*' : ''}${node.type.name}${attributes(node.attrs, node.type.spec.attrs)}`;
    return node.marks.reduceRight(wrap, node.isLeaf ? `<${name}>` : `${name}(${inner})`);
  };
  // The document's content starts at 0, hence -1. The slice cuts off "doc(" and ")": a caret
  // between two letters gives paragraph(a|b).
  return write(doc, -1).slice(4, -1);
}
