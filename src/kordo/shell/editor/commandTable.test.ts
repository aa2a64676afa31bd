import { history } from 'prosemirror-history';
import { Node } from 'prosemirror-model';
import { AllSelection, EditorState, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registerBoxKinds } from '../../base/blocks/boxKinds';
import type { CommandModules } from '../../base/commands/commandModule';
import { commandNames } from '../../base/commands/commandNames';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { type EditorInstance, setEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { createSchema } from '../../base/schema/createSchema';
import { resetContext, setContentLoaded } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { buildCommandTable } from './buildCommandTable';
import { featureBoxes, featureCommands } from './features';

const modules: CommandModules = Object.assign({}, ...featureCommands);
const table = buildCommandTable([modules]);
const schema = createSchema();
registerBoxKinds(schema, featureBoxes);

const text = (content: string, ...marks: object[]) => ({ type: 'text', text: content, marks });
const p = (...content: object[]) => ({ type: 'p', content });
const li = (content: string) => ({ type: 'li', content: [p(text(content))] });
const cell = (content: string) => ({ type: 'td', content: [p(text(content))] });
const row = (...content: object[]) => ({ type: 'tr', content });

/** A note with every kind of place that a writer can be in. */
const note = Node.fromJSON(schema, {
  type: 'doc',
  content: [
    { type: 'h', attrs: { level: 2 }, content: [text('Head line')] },
    p(
      text('plain '),
      text('bold', { type: 'bold' }),
      text(' linked', { type: 'link', attrs: { href: 'http://a' } }),
    ),
    p(),
    { type: 'ul', content: [li('one'), { type: 'ul', content: [li('two')] }, li('three')] },
    { type: 'blockquote', content: [p(text('quoted'))] },
    { type: 'callout', content: [p(text('called'))] },
    { type: 'codeblock', content: [text('let a;\nlet b;')] },
    { type: 'table', content: [row(cell('c1'), cell('c2')), row(cell('c3'), cell('c4'))] },
    { type: 'image', attrs: { hash: 'x', mime: 'image/png' } },
    p({ type: 'todo' }, text('to do '), { type: 'date', attrs: { timestamp: 1, task: 't' } }),
    p(text('the end')),
  ],
});
const empty = Node.fromJSON(schema, { type: 'doc', content: [p()] });

/** The position of a text in the note. */
function at(content: string): number {
  let found = -1;
  note.descendants((node, pos) => {
    if (node.text?.includes(content)) found = pos + node.text.indexOf(content);
  });
  return found;
}
const range = (from: string, to: string) => TextSelection.create(note, at(from), at(to) + to.length);
const caret = (content: string) => TextSelection.create(note, at(content) + 1);
const cellAt = (content: string) => note.resolve(at(content) - 2);
const start = (type: string) => {
  let found = 0;
  note.descendants((node, pos) => {
    if (node.type.name === type) found ||= pos;
  });
  return found;
};

const places: { [place: string]: Selection } = {
  'an empty note': TextSelection.create(empty, 1),
  'a heading': caret('Head'),
  'a paragraph': caret('plain'),
  'a word': range('plain', 'plain'),
  'a link': caret('linked'),
  'an empty line': TextSelection.create(note, start('ul') - 1),
  'several blocks': range('line', 'quoted'),
  'a list item': caret('two'),
  'list items': range('one', 'three'),
  'a quote': caret('quoted'),
  'a callout': range('called', 'called'),
  code: caret('let a'),
  'a table cell': caret('c2'),
  'table cells': CellSelection.create(note, cellAt('c1').pos, cellAt('c4').pos),
  'a picture': NodeSelection.create(note, start('image')),
  'the gap before a picture': TextSelection.create(note, start('image')),
  'the gap after a picture': TextSelection.create(note, start('image') + 1),
  'a check box': NodeSelection.create(note, start('todo')),
  'the last line': caret('the end'),
  everything: new AllSelection(note),
};

/** What a host sends along. Commands that aren't here need nothing. */
const values: { [name: string]: unknown } = {
  active: true,
  attachmentstatuschanged: { pos: start('image'), viewAsAttachment: true },
  audioDuration: { hash: 'x', duration: 1 },
  audiowavedata: { hash: 'x', data: [1] },
  caretlocation: { x: 10, y: 10 },
  changes: { action: 'reset' },
  codeblockSetting: { pos: start('codeblock'), title: 'T' },
  content: { content: '<vq-note><div>new</div></vq-note>' },
  convertblock: { pos: 0, blockType: 'callout' },
  copyCodeBlock: { pos: 0 },
  createlink: 'http://b',
  datetaskinfo: { guid: 't', title: 'T' },
  delete: { value: undefined, options: { forward: false } },
  deleteblock: { pos: 0 },
  findBlock: { resource: ['x'] },
  fontname: 'Serif',
  fontsize: '20',
  forecolor: '#FF0000',
  graph: { type: 'setup' },
  heading: 'h1',
  injectfont: { fontname: 'F', src: 'data:font/woff2;base64,AAAA' },
  insertBaiduPanContent: [{ state: 1, name: 'f', mime: 'text/plain', size: 1, path: '/f' }],
  insertLine: { position: 'before', content: 'x' },
  languageselect: { pos: start('codeblock'), language: 'java' },
  lineheight: '2',
  paste: { values: [{ type: 'text/plain', value: 'pasted' }] },
  playaudio: { pos: start('image'), playing: true },
  replace: { keyword: 'a', target: 'b' },
  resources: { action: 'insert', hash: 'y', mime: 'image/png' },
  selection: { anchor: 1, head: 1 },
  setDefaultFont: { fontSize: 16 },
  setResourceUploadProgress: { hash: 'x', progress: 50 },
  setnoteguid: { guid: 'g' },
  setscrolltop: 0,
  tableborderwidth: '2',
  tablealign: 'center',
  updatepagenum: { guid: 'g', pageNum: '1' },
  zoomscale: '+',
};

/** Their enabled answer is fixed, whatever an execution then comes to. */
const fixedAnswers: { [name: string]: string } = {
  ai: 'tells whether the place takes it, also while the assistant is switched off',
  aiMenu: 'the same',
  aiRequestParams: 'the same',
  convertblock: 'enabled everywhere; false for a place that the target has no room in',
  focus: 'answers whether the editor has the focus, which a page in the background never gets',
  destroyhighlightbar: 'the same',
  languageselect: 'enabled without a look at the block',
  attachmentstatuschanged: 'the same',
  playaudio: 'the same',
  codeblockSetting: 'a node at the place is enough, a code block is not asked for',
  setRecentlyUsedFonts: 'gives no answer, which counts as false',
  rtecontent: 'only a real-time note takes it',
  rteversion: 'only a real-time note has versions',
  tableequalcol: 'enabled in every table; it takes several selected columns',
  smarttablestatistics: 'enabled everywhere; without a table it does nothing',
};

const views: EditorView[] = [];
const sent = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);

function open(selection: Selection): EditorView {
  const doc = selection.$from.doc;
  const place = document.body.appendChild(document.createElement('vq-note'));
  const view = new EditorView(place, { state: EditorState.create({ doc, selection, plugins: [history()] }) });
  setEditorInstance({
    view,
    maybeStyleChangedNotification() {},
    execCommand: (name: string, value: unknown) => exec(view, name, value),
  } as unknown as EditorInstance);
  views.push(view);
  return view;
}

const exec = (view: EditorView, name: string, value: unknown) =>
  table.execs.get(name)?.(name, value, view.state, view.dispatch.bind(view), view);
const isEnabled = (view: EditorView, name: string, value: unknown) =>
  !!table.queryEnabled.get(name)?.(name, value, view.state, view.dispatch.bind(view), view);

const pageNow = (view: EditorView) => ({
  doc: view.state.doc,
  selection: view.state.selection,
  store: editorStore.getState(),
  storage: JSON.stringify(localStorage),
  page: document.documentElement.outerHTML,
  focus: document.activeElement,
  scroll: document.documentElement.scrollTop,
});

beforeEach(() => {
  platform.init('web');
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  Object.assign(globalThis, {
    VQ: { run: () => true, execCommand: () => true },
    TM: { isEnabled: () => false, cleanup() {}, setup() {}, run() {} },
  });
  dispatchToStore(resetContext());
  standingNote();
  dispatchToStore(setContentLoaded(true));
  for (const level of ['log', 'warn', 'error', 'time', 'timeEnd'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
});
afterEach(() => {
  for (const view of views.splice(0)) {
    view.dom.remove();
    view.destroy();
  }
});

test('each name has a module, but for those without behaviour', () => {
  // The page answers `setbookcover` before it gets here.
  const idle = ['changes.v2', 'copyblock', 'find', 'setSelectionToNode', 'updateUserInfo', 'setbookcover'];
  const bound = commandNames.filter(name => table.execs.has(name) || table.queryValue.has(name));
  // Of this one the host only asks whether it can be done.
  bound.push('comment');
  expect([...bound, ...idle].sort()).toEqual([...commandNames].sort());
});

test.each(Object.entries(places))('asking in %s changes nothing', (_place, selection) => {
  const view = open(selection);
  sent.mockClear();
  const before = pageNow(view);
  for (const name of commandNames) {
    for (const value of [undefined, values[name]]) {
      const answer = isEnabled(view, name, value);
      const module = modules[name];
      module?.execCommand?.({ name, value, state: view.state, view });
      const after = pageNow(view);
      expect([name, answer, after]).toEqual([name, answer, before]);
      expect(after.store).toBe(before.store);
      expect([name, sent.mock.calls]).toEqual([name, []]);
    }
  }
});

test.each(Object.entries(places))('what is said to be possible in %s is', (_place, selection) => {
  const failed: string[] = [];
  for (const name of commandNames) {
    if (name in fixedAnswers || !table.execs.has(name)) continue;
    const view = open(selection);
    if (!isEnabled(view, name, values[name])) continue;
    try {
      if (!exec(view, name, values[name])) failed.push(name);
      view.state.doc.check();
    } catch (error) {
      failed.push(`${name}: ${(error as Error).stack}`);
    }
    // Options and popovers of one command are nothing to the next.
    dispatchToStore(resetContext());
    standingNote();
  }
  expect(failed).toEqual([]);
});
