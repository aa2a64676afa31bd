/*
 * Tests the text feature in a real browser: keys at the edges of blocks, lists, headings, the
 * block handle, compositions and the layout of long notes. Most tests build a note from small
 * block helpers, in which `|` marks the caret or the two ends of a selection, act on it by
 * keyboard, pointer or transaction, and compare `shape` or the DOM with what is expected. What the
 * editor does later, by timers or observers, is polled for and not read at once.
 */
import { baseKeymap } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import type { Node } from 'prosemirror-model';
import { Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, describe, expect, it, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { block, openNote, p, shape } from '../base/testing/noteView';
import { textFeature } from './textFeature';

// Configuration and platform are shared by the whole module, so each test starts by setting them
// again.
beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  platform.init('web');
});

const open = (...blocks: Node[]): EditorView => openNote([textFeature], blocks, [keymap(baseKeymap)]);
/**
 * An object in the first place is taken for attributes, so a heading that begins with a node needs
 * `{}` before it. Without any parts the heading is empty.
 */
const h = (level: number, ...parts: (string | object)[]) => {
  const [attrs, ...rest] = typeof parts[0] === 'object' ? parts : [{}, ...parts];
  return block('h', { level, ...(attrs as object) }, ...rest);
};
const quote = (...lines: string[]) => block('blockquote', ...lines.map(line => p(line)));
const li = (text: string, attrs = {}) => block('li', attrs, p(text));
const box = (checked = false) => block('todo', { checked });

describe('keys at the edges', () => {
  // Each row holds a name, the key, the blocks before and the shape after. The caret is part of
  // the shape, so a row fails, too, when the text is right but the caret is elsewhere. The last
  // row shows a break removed although the caret is not at the start of its line: the same key
  // also deletes the "b".
  test.each<[string, string, Node[], string]>([
    ['leave a quote by its first line', 'Backspace', [quote('|a', 'b')], 'p(|a) blockquote(p(b))'],
    ['take the empty line above along', 'Backspace', [p(), quote('|a'), p()], 'p(|a)'],
    ['join a quote', 'Backspace', [quote('a', 'b'), p('|c')], 'blockquote(p(a) p(b|c))'],
    ['pull a quote up', 'Delete', [p('a|'), quote('b', 'c')], 'p(a|b) blockquote(p(c))'],
    ['pull all of a quote up', 'Delete', [p('a|'), quote('b')], 'p(a|b)'],
    ['end a quote', 'Enter', [quote('a', '|'), p('b')], 'blockquote(p(a)) p(|) p(b)'],
    ['end an empty quote', 'Enter', [p('a'), quote('|')], 'p(a) p(|)'],
    ['make room above a heading', 'Enter', [h(1, '|a')], 'p() h(|a)'],
    ['turn an empty heading into text', 'Backspace', [p('a'), h(3, '|')], 'p(a) p(|)'],
    ['go back into a heading', 'Backspace', [h(1, 'a'), p('|'), p('b')], 'h(a|) p(b)'],
    ['leave a heading what it is', 'Delete', [p('a'), p('|'), h(2, 'b')], 'p(a) h(|b)'],
    ['add a box', 'Enter', [p(box(true), 'a|b')], 'p(todoa) p(todo|b)'],
    ['end a list of boxes', 'Enter', [p('a'), p(box(), '|')], 'p(a) p(|)'],
    ['make room above a line with a box', 'Enter', [p('|', box(), 'b')], 'p() p(|todob)'],
    ['remove a section break', 'Backspace', [p('a'), block('sectionbreak'), p('b|c')], 'p(a) p(|c)'],
  ])('%s', async (_, key, blocks, expected) => {
    const view = open(...blocks);
    await userEvent.keyboard(`{${key}}`);
    // Throws if a key has left content that the schema forbids, which the shape alone might not
    // show.
    view.state.doc.check();
    expect(shape(view)).toBe(expected);
  });
});

describe('lists', () => {
  const done = (text: string) => li(text, { checked: true });
  it.each<[string, Node[], string]>([
    [
      'another list',
      [block('ul', li('a'), li('b|')), block('todolist', done('cd|'), done('e'))],
      'ul(li(p(a)) li(p(b|))) todolist(li checked=true(p(e)))',
    ],
    [
      'a part of an item',
      [
        block('ul', li('a'), block('ul', li('b|'))),
        block('todolist', block('li', { checked: true }, p('c|'), p('d')), done('e')),
      ],
      'ul(li(p(a)) ul(li(p(b|)))) todolist(li checked=true(p(d)) li checked=true(p(e)))',
    ],
    [
      'nested items',
      [
        block('ul', li('a|')),
        block('todolist', done('b'), block('todolist', done('c|'), done('d')), done('e')),
      ],
      'ul(li(p(a|)) todolist(li checked=true(p(d)))) todolist(li checked=true(p(e)))',
    ],
  ])('keep the kind of items behind a selection that is drawn into %s', async (_, blocks, expected) => {
    const view = open(...blocks);
    await userEvent.keyboard('{Backspace}');
    expect(shape(view, 'checked')).toBe(expected);
  });

  // The numbers and bullets are no text of the note; they are read from the data attribute of each
  // prefix, in document order.
  const marks = (view: EditorView) =>
    Array.from(view.dom.querySelectorAll<HTMLElement>('.list-prefix'), ({ dataset }) => dataset.text ?? '');

  // The outer list starts at 5, "b" sets its own value 10, and "e" counts on from there. The inner
  // levels change to letters and then to Roman numerals.
  it('number their items by level, start and own value, and follow each change', () => {
    const inner = block('ol', li('c'), block('ol', li('d')));
    const view = open(
      block('ol', { start: '5' }, li('a', { checked: false }), inner, li('b', { value: '10' }), li('e')),
    );
    expect(marks(view)).toEqual(['5.', 'a.', 'i.', '10.', '11.']);
    // An item with one letter takes five positions, so 1 to 6 is all of "a". "b" keeps its 10, as
    // that is its own value.
    view.dispatch(view.state.tr.delete(1, 6));
    expect(marks(view)).toEqual(['a.', 'i.', '10.', '11.']);
    // The start belongs to the list and not to the item deleted, so the new first item is 5 again.
    view.dispatch(view.state.tr.insert(1, li('x')));
    expect(marks(view)).toEqual(['5.', 'a.', 'i.', '10.', '11.']);
  });

  // Three lists, parted by formulas, count as one: 1 and 2, then 3, then 4. The later ones carry
  // their start as an attribute, which must follow when items above come or go.
  it('go on below pictures with the numbers above, also when items come or go there', () => {
    const rest = (start: number, text: string) => block('ol', { start }, li(text));
    const formula = () => block('mathblock');
    const view = open(block('ol', li('a'), li('b')), formula(), rest(3, 'c'), formula(), rest(4, 'd'));
    view.dispatch(view.state.tr.insert(1, li('x')));
    expect(marks(view)).toEqual(['1.', '2.', '3.', '4.', '5.']);
    // Takes away "x" and "a", five positions each, and leaves "b", "c" and "d".
    view.dispatch(view.state.tr.delete(1, 11));
    expect(marks(view)).toEqual(['1.', '2.', '3.']);
  });

  it('show the path of numbers, or bullets by level', () => {
    // With this type a nested item shows the numbers of the items above it, too: "c" below the
    // second item is 2.1.
    const path = block(
      'ol',
      { type: 'decimal-leading-zero' },
      li('a'),
      li('b'),
      block('ol', li('c'), li('d')),
    );
    const view = open(
      path,
      block('ul', li('e'), block('ul', li('f'), block('ul', li('g'), block('ul', li('h'))))),
    );
    // There are three bullets, and the fourth level begins with the first again.
    expect(marks(view)).toEqual(['1.', '2.', '2.1.', '2.2.', '●', '○', '■', '●']);
    view.dispatch(view.state.tr.insert(1, li('x')));
    expect(marks(view).slice(0, 5)).toEqual(['1.', '2.', '3.', '3.1.', '3.2.']);
  });

  // One click has to reach the note, the attribute in the DOM and the role that assistive software
  // reads, so all three are checked.
  it('check an item by a click on its mark, which tells screen readers, too', async () => {
    const view = open(block('todolist', li('a', { checked: false })));
    const box = page.getByRole('checkbox', { checked: false });
    await userEvent.click(box);
    expect(shape(view, 'checked')).toContain('li checked=true');
    expect(view.dom.querySelector('li')?.dataset.checked).toBe('true');
    await expect.element(page.getByRole('checkbox', { checked: true })).toBeInTheDocument();
  });
});

describe('headings', () => {
  // Spells the blocks that are not hidden by the last letter of each, so "x" typed before "a" does
  // not change the result.
  const visible = (view: EditorView) =>
    Array.from(view.dom.children)
      .filter(({ classList }) => !classList.contains('hiddenBlock'))
      .map(({ textContent }) => textContent?.at(-1))
      .join('');

  it('hide their section while they are folded', async () => {
    // Folding "d", of level 2, hides "e" and the deeper "f" and ends at "g", of the same level.
    // Folding "b", of level 1, hides all up to "i".
    const view = open(p('a'), h(1, 'b'), p('c'), h(2, 'd'), p('e'), h(3, 'f'), h(2, 'g'), p('h'), h(1, 'i'));
    // Looked up anew at each call, as a transaction may have drawn the headings again.
    const arrow = (n: number) => view.dom.querySelectorAll('.heading-arrow')[n] as HTMLElement;
    await userEvent.click(arrow(1));
    expect(visible(view)).toBe('abcdghi');
    await userEvent.click(arrow(0));
    expect(visible(view)).toBe('abi');
    // Moves all that follows by one position, and the hidden blocks must stay the same. "c" then
    // lies from 7 to 10, which the next change replaces.
    view.dispatch(view.state.tr.insertText('x', 1));
    expect(visible(view)).toBe('abi');
    // As others align a line.
    view.dispatch(view.state.tr.replaceWith(7, 10, p({ textAlign: 'center' }, 'c')));
    expect(visible(view)).toBe('abi');
    await userEvent.click(arrow(0));
    // "d" was folded on its own before, so "e" and "f" stay hidden when "b" opens.
    expect(visible(view)).toBe('abcdghi');
  });

  it('open when one writes on behind them', async () => {
    // `opened: 0` is a folded heading, so "b" is hidden from the start.
    const view = open(h(1, { opened: 0 }, 'a|'), p('b'));
    expect(visible(view)).toBe('a');
    await userEvent.keyboard('{Enter}');
    // Enter puts the new line into the folded section, where the caret would be out of sight.
    expect(view.dom.querySelector('.hiddenBlock')).toBeNull();
  });

  it('open when their words are moved under them', async () => {
    const view = open(h(1, { opened: 0 }, 'ab'), p('c'));
    // Without its "b" the heading ends at 3, where the new paragraph goes in. Its text lies from 4
    // to 5, which is then selected inside the folded section.
    const tr = view.state.tr.delete(2, 3).insert(3, p('b'));
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, 4, 5)));
    await expect.poll(() => visible(view)).toBe('abc');
  });
});

it('has one handle, in the block under the pointer', async () => {
  const view = open(p('a'), p('b|'), quote('c'));
  const handles = () => view.dom.querySelectorAll('.block-hover-button-warp');
  expect(handles()).toHaveLength(0);
  // The block between them holds the caret, so the handle is shown to follow the pointer and not
  // the caret.
  for (const element of [view.dom.children[0], view.dom.children[2]]) {
    await userEvent.hover(element);
    await expect.poll(() => handles()[0]?.querySelector('.block-drag-handle')).toBeTruthy();
    expect(handles()).toHaveLength(1);
    expect(handles()[0].parentElement).toBe(element);
  }
});

// The rows differ in what surrounds the caret: nothing at all, text on both sides, the end of a
// heading, or a check box right before it.
it.each([
  ['an empty line', [p('|')], 'p(你好|)'],
  ['a list item', [block('ol', li('a|b'))], 'ol(li(p(a你好|b)))'],
  ['a heading', [h(1, 'a|')], 'h(a你好|)'],
  ['a line that begins with a check box', [p(box(), '|a')], 'p(todo你好|a)'],
])('takes a composition in %s', async (_, blocks, expected) => {
  const view = open(...blocks);
  // The framework sets the selection once more, by a timer of this length that the focus has started.
  await new Promise(done => setTimeout(done, 20));
  // Each step replaces the text composed so far, as an input method does while one types, with the
  // caret at its end.
  for (const text of ['n', 'ni', 'ni h', '你好'])
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  // Ends the composition. The expected shapes hold the text once, so neither a doubled text nor
  // leftover letters pass.
  await cdp().send('Input.insertText', { text: '你好' });
  await expect.poll(() => shape(view)).toBe(expected);
});

describe('a long note', () => {
  const lines = Array.from({ length: 400 }, (_, i) => p(`line ${i}`));
  // Takes the view first, so that the result can be mapped over indexes.
  const isLaidOut = (view: EditorView) => (index: number) =>
    getComputedStyle(view.dom.children[index]).contentVisibility === 'visible';

  it('is laid out after it has opened', async () => {
    const view = open(...lines);
    // Read right after opening, without waiting: the first line is laid out, the last one not yet.
    expect([0, 399].map(isLaidOut(view))).toEqual([true, false]);
    await expect.poll(() => view.dom.querySelectorAll('.laid-out-later').length).toBe(0);
    expect(isLaidOut(view)(399)).toBe(true);
  });

  it('shows only what is near, and the rest as boxes of the same height', async () => {
    const view = open(...Array.from({ length: 2500 }, (_, i) => p(`line ${i}`)));
    // These elements are kept through the whole test, so the one that goes far and comes back must
    // be the same in the DOM.
    const [near, middle] = [1, 1250].map(index => view.dom.children[index] as HTMLElement);
    const isFar = () => middle.hasAttribute('data-far');
    await expect.poll(isFar, { timeout: 10_000 }).toBe(true);
    // Both lines are equally tall, so the box that stands for the far one must not change the
    // height of the note.
    await expect.poll(() => middle.offsetHeight, { timeout: 10_000 }).toBe(near.offsetHeight);
    middle.scrollIntoView();
    await expect.poll(isFar).toBe(false);
  });

  it('keeps its place once one has jumped past what was never laid out', async () => {
    const tall = 'words that make more than one line '.repeat(12);
    // Every other block wraps over several lines, so one height guessed for all would be wrong for
    // many of them.
    const view = open(...Array.from({ length: 2500 }, (_, i) => p(`line ${i} ${i % 2 ? tall : ''}`)));
    const { children } = view.dom;
    await expect.poll(() => children[10].getBoundingClientRect().height).toBeGreaterThan(0);
    // Jumps over blocks that have not been near the screen; their true heights come to light only
    // later, above the place that is shown.
    children[1800].scrollIntoView();
    const top = () => Math.round(children[1800].getBoundingClientRect().top);
    const before = top();
    const isMeasured = () => [...children].every(block => (block as HTMLElement).offsetHeight > 0);
    await expect
      .poll(() => children[1000].hasAttribute('data-far') && isMeasured(), { timeout: 10_000 })
      .toBe(true);
    // Waits until no far block lacks a style attribute, so that the place is compared after the
    // heights have settled.
    await expect
      .poll(() => [...children].filter(block => block.matches('[data-far]:not([style])')).length, {
        timeout: 10_000,
      })
      .toBe(0);
    // The block jumped to may move by rounding only, though blocks above it have been measured
    // since.
    expect(Math.abs(top() - before)).toBeLessThan(2);
    // Both have odd numbers and so the long text: the far one must be as tall as the one near the
    // screen.
    expect((children[1001] as HTMLElement).offsetHeight).toBe((children[1801] as HTMLElement).offsetHeight);
  });

  // Nothing is awaited here: the block with the caret must be laid out within the dispatch itself,
  // while its neighbour still waits.
  it('is laid out at the caret, or what is typed there is lost', () => {
    const view = open(...lines);
    view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
    expect([398, 399].map(isLaidOut(view))).toEqual([false, true]);
  });
});
