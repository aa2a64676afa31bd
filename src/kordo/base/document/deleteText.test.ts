/*
 * Runs deleteText on small documents, where bars in the text mark the two ends of the selection,
 * and compares the shape of what is left. Each case has an editor of its own: the transaction is
 * changed first and then dispatched, so that the view holds the result. Some cases take the first
 * line away whole, others keep a part of it that goes on with the rest of the last.
 */
import { expect, test } from 'vitest';
import { make, openEditor, p, shape } from '../testing/testEditor';
import { deleteText } from './deleteText';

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
  [
    'what a callout and a quote end and begin with',
    [make('callout', [p('a|b')]), make('blockquote', [p('c|d'), p('e')])],
    'callout(p(ad)) blockquote(p(e))',
  ],
  [
    'a line and the start of a task',
    [make('h', '|a'), make('todolist', [li('b|c', true)])],
    'todolist(li checked=true(p(c)))',
  ],
  [
    'a part of a line and of code, which don’t mix',
    [p('a|b'), make('codeblock', 'c|d')],
    'p(a) codeblock(d)',
  ],
  [
    'the text of all items, and leaves one to write in',
    [make('todolist', [li('|a', true), li('b|')])],
    'todolist(li checked=true(p()))',
  ],
])('deletes %s', (_, blocks, expected) => {
  const view = openEditor(...blocks);
  const { tr } = view.state;
  deleteText(tr);
  view.dispatch(tr);
  // Throws when some content breaks the schema, which the comparison of shapes below would not
  // name as the cause.
  view.state.doc.check();
  expect(shape(view, 'checked')).toBe(expected);
  view.destroy();
});
