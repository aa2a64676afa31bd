/*
 * Runs the cursor plugin in real editors, mostly as two pages: A selects something, its awareness
 * state is copied to B, and B's decorations and the carets in the store are compared. The store is
 * shared by the pages, whereas each page has its own controller. Measuring and synchronizing
 * happen on timers, so most expectations are polled; those made directly after a dispatch check
 * that the marks are right at once. The last case drives the coordinator without the plugin.
 */
import { NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { afterEach, expect, test, vi } from 'vitest';
import { createRelativePositionFromJSON, snapshot } from 'yjs';
import { AwarenessInfoType } from '../../base/document/decorationAwareness';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { editorStore } from '../../base/store/editorStore';
import { block, p } from '../../base/testing/noteView';
import { toEditorPosition } from '../binding/relativePositionMapping';
import { AwarenessController } from '../socket/AwarenessController';
import { closeAll, openShared, started, synchronize } from '../testing/testClients';
import { deviceColors } from './awarenessColors';
import { RemoteCursorCoordinator } from './RemoteCursorCoordinator';
import { remoteCursorPlugin } from './remoteCursorPlugin';

afterEach(closeAll);

const cell = (text: string) => block('td', p(text));
/**
 * The positions used below count from here: the first paragraph takes 0 to 9 with its text from 1
 * to 8, the table starts at 9, its first two cells at 11 and 16, and the letter "a" at 13.
 */
const note = [
  p('one two'),
  block('table', block('tr', cell('a'), cell('b')), block('tr', cell('c'), cell('d'))),
  block('codeblock', block('p', 'x')),
  p('end'),
];

/**
 * Without an argument the page starts with no blocks and gets its text from `synchronize`.
 */
function openPage(blocks = note.slice(0, 0)) {
  // Has to come before the plugin is made, because that fetches the current controller once and
  // keeps it. This is how two pages in one process get separate ones.
  const controller = AwarenessController.forceCreateInstance();
  const client = openShared(blocks, [remoteCursorPlugin(deviceColors())]);
  controller.setLocalClient(client.doc.clientID);
  controller.setLocalStateField('user', { name: 'Ann', userDeviceID: `${client.doc.clientID}` });
  return { ...client, controller };
}

/** What B's page shows of A: the kinds of decorations with the text they cover. */
async function shownOf(select: (view: ReturnType<typeof openPage>['view']) => Selection) {
  const a = openPage(note);
  const b = openPage();
  await started();
  synchronize(a, b);
  a.view.dispatch(a.view.state.tr.setSelection(select(a.view)));
  // A copy, as if it had been sent: drawing on B writes a missing name or colour into the state,
  // which mustn't reach A's own.
  const state = structuredClone(a.controller.getLocalState());
  b.controller.receive([{ id: a.doc.clientID, clock: 9, state }]);
  await started();
  await vi.waitFor(() =>
    expect(pluginKeys.remoteCursor.getState(b.view.state)!.decorations.find()).not.toEqual([]),
  );
  // A caret is measured on a timer without delay, which stands before this one.
  await new Promise(resolve => setTimeout(resolve));
  const { doc } = b.view.state;
  return {
    carets: [...editorStore.getState().awareness.values()].map(({ name, head }) => `${name} ${head}`),
    marks: pluginKeys.remoteCursor
      .getState(b.view.state)!
      .decorations.find()
      .map(({ from, to, spec }: any) => {
        // A tint has no awareness record in its spec and is therefore listed as text, while a
        // frame is listed by the name of its block.
        const { type, detail } = spec.awareness?.localAwarenessInfo ?? {};
        const kind = type === AwarenessInfoType.NODE ? doc.nodeAt(from)!.type.name : 'text';
        // A frame with a rectangle is described by its four numbers, one without by the text it
        // covers.
        const rect = detail?.rect && Object.values(detail.rect).join('');
        return [kind, rect ?? doc.textBetween(from, to)].join(' ');
      }),
  };
}

test('a caret and selected text show in the text', async () => {
  const found = await shownOf(({ state }) => TextSelection.create(state.doc, 2, 5));
  // Positions 2 to 5 in "one two" hold "ne ", and the caret stands at the head, 5. No frame is
  // added, since no whole block is covered.
  expect(found).toEqual({ carets: ['Ann 5'], marks: ['text ne '] });
});

test('they stay with their text while somebody else writes before it', async () => {
  // The selection from 5 to 8 is "two". The insertions of 8 and 4 letters move it to 13 and then
  // 17, and deleting 4 brings it back to 13, so it ends at 16.
  const [a, b] = [openPage(note), openPage()];
  await started();
  synchronize(a, b);
  a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 5, 8)));
  const state = structuredClone(a.controller.getLocalState());
  b.controller.receive([{ id: a.doc.clientID, clock: 9, state }]);
  const marked = () =>
    pluginKeys.remoteCursor
      .getState(b.view.state)!
      .decorations.find()
      .map(({ from, to }) => b.view.state.doc.textBetween(from, to));
  await expect.poll(marked).toEqual(['two']);
  for (const text of ['at once ', 'and ']) {
    b.view.dispatch(b.view.state.tr.insertText(text, 1));
    // Expected without waiting, so the mark must be right even before the shared document has the
    // new text. That depends on the `unwritten` mapping.
    expect(marked()).toEqual(['two']);
  }
  b.view.dispatch(b.view.state.tr.delete(1, 5));
  expect(marked()).toEqual(['two']);
  // The next line begins where hers ends.
  b.view.dispatch(b.view.state.tr.split(16));
  expect(marked()).toEqual(['two']);
  const heads = () => [...editorStore.getState().awareness.values()].map(({ head }) => head);
  // After the split, the end of her line is still 16 and the start of the next one is 18. The
  // caret has to stay at 16.
  await expect.poll(heads).toEqual([16]);
});

test('a caret stays beside its letter when the text before it only becomes wider', async () => {
  // Three letters replace three others, so the caret's position remains 8 and the check for a
  // moved cursor finds nothing to do. Only the measuring that follows a document change can bring
  // the new place.
  const [a, b] = [openPage(note), openPage()];
  await started();
  synchronize(a, b);
  a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 8)));
  const state = structuredClone(a.controller.getLocalState());
  b.controller.receive([{ id: a.doc.clientID, clock: 9, state }]);
  const drawn = () => [...editorStore.getState().awareness.values()].map(({ coords }) => coords.left);
  const { left } = b.view.coordsAtPos(8);
  await expect.poll(drawn).toEqual([left]);
  b.view.dispatch(b.view.state.tr.insertText('WWW', 1, 4));
  // Makes sure that the replacement really widened the line; otherwise the last expectation would
  // hold without a new measurement.
  expect(b.view.coordsAtPos(8).left).toBeGreaterThan(left);
  await expect.poll(drawn).toEqual([b.view.coordsAtPos(8).left]);
});

test('who is in a table or has selected cells or a block has a frame there and no caret', async () => {
  const inCell = await shownOf(({ state }) => TextSelection.create(state.doc, 13));
  // The tint of the text may be listed beside the frame, so the table only has to be among the
  // marks.
  expect(inCell).toEqual({ carets: [], marks: expect.arrayContaining([expect.stringMatching(/^table /)]) });
  const cells = await shownOf(({ state }) => CellSelection.create(state.doc, 11, 16));
  expect(cells.marks).toEqual([expect.stringMatching(/^table /)]);
  const whole = await shownOf(({ state }) => NodeSelection.create(state.doc, 9));
  // A selected block is published without a rectangle, so the frame is described by the text of
  // all four cells.
  expect(whole).toEqual({ carets: [], marks: ['table abcd'] });
});

test('states that make no sense show nothing, and stop nobody else', async () => {
  // Some of these states are reported as errors while drawing, which is expected here and kept out
  // of the output.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const a = openPage(note);
  const b = openPage();
  await started();
  synchronize(a, b);
  a.view.dispatch(a.view.state.tr.setSelection(TextSelection.create(a.view.state.doc, 2, 5)));
  const good: any = structuredClone(a.controller.getLocalState());
  const { cursor, localAwarenessInfo } = good;
  const color = 'red; background: url(//x)';
  // The first three can't be drawn: a cursor that is a string, an anchor with an impossible
  // client, and an unknown type. The next two have a usable cursor with a faulty user, so they
  // appear with a replaced name and colour. The good one comes last to show that the ones before
  // it don't end the loop.
  b.controller.receive(
    [
      { cursor: 'text' },
      { cursor: { anchor: { item: { client: 'a' } }, head: 3 }, localAwarenessInfo },
      { cursor, localAwarenessInfo: { type: 9 } },
      { cursor, localAwarenessInfo, user: 'no record' },
      { cursor, localAwarenessInfo, user: { name: {}, color } },
      good,
    ].map((state, i) => ({ id: i + 1, clock: 1, state: state as never })),
  );
  const marked = () => b.view.dom.querySelectorAll<HTMLElement>('.awareness-inline');
  await expect.poll(() => marked().length).toBeGreaterThan(0);
  const shown = marked();
  // The colour contained a second declaration, and an empty background image shows that it didn't
  // get into the style.
  expect([...shown].map(({ style }) => style.backgroundImage).join('')).toBe('');
  // One tint each for the last three states.
  expect(pluginKeys.remoteCursor.getState(b.view.state)!.decorations.find()).toHaveLength(3);
  log.mockRestore();
});

test('who may only read any more has no caret for the others, until they may write again', async () => {
  const { view, controller } = openPage(note);
  await started();
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 2)));
  for (const editable of [false, true]) {
    // No transaction is involved, so the plugin notices the change only by the editable value it
    // remembers. The next line expects the result at once.
    view.setProps({ editable: () => editable });
    expect(Boolean(controller.getLocalState()?.cursor)).toBe(editable);
  }
});

test('who has looked at an older version is where he writes on', async () => {
  const { view, doc, controller } = openPage([p('one'), p('two')]);
  await started();
  const { binding } = pluginKeys.ySync.getState(view.state)!;
  // Taken before the insertion, so the older version ends long before position 16.
  const then = snapshot(doc);
  view.dispatch(view.state.tr.insertText(' and more', 9));
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 16)));
  // Gives the published head as a position in the editor, or null if the cursor was withdrawn or
  // has no place in the document.
  const published = () => {
    const cursor = controller.getLocalState()!.cursor as { head: unknown } | null;
    return (
      cursor &&
      toEditorPosition(doc, binding!.type, createRelativePositionFromJSON(cursor.head), binding!.mapping)
    );
  };
  expect(published()).toBe(16);
  binding!.renderSnapshot(then);
  await started();
  await started();
  expect(published()).toBe(null);
  binding!.unrenderSnapshot();
  await started();
  // The selection is back at 16 and published again, although the user selected nothing after the
  // return.
  expect([view.state.selection.head, published()]).toEqual([16, 16]);
});

test('the caret of somebody who leaves while it is being measured, or whose place goes, never shows', async () => {
  const log = vi.spyOn(console, 'error');
  const { view } = openPage([p('one')]);
  const shown: number[] = [];
  const coordinator = new RemoteCursorCoordinator(view, entries => shown.push(entries.size));
  coordinator.setAwarenessDataIfNeeded(1, 1, 1, 'red', 'Ann');
  // Comes while the measurement still waits on its timer. The coordinator then finds the id gone
  // and drops the result, and as Ann had no entry yet, removing her reports nothing either.
  coordinator.remove(1);
  // Position 99 lies beyond the document, whose size is 5. The failed measurement counts as a
  // place that has gone and isn't logged.
  coordinator.setAwarenessDataIfNeeded(3, 99, 99, 'red', 'Cleo');
  coordinator.setAwarenessDataIfNeeded(2, 1, 1, 'red', 'Bob');
  await vi.waitFor(() => expect(shown).not.toEqual([]));
  // Bob was asked for last, so his update arrives after the other two timers have run. A single
  // report with one entry means that neither of them was added.
  expect(shown).toEqual([1]);
  expect(log).not.toHaveBeenCalled();
  log.mockRestore();
});
