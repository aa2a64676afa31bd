/*
 * Runs formulas, link cards and encrypted text in a browser, in an editor built from the plugins
 * and node views of two features. `open` mounts a view and a React root that draws the registered
 * node views; a test then acts through `run`, `select` and `caret`, and reads the outcome from
 * `shape`, `sent`, the page or the editor store. The helpers work on the module's `view`, which is
 * the one `open` made last, so `open` has to come before them. Messages to the host end in a spy,
 * and a test plays the host by running the command that carries its answer.
 */
import type { Node } from 'prosemirror-model';
import { EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { createPortal } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standingNote } from '../base/testing/standingNote';
import { fetchComponents } from '../base/views/lateComponent';
import '../../common/ui/tokens.css';
import { editorConfig } from '../base/config/editorConfig';
import type { InitConfig } from '../base/config/initConfig';
import { platform } from '../base/config/platform';
import { followChange } from '../base/document/keptRanges';
import { type EditorInstance, setEditorInstance } from '../base/editor/editorInstance';
import { pluginKeys } from '../base/editor/pluginKeys';
import { HostNotifier } from '../base/host/hostNotifier';
import { createSchema } from '../base/schema/createSchema';
import { resetContext } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { useStoreValue } from '../base/store/useStoreValue';
import { encodeLatex } from '../base/text/latexCodec';
import { cryptFeature } from '../crypt/cryptFeature';
import { expectCard } from './bookmark/bookmarkCommand';
import { cardsFeature } from './cardsFeature';
import { sampleFormulas, symbolTabs } from './math/formulaSnippets';
import { typesetFormula } from './math/typesetFormula';

const features = [cardsFeature, cryptFeature];
const schema = createSchema();
const { p, blockquote, mathblock, bookmark, crypt } = schema.nodes;
const text = (content: string) => p.create(null, content ? schema.text(content) : null);

/**
 * Draws each node view record of the store by a portal into that record's own `dom`, with its id
 * as the key. The components thus live in one React tree although ProseMirror places their
 * elements. Missing options become an empty object.
 */
function Blocks() {
  const views = useStoreValue(state => state.nodeViews.byId);
  return Object.values(views).map(({ component: View, id, options = {}, ...record }) =>
    createPortal(<View {...record} options={options} />, record.dom, id),
  );
}

let view: EditorView;
let root: Root;
function open(...content: Node[]) {
  const place = document.body.appendChild(document.createElement('vq-note'));
  place.style.cssText = 'display: block; width: 500px; margin: 40px';
  view = new EditorView(place, {
    state: EditorState.create({
      doc: schema.topNodeType.create(null, content),
      plugins: features.flatMap(feature => feature.plugins?.() ?? []),
    }),
    nodeViews: { ...cardsFeature.nodeViews, ...cryptFeature.nodeViews },
    // `this` is used because `view` is assigned only after the constructor returns: until then the
    // variable still holds the view of an earlier test. The new state is in the view before
    // `followChange` hears of the transaction.
    dispatchTransaction(this: EditorView, tr) {
      this.updateState(this.state.apply(tr));
      followChange(this, tr);
    },
  });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<Blocks />);
  const execCommand = (name: string, value: unknown) => run(name, value);
  setEditorInstance({ view, execCommand, queryCommandEnabled: () => false } as unknown as EditorInstance);
}
/**
 * Runs a command on the state of this moment and returns its answer, or undefined if the feature
 * has no such command. The cast only quiets the types: other names work too. ProseMirror binds
 * `dispatch` to its view, so it can be handed over by itself.
 */
const run = (name: string, value?: unknown) =>
  cardsFeature.commands?.[name as 'mathblock']?.execCommand?.({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });
const select = (pos: number) =>
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
const caret = (pos: number) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, pos)));
/**
 * Top-level blocks in order, each as its text or, without text, as its type name: an empty
 * paragraph between a formula and "two" reads "mathblock | p | two".
 */
const shape = () =>
  view.state.doc.content.content.map(node => node.textContent || node.type.name).join(' | ');

/**
 * The spy lasts for the whole file and reports success without reaching a host. Its calls pile up,
 * so they are cleared before each test; clearing leaves the return value in place.
 */
const send = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);
const sent = (name: string) =>
  send.mock.calls.filter(([sentName]) => sentName === name).map(([, info]) => info);

beforeEach(async () => {
  await fetchComponents();
  await page.viewport(700, 600);
  send.mockClear();
  // Tests for phones switch the platform, which is module state, so it is set back here before the
  // next one.
  platform.init('web');
  editorConfig.init({ rte: {}, env: { client: 'web' }, user: {} } as unknown as InitConfig);
  standingNote();
});
// React goes first, since its portals draw into elements that belong to the view. The store
// outlives a test too, and is reset so that no open popover is carried over.
afterEach(() => {
  root.unmount();
  view.destroy();
  document.body.replaceChildren();
  dispatchToStore(resetContext());
});

describe('formulas', () => {
  const formula = (tex: string) => mathblock.create({ latex: encodeLatex(tex) });
  // Uses up the answer that the edit is waiting for, then selects another formula. The same
  // answer, when it comes again, must not land in that one.
  const answerAndSelect = (pos: number) => {
    run('mathblock', { type: 'update', latex: 'z' });
    select(pos);
  };

  // The text of a first paragraph starts at 1, so 4 is behind "one": the end of that paragraph in
  // the second row, the middle of "onetwo" in the third. In each row an empty paragraph must
  // follow the formula and hold the caret.
  it.each([
    ['an empty note', [text('')], 1, 'mathblock | p'],
    ['the end of a paragraph', [text('one'), text('two')], 4, 'one | mathblock | p | two'],
    ['the middle of a paragraph', [text('onetwo')], 4, 'one | mathblock | p | two'],
  ])('come with a paragraph to write on in: %s', (_, content, pos, expected) => {
    open(...content);
    caret(pos);
    expect(run('mathblock', { type: 'insert', latex: 'a+b' })).toBe(true);
    expect(shape()).toBe(expected);
    expect(view.state.selection.$from.parent.type.name).toBe('p');
    expect(view.state.selection.$from.parent.content.size).toBe(0);
    view.state.doc.check();
  });

  it('keep out of quotes, and say so before', () => {
    open(blockquote.create(null, text('quoted')));
    // The quote and its paragraph each open with one position, so the text starts at 2 and the
    // caret stands between "qu" and "oted".
    caret(4);
    expect(run('mathblock', { type: 'insert', latex: 'x' })).toBe(false);
    const command = cardsFeature.commands?.mathblock?.execCommand;
    // Without `dispatch` the command is only asked whether it could run, and it has to give the
    // same refusal.
    expect(command?.({ name: 'mathblock', value: { type: 'insert' }, state: view.state, view })).toBe(false);
    expect(shape()).toBe('quoted');
  });

  it('are typeset, edited by a click, and changed in place', async () => {
    open(text('one'), formula('a+b'));
    await vi.waitFor(() => expect(document.querySelector('vq-mathblock .katex-display')).not.toBeNull());
    await userEvent.click(document.querySelector('vq-mathblock')!);
    expect(editorStore.getState().mathDialog).toMatchObject({ show: true, type: 'update', latexText: 'a+b' });
    const before = view.state;
    run('mathblock', { type: 'update', latex: 'a+b' });
    // Compares identity: even an empty transaction would make a new state, so an unchanged formula
    // must dispatch nothing.
    expect(view.state).toBe(before);
    // TeX that can't be typeset is stored all the same, and the card shows the error in its place.
    run('mathblock', { type: 'update', latex: '\\frac{' });
    expect(view.state.doc.lastChild?.attrs.latex).toBe(encodeLatex('\\frac{'));
    await expect.element(page.getByText(/语法错误，请检查/)).toBeVisible();
    caret(1);
    expect(editorStore.getState().mathDialog.show).toBe(false);
  });

  it('are edited by the host on phones', () => {
    platform.init('ios');
    open(formula('a+b'), text(''));
    select(0);
    run('mathblock', { type: 'edit' });
    // The host gets the decoded TeX, not the encoded form that the node keeps.
    expect(sent('mathblock')).toEqual([{ type: 'update', latex: 'a+b' }]);
  });

  // A formula takes one position, so "a" is at 0, "b" at 1, and the text of the paragraph starts
  // at 3. If "a" is deleted while the host is busy, its answer becomes a formula of its own behind
  // "b", which stays as it was.
  it.each([
    ['stays selected', () => {}, ['z', 'b']],
    ['is left', () => caret(3), ['z', 'b']],
    ['is deleted', () => view.dispatch(view.state.tr.delete(0, 1)), ['b', 'z']],
    ['is answered, and another selected', () => answerAndSelect(1), ['z', 'b']],
  ])('get what the host answers, and no other does: the formula %s', (_, meanwhile, expected) => {
    platform.init('ios');
    open(formula('a'), formula('b'), text('one'));
    select(0);
    run('mathblock', { type: 'edit' });
    meanwhile();
    const isElsewhere = view.state.selection instanceof TextSelection;
    // Read before the answer comes. Replacing one formula by another changes no positions, so the
    // caret must have the same number afterwards.
    const { from } = view.state.selection;
    run('mathblock', { type: 'update', latex: 'z' });
    // Who writes in a text by then goes on there.
    if (isElsewhere) expect(view.state.selection).toMatchObject({ empty: true, from });
    const formulas = view.state.doc.content.content.filter(({ type }) => type === mathblock);
    expect(formulas.map(({ attrs }) => attrs.latex)).toEqual(expected.map(encodeLatex));
  });

  it('have samples that are right', () => {
    // Each symbol is a pair whose second entry is the TeX. Collecting the failures, not just
    // counting them, makes a failed test name the formulas at fault.
    const samples = [
      ...Object.values(sampleFormulas),
      ...Object.values(symbolTabs).flatMap(tab => tab.map(([, tex]) => tex)),
    ];
    expect(samples.filter(tex => !typesetFormula(tex, '').isValid)).toEqual([]);
  });

  it.each([
    '\\textbf{¥100}',
    '\\textbf{\\texttt{a}}',
    '\\begin{array}{x^2}\\end{array}',
    '\\begin{CD} A @ \\end{CD}',
  ])('say that something is wrong where the typesetter fails: %s', tex => {
    // A failure comes back as a value with the given message as its html; an exception would fail
    // the test.
    expect(typesetFormula(tex, 'Parse Error')).toEqual({ html: 'Parse Error', isValid: false });
  });
});

describe('link cards', () => {
  const card = (attrs = {}) => bookmark.create({ href: 'https://example.com/', title: 'A page', ...attrs });
  // Sends only the press and the release, five pixels inside the element's corner, and no click
  // event. What answers it must therefore listen to those two, as ProseMirror's own click handling
  // does.
  const click = (element: Element, button = 0) => {
    const { left, top } = element.getBoundingClientRect();
    const at = { bubbles: true, button, clientX: left + 5, clientY: top + 5, detail: 1 };
    element.dispatchEvent(new MouseEvent('mousedown', at));
    element.dispatchEvent(new MouseEvent('mouseup', at));
  };

  it('open their page, and nothing else does', async () => {
    open(text('one'), card());
    await expect.element(page.getByText('A page')).toBeVisible();
    // Neither a press on the card outside its title nor one with the right button (2) may open the
    // page.
    click(document.querySelector('.bookmark-inner-container')!);
    click(document.querySelector('.bookmark')!, 2);
    expect(sent('openLink')).toHaveLength(0);
    click(document.querySelector('.bookmark .title')!);
    expect(sent('openLink')).toEqual([{ action: 'open', module: 'link', href: 'https://example.com/' }]);
    expect(sent('bookmark')).toEqual([{ type: 'update', url: 'https://example.com/' }]);
  });

  it('never run an address', async () => {
    // Browsers drop tabs when they parse an address, so this one would count as a script although
    // it doesn't start with "javascript:".
    open(text('one'), card({ href: 'java\tscript:alert(1)' }));
    await expect.element(page.getByText('A page')).toBeVisible();
    click(document.querySelector('.bookmark .title')!);
    expect(sent('openLink')).toHaveLength(0);
  });

  it('close their popover when the selection moves, but not for a remote change', () => {
    open(text('one'), text('two'));
    caret(1);
    const isShown = () => editorStore.getState().bookmarkPopover.show;
    view.dispatch(view.state.tr.setMeta(pluginKeys.bookmark, { type: 'create', href: '' }));
    expect(isShown()).toBe(true);
    // The insertion at 1 pushes the caret to 6, but the `ySync` meta marks it as another writer's
    // change, so the popover stays. The plain caret move after it closes the popover.
    view.dispatch(view.state.tr.insertText('zero ', 1).setMeta(pluginKeys.ySync, {}));
    expect(isShown()).toBe(true);
    caret(2);
    expect(isShown()).toBe(false);
  });

  // The card is asked for behind "one", and "two" is selected when the answer comes. A second
  // answer adds no second card, and a request for "b" doesn't move the place of "a". If that place
  // was deleted, the card goes behind "two" and still doesn't replace it.
  it.each([
    ['answered twice', () => run('bookmark', { type: 'insert', url: 'a' }), 'one | bookmark | two | p'],
    ['whose place is gone', () => view.dispatch(view.state.tr.delete(0, 5)), 'two | bookmark | p'],
    ['of which another is asked for', () => expectCard(view, 'b', false), 'one | bookmark | two | p'],
  ])('take no selected words: one %s', (_, meanwhile, expected) => {
    open(text('one'), text('two'), text(''));
    caret(4);
    expectCard(view, 'a', false);
    const words = () => {
      // Counted from the end, where the empty paragraph takes two positions and the end of "two"
      // one more. At first that is 12 - 3 = 9, so 6 to 9 is selected; changes further up don't
      // disturb it.
      const end = view.state.doc.content.size - 3;
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, end - 3, end)));
    };
    words();
    meanwhile();
    words();
    run('bookmark', { type: 'insert', url: 'a' });
    expect(shape()).toBe(expected);
    const { from, to } = view.state.selection;
    expect(view.state.doc.textBetween(from, to)).toBe('two');
  });

  it.each([0, 1])('are not for the next note, however often they come: %s times before it', times => {
    open(text('one'));
    const answer = { type: 'insert', url: 'https://example.com/' };
    const ask = () => expectCard(view, answer.url, false);
    ask();
    for (let i = 0; i < times; i++) run('bookmark', answer);
    const before = shape();
    // Starts the next note. An answer to the earlier request is refused from here on, also when it
    // is repeated, until the same address is asked for anew.
    standingNote();
    for (let i = 0; i < 2; i++) expect(run('bookmark', answer)).toBe(false);
    expect(shape()).toBe(before);
    ask();
    expect(run('bookmark', answer)).toBe(true);
    expect(shape()).not.toBe(before);
  });
});

describe('encrypted text', () => {
  // The paragraph opens at 0 and "a " fills 1 to 3, so the encrypted node is at 3, the position
  // the tests below use.
  const secret = (attrs = {}) =>
    p.create(null, [schema.text('a '), crypt.create({ ciphertext: 'QUJD', hint: 'pet', ...attrs })]);

  it('offers what can be done with it', async () => {
    open(secret());
    caret(1);
    // The caret is in plain text, so the request for the options has nothing to work on and opens
    // no popover.
    view.dispatch(view.state.tr.setMeta(pluginKeys.crypt, { type: 'CREATE_OPTIONS_POPOVER' }));
    expect(editorStore.getState().cryptPopover.show).toBeFalsy();
    select(3);
    view.focus();
    await userEvent.keyboard(' ');
    const { options, hint, ciphertext } = editorStore.getState().cryptPopover;
    expect([hint, ciphertext]).toEqual(['pet', 'QUJD']);
    expect(options?.map(({ type }) => type)).toEqual(['DECRYPT_REVEAL_POPOVER', 'DECRYPT_PERMANENT_POPOVER']);
    // Somebody else, and then the writer.
    view.dispatch(view.state.tr.insertText('b', 1));
    expect(editorStore.getState().cryptPopover.show).toBe(true);
    // Without a position the text replaces the selection, which is the encrypted node itself; the
    // insertion at 1 had only pushed it along.
    view.dispatch(view.state.tr.insertText('b'));
    expect(editorStore.getState().cryptPopover.show).toBe(false);
  });

  it('is unlocked by the host on phones, once', async () => {
    platform.init('android');
    open(secret());
    await vi.waitFor(() => expect(document.querySelector('.crypt')).not.toBeNull());
    // `handleTap` isn't among ProseMirror's own props, hence the cast. `someProp` offers the tap
    // to the handlers directly, with no touch events, and stops at the first that returns
    // something truthy.
    const tap = (target: Element) =>
      view.someProp('handleTap' as never, (hear: any) => hear(view, { target }));
    tap(document.querySelector('.crypt')!);
    expect(sent('decrypt')).toMatchObject([
      { id: '3-QUJD', hint: 'pet', cipherText: 'QUJD', revealed: false },
    ]);
    // Plays the host's answer: the node keeps its type and gets the plaintext. A tap on the
    // revealed text must not ask the host again, so the count stays at one.
    const attrs = { ...view.state.doc.nodeAt(3)!.attrs, revealed: true, plaintext: 'shown' };
    view.dispatch(view.state.tr.setNodeMarkup(3, null, attrs));
    tap(await vi.waitFor(() => page.getByText('shown').element()));
    expect(sent('decrypt')).toHaveLength(1);
    expect(getComputedStyle(view.nodeDOM(3) as Element).display).toBe('block');
  });
});
