import type { Node, NodeType, ResolvedPos } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import { findInRange, type ResolvedRange } from '../document/findNodes';
import { maxIndent } from '../schema/editorConstants';
import { markerRecord } from '../schema/markerGroupFinder';
import { isRunningText } from '../schema/nodeRoles';

type Types = string | NodeType | readonly (string | NodeType)[];

export function isParagraph(node: Node | null | undefined, types: Types = ['p', 'div']): node is Node {
  if (!node) return false;
  const names = (Array.isArray(types) ? types : [types]).map(type =>
    typeof type === 'string' ? type : type.name,
  );
  return names.includes(node.type.name);
}

/** Whether nothing but empty text, or white space when `trim` is set, stands before the position. */
export function atStartOfParagraph($pos: ResolvedPos, trim = false): boolean {
  const before = $pos.nodeBefore;
  if (before) {
    if (!before.isText) return false;
    const text = before.text ?? '';
    if (trim ? text.trim() : text) return false;
  }
  for (let depth = $pos.depth; depth > 0; depth--) if ($pos.node(depth).type.name === 'p') return true;
  return false;
}

export function paragraphFor($pos: ResolvedPos): { node: Node; pos: number } | null {
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (isParagraph($pos.node(depth))) return { node: $pos.node(depth), pos: $pos.before(depth) };
  }
  return null;
}

export const inParagraph = ($pos: ResolvedPos): boolean => paragraphFor($pos) !== null;

/** The positions before every paragraph that a range touches. */
export const allParPosFromRange = (range: ResolvedRange): ResolvedPos[] =>
  findInRange(range, node => node.type.name === 'p');

function shiftIndent(tr: Transaction, { pos }: ResolvedPos, by: 1 | -1): void {
  const node = tr.doc.nodeAt(pos);
  if (node?.type.name !== 'p') return;
  const indent = Math.max((node.attrs.indent || 0) + by, 0);
  if (indent <= maxIndent && indent !== node.attrs.indent) tr.setNodeAttribute(pos, 'indent', indent);
}

export const indent = (tr: Transaction, $paragraph: ResolvedPos): void => shiftIndent(tr, $paragraph, 1);
export const outdent = (tr: Transaction, $paragraph: ResolvedPos): void => shiftIndent(tr, $paragraph, -1);

export function addTodo(tr: Transaction, { pos }: ResolvedPos, todo: Node): void {
  tr.insert(tr.mapping.map(pos + 1), todo);
}

export function removeTodo(tr: Transaction, { pos, nodeAfter }: ResolvedPos): void {
  const todo = nodeAfter?.firstChild;
  if (todo) tr.delete(tr.mapping.map(pos + 1), tr.mapping.map(pos + 1 + todo.nodeSize));
}

export const isEmptyParagraph = (node: Node | null | undefined): boolean =>
  node?.type.name === 'p' && node.content.size === 0;

/** Room beside a block, which may go with it. A book's passage keeps its lines, also those without text yet. */
export const isSpareLine = (node: Node | null | undefined): boolean =>
  isEmptyParagraph(node) && !markerRecord(node);

export const isEmpty = ({ nodeAfter }: ResolvedPos): boolean => nodeAfter?.childCount === 0;

/** A note begins and ends with a block that one can write in. Answers null for a transaction without steps. */
export function ensureTextblockBookendsInsideDoc(tr: Transaction): Transaction | null {
  const { p } = tr.doc.type.schema.nodes;
  const first = tr.doc.firstChild;
  const startsWritable =
    first && first.type.name !== 'codeblock' && (first.isTextblock || isRunningText(first));
  if (!startsWritable) tr.insert(0, p.create());
  const last = tr.doc.lastChild;
  if (last && !isRunningText(last)) {
    const end = tr.doc.content.size;
    tr.insert(end, p.create());
    if (['image', 'file'].includes(last.type.name)) tr.setSelection(TextSelection.create(tr.doc, end + 1));
  }
  return tr.docChanged ? tr : null;
}

/** Puts an empty paragraph on each side of a block where no text block stands. */
export function ensureTextblockBookendsAroundNode(tr: Transaction, { pos }: ResolvedPos): Transaction | null {
  const { p } = tr.doc.type.schema.nodes;
  const node = tr.doc.nodeAt(pos);
  if (node) {
    const after = pos + node.nodeSize;
    if (!tr.doc.resolve(after).nodeAfter?.isTextblock) tr.insert(after, p.create());
    if (!tr.doc.resolve(pos).nodeBefore?.isTextblock) tr.insert(pos, p.create());
  }
  return tr.docChanged ? tr : null;
}
