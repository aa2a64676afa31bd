/*
 * Runs the passage commands against a small test editor and checks the records on the paragraphs
 * as well as the text.
 */
import { expect, test } from 'vitest';
import { markerSummaryCodec } from '../base/schema/markerSummaryCodec';
import { ask, openEditor, p, run, shape } from '../base/testing/testEditor';
import {
  addPassageCommand,
  removeSummaryCommand,
  summaryCommand,
  updatePageNumberCommand,
} from './bookNoteCommands';

test('passages are added, get their page number, and go without the other text', () => {
  const view = openEditor(p('mine'));
  run(view, addPassageCommand, 'tovrasil', { book: 'one\r\ntwo', guid: 'a', pageNum: 3, time: 5 });
  run(view, addPassageCommand, 'tovrasil', { book: 'three', guid: 'b', pageNum: 4 });
  expect(ask(view, summaryCommand, 'summary')).toBe('onetwothree');

  const records = () => view.state.doc.children.map(({ attrs }) => markerSummaryCodec.flatten(attrs.summary));
  const before = records();
  run(view, updatePageNumberCommand, 'updatepagenum', { guid: 'a', pageNum: 7 });
  // All else that is known of the passage stays.
  expect(records()).toEqual(
    before.map(record => (record?.guid === 'a' ? { ...record, pageNum: 7 } : record)),
  );
  // Passage a was added with two book lines and one line for notes, and all three carry its guid.
  expect(before.filter(record => record?.guid === 'a')).toHaveLength(3);

  run(view, removeSummaryCommand, 'removesummary');
  // The two empty paragraphs are the unmarked ones that end each added passage; they stay because
  // only marked paragraphs are removed.
  expect(shape(view)).toBe('p(mine) p() p()');
});
