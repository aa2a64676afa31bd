/*
 * Checks what the assistant is given to read, how stored answers join into a page and what the
 * popover's input says. The helpers read title, locale and editor instance from shared state, so
 * tests set these before calling.
 */
import { CellSelection } from 'prosemirror-tables';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { setEditorInstance } from '../../base/editor/editorInstance';
import { setLocale, setNoteTitle } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { block, openNote, p } from '../../base/testing/noteView';
import type { AIWriteRecord } from '../gateway/writeRecords';
import * as context from './aiContext';
import * as popoverLook from './popoverLook';
import * as recordChain from './recordChain';

const helpers = { ...context, ...popoverLook, ...recordChain };

beforeEach(() => editorConfig.init({ rte: {}, env: { client: 'mac' } } as any));
afterEach(() => {
  dispatchToStore(setNoteTitle(''));
});

// The limit is tested before a piece is added: at exactly 20,000 characters "bc" still goes in,
// giving 20,002, and "a" stays out. At 20,001 the loop ends at once.
test('context is cut to whole pieces from its end', () => {
  const long = 'x'.repeat(helpers.contextLimit);
  expect(helpers.cutContextFromEnd(['a', 'bc', long], false)).toBe(`bc${long}`);
  expect(helpers.cutContextFromEnd(['a', `${long}y`], false)).toBe(`${long}y`);
});

test.each([
  ['Untitled note', 'one\n\n two'],
  [' Plan ', 'Plan\none\n\n two'],
])('a note called "%s"', (title, expected) => {
  dispatchToStore(setNoteTitle(title));
  const view = openNote([], [p('one'), p(), p(' two|')]);
  setEditorInstance({ view } as any);
  expect(helpers.getContextBefore(view.state.selection.from)).toBe(expected);
});

test('the cells that one asks about are read in their order, wherever the pointer went', () => {
  const cells = ['one', 'two', 'three'].map(text => block('td', p(text)));
  const view = openNote([], [block('table', block('tr', ...cells))]);
  setEditorInstance({ view } as any);
  const { tr, doc } = view.state;
  // The cells begin at 2, 9 and 16. With the head in the last one, its range comes first in the
  // selection; unsorted, the text would begin with "three".
  view.dispatch(tr.setSelection(CellSelection.create(doc, 2, 16)));
  expect(helpers.getSelectionText()).toBe('one\ntwo\nthree');
});

const record = (requestId: string, safeMessageText: string, ...dependents: string[]) =>
  ({ requestInfo: { requestId }, safeMessageText, dependents }) as unknown as AIWriteRecord;

// Page 3 is "c" after "a": "b" isn't among its dependents, and "later" matches no earlier record.
// Page 4 lies past the end.
test('a page holds its answer and those that it continues', () => {
  const records = [record('a', 'one\n\n'), record('b', 'x'), record('c', '|h|\n|-|\n|d|', 'a', 'later')];
  const types = (page: number) => helpers.mergeRecordChain(records, page).map(({ type }) => type);
  expect([types(1), types(2), types(3), types(4)]).toEqual([['p'], ['p'], ['p', 'table'], []]);
});

// A blank line goes in where words would be drawn into the table or list; "**Then**" counts as
// words, having no space after its first asterisk. Further rows and items join directly, as does
// text in a code fence still open.
test.each([
  ['|h|\n|-|\n|d|', 'So much for that', ['table', 'p']],
  ['|h|\n|-|\n|d|\n', '|e|', ['table']],
  ['- a\n- b', '**Then** more', ['ul', 'p']],
  ['1. a', '2. b', ['ol']],
  ['```\n- a', 'b: c', ['pre']],
])('%j goes on with %j', (first, second, types) => {
  const blocks = helpers.mergeRecordChain([record('a', first), record('b', second, 'a')], 2);
  expect(blocks.map(({ type }) => type)).toEqual(types);
});

// The complete status outranks the scenario, so "outline" shows no example.
test.each([
  ['complete', 'plain', 'outline', '请输入调整内容的关键词'],
  ['initial', 'selectedText', null, '选择下列场景或告诉AI如何编辑'],
  ['initial', 'selectedText', 'unknown', '告诉AI如何编辑'],
  ['initial', 'plain', null, 'AI帮我写什么'],
])('the input of a popover that is %s, %s, %s says %s', (status, mode, scenario, text) => {
  dispatchToStore(setLocale('zh_CN'));
  expect(helpers.getInputPlaceholder(status, mode, scenario)).toBe(text);
});
