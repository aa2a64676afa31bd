/** What Kordo runs before a note's first text, and that nothing a command needs has to be fetched for it. */
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Doc, encodeStateAsUpdate, XmlElement, XmlText } from 'yjs';
import { builtPage } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

test('the blocking scripts stay below 400 kB, gzipped, and are compiled while they load', () => {
  const page = new URL(builtPage('kordo-android'));
  const scripts = [...readFileSync(page, 'utf8').matchAll(/<script src="(static[^"]+)"/g)].map(([, file]) =>
    readFileSync(new URL(file, page), 'utf8'),
  );
  // An expression that matched no tag would give an empty list, whose sum of 0 stays below the
  // limit as well.
  expect(scripts.length).toBeGreaterThan(0);
  // A piece's first module: in parentheses it is compiled at once.
  const modules = scripts.flatMap(script => /\.push\(\[\[[^\]]+\],\{["\w]+(.{10})/.exec(script)?.[1] ?? []);
  // Ten characters are captured after the key of a piece's first module, and :(function is just
  // that long. Equal ones count once in the set. A script without such a push adds nothing, but if
  // none had one, the empty set would fail here.
  expect(new Set(modules)).toEqual(new Set([':(function']));
  expect(scripts.reduce((sum, script) => sum + gzipSync(script).length, 0)).toBeLessThan(400_000);
});

test('no stack trace has the browser read the whole script again while it loads', async () => {
  const page = await browser.newPage();
  await page.addInitScript(() => {
    const lengths: number[] = [];
    Object.assign(window, { lengths });
    // V8 calls this hook when it formats a stack, with one entry in calls for each frame that it
    // kept. The init script runs before those of the page, so traces taken during the load are
    // counted too.
    Error.prepareStackTrace = (error, calls) => {
      lengths.push(calls.length);
      return `${error}\n    at ${calls[0]}`;
    };
  });
  await page.goto(builtPage('kordo-android'));
  const traces = await page.evaluate(() => [(window as any).lengths, Error.stackTraceLimit]);
  // One trace was formatted during the load, with a single frame, and afterwards the limit reads
  // 10, which is V8's usual value.
  expect(traces).toEqual([[1], 10]);
  await page.close();
});

const carried = ({ page }: EditorPage) =>
  page.evaluate(() =>
    [...document.querySelectorAll('[data-carries]')].map(one => one.getAttribute('data-carries')),
  );

test('opening, writing and saving a note runs nothing that the page carries as text', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const before = await carried(editor);
  // An empty list would equal itself at the end and prove nothing, so one known entry has to be
  // there first.
  expect(before).toContain('realtimeLayer');
  await editor.initialize({ rte: { locale: 'zh_CN', active: true }, topMenuEnabled: true });
  await editor.setup('<vq-note><h1>Plan</h1><div>Text</div></vq-note>', { editable: true });
  await editor.page.getByText('Text', { exact: true }).click();
  await editor.page.keyboard.type(' more\n');
  expect(await editor.content()).toContain('more');
  expect(await carried(editor)).toEqual(before);
  await editor.page.close();
});

test('the title row comes though its pieces could not be fetched at first', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await page.evaluate(() => {
    const refused = new Set<string>();
    document.head.appendChild = node => {
      if (node instanceof HTMLScriptElement && !refused.has(node.src)) {
        // The address is noted before it is changed. The first request for a components script
        // thus goes to a file that isn't there, and a second one with the same src passes
        // unchanged.
        refused.add(node.src);
        if (node.src.includes('/components.')) node.src += '.missing';
      }
      // On this element appendChild is now the function above, and calling it here would recur
      // without end.
      document.head.append(node);
      return node;
    };
  });
  // Waiting begins before the start, or the event could pass unheard. Awaited after the setup, it
  // proves that a request did fail.
  const failed = page.waitForEvent('requestfailed');
  await editor.initialize();
  await editor.setup('<vq-note><div>Text</div></vq-note>', { title: 'Plan' });
  await failed;
  await expect.poll(() => page.locator('vq-noteheader').textContent()).toContain('Plan');
  await page.close();
});

/**
 * Encodes a whole Yjs document as one update in base64: a single paragraph with the text, in the
 * fragment named prosemirror.
 */
function sharedNote(text: string): string {
  const doc = new Doc();
  const line = new XmlElement('p');
  line.insert(0, [new XmlText(text)]);
  doc.getXmlFragment('prosemirror').insert(0, [line]);
  return Buffer.from(encodeStateAsUpdate(doc)).toString('base64');
}

test.each<[string, object, unknown, string]>([
  [
    'paste',
    {},
    { type: 'plain', value: '## Pasted :smile: <!-- </script>' },
    'Pasted 😄 &lt;!-- &lt;/script&gt;</h2>',
  ],
  [
    'paste',
    {},
    {
      type: 'html',
      value: `<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>1.</span>Item</p>`,
    },
    'Item</div></li></ol>',
  ],
  ['content', {}, { content: '<vq-note><div>Newer</div></vq-note>' }, 'Newer</div>'],
  ['exportWord', {}, undefined, 'Stored</w:t>'],
  ['presentation', {}, undefined, 'brimleaf'],
  [
    'aiInsertResult',
    {},
    { content: JSON.stringify({ blockList: [{ safeMessageText: '## Answer' }] }) },
    'Answer</h2>',
  ],
  ['rtecontent', { realtime: {} }, { yDocRemoteBase64: sharedNote('Shared') }, 'Shared</div>'],
])('%s has done its work when it answers, in one go with the start', async (name, option, value, done) => {
  const editor = await EditorPage.open(browser, 'mac');
  // Start, setup and command run in one synchronous function, so no script that had to be fetched
  // could run in between. The command's answer is joined with the note's content, and the expected
  // text may stand in either.
  const told = await editor.page.evaluate(
    ([option, name, value]) => {
      const page = window as any;
      page.VQ.initializeKordo({
        rte: { locale: 'en', aiConfig: { helpMeWriteEnabled: true, clientEnabled: true } },
        env: { client: 'mac' },
        user: { userID: '1' },
        realtime: { url: 'ws://127.0.0.1:1' },
      });
      page.VQ.setup({
        guid: 'n1',
        editable: true,
        vqml: '<vq-note><div><br/></div><div>Stored</div></vq-note>',
        ...option,
      });
      return page.VQ.execCommand(name, value) + page.VQ.queryCommandValue('content');
    },
    [option, name, value] as const,
  );
  expect(told).toContain(done);
  await editor.page.close();
});
