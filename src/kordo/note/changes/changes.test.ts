/*
 * Drives the change notices, the change tracker and the drop location through a real editor view
 * with fake timers. Each notice that would go to the host is gathered in `told` with the
 * milliseconds since the test began, so that both the timing and the content of notices can be
 * compared.
 */
import { EditorState, type Transaction } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { HostNotifier } from '../../base/host/hostNotifier';
import { createSchema } from '../../base/schema/createSchema';
import { editorStore } from '../../base/store/editorStore';
import { caretLocationPlugin } from './caretLocationPlugin';
import { changeNotice } from './changeNotice';
import { changesPlugin } from './changesPlugin';

const schema = createSchema();
let view: EditorView;
let start: number;
let told: { at: number; info?: object }[];

function open(): EditorView {
  const { doc, p } = schema.nodes;
  const plugins = [changesPlugin(), caretLocationPlugin()];
  return new EditorView(document.createElement('div'), {
    state: EditorState.create({ doc: doc.create(null, p.create()), plugins }),
  });
}

beforeEach(() => {
  vi.useFakeTimers();
  platform.init('web');
  view = open();
  // Read after the fake timers are in place, so that `at` counts only the time a test advances.
  start = Date.now();
  told = [];
  vi.spyOn(HostNotifier, 'send').mockImplementation((_name, info) => {
    told.push({ at: Date.now() - start, info });
    return true;
  });
});
afterEach(() => {
  // The notice is shared by all tests: one still pending must be dropped here, or it could be told
  // in the next test.
  changeNotice.saved();
  view.destroy();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Puts an x at the start of the first line; `edit` can add the metadata that tells where the
 * change comes from.
 */
const type = (edit: (tr: Transaction) => Transaction = tr => tr) =>
  view.dispatch(edit(view.state.tr.insertText('x', 1)));

test('one notice for all keys of a quarter of a second', () => {
  for (let i = 0; i < 10; i++) {
    type();
    vi.advanceTimersByTime(40);
  }
  vi.advanceTimersByTime(1000);
  // The keys come at 0, 40 and so on up to 360. The first notice at 250 covers those up to 240;
  // the key at 280 starts the next wait, which ends at 530.
  expect(told.map(({ at }) => at)).toEqual([250, 530]);
  expect(told[0].info).toEqual({
    isEmpty: false,
    module: 'content',
    fromSyncYDoc: false,
    fromInitYDoc: false,
    fromLocalUser: true,
  });
});

test.each<[string, (tr: Transaction) => Transaction, object | undefined]>([
  ['a fold', tr => tr.setMeta(pluginKeys.changes, { ignoreChanged: true }), undefined],
  [
    'a note drawn anew',
    tr => tr.setMeta(pluginKeys.ySync, { isChangeOrigin: true }).setMeta('yForceRender', true),
    undefined,
  ],
  [
    'a change by others',
    tr => tr.setMeta(pluginKeys.ySync, {}),
    { fromSyncYDoc: true, fromLocalUser: false },
  ],
])('%s', (_what, edit, expected) => {
  type(edit);
  vi.advanceTimersByTime(300);
  if (expected) expect(told[0].info).toMatchObject(expected);
  else expect(told).toEqual([]);
  // An ordinary key afterwards is told with its own source alone, so nothing of the earlier change
  // lingers.
  type();
  vi.advanceTimersByTime(300);
  expect(told.at(-1)?.info).toMatchObject({ fromInitYDoc: false, fromSyncYDoc: false, fromLocalUser: true });
});

test('a key just before the note is drawn anew is told; what plugins add to the drawing is not', () => {
  const drawing = view.state.tr.insertText('x', 1).setMeta('yForceRender', true);
  view.dispatch(drawing);
  // The appended change has no mark of its own for the drawing; it is recognised through the
  // transaction it was appended to.
  type(tr => tr.setMeta('appendedTransaction', drawing));
  vi.advanceTimersByTime(300);
  expect(told).toEqual([]);
  type();
  type(tr => tr.setMeta('yForceRender', true));
  vi.advanceTimersByTime(300);
  expect(told).toMatchObject([{ info: { fromLocalUser: true, fromInitYDoc: false } }]);
});

test('a save in between leaves nothing to tell; the next note is told of in time', () => {
  type();
  vi.advanceTimersByTime(100);
  changeNotice.saved();
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([]);
  type();
  // Opening the second view makes it the one the host is told of, but the key typed in the first
  // is still told at 250. `afterEach` closes only the current view, so the first is closed by
  // hand.
  const typed = view;
  view = open();
  vi.advanceTimersByTime(250);
  expect(told).toHaveLength(1);
  typed.destroy();
});

test.each([
  ['win', [true, true]],
  ['ios', [true, true]],
  ['android', [true, false]],
])('on %s the answers after one edit are %j', (client, answers) => {
  platform.init(client);
  const { doc } = view.state;
  // The tracker reads the client when its state is made, so a new state is needed after the
  // platform is set.
  view.updateState(EditorState.create({ doc, plugins: [changesPlugin()] }));
  type();
  // Elsewhere than on Windows and iOS the first question moves the tracker to the current
  // document, so the second one finds no change.
  const ask = () => pluginKeys.changes.getState(view.state)!.hasChanges(view.state);
  expect([ask(), ask()]).toEqual(answers);
});

test('the place of a drop is known until something came to it', () => {
  const coords = { x: 300, y: 420 };
  const drop = () => view.dispatch(view.state.tr.setMeta(pluginKeys.caretLocation, { coords }));
  const inStore = () => editorStore.getState().dropCoords.coords;
  drop();
  type();
  expect(inStore()).toBe(coords);
  view.dispatch(view.state.tr.setMeta('resources-updated', true));
  expect(inStore()).toBe(null);
  drop();
  view.dom.dispatchEvent(new FocusEvent('focus'));
  expect(pluginKeys.caretLocation.getState(view.state)!.coords).toBe(null);
});
