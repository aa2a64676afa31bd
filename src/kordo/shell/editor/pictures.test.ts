/*
 * Opens a note with two pictures, aa and bb, among lines of text, and changes only bb: once by
 * dragging its corners, once through its menu and its link handler. Both tests compare what the
 * document then holds with what is expected, and check that aa is left alone. The note is set up
 * anew before each test and `view` is taken from the editor at that point, so the helpers read the
 * current state.
 */
import fc from 'fast-check';
import { undo } from 'prosemirror-history';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { imageExtras } from '../../media/images/imageMarks';
import { handleLinkChanged, imageMenu } from '../../media/images/imageMenu';
import { endPage, silenceConsole, startPage, vq } from '../testing/startPage';

const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')}`;
let view: EditorView;

beforeAll(() => startPage('mac'));
afterAll(endPage);
beforeEach(() => {
  silenceConsole();
  const picture = (hash: string) => `<vq-media hash="${hash}" type="image/svg+xml"/>`;
  const resource = { url: drawing, mime: 'image/svg+xml', state: 'loaded', metaexist: true };
  vq().setup({
    guid: 'g',
    title: 'T',
    vqml: `<vq-note>${picture('aa')}<div>text</div>${picture('bb')}<div>end</div></vq-note>`,
    resources: ['aa', 'bb'].map(hash => ({ hash, ...resource })),
    editable: true,
  } as any);
  vq().queryCommandValue('content');
  view = getEditorInstance()!.view;
});

const blockOf = (hash: string) => view.state.doc.children.find(({ attrs }) => attrs.hash === hash)!;
const boxOf = (hash: string) => view.dom.querySelector(`[data-resource-hash="${hash}"]`)!;
/**
 * The picture may be drawn later than the note, so its width is asked for again until it fits to
 * within half a pixel. While there is no image the width is undefined, which only means another
 * try.
 */
const drawn = (hash: string, width: number) =>
  expect.poll(() => boxOf(hash)?.querySelector('img')?.getBoundingClientRect().width).toBeCloseTo(width, 0);

// The two signs point from the corner into the picture, so that a drag by 80 narrows it at each
// corner: 200 - 80 = 120.
test.each([
  ['top left', 1, 1],
  ['top right', -1, 1],
  ['bottom left', 1, -1],
  ['bottom right', -1, -1],
])('a picture is as wide as its %s corner was dragged, and stays so', async (corner, right, down) => {
  await drawn('bb', 200);
  const drag = (by: number) => {
    const handle = boxOf('bb').querySelector(`.${corner.replace(' ', '.')}`)!;
    const frame = boxOf('bb').querySelector('.vq-media-image__size-frame')!.getBoundingClientRect();
    const x = corner.endsWith('left') ? frame.left + 4 : frame.right + 4;
    const y = corner.startsWith('top') ? frame.top + 4 : frame.bottom + 4;
    // The pointer goes half as far down as across, as the picture is 200 by 100.
    const event = (type: string, part: number, buttons = 1) =>
      new PointerEvent(type, {
        ...{ bubbles: true, cancelable: true, buttons },
        clientX: x + right * by * part,
        clientY: y + (down * by * part) / 2,
      });
    handle.dispatchEvent(event('pointerdown', 0));
    for (const part of [0.5, 1]) document.body.dispatchEvent(event('pointermove', part));
    window.dispatchEvent(event('pointerup', 1, 0));
  };
  const before = view.state.doc;
  drag(80);
  expect(blockOf('bb').attrs.width).toBe('116');
  await drawn('bb', 120);
  const resized = view.state.doc;
  expect([0, 1, 3].map(i => resized.child(i))).toEqual([0, 1, 3].map(i => before.child(i)));
  // A press and release without a move must not touch the document: `toBe` wants the very same
  // object, so an equal copy would fail too.
  drag(0);
  expect(view.state.doc).toBe(resized);
  // One undo takes back the whole drag, with both its moves. The comparison is by content, since
  // undoing makes a new document.
  undo(view.state, view.dispatch);
  expect(view.state.doc.eq(before)).toBe(true);
  await drawn('bb', 200);
});

const changes = ['left', 'center', 'right', 'a.test', 'b.test', '', 'javascript:alert(1)', 'a line above'];

test('a picture keeps what isn’t changed of its place, its link and the rest', () => {
  // Counted from the end: bb takes 1 place and the paragraph "end" takes 3 + 2, so bb begins 6
  // before it, however many lines are put in above.
  const pos = () => view.state.doc.content.size - 6;
  fc.assert(
    fc.property(fc.array(fc.constantFrom(...changes)), row => {
      // The runs share one note, so each sets the marks back before it starts.
      view.dispatch(view.state.tr.setNodeAttribute(pos(), 'marks', encodeURIComponent('{"content":"kept"}')));
      const known: { align?: string; link?: string; content: string } = { content: 'kept' };
      // The node is taken once and goes stale with the first change. A handler that built on its
      // marks would lose the earlier changes of the row.
      const shown = { view, node: blockOf('bb'), getPos: pos };
      for (const what of row) {
        if (what === 'a line above')
          view.dispatch(view.state.tr.insert(0, view.state.schema.nodes.p.create()));
        else if (['left', 'center', 'right'].includes(what)) {
          const item = imageMenu(shown, { id: 'link' }).find(({ id }) => id === what)!;
          item.action!();
          known.align = what === 'left' ? undefined : what;
        } else {
          handleLinkChanged(shown, what);
          // A refused link leaves the one before it in place, and an empty one takes it off.
          if (!what.startsWith('javascript')) known.link = what ? `http://${what}` : undefined;
        }
        expect(imageExtras(blockOf('bb').attrs.marks)).toEqual(known);
        expect(blockOf('aa').attrs.marks).toBeFalsy();
      }
    }),
    { numRuns: 30 },
  );
});
