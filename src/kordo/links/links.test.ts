/*
 * Runs the link commands and the popover plugin on small real editors and checks the resulting
 * document, the store and the messages to the host. Pipes in the sample text set the selection,
 * and numbers are document positions, where the first paragraph's text starts at 1. Tests of the
 * popover, and the one with writing after a tap, first put the plugin into the editor with
 * `reconfigure`; the others do without it. Platform, configuration and store are shared by the
 * tests and are set up anew before each.
 */
import { AllSelection, Plugin } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { beforeEach, expect, test, vi } from 'vitest';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { pluginKeys } from '../base/editor/pluginKeys';
import { HostNotifier } from '../base/host/hostNotifier';
import { resetContext } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { standingNote } from '../base/testing/standingNote';
import { ask, canRun, make, marked, openEditor, p, run, select, shape } from '../base/testing/testEditor';
import { createLinkCommand } from './createLinkCommand';
import { unlinkCommand } from './linkCommands';
import { handleLinkTap } from './linkPointer';
import { linkPopoverPlugin } from './linkPopoverPlugin';

/**
 * Answers true without reaching a host, so tests can look at what would have been sent.
 */
const sent = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);

beforeEach(() => {
  sent.mockClear();
  // Some tests switch to iOS; without this the switch would leak into the next ones.
  platform.init('web');
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  dispatchToStore(resetContext());
  standingNote();
});

const link = (href: string): [string, object] => ['link', { href }];
/**
 * Gives one "text:address" entry for each linked text node, so a link that is partly bold shows up
 * as two.
 */
const hrefs = (view: ReturnType<typeof openEditor>) => {
  const found: string[] = [];
  view.state.doc.descendants(node => {
    for (const { type, attrs } of node.marks)
      if (type.name === 'link') found.push(`${node.text}:${attrs.href}`);
  });
  return found;
};
const create = (view: ReturnType<typeof openEditor>, value?: unknown) =>
  run(view, createLinkCommand, 'createlink', value);

test('an address makes a link of the selected text, without its colour', () => {
  const view = openEditor(p(['a ', marked('|b|', 'bold', ['forecolor', { color: 'red' }])]));
  create(view, 'a.b');
  expect(hrefs(view)).toEqual(['b:http://a.b']);
  expect(shape(view)).toBe('p(a  bold(link(b)))');
});

test('a text that showed the address follows it, and keeps its comment', () => {
  const view = openEditor(p([marked('a.b', link('http://a.b'), 'comment'), ' c']));
  select(view, 2);
  // The title handed back is the old text, which was the old address without its scheme. That is
  // why the text changes too, to "c.d".
  create(view, { url: 'http://c.d', title: 'a.b' });
  expect(hrefs(view)).toEqual(['c.d:http://c.d']);
  expect(shape(view)).toContain('comment(');
});

test('a link beside the selection is left alone', () => {
  // The selection ends at 2, exactly where the linked "b" starts, so touching a link must not
  // count as being in it.
  const view = openEditor(p(['|a|', marked('b', link('http://b'))]));
  create(view, 'http://a');
  expect(hrefs(view)).toEqual(['a:http://a', 'b:http://b']);
});

test.each([
  ['one and a part of the link', 2, 8, 'ne two three'],
  ['a part of the link and of four', 7, 17, 'two three fo'],
  ['a caret in the link', 6, 6, 'two three'],
  ['a word of the link', 5, 8, 'two three'],
])('an address given to %s leaves the text as it is', (_selected, from, to, linked) => {
  // The old link runs from 5 to 14 in two text nodes. Selecting 2 to 8 covers only "ne two", yet
  // the new address reaches on to 14; selecting 7 to 17 reaches back to 5.
  const old = link('http://old');
  const view = openEditor(p(['one ', marked('two ', old), marked('three', 'bold', old), ' four']));
  select(view, from, to);
  // The title goes back just as the command gave it, as from a form where only the address was
  // changed.
  const { title } = ask(view, createLinkCommand, 'createlink') as { title: string };
  create(view, { url: 'http://new', title });
  expect(view.state.doc.textContent).toBe('one two three four');
  // Only the new address is stripped, so a piece that kept the old one would spoil the joined
  // text.
  expect(
    hrefs(view)
      .map(found => found.replace(':http://new', ''))
      .join(''),
  ).toBe(linked);
});

test('what the app does about a tapped link is done to it, though an iPhone puts the caret behind it', () => {
  platform.init('ios');
  const view = openEditor(p(['see ', marked('docs', link('http://a')), marked(' here', link('http://c'))]));
  // Touches at 7, within "docs" (5 to 9), then puts the caret at 9, where the next link begins.
  // The caret alone could not tell which link is meant.
  const tap = () => {
    const { left, top, bottom } = view.coordsAtPos(7, 1);
    const place = { x: left + 1, y: (top + bottom) / 2 };
    handleLinkTap(view, { target: view.dom, srcEvent: {}, center: place });
    select(view, 9);
  };
  tap();
  expect(ask(view, createLinkCommand, 'createlink')).toEqual({ title: 'docs', url: 'http://a' });
  create(view, { url: 'http://b', title: 'docs' });
  expect(hrefs(view)).toEqual(['docs:http://b', ' here:http://c']);
  tap();
  expect(ask(view, unlinkCommand, 'unlink')).toBe(true);
  run(view, unlinkCommand, 'unlink');
  expect(hrefs(view)).toEqual([' here:http://c']);
  expect(view.state.doc.textContent).toBe('see docs here');
  // Removing the tapped link does not move the caret.
  expect(view.state.selection.from).toBe(9);
});

test('a tapped link is still the one that the app means when others have written meanwhile', () => {
  platform.init('ios');
  const view = openEditor(p('above'), p([marked('docs', link('http://a')), ' here']));
  // The plugin is needed here: on mobile it lets the remembered link follow each transaction.
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin()] }));
  const { left, top, bottom } = view.coordsAtPos(10, 1);
  const place = { x: left + 1, y: (top + bottom) / 2 };
  handleLinkTap(view, { target: view.dom, srcEvent: {}, center: place });
  select(view, 12);
  // The sync meta marks this as somebody else's writing. It shifts "docs" from 8–12 to 9–13, and
  // the command must still find it.
  view.dispatch(view.state.tr.insertText('x', 1).setMeta(pluginKeys.ySync, {}));
  create(view, { url: 'http://b', title: 'docs' });
  expect(hrefs(view)).toEqual(['docs:http://b']);
  expect(view.state.doc.textContent).toBe('xabovedocs here');
});

test('a link that ends the line above the selection stays', () => {
  const view = openEditor(p([marked('a', link('http://a'))]), p('b'));
  // Position 2 is behind "a" in the first line and 5 behind "b" in the second, so the selection
  // touches the upper link without covering any of it.
  select(view, 2, 5);
  create(view, 'http://b');
  expect(hrefs(view)).toEqual(['a:http://a', 'b:http://b']);
  select(view, 2, 5);
  run(view, unlinkCommand, 'unlink');
  expect(hrefs(view)).toEqual(['a:http://a']);
});

test('text that runs over blocks stays in its blocks', () => {
  const view = openEditor(p('|a'), p('b|'));
  const { title } = ask(view, createLinkCommand, 'createlink') as { title: string };
  expect(title).toBe('a\nb');
  create(view, { url: 'http://a', title });
  expect(hrefs(view)).toEqual(['a:http://a', 'b:http://a']);
  expect(view.state.doc.childCount).toBe(2);
});

test.each(['a\nb', 'a b', 'other words'])(
  'a title never takes the place of several lines or a picture: "%s"',
  title => {
    // Whether the title equals the selected text or not, it is ignored over several blocks: only
    // the address is applied, and the image stays between them.
    const view = openEditor(p('|a'), make('image', [], { hash: 'x' }), p('b|'));
    create(view, { url: 'http://a', title });
    expect(shape(view)).toBe('p(link(a)) image() p(link(b))');
  },
);

test.each(['ab', 'other words'])(
  'a title never takes the place of a whole note of several lines: "%s"',
  title => {
    const view = openEditor(p('a'), make('blockquote', p('b')));
    // An AllSelection has its ends outside any paragraph, unlike a dragged text selection, so it
    // is tried on its own. Afterwards a caret must be left, not the whole note selected.
    view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)));
    create(view, { url: 'http://a', title });
    expect(shape(view)).toBe('p(link(a)) blockquote(p(link(b)))');
    expect(view.state.selection.empty).toBe(true);
  },
);

test('of selected cells only those with text are linked', () => {
  const cells = ['a', '', 'b'].map(text => make('td', p(text)));
  const view = openEditor(make('table', make('tr', cells)));
  // Positions 2 and 11 lie right before the first and third cell; the empty one between starts at
  // 7 and is selected as well.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, 2, 11)));
  create(view, 'http://a');
  expect(shape(view)).toBe('table(tr(td(p(link(a))) td(p()) td(p(link(b)))))');
});

test('who links a whole line writes on behind it, and not in the next one', () => {
  // The selection runs from 1 to 6, the start of "two", but no text of that line is in it. The
  // caret must end at 4, behind "one".
  const view = openEditor(p('|one'), p('|two'));
  create(view, 'http://a');
  expect(shape(view)).toBe('p(link(one)) p(two)');
  expect(view.state.selection.toJSON()).toEqual({ type: 'text', anchor: 4, head: 4 });
});

test('no address that runs code becomes a link, and no picture becomes text', () => {
  const view = openEditor(p('|a|'));
  // The check beforehand and the command itself must both refuse, since either can be called
  // alone.
  expect(canRun(view, createLinkCommand, 'createlink', 'javascript:alert(1)')).toBe(false);
  expect(create(view, 'javascript:alert(1)')).toBe(false);
  const picture = openEditor(p('|a'), make('image', [], { hash: 'x' }), p('b|'));
  create(picture, 'http://a');
  expect(shape(picture)).toBe('p(link(a)) image() p(link(b))');
});

test('removing a link takes the whole of it, and tells of the last one to an address', () => {
  const view = openEditor(p([marked('abc', link('corvanta://1')), ' d ', marked('e', link('corvanta://1'))]));
  select(view, 2);
  expect(ask(view, unlinkCommand, 'unlink')).toBe(true);
  run(view, unlinkCommand, 'unlink');
  expect(hrefs(view)).toEqual(['e:corvanta://1']);
  // "e" still links to the same address, so the host is not told yet. Only when that one goes too
  // is the message sent.
  expect(sent).not.toHaveBeenCalled();
  select(view, 7, 8);
  run(view, unlinkCommand, 'unlink');
  expect(sent).toHaveBeenCalledWith('removeBiDirectionalLink', { href: 'corvanta://1' });
});

/**
 * Read afresh on each call, because the store's state changes with every step of a test.
 */
const popover = () => editorStore.getState().linkPopover;

test('the popover opens inside a link and closes at its edges', () => {
  const view = openEditor(p(['ab ', marked('cdef', link('http://a')), ' g']));
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin()] }));
  // The link runs from 4 to 8. Going to 8 and then back to 7 checks that a panel closed at the
  // edge opens again inside.
  for (const [pos, mode] of [
    [2, 'hidden'],
    [4, 'hidden'],
    [5, 'info'],
    [8, 'hidden'],
    [7, 'info'],
    [10, 'hidden'],
  ] as const) {
    select(view, pos);
    expect([pos, popover().displayMode]).toEqual([pos, mode]);
  }
  select(view, 6);
  expect(popover()).toMatchObject({ text: 'cdef', href: 'http://a' });
  // Without an address, the command inside a link opens the edit form, not the one for a new link.
  create(view);
  expect(popover()).toMatchObject({ displayMode: 'edit', modifyText: true, text: 'cdef' });
});

test('a form in which one writes an address stays while others write, and goes with its place', () => {
  const view = openEditor(p('above'), p('a |b| c'));
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin()] }));
  create(view);
  // An unchanged timestamp later proves that the form was left open and not shown anew.
  const { timestamp } = popover();
  view.dispatch(view.state.tr.insertText('x', 1));
  expect(popover()).toMatchObject({ displayMode: 'create', timestamp });
  expect(view.dom.querySelector('.selectionDecoration')?.textContent).toBe('b');
  // The inserted "x" moved the second paragraph from 7 to 8, so this deletes all of it, and the
  // place of the form with it.
  view.dispatch(view.state.tr.delete(8, view.state.doc.content.size));
  expect(popover().displayMode).toBe('hidden');
});

test('the panel of a link stays closed while others write', () => {
  const view = openEditor(p('above'), p(['a ', marked('link', link('http://a'))]));
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin()] }));
  const write = () => view.dispatch(view.state.tr.insertText('x', 1).setMeta(pluginKeys.ySync, {}));
  select(view, 11);
  write();
  // An info panel does not just stay: it is worked out again, and the caret has moved from 11 to
  // 12.
  expect(popover()).toMatchObject({ displayMode: 'info', from: 12 });
  // Closes the panel with the caret still inside the link; the next write from others must not
  // bring it back.
  view.dispatch(view.state.tr.setMeta(pluginKeys.link, { clearSelection: true }));
  write();
  expect(popover().displayMode).toBe('hidden');
});

test.each([
  [[p('a|b')], true],
  [[p('|ab|')], true],
  [[p('|a'), p('b|')], false],
  [[make('table', make('tr', make('td', p('|ab|'))))], true],
])('a new link asks for its text where that is in one block (%#)', (blocks, modifyText) => {
  const view = openEditor(...blocks);
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin()] }));
  expect(canRun(view, createLinkCommand, 'createlink')).toBe(true);
  // Asking whether the command can run must not open the form.
  expect(popover().displayMode).toBe('hidden');
  create(view);
  expect(popover()).toMatchObject({ displayMode: 'create', modifyText });
  // A caret has nothing to mark; otherwise each paragraph gets a decoration of its own, so two for
  // "a" and "b".
  expect(view.dom.querySelectorAll('.selectionDecoration').length).toBe(
    view.state.selection.empty ? 0 : blocks.length,
  );
});

test('a selection with a link in it gets no second one', () => {
  const view = openEditor(p(['|a', marked('b', link('http://a')), 'c|']));
  // Without an address no form opens for a selection that reaches beyond its link. Given an
  // address, as in the cases further up, the command does take such a selection.
  expect(canRun(view, createLinkCommand, 'createlink')).toBe(false);
  expect(create(view)).toBe(false);
});

test('a scratch state leaves the popover alone', () => {
  const view = openEditor(p(['ab ', marked('cdef', link('http://a'))]));
  view.updateState(view.state.reconfigure({ plugins: [linkPopoverPlugin(), new Plugin({})] }));
  const { tr } = view.state;
  // The new state is dropped and never reaches the view, which alone passes actions to the store.
  view.state.apply(tr.setMeta('any', 1));
  expect(popover().displayMode).toBe('hidden');
});
