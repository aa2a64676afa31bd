import { joinTextblockForward } from 'prosemirror-commands';
import { history, undo } from 'prosemirror-history';
import { CellSelection } from 'prosemirror-tables';
import { expect, test } from 'vitest';
import * as noteView from '../../base/testing/noteView';
import { canRun, make, openEditor, p, run, select, shape } from '../../base/testing/testEditor';
import { indentCommand } from '../paragraphs/indentCommand';
import { controlTodosCommand, insertTodoCommand } from './todoCommands';
import { todoPlugin } from './todoPlugin';

const todo = (checked = false) => make('todo', [], { checked });

test('a check box goes where the caret is, or before each selected line', () => {
  const one = openEditor(p('a|b'));
  run(one, insertTodoCommand, 'inserttodo');
  expect(shape(one)).toBe('p(a todo() b)');

  // Each line is judged by itself: the first gains a box, the empty one is skipped, and the last
  // loses the box it had.
  const several = openEditor(p('|one'), p(), p([todo(), 'three|']));
  run(several, insertTodoCommand, 'inserttodo');
  expect(shape(several)).toBe('p(todo() one) p() p(three)');
});

test('code takes no check box', () => {
  const view = openEditor(make('codeblock', 'a|b'));
  // The refusal comes before the command looks at dispatch, so the dry run and the real run agree.
  expect(canRun(view, insertTodoCommand, 'inserttodo')).toBe(false);
  expect(run(view, insertTodoCommand, 'inserttodo')).toBe(false);
  expect(shape(view)).toBe('codeblock(ab)');
});

test('a caret checks all of the note, a selection its own', () => {
  const view = openEditor(p([todo(), 'a']), p([todo(true), 'b']));
  const checked = () => shape(view, 'checked').match(/checked=\w+/g);
  // From 1 to 3 lies the first box with its letter, so the flip turns that one on and leaves the
  // second, already ticked, alone.
  select(view, 1, 3);
  run(view, controlTodosCommand, 'controltodos');
  expect(checked()).toEqual(['checked=true', 'checked=true']);
  select(view, 2);
  run(view, controlTodosCommand, 'controltodos', 'off');
  expect(checked()).toEqual(['checked=false', 'checked=false']);
  // Unlike controltodos, the toggle at a caret stays within the caret's own line.
  run(view, insertTodoCommand, 'inserttodo', 'toggle');
  expect(checked()).toEqual(['checked=true', 'checked=false']);
});

test('a box that would begin a bullet makes the list a check list, as it is stored', () => {
  const item = (text: string) => make('li', p(text));
  const view = openEditor(make('ul', [item('one'), item('|two')]), p('next'));
  run(view, insertTodoCommand, 'inserttodo');
  expect(shape(view)).toBe('todolist(li(p(one)) li(p(two))) p(next)');

  const within = openEditor(make('ul', [item('on|e')]));
  run(within, insertTodoCommand, 'inserttodo');
  expect(shape(within)).toBe('ul(li(p(on todo() e)))');

  // One selected line lies outside the list, so the list is not converted: the plain line gets a
  // box and the bullet is passed over.
  const mixed = openEditor(p('|a'), make('ul', [item('b|')]));
  run(mixed, insertTodoCommand, 'inserttodo');
  expect(shape(mixed)).toBe('p(todo() a) ul(li(p(b)))');
});

test('boxes and indents reach all selected cells', () => {
  const row = (text: string) => make('tr', [make('td', p(text)), make('td', p('x'))]);
  const view = openEditor(make('table', [row('a'), row('b')]));
  const cells: number[] = [];
  view.state.doc.descendants((node, pos) => {
    if (/^[ab]$/.test(node.textContent) && node.type.name === 'td') cells.push(pos);
  });
  // The two cells form the first column. In document order an x cell lies between them, so a
  // command that went from start to end would wrongly change it.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, cells[0], cells[1])));
  run(view, indentCommand, 'indent');
  run(view, insertTodoCommand, 'inserttodo');
  run(view, controlTodosCommand, 'controltodos', 'on');
  const cell = (text: string) => `td(p indent=1(todo checked=true() ${text})) td(p indent=0(x))`;
  expect(shape(view, 'indent', 'checked')).toBe(`table(tr(${cell('a')}) tr(${cell('b')}))`);
});

test('a task that goes on in the line above leaves its box, and undo brings that back', () => {
  const task = noteView.p(noteView.block('todo', { checked: true }), 'b');
  const view = noteView.openNote([], [noteView.p('a|'), task], [history(), todoPlugin()]);
  joinTextblockForward(view.state, view.dispatch);
  expect(noteView.shape(view)).toBe('p(a|b)');
  // One undo reverts both the join and the appended removal, tick included.
  undo(view.state, view.dispatch);
  expect(noteView.shape(view, 'checked')).toBe('p(a|) p(todo checked=trueb)');
});

// In a check list the tick moves from the box to the item; a bulleted item has no place for it, so
// it goes with the box.
test.each([
  ['ul', 'ul(li(p(a)) li(p(|b)))'],
  ['todolist', 'todolist(li(p(a)) li checked=true(p(|b)))'],
])('a task that an empty item takes up is an item like the others: %s', (kind, expected) => {
  const task = noteView.p(noteView.block('todo', { checked: true }), 'b');
  const list = noteView.block(
    kind,
    noteView.block('li', noteView.p('a')),
    noteView.block('li', noteView.p('|')),
  );
  const view = noteView.openNote([], [list, task], [history(), todoPlugin()]);
  joinTextblockForward(view.state, view.dispatch);
  expect(noteView.shape(view, 'checked')).toBe(expected);
});
