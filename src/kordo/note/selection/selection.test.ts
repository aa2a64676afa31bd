/*
 * Checks how a requested pair of positions becomes a selection, and when select-all takes in the
 * whole note.
 */
import { expect, test } from 'vitest';
import { ask, make, openEditor, p, run } from '../../base/testing/testEditor';
import { selectAllCommand, selectionCommand } from './selectionCommands';

/**
 * The paragraphs span 0 to 4 and 5 to 9, with the rule at 4 to 5; the text 'ab' lies between 1 and
 * 3.
 */
const blocks = [p('ab'), make('hr'), p('cd')];

// In the last case 0 and 5 both lie between blocks, so the ends move inwards to 1 and 3.
test.each([
  ['the text of a paragraph', { anchor: 0, head: 3 }, ['text', 1, 3]],
  ['a paragraph as a block', { anchor: 0, head: 0, type: 'node' }, ['node', 0, 4]],
  ['a block without text', { anchor: 4, head: 4 }, ['node', 4, 5]],
  ['the end of a line', { anchor: 3, head: 3 }, ['text', 3, 3]],
  ['text between places where none can be', { anchor: 0, head: 5, type: 'text' }, ['text', 1, 3]],
])('the host selects %s', (_, request, expected) => {
  const view = openEditor(...blocks);
  run(view, selectionCommand, 'selection', request);
  const { selection } = view.state;
  expect([selection.toJSON().type, selection.from, selection.to]).toEqual(expected);
  // Compared with the view's selection and not with the request, whose ends may have been moved.
  expect(ask(view, selectionCommand, 'selection')).toEqual({
    anchor: selection.anchor,
    head: selection.head,
  });
});

test('all of a note is selected that begins with code in which nobody writes', () => {
  const view = openEditor(make('codeblock', '|a'), p('b'));
  run(view, selectAllCommand, 'selectall');
  expect(view.state.selection.toJSON().type).toBe('all');
});
