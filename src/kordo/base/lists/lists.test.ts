/*
 * Runs the list operations on small documents and compares the outcome in a short notation.
 * Builders make the blocks, `start` wraps them in a transaction, `find` locates an item or
 * paragraph by its text, and `show` prints the changed document. Each case changes the transaction
 * in place, so whatever the operation returns is ignored.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import { EditorState, type Transaction } from 'prosemirror-state';
import { describe, expect, it } from 'vitest';
import { createSchema } from '../schema/createSchema';
import { applyIndent, flattenLi, indent, outdent } from './listItems';
import { joinAdjacentLists, pullNextTextblockIntoCaret } from './lists';

const schema = createSchema();
const { nodes } = schema;

/**
 * An empty text node is not allowed in ProseMirror, so a paragraph without text gets no child.
 */
const p = (text = '', indent = 0) => nodes.p.create({ indent }, text ? schema.text(text) : null);
const li = (text: string) => nodes.li.create(null, p(text));
/**
 * Strings become items, while nodes go in as they are: a nested list stands directly in its parent
 * list, beside the items and not inside one.
 */
const list =
  (type: 'ul' | 'ol' | 'todolist') =>
  (...items: (string | Node)[]) =>
    nodes[type].create(
      null,
      items.map(item => (typeof item === 'string' ? li(item) : item)),
    );
const ul = list('ul');
const ol = list('ol');

/** `ul(a ul(b)) c+1`: items by their text, paragraphs with their indent. */
function show(node: Node): string {
  // Items and the document print only their content, so `li` leaves no trace in the result.
  const inner = () => node.children.map(show).join(' ');
  if (node.type.name === 'p') return node.textContent + (node.attrs.indent ? `+${node.attrs.indent}` : '');
  return ['li', 'doc'].includes(node.type.name) ? inner() : `${node.type.name}(${inner()})`;
}

const start = (...blocks: Node[]) => EditorState.create({ doc: nodes.doc.create(null, blocks) }).tr;

/** The position before the item, or inside the paragraph, with the text. */
function find(tr: Transaction, text: string, inside = false): ResolvedPos {
  // Stays -1 when no text matches, which makes `resolve` throw. Of several matches the last one
  // counts.
  let found = -1;
  tr.doc.descendants((node, pos) => {
    if (node.isText && node.text === text) found = inside ? pos : pos - 2;
  });
  return tr.doc.resolve(found);
}

describe('list items', () => {
  // Each row holds a name, the blocks, the change and the expected notation. Position 5 in the
  // 'stay apart' rows is the end of the first item: list at 0, item at 1, paragraph at 2, text
  // from 3 to 4; the lists meet at 7. In the `b+2` row `b` lies in three lists, and the first lift
  // is not counted as a level, which leaves 2.
  it.each<[string, Node[], (tr: Transaction) => void, string]>([
    ['indent below the item before', [ul('a', 'b', 'c')], tr => indent(tr, find(tr, 'b')), 'ul(a ul(b) c)'],
    [
      'join a deeper list on both sides',
      [ul('a', ul('b'), 'c', ul('d'))],
      tr => indent(tr, find(tr, 'c')),
      'ul(a ul(b c d))',
    ],
    [
      'leave what follows deeper',
      [ul('a', ul('b', 'c', 'd'))],
      tr => outdent(tr, find(tr, 'c')),
      'ul(a ul(b) c ul(d))',
    ],
    ['join a list of another kind', [ol('a', ul('b'))], tr => outdent(tr, find(tr, 'b')), 'ol(a b)'],
    ['leave the list', [ul('a', 'b', 'c')], tr => outdent(tr, find(tr, 'b')), 'ul(a) b ul(c)'],
    ['keep their depth as indent', [ul('a', ul(ul('b')))], tr => flattenLi(tr, find(tr, 'b')), 'ul(a) b+2'],
    [
      'come from an indented paragraph',
      [ul('a'), p('b', 1)],
      tr => void applyIndent(tr, find(tr, 'b', true), nodes.ul),
      'ul(a ul(b))',
    ],
    [
      'stay apart from those of another kind',
      [ul('a'), ol('b')],
      tr => void joinAdjacentLists(tr, tr.doc.resolve(5), 1),
      'ul(a) ol(b)',
    ],
    [
      'stay apart from those that count otherwise',
      [ol('a'), nodes.ol.create({ type: 'lower-alpha' }, li('b'))],
      tr => void joinAdjacentLists(tr, tr.doc.resolve(5), 1),
      'ol(a) ol(b)',
    ],
    [
      'take the next text along',
      [ul('a', 'b'), p('c')],
      tr => void pullNextTextblockIntoCaret(tr, tr.doc.resolve(find(tr, 'a', true).pos + 1), find(tr, 'b')),
      'ul(ab) c',
    ],
  ])('%s', (_, blocks, change, expected) => {
    const tr = start(...blocks);
    change(tr);
    // Throws when the tree breaks the schema, which the notation could hide because it leaves out
    // items.
    tr.doc.check();
    expect(show(tr.doc)).toBe(expected);
  });
});
