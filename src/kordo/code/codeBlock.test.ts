/*
 * Drives code blocks in a real browser: a note is built from a few blocks, keys, events or
 * transactions are sent, and the note's document is compared with the text the code editor shows.
 * The code editor comes some time after the note, so most tests first wait for it, while others
 * act in the gap before it. Several tests need exact document positions: a block's text starts one
 * place after the block itself. Undo and redo inside code go through the event bus, with the
 * block's position as argument. The last group covers search matches, in plain text and in code.
 */
import { closeHistory, history, isHistoryTransaction, redo, undo } from 'prosemirror-history';
import { Plugin, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { inCodeblock } from '../base/blocks/codeBlocks';
import { editorConfig } from '../base/config/editorConfig';
import { eventBus } from '../base/config/eventBus';
import { platform } from '../base/config/platform';
import { pluginKeys } from '../base/editor/pluginKeys';
import { isPaste } from '../base/editor/sharedMetas';
import { kordoL10n } from '../base/l10n/localizer';
import { setSearchAndReplaceDialog } from '../base/store/actions';
import { dispatchToStore } from '../base/store/editorStore';
import { block, openNote, p, shape } from '../base/testing/noteView';
import { nodeViewInstances } from '../base/views/nodeViewInstances';
import { draggingFeature } from '../clipboard/dragging/draggingFeature';
import { computeSearchHighlights } from '../search/computeSearchHighlights';
import type { CodeBlockView } from './CodeBlockView';
import { setTitleToAttr } from './codeBlockChanges';
import { codeBlockFeature } from './codeBlockFeature';
import { WaitingField } from './WaitingField';

// Settings kept in the browser would otherwise pass from one test to the next. The fixed locale
// keeps labels the same wherever the tests run.
beforeEach(() => {
  localStorage.clear();
  editorConfig.init({ env: { client: 'web' }, rte: { locale: 'en' }, user: {} } as never);
  platform.init('web');
});

/**
 * What a test gives in `meta` is spread last and so wins over the plain text default: `{ lang:
 * 'JavaScript' }` replaces the language, `{ lineWrap: true }` is added to it.
 */
const code = (text: string, meta = {}) => block('codeblock', { meta: { lang: 'Plain Text', ...meta } }, text);

/**
 * Tests that open a note themselves must assign it here too, or it stays in the page, where the
 * selectors below search the whole document. After a test without a note the former view is
 * destroyed a second time, which ProseMirror ignores.
 */
let opened: EditorView | undefined;
afterEach(() => opened?.destroy());

/**
 * Returns before the code editors are there, for tests of that gap. History is included, so undo
 * works from the start.
 */
function openPlain(...blocks: Parameters<typeof openNote>[1]): EditorView {
  opened = openNote([codeBlockFeature], blocks, [history()]);
  return opened;
}

/** A note whose code editors stand. */
async function open(...blocks: Parameters<typeof openNote>[1]): Promise<EditorView> {
  const view = openPlain(...blocks);
  // One editor is awaited for each code block among the top blocks. Without a code block the count
  // is 0 and the wait ends at once.
  const count = blocks.filter(({ type }) => type.name === 'codeblock').length;
  await expect.poll(() => view.dom.querySelectorAll('.cm-editor').length, { timeout: 10_000 }).toBe(count);
  return view;
}

/**
 * Takes the first code editor of the document, so it suits notes with a single code block.
 */
const content = () => document.querySelector<HTMLElement>('.cm-content')!;
/**
 * Gives an empty string as long as no editor is there, which is why tests can poll it to wait for
 * the editor and its text together.
 */
const shownCode = () => [...document.querySelectorAll('.cm-line')].map(line => line.textContent).join('\n');

async function putCaret(view: EditorView, offset: number): Promise<void> {
  // Offsets count from the start of the second block's text. With 'above' in front, the first
  // block takes 7 places (5 letters and its two ends), so the code's text starts at 8 and offset 2
  // is position 10.
  const start = view.state.doc.child(0).nodeSize + 1;
  view.focus();
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, start + offset)));
  // Focus passes from the note to the code editor. Keys sent before that would go to another
  // element.
  await expect.poll(() => document.activeElement).toBe(content());
}

test('a screen reader hears what the code editor is', async () => {
  await open(code('ab'));
  expect(content().getAttribute('aria-label')).toBe(kordoL10n.t('codeblock'));
});

test('the note knows what is pasted into code from what is typed there', async () => {
  const pastes: boolean[] = [];
  const watch = new Plugin({
    state: {
      init: () => null,
      apply(tr) {
        // Transactions that only move the selection are left out, so the list holds one entry per
        // edit.
        if (tr.docChanged) pastes.push(isPaste(tr));
        return null;
      },
    },
  });
  opened = openNote([codeBlockFeature], [code('ab|')], [watch]);
  await expect.poll(shownCode).toBe('ab');
  await expect.poll(() => document.activeElement).toBe(content());
  await userEvent.keyboard('x');
  // The event carries its own data, so the test does not depend on the system's clipboard or on
  // leave to read it.
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'word');
  content().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(opened.state.doc.textContent).toBe('abxword');
  expect(pastes).toEqual([false, true]);
});

test('Tab in thousands of selected lines is one step of the note, and so is Shift and Tab', async () => {
  const steps: number[] = [];
  const watch = new Plugin({
    // Used only to count: returning true lets each transaction through. A step per line would show
    // here as 3000 instead of 1.
    filterTransaction(tr) {
      if (tr.docChanged) steps.push(tr.steps.length);
      return true;
    },
  });
  // The text ends in a line break, so there is an empty line after the 3000 others. The pattern
  // below allows nothing after those, hence that last line must get no indent.
  const lines = 'a\n'.repeat(3000);
  opened = openNote([codeBlockFeature], [code(`${lines}|`)], [watch, history()]);
  await expect.poll(() => document.activeElement?.className).toContain('cm-content');
  await userEvent.keyboard('{Control>}a{/Control}{Tab}');
  const indented = opened.state.doc.textContent;
  expect(indented.replace(/^[\t ]+/gm, '')).toBe(lines);
  expect(indented).toMatch(/^(?:[\t ]+a\n){3000}$/);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(opened.state.doc.textContent).toBe(lines);
  // One undo must bring back the indented text and no more: Tab and Shift+Tab may not melt into
  // one history entry. The undo itself is the third single step in the list.
  undo(opened.state, opened.dispatch);
  expect(opened.state.doc.textContent).toBe(indented);
  expect(steps).toEqual([1, 1, 1]);
});

test('a picture that is pasted over selected code leaves the code', async () => {
  const view = await open(p('above'), code('ab'));
  await putCaret(view, 0);
  const paste = (clipboardData: DataTransfer) =>
    content().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  const picture = new DataTransfer();
  picture.items.add(new File(['x'], 'a.png', { type: 'image/png' }));
  const text = new DataTransfer();
  text.setData('text/plain', 'c');
  // Selects both letters. The later paste of 'c' gives exactly 'c' only if the picture left the
  // text and this selection as they were.
  await userEvent.keyboard('{Shift>}{End}{/Shift}');
  paste(picture);
  expect(view.state.doc.child(1).textContent).toBe('ab');
  paste(text);
  expect(view.state.doc.child(1).textContent).toBe('c');
});

test('what is written while the code is being formatted stays', async () => {
  const view = await open(code('if (a) {\nb();\n}', { lang: 'JavaScript' }));
  const { instance } = nodeViewInstances.getInstances<CodeBlockView>(0)!;
  // The edit is dispatched after formatting has begun but before its result is awaited. The place
  // `nodeSize - 1` is the end of the code, as the block stands first in the note.
  const format = async (meanwhile: string) => {
    const done = instance.formatCode();
    view.dispatch(view.state.tr.insertText(meanwhile, view.state.doc.child(0).nodeSize - 1));
    await done;
    return view.state.doc.textContent;
  };
  // The text changed meanwhile, so the result for the older text is not applied: the code stays
  // unindented and '//c' is kept.
  expect(await format('//c')).toBe('if (a) {\nb();\n}//c');
  // Here the code comes first.
  await putCaret(view, 10 - view.state.doc.child(0).nodeSize);
  // An empty string inserts nothing, so this time the formatted text is taken over.
  expect(await format('')).toBe('if (a) {\n  b();\n}//c');
  // The caret was at offset 10, right after 'b'. Formatting put two blanks before that letter, so
  // the caret must have moved to 12 for the '2' to follow the 'b'.
  await userEvent.keyboard('2');
  expect(view.state.doc.textContent).toBe('if (a) {\n  b2();\n}//c');
});

describe('a code block', () => {
  // Each row has the keys, the caret's offset in 'ab\ncd' and the note afterwards, with `|` at the
  // ends of the selection. Offset 4 lies between 'c' and 'd': up from there leads to offset 1 in
  // the first line, while down leaves the code.
  test.each([
    ['typing', 'x{Enter}y', 1, 'p(above) codeblock(ax\ny|b\ncd) p(below)'],
    ['a blank indents by a tab', '{Tab}', 0, 'p(above) codeblock(\t|ab\ncd) p(below)'],
    ['all lines are set in', '{Control>}a{/Control}{Tab}', 0, 'p(above) codeblock(\t|ab\n\tcd|) p(below)'],
    ['nothing before the code goes', '{Backspace}', 0, 'p(above) codeblock(|ab\ncd) p(below)'],
    ['up from the first line', '{ArrowUp}', 1, 'p(above|) codeblock(ab\ncd) p(below)'],
    ['up inside', '{ArrowUp}', 4, 'p(above) codeblock(a|b\ncd) p(below)'],
    ['down from the last line', '{ArrowDown}', 4, 'p(above) codeblock(ab\ncd) p(|below)'],
    ['left from the start', '{ArrowLeft}', 0, 'p(above|) codeblock(ab\ncd) p(below)'],
    ['right inside the last line', '{ArrowRight}', 4, 'p(above) codeblock(ab\ncd|) p(below)'],
    ['right from the end', '{ArrowRight}', 5, 'p(above) codeblock(ab\ncd) p(|below)'],
  ])('%s', async (_, keys, offset, expected) => {
    const view = await open(p('above'), code('ab\ncd'), p('below'));
    await putCaret(view, offset);
    await userEvent.keyboard(keys);
    expect(shape(view)).toBe(expected);
  });

  // The indent is taken from the code itself. In the first row Enter repeats four blanks and
  // Shift+Tab removes those four at once; in the second, Enter gives two blanks and Tab adds two
  // more; in the third both use tabs.
  test.each([
    ['if a:\n    b()', '{Enter}c{Enter}{Shift>}{Tab}{/Shift}d', 'if a:\n    b()\n    c\nd'],
    ['a:\n  - b', '{Enter}{Tab}c', 'a:\n  - b\n    c'],
    ['a:\n\tb', '{Enter}{Tab}c', 'a:\n\tb\n\t\tc'],
  ])('%j goes on with its own indents', async (text, keys, expected) => {
    const view = await open(p('above'), code(text));
    await putCaret(view, text.length);
    await userEvent.keyboard(keys);
    expect(view.state.doc.child(1).textContent).toBe(expected);
  });

  // Nothing follows the code, so the arrow key has to make a new block for the 'x' to land in.
  it('lets the writer go on below when it ends the note', async () => {
    const view = await open(p('above'), code('ab'));
    await putCaret(view, 2);
    await userEvent.keyboard('{ArrowDown}x');
    expect(shape(view)).toBe('p(above) codeblock(ab) p(x|)');
  });

  it('selects its text first, then all of the note', async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    await putCaret(view, 1);
    await userEvent.keyboard('{Control>}a{/Control}');
    expect(shape(view)).toBe('p(above) codeblock(|ab|) p(below)');
    await userEvent.keyboard('{Control>}a{/Control}');
    expect(view.state.selection.toJSON()).toEqual({ type: 'all' });
    // Focus must leave the code editor along with the selection, or the next key would still act
    // on the code alone.
    expect(document.activeElement).toBe(view.dom);
  });

  it('undoes its own edits first, then those of the note', async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    view.dispatch(view.state.tr.insertText('1', 1));
    await putCaret(view, 1);
    await userEvent.keyboard('x');
    view.dispatch(view.state.tr.insertText('2', 1));
    // Starts a new history group, so that '3' is undone apart from '2'.
    view.dispatch(closeHistory(view.state.tr.insertText('3', view.state.doc.content.size - 1)));
    const step = (event: string) => {
      // The position is read anew at each step, because the text before the code grows and
      // shrinks: '21above' puts the block at 9, 'above' at 7.
      eventBus.trigger(event, view.state.doc.child(0).nodeSize);
      return [view.state.doc.textContent, shownCode()];
    };
    // The first row is the state before any undo, the others follow one undo each. The 'x' goes
    // first although '2' and '3' were written after it; then the note's edits go back from the
    // newest to the oldest.
    const texts = [
      ['21aboveaxbbelow3', 'axb'],
      ['21aboveabbelow3', 'ab'],
      ['21aboveabbelow', 'ab'],
      ['1aboveabbelow', 'ab'],
      ['aboveabbelow', 'ab'],
    ];
    expect(texts.slice(1).map(() => step('codeblockUndo'))).toEqual(texts.slice(1));
    // Redo also begins with the code's own edit: 'x' returns while '1', '2' and '3' are still
    // gone.
    expect(step('codeblockRedo')).toEqual(['aboveaxbbelow', 'axb']);
    for (let i = 0; i < 3; i++) step('codeblockRedo');
    expect([view.state.doc.textContent, shownCode()]).toEqual(texts[0]);
  });

  // Positions hold after the 'x' is in: the code's text is at 4 to 7 and the last block at 8 to
  // 11. The first row deletes that whole block with the caret in it; the second selects from
  // inside the code to the end of 'c' and changes only the last block.
  it.each<[string, from: number, to: number, change: (tr: Transaction) => Transaction]>([
    ['took a line away, and led the caret into it', 9, 9, tr => tr.delete(8, 11)],
    ['was done to text that is selected from the code on', 6, 10, tr => tr.setNodeAttribute(8, 'indent', 1)],
  ])('lets that be undone first which %s', (_, from, to, change) => {
    const view = openPlain(p('a'), code('ab'), p('c'));
    view.dispatch(view.state.tr.insertText('x', 6));
    // Kept with 'x' already written. Undo must return to exactly this document, taking back the
    // later change and not the typing in the code.
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)));
    view.dispatch(closeHistory(change(view.state.tr)));
    // Guards the test's own premise: the selection has to start in the code after the change, or
    // the case would not be the one meant.
    expect(inCodeblock(view.state.selection.$anchor)).toBe(true);
    eventBus.trigger('codeblockUndo', 3);
    expect(view.state.doc.eq(doc)).toBe(true);
  });

  it('has its name and what is written after that undone and done again in their order', async () => {
    const view = await open(p('above'), code('ab'));
    const pos = view.state.doc.child(0).nodeSize;
    setTitleToAttr({ view, pos, title: 'Name' });
    await putCaret(view, 1);
    await userEvent.keyboard('x');
    const step = (event: string) => {
      eventBus.trigger(event, pos);
      return [view.state.doc.child(1).attrs.meta.title, shownCode()];
    };
    expect(step('codeblockUndo')).toEqual(['Name', 'ab']);
    const unnamed = step('codeblockUndo');
    // Only the absence of the name is checked, so the test does not settle how a missing title is
    // stored.
    expect(unnamed).not.toContain('Name');
    expect(step('codeblockRedo')).toEqual(['Name', 'ab']);
    expect(step('codeblockRedo')).toEqual(['Name', 'axb']);
  });

  it('steps back with the note through the same edits', async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    view.dispatch(view.state.tr.insertText('1', 1));
    await putCaret(view, 1);
    await userEvent.keyboard('x');
    const step = (event: string) => eventBus.trigger(event, view.state.doc.child(0).nodeSize);
    step('codeblockUndo');
    step('codeblockUndo');
    expect(view.state.doc.textContent).toBe('aboveabbelow');
    // These two go through the note's history and not the event bus. Afterwards the code must
    // again count 'x' as its own edit: the next undo from the code removes it and leaves the '1'.
    redo(view.state, view.dispatch);
    redo(view.state, view.dispatch);
    expect(view.state.doc.textContent).toBe('1aboveaxbbelow');
    step('codeblockUndo');
    expect([shownCode(), view.state.doc.textContent]).toEqual(['ab', '1aboveabbelow']);
  });

  it('takes back what changed it together with other blocks as one step', async () => {
    const view = await open(p('above'), code('above'), p('below'));
    await putCaret(view, 1);
    // Inserted from back to front, so position 8, the start of the code's text, is still right
    // when it is used. Both inserts are in one transaction and must go back together, though only
    // one of them touches the code.
    view.dispatch(view.state.tr.insertText('1', 8).insertText('22', 1));
    expect(view.state.doc.textContent).toBe('22above1abovebelow');
    eventBus.trigger('codeblockUndo', view.state.doc.child(0).nodeSize);
    expect([view.state.doc.textContent, shownCode()]).toEqual(['aboveabovebelow', 'above']);
    eventBus.trigger('codeblockRedo', view.state.doc.child(0).nodeSize);
    expect([view.state.doc.textContent, shownCode()]).toEqual(['22above1abovebelow', '1above']);
  });

  it('has nothing to undo of a step of the note, also when a plugin adds to that', async () => {
    // Answers an undo or redo with an empty transaction of its own, so the code block meets the
    // history step together with another transaction.
    const followsUndo = new Plugin({
      appendTransaction: ([tr], _before, state) => (isHistoryTransaction(tr) ? state.tr : null),
    });
    opened = openNote([codeBlockFeature], [p('above'), code('one two')], [history(), followsUndo]);
    // `state` is a snapshot from before the deletion and serves for that one transaction only;
    // later lines read `opened.state` again.
    const { state, dispatch } = opened;
    // The code editor comes only now, and never held what is gone.
    dispatch(state.tr.delete(11, 15));
    await expect.poll(shownCode).toBe('one');
    undo(opened.state, dispatch);
    // The note's undo brought ' two' back. Were that counted as an edit of the code, this call
    // would take it away again.
    eventBus.trigger('codeblockUndo', 7);
    expect([opened.state.doc.textContent, shownCode()]).toEqual(['aboveone two', 'one two']);
  });

  it('shows the dates of a line that was joined to it, and gives it back whole', () => {
    const date = block('date', { timestamp: 1_700_000_000_000, type: 'date' });
    const view = openPlain(code('ab'), p('on ', date, ' or ', date, '!'));
    const { doc } = view.state;
    // Deletes from behind 'ab' to behind 'on ', across the border of the two blocks. The rest of
    // the line, with both dates, is joined to the code.
    view.dispatch(view.state.tr.delete(3, 8));
    expect(shape(view)).toBe('codeblock(|ab2023-11-14 or 2023-11-14!)');
    undo(view.state, view.dispatch);
    // Comparing documents and not texts proves that the dates come back as nodes, not as the
    // letters shown for them.
    expect(view.state.doc.eq(doc)).toBe(true);
  });

  it('takes over what others change, keeps the caret, and leaves it to them to undo', async () => {
    const view = await open(p('above'), code('hello'), p('below'));
    await putCaret(view, 5);
    const dispatch = vi.spyOn(view, 'dispatch');
    const start = view.state.doc.child(0).nodeSize + 1;
    // Replaces 'lo' by 'p', so 'hello' becomes 'help'. The metas mark the change as coming from
    // others and keep it out of this writer's history.
    const remote = view.state.tr.insertText('p', start + 3, start + 5);
    view.dispatch(remote.setMeta(pluginKeys.ySync, { isChangeOrigin: true }).setMeta('addToHistory', false));
    expect(shownCode()).toBe('help');
    // The single call is the remote change itself. A second would mean that the code editor wrote
    // what it took over back into the note.
    expect(dispatch).toHaveBeenCalledTimes(1);
    await userEvent.keyboard('!');
    eventBus.trigger('codeblockUndo', start - 1);
    // The first undo removes the '!'. The second finds nothing of the writer's own and must not
    // bring 'hello' back.
    eventBus.trigger('codeblockUndo', start - 1);
    expect(view.state.doc.child(1).textContent).toBe('help');
  });

  it('shows what the note adds to a key, and writes on in that', async () => {
    // Adds '#' once to a changed note that lacks it. The text starts with '#' from then on, so the
    // plugin does not answer its own change again.
    const marksStart = new Plugin({
      appendTransaction: (_, before, { doc, tr }) =>
        doc === before.doc || doc.textContent.startsWith('#') ? null : tr.insertText('#', 1),
    });
    opened = openNote([codeBlockFeature], [code('ab|')], [marksStart]);
    await expect.poll(shownCode).toBe('ab');
    await expect.poll(() => document.activeElement).toBe(content());
    // Runs in the order written, each key building on the text before it. The caret has to move
    // along with the added '#', or 'y' would not land behind 'x'.
    for (const [key, expected] of Object.entries({ x: '#abx', y: '#abxy', '{Backspace}': '#abx' })) {
      await userEvent.keyboard(key);
      await expect.poll(() => opened!.state.doc.textContent).toBe(expected);
      expect(shownCode()).toBe(expected);
    }
  });

  it('keeps the caret between two places that change at once', async () => {
    const view = await open(p('above'), code('one\ntwo\nend'));
    await putCaret(view, 7);
    const start = view.state.doc.child(0).nodeSize + 1;
    // The two marks go to the end (offset 11) and the start of the code, with the caret at 7
    // between them. Taken over as one replaced stretch, they would cover the caret and its place
    // would be lost; the 'x' must still follow 'two'.
    view.dispatch(view.state.tr.insertText('!', start + 11).insertText('!', start));
    await userEvent.keyboard('x');
    await expect.poll(() => view.state.doc.child(1).textContent).toBe('!one\ntwox\nend!');
  });

  it('brings along what others write in a piece that is being dragged within it', async () => {
    opened = openNote([codeBlockFeature, draggingFeature], [code('one two\nend')]);
    const view = opened;
    await expect.poll(shownCode).toBe('one two\nend');
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 5, 8)));
    const drag = (type: string, line: number) => {
      const target = document.querySelectorAll('.cm-line')[line];
      const { right, bottom } = target.getBoundingClientRect();
      // Just inside the lower right corner of the line, past its text, so the drop falls at the
      // line's end.
      const place = { clientX: right - 2, clientY: bottom - 2, dataTransfer: new DataTransfer() };
      place.dataTransfer.setData('text/plain', 'two');
      target.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, ...place }));
    };
    drag('dragstart', 0);
    // Lands between 't' and 'wo' of the dragged word. The drop must move 'tABCwo' as it now stands
    // in the code, not the 'two' the drag carries as data.
    view.dispatch(view.state.tr.insertText('ABC', 6));
    drag('drop', 1);
    await expect.poll(() => view.state.doc.textContent).toBe('one \nendtABCwo');
    expect(shownCode()).toBe('one \nendtABCwo');
  });

  it('writes the smallest change, and never half a character', async () => {
    const view = await open(p('above'), code('a😀b\nc'), p('below'));
    await putCaret(view, 0);
    const steps: unknown[] = [];
    const dispatch = view.dispatch.bind(view);
    // Set only after the caret is placed. Selection changes have no steps and so add nothing to
    // the list.
    view.dispatch = tr => {
      steps.push(...tr.steps.map(step => step.toJSON()));
      dispatch(tr);
    };
    await userEvent.keyboard('{Control>}a{/Control}');
    document.execCommand('insertText', false, 'a😁b');
    const start = view.state.doc.child(0).nodeSize + 1;
    await expect.poll(() => view.state.doc.child(1).textContent).toBe('a😁b');
    // Both emoji begin with the same UTF-16 unit, so a comparison by units would find two equal
    // ones at the start and cut the character in half. The change has to begin at offset 1, right
    // after 'a', and send the whole emoji.
    expect(steps).toMatchObject([{ from: start + 1, slice: { content: [{ text: '😁b' }] } }]);
  });

  it('is written by an input method', async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    await putCaret(view, 1);
    // Goes through the browser's debugging protocol, since ordinary key events start no
    // composition. Each call replaces the text composed so far.
    const compose = (text: string) =>
      cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await compose('n');
    await compose('ni');
    // Somebody else writes meanwhile.
    view.dispatch(view.state.tr.insertText('1', 1).setMeta(pluginKeys.ySync, { isChangeOrigin: true }));
    // Composing must go on after the foreign change, which also moved the code one place further.
    // The final text then replaces 'nih' instead of being added to it.
    await compose('nih');
    await cdp().send('Input.insertText', { text: '你好' });
    await expect.poll(() => shape(view)).toBe('p(1above) codeblock(a你好|b) p(below)');
    expect(shownCode()).toBe('a你好b');
  });

  it('keeps what is typed before its editor is there', async () => {
    const view = openPlain(p('above'), code('ab'), p('below'));
    // Position 9 is between 'a' and 'b'. Keys must be taken from here on without the note itself
    // holding the focus, and the caret must be behind 'xy' once the editor stands.
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 9)));
    expect(document.activeElement).not.toBe(view.dom);
    await userEvent.keyboard('xy');
    await expect.poll(() => shape(view)).toBe('p(above) codeblock(axy|b) p(below)');
  });

  // Rows give the text, the selection and the change to be told. Code without indents gets a tab,
  // code indented by two blanks gets two blanks, and a selected stretch is left alone with nothing
  // told.
  it.each([
    ['ab', 0, 0, { from: 0, to: 0, text: '\t' }],
    ['a:\n  b\n', 7, 7, { from: 7, to: 7, text: '  ' }],
    ['ab', 0, 2, undefined],
  ])('takes a Tab before its editor is there: %j from %i to %i', async (text, from, to, change) => {
    const told = vi.fn();
    const field = new WaitingField(document.body, text, told);
    field.focus();
    field.select(from, to);
    await userEvent.keyboard('{Tab}');
    // A caret moves on by the length of the indent, in the second row from 7 to 9. Without a
    // change both ends stay.
    const [anchor, head] = [from, to].map(place => place + (change?.text.length ?? 0));
    expect(told.mock.calls).toEqual(change ? [[change, head]] : []);
    // Focus must still be in the field, also when Tab changed nothing. Leaving also takes the
    // field out of the page again.
    expect(await field.leave()).toEqual({ anchor, head, hadFocus: true });
  });

  it('comes only once a word is composed that was begun without it', async () => {
    const field = new WaitingField(document.body, 'ab', () => {});
    field.focus();
    field.select(1, 1);
    await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
    // Not awaited yet: the promise settles only when the composition ends, which the next call
    // brings about. Awaiting it here would wait forever.
    const left = field.leave();
    await cdp().send('Input.insertText', { text: '你好吗' });
    // The caret was at 1 and three characters were committed, hence 4. An answer given too early
    // would have counted the unfinished 'ni'.
    expect(await left).toEqual({ anchor: 4, head: 4, hadFocus: true });
  });

  it('takes the caret where it is clicked before its editor is there', async () => {
    const view = openPlain(p('above'), code('ab\ncd'), p('below'));
    const plain = view.dom.querySelector('.code-plain pre')!;
    // Has the piece laid out even if it is off screen, so the click can be aimed at its real box.
    plain.parentElement!.style.contentVisibility = 'visible';
    const { right, top } = plain.getBoundingClientRect();
    // Near the right edge at the height of the first line, so the point is past 'ab' and the caret
    // belongs at offset 2.
    plain.dispatchEvent(new MouseEvent('click', { clientX: right - 5, clientY: top + 5, bubbles: true }));
    await userEvent.keyboard('x');
    await expect.poll(() => shape(view)).toContain('codeblock(abx|');
  });

  it('is as high far below the window as on screen, and while its editor comes, where its lines wrap', async () => {
    const above = Array.from({ length: 300 }, () => p('above'));
    const lines = Array(20).fill('long words '.repeat(6)).join('\n');
    const view = openPlain(...above, code(lines, { lineWrap: true, showLine: true }));
    const shown = view.dom.querySelector('.code-block')!;
    const height = () => Math.round(shown.getBoundingClientRect().height);
    // Starts with the height far below the window; the observer adds the height after each change
    // inside the block. A set keeps equal values once, so one entry at the end means the height
    // never differed at those moments.
    const heights = new Set([height()]);
    new MutationObserver(() => heights.add(height())).observe(shown, { childList: true, subtree: true });
    shown.scrollIntoView();
    await expect.poll(() => shown.querySelector('.cm-tools button')).not.toBeNull();
    expect([...heights]).toHaveLength(1);
  });

  it("can't be written in a note that can't", async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    // Set after the editor is there, so the editor has to follow the change and not just read it
    // when it is made.
    view.setProps({ editable: () => false });
    content().focus();
    await userEvent.keyboard('x{Backspace}{Control>}z{/Control}');
    expect(view.state.doc.child(1).textContent).toBe('ab');
    await expect.poll(() => view.dom.querySelector('.cm-tools')?.textContent).not.toContain('More');
    expect(view.dom.querySelector('.cm-tools [aria-haspopup="menu"]')).toBeNull();
  });

  it('is marked while the selection covers it', async () => {
    const view = await open(p('above'), code('ab'), p('below'));
    const isSelected = () => view.dom.querySelector('.code-block')!.classList.contains('selected');
    const select = (from: number, to: number) =>
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
    // From inside 'above' to inside 'below', so the whole block lies between the ends. The second
    // selection stays within 'above'.
    select(3, 13);
    expect(isSelected()).toBe(true);
    select(1, 3);
    expect(isSelected()).toBe(false);
  });
});

describe('search', () => {
  // The store is shared by the tests, so each starts from an empty query.
  beforeEach(() => dispatchToStore(setSearchAndReplaceDialog({ search: '', focusedIndex: 0 })));

  // The dot is matched as itself, so 'axb' is not found. Without regard to case 'go' is found
  // three times, in the order of the note; with it, 'Go' only once.
  test.each([
    ['a.b', false, ['a.b']],
    ['go', false, ['go', 'GO', 'Go']],
    ['Go', true, ['Go']],
  ])('finds %s', (searchQuery, caseSensitive, found) => {
    const { doc } = openNote([], [p('a.b axb go'), p('GO'), p('Go')]).state;
    const { decorations, matchesCount } = computeSearchHighlights({ doc, searchQuery, caseSensitive });
    expect(decorations.find().map(({ from, to }) => doc.textBetween(from, to))).toEqual(found);
    expect(matchesCount).toBe(found.length);
  });

  it('shows its matches in code', async () => {
    const view = await open(p('ab'), code('x ab'), p('below'));
    const { decorations } = computeSearchHighlights({
      doc: view.state.doc,
      searchQuery: 'ab',
      caseSensitive: false,
    });
    view.setProps({ decorations: () => decorations });
    // 'ab' also stands in the text above, so the selector looks inside the code editor's lines,
    // where the note's decorations have to be handed on.
    expect(view.dom.querySelector('.cm-line .search-match')?.textContent).toBe('ab');
    view.setProps({ decorations: undefined });
    expect(view.dom.querySelector('.search-match')).toBeNull();
  });
});
