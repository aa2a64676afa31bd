/*
 * Runs the search, replace and marking commands against an editor drawn in the page, because many
 * results hang on layout: line boxes, painted elements, the window's scroll position. Notes are
 * built from small node helpers and opened with the three plugins that these commands work with. A
 * command or a transaction then acts on them, and the checks read the command's answer, the
 * highlight bar in the store, the painted elements or the note's shape. Positions are
 * ProseMirror's, so the first character of an opening paragraph stands at 1. Platform, config and
 * store outlive a test and are set anew before each.
 */
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { beforeEach, expect, test } from 'vitest';
import { pieces } from '../base/commands/editInPieces';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { pluginKeys } from '../base/editor/pluginKeys';
import { resetContext } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { ask, canRun, make, marked, openEditor, p, run, shape } from '../base/testing/testEditor';
import { findBlockPlugin } from './findBlockPlugin';
import { findPlugin } from './findPlugin';
import { hostSearchPlugin } from './hostSearchPlugin';
import {
  accentuateCommand,
  findBlockCommand,
  locateResourcesCommand,
  replaceCommand,
} from './replaceCommands';
import { replaceMatches } from './replaceMatches';
import { type SearchResult, searchCommand } from './searchCommand';

beforeEach(() => {
  platform.init('web');
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  dispatchToStore(resetContext());
});

/**
 * Reconfiguring keeps the document and puts these three plugins in place of those that openEditor
 * set up.
 */
function editorWith(...blocks: readonly Node[]) {
  const view = openEditor(...blocks);
  const plugins = [findPlugin(), findBlockPlugin(), hostSearchPlugin()];
  view.updateState(view.state.reconfigure({ plugins }));
  return view;
}
const search = (view: ReturnType<typeof openEditor>, value: object) =>
  ask(view, searchCommand, 'search', value) as SearchResult;

test('a term is found over formats, blocks and chips, and painted in its blocks', () => {
  const chip = make('date', [], { timestamp: 1 });
  const view = editorWith(p(['x', chip, marked('a', 'bold'), 'b a']), p('b'), make('blockquote', p('AB')));
  const result = search(view, { value: 'ab' });
  // The index is that of the last match that shows mostly in the window, here the third of three.
  expect(result).toMatchObject({ limit: 100, hasMore: false, count: 3, index: 2 });
  expect(result.items?.[0][0]).toMatchObject({ string: 'a b a', from: 1, to: 5, length: 4 });
  const painted = [...view.dom.querySelectorAll('.search-match')].map(({ textContent }) => textContent);
  // Three elements, but two matches: the bold cuts the first into 'a' and 'b'. The match that runs
  // from the first paragraph into the second is counted above and not painted, as highlights are
  // sought block by block.
  expect(painted).toEqual(['a', 'b', 'AB']);
  expect(editorStore.getState().highlightBar.positions).toHaveLength(3);
  // What is painted now cuts the text of the page into more nodes.
  expect(search(view, { value: 'ab' })).toEqual(result);
  // Typing ahead of the matches moves the paint along with its words.
  view.dispatch(view.state.tr.insertText('yy', 1));
  expect(view.dom.querySelector('.search-match')?.textContent).toBe('a');
});

// An index of -1 means that nothing was searched: the term is empty or the limit is 0. A search
// that finds nothing answers 0. A limit may come as a string, and hasMore needs a match beyond it:
// the text has three, so a limit of 2 leaves one over and a limit of 3 none.
test.each([
  [{ value: '' }, { limit: 100, hasMore: false, count: 0, items: [], index: -1 }],
  [
    { value: 'a', limit: 0 },
    { limit: 0, hasMore: false, count: 0, items: [], index: -1 },
  ],
  [
    { value: 'the', noteSearchMatching: true },
    { limit: 100, hasMore: false, count: 0, items: [], index: 0 },
  ],
  [
    { value: 'a', limit: '2', excludeMatches: true },
    { limit: 2, hasMore: true, count: 2, index: 1 },
  ],
  [
    { value: 'a', limit: 3, excludeMatches: true },
    { limit: 3, hasMore: false, count: 3, index: 2 },
  ],
])('%j', (options, result) => {
  expect(search(editorWith(p('a a the a')), options)).toEqual(result);
});

test('replacing is literal, one step, and in any letter case when asked', () => {
  const view = editorWith(p(['a.b axb A.B ', marked('a.b', 'bold')]));
  // Without a keyword, or with JSON that breaks off, the command reports that it can't run.
  expect(canRun(view, replaceCommand, 'replace', {})).toBe(false);
  expect(canRun(view, replaceCommand, 'replace', '{"keyword')).toBe(false);
  run(view, replaceCommand, 'replace', { keyword: 'a.b', target: '-' });
  // The dot stands for itself, so 'axb' stays, and 'A.B' stays because case counts by default. The
  // last dash has lost its bold: this command doesn't carry formats over unless asked.
  expect(shape(view)).toBe('p(- axb A.B -)');
  // Options may also come as JSON text. With no target the match is deleted, which leaves the two
  // spaces around 'A.B' side by side.
  run(view, replaceCommand, 'replace', JSON.stringify({ keyword: 'a.b', caseSensitive: false }));
  expect(shape(view)).toBe('p(- axb  -)');
});

test('what takes the place of a match looks like it, beside whatever formats', () => {
  const view = editorWith(p(['a ', marked('ab', 'bold'), marked('ab', 'italic'), 'ab']));
  // All three ranges refer to the note before any replacement, though each 'new' is one character
  // longer than its 'ab'. They also touch, so a replacement could easily pick up its neighbour's
  // format.
  const matches = [3, 5, 7].map(from => ({ from, to: from + 2 }));
  const { tr } = view.state;
  replaceMatches(tr, matches, 'new', { keepsMarks: true });
  view.dispatch(tr);
  expect(shape(view)).toBe('p(a  bold(new) italic(new) new)');
});

test('many matches in a line are replaced at once, as each by itself is, and the selection stays on its words', () => {
  const parts = [
    'a, ',
    marked('b, c', 'bold'),
    make('date', [], { timestamp: 1 }),
    ',',
    marked(', d', 'comment'),
  ];
  // Each of the 16 cases runs twice, with the usual length and with no bound, and both must give
  // the same document and selection. The check compares the two ways with each other, not with a
  // written result.
  const { length } = pieces;
  for (const selected of [
    [1, 1],
    [20, 40],
    [43, 43],
    [300, 100],
  ])
    for (const text of ['', ' and'])
      for (const keepsMarks of [true, false]) {
        const outcomes = [length, Number.POSITIVE_INFINITY].map(most => {
          pieces.length = most;
          const view = editorWith(p('top,'), p(Array(50).fill(parts).flat()));
          const found: { from: number; to: number }[] = [];
          // A text node's position is that of its first character: 'top,' starts at 1, so its
          // comma is 4 to 5. With four commas in each of the 50 groups, that makes 201 matches.
          view.state.doc.descendants((node, pos) => {
            for (const { index } of node.text?.matchAll(/,/g) ?? [])
              found.push({ from: pos + index, to: pos + index + 1 });
          });
          const [anchor, head] = selected;
          // The selection is set before the replacing, in the same transaction, so that it has to
          // be carried through the changes. The last pair runs backwards, with its head before its
          // anchor.
          const tr = view.state.tr.setSelection(TextSelection.create(view.state.doc, anchor, head));
          replaceMatches(tr, found, text, { keepsMarks });
          return [tr.doc.toJSON(), tr.selection.toJSON()];
        });
        // The object is shared with the editing code, so it is restored before the check, which
        // may throw.
        pieces.length = length;
        expect(outcomes[0]).toEqual(outcomes[1]);
      }
});

// Each line holds the term twice, which makes 40,000 matches in a single block.
test('tens of thousands of matches in code are replaced', () => {
  const view = editorWith(make('codeblock', ['let a = "a, b";\n'.repeat(20_000)]));
  run(view, replaceCommand, 'replace', { keyword: 'a', target: 'c' });
  expect(view.state.doc.textContent).toBe('let c = "c, b";\n'.repeat(20_000));
});

test('values that are picked in a smart table are not written over', () => {
  const types = ['text', 'number', 'date', 'degree', 'progressBar', 'checkBox'];
  const cells = types.map(type => make('td', p('5'), { typeInfo: { type, data: {} } }));
  const view = editorWith(p('5'), make('smarttable', make('tr', cells)));
  run(view, replaceCommand, 'replace', { keyword: '5', target: '6' });
  // Seven fives in order: the paragraph, then the six cells. Only the paragraph, the text cell and
  // the number cell change.
  expect(view.state.doc.textContent).toBe('6665555');
});

test.each([true, false])('a comment on a part of a match stays (with looks: %s)', keepsMarks => {
  const view = editorWith(p(['the ', marked('cat', 'comment'), ' sat']));
  const { tr } = view.state;
  // The match 'the cat' is 1 to 8, and only 5 to 8 carries the comment. The comment ends up over
  // the whole replacement, even when formats are not kept.
  replaceMatches(tr, [{ from: 1, to: 8 }], 'the dog', { keepsMarks });
  view.dispatch(tr);
  expect(shape(view)).toBe('p(comment(the dog)  sat)');
});

test('a term stays marked until the note changes', () => {
  const view = editorWith(
    p(['a', make('date', [], { timestamp: 1 }), 'ab']),
    make('foreigncontent', [], { vqml: 'a' }),
  );
  const marks = () => [...view.dom.querySelectorAll('.accentuate')].map(({ textContent }) => textContent);
  run(view, accentuateCommand, 'accentuate', 'A');
  // Letter case doesn't count here. The two marks are the paragraph's two letters, so the foreign
  // block adds none. Unlike search highlights, they go with the first edit.
  expect(marks()).toEqual(['a', 'a']);
  view.dispatch(view.state.tr.insertText('x', 1));
  expect(marks()).toEqual([]);
});

test('found resources are marked in the text and in tables', () => {
  const image = (hash: string) => make('image', [], { hash });
  const cell = make('td', [image('b')]);
  const view = editorWith(image('a'), make('table', make('tr', cell)), make('ul', make('li', p('c'))));
  run(view, findBlockCommand, 'findBlock', { resource: ['a', 'b'], deepFindResource: ['b'] });
  const { decorations } = pluginKeys.findBlock.getState(view.state)!;
  const specs = decorations.find().map(({ spec }: { spec: object }) => Object.keys(spec)[0]);
  // The resource 'b' is in both lists and still gets one decoration, the deep one.
  expect(specs).toEqual(['findBlock', 'deepFindBlock']);
  run(view, locateResourcesCommand, 'locateresources', [{ y: 120 }]);
  expect(editorStore.getState().highlightBar.positions).toEqual([[{ top: 120, y: 120 }]]);
});

test('of very many matches those near the window are painted', async () => {
  const view = editorWith(...Array.from({ length: 3000 }, (_, i) => p(`word ${i}`)));
  // An average that takes in the margins, good enough to scroll to about the 2000th paragraph.
  const lineHeight = view.dom.getBoundingClientRect().height / 3000;
  search(view, { value: 'word', excludeMatches: true });
  const painted = () => view.dom.querySelectorAll('.search-match');
  expect(painted().length).toBe(400);
  window.scrollTo(0, view.dom.getBoundingClientRect().top + window.scrollY + 2000 * lineHeight);
  // Repainting follows the scroll with a delay. Until then the marks are those of the note's
  // start, all above the window with a negative top.
  await expect.poll(() => [...painted()].some(mark => mark.getBoundingClientRect().top > 0)).toBe(true);
  expect(painted().length).toBe(400);
  window.scrollTo(0, 0);
});
