/*
 * Holds the real commands of all features to their word, at many kinds of places in a note. One
 * group of tests asks whether each command is enabled and checks that nothing on the page has
 * moved; another runs those that say yes and expects them to succeed. Each view opened is also set
 * as the page's editor instance, since commands may reach the editor that way. Store, page globals
 * and console are set anew before each test, and the views are taken down after it.
 */
import { history } from 'prosemirror-history';
import { EditorState, type Selection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CommandModules } from '../../base/commands/commandModule';
import { commandNames } from '../../base/commands/commandNames';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { type EditorInstance, setEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { resetContext, setContentLoaded } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { places, values } from '../testing/everyPlace';
import { buildCommandTable } from './buildCommandTable';
import { featureCommands } from './features';

/**
 * The merged modules are kept beside the table so that a test can call a command's dry run
 * directly.
 */
const modules: CommandModules = Object.assign({}, ...featureCommands);
const table = buildCommandTable([modules]);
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
/**
 * Nothing goes out to the host, every message counts as delivered, and the calls can be looked at
 * afterwards.
 */
const sent = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);

/**
 * Shows the document of the given selection in a new view with a history of its own. Commands that
 * call others through the editor instance come back to the same table and view.
 */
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
/**
 * A missing answer counts as no, just like false.
 */
const isEnabled = (view: EditorView, name: string, value: unknown) =>
  !!table.queryEnabled.get(name)?.(name, value, view.state, view.dispatch.bind(view), view);

/**
 * The document, selection and store state are kept as objects, to be compared later. Storage and
 * page change in place, so they are written out as strings; kept as objects they would always
 * equal themselves.
 */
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
  // Taking the views out of the list while closing them leaves it empty for the next test.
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
  // Works both ways: a name that has lost its module is missing on the left, and an idle name that
  // gains one stands there twice. Either makes the lists differ.
  expect([...bound, ...idle].sort()).toEqual([...commandNames].sort());
});

test.each(Object.entries(places))('asking in %s changes nothing', (_place, selection) => {
  const view = open(selection);
  // Clears what opening the view may have sent, so that only messages caused by asking are
  // counted.
  sent.mockClear();
  const before = pageNow(view);
  for (const name of commandNames) {
    for (const value of [undefined, values[name]]) {
      const answer = isEnabled(view, name, value);
      const module = modules[name];
      // The enabled answer may come from a query of the module's own, which never gets to the dry
      // run. So the dry run is made here as well, and it too must leave the page alone.
      module?.execCommand?.({ name, value, state: view.state, view });
      const after = pageNow(view);
      // Name and answer stand on both sides only so that a failure shows which command it was.
      expect([name, answer, after]).toEqual([name, answer, before]);
      // The very same object is asked for, since even a store update to equal values would wake
      // its listeners.
      expect(after.store).toBe(before.store);
      expect([name, sent.mock.calls]).toEqual([name, []]);
    }
  }
});

test.each(Object.entries(places))('what is said to be possible in %s is', (_place, selection) => {
  const failed: string[] = [];
  for (const name of commandNames) {
    if (name in fixedAnswers || !table.execs.has(name)) continue;
    // Every command gets a fresh view, so that none finds a document which the one before has
    // changed.
    const view = open(selection);
    if (!isEnabled(view, name, values[name])) continue;
    try {
      // Saying yes and then answering something falsy is a failure, even if nothing was thrown.
      if (!exec(view, name, values[name])) failed.push(name);
      view.state.doc.check();
    } catch (error) {
      // Errors are gathered instead of ending the loop, so one run names all the commands that
      // fail at this place.
      failed.push(`${name}: ${(error as Error).stack}`);
    }
    // Options and popovers of one command are nothing to the next.
    dispatchToStore(resetContext());
    standingNote();
  }
  expect(failed).toEqual([]);
});
