/*
 * Checks that a transaction with three steps, a selection, stored marks and a meta value comes
 * through a rebase whole.
 */
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { p, schema } from '../../base/testing/noteView';
import { rebase } from './rebase';

test('a change is made again on top of a letter that went in the meantime', () => {
  const doc = schema.nodes.doc.create(null, [p('aaab'), p('second')]);
  const before = EditorState.create({ doc });
  const made = before.tr.insertText('new ', 7).insertText('er', 10).delete(13, 15).setMeta('told', true);
  made.setSelection(TextSelection.create(made.doc, 10));
  // Bold was pressed for what is written next.
  made.setStoredMarks([schema.mark('bold')]);
  // The first paragraph loses one letter, so all behind it moves by one: the caret at 10, between
  // "new" and "er", has to come out at 9.
  const now = before.apply(before.tr.delete(2, 3));
  const after = now.apply(rebase(made, now));
  expect(after.doc.textBetween(0, after.doc.content.size, '|')).toBe('aab|newer cond');
  expect(after.selection.head).toBe(9);
  expect(rebase(made, now).getMeta('told')).toBe(true);
  expect(after.storedMarks).toEqual([schema.mark('bold')]);
});
