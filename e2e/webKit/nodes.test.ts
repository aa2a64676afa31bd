/** The app's tools, used on a node's text while Safari's engine still composes a word in it. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import type { MindMapNode } from '../../src/mindmap/base/tree/treeRecord';
import { builtPage } from '../browser.ts';
import { node, payloadOf, root, shape } from '../outline/outlinePage.ts';

/**
 * One window serves the whole file. Tests don't inherit a page from one another, because openOn
 * loads it anew at the start of each.
 */
let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
// The optional call matters when opening the window failed: browser is then still undefined, and
// closing it would throw a second error.
afterAll(() => browser?.close());

type Host = { VQ: Record<string, (...args: unknown[]) => string>; sent: string[] };

/**
 * The callback runs inside the page, so it can use nothing from this module: the command and its
 * values travel as arguments. The command's own result is dropped.
 */
const exec = (...call: unknown[]) =>
  browser.run((...given) => void (window as unknown as Host).VQ.execCommand(...given), ...call);

/**
 * Reads the map back as the host would get it: the content value is JSON whose value is HTML, and
 * the text of that note's center element is the tree, again as JSON. Formatting shows only here,
 * in a node's html, since saved reduces the tree to nested names such as Root(a b).
 */
const tree = () =>
  browser.run(() => {
    const { value } = JSON.parse((window as unknown as Host).VQ.queryCommandValue('content'));
    const note = new DOMParser().parseFromString(value, 'text/html');
    return JSON.parse(note.querySelector('center')!.textContent!);
  });
const saved = async () => shape(await tree());

/**
 * Node a always comes first, followed by the given nodes or, without any, by a plain b. Tests rely
 * on this order when they read children[1] for the node they write in.
 */
async function openOn(platform: string, outlineModeEnabled: boolean, nodes: MindMapNode[]): Promise<void> {
  await browser.goto(builtPage('mindmap/index'));
  await browser.run(
    payload => {
      // The event list and the host object have to exist before setup runs, or the contentLoaded
      // event awaited below could be missed.
      const sent: string[] = [];
      Object.assign(window, { sent, noteEditor: { handlePageEvent: (name: string) => sent.push(name) } });
      (window as unknown as Host).VQ.setup(payload);
    },
    payloadOf(root(node('a'), ...(nodes.length ? nodes : [node('b')])), platform, {}, { outlineModeEnabled }),
  );
  const isLoaded = () => browser.run(() => (window as unknown as Host).sent.includes('contentLoaded'));
  await expect.poll(isLoaded).toBe(true);
}
const open = (outlineModeEnabled: boolean, ...nodes: MindMapNode[]) =>
  openOn('mac', outlineModeEnabled, nodes);

/** Presses the node's text as often as it takes to write there. */
async function write(id: string, isOutline: boolean): Promise<void> {
  // Aims 12 pixels inside the right edge of the text, at half its height. Outline rows are found
  // by their id attribute, map nodes by a class that contains the id.
  const [x, y] = await browser.run(
    selector => {
      const { right, top, height } = document.querySelector(selector)!.getBoundingClientRect();
      return [right - 12, top + height / 2];
    },
    isOutline ? `[id="${id}"] .outline__text` : `.node--${id} .node__content-text`,
  );
  // An outline row opens at one press, a map node needs two. Keys sent before the focus is in an
  // editable element would be lost, hence the wait. End then puts the caret behind the line's last
  // letter, wherever the press landed.
  await browser.point(x, y, isOutline ? 1 : 2);
  const isOpen = () => browser.run(() => (document.activeElement as HTMLElement).isContentEditable);
  await expect.poll(isOpen).toBe(true);
  await browser.press('End');
}

/**
 * Starts the entry of a character by its hexadecimal code and leaves it open, so the text shows
 * u4f60 for now. Only an Enter afterwards turns it into 你, which is U+4F60.
 */
const compose = ['Control+Shift+u', '"4f60"'];

// The fourth column is the tree right after the command, the fifth after further typing. With
// increaseindent, b becomes a child of a and keeps its unfinished u4f60. With undo the unfinished
// word goes, and with addchildnode the typing replaces the new node's name instead of extending b.
test.each([
  ['outline', 'increaseindent', '', 'Root(a(bu4f60))', 'Root(a(bu4f60!你?))'],
  ['outline', 'editnodemark', '{"format":"bold"}', 'Root(a bu4f60)', 'Root(a bu4f60!你?)'],
  ['map', 'addchildnode', '', 'Root(a bu4f60(New Node))', 'Root(a bu4f60(!你?))'],
  ['map', 'zoomin', '', 'Root(a bu4f60)', 'Root(a bu4f60!你?)'],
  ['map', 'undo', '', 'Root(a b)', 'Root(a b!你?)'],
  ['map', 'navigateto', 'b', 'Root(a bu4f60)', 'Root(a bu4f60!你?)'],
])('in the %s, "%s" loses neither that word nor the next', async (view, command, value, then, end) => {
  await open(view === 'outline');
  await write('b', view === 'outline');
  await browser.press(...compose);
  await exec(command, value);
  await expect.poll(saved).toBe(then);
  // The exclamation mark comes straight after the command, where a composition left half open
  // would swallow or double letters. A second word is then composed and finished, and the question
  // mark shows that plain typing still works behind it: bu4f60 becomes bu4f60!你?.
  await browser.press('"!"', ...compose, 'Enter', '"?"');
  await expect.poll(saved).toBe(end);
});

test.each([
  ['加粗', '<strong>'],
  ['H1', '<h1'],
])("in the outline, “%s” of a row's menu loses neither that word nor the next", async (name, tag) => {
  await open(true);
  await write('b', true);
  await browser.press(...compose);
  // By clicks alone: an input method may end its word at a press, and needn’t.
  for (const button of ['.outline__node-menu-entrance', `.outline__node-menu [aria-label="${name}"]`])
    await browser.run(selector => document.querySelector<HTMLElement>(selector)!.click(), button);
  // Waiting for the tag in b's html makes sure that the format has arrived, so the text can be
  // read once without polling on the next line.
  await expect.poll(async () => (await tree()).children[1].html).toContain(tag);
  expect(await saved()).toBe('Root(a bu4f60)');
  await browser.press('"!"', ...compose, 'Enter', '"?"');
  // After the menu the caret stands at the start of the row, so the new letters come before the
  // word: !你? and then bu4f60.
  await expect.poll(saved).toBe('Root(a !你?bu4f60)');
});

test.each(['outline', 'map'])(
  'in the %s, a text that the host closes leaves the next word whole',
  async view => {
    const isOutline = view === 'outline';
    await open(isOutline);
    await write('b', isOutline);
    await browser.press(...compose);
    // The command closes b in the middle of its word. The unfinished letters must already be in
    // the saved tree, and the composition begun in b must not leak into a, which is written next.
    await exec('cancelediting');
    expect(await saved()).toBe('Root(a bu4f60)');
    await write('a', isOutline);
    await browser.press('"!"', ...compose, 'Enter', '"?"');
    await expect.poll(saved).toBe('Root(a!你? bu4f60)');
  },
);

test.each(['outline', 'map'])(
  'in the %s, who composes a word writes on behind it once the app has taken its snapshot',
  async view => {
    await open(view === 'outline');
    await write('b', view === 'outline');
    await browser.press(...compose);
    // The snapshot is taken while the word is still open. The 1 typed next has to land directly
    // behind u4f60, which gives bu4f601 before the exclamation mark.
    await exec('snapshotStart', { title: '' });
    await exec('snapshotFinish');
    await browser.press('"1!"', ...compose, 'Enter', '"?"');
    await expect.poll(saved).toBe('Root(a bu4f601!你?)');
  },
);

test.each(['increaseindent', 'undo'])(
  'on an iPad, Backspace deletes the last letter right after the app’s "%s"',
  async command => {
    // The row holds bc and gets a d, so bcd stands there when the command runs. Undo alone would
    // remove the d, so redo brings it back, and in both cases Backspace has to take exactly that
    // letter.
    await openOn('ios', true, [node('b', { name: 'bc' })]);
    await write('b', true);
    await browser.press('"d"');
    await exec(command);
    if (command === 'undo') await exec('redo');
    await browser.press('Backspace');
    // Accepts the row as a child of a, Root(a(bc)), and as its sibling, Root(a bc), because only
    // one of the two commands indents.
    await expect.poll(saved).toMatch(/^Root\(a[ (]bc\)+$/);
  },
);

test('a word that the keyboard corrects after its space keeps its format, and the next letter its place', async () => {
  await open(true, node('b', { name: 'b teh', html: '<p>b <strong>teh</strong></p>' }));
  await write('b', true);
  await browser.press('" "');
  await browser.run(() => {
    // Imitates the keyboard's correction. The range covers offsets 0 to 3, just teh, and leaves
    // out the space typed before. The new word and the range are set on the event itself, where a
    // beforeinput handler looks for them.
    const word = document.activeElement!.querySelector('strong [data-slate-string]')!.firstChild!;
    const range = { startContainer: word, startOffset: 0, endContainer: word, endOffset: 3 };
    const event = new InputEvent('beforeinput', {
      inputType: 'insertReplacementText',
      bubbles: true,
      cancelable: true,
    });
    Object.defineProperty(event, 'dataTransfer', { value: new DataTransfer() });
    event.dataTransfer!.setData('text/plain', 'the');
    event.getTargetRanges = () => [new StaticRange(range)];
    word.parentElement!.dispatchEvent(event);
  });
  await browser.press('"x"');
  // The bold element has to hold the corrected word, the space and the x in this order. A caret
  // that stayed at its old place or jumped would put the x elsewhere.
  await expect.poll(async () => (await tree()).children[1].html).toMatch('b <strong>the x</strong>');
});

// In the first case x is typed and deleted again at the start of a, and ArrowDown must still reach
// b. In the second, bold is switched on with nothing selected, then Shift+ArrowLeft selects the a,
// which the exclamation mark replaces.
test.each([
  [
    'a deletion at its start leads to the next text',
    ['Home', '"x"', 'Backspace', 'ArrowDown', '"!"'],
    'a b!',
  ],
  ['a chosen format selects the letter beside the caret', ['Control+b', 'Shift+ArrowLeft', '"!"'], '! b'],
])('an arrow key after %s', async (_, keys, expected) => {
  await open(true);
  await write('a', true);
  await browser.press(...keys);
  await expect.poll(saved).toBe(`Root(${expected})`);
});

test('letters that come over a part of the text behind a bold word all stay', async () => {
  await open(true, node('b', { name: 'boldend', html: '<p><strong>bold</strong>end</p>' }));
  await write('b', true);
  // Four steps from the start lead behind bold, and two more with Shift select en. The x replaces
  // that selection, y and z must follow it, and d remains: xyzd, outside the bold element.
  const behindBold = ['Home', ...Array(4).fill('ArrowRight')];
  await browser.press(...behindBold, 'Shift+ArrowRight', 'Shift+ArrowRight', '"xyz"');
  await expect.poll(async () => (await tree()).children[1].html).toMatch('bold</strong>xyzd');
});

test('in the outline, who deletes the word before a text’s start joins it to the one above', async () => {
  await open(true);
  await write('b', true);
  // With no word left before the caret, the deletion merges b into a. The exclamation mark shows
  // that the caret stays at the seam: a!b.
  await browser.press('Home', 'Control+Backspace', '"!"');
  await expect.poll(saved).toBe('Root(a!b)');
});

test('in the map, Backspace deletes at the caret that an arrow key has just moved', async () => {
  await open(false, node('b', { name: 'up down', html: '<p>up</p><p>down</p>' }));
  await write('b', false);
  // ArrowDown goes from the first paragraph to the start of the second, where Backspace joins the
  // two. Had the caret's move not been noticed yet, the deletion would happen in the first
  // paragraph.
  await browser.press('Control+Home', 'ArrowDown', 'Backspace', '"!"');
  await expect.poll(saved).toBe('Root(a up!down)');
});

test('in the outline, the next letter comes at the caret when somebody else moves the line past another', async () => {
  await open(true);
  await write('a', true);
  await browser.press('"bc"', 'ArrowLeft');
  // The incoming tree swaps the rows and still has a without the letters just typed. The result
  // must take over the new order, keep abc and leave the caret between b and c.
  const { vqml } = payloadOf(root(node('b'), node('a'))).rte;
  await exec('content', JSON.stringify({ content: vqml }));
  await browser.press('"!"');
  await expect.poll(saved).toBe('Root(b ab!c)');
});

test('in the outline, undo leads back to the row that it changes, and a gesture for undo takes the latest step', async () => {
  await open(true);
  await write('a', true);
  await browser.press('"x"');
  await write('b', true);
  // The last change is the x in a, while b is open for writing. Undo removes it and moves the
  // caret to a, so the y lands there and not in b.
  await exec('undo');
  await browser.press('"y"');
  await expect.poll(saved).toBe('Root(ay b)');

  await exec('createlink', { type: 'external', url: 'https://a.b/' });
  const link = async () => (await tree()).children[0].relatedUrl?.url;
  expect(await link()).toBe('https://a.b/');
  // The browser's own undo command plays the gesture. It must take back the link, the latest step,
  // and leave the text ay alone.
  await browser.run(() => document.execCommand('undo'));
  expect(await link()).toBeUndefined();
  expect(await saved()).toBe('Root(ay b)');
});

test('in a long outline, the rows stay where one presses and writes while a picture is taken', async () => {
  // Names repeat two words 0 to 54 times, so the rows differ in height, and a wrongly estimated
  // height would shift what lies below.
  const rows = Array.from({ length: 300 }, (_, i) =>
    node(`row${i}`, { name: 'many words '.repeat((i % 7) * 9) }),
  );
  await open(true, ...rows);
  const isSame = () =>
    browser.run(async () => {
      scrollTo(0, document.documentElement.scrollHeight * 0.7);
      const pressed = () => document.elementFromPoint(innerWidth / 2, 300)?.closest('.outline__node')?.id;
      const before = pressed();
      const { prototype } = XMLSerializer;
      const { serializeToString } = prototype;
      const drawn = new Promise(resolve => {
        // The page is looked at in the middle of the export, when it is serialized for the
        // picture. A plain function keeps the serializer as this for the original method, which is
        // put back afterwards.
        prototype.serializeToString = function (page) {
          resolve(pressed());
          return serializeToString.call(this, page);
        };
      });
      (window as unknown as Host).VQ.execCommand('exportimage');
      const during = await drawn;
      prototype.serializeToString = serializeToString;
      // Checking the id's first letters as well makes sure that a row was hit at all. Two misses
      // would be equal too, both being undefined.
      return [before?.slice(0, 3), during === before];
    });
  expect(await isSame()).toEqual(['row', true]);

  const [x] = await browser.run(() => [innerWidth / 2]);
  await browser.point(x, 300);
  const isWritten = () =>
    browser.run(() => {
      const { isContentEditable } = document.activeElement as HTMLElement;
      const { top } = document.activeElement!.getBoundingClientRect();
      return isContentEditable && top > 0 && top < innerHeight;
    });
  await expect.poll(isWritten).toBe(true);
  // Both snapshot commands run in one go, and the row must afterwards still be editable and on
  // screen.
  await browser.run(() => {
    const { VQ } = window as unknown as Host;
    VQ.execCommand('snapshotStart', { title: 'T' });
    VQ.execCommand('snapshotFinish');
  });
  expect(await isWritten()).toBe(true);
});

test('in a long outline, the rows stay where they are once one has scrolled there', async () => {
  const name = 'a row of several lines '.repeat(12);
  const rows = Array.from({ length: 200 }, (_, i) =>
    node(`r${i}`, { name, children: [node(`c${i}`, { name })] }),
  );
  await open(true, ...rows);
  const places = await browser.run(async () => {
    const row = document.getElementById('r100')!;
    row.scrollIntoView({ block: 'center' });
    const seen: number[] = [];
    // The first reading comes right after the scroll, the others after a frame each, so rows that
    // get measured late and push this one away would give a second value.
    for (let i = 0; i < 4; i++) {
      seen.push(Math.round(row.getBoundingClientRect().top));
      await new Promise(requestAnimationFrame);
    }
    return seen;
  });
  expect(new Set(places).size).toBe(1);
});
