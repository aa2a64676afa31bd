/*
 * Runs the app against a NoteService that passes on, stores or loses messages only when told, and
 * follows every letter through it. Random steps write, undo, cut, restart and reopen, while a
 * second document writes as another person would. The test keeps its own list of the letters that
 * should stand, and compares it in the end with the editor and with the service's disk. The
 * service has to be made and its Socket put in place of WebSocket before open is called, since
 * open waits for a connector. The variables for service, editor and app are shared, and open sets
 * the editor anew.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate } from 'yjs';
import { WebsocketProvider } from '../../../common/collab/WebsocketProvider';
import type { Editor } from '../../base/editor/Editor';
import { SharedText } from '../../realtime/shared/SharedText';
import { DravoApp } from '../apps/DravoApp';
import { NoteService } from '../testing/NoteService';
import { savedContent, startEditor } from '../testing/startEditor';

const start = '<div>一二</div><ul><li><div>三四</div></li></ul><div>五六</div>';
/**
 * Compares with U+3400, so the Chinese letters of the start and the Korean ones written by the
 * steps are kept, while spaces and Latin letters fall away.
 */
const lettersOf = (text: string) => [...text].filter(letter => letter > '\u3400');
const textOf = (doc: Doc) =>
  new SharedText(doc)
    .read()
    .units.map(({ value }) => value)
    .join('');

let service: NoteService;
let editor: Editor;
let app: DravoApp;
/**
 * Part of the note's guid. It goes up once for each run, so runs don't share a note, while a
 * reopening within a run finds the same one.
 */
let notes = 0;

const { reconnectTimeoutBase } = WebsocketProvider;

beforeEach(async () => {
  // A static value that the whole page shares, so afterEach has to put the kept one back.
  WebsocketProvider.reconnectTimeoutBase = 0;
  Object.assign(globalThis, { VQ: { notifyAsync() {}, isEnabled: () => false } });
  // Lays the page out.
  (await startEditor()).cleanup();
  app = new DravoApp();
});
afterEach(() => {
  app.cleanup();
  WebsocketProvider.reconnectTimeoutBase = reconnectTimeoutBase;
  localStorage.clear();
  vi.unstubAllGlobals();
});

/**
 * Each turn lets the timers that are due, and the promises they settle, run before the next is
 * asked for.
 */
const turns = async (count = 3) => {
  for (let turn = 0; turn < count; turn++) await new Promise(resolve => setTimeout(resolve));
};

/**
 * Sets the same app up again, also for a reopening; `editor` is taken anew each time, so
 * references kept from before are stale.
 */
async function open(vqml: string): Promise<void> {
  app.setup({
    realtime: { enabled: true, url: 'ws://service' },
    note: { guid: `shared ${notes}` },
    user: { userID: 1 },
    env: { client: 'web' },
    rte: { vqml: `<vq-note>${vqml}</vq-note>` },
  } as object);
  editor = app.getEditor()!;
  await vi.waitUntil(() => editor.realtime?.connector, { interval: 1, timeout: 20_000 });
  // The host lets its user write before the service answers.
  app.execCommand('active', true);
}

/** Until neither side has anything to say. */
async function talk(): Promise<void> {
  // Two sides that answer each other without end would hang the test; the limit makes that a
  // failure.
  for (let round = 0; service.deliver(); round++) {
    expect(round, 'how often they answer each other').toBeLessThan(50);
    await turns(1);
  }
}

/**
 * Lists every offset in every text node and wraps `at` around the list. Two texts of two letters
 * have six places, so 1000 gives index 4, the middle of the second. The field must hold at least
 * one text node.
 */
function placeAt(at: number): void {
  const walker = document.createTreeWalker(editor.field, NodeFilter.SHOW_TEXT);
  const places: [Node, number][] = [];
  while (walker.nextNode())
    for (let offset = 0; offset <= (walker.currentNode as Text).length; offset++)
      places.push([walker.currentNode, offset]);
  const [node, offset] = places[at % places.length];
  getSelection()!.collapse(node, offset);
}

/**
 * Names that are repeated are drawn more often: `write` has three chances in fifteen, `cut` one.
 * `reopen` has no branch of its own and is handled by the last `else`.
 */
const step = fc.record({
  act: fc.constantFrom(
    ...['write', 'write', 'write', 'undo', 'other', 'deliver', 'deliver', 'all', 'all'],
    ...['store', 'store', 'cut', 'restart', 'reopen', 'shut'],
  ),
  at: fc.nat(1000),
});

/** The word that one letter is stored comes when there is another. */
const writtenMeanwhile = ['all', 'write', 'all', 'store', 'deliver'].map(act => ({ act, at: 1 }));

test('whatever the connection and the service do, each letter stands once, and none is called saved before it is', {
  timeout: 300_000,
}, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 5, maxLength: 25, size: 'max' }), async steps => {
      notes++;
      service = new NoteService();
      vi.stubGlobal('WebSocket', service.Socket);
      await open(start);
      let expected = lettersOf(start);
      // The other person's copy. It lags behind the service until an `other` step merges the two.
      const other = new Doc();
      // What this editor wrote, kept across reopenings; an undo may remove these letters and no
      // others.
      const mine = new Set<string>();
      /** Of that, what has been written since the note was opened. */
      const fresh = new Set<string>();
      // Reads the stored bytes into a new document, just as a restart does, so nothing from memory
      // gets in.
      const onDisk = () => {
        const disk = new Doc();
        applyUpdate(disk, service.stored);
        return textOf(disk);
      };
      const shown = () => lettersOf(editor.field.textContent!);
      // A letter that was undone is no longer shown, so it doesn't count as missing even if it
      // never got to the disk.
      const missing = () => {
        const stored = onDisk();
        return shown().filter(letter => fresh.has(letter) && !stored.includes(letter));
      };
      for (const [i, { act, at }] of steps.entries()) {
        // The step's index makes the letter, 가 for step 0 and 각 for step 1, so none comes twice in
        // a run and a doubled one is noticed.
        const letter = String.fromCharCode(0xac00 + i);
        const write = () => {
          placeAt(at);
          editor.execCommand('inserttext', letter);
          expect(shown()).toContain(letter);
          expected.push(letter);
          mine.add(letter);
          fresh.add(letter);
        };
        if (act === 'write') write();
        else if (act === 'undo') {
          const before = shown();
          editor.execCommand('undo');
          // One undo may take several letters or none, so what has gone is measured from the field
          // and then taken off the expected list.
          const gone = before.filter(each => !shown().includes(each));
          expect(
            gone.filter(each => !mine.has(each)),
            'undone of others',
          ).toEqual([]);
          expected = expected.filter(each => !gone.includes(each));
        } else if (act === 'other') {
          applyUpdate(other, encodeStateAsUpdate(service.note));
          const lines = other.getArray('lines');
          // Before the first contact the service's note has no line to insert into. `continue`
          // also passes over the wait and the check at the end of the loop.
          if (!lines.length) continue;
          lines.insert(at % lines.length, [letter]);
          applyUpdate(service.note, encodeStateAsUpdate(other));
          expected.push(letter);
        } else if (act === 'deliver') service.deliver(1 + (at % 3));
        else if (act === 'all') await talk();
        else if (act === 'store') {
          service.store();
          // One writes on while the word of it is on its way.
          if (at % 2) write();
        } else if (act === 'cut') service.cut();
        else if (act === 'restart') {
          service.restart();
          // Who else has the note open brings along what isn't on the disk.
          applyUpdate(service.note, encodeStateAsUpdate(other));
        } else {
          if (act === 'shut') {
            let lost: string[] = [];
            // Looks at the disk at the very moment success is told; a later look could find
            // letters stored since.
            editor.on('shutdownComplete', ({ code }: { code: string }) => {
              if (code === 'success') lost = missing();
            });
            editor.execCommand('shutdown');
            await turns();
            expect(lost, 'told as saved at the end').toEqual([]);
          }
          // The host's copy is all that the new opening is given. `fresh` starts over, as it
          // covers only what is written after an opening.
          await open(savedContent(editor));
          fresh.clear();
        }
        await turns();
        if (editor.context.realtime.saved && editor.realtime!.doc)
          expect(missing(), 'called saved').toEqual([]);
      }
      // What a store has to say waits in the socket until the next talk, so a single round
      // wouldn't bring the word back.
      for (let round = 0; round < 4; round++) {
        await talk();
        service.store();
        await turns();
      }
      // `sort` changes `expected` itself, and the next check relies on that order. Sorting leaves
      // aside where a letter stands and checks that it stands once.
      expect(shown().sort()).toEqual(expected.sort());
      expect(lettersOf(onDisk()).sort()).toEqual(expected);
      expect(editor.context.realtime.saved).toBe(true);
    }),
    { numRuns: 8, endOnFailure: true, examples: [[writtenMeanwhile]] },
  );
});

test.each([
  ['the host has all of it', ''],
  ['the app is ended before the host has the last letter', '乙'],
])('what is written before the first contact joins the note when it is opened again: %s', async (_, last) => {
  notes++;
  service = new NoteService();
  vi.stubGlobal('WebSocket', service.Socket);
  // Several rounds, because a confirmation that arrives after one store is answered by the next.
  const agree = async () => {
    for (let round = 0; round < 3; round++) {
      await talk();
      service.store();
      await turns();
    }
  };
  await open(start);
  await agree();
  // Nothing is delivered to this page.
  await open(savedContent(editor));
  // The first line is “一二”. It is split after 一 and a break put between, so 甲 lands after 一 and
  // before the break.
  const text = editor.field.querySelector('div')!.firstChild as Text;
  // A load makes two lines of it.
  text.splitText(1).before(document.createElement('br'));
  getSelection()!.collapse(text, 1);
  editor.execCommand('inserttext', '甲');
  // Taken before the last letter is written, so in the second case the note is reopened from
  // markup without 乙, and both cases expect the same text.
  const copy = savedContent(editor);
  if (last) editor.execCommand('inserttext', last);
  await open(copy);
  await agree();
  // Here the order counts too: a line merged twice or a letter out of place makes another string.
  expect(lettersOf(editor.field.textContent!).join('')).toBe('一甲二三四五六');
  expect(lettersOf(textOf(service.note)).join('')).toBe('一甲二三四五六');
});
