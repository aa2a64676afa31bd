/*
 * Runs the content, changes and real-time content commands against test editors, mostly by saving
 * a note from one editor and loading it into another. The store, the platform and ChangeState are
 * shared by the whole page, so they are set anew before each test. Positions in the tests are
 * ProseMirror's: the text of a first paragraph starts at 1, and each border of a block counts one.
 */
import { redo, undo, undoDepth } from 'prosemirror-history';
import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, expect, test, vi } from 'vitest';
import * as Y from 'yjs';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { ChangeState } from '../../base/editor/ChangeState';
import { canWrite } from '../../base/editor/noteLives';
import { sharedDocuments } from '../../base/editor/sharedDocuments';
import { HostNotifier } from '../../base/host/hostNotifier';
import { resetContext, setContentLoaded, setNoteInformation } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { ask, canRun, make, marked, openEditor, p, run, select, shape } from '../../base/testing/testEditor';
import { bytesToBase64 } from '../../base/text/base64';
import { changesCommand } from './changesCommand';
import { type ContentSnapshot, contentCommand } from './contentCommand';
import { hiddenElementsPlugin } from './hiddenElementsPlugin';
import { rteContentCommand } from './rteContentCommand';
import { initSharedForms } from './savedForms';

beforeEach(() => {
  platform.init('web');
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  dispatchToStore(resetContext());
  dispatchToStore(setNoteInformation({ realtime: null }));
  standingNote();
  // Without this the content command refuses to save and the changes command reports no changes.
  dispatchToStore(setContentLoaded(true));
  ChangeState.clearInstance();
});

/**
 * Without `allowUndo` among the options the markup comes in as a fresh document.
 */
const load = (view: EditorView, content: unknown, options = {}) =>
  run(view, contentCommand, 'content', { content, ...options });
const save = (view: EditorView, options?: object) =>
  ask(view, contentCommand, 'content', options) as ContentSnapshot;

test('a note comes back as it was saved', () => {
  const view = openEditor(make('h', 'Title', { level: 2 }), p('a < b'), make('ul', make('li', p('c'))));
  const { success, value, ...rest } = save(view);
  // A note that isn't real-time has no encoded documents to hand over, so nothing is left beside
  // the markup.
  expect([success, rest]).toEqual([true, {}]);
  const other = openEditor(p());
  expect(load(other, value)).toBe(true);
  expect(shape(other, 'level')).toBe('h level=2(Title) p(a < b) ul(li(p(c)))');
  // The fresh document leaves no step in the history, so undo can't bring back the empty page.
  expect(undoDepth(other.state)).toBe(0);
});

test('nothing can be saved before the note stands in the editor', () => {
  const view = openEditor(p('the note before'));
  dispatchToStore(setContentLoaded(false));
  expect(save(view)).toEqual({ success: false });
  // Loading sets `contentLoaded` again, which is why the save after it succeeds.
  load(view, '<vq-note><div>new</div></vq-note>');
  expect(save(view).value).toContain('new');
});

test('a load that can be undone is one step', () => {
  const view = openEditor(p('old'));
  // Position 4 is the end of "old", so the line becomes "older".
  view.dispatch(view.state.tr.insertText('er', 4));
  load(view, '<vq-note><div>a</div><div>b</div></vq-note>', { allowUndo: true });
  expect(shape(view)).toBe('p(a) p(b)');
  view.dispatch(view.state.tr.insertText('c', 2));
  // Three steps go back in turn: the typed c, the whole load with both its lines, and the "er"
  // typed before it. The load must not merge with the typing on either side.
  for (const text of ['p(a) p(b)', 'p(older)', 'p(old)']) {
    undo(view.state, view.dispatch.bind(view));
    expect(shape(view)).toBe(text);
  }
});

test('what a note holds unseen goes and comes back with the text that is undone', () => {
  const hidden = (data: string) => `<center style="display:none">${data}</center>`;
  const view = openEditor(p());
  // The plugin's view is what hands the hidden elements to the writer on undo and redo, so it has
  // to be in the state before the loads.
  const plugins = [...view.state.plugins, hiddenElementsPlugin()];
  view.updateState(view.state.reconfigure({ plugins }));
  load(view, `<vq-note><div>old</div>${hidden('1')}</vq-note>`);
  // Only this load is an undoable step. It carries both strings, so undo can return to 1 and redo
  // to 2.
  load(view, `<vq-note><div>new</div>${hidden('2')}</vq-note>`, { allowUndo: true });
  expect(save(view).value).toContain(`new</div>${hidden('2')}`);
  undo(view.state, view.dispatch.bind(view));
  expect(save(view).value).toContain(`old</div>${hidden('1')}`);
  redo(view.state, view.dispatch.bind(view));
  expect(save(view).value).toContain(`new</div>${hidden('2')}`);
});

// Anything but a string is refused before the markup is read.
test.each([undefined, null, 5, {}])('content %j leaves the note as it is', content => {
  const view = openEditor(p('text'));
  expect(load(view, content)).toBe(false);
  expect(shape(view)).toBe('p(text)');
});

test.each([true, false])('the selection travels with the note, which can be undone: %s', allowUndo => {
  const linked = marked('ab|cd', ['link', { href: 'http://a.test/' }]);
  const view = openEditor(p(linked), make('ol', make('li', p('e|f'))));
  const { value } = save(view, { saveSelection: true });
  // The marks of the selection go only into the saved markup; the editor that was saved keeps its
  // document.
  expect(shape(view)).toBe('p(link(abcd)) ol(li(p(ef)))');
  const other = openEditor(p());
  load(other, value, { allowUndo });
  expect(shape(other)).toBe('p(link(abcd)) ol(li(p(ef)))');
  const { from, to } = other.state.selection;
  // Here the selection runs from 3, between b and c, to 10, between e and f: the list, its item
  // and the inner paragraph each add an opening border.
  expect([from, to]).toEqual([view.state.selection.from, view.state.selection.to]);
});

test('while an older version shows, the note is saved without a sign of what is selected there', () => {
  const { state } = openEditor(p('the note'));
  // The command gets the note's state while the view shows another one. Their being different
  // objects is what tells it that the selection belongs elsewhere.
  const view = openEditor(p('an o|lder v|ersion'));
  const save = (saveSelection: boolean) =>
    (
      contentCommand.queryCommandValue!({
        name: 'content',
        value: { saveSelection },
        state,
        dispatch: view.dispatch.bind(view),
        view,
      }) as ContentSnapshot
    ).value;
  expect(save(true)).toContain('the note');
  // The markup is the same with and without the wish for a selection, so no mark has got into it.
  expect(save(true)).toBe(save(false));
});

test('a selection that ends in code leaves no mark in the note', () => {
  const view = openEditor(p('ab|cd'), make('codeblock', 'e|f'));
  const { value } = save(view, { saveSelection: true });
  const other = openEditor(p());
  load(other, value);
  expect(other.state.doc.child(0).toString()).toBe('p("abcd")');
  // Only the end in the paragraph can be restored, so the selection shrinks to a caret at 3, after
  // "ab".
  expect(other.state.selection.toJSON()).toEqual({ type: 'text', anchor: 3, head: 3 });
});

test('a selected picture is selected again', () => {
  const view = openEditor(p('a'), make('image', [], { hash: 'x', mime: 'image/png' }), p('b'));
  // The paragraph with its one letter takes up 0 to 3, so the picture stands at 3.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 3)));
  const { value } = save(view, { saveSelection: true });
  const other = openEditor(p());
  load(other, value);
  // Three blocks again: the marks around the picture must not stay behind as lines of their own.
  expect(other.state.doc.childCount).toBe(3);
  expect(other.state.selection).toBeInstanceOf(NodeSelection);
  expect(other.state.selection.from).toBe(3);
});

test('a selection from an empty line over a picture into a text takes nothing with it', () => {
  const view = openEditor(p(), make('image', [], { hash: 'x', mime: 'image/png' }), p('text'));
  // 1 is inside the empty line and 4 the start of the text, with the picture between them.
  select(view, 1, 4);
  const { value } = save(view, { saveSelection: true });
  const other = openEditor(p());
  load(other, value);
  expect(shape(other)).toBe(shape(view));
  const { from, to } = other.state.selection;
  expect([from, to]).toEqual([1, 4]);
});

test('changes are those since the host saved', () => {
  const view = openEditor(p('a'));
  const changed = (options?: object) => ask(view, changesCommand, 'changes', options);
  expect(changed()).toEqual({ contentChanged: false, commentChanged: false });
  // The saved markup becomes what later questions compare with.
  ChangeState.getInstance().initVQMLString(save(view).value ?? '');
  view.dispatch(view.state.tr.insertText('b'));
  const answer = { contentChanged: true, commentChanged: false };
  // Two questions that keep the change are followed by one without options, which still reports it
  // but makes the present note the known one. The next question therefore finds nothing.
  expect([changed({ reset: false }), changed({ reset: false }), changed()]).toEqual([answer, answer, answer]);
  expect(changed()).toEqual({ contentChanged: false, commentChanged: false });

  // `involved` has to be a list, and 'reset' is the only action there is.
  expect(canRun(view, changesCommand, 'changes', { action: 'reset', involved: 'content' })).toBe(false);
  expect(canRun(view, changesCommand, 'changes', { action: 'other' })).toBe(false);
  view.dispatch(view.state.tr.insertText('c'));
  expect(run(view, changesCommand, 'changes', { action: 'reset', involved: ['content'] })).toBe(true);
  expect(changed()).toEqual({ contentChanged: false, commentChanged: false });
});

test('asking for changes forgets none of them, of the note and of its comments', () => {
  sharedDocuments.codec = { encode: Y.encodeStateAsUpdate } as never;
  const [noteDoc, commentYDoc] = [new Y.Doc(), new Y.Doc()];
  dispatchToStore(setNoteInformation({ realtime: { noteDoc, commentYDoc } as never }));
  const view = openEditor(p('a'));
  // Takes the present shared documents as the known ones, so it has to come after they are in the
  // store and before they are changed.
  initSharedForms();
  const changed = (options?: object) =>
    Object.values(ask(view, changesCommand, 'changes', options) as object);
  for (const [doc, answer] of [
    [noteDoc, [true, false]],
    [commentYDoc, [false, true]],
  ] as const) {
    // Any entry changes the encoded document; it needn't be text of the note. Only the part whose
    // document was changed may answer true.
    doc.getMap('m').set('k', 1);
    for (const reset of [false, false, true]) expect(changed({ reset })).toEqual(answer);
    expect(changed()).toEqual([false, false]);
  }
});

// `active` decides when it is given, with the string 'false' meaning no; otherwise the note stays
// as its setup had it.
test.each([
  [false, undefined, false],
  [false, true, true],
  [true, undefined, true],
  [true, 'false', false],
])(
  'a note that was open for writing: %s, and gets other text with %s, is so: %s',
  (before, active, after) => {
    dispatchToStore(setNoteInformation({ editable: before }));
    load(openEditor(p('a')), '<vq-note><div>new</div></vq-note>', { active });
    expect(canWrite()).toBe(after);
  },
);

test('a loaded note counts as saved', () => {
  const view = openEditor(p('a'));
  ChangeState.getInstance().initVQMLString(save(view).value ?? '');
  // Written by an older editor, in another form.
  load(view, '<vq-note><p>new</p><center style="display:none">data</center></vq-note>');
  // The load keeps the markup as the editor writes it, not as it was given, so a mere difference
  // of form is no change.
  expect(ask(view, changesCommand, 'changes')).toEqual({ contentChanged: false, commentChanged: false });
  expect(save(view).value).toContain('data</center>');
});

// The three updates are applied in turn: the remote note, the comments, the local note. The answer
// names the one that failed.
test('the updates of a real-time note are applied until one fails', () => {
  sharedDocuments.codec = {
    encode: Y.encodeStateAsUpdate,
    apply: (doc, update, origin) => Y.applyUpdate(doc, update, origin),
    applyOwn: (doc, update, origin) => Y.applyUpdate(doc as Y.Doc, update, origin),
  };
  const sent = vi.spyOn(HostNotifier, 'send').mockReturnValue(true);
  const view = openEditor(p('a'));
  // There is no real-time note in the store yet, so the command has nothing to apply to.
  expect(run(view, rteContentCommand, 'rtecontent', {})).toBe(false);

  const noteDoc = new Y.Doc();
  const comments: number[] = [];
  const commentingDelegator = { applyUpdateMessage: (bytes: Uint8Array) => comments.push(bytes.length) };
  dispatchToStore(setNoteInformation({ realtime: { noteDoc, commentingDelegator } }));
  const remote = new Y.Doc();
  remote.getXmlFragment('prosemirror').insert(0, [new Y.XmlElement('p')]);
  const yDocRemoteBase64 = bytesToBase64(Y.encodeStateAsUpdate(remote));
  const value = { yDocRemoteBase64, commentYDocBase64: 'AAA=', yDocLocalBase64: '/w==' };
  expect(run(view, rteContentCommand, 'rtecontent', value)).toMatchObject({
    applySuccess: false,
    from: 'localYDoc',
  });
  // What was applied before the failure stays: the remote paragraph is in the note and the
  // comments have got their two bytes.
  expect(noteDoc.getXmlFragment('prosemirror').length).toBe(1);
  expect(comments).toEqual([2]);
  // The same remote update again does no harm, since Yjs skips what a document already has.
  expect(run(view, rteContentCommand, 'rtecontent', { yDocRemoteBase64 })).toEqual({ applySuccess: true });
  expect(sent).not.toHaveBeenCalledWith('rteContentLoaded');
  const snapshot = save(view);
  expect(snapshot.yDoc).toBe(bytesToBase64(Y.encodeStateAsUpdate(noteDoc)));
  expect(canWrite()).toBe(true);
  sent.mockRestore();
});
