/*
 * Tests the comments from small helpers up to the whole editor. The last test is the broadest: it
 * plays random steps of two people, one through the editor's comment command and the other by
 * writing straight into a second Yjs document, and exchanges the two after each step. Beside them
 * it keeps a plain model of what was said, resolved and begun, and compares it with the editor's
 * state, the other document, the markers and the drafts.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector, Map as SharedMap } from 'yjs';
import { remoteOrigin } from '../../common/collab/syncMessages';
import type { CommentingState, CommentRecord } from '../base/editor/CommentingState';
import type { Editor } from '../base/editor/Editor';
import { format } from '../base/editor/format';
import { loc } from '../base/l10n/loc';
import { selectLetters } from '../content/testing/selectLetters';
import { savedContent, startEditor } from '../shell/testing/startEditor';
import { create } from '../tables/selection/cellSelection';
import type { CommentRequest } from './Comment';
import { type SharedComments, write } from './commentEntries';
import { init } from './commenting';
import { commentTime } from './interface/commentTime';
import { placeCards } from './interface/placeCards';
import { createMarkers, markersIn } from './markers';
import { startCommenting } from './startCommenting';
import { append, draftOfNewThread, isDraft } from './threads';
import { getColor, getInitial } from './user';

test('names give initials, and keep colours of their own', () => {
  // Accents are dropped, and a second word adds a letter only if it begins with one, so 'John 2nd'
  // gives J. A leading space, a name without Latin letters and an empty name all give a question
  // mark.
  const names = ['Ána María', 'john', 'John 2nd', ' lead', '王芳', ''];
  expect(names.map(getInitial)).toEqual(['AM', 'J', 'J', '?', '?', '?']);
  // There are 24 colours for 25 names: the first 24 must all differ, and the last has to share one
  // of them. Asking for a name again gives the same colour.
  const colours = Array.from({ length: 25 }, (_, i) => getColor(`name ${i}`));
  expect(new Set(colours.slice(0, 24)).size).toBe(24);
  expect(colours.slice(0, 24)).toContain(colours[24]);
  expect([getColor('name 3'), getColor('')]).toEqual([colours[3], '']);
});

test('replies wait for their thread, whose first comment stays first whatever its clock said', () => {
  const state: CommentingState = {
    skipSelection: false,
    comments: {},
    threads: {},
    threadPlaceholders: {},
    ui: {},
  };
  const records = [
    { id: 'late', parentId: 'first', created: 3 },
    { id: 'first', parentId: null, created: 9 },
    { id: 'early', parentId: 'first', created: 2 },
  ];
  // The reply 'late' comes in before its thread exists and has to be kept until 'first' arrives.
  for (const record of records) append(state, record as CommentRecord);
  // By time alone the order would be early (2), late (3), first (9). The thread's own comment
  // leads in spite of its 9, and only the replies are sorted by time.
  expect(state.threads.first.comments.map(({ id }) => id)).toEqual(['first', 'early', 'late']);
});

test('markers hold no block, are stored, and are pasted only into their own note', async () => {
  const editor = await startEditor(
    '<vq-note><div>one <b>two</b></div><div><br/></div><ul><li><div>three</div></li></ul></vq-note>',
    { note: { guid: 'n1' } },
  );
  // Runs from behind the 'o' of 'one' to behind 'th' in 'three', across bold text, an empty line
  // and into a list. One marker can hold 'ne two' with its bold part, but each block needs its
  // own, and the empty line gets none.
  const range = document.createRange();
  range.setStart(editor.field.firstChild!.firstChild!, 1);
  range.setEnd(editor.field.querySelector('li div')!.firstChild!, 2);
  createMarkers(range, 't1');
  const marked = (root: ParentNode) =>
    [...root.querySelectorAll('vq-comment[data-vq-comment="t1"]')].map(each => each.textContent);
  expect(marked(editor.field)).toEqual(['ne two', 'th']);
  const stored = savedContent(editor);
  expect(stored).toContain('<span style="-vq-comment: t1;">th</span>ree');
  expect(marked(editor.plugins.importContents(`<vq-note>${stored}</vq-note>`, format.VQML))).toEqual([
    'ne two',
    'th',
  ]);

  // The pieces are joined before they are compared, as only the marked text matters here, not how
  // it is divided.
  const copied = editor.plugins.getClipboardContent(editor.field.cloneNode(true) as HTMLElement);
  expect(marked(editor.plugins.importContents(copied, format.CLIPBOARD)).join('')).toBe('ne twoth');
  // Changing the guid in the copied content makes it come from another note: the text arrives
  // whole, without its markers.
  const elsewhere = editor.plugins.importContents(copied.replaceAll('n1', 'n2'), format.CLIPBOARD);
  expect([marked(elsewhere), elsewhere.textContent]).toEqual([[], 'one twothree']);
  editor.cleanup();
});

test('a comment on selected cells is about their text', async () => {
  const row = (...texts: string[]) => `<tr>${texts.map(text => `<td><div>${text}</div></td>`).join('')}</tr>`;
  const editor = await startEditor(
    `<vq-note><table>${row('a', 'b')}${row('c', 'd')}</table><div>e</div></vq-note>`,
  );
  editor.realtime = { change: (_, run) => run() } as Editor['realtime'];
  editor.enterEditMode();
  const cells = [...editor.field.querySelectorAll('td')];
  // Selects the second column, cells b and d. Cell c lies between them in document order, so a
  // plain range from one to the other would have marked it too.
  create(editor.field.querySelector<HTMLElement>('vq-table')!, editor.multirange, cells[1], cells[3]);
  expect(init(editor)).toBe(true);
  const marked = [...editor.field.querySelectorAll('vq-comment')];
  expect(marked.map(({ textContent }) => textContent)).toEqual(['b', 'd']);
  editor.cleanup();
});

// Each card is 100 high. Without an anchor they stack from 0 in steps of 104, which leaves 4
// between them. With the second as anchor, that one stands at 98 in both rows, 12 above its y of
// 110, and the third follows at 202. The first gives way upwards, to -14 as a card but only to 60
// when the others are bubbles.
test.each([
  [-1, false, [0, 104, 208]],
  [1, false, [-14, 98, 202]],
  [1, true, [60, 98, 202]],
])('cards make room for each other (anchor %i, bubbles %s)', (anchor, areBubbles, tops) => {
  // The three places lie closer together than a card is high, so they cannot all have the top they
  // ask for. With anchor -1 no thread is active.
  const threads = [anchor < 0 ? 5 : 100, 110, 120].map((y, i) => ({ id: `t${i}`, y, active: i === anchor }));
  const { offsets } = placeCards(threads, anchor, new Map(threads.map(({ id }) => [id, 100])), areBubbles);
  expect(threads.map(({ id }) => offsets.get(id))).toEqual(tops);
});

test('a comment tells its time by how long ago that is', () => {
  loc.setLocale('en');
  // Nine in the morning of 10 May, as months count from 0. It is local time, so the expected hours
  // do not depend on the machine's time zone.
  const now = new Date(2031, 4, 10, 9).getTime();
  const ago = (hours: number) => commentTime(now - hours * 3_600_000, now);
  expect([ago(Number.NaN), ago(-0.001)]).toEqual(['Invalid Date', 'From the Future']);
  expect(ago(1)).toMatch(/8:00.* Today$/);
  // Ten hours earlier is 23:00 of the day before. Forty hours earlier is 8 May, which is neither
  // today nor yesterday and needs no year; 365 days earlier falls in 2030, and the year has to be
  // shown.
  expect(ago(10)).toMatch(/:00.* Yesterday$/);
  expect(ago(40)).not.toMatch(/day|203/);
  expect(ago(24 * 365)).toContain('2030');
});

/**
 * Opening and replying are listed twice, so they are drawn twice as often and there are threads
 * for the other steps to work on. The number in 'at' picks a comment or a place in the text, by
 * remainder.
 */
const commentStep = fc.record({
  act: fc.constantFrom(
    ...['open', 'open', 'reply', 'reply', 'edit', 'remove', 'resolve', 'reopen', 'begin', 'leave'],
    ...['other replies', 'other edits', 'other removes', 'other resolves', 'other reopens'],
  ),
  at: fc.nat(30),
});

/** What one can read: the open and the resolved threads, each with its comments in their order. */
interface Told {
  id: string;
  thread: string;
  author: string;
  text: string;
}

test('whatever two people do with threads, each reads all that was said, and no begun word goes', {
  timeout: 120_000,
}, async () => {
  const text = 'ab cd ef gh ij kl mn op qr st';
  await fc.assert(
    fc.asyncProperty(fc.array(commentStep, { minLength: 4, maxLength: 14, size: 'max' }), async steps => {
      // Nothing that an earlier run kept in the browser's storage may reach this one.
      localStorage.clear();
      const editor = await startEditor(
        `<vq-note><div>${text} <span style="-vq-comment: t0;">uv</span></div></vq-note>`,
        { user: { userID: 'me' }, note: { guid: 'n1' } },
      );
      const [mine, others] = [new Doc(), new Doc()];
      // Each document gets just what its state vector shows it lacks. The updates carry the remote
      // origin, as those of a real peer would.
      const exchange = () => {
        for (const [from, to] of [
          [mine, others],
          [others, mine],
        ])
          applyUpdate(to, encodeStateAsUpdate(from, encodeStateVector(to)), remoteOrigin);
      };
      const shared = others.getMap('comments') as SharedComments;
      let clock = Date.now();
      // Writes as the other person, past the editor and its checks; the editor learns of it at the
      // next exchange. The clock goes up with each call, so no two of these comments share a time.
      const byOther = (id: string, thread: string | null, said: string) =>
        write(shared, {
          ...{ id, parentId: thread, userId: 'you', name: 'You', initial: 'Y', color: '', text: said },
          ...{
            created: ++clock,
            updated: clock,
            resolved: false,
            removed: false,
            saved: true,
            editable: false,
          },
          selectedText: null,
        });
      // The user 'me' has to be listed: without a user in the state, insert refuses every comment.
      const people = new SharedMap(['me', 'you'].map(id => [id, new SharedMap([['id', id]])]));
      others.getMap('metadata').set('Users', people);
      byOther('t0', null, 'first');
      // The first thread must have reached this side before commenting starts, to match the marker
      // that is already in the note.
      exchange();
      editor.realtime = {
        doc: mine,
        change: (_: string, run: () => unknown) => run(),
        settle() {},
      } as unknown as Editor['realtime'];
      editor.enterEditMode();
      startCommenting(editor);
      const { commenting: state } = editor.context;
      try {
        let told: Told[] = [{ id: 't0', thread: 't0', author: 'you', text: 'first' }];
        const resolved = new Set<string>();
        const begun = new Map<string, string[]>();
        const run = (request: CommentRequest) => editor.execCommand('comment', request);
        const drop = ({ id, thread }: Told) => {
          // Removing a first comment, whose id is the thread's, takes all its replies out of the
          // model; removing a reply takes only itself.
          told = told.filter(each => each.id !== id && (id !== thread || each.thread !== thread));
        };
        for (const [number, { act, at }] of steps.entries()) {
          const said = `said ${number}`;
          // With nothing left to pick, the remainder by 0 is NaN and this is undefined; then only
          // 'open' can do anything.
          const any = told[at % told.length] as Told | undefined;
          const isMine = any?.author === 'me';
          // Both entries are those of the other person's document. The status of a thread is on
          // its first comment, whichever comment was picked.
          const entry = any && (shared.get(any.id) as SharedMap<unknown>);
          const first = any && (shared.get(any.thread) as SharedMap<unknown>);
          if (act === 'open') {
            // The text has 29 letters and spaces. The start is at most 27 and the end 29, so a
            // selection never reaches 'uv', which belongs to the first thread.
            selectLetters(editor, at % 28, (at % 28) + 2);
            if (!run({ action: 'init' })) continue;
            const [thread] = Object.values(state.threads).filter(isDraft);
            expect(run({ action: 'insert', threadId: thread.id, text: said })).toBe(true);
            told.push({ id: thread.id, thread: thread.id, author: 'me', text: said });
          } else if (!any) continue;
          else if (act === 'reply') {
            const before = new Set(Object.keys(state.comments));
            expect(run({ action: 'insert', threadId: any.thread, text: said })).toBe(true);
            // The command returns no id, so the new comment is found as the key that was not there
            // before.
            const [id] = Object.keys(state.comments).filter(each => !before.has(each));
            told.push({ id, thread: any.thread, author: 'me', text: said });
          } else if (act === 'edit') {
            // A comment by the other person must be refused, and the model then stays as it is.
            expect(run({ action: 'edit', id: any.id, text: said })).toBe(isMine);
            if (isMine) any.text = said;
          } else if (act === 'remove') {
            expect(run({ action: 'remove', id: any.id })).toBe(isMine);
            if (isMine) drop(any);
          } else if (act === 'resolve' || act === 'reopen') {
            const isResolved = act === 'resolve';
            // True is expected only if the state really changes: resolving an open thread gives
            // true, resolving it again gives false.
            expect(run({ action: act, threadId: any.thread })).toBe(resolved.has(any.thread) !== isResolved);
            resolved[isResolved ? 'add' : 'delete'](any.thread);
          } else if (act === 'begin' && !resolved.has(any.thread)) {
            run({ action: 'highlight', threadId: any.thread });
            const words = [...(begun.get(any.thread) ?? []), `begun ${number}`];
            begun.set(any.thread, words);
            // Stands for typing without sending. The draft is replaced as a whole, so it is given
            // all the words begun in this thread so far.
            state.ui.drafts!.set(any.thread, words.join(' '));
          } else if (act === 'leave') run({ action: 'highlight' });
          else if (act === 'other replies') {
            byOther(`o${number}`, any.thread, said);
            told.push({ id: `o${number}`, thread: any.thread, author: 'you', text: said });
          } else if (act === 'other edits' && !isMine) {
            entry!.set('content', said);
            any.text = said;
          } else if (act === 'other removes' && !isMine) {
            entry!.set('active', false);
            drop(any);
          } else if (act === 'other resolves') {
            first!.set('status', 'resolved');
            resolved.add(any.thread);
          } else if (act === 'other reopens') {
            first!.set('status', 'open');
            resolved.delete(any.thread);
          }
          exchange();
          // The service takes each comment.
          for (const each of shared.values()) (each as SharedMap<unknown>).set('saved', true);
          exchange();
          // Both sides are sorted, so this compares which comments are there and in which thread,
          // not their order.
          const wanted = told.map(({ id, thread, text: content }) => [thread, id, content]).sort();
          const shown = Object.values(state.threads).filter(each => !isDraft(each));
          const here = shown.flatMap(({ id, comments }) => comments.map(each => [id, each.id, each.text]));
          expect(here.sort(), `${act}: what I read`).toEqual(wanted);
          for (const { id, comments } of shown) {
            expect(comments[0].id).toBe(id);
            expect(comments[0].resolved, `${act}: whether it is resolved`).toBe(resolved.has(id));
          }
          // Removing a thread leaves the entries of its replies active, so a reply counts only if
          // its thread's entry is active too. A first comment has no parent and falls back on its
          // own id.
          const there = [...shared].flatMap(([id, each]) => {
            const one = each as SharedMap<unknown>;
            const thread = String(one.get('parent_comment_guid') ?? id);
            const isThere = one.get('active') && (shared.get(thread) as SharedMap<unknown>).get('active');
            return isThere ? [[thread, id, one.get('content')]] : [];
          });
          expect(there.sort(), `${act}: what others read`).toEqual(wanted);
          const marked = [...markersIn(editor.field).keys()];
          // Resolved threads stay in the model and must keep their markers; only a removed one
          // loses them.
          expect(marked.sort(), `${act}: the marked text`).toEqual(
            [...new Set(told.map(each => each.thread))].sort(),
          );
          // With the tags taken out, the note must read as it did at the start, whatever was
          // marked or unmarked.
          expect(savedContent(editor).replace(/<[^>]*>/g, '')).toBe(`${text} uv`);
          // Words begun in a thread that was removed may have moved to the draft for a new thread,
          // so that is searched as well.
          const waiting = [...begun.keys(), draftOfNewThread]
            .map(field => state.ui.drafts!.get(field))
            .join();
          expect(
            [...begun.values()].flat().filter(word => !waiting.includes(word)),
            `${act}: begun`,
          ).toEqual([]);
        }
      } finally {
        // Runs after a failed expectation too, so the next run does not meet this editor.
        editor.cleanup();
      }
    }),
    { numRuns: 30 },
  );
});
