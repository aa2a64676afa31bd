/*
 * Runs the view plugins in a real browser on a small schema and checks the document, the
 * selection, the plugin state and the messages to the host. Each test calls open, which sets the
 * shared view that the helpers work on, and afterEach destroys it. Most keys and clicks go through
 * userEvent, so that focus and the browser's own editing take part; some events are dispatched by
 * hand. Platform, config and note are set up anew before each test, since the plugins read them.
 */
import { type Node, Schema } from 'prosemirror-model';
import { EditorState, NodeSelection, type Plugin, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { editorConfig } from '../../base/config/editorConfig';
import type { InitConfig } from '../../base/config/initConfig';
import { platform } from '../../base/config/platform';
import { type EditorInstance, setEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setNoteInformation } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { darkModePlugin } from './darkModePlugin';
import { editorStatePlugin } from './editorStatePlugin';
import { noteWidthPlugin } from './noteWidthPlugin';

/**
 * editorStatePlugin looks for p and link by name, so these names must stay. An attribute without a
 * default, such as backgroundColor, must be given whenever a node or mark is made.
 */
const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    p: {
      group: 'block',
      content: '(text | capsuletext)*',
      attrs: { color: { default: null } },
      // The colour attribute is not drawn here, so a paragraph that shows its colour got it from a
      // plugin.
      toDOM: () => ['p', 0],
    },
    capsuletext: { inline: true, attrs: { color: { default: null } }, toDOM: () => ['span', 'option'] },
    td: { group: 'block', content: 'p+', attrs: { backgroundColor: {} }, toDOM: () => ['div', 0] },
    hr: { group: 'block', toDOM: () => ['hr'] },
    text: {},
  },
  marks: {
    bold: { toDOM: () => ['b', 0] },
    link: { toDOM: () => ['a', 0] },
    highlight: {
      attrs: { bgColor: {} },
      toDOM: mark => ['span', { style: `background-color: ${mark.attrs.bgColor}` }, 0],
    },
    forecolor: { attrs: { color: {} }, toDOM: mark => ['span', { style: `color: ${mark.attrs.color}` }, 0] },
  },
});
/**
 * ProseMirror allows no empty text node, so an empty string gives a paragraph without children.
 */
const p = (text = '', attrs = {}, ...marks: string[]) =>
  schema.node(
    'p',
    attrs,
    text
      ? [
          schema.text(
            text,
            marks.map(name => schema.mark(name)),
          ),
        ]
      : [],
  );

let view: EditorView;
function open(content: Node[], ...plugins: Plugin[]) {
  const place = document.body.appendChild(document.createElement('div'));
  const state = EditorState.create({ doc: schema.node('doc', null, content), plugins });
  view = new EditorView(place, {
    state,
    editable: () => true,
    // Differs from the plugin's initial 760, so that a test can see the measurement arrive.
    getNoteWidth: () => ({ noteWidth: 600, fullWidth: 900 }),
  });
  return view;
}
/**
 * Positions count node borders, too: in the paragraphs 'one' and 'two' the texts start at 1 and 6.
 */
const caret = (pos: number) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, pos)));

/**
 * One spy serves all tests. mockClear empties its calls before each, so counts start at 0.
 */
const send = vi.spyOn(HostNotifier, 'send');
const sent = (name: string) => send.mock.calls.filter(([sentName]) => sentName === name);

beforeEach(async () => {
  await page.viewport(600, 500);
  send.mockClear();
  // On 'web' the plugin runs the host keys itself; for mac, win and ios runHostKey leaves them
  // alone.
  platform.init('web');
  editorConfig.init({
    rte: { showNoteHeader: false },
    env: { client: 'web' },
    user: {},
  } as unknown as InitConfig);
  standingNote();
});
afterEach(() => {
  const place = view.dom.parentElement;
  view.destroy();
  place?.remove();
  // Otherwise the fake instance of one test would answer the keys of the next.
  setEditorInstance(undefined);
});

describe('editorStatePlugin', () => {
  it('goes to the title from the start of the note, and from nowhere else', async () => {
    open([p('one'), p('two')], editorStatePlugin());
    view.focus();
    // The start of the second paragraph: the offset in the parent is 0, but the index in the
    // document is 1, so this is not the note's start.
    caret(6);
    await userEvent.keyboard('{ArrowUp}');
    expect(sent('focusTitleInput')).toHaveLength(0);
    caret(1);
    await userEvent.keyboard('{ArrowUp}');
    expect(sent('focusTitleInput')).toHaveLength(1);
    expect(pluginKeys.editor.getState(view.state)).toMatchObject({ focused: true, editable: true });
  });

  // Shift+Z and Y both mean redo, hence two calls in the second row. U is no host key: it arrives
  // as the browser's formatUnderline and is answered by onBeforeInput.
  it.each([
    ['web', '{Control>}z{/Control}', ['undo']],
    ['web', '{Control>}{Shift>}z{/Shift}y{/Control}', ['redo', 'redo']],
    // The host has the keys; what the web view makes of them all the same is a command, too.
    ['ios', '{Control>}z{/Control}', ['undo']],
    ['win', '{Control>}u{/Control}', ['underline']],
  ])(
    'makes commands of what on %s would change the page past the note: %s',
    async (client, keys, commands) => {
      const execCommand = vi.fn();
      setEditorInstance({ execCommand } as unknown as EditorInstance);
      open([p('one')], editorStatePlugin());
      view.focus();
      caret(4);
      // Typed while the client is still 'web'. Without an edit the browser would have nothing to
      // undo and send no historyUndo.
      await userEvent.keyboard('x');
      platform.init(client);
      await userEvent.keyboard(keys);
      expect(execCommand.mock.calls).toEqual(commands.map(name => [name]));
      // The fake command does nothing, so a different text would mean that the browser had edited
      // the page itself.
      expect(view.state.doc.textContent).toBe('onex');
    },
  );

  // The numbers are the blocks and stored marks after the click. A rule gets a paragraph below it,
  // a bold link passes on bold but not the link, and a last empty paragraph is used as it is.
  it.each([
    ['a rule', [p('one'), schema.node('hr')], 3, 0],
    ['a bold linked paragraph', [p('one', {}, 'bold', 'link')], 2, 1],
    ['an empty paragraph', [p('one'), p()], 2, 0],
  ])('lets writing go on below %s', async (_, content, blocks, marks) => {
    open(content, editorStatePlugin());
    // Makes room below the last block. onMouseUp acts only if press and release both lie beneath
    // that block's lower edge.
    view.dom.style.minHeight = '300px';
    await userEvent.click(view.dom, { position: { x: 100, y: 290 } });
    expect(view.state.doc.childCount).toBe(blocks);
    expect(view.state.storedMarks ?? []).toHaveLength(marks);
    expect(view.state.selection.$from.parent.type.name).toBe('p');
    expect(view.state.selection.$from.index(0)).toBe(blocks - 1);
  });

  it('tells the host of each click in a note that is closed, but for those on what works there', async () => {
    open([p('one')], editorStatePlugin());
    // Sends onClick down its path for readers. The click on the paragraph is reported, the one on
    // the button is not, so one message is expected.
    view.setProps({ editable: () => false });
    await userEvent.click(view.dom.firstElementChild!);
    const share = document.createElement('button');
    view.dom.firstElementChild!.append(share);
    share.click();
    expect(sent('actionDenied')).toHaveLength(1);
  });

  it('selects the block whose inside is pressed', async () => {
    open([p('one'), schema.node('hr')], editorStatePlugin());
    const inner = view.dom.querySelector('hr')!;
    // onMouseDown looks for this class among the target and its ancestors; the schema's plain rule
    // doesn't have it.
    inner.classList.add('kordo-block-inner');
    inner.style.height = '20px';
    inner.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    expect(view.state.selection).toBeInstanceOf(NodeSelection);
  });
});

it('takes a new width once the mouse is released', async () => {
  open([p('one')], noteWidthPlugin());
  const width = () => pluginKeys.noteWidth.getState(view.state)?.noteWidth;
  // The first width is published in a microtask, so the state still holds 760 right after open.
  await vi.waitFor(() => expect(width()).toBe(600));
  const resize = (noteWidth: number) => {
    view.setProps({ getNoteWidth: () => ({ noteWidth, fullWidth: 900 }) });
    // Calls the resize handler directly, with no need to change the window.
    view.someProp('handleResize', handle => handle(view, noteWidth, 900));
  };
  view.dom.dispatchEvent(new MouseEvent('mousedown'));
  // The button is held, so the resize is only noted and 600 stays until the release.
  resize(500);
  expect(width()).toBe(600);
  view.dom.dispatchEvent(new MouseEvent('mouseup'));
  expect(width()).toBe(500);
  dispatchToStore(setNoteInformation({ flatten: true }));
  // In a flat note the measured 400 is passed over for the full width of 900.
  resize(400);
  expect(width()).toBe(900);
  // The store outlives the view, so the flag is set back by hand.
  dispatchToStore(setNoteInformation({ flatten: false }));
});

describe('darkModePlugin', () => {
  const enable = (enabled: boolean) => view.dispatch(view.state.tr.setMeta(pluginKeys.darkmode, { enabled }));
  // The last match in document order is the innermost element, so for marked text this reads the
  // span and not the paragraph around it.
  const colourOf = (text: string) => {
    const element = [...view.dom.querySelectorAll<HTMLElement>('p, span')]
      .filter(e => e.textContent === text)
      .at(-1);
    return element && getComputedStyle(element).color;
  };

  it('draws coloured text so that it can be read, except on a coloured cell', () => {
    const red = { color: '#D9363E' };
    const marked = schema.node('p', null, [schema.text('marked', [schema.mark('forecolor', red)])]);
    const cell = schema.node('td', { backgroundColor: '#fff' }, [p('cell', red)]);
    open([p('own', red), marked, cell, p('black', { color: 'black' })], darkModePlugin());
    // Nothing has drawn the attribute yet, so this is the page's plain text colour. The cell's
    // paragraph is compared with it, too.
    const before = colourOf('own');
    enable(true);
    expect([colourOf('own'), colourOf('marked')]).toEqual(['rgb(240, 118, 123)', 'rgb(240, 118, 123)']);
    expect(colourOf('black')).toBe('rgb(255, 255, 255)');
    expect(colourOf('cell')).toBe(before);
    // The colour changes only on screen; the document keeps the one that was chosen.
    expect(view.state.doc.firstChild?.attrs.color).toBe('#D9363E');
    enable(false);
    expect(colourOf('own')).toBe(before);
  });

  it('keeps highlighted text readable, whatever the colour', () => {
    const lit = (text: string, bgColor: string) =>
      schema.node('p', null, [schema.text(text, [schema.mark('highlight', { bgColor })])]);
    const whitened = schema.text('white', [
      schema.mark('forecolor', { color: '#FFFFFF' }),
      schema.mark('highlight', { bgColor: '#FFF199' }),
    ]);
    // The text has its highlight right behind it and the blue cell further out, so it must be
    // readable on the highlight.
    const cell = schema.node('td', { backgroundColor: '#0081c2' }, [schema.node('p', null, [whitened])]);
    open([lit('ours', '#FFF199'), lit('theirs', '#ffee00'), cell], darkModePlugin());
    enable(true);
    // Takes the innermost span, as highlighted text can be wrapped in several.
    const ours = [...view.dom.querySelectorAll('span')].find(
      e => !e.children.length && e.textContent === 'ours',
    );
    expect(ours && getComputedStyle(ours).backgroundColor).toBe('rgb(92, 80, 34)');
    expect(['theirs', 'white'].map(colourOf)).toEqual(Array(2).fill('rgb(51, 51, 51)'));
  });

  it('shows a picked option that has no colour of its own', () => {
    open(
      [schema.node('p', null, [schema.node('capsuletext')]), p('red', { color: '#D9363E' })],
      darkModePlugin(),
    );
    // The option's colour is null. That the red paragraph after it is still recoloured shows that
    // drawing got past it.
    enable(true);
    expect(colourOf('red')).toBe('rgb(240, 118, 123)');
  });

  it('follows edits without looking at the rest of the note', () => {
    const red = { color: '#D9363E' };
    open([p('one', red), p('two'), p('three', red)], darkModePlugin());
    enable(true);
    // Position 4 is the end of 'one'. The paragraph then closes at 6, where the second one starts
    // and gets its colour; the insertion at 0 moves them all.
    view.dispatch(view.state.tr.insertText('!', 4));
    view.dispatch(view.state.tr.setNodeMarkup(6, null, red));
    view.dispatch(view.state.tr.insert(0, p('new', red)));
    for (const text of ['new', 'one!', 'two', 'three']) expect(colourOf(text)).toBe('rgb(240, 118, 123)');
    const { decoSet } = pluginKeys.darkmode.getState(view.state)!;
    // One decoration for each of the four coloured paragraphs: none is left over or doubled by the
    // edits.
    expect(decoSet.find()).toHaveLength(4);
  });
});
