/** Each editor in Safari's engine, with real keys: what it makes of them, and what its host then saves. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';

let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
afterAll(() => browser?.close());

interface Host {
  VQ: Record<string, (...args: unknown[]) => any>;
  paste(): void;
  uncaught: string[];
}

/** What an app does on a Mac: it owns the clipboard. */
function actAsHost(): void {
  const host = window as unknown as Host;
  let clipboard = { html: '', plain: '' };
  let isCutByHost = false;
  const paste = () => {
    const { html, plain } = clipboard;
    const values = [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ];
    host.VQ.execCommand('paste', { values, html, plaintext: plain });
  };
  const cut = () => {
    clipboard = JSON.parse(host.VQ.execCommand('cut'));
    isCutByHost = true;
  };
  const answers: Record<string, () => void> = { cut, pasteRequested: paste };
  const readClipboard = ({ clipboardData }: ClipboardEvent) => {
    const [html, plain] = ['text/html', 'text/plain'].map(type => clipboardData!.getData(type));
    if (!isCutByHost) clipboard = { html, plain };
  };
  addEventListener('paste', readClipboard, true);
  const uncaught: string[] = [];
  addEventListener('error', ({ message }) => uncaught.push(message));
  addEventListener('unhandledrejection', ({ reason }) => uncaught.push(String(reason)));
  const noteEditor = {
    handlePageEvent: (name: string) => answers[name] && setTimeout(answers[name]),
    onWebViewLoaded() {},
    onMindmapViewLoaded() {},
  };
  Object.assign(window, { noteEditor, paste, uncaught });
}

/** The lines of the note, or the names of the nodes, as a save has them; no list if it fails. */
const saved = () =>
  browser.run(() => {
    const { success, value } = JSON.parse((window as unknown as Host).VQ.queryCommandValue('content'));
    if (!success) return value;
    const note = new DOMParser().parseFromString(value, 'text/html').querySelector('vq-note')!;
    const namesOf = ({ name, children = [] }: any): string[] => [name, ...children.flatMap(namesOf)];
    const tree = note.querySelector('center');
    return tree
      ? namesOf(JSON.parse(tree.textContent!)).slice(1)
      : Array.from(note.children, line => line.textContent);
  }) as Promise<string[]>;

/** Where the end of a shown word is, once it has come to rest. */
const endOf = (word: string) =>
  browser.run(async wanted => {
    let before = '';
    for (;;) {
      await new Promise(requestAnimationFrame);
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      while (texts.nextNode() && texts.currentNode.nodeValue !== wanted);
      if (texts.currentNode.nodeValue !== wanted) continue;
      const range = new Range();
      range.selectNodeContents(texts.currentNode);
      const { right, top, bottom } = range.getBoundingClientRect();
      const place = [right - 2, (top + bottom) / 2];
      if (before === String(place)) return place;
      before = String(place);
    }
  }, word) as Promise<[number, number]>;

const lines = '<vq-note><div>one</div><div>two</div></vq-note>';
const children = ['one', 'two'].map(name => ({ id: name, name }));
const tree = `<vq-note><center>${JSON.stringify({ id: '1', name: 'root', children })}</center></vq-note>`;
const note = { guid: 'n1', title: 'Note' };
const rte = { locale: 'en', platform: 'mac' };
const shared = { env: { client: 'mac' }, clipboard: { intercept: true }, user: { userID: '1' } };
const kordo = { ...note, vqml: lines, editable: true };
const dravo = { preferredEditor: 'dravo', note, rte: { ...rte, vqml: lines }, ...shared };
const map = { note, rte: { ...rte, vqml: tree } };

test.each<[name: string, file: string, newLine: string[], ...setup: [string, object][]]>([
  ['Kordo', 'kordo-mac', ['Enter'], ['initializeKordo', { rte, ...shared }], ['setup', kordo]],
  ['Dravo', 'dravo-mac', ['Enter'], ['setup', dravo]],
  ['the outline', 'mindmap/index', ['Enter'], ['setup', { ...map, outlineModeEnabled: true }]],
  // Its Enter ends the text, and Tab adds a node.
  ['the map', 'mindmap/index', ['Enter', 'Tab'], ['setup', map]],
])('%s takes letters and a composed word, cuts, pastes, takes all back, and saves', async (...editor) => {
  const [, file, newLine, ...setup] = editor;
  const isMap = newLine.includes('Tab');
  const exec = (name: string) =>
    browser.run(command => void (window as unknown as Host).VQ.execCommand(command), name);
  await browser.goto(builtPage(file));
  await browser.run(actAsHost);
  for (const [name, payload] of setup)
    await browser.run((call, value) => void (window as unknown as Host).VQ[call](value), name, payload);

  const end = await endOf('one');
  await browser.click(...end);
  // A node of the map opens on the second.
  if (isMap) await browser.click(...end);
  await expect
    .poll(() => browser.run(() => (document.activeElement as HTMLElement).isContentEditable))
    .toBe(true);
  await browser.press('End', '" more"');
  // The input method's way to write a character by its number.
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  await expect.poll(saved).toEqual(['one more你', 'two']);

  await browser.press(...newLine, '"next"');
  const written = ['one more你', 'next', 'two'];
  await expect.poll(saved).toEqual(written);
  await browser.press('Shift+Home', 'Control+x');
  await expect.poll(saved).toEqual(['one more你', '', 'two']);
  await browser.press('Control+v');
  // From there the app's menu pastes, unasked.
  if (isMap) await browser.run(() => (window as unknown as Host).paste());
  await expect.poll(saved).toEqual(written);

  if (isMap) await browser.press('Enter');
  const after = (command: string) => async () => {
    await exec(command);
    return saved();
  };
  await expect.poll(after('undo')).toEqual(['one', 'two']);
  await expect.poll(after('redo')).toEqual(written);
  expect(await browser.run(() => (window as unknown as Host).uncaught)).toEqual([]);
});
