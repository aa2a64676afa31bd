/*
 * Opens several editors on one shared note inside a single process, lets them make edits apart
 * from each other, and then compares what they show. A local edit leaves an update in the client's
 * outbox; it reaches the others when `synchronize` runs or when a test applies it by hand with the
 * origin 'REMOTE'. Most cases follow one order: open the pages, wait for `started`, synchronize so
 * that they hold the same note, edit, synchronize again, compare. Edits made between two
 * synchronizations count as simultaneous. Numbers passed to the editor are ProseMirror positions,
 * where the start and the end of a block take one place each. The later cases repeat such
 * conflicts in either order or draw them at random.
 */
import * as fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { AllSelection, Plugin, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { EditorView } from 'prosemirror-view';
import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  applyUpdate,
  Doc,
  decodeUpdate,
  encodeStateAsUpdate,
  UndoManager,
  XmlElement,
  type XmlFragment,
  XmlText,
} from 'yjs';
import { asUndoStep } from '../../base/commands/undoSteps';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { block, p, schema, shape } from '../../base/testing/noteView';
import {
  type Client,
  closeAll,
  contentOf,
  inEitherOrder,
  openShared,
  overwrite,
  started,
  synchronize,
} from '../testing/testClients';
import { adoptShown } from './adoptShown';
import { renderDoc } from './renderShared';
import { Mapping, noteFragment } from './sharedTypes';

afterEach(closeAll);

/**
 * Only the first page is opened with blocks; the second gets them through `synchronize`. Both must
 * have started before that. A test that destructures just `[a]` still has a second page open
 * beside it.
 */
async function pair(...blocks: Node[]): Promise<[Client, Client]> {
  const a = openShared(blocks);
  const b = openShared();
  await started();
  synchronize(a, b);
  return [a, b];
}

/**
 * Writes at a position, not at the caret. In `p('one')` the text begins at 1, so 'X' at 2 gives
 * 'oXne', and 4 is the end of the text.
 */
const type = ({ view }: Client, text: string, pos: number) =>
  view.dispatch(view.state.tr.insertText(text, pos));

describe('two pages with one note', () => {
  test('what one writes shows at the other, and only that is sent', async () => {
    const [a, b] = await pair(p('one'), block('h', { level: 2 }, 'two'));
    expect(shape(b.view)).toBe('p(|one) h(two)');
    type(a, 'X', 2);
    expect(a.outbox).toHaveLength(1);
    // The limit in bytes fails when whole blocks are sent again for one letter.
    expect(a.outbox[0].length).toBeLessThan(30);
    synchronize(a, b);
    expect(shape(b.view)).toBe('p(|oXne) h(two)');
  });

  test('carets stay with their text when others write before them', async () => {
    const [a, b] = await pair(p('one'), p('two'));
    // The first paragraph takes 0 to 5 and the text of the second begins at 6, so 7 to 8 selects
    // the 'w'. The other page then puts ten places before it, five for 'more ' and five for the
    // new paragraph, and the selection has to move along to 17 and 18.
    b.view.dispatch(b.view.state.tr.setSelection(TextSelection.create(b.view.state.doc, 7, 8)));
    type(a, 'more ', 1);
    a.view.dispatch(a.view.state.tr.insert(0, p('new')));
    synchronize(a, b);
    expect(shape(b.view)).toBe('p(new) p(more one) p(t|w|o)');
  });

  test('what is private stays here and survives changes by others', async () => {
    const [a, b] = await pair(block('h', { level: 1 }, 'head'));
    // `opened` must not leave the page, hence the empty outbox. The letter that arrives next
    // changes this very heading, so its node is made anew and has to take the private value over
    // from the one shown before.
    b.view.dispatch(b.view.state.tr.setNodeAttribute(0, 'opened', 0));
    expect(b.outbox).toHaveLength(0);
    type(a, '!', 5);
    synchronize(a, b);
    expect(b.view.state.doc.firstChild!.attrs.opened).toBe(0);
    expect(a.view.state.doc.firstChild!.attrs.opened).toBe(1);
    expect(b.view.state.doc.textContent).toBe('head!');
  });

  test('printing the note and playing its recordings is nothing that others see', async () => {
    const cell = (type: string) => block(type, {}, block('tr', {}, block('td', {}, p('cell'))));
    const [a] = await pair(block('audio', { hash: 'a' }), cell('table'), cell('smarttable'));
    const { tr, doc } = a.view.state;
    tr.setNodeAttribute(0, 'playing', true);
    doc.forEach((node, pos) => {
      if ('printMode' in node.attrs) tr.setNodeAttribute(pos, 'printMode', true);
    });
    a.view.dispatch(tr);
    // One step for `playing` and one `printMode` step for each of the two tables. Without this
    // count the empty outbox would prove nothing, as it would also be empty if no attribute had
    // been set.
    expect(tr.steps).toHaveLength(3);
    expect(a.outbox).toHaveLength(0);
  });

  test('the colour of an element in a line goes to all, and goes again', async () => {
    const [a, b] = await pair(p('one ', block('todo'), ' two'));
    const colour = schema.marks.forecolor.create({ color: '#ff0000' });
    const colours = ({ view }: Client) => view.state.doc.firstChild!.child(1).marks.map(({ attrs }) => attrs);
    a.view.dispatch(a.view.state.tr.addNodeMark(5, colour));
    synchronize(a, b);
    expect(colours(b)).toEqual([colour.attrs]);
    // A page that joins later reads the colour from the stored note, which is another path than
    // receiving the change while both are open.
    const late = openShared();
    await started();
    synchronize(a, b, late);
    expect(colours(late)).toEqual([colour.attrs]);
    b.view.dispatch(b.view.state.tr.removeNodeMark(5, colour));
    synchronize(a, b, late);
    expect([a, late].map(colours)).toEqual([[], []]);
  });

  // The new words share letters with the old ones on purpose. Between 'winter' and 'warmer' a
  // plain comparison keeps 'w' and 'er' and swaps only 'int' for 'arm'; when the other page
  // deletes the old word, the kept letters go with it and 'arm' is left. Likewise 't' over 'teh'
  // must not live on as the old 't'.
  test.each([
    ['typed', 'teh', ['t', 'h', 'e']],
    ['dictated', 'winter', ['warmer']],
  ])('what is %s over a word stays whole when another deletes that word', async (_, word, pieces) => {
    const [a, b] = await pair(p(`one ${word} two`));
    const end = 5 + word.length;
    b.view.dispatch(b.view.state.tr.delete(5, end));
    const { tr } = a.view.state;
    a.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, 5, end)));
    // The first piece replaces the selected word, and later pieces go in at the caret which that
    // leaves behind.
    for (const piece of pieces) a.view.dispatch(a.view.state.tr.replaceSelectionWith(schema.text(piece)));
    synchronize(a, b);
    for (const { view } of [a, b]) expect(view.state.doc.textContent).toBe(`one ${pieces.join('')} two`);
  });

  test.each(['typed', 'corrected again'])(
    'who writes on behind a word that another has %s over stays behind the new one',
    async how => {
      const [a, b] = await pair(p('one two three'));
      // Position 8 is right behind 'two', at the edge of what the other page is about to replace.
      // That makes it unclear by position alone whether the caret belongs before or after the new
      // word.
      b.view.dispatch(b.view.state.tr.setSelection(TextSelection.create(b.view.state.doc, 8)));
      for (const word of how === 'typed' ? ['new'] : ['new', 'other']) {
        const { tr, doc } = a.view.state;
        // The index of ' three' plus one is the position where the middle word ends: 7 + 1 = 8 at
        // first, and again after 'new' has been written. In the second round 'other' thus goes
        // over 'new'.
        const end = doc.textContent.indexOf(' three') + 1;
        a.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, 5, end)));
        for (const letter of word) {
          a.view.dispatch(a.view.state.tr.replaceSelectionWith(schema.text(letter)));
          // The exchange after each letter makes the other page carry its caret through every
          // half-written state of the word.
          synchronize(a, b);
        }
      }
      // No position is given, so the text lands at the caret and shows where that was carried to.
      b.view.dispatch(b.view.state.tr.insertText(' more'));
      synchronize(a, b);
      const words = how === 'typed' ? 'one new more three' : 'one other more three';
      for (const { view } of [a, b]) expect(view.state.doc.textContent).toBe(words);
    },
  );

  test('a short word that is formatted keeps its letters, to which others hold on', async () => {
    const [a] = await pair(p('word'));
    a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 1, 5)));
    a.view.dispatch(a.view.state.tr.addMark(1, 5, schema.marks.bold.create()));
    expect(a.outbox).toHaveLength(1);
    // `ds` is the set of deletions in a Yjs update. If it is empty, the letters were formatted in
    // place; letters deleted and written again would lose the carets and edits that others tie to
    // them.
    expect(decodeUpdate(a.outbox[0]).ds.clients.size).toBe(0);
  });

  test.each([
    ['shared', 0],
    ['joined', 1],
  ])('who has %s a note empties it for all, as a first change too', async (_, who) => {
    const pages = await pair(p('one'), block('ul', block('li', p('two'))));
    const { view } = pages[who];
    const clear = () =>
      view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)).deleteSelection());
    // The first `clear` runs before this page has written anything. The second follows a typed
    // letter, so emptying is tried both as a first and as a later change.
    for (const write of [clear, () => type(pages[who], 'x', 1), clear]) {
      write();
      synchronize(...pages);
      expect(contentOf(pages[1 - who])).toEqual(contentOf(pages[who]));
    }
    expect(pages[1 - who].view.state.doc.textContent).toBe('');
  });

  test('letters that take another format in one step have it for all', async () => {
    const text = (mark: string) => schema.text('one', [schema.marks[mark].create()]);
    const [a, b] = await pair(block('p', {}, text('italic')));
    // The letters stay the same and only their mark differs, so a comparison of the text alone
    // would find nothing to send. The old mark has to go as well as the new one come.
    a.view.dispatch(a.view.state.tr.replaceWith(1, 4, text('bold')));
    synchronize(a, b);
    expect(b.view.state.doc.firstChild!.firstChild!.marks.map(({ type }) => type.name)).toEqual(['bold']);
  });

  test('a list that is too deep to be drawn is not cut short', async () => {
    const [a, b] = await pair(p('one'));
    // The deep list is built in a document without an editor, so that nothing tries to draw it
    // while it grows. It reaches the page as one update.
    const peer = new Doc();
    applyUpdate(peer, encodeStateAsUpdate(a.doc));
    peer.transact(() => {
      let parent: XmlElement | XmlFragment = noteFragment(peer);
      for (let depth = 0; depth < 9000; depth++) {
        const item = new XmlElement('li');
        const list = new XmlElement('ul');
        parent.push([list]);
        list.insert(0, [item]);
        const line = new XmlElement('p');
        item.insert(0, [line]);
        line.insert(0, [new XmlText('x')]);
        parent = list;
      }
    });
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    applyUpdate(b.doc, encodeStateAsUpdate(peer), 'REMOTE');
    error.mockRestore();
    expect(b.view.state.doc.textContent).toBe('one');
    // The page goes on showing its last state and notes that it is behind. If it took the blocks
    // that it doesn't show for deleted ones, its next change would remove them for everybody.
    expect(pluginKeys.ySync.getState(b.view.state)?.binding?.isBehind).toBe(true);
  });

  test('a page that once fails to show a change shows it soon, and is written in again', async () => {
    const [a, b] = await pair(p('one'));
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    // Only the next dispatch throws, and later ones reach the real method again. The update is in
    // the shared document by then, but not in the view.
    vi.spyOn(b.view, 'dispatch').mockImplementationOnce(() => {
      throw new Error('not now');
    });
    type(a, 'X', 1);
    synchronize(a, b);
    expect(b.view.state.doc.textContent).toBe('one');
    // Nothing further is sent here, so the text can only appear because the page tries again by
    // itself.
    await expect.poll(() => b.view.state.doc.textContent).toBe('Xone');
    error.mockRestore();
    // After 'Xone' the text ends at 5. That 'Y' reaches the other page shows that writing works
    // again after the failure.
    type(b, 'Y', 5);
    synchronize(a, b);
    expect([a, b].map(({ view }) => view.state.doc.textContent)).toEqual(['XoneY', 'XoneY']);
  });

  test('a text emptied here keeps what another typed into it meanwhile', async () => {
    const [a, b] = await pair(p('old'));
    // This may delete the three letters but not the shared text that holds them: in Yjs, what is
    // inserted into a deleted parent is deleted too, and 'new' would be lost.
    a.view.dispatch(a.view.state.tr.delete(1, 4));
    type(b, 'new', 4);
    synchronize(a, b);
    expect(contentOf(a)).toEqual(contentOf(b));
    expect(a.view.state.doc.textContent).toBe('new');
  });

  test('undo takes back only what this user did, with the selection', async () => {
    const [a, b] = await pair(p('one'), p('two'));
    a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 3)));
    a.view.dispatch(a.view.state.tr.insertText('X'));
    synchronize(a, b);
    // The 'X' has made the first paragraph six long, so the text of the second begins at 7 and
    // position 9 is behind its 'w'.
    type(b, 'Y', 9);
    synchronize(a, b);
    const { undoManager, hasUndoOps } = pluginKeys.yUndo.getState(a.view.state)!;
    expect(hasUndoOps).toBe(true);
    // The last change in the note is the 'Y' of the other page, and it has to stay. What goes is
    // the 'X', and the caret returns to where it was written.
    undoManager.undo();
    expect(shape(a.view)).toBe('p(on|e) p(twYo)');
    undoManager.redo();
    expect(shape(a.view)).toBe('p(onX|e) p(twYo)');
    expect(undoManager).toBeInstanceOf(UndoManager);
  });
});

test('undo and redo lead to the text that comes and goes, though one had clicked elsewhere', async () => {
  const a = openShared([p('one'), p('two')]);
  await started();
  const { undoManager } = pluginKeys.yUndo.getState(a.view.state)!;
  const click = (pos: number) =>
    a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, pos)));
  click(9);
  a.view.dispatch(a.view.state.tr.insertText(' new'));
  // The caret is put to the start of the note before each step. Where it stands afterwards
  // therefore comes from the undo or redo and isn't left over from the writing.
  const seen = (['undo', 'redo', 'undo', 'redo'] as const).map(direction => {
    click(1);
    undoManager[direction]();
    return shape(a.view);
  });
  const [without, withText] = ['p(one) p(two|)', 'p(one) p(two new|)'];
  expect(seen).toEqual([without, withText, without, withText]);
});

test('undo takes a composed word back whole, however long it took', async () => {
  const a = openShared([p('a')]);
  await started();
  const { undoManager } = pluginKeys.yUndo.getState(a.view.state)!;
  // `word` is the number of the composition that a change belongs to. Moving `lastChange` two
  // seconds back makes the pieces look too far apart to be joined by time, so that number has to
  // hold them together.
  const compose = (word: number, from: number, to: number, text: string) => {
    // So much time has gone by.
    if (undoManager.lastChange) undoManager.lastChange -= 2000;
    a.view.dispatch(a.view.state.tr.insertText(text, from, to).setMeta('composition', word));
  };
  // The first word starts at 2, behind 'a': 'n' goes to 2, 'i' to 3, and the finished character
  // replaces 2 to 4. The second word does the same from 3. Six changes must make two undo steps.
  for (const word of [1, 2]) {
    const start = 1 + word;
    compose(word, start, start, 'n');
    compose(word, start + 1, start + 1, 'i');
    compose(word, start, start + 2, '你');
  }
  const seen = (['undo', 'undo', 'redo', 'redo'] as const).map(direction => {
    undoManager[direction]();
    return a.view.state.doc.textContent;
  });
  expect(seen).toEqual(['a你', 'a', 'a你', 'a你你']);
});

test('undo takes back a composed word though another, which was begun before the note was shared, stayed as it was', async () => {
  // The getter is replaced on the prototype because the view doesn't exist yet: it must seem to be
  // composing while it is being opened. Right after that the real getter is put back.
  const composing = vi.spyOn(EditorView.prototype, 'composing', 'get').mockReturnValue(true);
  const a = openShared([p('a')]);
  composing.mockRestore();
  await started();
  a.view.dom.dispatchEvent(new CompositionEvent('compositionstart'));
  a.view.dispatch(a.view.state.tr.insertText('b', 2).setMeta('composition', 2));
  pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
  expect(a.view.state.doc.textContent).toBe('a');
});

test('undo parts what was typed in two places, and what a typed pattern made of it', async () => {
  const pattern = new Plugin({
    // Turns a paragraph that reads '# ' into an empty heading; 0 to 4 is that whole paragraph, two
    // letters and its two ends. Changes that come from the shared note are passed over, or undoing
    // the heading would bring '# ' back and at once make a heading of it again.
    appendTransaction: ([typed], _before, { doc, tr }) =>
      doc.firstChild!.textContent === '# ' && typed.docChanged && !typed.getMeta(pluginKeys.ySync)
        ? asUndoStep(tr.replaceWith(0, 4, block('h')))
        : null,
  });
  const a = openShared([p(''), p('one')], [pattern]);
  await started();
  const undo = () => pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
  const write = (text: string, pos: number) => a.view.dispatch(a.view.state.tr.insertText(text, pos));
  write('#', 1);
  write(' ', 2);
  write('T', 1);
  // `h(T)` takes 0 to 3, so the text of the second paragraph begins at 4. This is the other place,
  // and writing there has to begin a new undo step.
  write('X', 4);
  write('Y', 5);
  expect(shape(a.view)).toBe('h(T) p(XY|one)');
  const seen: string[] = [];
  // The four steps go back in turn: 'XY', then 'T', then the heading, then the '# ' that was
  // typed.
  for (let i = 0; i < 4; i++) {
    undo();
    seen.push(shape(a.view).replace('|', ''));
  }
  expect(seen).toEqual(['h(T) p(one)', 'h() p(one)', 'p(# ) p(one)', 'p() p(one)']);
});

describe('what others send', () => {
  test('an element outside the schema shows as a block that stands for it, and moves whole', async () => {
    const [a] = await pair(p('one'));
    const fragment = noteFragment(a.doc);
    const unknown = new XmlElement('hologram');
    // The cast gets a number past the type of `setAttribute`. It has to come back as the number 3
    // and not as the string '3' once the block has been moved.
    unknown.setAttribute('depth', 3 as unknown as string);
    const text = new XmlText();
    text.applyDelta([{ insert: 'ab' }, { insert: 'c', attributes: { bold: {}, sparkle: { n: 1 } } }]);
    unknown.insert(0, [text]);
    a.doc.transact(() => fragment.insert(1, [unknown]), 'REMOTE');
    const { view } = a;
    expect(shape(view)).toBe('p(|one) fallback');
    type(a, '!', 4);
    // It must be the same object, not an equal one: an edit in a neighbouring block may not write
    // the unknown element anew.
    expect(fragment.get(1)).toBe(unknown);

    const fallback = view.state.doc.child(1);
    // The paragraph is six long with its '!', and the fallback takes the one place from 6 to 7.
    // Moving it writes the element at a new place, so its name, attributes and text formats must
    // all be recovered from the fallback.
    view.dispatch(view.state.tr.delete(6, 7).insert(0, fallback));
    const moved = fragment.get(0) as XmlElement;
    expect(moved.nodeName).toBe('hologram');
    expect(moved.getAttribute('depth')).toBe(3);
    expect((moved.get(0) as XmlText).toDelta()[1].attributes).toEqual({ bold: {}, sparkle: { n: 1 } });
  });

  test('what the schema refuses is left out here, but not deleted for others', async () => {
    const [a] = await pair(p('one'));
    const fragment = noteFragment(a.doc);
    const row = new XmlElement('tr');
    // A row can't stand at the top of a note, so the page leaves it out. From here on the places
    // differ: the first block shown is the second child of the shared fragment, and edits have to
    // be written with that shift.
    a.doc.transact(() => fragment.insert(0, [row]), 'REMOTE');
    expect(shape(a.view)).toBe('p(|one)');
    type(a, 'X', 1);
    a.view.dispatch(a.view.state.tr.insert(0, p('new')));
    expect(fragment.toArray()).toContain(row);
    expect(fragment.toArray().map(child => child.toString())).toHaveLength(3);
    expect(a.view.state.doc.textContent).toBe('newXone');
  });

  test('formats that only other clients know stay on their text', async () => {
    const [a] = await pair(p('one'));
    const text = (noteFragment(a.doc).get(0) as XmlElement).get(0) as XmlText;
    // The format covers 'on' and has no mark in this schema, so the view can't show it. The 'X'
    // typed between the two letters must take it on, and the write must not strip it from them.
    a.doc.transact(() => text.format(0, 2, { sparkle: { n: 1 } }), 'REMOTE');
    type(a, 'X', 2);
    expect(text.toDelta()).toEqual([{ insert: 'oXn', attributes: { sparkle: { n: 1 } } }, { insert: 'e' }]);
  });

  test('nothing that they send runs in this page', async () => {
    const [a] = await pair(p('one'));
    const ran = vi.fn();
    // `ran` is put on the window so that a script, a link or an event handler made from the blocks
    // below would find it and be noticed.
    Object.assign(window, { ran });
    const script = new XmlElement('p');
    script.setAttribute('tagName', 'script');
    script.insert(0, [new XmlText('ran()')]);
    const link = new XmlElement('p');
    const text = new XmlText();
    text.applyDelta([{ insert: 'go', attributes: { link: { href: 'javascript:ran()' } } }]);
    link.insert(0, [text]);
    const heading = new XmlElement('h');
    heading.setAttribute('level', 'x onclick=ran()');
    a.doc.transact(() => noteFragment(a.doc).insert(1, [script, link, heading]), 'REMOTE');
    expect(a.view.dom.querySelector('script')).toBeNull();
    a.view.dom.querySelector('a')?.click();
    expect(ran).not.toHaveBeenCalled();
    // The text of the first block shows as plain letters, and the blocks themselves are kept.
    expect(shape(a.view)).toBe('p(|one) p(ran()) p(go) h()');
  });

  test('comment marks come as one attribute with all their threads', async () => {
    const [a] = await pair(p('one'));
    const text = (noteFragment(a.doc).get(0) as XmlElement).get(0) as XmlText;
    // The title holds two threads, parted by '&'. They show as two marks with the ids 'a' and 'b',
    // and after the edit both have to be joined again into the same single attribute.
    const tt = { title: 'comment|a&comment|b', color: 'inherit', style: 'border: 0;' };
    a.doc.transact(() => text.format(0, 3, { tt }), 'REMOTE');
    const { marks } = a.view.state.doc.firstChild!.firstChild!;
    expect(marks.map(({ attrs }) => attrs)).toEqual([
      { id: 'a', status: 2 },
      { id: 'b', status: 2 },
    ]);
    type(a, 'X', 2);
    expect(text.toDelta()[0].attributes).toEqual({ tt });
  });
});

test('while the next note takes its place, nothing of that one is written into a note', async () => {
  // As code that has the focus and gives it back when it goes.
  const leave = (view: EditorView) => {
    const dom = document.createElement('p');
    // `destroy` dispatches while the view is being changed over, which is the moment when the
    // content of one note could be written into the other.
    return { dom, contentDOM: dom, destroy: () => view.dispatch(view.state.tr) };
  };
  const nodeViews = { p: (_node: Node, view: EditorView) => leave(view) };
  const one = openShared([p('one')], [new Plugin({ props: { nodeViews } })]);
  const next = openShared([p('next')]);
  await started();
  const text = noteFragment(one.doc).toString();
  // The first view gets the state of the other note. Its old paragraph goes, and its `destroy`
  // sends a transaction in the midst of that.
  one.view.updateState(next.view.state);
  // Makes sure that the text kept for comparison holds the note; two empty strings would be equal
  // as well.
  expect(text).toContain('one');
  expect(noteFragment(one.doc).toString()).toBe(text);
});

test('what only this page knows of a block stays when the whole note is drawn anew', async () => {
  const a = openShared([block('h', { level: 2, opened: 0 }, 'one')]);
  await started();
  // Draws everything from the shared types, which don't hold `opened`. The value has to be taken
  // from the nodes shown until now.
  pluginKeys.ySync.getState(a.view.state)!.binding!._forceRerender();
  expect(a.view.state.doc.firstChild!.attrs.opened).toBe(0);
});

test('a long document from the host shows its head first', async () => {
  const [a] = await pair(...Array.from({ length: 30 }, (_, i) => p(`line ${i}`)));
  vi.useFakeTimers();
  const b = openShared();
  // With the clock faked, one millisecond takes the place of waiting for `started`. The first page
  // was opened before, while the timers were still real.
  vi.advanceTimersByTime(1);
  applyUpdate(b.doc, encodeStateAsUpdate(a.doc), { deferredRender: true });
  expect(b.view.state.doc.childCount).toBe(20);
  b.view.dispatch(b.view.state.tr.insertText('X', 1));
  // Ten of the thirty blocks aren't drawn yet when this page writes. They must not be taken for
  // deleted.
  expect(noteFragment(b.doc).length).toBe(30);
  vi.advanceTimersByTime(2000);
  expect(b.view.state.doc.childCount).toBe(30);
  vi.useRealTimers();
});

/**
 * One random step. `at` may be any natural number and is cut to size where it is used. The texts
 * include a character of two code units and the empty string. `deliver` 0 to 4 picks the page
 * whose update is passed on, modulo 3, and 5 passes nothing on.
 */
const inline = fc.record({
  at: fc.nat(),
  text: fc.constantFrom('a', 'bc ', '😀', '字', ''),
  kind: fc.constantFrom(
    'type',
    'delete',
    'split',
    'join',
    'bold',
    'insert',
    'move',
    'heading',
    'list',
    'undo',
  ),
  who: fc.nat(2),
  deliver: fc.nat(5),
});

/** One edit as a writer makes it. */
function edit({ view }: Client, { at, text, kind }: { at: number; text: string; kind: string }): void {
  const { state } = view;
  const { tr, doc } = state;
  // The remainder covers each position from 0 to the size of the note. `near` then finds the
  // closest place for a selection, which may be a block without text; such steps do nothing.
  const $pos = Selection.near(doc.resolve(at % (doc.content.size + 1))).$from;
  if (!$pos.parent.isTextblock) return;
  // No writer gets between the halves of a character.
  const outside = (at: number) =>
    at + Number(/[\udc00-\udfff]/.test(doc.textBetween(at, Math.min(at + 1, $pos.end()))));
  // In a paragraph with just one emoji, whose halves take 1 to 3, position 2 has the second half
  // behind it and becomes 3. At the end of the block nothing follows, and the position stays.
  const pos = outside($pos.pos);
  const end = outside(Math.min(pos + 3, $pos.end()));
  // The start of the outermost block around the position. For text in a list that is the whole
  // list, so 'insert' and 'move' act on blocks at the top of the note.
  const blockStart = $pos.before(1);
  const outer = doc.nodeAt(blockStart)!;
  switch (kind) {
    case 'type':
      tr.insertText(text || 'x', pos);
      break;
    case 'delete':
      tr.delete(pos, end);
      break;
    case 'split':
      if ($pos.parent.type.name === 'p') tr.split(pos);
      break;
    case 'join':
      // Only two neighbours of the same type at the top of the note are joined, and not the first
      // block, which has none before it.
      if (
        $pos.depth === 1 &&
        blockStart > 0 &&
        doc.resolve(blockStart).nodeBefore?.type === outer.type &&
        outer.isTextblock
      )
        tr.join(blockStart);
      break;
    case 'bold':
      if (pos < end) tr.addMark(pos, end, schema.marks.bold.create());
      break;
    case 'insert':
      tr.insert(blockStart, text ? p(text) : block('callout', p('in')));
      break;
    case 'move':
      tr.delete(blockStart, blockStart + outer.nodeSize);
      tr.insert(0, outer);
      break;
    case 'heading':
      if ($pos.depth === 1) tr.setBlockType(pos, pos, schema.nodes.h, { level: (at % 6) + 1 });
      break;
    case 'list':
      if ($pos.depth === 1 && outer.type.name === 'p')
        tr.replaceWith(blockStart, blockStart + outer.nodeSize, block('ul', block('li', outer)));
      break;
    case 'undo':
      pluginKeys.yUndo.getState(state)!.undoManager.undo();
      // Undo changes the view by itself. `tr` was begun on the state before that and must not be
      // dispatched any more.
      return;
  }
  if (tr.docChanged) view.dispatch(tr);
}

test('three pages end equal, whatever they write and in whatever order it arrives or is lost', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(inline, { maxLength: 25, size: 'max' }), async steps => {
      const group = [
        openShared([p('first'), block('ul', block('li', p('item'))), p('')]),
        openShared(),
        openShared(),
      ];
      await started();
      synchronize(...group);
      for (const step of steps) {
        const client = group[step.who];
        edit(client, step);
        // Throws when the page shows a note that breaks the schema, so a bad state is caught at
        // the step that made it and not at the end.
        client.view.state.doc.check();
        // Some updates arrive late, out of order, twice, or never.
        if (step.deliver === 5) continue;
        const from = group[step.deliver % 3];
        // Takes one update from anywhere in the outbox, which brings them out of order. It is gone
        // from there afterwards; an empty outbox yields nothing.
        const update = from.outbox.splice(step.at % (from.outbox.length || 1), 1)[0];
        if (!update) continue;
        // The sender is left out, and the first page gets the update only when `at` is odd.
        // Otherwise it misses one that the third page may already build upon.
        for (const to of group)
          if (to !== from && (to !== group[0] || step.at % 2)) applyUpdate(to.doc, update, 'REMOTE');
      }
      synchronize(...group);
      const [a, b, c] = group.map(contentOf);
      expect(b).toEqual(a);
      expect(c).toEqual(a);
      // What is shown is what others who come later will see.
      const late = openShared();
      await started();
      synchronize(group[0], late);
      expect(contentOf(late)).toEqual(a);
      // All forty runs happen within one test, so `afterEach` comes too late to close the pages of
      // each run.
      closeAll();
    }),
    { numRuns: 40 },
  );
});

test('a stand-in whose description says nothing neither stops the others nor gets lost', async () => {
  const [a, b] = await pair(p('one'));
  // The JSON breaks off, so no element can be made from it. The fallback itself has to travel with
  // its text unchanged, and the 'X' of the same transaction must still arrive.
  const broken = schema.nodes.fallback.create({ originalyfrag: '{"type":1' });
  a.view.dispatch(a.view.state.tr.insert(0, broken).insertText('X', 3));
  synchronize(a, b);
  expect(shape(b.view)).toBe('fallback p(|oXne)');
  expect(b.view.state.doc.firstChild!.attrs.originalyfrag).toBe('{"type":1');
});

test('a line that is joined to another keeps its last letter, though another parts that one meanwhile', async () => {
  for await (const [a, b] of inEitherOrder(p('one two.'), p('three.'))) {
    const { doc } = a.view.state;
    // The first line fills 1 to 9 and the second begins at 11. Deleting 5 to 11 takes 'two.' and
    // the line break, which leaves 'one three.', while the other page splits the first line at 5.
    a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(doc, 5, 11)));
    a.view.dispatch(a.view.state.tr.deleteSelection());
    b.view.dispatch(b.view.state.tr.split(5));
    // The second round carries over what a page may write while it takes in the first.
    for (let round = 0; round < 2; round++) synchronize(a, b);
    for (const { view } of [a, b])
      expect(view.state.doc.textBetween(0, view.state.doc.content.size, '/')).toContain('three.');
  }
});

test('two who type over the same line break at once keep the rest of the line once, and agree', async () => {
  for (const rest of ['hij', 'ghij'])
    for await (const [a, b] of inEitherOrder(p('abcde'), p(`f${rest}`))) {
      // 'abcde' fills 1 to 6 and the second line begins at 8, so both writers replace up to 9,
      // behind the 'f'. One leaves the 'a' and the other doesn't, so it goes as well.
      overwrite(a, 'X', 2, 9);
      overwrite(b, 'Y', 1, 9);
      for (let round = 0; round < 3; round++) synchronize(a, b);
      const [text, other] = [a, b].map(({ view }) => view.state.doc.textContent);
      expect(other).toBe(text);
      // Whether 'X' or 'Y' comes first is left open, hence the sorting. A rest that was kept twice
      // or lost would still show.
      expect([...text].sort().join('')).toBe(`XY${rest}`);
    }
});

test.each([
  ['g', 3, 11, 'abg'],
  ['at', 3, 14, 'abat'],
  ['at', 2, 14, 'aat'],
  ['a', 6, 7, 'abca'],
  ['at', 1, 14, 'at'],
  ['g', 1, 11, 'g'],
])(
  '"%s" that is written over the same letters stays when another deletes those',
  async (text, from, to, expected) => {
    for await (const [a, b] of inEitherOrder(p('abc'), p('a bag at'))) {
      overwrite(a, text, from, to);
      // Deletes all of 'a bag at', which fills 6 to 14. In the first case 'g' has replaced 3 to
      // 11, so it looks just like the old 'g' of 'bag'. Taken for that one, it would be deleted
      // here and 'ab' would remain.
      b.view.dispatch(b.view.state.tr.delete(6, 14));
      for (let round = 0; round < 3; round++) synchronize(a, b);
      for (const { view } of [a, b]) expect(view.state.doc.textContent).toBe(expected);
    }
  },
);

test('what is written over a selected cell stays whole when another deletes its table', async () => {
  const row = block('tr', {}, block('td', {}, p('tea')), block('td', {}, p('two')));
  for await (const [a, b] of inEitherOrder(block('table', {}, row), p('end'))) {
    const { state } = a.view;
    // The cell begins at 2, behind the starts of the table and the row, and its text fills 4 to 7.
    // Both letters of 'ta' also occur in 'tea', so only the selection tells that the cell was
    // written over and not shortened by an 'e'.
    a.view.dispatch(state.tr.setSelection(CellSelection.create(state.doc, 2)));
    const { tr } = a.view.state;
    tr.insertText('ta', 4, 7);
    a.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, 6)));
    b.view.dispatch(b.view.state.tr.delete(0, b.view.state.doc.child(0).nodeSize));
    for (let round = 0; round < 3; round++) synchronize(a, b);
    for (const { view } of [a, b]) expect(view.state.doc.textContent).toBe('taend');
  }
});

test.each(['types on', 'takes a step back'])(
  'who writes in a column that another deletes, and %s, writes over no other cell',
  async next => {
    const row = block('tr', {}, ...['one', 'two', 'three'].map(text => block('td', {}, p(text))));
    const [a, b] = await pair(block('table', {}, row), p('end'));
    const { doc, tr } = a.view.state;
    // The three cells take 2 to 9, 9 to 16 and 16 to 23. Position 14 is behind 'two' in the middle
    // one, which the other page deletes, so the caret loses its place.
    a.view.dispatch(tr.setSelection(TextSelection.create(doc, 14)));
    // Writes far from the caret, so that there is a step to take back which has nothing to do with
    // the deleted cell.
    type(a, '!', doc.content.size - 1);
    b.view.dispatch(b.view.state.tr.delete(9, 16));
    synchronize(a, b);
    if (next === 'takes a step back') pluginKeys.yUndo.getState(a.view.state)!.undoManager.undo();
    a.view.dispatch(a.view.state.tr.insertText('X'));
    // The 'X' may land anywhere, but the other letters must all be there. A selection that had
    // come to cover another cell would have been replaced by it.
    expect(a.view.state.doc.textContent.replace(/[X!]/g, '')).toBe('onethreeend');
  },
);

test('a word that is written over another stays whole when somebody makes a heading of that, though both begin alike', async () => {
  for await (const [a, b] of inEitherOrder(p('on'), p('walking'))) {
    // The second line fills 5 to 12, and the new word replaces the line break and all of
    // 'walking'. Both words begin with 'walk'. A Yjs element can't change its name, so the heading
    // is a new element and the old letters go with the old one; 'walk' must not be among them.
    overwrite(a, 'walked', 3, 12);
    b.view.dispatch(b.view.state.tr.setBlockType(5, 5, schema.nodes.h));
    for (let round = 0; round < 3; round++) synchronize(a, b);
    for (const { view } of [a, b]) expect(view.state.doc.textContent).toBe('onwalked');
  }
});

test('an empty cell stands for no other one, though their shared row has changed since it was shown', async () => {
  const row = block('tr', {}, block('td', {}, p()), block('td', {}, p()));
  const [{ doc }] = await pair(block('table', {}, row), p('end'));
  const later = new Doc();
  applyUpdate(later, encodeStateAsUpdate(doc));
  const mapping = new Mapping();
  // Fills `mapping` with what is shown for each shared element, while the row still has both
  // cells.
  const shown = renderDoc(noteFragment(later), { schema, mapping, useFallback: true });
  const cells = (noteFragment(later).get(0) as XmlElement).get(0) as XmlElement;
  const second = cells.get(1) as XmlElement;
  // The row changes without being drawn again. The second shared cell now comes first and is met
  // with the first one shown, which is equally empty and equally large; only the `blockId` tells
  // them apart.
  cells.delete(0, 1);
  // The way through JSON gives equal nodes that are other objects, so `adoptShown` can't stop at
  // its check for the same node and has to go down to the cells.
  adoptShown(noteFragment(later), schema.nodeFromJSON(shown.toJSON()), mapping);
  expect(mapping.nodeOf(second)?.attrs.blockId).toBe(second.getAttribute('blockId'));
});
