/*
 * Checks which line height pasted text ends up with, by calling the plugin's transformPasted
 * directly on a hand-made slice.
 */
import { Slice } from 'prosemirror-model';
import { expect, test } from 'vitest';
import { openNote, p, schema } from '../../base/testing/noteView';
import { lineHeightPastePlugin } from './lineHeightPaste';

const high = (text: string, height: number) =>
  schema.text(text, [schema.marks.abbr.create({ lang: 'lineHeight', style: `line-height: ${height};` })]);

test.each([
  ['a line with its own height gives it', p(high('line', 2)), 'line-height: 2;'],
  ['a plain line takes it away', p('line'), undefined],
  ['an empty line lets it stay', p(), 'line-height: 3;'],
])('%s', (_, line, expected) => {
  const view = openNote([], [line], [lineHeightPastePlugin()]);
  // Open by one level at both ends, as when text is copied from within a paragraph.
  let slice = new Slice(schema.nodes.doc.create(null, [p(high('pasted', 3))]).content, 1, 1);
  view.someProp('transformPasted', transform => {
    slice = transform.call(view.state.plugins[0], slice, view, false);
  });
  // Without any mark this is undefined, which the plain line expects.
  const [mark] = slice.content.firstChild?.firstChild?.marks ?? [];
  expect(mark?.attrs.style).toBe(expected);
});
