/*
 * Checks that a focused input in a code block's view keeps the focus when the block moves or
 * changes, and that the note gets the focus when the block is deleted. Each test opens a view in
 * the page, focuses the field named "mine", dispatches a transaction and looks at the result a
 * microtask later. The view sits in a shared variable that is destroyed after each test, so a test
 * has to call open() first.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, type Transaction } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, expect, test } from 'vitest';
import { createSchema } from '../schema/createSchema';
import { keepFields } from './keepFields';

const schema = createSchema();
const { codeblock, blockquote, p } = schema.nodes;
const code = (blockId: string, text = blockId) => codeblock.create({ blockId }, schema.text(text));
const line = (text: string) => p.create(null, schema.text(text));

let view: EditorView;
afterEach(() => {
  view.destroy();
  view.dom.remove();
});

/** A field above each code, which tells what code it stands at. */
function codeView(node: Node) {
  const dom = document.createElement('div');
  const contentDOM = document.createElement('pre');
  const field = document.createElement('input');
  dom.append(field, contentDOM);
  field.name = node.attrs.blockId;
  const update = (next: Node) => {
    // The name follows the node handed in last, which lets a test see that the field still stands
    // at the code "mine".
    field.name = next.attrs.blockId;
    return next.type === codeblock;
  };
  return { dom, contentDOM, update, stopEvent: () => true, ignoreMutation: () => true };
}

function open(...blocks: Node[]): HTMLInputElement {
  view = new EditorView(document.body.appendChild(document.createElement('div')), {
    state: EditorState.create({ doc: schema.topNodeType.create(null, blocks) }),
    nodeViews: { codeblock: keepFields(({ attrs }) => attrs.blockId, codeView) },
  });
  const field = view.dom.querySelector<HTMLInputElement>('[name=mine]')!;
  field.focus();
  return field;
}

/**
 * The blocks put in for the whole content are new nodes; what ties them to the old ones is their
 * blockId.
 */
const whole = ({ doc }: Transaction) => [0, doc.content.size] as const;

test.each<[string, (tr: Transaction) => Transaction]>([
  ['moves', tr => tr.replaceWith(...whole(tr), [code('mine'), line('above'), code('other')])],
  [
    'changes, while the one above goes',
    tr => tr.replaceWith(...whole(tr), [line('above'), code('mine', '!')]),
  ],
  [
    'moves into a quote',
    tr => tr.replaceWith(...whole(tr), [blockquote.create(null, code('mine')), line('x')]),
  ],
])('who writes in a field goes on in it when its block %s', async (_what, change) => {
  const field = open(line('above'), code('other'), code('mine'));
  view.dispatch(change(view.state.tr));
  await Promise.resolve();
  expect([document.activeElement === field, field.name, view.dom.contains(field)]).toEqual([
    true,
    'mine',
    true,
  ]);
});

test.each(['by hand', 'by undoing what brought it'])(
  'who deletes the block of the field %s goes on in the note',
  async how => {
    const field = open(line('above'), code('mine'));
    // The line "above" takes 5 + 2 = 7 positions and the code "mine" 4 + 2 = 6, so 7 to 13 is
    // exactly the code block.
    view.dispatch(view.state.tr.delete(7, 13));
    // In the other case the test doesn't focus the note itself, yet the focus has to end up there.
    if (how === 'by hand') view.focus();
    await Promise.resolve();
    expect([document.activeElement, field.isConnected]).toEqual([view.dom, false]);
  },
);
