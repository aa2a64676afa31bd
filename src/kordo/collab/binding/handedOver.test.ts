/*
 * These tests open one shared note on two pages, give one of them a whole new editor state, as a
 * host would, and check what both pages show afterwards. What a page does before `synchronize` is
 * unknown to the other, so edits made on both sides up to then meet only there. A hand-over is
 * followed by `await started()` before the pages synchronize and their documents are read. Some
 * tests draw notes and edits at random, while the others fix a single case with exact positions.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState, Plugin } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import { storedNote } from '../../../common/testing/storedNotes';
import { asCut, asPaste } from '../../base/editor/sharedMetas';
import { schema } from '../../base/testing/noteView';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { addCommentMark } from '../comments/commentAnchors';
import {
  type Client,
  closeAll,
  inEitherOrder,
  openShared,
  overwrite,
  started,
  synchronize,
} from '../testing/testClients';

// The random tests open two pages in each run, and there are up to 200 runs per test, so they need
// far more than the default time.
vi.setConfig({ testTimeout: 120_000 });
// This hook waits until all runs of a random test are over, so those tests also call `closeAll` at
// the end of each run. Pages of a failing run are left to the hook.
afterEach(closeAll);

const read = (content: string): Node => generateNoteDoc(`<vq-note>${content}</vq-note>`, schema);

/** Without the names that each page makes up. */
const stored = (note: Node) => getVQML(note, schema).replace(/other-props:[^;]*;|--vq-blockId:[^;]*;/g, '');

/**
 * Only the first page is given the blocks. The second starts with none and gets them through
 * `synchronize`, so both hold the same shared text and not two copies of it. Each page gets its
 * own plugin instance.
 */
async function openTwo(blocks: readonly Node[]): Promise<[Client, Client]> {
  const comments = () => new Plugin({ props: { threadState: () => 'there' } });
  const pages: [Client, Client] = [openShared(blocks, [comments()]), openShared([], [comments()])];
  await started();
  synchronize(...pages);
  return pages;
}

/**
 * The state is swapped without a transaction, so no steps tell what has changed. The plugins of
 * the current state are passed on, since a state created without them would drop them from the
 * view.
 */
const handOver = ({ view }: Client, doc: Node) =>
  view.updateState(EditorState.create({ doc, plugins: view.state.plugins }));

/** Most of them leave a note as long as it was. */
const changes = [
  [/<(\/?)b>/g, '<$1i>'],
  [/<(\/?)h1>/g, '<$1h2>'],
  [/checked="true"/g, 'checked="false"'],
  [/aa11/g, 'bb22'],
  [/rgb\(200, 0, 0\)/g, 'rgb(0, 0, 200)'],
  [/example.com/g, 'example.org'],
  [/center/g, 'right'],
  [/one/g, 'owe'],
  [/two/g, 'too many'],
  [/^/, '<div>first</div>'],
  [/^.*$/s, ''],
] as const;

test('what the host hands over anew takes the place of the note, on every page', () =>
  fc.assert(
    fc.asyncProperty(
      storedNote,
      fc.subarray([...changes], { minLength: 1 }),
      fc.nat(1),
      async (content, some, who) => {
        const pages = await openTwo(read(content).children);
        // `fc.subarray` keeps the order of `changes`, so each one works on the result of those
        // before it. If the last is drawn, it comes last and empties the note whatever the others
        // did.
        const note = read(some.reduce((text, [from, to]) => text.replace(from, to), content));
        handOver(pages[who], note);
        await started();
        synchronize(...pages);
        for (const page of pages) expect(stored(page.view.state.doc)).toBe(stored(note));
        closeAll();
      },
    ),
    { numRuns: 60 },
  ));

/** Words with a blank between them, or without one. */
const languages = [
  {
    gap: ' ',
    words: 'tea milk bread the plan price of my a is plane plant eggs ham',
    commented: 'remark',
    changed: 'window',
  },
  {
    gap: '',
    words: '茶 牛奶 面包 的 计划 价格 我们 一 是 计算 鸡蛋 火腿 。 ，',
    commented: '备注',
    changed: '窗口',
  },
  {
    gap: '',
    words: 'ชา น้ำ ขนมปัง ที่ แผน ราคา ของ ฉัน หนึ่ง คือ การ การบิน ไข่ เกลือ',
    commented: 'หมายเหตุ',
    changed: 'หน้าต่าง',
  },
];

type Words = readonly string[];

/**
 * `fc.nat` includes its upper bound: there are seven kinds of edit, and 0 to 13 picks one of the
 * fourteen words that each language lists. `at` and `to` may exceed the note and are wrapped where
 * they are used.
 */
const edit = fc.record({
  kind: fc.nat(6),
  at: fc.nat(9),
  to: fc.nat(9),
  line: fc.array(fc.nat(13), { minLength: 1, maxLength: 5 }),
});
type Edit = typeof edit extends fc.Arbitrary<infer Value> ? Value : never;

/** What a host may do to the lines of a note: words and lines come, go, move, are parted and joined. */
function edited(lines: readonly Words[], { kind, at, to }: Edit, line: Words): readonly Words[] {
  // Wrapping needs at least one line, and one word in each line. Every kind of edit keeps to this:
  // deleting a word spares the last one of its line, and parting a line never leaves an empty
  // half.
  const i = at % lines.length;
  const [old, next] = [lines[i], lines[i + 1]];
  const j = to % old.length;
  if (kind === 0) return lines.with(i, old.toSpliced(j, 0, line[0]));
  if (kind === 1) return lines.with(i, old.with(j, line[0]));
  if (kind === 2) return lines.with(i, old.length > 1 ? old.toSpliced(j, 1) : old);
  if (kind === 3) return lines.toSpliced(i, 0, line);
  // The remainder is taken of the length before the removal, so the line can also go to the very
  // end. With three lines and `to` 5, it lands at index 2, behind the two that are left.
  if (kind === 4) return lines.toSpliced(i, 1).toSpliced(to % lines.length, 0, old);
  // In a line of three words, `to` 4 gives `j` 1 and parts it into one word and two. With `to` 3,
  // `j` is 0, and the lines are joined below instead.
  if (kind === 5 && j) return lines.toSpliced(i, 1, old.slice(0, j), old.slice(j));
  // The last line has none after it to join, so the note stays as it was.
  return next ? lines.toSpliced(i, 2, [...old, ...next]) : lines;
}

/**
 * No line may be empty, as ProseMirror refuses to create a text node without letters.
 */
const noteOf = (lines: readonly Words[], gap = ' ') =>
  schema.nodes.doc.create(
    null,
    lines.map(words => schema.nodes.p.create(null, schema.text(words.join(gap)))),
  );

const textsOf = ({ view }: Client) => view.state.doc.children.map(block => block.textContent);

/** Where a word stands. */
function placeOf({ view }: Client, word: string, gap: string): number {
  let found = -1;
  view.state.doc.descendants((node, pos) => {
    // The gap before both text and word makes a match begin at the start of a word, also for the
    // first in a line. The index needs no correction: " plan" is at 4 in " the plan", just as
    // "plan" is in "the plan". The 1 added below steps into the block. If several blocks match,
    // the last one counts, and -1 means none.
    const at = node.isTextblock ? `${gap}${node.textContent}`.indexOf(`${gap}${word}`) : -1;
    if (at >= 0) found = pos + 1 + at;
  });
  return found;
}

function commentedIn({ view }: Client): string {
  let text = '';
  view.state.doc.descendants(node => {
    // Something that isn't text, such as a locked word, counts as an asterisk, so that a comment
    // on it shows up too.
    if (node.marks.some(({ type }) => type.name === 'comment')) text += node.text ?? '*';
  });
  return text;
}

test.each(languages)(
  'a comment stays on its letters, and what another writes in a word in that, whatever the host hands over: $commented',
  ({ gap, words, commented: remark, changed }) => {
    const read = (line: readonly number[]) => line.map(index => words.split(' ')[index]);
    const half = changed.length / 2;
    return fc.assert(
      fc.asyncProperty(
        fc.array(fc.array(fc.nat(13), { minLength: 1, maxLength: 5 }), { minLength: 1, maxLength: 5 }),
        fc.array(edit, { minLength: 1, maxLength: 3 }),
        fc.nat(9),
        fc.option(fc.nat(9)),
        fc.subarray(
          Array.from({ length: remark.length + 1 }, (_, i) => i),
          { minLength: 2, maxLength: 2 },
        ),
        async (written, edits, commentedLine, otherLine, [from, to]) => {
          // The word is added at the end of a line. If both words go to the same line, `changed`
          // stands behind `remark`.
          const put = (lines: readonly Words[], at: number, added: string) =>
            lines.with(at % lines.length, [...lines[at % lines.length], added]);
          const commented = put(written.map(read), commentedLine, remark);
          const lines = otherLine === null ? commented : put(commented, otherLine, changed);
          const pages = await openTwo(noteOf(lines, gap).children);
          const [host, other] = pages;
          const at = placeOf(host, remark, gap);
          // `from` is less than `to`, as two different offsets are drawn in order, so the comment
          // covers at least one letter. With 1 and 4 it lies on "ema" of "remark".
          host.view.dispatch(addCommentMark(host.view.state.tr, at + from, at + to, { id: 'a', status: 0 }));
          synchronize(...pages);
          if (otherLine !== null) {
            // The place is looked up in the other page's own document. The letters written there,
            // as in "winXYZdow", don't reach the host before its hand-over, and `now` is built
            // from `lines`, which lacks them.
            const middle = placeOf(other, changed, gap) + half;
            overwrite(other, 'XYZ', middle, middle);
          }
          const now = edits.reduce<readonly Words[]>(
            (all, some) => edited(all, some, read(some.line)),
            lines,
          );
          handOver(host, noteOf(now, gap));
          await started();
          // Before the others are heard, the host must show just what it was given.
          expect(textsOf(host)).toEqual(now.map(words => words.join(gap)));
          synchronize(...pages);
          const whole = `${changed.slice(0, half)}XYZ${changed.slice(half)}`;
          for (const page of pages) {
            const text = textsOf(page).join(' ');
            // If the edits removed the word, what the other wrote in it must still survive
            // somewhere. If they kept it, the letters must stand in its middle. The comment is
            // checked only where its word is still there.
            if (otherLine !== null) expect(text).toContain(now.flat().includes(changed) ? whole : 'XYZ');
            if (now.flat().includes(remark)) expect(commentedIn(page)).toBe(remark.slice(from, to));
          }
          closeAll();
        },
      ),
      { numRuns: 200 },
    );
  },
);

test('a line that the host hands over changed at both ends stays indented by another', async () => {
  const pages = await openTwo(noteOf([['the', 'price', 'plan', 'is'], ['end']]).children);
  const [host, other] = pages;
  other.view.dispatch(other.view.state.tr.setNodeAttribute(0, 'indent', 1));
  // Only "price plan" stays of the line, and a new line comes before it, so the indent must follow
  // the line from index 0 to 1.
  handOver(host, noteOf([['first'], ['our', 'price', 'plan', 'was'], ['end']]));
  await started();
  synchronize(...pages);
  for (const { view } of pages)
    expect(view.state.doc.children.map(({ attrs }) => attrs.indent)).toEqual([0, 1, 0]);
});

test('in a long note, lines stay what they are though the host has changed all of them', async () => {
  const words = languages[0].words.split(' ');
  const lines = Array.from({ length: 120 }, (_, i) => {
    // The words recur all over the note, so many lines resemble each other. The number that
    // follows them tells the lines apart.
    const own = [1, 3, 5, 7].map(step => words[(i * step + (i >> 3)) % words.length]);
    // `indexOf` gives -1 for all lines but 60 and 80, and these alone get "remark" and "window"
    // instead of "tea".
    return [...own, `${i}`, 'Tom', ['remark', 'window'][[60, 80].indexOf(i)] ?? 'tea', ...own];
  });
  const pages = await openTwo(noteOf(lines).children);
  const [host, other] = pages;
  const at = placeOf(host, 'remark', ' ');
  host.view.dispatch(addCommentMark(host.view.state.tr, at, at + 6, { id: 'a', status: 0 }));
  synchronize(...pages);
  const middle = placeOf(other, 'window', ' ') + 3;
  overwrite(other, 'XYZ', middle, middle);
  const line = other.view.state.doc.resolve(middle).before();
  other.view.dispatch(other.view.state.tr.setNodeAttribute(line, 'indent', 1));
  const changed = [['first'], ...lines.map(line => line.map(word => (word === 'Tom' ? 'Tim' : word)))];
  handOver(host, noteOf(changed));
  await started();
  synchronize(...pages);
  for (const page of pages) {
    expect(textsOf(page)).toEqual(changed.map(line => line.join(' ').replace('window', 'winXYZdow')));
    expect(commentedIn(page)).toBe('remark');
    expect(page.view.state.doc.children.findIndex(({ attrs }) => attrs.indent)).toBe(81);
  }
});

test('what one has deleted stays so, though the host hands over the text again before others are heard who reshaped the line', async () => {
  const pages = await openTwo(read('<div>one</div><div>eggs ham tea</div>').children);
  const [a, b] = pages;
  // The second line begins at 5 and its text at 6, so 14 to 18 is " tea". The other page makes
  // that line a heading while it still has those letters, and they must not come back with it.
  a.view.dispatch(a.view.state.tr.delete(14, 18));
  handOver(a, read('<div>two</div><div>eggs ham</div>'));
  await started();
  b.view.dispatch(b.view.state.tr.setNodeMarkup(5, schema.nodes.h, { level: 2 }));
  synchronize(...pages);
  for (const { view } of pages)
    expect(view.state.doc.children.map(line => line.textContent)).toEqual(['two', 'eggs ham']);
});

test.each(['before the paste', 'before the others are heard'])(
  'a comment that somebody else makes on a word stays on it, though one cuts and pastes that, and the host hands over the text %s',
  async when => {
    const pages = await openTwo(read('<div>plan word here</div><div>last</div>').children);
    const [a, b] = pages;
    a.view.dispatch(addCommentMark(a.view.state.tr, 6, 10, { id: 'a', status: 0 }));
    b.view.dispatch(asCut(b.view.state.tr.delete(6, 10)));
    const handOverSame = async () => {
      // The host hands over the very document it has, so nothing in the text changes, yet the cut
      // word must still be tied to the pasted one.
      handOver(b, b.view.state.doc);
      await started();
    };
    if (when === 'before the paste') await handOverSame();
    // One before the end of the document is still inside the last line, behind "last".
    b.view.dispatch(asPaste(b.view.state.tr.insertText('word', b.view.state.doc.content.size - 1)));
    if (when !== 'before the paste') await handOverSame();
    synchronize(...pages);
    for (const page of pages) {
      expect(textsOf(page)).toEqual(['plan  here', 'lastword']);
      expect(commentedIn(page)).toBe('word');
    }
  },
);

test('a comment on a locked word stays on it, though the host hands over its line with another word', async () => {
  const lineOf = (text: string) =>
    read(`<div>${text} <vq-crypt cipher="AES" length="128" hint="">x1</vq-crypt> here</div>`);
  const pages = await openTwo(lineOf('plan').children);
  const [a] = pages;
  // "plan " takes up 1 to 6, and the locked word behind it has size 1.
  a.view.dispatch(addCommentMark(a.view.state.tr, 6, 7, { id: 'a', status: 0 }));
  synchronize(...pages);
  // The second round starts from what the first has made of the line, so the comment has to
  // outlast repeated hand-overs.
  for (const text of ['other', 'third']) {
    handOver(a, lineOf(text));
    await started();
    synchronize(...pages);
    for (const page of pages) {
      expect(textsOf(page)).toEqual([`${text}  here`]);
      expect(commentedIn(page)).toBe('*');
    }
  }
});

test('what another writes behind a word, be it the first, stands behind the one that the host puts in its place', async () => {
  for (const word of ['first', 'good', 'plan'])
    for await (const [a, b] of inEitherOrder(...read('<div>first good plan</div>').children)) {
      // The 1 steps into the line: "first" ends at 6, "good" at 11 and "plan" at 16, which is also
      // the end of the line. For "good", both pages should read "first other and more plan".
      const end = 1 + 'first good plan'.indexOf(word) + word.length;
      overwrite(b, ' and more', end, end);
      handOver(a, read(`<div>${'first good plan'.replace(word, 'other')}</div>`));
      await started();
      synchronize(a, b);
      for (const page of [a, b])
        expect(textsOf(page)).toEqual(['first good plan'.replace(word, 'other and more')]);
    }
});
