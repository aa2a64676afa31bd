/** Several write in one note, each a while behind the others: what they write stays, once, and all see the same. */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState, Selection, TextSelection } from 'prosemirror-state';
import { afterAll, afterEach, beforeAll, test, vi } from 'vitest';
import { Doc, encodeStateAsUpdate, mergeUpdates } from 'yjs';
import { stepNote } from '../../base/commands/stepNote';
import { withoutHistory } from '../../base/commands/undoSteps';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { typeText } from '../../base/writer/typeText';
import { notePlugins } from '../../shell/editor/features';
import { NoteView } from '../../shell/editor/NoteView';
import { describeNote } from '../../shell/testing/describeNote';
import { testInOpenNote, vq } from '../../shell/testing/startPage';
import { applyOthersUpdate } from '../moves/incoming';
import { AwarenessController } from '../socket/AwarenessController';
import { started } from '../testing/testClients';
import { noteFragment } from './sharedTypes';
import { ySyncPlugin } from './ySyncPlugin';
import { yUndoPlugin } from './yUndoPlugin';

vi.setConfig({ testTimeout: 120_000 });
testInOpenNote();

/** A writer's page, with all that its editor does. */
interface Page {
  doc: Doc;
  view: NoteView;
  /** What it has written and not sent, and what is on its way to it. */
  outbox: Uint8Array[];
  inbox: Uint8Array[];
  isOffline: boolean;
}

/**
 * The first three are the writers, and a step picks one by its index, so the order of opening
 * counts. The late reader comes fourth.
 */
const pages: Page[] = [];
let ownView: NoteView;

/** Commands and keys are for this view now. */
const actIn = (view: NoteView) => Object.assign(getEditorInstance()!, { view });
const viewNow = () => getEditorInstance()!.view;

beforeAll(() => {
  ownView = viewNow() as NoteView;
  for (const id of [1, 2, 3]) AwarenessController.getInstance().states.set(id, {} as never);
});
afterAll(() => AwarenessController.clearInstance());

/**
 * Runs before each run of the property as well as after the test, since one test holds many runs.
 * The start page's view is put back before the others are destroyed, and splice empties the list
 * in place.
 */
function closePages(): void {
  actIn(ownView);
  for (const { view } of pages.splice(0)) {
    view.destroy();
    view.dom.remove();
  }
}
afterEach(closePages);

/** Of these the browser's page has one, or they ask the service. */
const isLeftOut = (key: unknown) => /^(?:placeholder|comment)\$/.test((key as { key?: string })?.key ?? '');

function openPage(clientID: number, note?: Node): Page {
  const doc = new Doc({ gc: false });
  doc.clientID = clientID;
  const outbox: Uint8Array[] = [];
  // What comes in under the origin REMOTE isn't sent on, or updates would go round in circles.
  // Changes of any other origin go out.
  doc.on('update', (update, origin) => origin !== 'REMOTE' && outbox.push(update));
  const { state, ...props } = ownView.props;
  const { schema } = state;
  const fragment = noteFragment(doc);
  const getFallbackNode = () => schema.nodes.fallback.create();
  const plugins = [
    ...withoutHistory(notePlugins()).filter(({ spec }) => !isLeftOut(spec.key)),
    yUndoPlugin(fragment),
    ySyncPlugin(fragment, { getFallbackNode }),
  ];
  const mount = document.body.appendChild(document.createElement('vq-note'));
  const view = new NoteView(
    { mount },
    { ...props, state: EditorState.create({ schema, doc: note, plugins }) },
  );
  const page = { doc, view, outbox, inbox: [], isOffline: false };
  pages.push(page);
  return page;
}

/**
 * An update also goes to the inbox of a page that is offline, where it waits. While the sender is
 * offline, its own outbox just grows.
 */
function send(page: Page): void {
  if (page.isOffline) return;
  for (const update of page.outbox.splice(0))
    for (const other of pages) if (other !== page) other.inbox.push(update);
}

function take({ doc, inbox, isOffline }: Page, count = inbox.length): void {
  if (isOffline) return;
  for (const update of inbox.splice(0, count)) applyOthersUpdate(doc, update, 'REMOTE', () => true);
}

/** Who was cut off hears, and tells, all at once. */
function reconnect(page: Page): void {
  page.isOffline = false;
  // splice empties the box before push fills it, so three waiting updates become one that holds
  // them all. A box with one or none stays as it is.
  for (const box of [page.inbox, page.outbox]) if (box.length > 1) box.push(mergeUpdates(box.splice(0)));
}

/** All hear all, also what is put right after that. */
async function settle(): Promise<void> {
  pages.forEach(reconnect);
  // The inboxes are looked at after sending and before taking. What a page writes after that look,
  // while taking or during the wait, goes out in the next round, so only two quiet rounds in a row
  // end this.
  for (let quiet = 0, round = 0; quiet < 2; round++) {
    if (round > 30) throw new Error('They go on correcting each other');
    pages.forEach(send);
    quiet = pages.some(({ inbox }) => inbox.length) ? 0 : quiet + 1;
    for (const page of pages) take(page);
    await started();
  }
}

/** No letter is written twice, so that each can be told from all others. */
const firstLetter = 0x410;
/**
 * Letter n of a run is 0x410 + n, so the counter alone tells which letters a step has made.
 * lettersIn knows 288 of them; the longest run needs 60: 12 in the note with the table, and 12
 * pastes of 4.
 */
let written = 0;
const fresh = (count: number) =>
  String.fromCharCode(...Array.from({ length: count }, () => firstLetter + written++));
const lettersIn = (doc: Node): string[] => doc.textContent.match(/[\u0410-\u052f]/g) ?? [];

const press = (key: string, keyCode: number, shiftKey = false) =>
  viewNow().dom.dispatchEvent(
    new KeyboardEvent('keydown', { key, keyCode, shiftKey, bubbles: true, cancelable: true }),
  );
const run = (name: string, value?: unknown) => void vq().execCommand(name as never, value as never);

/**
 * dispatchEvent gives false when a handler has prevented the default, which means that the editor
 * has dealt with the key. Otherwise the selection goes, or the one position before the caret, and
 * nothing at the start of a block.
 */
function erase(): void {
  const view = viewNow();
  const { selection, tr } = view.state;
  // Within a text the browser does it.
  if (!press('Backspace', 8)) return;
  if (!selection.empty) view.dispatch(tr.deleteSelection());
  else if (selection.$from.parentOffset) view.dispatch(tr.delete(selection.from - 1, selection.from));
}

/** What others have sent may come after each letter. */
const edits: Record<string, (hear: () => void) => void> = {
  type(hear) {
    for (const letter of fresh(3)) {
      typeText(viewNow(), letter);
      hear();
    }
  },
  Enter: () => void press('Enter', 13),
  Backspace: erase,
  bold: () => run('bold'),
  bullets: () => run('insertunorderedlist'),
  numbers: () => run('insertorderedlist'),
  tasks: () => run('inserttodolist'),
  Tab: () => void press('Tab', 9),
  'Shift-Tab': () => void press('Tab', 9, true),
  heading: () => run('heading', 'h2'),
  box: () => run('inserttodo'),
  tick: () => run('controltodos'),
  'add row': () => run('inserttablerow', 'after'),
  'delete row': () => run('deletetablerow'),
  'add column': () => run('inserttablecol', 'after'),
  'delete column': () => run('deletetablecol'),
  paste: () => run('paste', { values: [{ type: 'text/plain', value: `${fresh(2)}\n${fresh(2)}` }] }),
  undo: () => void stepNote(viewNow(), 'undo'),
  redo: () => void stepNote(viewNow(), 'redo'),
};

const traffic: Record<string, (page: Page) => void> = {
  none() {},
  send,
  take: page => take(page),
  'take one': page => take(page, 1),
  'all send and take'() {
    pages.forEach(send);
    for (const page of pages) take(page);
  },
  'go offline'(page) {
    page.isOffline = true;
  },
  'come back': reconnect,
};

/**
 * A step is plain numbers and names, so fast-check can shrink a failing run. Names that are listed
 * again come up more often: with the keys of edits, type stands 4 times among 24.
 */
const step = fc.record({
  who: fc.nat(2),
  kind: fc.constantFrom('type', 'type', 'type', 'Enter', 'undo', ...Object.keys(edits)),
  /** Where in the note; or else one goes on where one was. */
  at: fc.option(fc.nat(99)),
  size: fc.constantFrom(0, 0, 0, 2, 5, 12),
  hears: fc.boolean(),
  news: fc.constantFrom('none', 'none', ...Object.keys(traffic)),
  whose: fc.nat(2),
});

const notes = [
  '<div>@@@ @@</div><ul><li>@@@</li><li>@@</li></ul>',
  '<div>@@</div><table><tr><td>@@</td><td>@@</td></tr><tr><td>@@</td><td>@@</td></tr></table><div>@@</div>',
  '<ul style="--vq-todo:true;"><li>@@</li><li>@@ @@</li></ul><div><vq-todo checked="false"/>@@</div><h2>@@</h2>',
];

/**
 * Both numbers are percentages, so they fit a note of any length. With a content size of 40, at 50
 * and size 12 give positions 20 and 24, each then moved on to the next place for a text caret, or
 * back where none follows.
 */
function select(view: NoteView, at: number, size: number): void {
  const { doc, tr } = view.state;
  const [from, to] = [at, at + size].map(part => {
    const $pos = doc.resolve(Math.floor((Math.min(part, 99) / 100) * doc.content.size));
    return (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true))!.from;
  });
  view.dispatch(tr.setSelection(TextSelection.create(doc, from, size ? to : from)));
}

test('three who write in a note at once, one of them offline for a while, lose nothing and see the same', () =>
  fc.assert(
    fc.asyncProperty(
      fc.constantFrom(...notes),
      fc.array(step, { minLength: 1, maxLength: 12, size: 'max' }),
      async (note, steps) => {
        const { schema } = ownView.state;
        closePages();
        written = 0;
        // Only the first page is given the note; the other two get it through the shared document
        // while all settle. Its letters have no entry in writers, so nobody's undo may take them
        // out unless they were brought back before.
        openPage(1, generateNoteDoc(`<vq-note>${note.replace(/@/g, () => fresh(1))}</vq-note>`, schema));
        openPage(2);
        openPage(3);
        await started();
        await settle();
        const done: string[] = [];
        const fail = (what: string) => {
          const shown = pages.map(({ view }) => describeNote(view.state));
          throw new Error([what, 'after', ...done, 'they see', ...shown].join('\n'));
        };
        const writers = new Map<string, number>();
        /** Who has taken a letter out, and what somebody has brought back, which others may have deleted, too. */
        const deleters = new Map<string, Set<number>>();
        // A letter stays in here for the rest of the run, and two checks are waived for it: any
        // undo may take it out again, and at the end it may be there although a deletion still
        // stands.
        const returned = new Set<string>();
        const words: string[][] = [];

        for (const { who, kind, at, size, hears, news, whose } of steps) {
          const { view } = pages[who];
          actIn(view);
          view.focus();
          if (at !== null && !/do$/.test(kind)) select(view, at, size);
          const { doc, selection } = view.state;
          const before = describeNote(view.state);
          const first = written;
          // Typing over a selection deletes letters, and these couldn't be told from those that
          // another's update takes out during the step. So only typing at a bare caret is
          // interrupted, and such a step skips the comparisons of had and has.
          const isInterrupted = hears && kind === 'type' && selection.empty;
          edits[kind](() => {
            if (!isInterrupted) return;
            pages.forEach(send);
            take(pages[who], 1);
          });
          done.push(`${who + 1} ${kind}: ${before}`, `  -> ${describeNote(view.state)}`);
          const [had, has] = [doc, view.state.doc].map(lettersIn);
          const added = Array.from({ length: written - first }, (_, i) =>
            String.fromCharCode(firstLetter + first + i),
          );
          for (const letter of added) writers.set(letter, who);
          if (added.some(letter => !has.includes(letter))) fail('What was written is missing');
          if (kind === 'type') words.push(added);
          for (const letter of isInterrupted ? [] : had) {
            if (has.includes(letter)) continue;
            if (kind === 'undo' && writers.get(letter) !== who && !returned.has(letter))
              fail(`The undo has taken out “${letter}” of another`);
            deleters.set(letter, (deleters.get(letter) ?? new Set()).add(who));
          }
          for (const letter of isInterrupted ? [] : has) {
            if (had.includes(letter) || added.includes(letter)) continue;
            // delete gives false when this writer isn't among the deleters. Otherwise only its own
            // deletion is taken back: where pages 1 and 2 both deleted a letter, an undo by 1
            // leaves 2, and the letter still counts as deleted.
            if (!deleters.get(letter)?.delete(who)) fail(`“${letter}” is back, which another has deleted`);
            returned.add(letter);
          }
          done.push(`${news} ${whose + 1}`);
          // Traffic comes after the comparisons, so that what others wrote isn't put down to the
          // one who has just acted.
          traffic[news](pages[whose]);
          for (const { view } of pages) view.state.doc.check();
        }

        await settle();
        const late = openPage(4);
        // The late page gets the whole state as one update instead of piece by piece. Being in
        // pages, it is compared with the others below, so the result may not hang on the order in
        // which updates came.
        applyOthersUpdate(late.doc, encodeStateAsUpdate(pages[0].doc), 'REMOTE', () => true);
        await started();
        for (const { view } of pages) view.state.doc.check();
        const [saved, ...others] = pages.map(({ view }) => getVQML(view.state.doc, schema));
        if (others.some(other => other !== saved)) fail('They see different notes');
        const letters = lettersIn(late.view.state.doc);
        // Both lists are joined into strings, so the order of the letters counts as well as which
        // are there.
        if (`${lettersIn(generateNoteDoc(saved, schema))}` !== `${letters}`) fail('Another note is saved');
        for (let i = 0; i < written; i++) {
          const letter = String.fromCharCode(firstLetter + i);
          const count = letters.filter(other => other === letter).length;
          const isDeleted = !!deleters.get(letter)?.size;
          if (count > 1) fail(`“${letter}” is there ${count} times`);
          if (!count && !isDeleted) fail(`“${letter}” is lost`);
          if (count && isDeleted && !returned.has(letter)) fail(`“${letter}” has come back`);
        }
        for (const word of words) {
          // Both sides hold just the letters that are left, here in the order of the note, there
          // in that of typing. Of abc without its b, ac passes and ca fails; other letters may
          // stand between.
          const left = letters.filter(letter => word.includes(letter));
          if (`${left}` !== `${word.filter(letter => left.includes(letter))}`)
            fail(`“${word}” is out of order`);
        }
      },
    ),
    { numRuns: 20 },
  ));
