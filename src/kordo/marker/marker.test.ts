/*
 * Drives the marker feature in a real browser with key presses, clipboard and drag events, and
 * clicks. Small helpers build notes from book lines and thoughts, where one bar in the text sets
 * the caret and two bars set a selection. The result is printed back as a short string, so a test
 * can compare text, parts, passages and caret in one go. The later tests look at the page itself:
 * the card around a passage, its messages to the host, and the book cover.
 */
import { baseKeymap } from 'prosemirror-commands';
import { keymap } from 'prosemirror-keymap';
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { insertBlock } from '../base/blocks/insertBlock';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import type { DropAnswer } from '../base/editor/viewHooks';
import { HostNotifier } from '../base/host/hostNotifier';
import { markerGroupFinder, markerKind, markerPayload, summaryOf } from '../base/schema/markerGroupFinder';
import { setBookCover } from '../base/store/actions';
import { dispatchToStore } from '../base/store/editorStore';
import { block, openNote, p } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { baseEditKeymap } from '../text/keys/baseEditKeymap';
import { textFeature } from '../text/textFeature';
import { handleMarkerDrop, isMarkerDropBlocked } from './markerDrag';
import { markerFeature } from './markerFeature';
import { transformMarkerPaste } from './markerPaste';
import { mountBookCover, unmountBookCover } from './mountBookCover';

// The configuration and platform objects are shared by the whole module, so each test starts again
// from the same web setup.
beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  platform.init('web');
});

/**
 * Lines built with the same guid belong to one passage; the guid also appears as the number in the
 * printed result.
 */
const book = (guid: string, ...text: string[]) =>
  p({ summary: summaryOf('bookFragment', { guid }) }, ...text);
const thought = (guid: string, ...text: string[]) =>
  p({ summary: summaryOf('userExperience', { guid }) }, ...text);

const list = (...items: string[]) => block('ul', ...items.map(item => block('li', p(item))));

const letters: Record<string, string> = { bookFragment: 'b', userExperience: 't' };

/** `b1(text) t1(text) p(text|)`: book lines and thoughts with their group. */
function lines({ state }: EditorView): string {
  const { from } = state.selection;
  const shown: string[] = [];
  state.doc.forEach((node, pos) => {
    // The block starts at pos and its content one further on, so this is the caret's offset in the
    // content. For a first line 'one' with the caret at 2 it is 1, printed as o|ne. In a list the
    // offset counts node borders too: in ul(ab|) with one letter per item it is 8, and slicing
    // past the end puts the bar last.
    const at = from - pos - 1;
    const text = node.textContent;
    const caret = at >= 0 && at <= node.content.size ? `${text.slice(0, at)}|${text.slice(at)}` : text;
    // Marked lines are shown by a letter for their part, and other blocks by the name of their
    // node type.
    const kind = letters[markerKind(node) ?? ''] ?? node.type.name;
    shown.push(`${kind}${markerPayload(node)?.guid ?? ''}(${caret})`);
  });
  return shown.join(' ');
}

/**
 * ProseMirror lets an earlier plugin answer a key first, so baseEditKeymap stands before
 * baseKeymap.
 */
const open = (...blocks: Node[]) =>
  openNote([markerFeature, textFeature], blocks, [keymap(baseEditKeymap()), keymap(baseKeymap)]);

test('a block that is put into a passage goes below it', () => {
  // Positions 2 and 4 lie inside and at the end of the book line, 7 and 9 inside and at the end of
  // the first thought. From all four the block must land below the last thought, not below the
  // caret's own line.
  for (const caret of [2, 4, 7, 9]) {
    const view = open(book('1', 'one'), thought('1', 'two'), thought('1', 'three'), book('2', 'next'));
    const { doc, schema } = view.state;
    const tr = view.state.tr.setSelection(TextSelection.create(doc, caret));
    insertBlock(tr, view.state, schema.nodes.mathblock.create());
    view.dispatch(tr);
    const shown = 'b1(one) t1(two) t1(three) mathblock() b2(next)';
    // The bar is taken out because the place of the caret is not what is tested here.
    expect(lines(view).replace('|', ''), `${caret}`).toBe(shown);
  }
});

test('a cut keeps the parts of passages', () => {
  const view = open(p('plain'), book('1', 'one'), thought('1', 'two'), p('end'));
  const { state } = view;
  // The selection starts after the o of 'one' and ends after the t of 'two', so it crosses from
  // the book text into the thoughts.
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, 9, 14)));
  // This first event only supplies the clipboard object that the dispatched event below carries.
  const { clipboardData } = new ClipboardEvent('cut', { clipboardData: new DataTransfer() });
  view.dom.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true, cancelable: true }));
  expect(lines(view)).toBe('p(plain) b1(o|) t1(wo) p(end)');
});

// The rule behind these cases is that a passage keeps at least one book line and one thought line
// as long as part of it remains, even if those lines are empty. Text left over after a deletion
// stays in its own part instead of being joined across the border.
describe('keys keep passages whole', () => {
  // Each row gives a name, the key, the note with its caret or selection, and the note expected
  // afterwards. In 'over two passages', the plain line e goes because it is wholly selected, while
  // the emptied t1() and b2() stay to keep both passages whole.
  test.each<[string, string, Node[], string]>([
    [
      'only the caret goes on',
      'Backspace',
      [book('1', 'a'), book('1', 'b'), thought('1', '|c')],
      'b1(a) b1(b|) t1(c)',
    ],
    ['an empty passage goes at once', 'Backspace', [p('a'), book('1', '|'), thought('1')], 'p(a|)'],
    ['text joins from below', 'Backspace', [thought('1', 'ef'), p('|xy')], 't1(ef|xy) p()'],
    ['one line of thought stays', 'Delete', [book('1', 'a|'), thought('1', 'ef')], 'b1(a|ef) t1()'],
    [
      'also without text above other blocks',
      'Delete',
      [book('1', 'a'), thought('1', '|'), list('b')],
      'b1(a) t1(|) ul(b)',
    ],
    [
      'over two passages',
      'Delete',
      [book('1', 'a'), book('1', 'b|c'), thought('1', 'd'), p('e'), book('2', 'f'), thought('2', 'g|h')],
      'b1(a) b1(b|) t1() b2() t2(h)',
    ],
    ['from outside into one', 'Delete', [p('a|b'), book('2', 'f'), thought('2', 'g|h')], 'p(a|) b2() t2(h)'],
    ['typing keeps the parts', 'x', [book('1', 'a|b'), thought('1', 'c|d')], 'b1(ax|) t1(d)'],
    [
      'into a list',
      'Backspace',
      [book('1', 'a|b'), thought('1', 'c'), list('d|e', 'f')],
      'b1(a|) t1() ul(ef)',
    ],
    [
      'into a table',
      'Delete',
      [book('1', 'a|b'), thought('1', 'c'), block('table', block('tr', block('td', p('d|e')))), p('f')],
      'b1(a|) t1() table(e) p(f)',
    ],
    [
      'out of a list',
      'Backspace',
      [list('a', 'b|c', 'd'), book('1', 'e'), thought('1', 'f|g')],
      'ul(ab|) b1() t1(g)',
    ],
    ['a new line keeps the parts', 'Enter', [book('1', 'a|b'), thought('1', 'c|d')], 'b1(a) t1(|d)'],
    [
      'a new line over all thoughts',
      'Enter',
      [book('1', 'a|b'), thought('1', 'c|'), p('d')],
      'b1(a) t1(|) p(d)',
    ],
    [
      'a new line into a passage',
      'Enter',
      [p('a|b'), book('2', 'f'), thought('2', 'g|h')],
      'p(a) b2(|) t2(h)',
    ],
    [
      'a new line within the thoughts',
      'Enter',
      [thought('1', 'a|b'), thought('1', 'c|'), thought('1', 'd')],
      't1(a) t1(|) t1(d)',
    ],
    ['a new line below the thoughts', 'Enter', [thought('1', 'a|b'), p('c|d')], 't1(a) p(|d)'],
    ['leave by an only line', 'Enter', [book('1', 'a'), thought('1', '|')], 'b1(a) t1() p(|)'],
    ['leave by the last line', 'Enter', [thought('1', 'a'), thought('1', '|')], 't1(a) p(|)'],
    ['on to the thoughts', 'Enter', [book('1', 'a'), book('1', '|'), thought('1', 'b')], 'b1(a) t1(|b)'],
    [
      'another line inside',
      'Enter',
      [thought('1', 'a'), thought('1', '|'), thought('1', 'b')],
      't1(a) t1() t1(|) t1(b)',
    ],
    [
      'right over a block',
      'ArrowRight',
      [thought('1', 'a|'), block('codeblock', 'x'), p('b')],
      't1(a) codeblock(x) p(|b)',
    ],
  ])('%s', async (_, key, blocks, expected) => {
    const view = open(...blocks);
    // The braces make the whole name one key, so Backspace is pressed and not typed letter by
    // letter; a single x works the same way.
    await userEvent.keyboard(`{${key}}`);
    // Throws if the edit left a document that the schema does not allow, which the printed string
    // alone might not show.
    view.state.doc.check();
    expect(lines(view)).toBe(expected);
  });
});

it('finds the parts of a group, and not those of its neighbour', () => {
  const view = open(book('1', 'A'), book('1', 'B'), thought('1', 'C'), book('2', 'D'));
  // A part runs from just inside its first line to just after its last one. The two book lines
  // fill 0 to 6, which gives 1 to 6, and the thought fills 6 to 9, which gives 7 to 9.
  const group = {
    bookFragment: { module: 'bookFragment', from: 1, to: 6 },
    userExperience: { module: 'userExperience', from: 7, to: 9 },
  };
  // The positions lie before the first line, in the second book line and at the end of the
  // thought; all must find the same group, without the line of passage 2 that begins at 9.
  for (const pos of [0, 4, 8]) expect(markerGroupFinder.groupsAt(pos, view.state.doc)).toEqual(group);
  expect(markerGroupFinder.subgroupBounds(4, view.state.doc)?.map(({ module }) => module)).toEqual([
    'bookFragment',
    'userExperience',
  ]);
});

it('takes what is pasted as lines of its own', () => {
  const view = open(thought('1', 'ab|cd'));
  // The list is sliced as a whole, closed at both ends. Its items must give up the list and become
  // lines: x ends the line before the caret, and y begins the line with the rest, both in passage
  // 1.
  const pasted = transformMarkerPaste(
    p()
      .type.schema.node('doc', null, [list('x', 'y')])
      .slice(0),
    view,
  );
  view.dispatch(view.state.tr.replaceSelection(pasted));
  expect(lines(view)).toBe('t1(abx) t1(y|cd)');
});

it('takes the pieces of one pasted line as one line', () => {
  const view = open(thought('1', 'a|b'));
  const { schema } = view.state;
  // Bare text nodes without a paragraph around them, kept apart only by the bold mark. They must
  // not be taken for two lines.
  const pieces = Fragment.from([schema.text('x'), schema.text('y', [schema.mark('bold')])]);
  view.dispatch(view.state.tr.replaceSelection(transformMarkerPaste(new Slice(pieces, 0, 0), view)));
  expect(lines(view)).toBe('t1(axy|b)');
});

it('leaves code below a thought what it is', async () => {
  const view = open(thought('1', 'a|'), block('codeblock', 'x\ny'));
  // Delete at the end of a line draws up the text below it, which would strip a code block of its
  // type and its line breaks.
  await userEvent.keyboard('{Delete}');
  expect(view.state.doc.lastChild?.type.name).toBe('codeblock');
});

// Both points lie beside the border between the two book lines, one at 90 percent of the first
// line's height and one at 10 percent of the second's. The target is therefore approached once
// from above and once from below.
test.each([
  ['lower left', 0, 0.02, 0.9],
  ['upper right', 1, 0.9, 0.1],
])('over the %s of a line, lines join the passage and other blocks are refused', (_, index, x, y) => {
  const view = open(book('1', 'a long line of text'), book('1', 'another long line'), p('end'));
  const { left, top, width, height } = view.dom.children[index].firstElementChild!.getBoundingClientRect();
  const event = new DragEvent('drop', { clientX: left + x * width, clientY: top + y * height });
  // A closed slice holding one complete block, as when a block is dragged as a whole.
  const whole = (node: Node) => new Slice(Fragment.from(node), 0, 0);
  expect(isMarkerDropBlocked(view, event, whole(block('callout', p('c'))))).toBe(true);
  // The empty drag record holds no reason to prevent the drop, so an object with a new slice is
  // expected here. A plain true would have no slice, and the check below would fail.
  const { slice } = handleMarkerDrop(view, event, whole(p('plain')), {}) as DropAnswer;
  expect(markerKind(slice?.content.firstChild)).toBe('bookFragment');
});

it('is drawn as one card, whose footer talks to the host', async () => {
  standingNote();
  // The spy records the messages and keeps them from reaching a host.
  const send = vi.spyOn(HostNotifier, 'send').mockImplementation(() => undefined as never);
  const view = open(book('1', 'A'), book('1', 'B'), thought('1', '|'), p('end'));
  // Lists for each paragraph only the classes that tell its place in the card, in a fixed order.
  const places = () =>
    Array.from(view.dom.children, ({ classList }) =>
      ['header', 'footer', 'bookClose', 'userClose'].filter(name => classList.contains(name)).join(' '),
    );
  // Polled because the classes are set after a short delay. The first book line opens the card,
  // the second closes the book text, the only thought closes both the thoughts and the card, and
  // the plain line gets nothing.
  await expect.poll(places).toEqual(['header', 'bookClose', 'footer userClose', '']);
  const placeholder = view.dom.querySelector('.experiencePlaceholder')!;
  expect(placeholder.classList).not.toContain('hidden');
  await userEvent.keyboard('C');
  expect(placeholder.classList).toContain('hidden');

  // The footer's component is loaded on demand, so its elements may appear later than the
  // paragraph.
  await expect.poll(() => view.dom.querySelector('.pageNum')).not.toBeNull();
  await userEvent.click(view.dom.querySelector('.pageNum')!);
  // The passage was built with a guid alone, so its page number is sent as an empty string.
  expect(send).toHaveBeenCalledWith('setpagenum', { pageNum: '', guid: '1' });
  await userEvent.click(view.dom.querySelector('.shareWrap')!);
  expect(send).toHaveBeenCalledWith(
    'tovrasilshare',
    expect.objectContaining({ bookText: 'A\nB', userText: 'C' }),
  );
  send.mockRestore();
});

it('shows the book above the note', async () => {
  const send = vi.spyOn(HostNotifier, 'send').mockImplementation(() => undefined as never);
  const view = open(p('a'));
  dispatchToStore(setBookCover({ title: 'T', author: 'A' }));
  // The cover data is in the store before the card is mounted, and the card is then awaited
  // because it need not be drawn at once.
  mountBookCover();
  const card = () => document.querySelector('vq-book-cover .book-cover-wrap');
  await expect.poll(card).toBeTruthy();
  expect(view.dom.previousElementSibling?.localName).toBe('vq-book-cover');
  expect(card()!.querySelectorAll('.book-msg-row')).toHaveLength(3);
  await userEvent.click(card()!.querySelector('.book-cover-button')!);
  expect(send).toHaveBeenCalledWith('showtovrasillist', {});
  // A note in the recycle bin keeps its cover, but the button that opens the list must disappear
  // from the mounted card.
  dispatchToStore(setBookCover({ inRecycleBin: true }));
  await expect.poll(() => card()!.querySelector('.book-cover-button')).toBeNull();
  // Unmounting takes the element out immediately, so the next check does not poll.
  unmountBookCover();
  expect(document.querySelector('vq-book-cover')).toBeNull();
  send.mockRestore();
});

it('invites to write over no line that has text, also once the line above it is gone', async () => {
  const view = open(book('1', 'A'), thought('1', '|'), thought('1', 'B'));
  const isHidden = () =>
    Array.from(view.dom.querySelectorAll('.experiencePlaceholder'), ({ classList }) =>
      classList.contains('hidden'),
    );
  // Deletes the empty first thought, which had carried the invitation. The line with B now comes
  // first, and its own placeholder must be hidden although it was not the first one before.
  await userEvent.keyboard('{Delete}');
  expect(lines(view)).toBe('b1(A) t1(|B)');
  // One entry means that one thought line is left, and the poll allows for the delayed refresh of
  // the invitations.
  await expect.poll(isHidden).toEqual([true]);
});
