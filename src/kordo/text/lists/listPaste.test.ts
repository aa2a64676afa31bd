/*
 * Pastes slices into a list of two items and compares the resulting note, written as a short
 * string, with the expected one. Both tables follow the same path: open a note, fit the slice to
 * the caret, replace the selection with it, read the shape. The first has the caret at the end of
 * an item, the second amid its text.
 */
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { beforeAll, expect, test } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { block, openNote, p, shape } from '../../base/testing/noteView';
import { textFeature } from '../textFeature';
import { fitSliceIntoItem } from './listPaste';

beforeAll(() => editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never));

const item = (text: string) => block('li', p(text));

// The number is the slice's open depth at its start: with 1 the first line flows into the caret's
// item, so "x" and "a" become "xa"; with 0 the block stays whole.
test.each<[string, Node[], number, string]>([
  ['lines become items', [p('a'), p('b')], 1, 'ul(li(p(xa)) li(p(b|)) li(p(y)))'],
  ['tasks are items like the others', [p('a'), p(block('todo'), 'b')], 1, 'ul(li(p(xa)) li(p(b|)) li(p(y)))'],
  [
    'a heading ends the list, and those after it stay what they are',
    [block('h', 'a'), p('b')],
    0,
    'ul(li(p(x))) h(a) p(b|) ul(li(p(y)))',
  ],
  [
    'lines of code are lines of an item',
    [p('a'), block('codeblock', 'c\nd'), p('e')],
    1,
    'ul(li(p(xa)) li(p(c) p(d)) li(p(e|)) li(p(y)))',
  ],
  [
    'a list that a quote parts goes on as it was',
    [p('a'), p('b'), block('blockquote', p('q')), p('c'), p('d')],
    1,
    'ul(li(p(xa)) li(p(b))) blockquote(p(q)) ul(li(p(c)) li(p(d|)) li(p(y)))',
  ],
])('%s', (_, blocks, openStart, expected) => {
  const view = openNote([textFeature], [block('ul', item('x|'), item('y'))]);
  const slice = fitSliceIntoItem(new Slice(Fragment.from(blocks), openStart, 1), view);
  view.dispatch(view.state.tr.replaceSelection(slice));
  expect(shape(view)).toBe(expected);
});

// The two numbers are the open depths at start and end. They decide where "z" from behind the
// caret lands: a closed list leaves it an item of its own, an open last line takes it in, as in
// "bz".
test.each<[string, Node[], number, number, string]>([
  ['a list', [block('ul', item('a'), item('b'))], 0, 0, 'ul(li(p(xa)) li(p(b)) li(p(z)) li(p(y)))'],
  ['a line and a list', [p('a'), block('ul', item('b'))], 1, 3, 'ul(li(p(xa)) li(p(bz)) li(p(y)))'],
  ['a list and a line', [block('ul', item('a')), p('b')], 0, 1, 'ul(li(p(xa)) li(p(bz)) li(p(y)))'],
  [
    'a list and two lines',
    [block('ul', item('a')), p('b'), p('c')],
    0,
    1,
    'ul(li(p(xa)) li(p(b)) li(p(cz)) li(p(y)))',
  ],
  [
    'a list between lines',
    [p('a'), block('ul', item('b')), p('c')],
    1,
    1,
    'ul(li(p(xa)) li(p(b)) li(p(cz)) li(p(y)))',
  ],
])('%s in the middle of an item parts nothing', (_, blocks, openStart, openEnd, expected) => {
  const view = openNote([textFeature], [block('ul', item('x|z'), item('y'))]);
  const slice = fitSliceIntoItem(new Slice(Fragment.from(blocks), openStart, openEnd), view);
  view.dispatch(view.state.tr.replaceSelection(slice));
  // Only the structure counts here, so the caret's mark is dropped before comparing.
  expect(shape(view).replace('|', '')).toBe(expected);
});
