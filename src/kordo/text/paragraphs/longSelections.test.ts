/*
 * Runs the commands over hundreds of blocks and checks that each needs few steps, gives the
 * expected shape and can be undone at once. The dispatch given to a command counts the steps
 * before it passes the transaction on to the view. A second test does the same for a long code
 * block, moved in and out again.
 */
import { undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { expect, test } from 'vitest';
import type { CommandModule } from '../../base/commands/commandModule';
import { make, openEditor, p, shape } from '../../base/testing/testEditor';
import { replaceCommand } from '../../search/replaceCommands';
import { headingCommand } from '../headings/headingCommand';
import { listCommand } from '../lists/listCommand';
import { insertTodoCommand } from '../todo/todoCommands';
import { alignCommand } from './alignCommand';
import { indentCommand } from './indentCommand';

const length = 300;
/**
 * The bars mark the ends of the selection, which thus begins and ends in the middle of a line.
 */
const lines = (): Node[] =>
  Array.from({ length }, (_, i) => p(i === 0 ? 'a|b' : i === length - 1 ? 'a|b' : 'ab'));
const items = () => lines().map(line => make('li', line));
const plain = () => [p('first'), ...lines(), p('last')];
const listed = () => [
  p('first'),
  make('ul', [make('li', p('above')), ...items(), make('li', p('below'))]),
  p('last'),
];
const all = (block: string) => Array.from({ length }, () => block).join(' ');
const inList = (middle: string) => `ul(li(p(above)) ${middle} li(p(below)))`;

/**
 * Name, module, value, starting blocks and the expected shape of what lies between the first and
 * last line. Shapes show no attributes, so a plain indent or alignment expects the same shape as
 * before.
 */
const cases: [string, CommandModule, unknown, () => Node[], string][] = [
  ['heading', headingCommand, 'h2', plain, all('h(ab)')],
  ['insertunorderedlist', listCommand, undefined, plain, `ul(${all('li(p(ab))')})`],
  [
    'insertunorderedlist',
    listCommand,
    undefined,
    listed,
    `ul(li(p(above))) ${all('p(ab)')} ul(li(p(below)))`,
  ],
  ['insertorderedlist', listCommand, undefined, listed, inList(all('li(p(ab))')).replace('ul', 'ol')],
  ['indent', indentCommand, undefined, listed, inList(`ul(${all('li(p(ab))')})`)],
  ['indent', indentCommand, undefined, plain, all('p(ab)')],
  ['justifyright', alignCommand, undefined, plain, all('p(ab)')],
  ['inserttodo', insertTodoCommand, undefined, plain, all('p(todo() ab)')],
  ['replace', replaceCommand, { keyword: 'ab', target: 'axb' }, plain, all('p(axb)')],
];

test.each(cases)(
  '%s changes hundreds of blocks in a few steps, and keeps the selection',
  (name, module, value, blocks, expected) => {
    const view = openEditor(...blocks());
    const before = view.state.doc;
    const dispatch = (tr: Transaction) => {
      // One step for each of the 300 blocks would break this limit.
      expect(tr.steps.length).toBeLessThan(30);
      view.dispatch(tr);
    };
    expect(module.execCommand?.({ name, value, state: view.state, dispatch, view })).toBe(true);
    const { doc, selection } = view.state;
    doc.check();
    // Catches a command that did nothing where the shape alone could not tell.
    expect(doc.eq(before)).toBe(false);
    expect(shape(view)).toBe(`p(first) ${expected} p(last)`);
    // The selection still runs from the first 'b' to the last 'a', with 298 whole lines between.
    // Replacing is left out because it changes that text itself.
    if (name !== 'replace')
      expect(doc.textBetween(selection.from, selection.to)).toBe(`b${'ab'.repeat(length - 2)}a`);
    // A single undo must bring back everything, however many pieces were changed.
    undo(view.state, view.dispatch);
    expect(view.state.doc.eq(before)).toBe(true);
    view.destroy();
  },
);

test('thousands of lines of code move in a few steps, and stay selected', () => {
  const view = openEditor(make('codeblock', `a|b\n${'ab\n'.repeat(2000)}a|b`));
  const { doc: before, selection } = view.state;
  const dispatch = (tr: Transaction) => {
    expect(tr.steps.length).toBeLessThan(30);
    view.dispatch(tr);
  };
  const move = (name: string) => indentCommand.execCommand?.({ name, state: view.state, dispatch, view });
  move('indent');
  // With the m flag, ^ matches at each line start, so all 2002 lines must have gained four spaces.
  expect(view.state.doc.textContent).toBe(before.textContent.replace(/^/gm, '    '));
  move('outdent');
  expect(view.state.doc.eq(before)).toBe(true);
  expect(view.state.selection.toJSON()).toEqual(selection.toJSON());
  const { doc } = view.state;
  move('outdent');
  // Compares identity, not content: with nothing left to outdent, the transaction may hold no
  // step, as even one without effect would make a new document.
  expect(view.state.doc).toBe(doc);
  view.destroy();
});
