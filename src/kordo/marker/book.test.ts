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
  run(view, addPassageCommand, 'tovrasil', { book: 'one\r\ntwo', guid: 'a', pageNum: 3 });
  run(view, addPassageCommand, 'tovrasil', { book: 'three', guid: 'b', pageNum: 4 });
  expect(ask(view, summaryCommand, 'summary')).toBe('onetwothree');

  run(view, updatePageNumberCommand, 'updatepagenum', { guid: 'a', pageNum: 7 });
  const pages = view.state.doc.children.flatMap(
    ({ attrs }) => markerSummaryCodec.decode(attrs.summary)?.bookFragment?.pageNum ?? [],
  );
  expect(pages).toEqual([7, 7, 4]);

  run(view, removeSummaryCommand, 'removesummary');
  expect(shape(view)).toBe('p(mine) p() p()');
});
