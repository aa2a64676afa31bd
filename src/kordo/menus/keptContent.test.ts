/*
 * Checks what becomes of content when commands convert, wrap, delete or insert, and when a note is
 * saved with a selection in it. Tests open an editor on a few small blocks, where '|' in a text
 * marks an end of the selection, and run a command through `run`. A refusal shows as the answer
 * false; otherwise the outline from `shape`, or the document itself, is compared with what should
 * be left.
 */
import type { Node } from 'prosemirror-model';
import { AllSelection, type Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { expect, test } from 'vitest';
import { make, marked, openEditor, p, run, selectNode, shape } from '../base/testing/testEditor';
import { calloutBox } from '../callout/calloutBox';
import { dateCommand } from '../cards/dates/dateCommands';
import { codeBlockCommand } from '../code/codeBlockCommand';
import { createLinkCommand } from '../links/createLinkCommand';
import { docWithSelectionMarkers, takeSelectionMarkers } from '../note/content/selectionMarkers';
import { insertLineCommand } from '../text/paragraphs/insertLineCommand';
import { quoteBox } from '../text/quotes/quoteBox';
import { insertTodoCommand } from '../text/todo/todoCommands';
import { convertBlockCommand, deleteBlockCommand } from './blockCommands';

/**
 * One row of two cells, 'a' and 'b'. The test of saved selections counts positions inside it, so
 * another cell or a longer text would shift them.
 */
const table = (type = 'table') => make(type, make('tr', [make('td', p('a')), make('td', p('b'))]));
const list = (type: string, text: string) => make(type, make('li', p(text)));

test.each<[string, Node, string]>([
  ['a formula', make('mathblock', [], { latex: 'eA==' }), 'p'],
  ['a rule', make('hr'), 'h1'],
  ['a table', table(), 'blockquote'],
  ['text', p('text'), 'hr'],
  ['text', p('text'), 'table'],
  ['text', p('text'), 'nothing'],
  ['encrypted text', p(['a', make('crypt', [], { ciphertext: 'x' })]), 'codeblock'],
])('%s is not converted where it would be lost (case %#)', (_name, block, blockType) => {
  const view = openEditor(block, p('end'));
  const { doc } = view.state;
  expect(run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType })).toBe(false);
  // `toBe` compares identity: documents are immutable, so any step that changed something would
  // have left another object here.
  expect(view.state.doc).toBe(doc);
});

test.each(['blockquote', 'callout', 'h1'])('a comment stays with its text in %s', blockType => {
  const view = openEditor(p(marked('text', 'comment')));
  run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType });
  expect(shape(view)).toContain('comment(text)');
});

test.each([quoteBox.command, calloutBox.command])(
  'a comment stays with the selected text that goes into a box (%#)',
  command => {
    // Both signs stand outside the marked text, so the whole commented word is selected when the
    // box is made.
    const view = openEditor(p(['|', marked('text', 'comment'), '|']));
    run(view, command, '');
    expect(shape(view)).toContain('comment(text)');
  },
);

test('the boxes of a quote’s lines become the signs of the items', () => {
  const line = p([make('todo', [], { checked: true }), 'done']);
  const convert = (blockType: string) => {
    const view = openEditor(make('blockquote', [line, p('more')]));
    run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType });
    return {
      text: shape(view),
      ticked: view.state.doc.firstChild?.children.map(({ attrs }) => attrs.checked),
    };
  };
  expect(convert('ul')).toEqual({ text: 'ul(li(p(done)) li(p(more)))', ticked: [null, null] });
  expect(convert('todolist')).toEqual({ text: 'todolist(li(p(done)) li(p(more)))', ticked: [true, false] });
});

test('deleting a list leaves the next one', () => {
  const view = openEditor(list('ul', 'a'), list('ol', 'b'));
  run(view, deleteBlockCommand, 'deleteblock', { pos: 0 });
  expect(shape(view)).toBe('ol(li(p(b)))');
});

// The selection starts and ends in plain paragraphs, so looking at its two ends alone would miss
// the table between them.
test.each(['table', 'smarttable'])('a selection that holds a %s is not wrapped', type => {
  const view = openEditor(p('|a'), table(type), p('b|'));
  const answers = [quoteBox.command, calloutBox.command, codeBlockCommand].map(command =>
    run(view, command, ''),
  );
  expect(answers).toEqual([false, false, false]);
});

test('a line goes beside the line of a selected chip', () => {
  const view = openEditor(p(['a', make('date', [], { timestamp: 1 }), 'b']));
  selectNode(view, 2);
  run(view, insertLineCommand, 'insertLine', { content: 'new' });
  // Typing shows where the caret went: 'newX' means the end of the new line, while the chip at
  // position 2 stays in its own line.
  view.dispatch(view.state.tr.insertText('X'));
  expect(shape(view)).toBe('p(a date() b) p(newX)');
});

test('nothing is made that the next save would drop', () => {
  expect(run(openEditor(make('codeblock', 'a|')), createLinkCommand, 'createlink', 'https://a.test')).toBe(
    false,
  );
  expect(run(openEditor(p('|a'), make('codeblock', 'b|')), dateCommand, 'date')).toBe(false);
  expect(run(openEditor(list('todolist', '|a|')), insertTodoCommand, 'inserttodo')).toBe(false);
  const view = openEditor(p('|a'), list('todolist', 'b|'));
  run(view, insertTodoCommand, 'inserttodo');
  expect(shape(view)).toBe('p(todo() a) todolist(li(p(b)))');
});

// A case either returns a selection for the test to dispatch, or selects a node itself and returns
// undefined.
test.each<[string, (view: ReturnType<typeof openEditor>) => Selection | undefined]>([
  ['all', ({ state }) => new AllSelection(state.doc)],
  ['a rule', view => void selectNode(view, 2)],
  ['a table', view => void selectNode(view, 3)],
  ['cells', ({ state }) => CellSelection.create(state.doc, 5, 10)],
])('a note that is saved with a selection of %s comes back as it was', (_name, select) => {
  // Positions count from here: the empty paragraph takes 0 to 2, the rule stands at 2 and the
  // table at 3. Its row is at 4 and its first cell at 5; that cell is 5 long, so the second is at
  // 10.
  const view = openEditor(p(), make('hr'), table(), make('codeblock', 'code'));
  const selection = select(view);
  if (selection) view.dispatch(view.state.tr.setSelection(selection));
  // Markers are written into the document and taken out again; one left behind, or content lost
  // with it, would show in the JSON.
  const { doc } = takeSelectionMarkers(docWithSelectionMarkers(view.state, view));
  expect(doc.toJSON()).toEqual(view.state.doc.toJSON());
});
