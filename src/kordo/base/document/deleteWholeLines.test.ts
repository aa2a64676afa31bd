/*
 * Runs deleteWholeLines on selections marked by two bars, and checks both its answer and the shape
 * of the note afterwards.
 */
import { expect, test } from 'vitest';
import { make, openEditor, p, shape } from '../testing/testEditor';
import { deleteWholeLines } from './deleteWholeLines';

const li = (text: string, checked: boolean | null = null) => make('li', p(text), { checked });

test.each([
  [
    'an item at the end of its list',
    [make('ul', [li('a'), li('|b')]), make('blockquote', [p('|c'), p('d')])],
    'ul(li(p(a))) blockquote(p(c) p(d))',
  ],
  [
    'what is done, above what isn’t',
    [make('todolist', [li('|a', true), li('|b', false)])],
    'todolist(li checked=false(p(b)))',
  ],
  [
    'lines of several blocks',
    [make('blockquote', [p('a'), p('|b')]), make('h', 'c'), make('ul', [li('d'), li('|e')])],
    'blockquote(p(a)) ul(li(p(e)))',
  ],
  ['a part of a line', [p('a|b'), make('h', '|c')], null],
])('deletes %s', (_, blocks, expected) => {
  const view = openEditor(...blocks);
  const { tr } = view.state;
  // An expected null stands for a refusal: in "a|b" the selection starts inside its line, so the
  // answer is false and the transaction that is dispatched below has no steps.
  expect(deleteWholeLines(tr)).toBe(expected !== null);
  view.dispatch(tr);
  if (expected) expect(shape(view, 'checked')).toBe(expected);
  view.destroy();
});
