import type { Mark, MarkType, Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { isList, joinAdjacentLists } from '../lists/lists';
import { SetAttrsStep } from '../views/SetAttrsStep';
import { findAncestorPos, findInRange } from './findNodes';

const pastedAttributes = [
  'style',
  'dir',
  'lang',
  'color',
  'backgroundColor',
  'borderColor',
  'lineHeight',
  'listStyleType',
  'marginTop',
  'marginBottom',
  'marginLeft',
  'borderWidth',
];

/** The attributes with those of the list back at their defaults; nothing when they are already. */
function withDefaults(node: Node, names: readonly string[]): Node['attrs'] | undefined {
  const specs = node.type.spec.attrs;
  const changed = names.filter(name => specs?.[name] && node.attrs[name] !== specs[name].default);
  if (!changed.length) return;
  return { ...node.attrs, ...Object.fromEntries(changed.map(name => [name, specs?.[name].default])) };
}

function cleanLink(mark: Mark, names: readonly string[]): Mark | undefined {
  const set = names.filter(name => mark.attrs[name] !== null && mark.attrs[name] !== undefined);
  if (!set.length) return;
  return mark.type.create({ ...mark.attrs, ...Object.fromEntries(set.map(name => [name, null])) });
}

/** A paragraph's list item carries the line height too: the outermost one is where it shows. */
function resetItemLineHeight(tr: Transaction, pos: number): void {
  let item: { pos: number; node: Node } | undefined;
  findAncestorPos(tr.doc.resolve(pos), (node, $before) => {
    if (node.type.name === 'li') item = { pos: $before.pos, node };
    return false;
  });
  if (item && 'lineHeight' in item.node.attrs && item.node.attrs.lineHeight !== '') {
    tr.setNodeAttribute(item.pos, 'lineHeight', '');
  }
}

function joinTopLevelLists(tr: Transaction): void {
  for (let index = 0; index < tr.doc.childCount; index++) {
    if (!isList(tr.doc.child(index))) continue;
    const pos = tr.doc.resolve(0).posAtIndex(index);
    if (joinAdjacentLists(tr, tr.doc.resolve(pos), 1)) index--;
  }
}

/**
 * Clears formatting between two positions of the transaction's first document: the blocks that the range
 * touches get the named attributes back at their defaults, the text in it loses all marks but those kept.
 */
export function resetBlockFormatting(
  tr: Transaction,
  attributes: readonly string[],
  keptMarks: readonly string[],
  from: number,
  to: number,
): Transaction | null {
  if (!Number.isFinite(from) || !Number.isFinite(to) || from < 0 || to > tr.before.content.size) return null;
  const start = tr.mapping.map(from, -1);
  const end = tr.mapping.map(to, 1);
  const { doc } = tr;

  const blocks = findInRange({ $from: doc.resolve(start), $to: doc.resolve(end) }, node => !node.isText);
  for (const { pos, nodeAfter } of blocks) {
    const attrs = nodeAfter && withDefaults(nodeAfter, attributes);
    if (!attrs) continue;
    tr.step(new SetAttrsStep(pos, attrs));
    if (nodeAfter.type.name === 'p') resetItemLineHeight(tr, pos);
  }

  const removed = new Set<MarkType>();
  doc.nodesBetween(start, end, (node, pos) => {
    for (const mark of node.marks) {
      if (!keptMarks.includes(mark.type.name)) removed.add(mark.type);
      const clean = mark.type.name === 'link' && cleanLink(mark, attributes);
      if (clean) tr.addMark(Math.max(pos, start), Math.min(pos + node.nodeSize, end), clean);
    }
  });
  for (const type of removed) tr.removeMark(start, end, type);
  joinTopLevelLists(tr);
  return tr;
}

/** All that a writer calls formatting; links keep their address. */
export function clearAllFormatting(tr: Transaction, from: number, to: number): Transaction | null {
  return resetBlockFormatting(
    tr,
    [...pastedAttributes, 'textAlign', 'textAlignLast', 'indent'],
    ['link', 'comment'],
    from,
    to,
  );
}

/** Leaves the plain text marks, alignment and indent. */
export function clearPastedFormatting(tr: Transaction, from: number, to: number): Transaction | null {
  const kept = [
    'bold',
    'highlight',
    'italic',
    'link',
    'strikethrough',
    'subscript',
    'superscript',
    'underline',
  ];
  return resetBlockFormatting(tr, pastedAttributes, kept, from, to);
}
