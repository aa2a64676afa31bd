/*
 * Runs the picture features in a real browser editor, from click to saved note, with a mock in the
 * host's place. Each test starts its own editor through open(), acts by user events, pointer
 * events or host commands, and checks the saved markup, the selection or the calls to the host.
 * The editor and the mock are shared variables, so afterEach must clean up one and clear the other
 * before the next test. Effects that arrive later are polled for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { closeFullSize, openFullSize } from '../../base/editor/fullSize';
import { store } from '../../base/store/pageStore';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { addFullSizeOwner } from './FullSize';
import { presentImageContextMenu } from './imageMenu';
import { getSelectedImage } from './imageSelection';
import { requestOpen } from './preview';

/**
 * A data URL loads without a network and gives the picture a known natural size, on which the
 * expected widths depend.
 */
function draw(width: number, height: number, colour: string): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  return canvas.toDataURL();
}

let editor: Editor;
const notify = vi.fn();
afterEach(() => {
  editor?.cleanup();
  notify.mockClear();
});

/**
 * Starts an editor on the content and returns its media elements in document order, file tiles
 * included. The rte argument is spread last and replaces whole keys: a resourceConfig of {} loses
 * openLinkNotifications instead of being merged.
 */
const open = async (content: string, client = 'generic', rte: object = {}) => {
  // Both ways of calling the host end in the same mock, so a test needn't know which one the code
  // uses.
  Object.assign(globalThis, { VQ: { notify, notifyAsync: notify } });
  // A fresh container keeps handles left by an earlier test from being found by querySelector.
  document.getElementById('vq-tools')?.remove();
  const tools = document.createElement('vq-tools');
  tools.id = 'vq-tools';
  document.body.append(tools);
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    env: { client, isWKWebview: client === 'mac' },
    rte: {
      resources: {
        a1: { hash: 'a1', mime: 'image/png', url: draw(200, 100, 'green') },
        b2: { hash: 'b2', mime: 'image/png', url: draw(100, 100, 'blue') },
        c3: { hash: 'c3', mime: 'application/pdf', url: 'c.pdf', filename: 'c.pdf' },
      },
      imageConfig: { resize: true, preview: true, annotate: true },
      resourceConfig: { openLinkNotifications: true },
      ...rte,
    },
  });
  // Sizes are right only after loading. A picture that failed also counts as complete, so a broken
  // one doesn't hang the test.
  await expect
    .poll(() => [...editor.field.querySelectorAll('img')].every(image => image.complete))
    .toBe(true);
  return [...editor.field.querySelectorAll<HTMLImageElement>('.vq-media')];
};
const media = (hash: string) => `<vq-media hash="${hash}" type="image/png"/>`;

/**
 * Press and release both carry the offset of 6, so the net movement is exactly x and y. The
 * callback runs between move and release, which lets a test have the host step in during the
 * gesture.
 */
const drag = async (element: Element, x: number, y: number, meanwhile = () => {}) => {
  const { left, top } = element.getBoundingClientRect();
  const send = (target: EventTarget, type: string, clientX: number, clientY: number) =>
    target.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, clientX, clientY, button: 0 }),
    );
  send(element, 'pointerdown', left + 6, top + 6);
  send(window, 'pointermove', left + 6 + x, top + 6 + y);
  meanwhile();
  send(window, 'pointerup', left + 6 + x, top + 6 + y);
};

test('a picture is selected, resized by its corner, and saved so', async () => {
  const [image] = await open(`<div>text ${media('a1')}</div>`);
  await userEvent.click(image);
  expect(getSelectedImage()).toBe(image);
  const handle = document.querySelector<HTMLElement>('.vq-imageresizer-trigger')!;
  expect(handle.style.display).toBe('block');
  // The picture is 200 wide, so 100 to the left leaves 100. No height is saved, since it follows
  // from the width.
  await drag(handle, -100, -50);
  expect(savedContent(editor)).toBe('<div>text <vq-media hash="a1" type="image/png" width="100" /></div>');
  // Dragging far past the left edge stops at a smallest width rather than reaching zero or less.
  // One undo then returns to 100, so each drag is a step of its own.
  await drag(handle, -500, -250);
  expect(image.getAttribute('width')).toBe('54');
  editor.execCommand('undo');
  expect(editor.field.querySelector('img')!.getAttribute('width')).toBe('100');
  // Moving the caret away drops the selection through the native selection change, which comes
  // later; hence the poll.
  placeCaret(editor, 'text');
  await expect.poll(getSelectedImage).toBeNull();
  expect(handle.style.display).toBe('none');
});

test.each([
  ['makes the note read-only', () => editor.execCommand('active', false)],
  ['replaces the note', () => editor.execCommand('content', '<vq-note><div>other</div></vq-note>')],
])('a picture can be resized no more once the host %s', async (_, act) => {
  const [image] = await open(`<div>text ${media('a1')}</div>`);
  await userEvent.click(image);
  const handle = document.querySelector<HTMLElement>('.vq-imageresizer-trigger')!;
  // The host acts after the move but before the release, so the release must no longer write a
  // width.
  await drag(handle, -100, -50, act);
  expect(image.hasAttribute('width')).toBe(false);
  expect(getSelectedImage()).toBeNull();
  expect(handle.style.display).toBe('none');
});

// Opening and closing are both a request and an answer: the editor notifies the host, and the host
// replies with a fullsize command. The return value tells whether the command was accepted.
test('the host lends the whole screen for the pictures', async () => {
  const [, second] = await open(`<div>${media('a1')}</div><div>${media('b2')}</div>`);
  await userEvent.click(second);
  await userEvent.keyboard(' ');
  expect(notify).toHaveBeenCalledWith('fullsize', expect.objectContaining({ action: 'open', hash: 'b2' }));
  const bounds = { top: 0, left: 0, width: 300, height: 200 };
  // Without bounds there is no room to show the picture in, so the command is refused.
  expect(editor.execCommand('fullsize', { action: 'open' })).toBe(false);
  expect(editor.execCommand('fullsize', { action: 'open', bounds })).toBe(true);
  await expect
    .poll(() => document.querySelector('img[data-item]')?.getAttribute('src'))
    .toBe(second.getAttribute('src'));
  expect(editor.readOnly).toBe(true);
  // The host can't close while the picture is still shown. Escape makes the editor ask for it, and
  // after that the same command succeeds.
  expect(editor.execCommand('fullsize', { action: 'close' })).toBe(false);
  await userEvent.keyboard('{Escape}');
  await expect
    .poll(() => notify.mock.calls)
    .toContainEqual(['fullsize', { action: 'close', sender: 'preview' }]);
  expect(editor.execCommand('fullsize', { action: 'close' })).toBe(true);
  await expect.poll(() => document.querySelector('img[data-item]')).toBeNull();
  await expect.poll(() => editor.readOnly).toBe(false);
  // Styles put on the field for the full-size view must not stay behind.
  expect(editor.field.getAttribute('style') || '').toBe('');
});

test('a file that comes while a picture has the whole screen is in the note', async () => {
  const [image] = await open(`<div>${media('a1')}</div><div>b</div>`);
  await userEvent.click(image);
  requestOpen(editor, image);
  editor.execCommand('fullsize', { action: 'open', bounds: { top: 0, left: 0, width: 300, height: 200 } });
  const file = { hash: 'c3', mime: 'application/pdf', url: 'c.pdf', filename: 'c.pdf' };
  // The note is read-only for the user during full size, yet the host's insertion is accepted and
  // lands right after the picture, before the second block.
  expect(editor.execCommand('resources', { action: 'insert', ...file })).toBe(true);
  expect(savedContent(editor)).toMatch(
    /^<div><vq-media hash="a1"[^>]*><vq-media hash="c3"[^>]*><\/div><div>b/,
  );
});

test('on the Mac the host shows a picture by itself, and takes back the screen that it lent for something else', async () => {
  const [image] = await open(`<div>${media('a1')}</div>`, 'mac');
  requestOpen(editor, image);
  expect(notify).toHaveBeenLastCalledWith('attachmentPreview', expect.objectContaining({ hash: 'a1' }));
  // The picture's preview lies with the host, so the editor goes on taking commands such as this
  // one.
  expect(editor.execCommand('zoomscale', 1.5), 'zoom meanwhile').toBe(true);
  // A second owner takes the screen, and its name must come back as the sender of the close
  // request.
  addFullSizeOwner('archive', { fullsizeOpened: () => true, fullsizeClosed() {} });
  openFullSize(editor, 'archive');
  editor.execCommand('fullsize', { action: 'open', bounds: { top: 0, left: 0, width: 300, height: 200 } });
  expect(editor.readOnly).toBe(true);
  closeFullSize(editor, 'archive');
  expect(notify).toHaveBeenLastCalledWith('fullsize', { action: 'close', sender: 'archive' });
  expect(editor.execCommand('fullsize', { action: 'close' })).toBe(true);
  await expect.poll(() => editor.readOnly).toBe(false);
});

test('a menu that is still open when the note becomes read-only leaves the picture as it is', async () => {
  // The width of 50 differs from the natural 200, so the reset has something to change.
  const [image] = await open(`<div>${media('a1').replace('/>', ' width="50px"/>')}</div>`);
  const before = savedContent(editor);
  // Calls the actions directly, whether or not their items are enabled. The divider has no action,
  // and that of Open may be undefined.
  const pressAll = () => {
    for (const { items } of Object.values(store.getState().menu.menus))
      for (const item of items) if ('action' in item && item.label !== 'Full Screen') item.action?.();
  };
  presentImageContextMenu(image, editor, { x: 0, y: 0 });
  editor.execCommand('active', false);
  pressAll();
  expect(savedContent(editor)).toBe(before);
  editor.execCommand('active', true);
  // The same menu changes the note now, which shows that the first round was stopped by the
  // read-only state and not by an action that does nothing.
  pressAll();
  expect(savedContent(editor)).not.toBe(before);
});

test('a note that the host makes read-only behind the pictures stays so', async () => {
  const [image] = await open(`<div>${media('a1')}</div>`);
  requestOpen(editor, image);
  editor.execCommand('fullsize', { action: 'open', bounds: { top: 0, left: 0, width: 300, height: 200 } });
  // Read-only is set a second time, by the host, while full size already imposes it. Leaving full
  // size must lift its own lock and keep the host's.
  editor.execCommand('active', false);
  closeFullSize(editor, 'preview');
  expect(editor.execCommand('fullsize', { action: 'close' })).toBe(true);
  await expect.poll(() => document.body.classList.contains('fullsize')).toBe(false);
  expect(editor.readOnly).toBe(true);
});

// With a threshold of 20 on a picture 200 wide, 10 is below 20 and 190 is above 180, so both place
// the caret; 100 opens.
test.each([
  [10, 'before'],
  [190, 'after'],
  [100, 'open'],
])('a tap at %i of a picture on a phone: %s', async (x, expected) => {
  const [image] = await open(`<div>a${media('a1')}b</div>`, 'ios', { smartMarginThreshold: 20 });
  const heard = vi.fn();
  editor.on('linkclick', heard);
  await userEvent.click(image, { position: { x, y: 50 } });
  expect(heard).toHaveBeenCalledTimes(expected === 'open' ? 1 : 0);
  if (expected === 'open') return;
  await expect
    .poll(() => {
      // comparePoint gives 1 when the picture comes after the caret and -1 when it comes before.
      // The caret is set in a later task, so this is polled.
      const caret = editor.getRange();
      return caret?.collapsed && caret.comparePoint(image, 0);
    })
    .toBe(expected === 'before' ? 1 : -1);
  await userEvent.keyboard('!');
  expect(image.previousSibling?.textContent).toBe(expected === 'before' ? 'a!' : 'a');
});

test.each([
  ['mac', 235, 'previewResource'],
  ['mac', 260, 'openLink'],
  ['mac', 198, 'annotate'],
  ['generic', 60, 'linkclick'],
  ['android', 312, 'showOptions'],
])('a click on a file on %s at %i: %s', async (client, x, expected) => {
  const [tile] = await open('<div><vq-media hash="c3" type="application/pdf"/></div>', client);
  // The editor's own event is recorded in the same mock as the host's calls, so one list of names
  // serves all the rows.
  editor.on('linkclick', () => notify('linkclick'));
  await userEvent.click(tile, { position: { x, y: 30 } });
  expect(notify.mock.calls.map(([name]) => name)).toContain(expected);
});

test.each(['zip', 'pdf'])('the key after a click on a %s file is meant for the file', async kind => {
  const [tile] = await open(`<div>ab</div><div><vq-media hash="d4" type="application/${kind}"/></div>`);
  editor.field.focus();
  placeCaret(editor, 'ab');
  await userEvent.click(tile);
  // The first press selects it.
  await userEvent.keyboard('{Backspace}{Backspace}');
  // The text where the caret was placed before the click stays whole, and the emptied block keeps
  // a line break.
  expect(savedContent(editor)).toBe('<div>ab</div><div><br /></div>');
});

// An img from a web page isn't a resource of the note, so open() returns nothing for it and the
// test looks it up itself. Backspace must delete the picture, not the b at the old caret.
test.each(['generic', 'ios'])(
  'Backspace after a press on a web page’s picture deletes that (%s)',
  async client => {
    await open(`<div>ab</div><div>c<img src="${draw(50, 50, 'red')}" /></div>`, client);
    editor.field.focus();
    placeCaret(editor, 'ab');
    await userEvent.click(editor.field.querySelector('img')!);
    await userEvent.keyboard('{Backspace}');
    expect(savedContent(editor)).toBe('<div>ab</div><div>c</div>');
    editor.execCommand('undo');
    expect(savedContent(editor)).toContain('c<img');
  },
);

test('a tap on a file on Android needs no setting', async () => {
  const [tile] = await open('<div><vq-media hash="c3" type="application/pdf"/></div>', 'android', {
    resourceConfig: {},
  });
  const heard = vi.fn();
  editor.on('linkclick', heard);
  await userEvent.click(tile, { position: { x: 100, y: 30 } });
  expect(heard).toHaveBeenCalledOnce();
});

// At a zoom of 1.5, 60 window pixels are 40 in the note, so 160 becomes 120. The stored height of
// 80 goes, as it would distort the picture.
test('a resized picture keeps its shape in the note, at any zoom, and that is a step of its own', async () => {
  const stored =
    '<div>a</div><div><vq-media hash="a1" type="image/png" width="160" height="80" /></div><div>c</div>';
  const [image] = await open(stored);
  editor.execCommand('zoomscale', 1.5);
  editor.field.focus();
  placeCaret(editor, 'a');
  await userEvent.keyboard('b');
  await userEvent.click(image);
  await drag(document.querySelector('.vq-imageresizer-trigger')!, -60, -30);
  const written = stored.replace('a<', 'ab<');
  expect(savedContent(editor)).toBe(written.replace('width="160" height="80"', 'width="120"'));
  // One undo takes back the resize alone: the typed b stays, and both stored sizes return.
  editor.execCommand('undo');
  expect(savedContent(editor), 'undone').toBe(written);
});
