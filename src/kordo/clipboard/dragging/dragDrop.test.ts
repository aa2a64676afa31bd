/*
 * Checks dragging and dropping in a real editor view in a browser, with the drag plugin and the
 * drop cursor plugin installed together. A test opens a note from a list of blocks, selects
 * something where it needs to, and drives a drag: two tests move the real mouse, others dispatch
 * DragEvents that share one DataTransfer from dragstart to drop. Results are read from the
 * document, often as the short text that shape gives, and from the bar, the body's classes or the
 * event. The view is a shared variable that open fills and afterEach takes down, so a test has to
 * call open.
 */
import { history, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ClipboardParser } from '../ClipboardParser';
import '../../../common/ui/tokens.css';
import { refuseStrayDrops } from '../../../common/dom/refuseStrayDrops';
import { platform } from '../../base/config/platform';
import { createSchema } from '../../base/schema/createSchema';
import { dragDropPlugin } from './dragDropPlugin';
import classes from './dragGhost.module.css';
import { buildDragImage } from './dragImages';
import { dragDropKey } from './dragState';
import { dropCursorPlugin } from './dropCursorPlugin';

const schema = createSchema();
const p = (text: string) => schema.node('p', null, text ? [schema.text(text)] : []);
const quote = (text: string) => schema.node('blockquote', null, [p(text)]);
const image = () => schema.node('image', { url: 'x', filename: 'a:b.png' });

let view: EditorView;
function open(content: Node[], plugins: Plugin[] = []) {
  const place = document.body.appendChild(document.createElement('div'));
  place.className = 'place';
  place.style.cssText = 'position: relative; font: 16px/24px sans-serif; width: 400px';
  const doc = schema.topNodeType.create(null, content);
  const state = EditorState.create({ doc, plugins: [...plugins, dragDropPlugin(), dropCursorPlugin()] });
  const picture = () => {
    const dom = document.createElement('figure');
    dom.style.cssText = 'height: 40px; margin: 0; background: silver';
    return { dom };
  };
  view = new EditorView(place, { state, nodeViews: { image: picture } });
  return view;
}
beforeEach(async () => {
  // The last test sets other platforms, so each test starts from web again.
  platform.init('web');
  await page.viewport(600, 500);
});
afterEach(() => {
  // Taken before destroy, which detaches the view's element from its parent.
  const place = view.dom.parentElement;
  view.destroy();
  place?.remove();
});

/**
 * A block without text appears by its type name, so an image reads as "image".
 */
const shape = () =>
  view.state.doc.content.content.map(node => node.textContent || node.type.name).join(' | ');
const select = (from: number, to = from) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
const block = (index: number) => view.dom.children[index] as HTMLElement;

/** A drag from outside, or one whose data a test looks at, with events of our own. */
function dragEvent(type: string, target: Element, data: DataTransfer, at?: { x: number; y: number }) {
  // Unless told otherwise the pointer is 5 pixels in from the left and at half height. The
  // coordinates matter, as the plugins find the position from them.
  const { left, top, height } = target.getBoundingClientRect();
  const clientX = at?.x ?? left + 5;
  const clientY = at?.y ?? top + height / 2;
  const event = new DragEvent(type, {
    bubbles: true,
    cancelable: true,
    clientX,
    clientY,
    dataTransfer: data,
  });
  target.dispatchEvent(event);
  return event;
}

describe('dragging with the mouse', () => {
  it('moves selected text in one step, which what is typed next doesn’t join', async () => {
    open([p('one two'), p('three')], [history()]);
    view.focus();
    // Positions 1 to 5 hold "one" and the space after it, which is why the result ends with a
    // space.
    select(1, 5);
    const dispatched = vi.fn();
    // Counts document changes alone: the move has to arrive as one transaction, not as a deletion
    // and an insertion.
    view.setProps({
      dispatchTransaction(tr) {
        if (tr.docChanged) dispatched(tr.getMeta('uiEvent'));
        view.updateState(view.state.apply(tr));
      },
    });
    await userEvent.dragAndDrop(block(0), block(1), {
      sourcePosition: { x: 10, y: 12 },
      targetPosition: { x: 200, y: 12 },
      // A leap is no drag to the framework.
      steps: 80,
    });
    expect(shape()).toBe('two | threeone ');
    expect(dispatched.mock.calls).toEqual([['drop']]);
    // Typed right after the drop, so the first undo must take back the exclamation mark alone and
    // the second the whole move.
    view.dispatch(view.state.tr.insertText('!'));
    undo(view.state, view.dispatch);
    expect(shape()).toBe('two | threeone ');
    undo(view.state, view.dispatch);
    expect(shape()).toBe('one two | three');
    expect(document.body.className).not.toContain('kordo-dragging');
  });

  it('moves an image that was not selected, not the selection', async () => {
    open([p('one'), image(), p('two')]);
    view.focus();
    select(2);
    await userEvent.dragAndDrop(block(1), block(2), { targetPosition: { x: 100, y: 22 } });
    expect(shape()).toBe('one | two | image');
    expect(view.state.selection).toBeInstanceOf(NodeSelection);
  });
});

it.each([
  [2, 'image | one | two'],
  [20, 'one | image | two'],
])('puts a block above or below text by where the pointer is', (y, expected) => {
  open([p('one'), p('two'), image()]);
  const data = new DataTransfer();
  dragEvent('dragstart', block(2), data);
  const { left, top } = block(0).getBoundingClientRect();
  const at = { x: left + 300, y: top + y };
  dragEvent('dragenter', block(0), data, at);
  dragEvent('dragover', block(0), data, at);
  // Measured before the drop, which ends the drag and takes the bar away.
  const cursor = document.querySelector(`.${classes.dropCursor}`)!.getBoundingClientRect();
  expect(cursor.top < top + 12).toBe(y < 12);
  dragEvent('drop', block(0), data, at);
  expect(shape()).toBe(expected);
});

describe('dragging from outside', () => {
  // No dragstart goes before these, so the view holds no slice and the data alone says what is
  // dropped.
  const outside = (html: string, text = '') => {
    const data = new DataTransfer();
    if (html) data.setData('text/html', html);
    if (text) data.setData('text/plain', text);
    return data;
  };

  it('takes HTML in without what could run in it, and plain text line by line', () => {
    open([p('one'), p('two')]);
    const ran = vi.fn();
    // An inline handler looks its names up on the global object, so the spy has to be there to be
    // called.
    Object.assign(globalThis, { ran });
    const first = dragEvent('drop', block(0), outside('<p>new<img src="x:" onerror="ran()"></p>'));
    expect(first.defaultPrevented).toBe(true);
    expect(shape()).toContain('new');
    dragEvent('drop', block(view.dom.childElementCount - 1), outside('', 'a\nb'));
    expect(view.state.doc.textContent).toContain('a');
    dragEvent('drop', block(0), outside('[_MORVELIN_MINDMAP_]<p>of a map</p>'));
    expect(view.state.doc.textContent).toMatch(/of a map/);
    expect(view.state.doc.textContent).not.toContain('[');
    // Throws if the drops left content that the schema doesn't allow.
    view.state.doc.check();
    expect(ran).not.toHaveBeenCalled();
  });

  it.each([
    ['http://a.test/a.png', 'one | img'],
    ['file:///a.png', 'one'],
  ])('takes the picture %s only if the page can show it', (src, expected) => {
    open([p('one')]);
    view.setProps({ clipboardParser: ClipboardParser.fromSchema(schema) });
    dragEvent('drop', block(0), outside(`<img src="${src}">`));
    expect(shape()).toBe(expected);
  });

  it('shows no cursor over a quote', () => {
    open([p('one'), quote('quoted')]);
    // The bar must be there first, or its absence over the quote would prove nothing.
    dragEvent('dragover', block(0), outside('<b>x</b>'));
    expect(document.querySelector(`.${classes.dropCursor}`)).not.toBeNull();
    dragEvent('dragover', block(1).firstElementChild!, outside('<b>x</b>'));
    expect(document.querySelector(`.${classes.dropCursor}`)).toBeNull();
    expect(dragDropKey.getState(view.state)?.preventingDrop).toBe(true);
  });

  it('leaves files to others, and never lets one replace the page', () => {
    refuseStrayDrops();
    open([p('one')]);
    const data = new DataTransfer();
    data.items.add(new File(['x'], 'a.png', { type: 'image/png' }));
    const event = dragEvent('drop', block(0), data);
    // A browser opens a dropped file in place of the page unless the event's default is prevented.
    expect(event.defaultPrevented).toBe(true);
    expect(shape()).toBe('one');
  });
});

describe('what plugins may say', () => {
  it('lets them refuse a place, asked once for each', () => {
    const handleDragOver = vi.fn(() => true);
    open([p('one'), p('two')], [new Plugin({ props: { handleDragOver } })]);
    select(1, 3);
    const data = new DataTransfer();
    dragEvent('dragstart', block(0), data);
    // The map of refusals is made at dragstart. From here two events at one point share an entry,
    // so the hook runs for the first alone.
    handleDragOver.mockClear();
    dragEvent('dragover', block(1), data);
    dragEvent('dragover', block(1), data);
    expect(handleDragOver).toHaveBeenCalledTimes(1);
    expect(document.querySelector(`.${classes.dropCursor}`)).toBeNull();
    expect(document.body.className).toContain('kordo-preventingDrop');
    dragEvent('dragend', block(0), data);
    expect(document.body.className).not.toContain('kordo-preventingDrop');
  });

  it('lets them choose the place and the content', () => {
    const handleDropEvent = () => ({ insertPos: 0, slice: schema.node('doc', null, [p('other')]).slice(0) });
    open([p('one'), p('two')], [new Plugin({ props: { handleDropEvent } })]);
    // The selected "on" is taken out of "one" and leaves "e", while the plugin's slice goes in at
    // 0 in its stead.
    select(1, 3);
    const data = new DataTransfer();
    dragEvent('dragstart', block(0), data);
    dragEvent('drop', block(1), data);
    expect(shape()).toBe('other | e | two');
  });
});

it('keeps the colour of text that is dragged as a copy', () => {
  const red = schema.text('red', [schema.mark('forecolor', { color: 'red' })]);
  open([schema.node('p', null, red), p('two')]);
  select(1, 4);
  const dataTransfer = new DataTransfer();
  const { left, top } = block(0).getBoundingClientRect();
  // The control key makes the drag a copy, and dragEvent can't set it, hence an event built by
  // hand.
  const start = { bubbles: true, ctrlKey: true, clientX: left + 9, clientY: top + 9, dataTransfer };
  block(0).dispatchEvent(new DragEvent('dragstart', start));
  dragEvent('drop', block(1), dataTransfer);
  expect(String(view.state.doc).match(/forecolor/g)).toHaveLength(2);
});

const thread = { id: 'thread' };

it.each([
  ['words', schema.node('p', null, schema.text('copied', [schema.mark('comment', thread)]))],
  ['a picture', schema.node('image', { filename: 'copied', comment: [thread] })],
])('leaves a comment on %s that one drags as a copy where it is', (_, commented) => {
  open([commented, p('two')]);
  if (commented.isTextblock) select(1, 7);
  const dataTransfer = new DataTransfer();
  const { left, top } = block(0).getBoundingClientRect();
  const start = { bubbles: true, ctrlKey: true, clientX: left + 9, clientY: top + 9, dataTransfer };
  block(0).dispatchEvent(new DragEvent('dragstart', start));
  dragEvent('drop', block(1), dataTransfer);
  // Counts in the serialised note: the content is there twice but the thread's id once, so just
  // one of the two carries the comment.
  const note = JSON.stringify(view.state.doc);
  expect([note.split('copied').length - 1, note.split('"thread"').length - 1]).toEqual([2, 1]);
});

it.each([
  ['a list', schema.node('ul', null, schema.node('li', null, p('one')))],
  ['a table', schema.node('table', null, schema.node('tr', null, schema.node('td', null, [p('one')])))],
])('gives %s that one drags as a copy names of its own, by which the page finds its parts', (_, source) => {
  open([source, p('two')]);
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
  const dataTransfer = new DataTransfer();
  const { left, top } = block(0).getBoundingClientRect();
  const start = { bubbles: true, ctrlKey: true, clientX: left + 9, clientY: top + 9, dataTransfer };
  block(0).dispatchEvent(new DragEvent('dragstart', start));
  dragEvent('drop', block(1), dataTransfer);
  const names: string[] = [];
  view.state.doc.descendants(({ attrs }) => {
    if (attrs.blockId) names.push(attrs.blockId);
  });
  // Two names, one for the source and one for the copy; a set of the same size shows that they
  // differ.
  expect([names.length, new Set(names).size]).toEqual([2, 2]);
});

it.each([
  ['a quote', quote('one two')],
  ['a cell', schema.node('table', null, schema.node('tr', null, schema.node('td', null, [p('one two')])))],
])('puts a word out of %s between the letters that it is dropped on', (_source, source) => {
  open([source, quote('three')]);
  // These blocks open and close with equally many tokens, so half of what isn't text is where the
  // text starts: (11 - 7) / 2 = 2 in the quote, (15 - 7) / 2 = 4 in the cell.
  const start = (source.nodeSize - 'one two'.length) / 2;
  select(start + 4, start + 7);
  const data = new DataTransfer();
  const range = document.createRange();
  const { node, offset } = view.domAtPos(start + 5);
  range.setStart(node, offset);
  const { left, top } = range.getBoundingClientRect();
  dragEvent('dragstart', block(0), data, { x: left + 1, y: top + 5 });
  // The second quote's text starts 2 after the quote itself, so 4 is behind "th", and "two" lands
  // in "three" as "thtworee".
  const at = view.coordsAtPos(source.nodeSize + 4);
  dragEvent('drop', block(1), data, { x: at.left, y: at.top + 5 });
  expect(shape()).toBe('one  | thtworee');
});

it('puts nothing back that was deleted while it was dragged', () => {
  open([p('one'), p('two'), image()]);
  const data = new DataTransfer();
  dragEvent('dragstart', block(2), data);
  // Two paragraphs of size 5 put the image at 10. Deleting it makes the plugin renew the drag,
  // which must not bring the old slice back.
  view.dispatch(view.state.tr.delete(10, 11));
  expect(shape()).toBe('one | two');
  dragEvent('drop', block(0), data);
  expect(shape()).toBe('one | two');
});

it.each<[string, () => void]>([
  ['words', () => select(2, 9)],
  ['a quote', () => view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)))],
])('takes along what others write in %s while one drags', (_, choose) => {
  open([quote('one two'), p('three'), p('four')]);
  choose();
  const data = new DataTransfer();
  dragEvent('dragstart', block(0), data);
  // Position 5 is behind "one", as the quote's text starts at 2. The edit lies inside what is
  // dragged, so the slice taken at dragstart is out of date unless it is renewed before the drop.
  view.dispatch(view.state.tr.insertText('NEW', 5));
  const { left, bottom } = block(2).getBoundingClientRect();
  dragEvent('drop', block(2), data, { x: left + 300, y: bottom - 2 });
  expect(view.state.doc.textContent).toBe('threefouroneNEW two');
});

it('leaves the note alone after a refused drop, so that no key replaces the selected block', () => {
  open([p('one'), image()], [new Plugin({ props: { handleDropEvent: () => true } } as object)]);
  const data = new DataTransfer();
  dragEvent('dragstart', block(1), data);
  dragEvent('drop', block(0), data);
  // Nothing in this test focuses the view, so a focus found now would come from the drop.
  expect(view.hasFocus()).toBe(false);
});

it('does nothing when the selection is dropped onto itself', () => {
  open([p('one two three')]);
  // All 13 letters and spaces are selected, and the drop comes at the point where the drag began,
  // inside them.
  select(1, 14);
  const data = new DataTransfer();
  dragEvent('dragstart', block(0), data, { x: 20, y: 12 });
  dragEvent('drop', block(0), data, { x: 20, y: 12 });
  expect(shape()).toBe('one two three');
});

it('offers a media file to the world outside', () => {
  open([image()]);
  const data = new DataTransfer();
  dragEvent('dragstart', block(0), data);
  // DownloadURL separates type, name and address with colons, so the one in the file name a:b.png
  // becomes a hyphen.
  expect(data.getData('DownloadURL')).toBe(
    `application/octet-stream:a-b.png:${new URL('x', document.baseURI)}`,
  );
});

it('carries up to six lines of text, or a picture of mixed content', () => {
  open([p(''), ...Array.from({ length: 7 }, (_, i) => p(`line ${i}`)), image()]);
  const event = new DragEvent('dragstart', { clientX: 10, clientY: 10 });
  // The content has size 59 and the image takes the last position, so an end at 57 covers the text
  // of all seven lines and not the image. The empty paragraph gives no row.
  select(1, view.state.doc.content.size - 2);
  const ghost = buildDragImage(view, event).element;
  expect([...ghost.children].map(row => row.textContent)).toEqual(
    [...Array(6).keys()].map(i => `line ${i}`).concat('…'),
  );
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1)));
  expect(buildDragImage(view, event).element.children).toHaveLength(3);
});

it.each([
  ['win', false],
  ['mac', true],
])('a picture that a browser drags comes as a file or as markup, not twice (%s)', (client, isWritten) => {
  open([p('one')]);
  platform.init(client);
  // The data holds a file and markup at once: win leaves the markup out, mac writes it.
  const data = new DataTransfer();
  data.setData('text/html', 'two');
  data.items.add(new File(['bytes'], 'b.png'));
  dragEvent('drop', block(0), data);
  expect(shape().includes('two')).toBe(isWritten);
});
