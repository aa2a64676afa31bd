/*
 * Checks that a block, a range or a caret remembered in one view still means the same content
 * after somebody else has edited the shared note. Client a opens with the blocks and b with none,
 * so b has something to edit only after the first synchronize. The place is kept in a before b
 * dispatches its change, and the next synchronize brings that change to a. There
 * dispatchTransaction passes what arrives to followChange or followText.
 */
import { TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterEach, expect, test } from 'vitest';
import { followChange, followText, keepNode, keepRange } from '../../base/document/keptRanges';
import { block, p } from '../../base/testing/noteView';
import { closeAll, openShared, started, synchronize } from '../testing/testClients';

afterEach(closeAll);

/** As the page's view does. */
const followChanges = (view: EditorView) =>
  view.setProps({
    dispatchTransaction(this: EditorView, tr) {
      // Comes first, so that followChange gets a view that already holds the state after tr.
      this.updateState(this.state.apply(tr));
      followChange(this, tr);
    },
  });

/**
 * The position stands right before a top-level block: nodeAt(pos) is that block, and pos + 1 lies
 * just inside it.
 */
type Change = (tr: Transaction, pos: number) => Transaction;

const insertBehind: Change = (tr, pos) =>
  tr.insert(pos + tr.doc.nodeAt(pos)!.nodeSize, block('callout', p('other')));
const moveUp: Change = (tr, pos) => {
  const own = tr.doc.nodeAt(pos)!;
  // Deleting first keeps pos valid, since an insertion at 0 would push the block back by its own
  // size.
  return tr.delete(pos, pos + own.nodeSize).insert(0, own);
};
/**
 * Two further on, past the openings of the callout and its paragraph, is right before the first
 * letter.
 */
const write: Change = (tr, pos) => tr.insertText('!', pos + 2);
const remove: Change = (tr, pos) => tr.delete(pos, pos + tr.doc.nodeAt(pos)!.nodeSize);
const moveWordsIntoNext: Change = (tr, pos) => {
  const own = tr.doc.nodeAt(pos)!;
  // Needs a block behind this one. The words go in behind the range to delete, so that range
  // hasn't shifted.
  return tr.insert(pos + own.nodeSize + 1, own.content).delete(pos, pos + own.nodeSize);
};

test.each<[string, Change[], string | undefined]>([
  ['puts another behind it and moves it up', [insertBehind, moveUp], 'own'],
  ['does so and writes in it', [insertBehind, moveUp, write], '!own'],
  ['writes in it and does so', [write, insertBehind, moveUp], '!own'],
  ['puts another behind it and deletes it', [insertBehind, remove], undefined],
  ['moves its words into another', [insertBehind, moveWordsIntoNext], undefined],
])(
  'a menu that is open on a block means that one when somebody else %s meanwhile',
  async (_what, changes, text) => {
    const a = openShared([p('top'), block('callout', p('own')), p('end')]);
    const b = openShared();
    await started();
    synchronize(a, b);
    followChanges(a.view);
    const place = keepNode(a.view, 5);
    for (const change of changes) {
      const { tr, doc } = b.view.state;
      // Looked up anew for each change, as moveUp brings the block to 0. The ending still matches
      // '!own', but not 'other'.
      let own = 0;
      doc.forEach((node, pos) => {
        if (node.type.name === 'callout' && node.textContent.endsWith('own')) own = pos;
      });
      b.view.dispatch(change(tr, own));
    }
    synchronize(a, b);
    expect(place.isGone ? undefined : a.view.state.doc.nodeAt(place.from)?.textContent).toBe(text);
  },
);

test.each<[string, Change]>([
  ['makes it a heading', (tr, pos) => tr.setNodeMarkup(pos, tr.doc.type.schema.nodes.h, { level: 2 })],
  ['indents it', (tr, pos) => tr.setNodeAttribute(pos, 'indent', 1)],
  ['moves it', moveUp],
  [
    'puts it into a callout',
    (tr, pos) => {
      const line = tr.doc.nodeAt(pos)!;
      return tr.replaceWith(pos, pos + line.nodeSize, block('callout', line));
    },
  ],
])('a place in a line stays there when somebody else %s meanwhile', async (_what, change) => {
  const a = openShared([p('top'), p('one word'), p('end')]);
  const b = openShared();
  await started();
  synchronize(a, b);
  followChanges(a.view);
  // The line starts at 5 and its text at 6, so 'word' covers 10 to 14.
  const word = keepRange(a.view, 10, 14);
  const caret = keepRange(a.view, 10);
  b.view.dispatch(change(b.view.state.tr, 5));
  synchronize(a, b);
  expect([word.isGone, caret.isGone]).toEqual([false, false]);
  expect(a.view.state.doc.textBetween(word.from, word.to)).toBe('word');
  expect(caret.from).toBe(word.from);
});

/** With the caret there: of equal words the note alone doesn't tell which one went. */
const cut: (offset: number) => Change = offset => (tr, pos) => {
  // Four characters are a word and one space: offsets 0, 4 and 7 all leave 'cat cat'.
  tr.delete(pos + 1 + offset, pos + 5 + offset);
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1 + offset));
};
const joinUp: Change = (tr, pos) => tr.join(pos);

test.each<[string, Change, string]>([
  ['joins its line to the one above', joinUp, 'cat cat'],
  ['makes code of it', (tr, pos) => tr.setNodeMarkup(pos, tr.doc.type.schema.nodes.codeblock), 'cat cat'],
  ['deletes the same word before it', cut(0), 'cat'],
  ['deletes the same word behind it', cut(7), 'cat cat'],
  ['deletes it', cut(4), ''],
  ['deletes its line', remove, ''],
])('of several equal words one is still the same when somebody else %s', async (_what, change, before) => {
  const a = openShared([p('top'), p('cat cat cat'), p('end')]);
  const b = openShared();
  await started();
  synchronize(a, b);
  followChanges(a.view);
  const word = keepRange(a.view, 10, 13);
  b.view.dispatch(change(b.view.state.tr, 5));
  synchronize(a, b);
  const { doc } = a.view.state;
  // The text from the start of the line to the end of the kept word tells which one it is: 'cat'
  // after cut(0), 'cat cat' after cut(7).
  const shown = word.isGone ? '' : doc.textBetween(doc.resolve(word.from).start(), word.to);
  expect(shown.replace('top', '')).toBe(before);
});

test.each([5, 9, 13, 17])(
  'a search, a form or a menu that is open in a line goes on with its words when somebody else presses Enter there (%i)',
  async at => {
    const a = openShared([p('top'), p('one two six ten'), p('end')]);
    const b = openShared();
    await started();
    synchronize(a, b);
    const { doc } = a.view.state;
    const places = [6, 10, 14, 18];
    let found: string[] = [];
    a.view.setProps({
      dispatchTransaction(this: EditorView, tr) {
        this.updateState(this.state.apply(tr));
        // The places stay the old positions, so a later transaction without changes to the
        // document would overwrite the words found with wrong ones.
        if (!tr.docChanged) return;
        const now = places.map(pos => followText(tr, pos, 1).pos);
        found = now.map(pos => tr.doc.textBetween(pos, pos + 3));
      },
    });
    // Splits right before one of the four words. At 10, 'two' moves to 12, and a position left at
    // 10 would read only 't'.
    b.view.dispatch(b.view.state.tr.split(at + 1));
    synchronize(a, b);
    expect(found).toEqual(places.map(pos => doc.textBetween(pos, pos + 3)));
  },
);
