/** The host calls while a note is still on its way, or after one that can't be read. */
import { afterAll, expect, test } from 'vitest';
import { builtPage, launch } from '../browser.ts';
import type { HostCall } from './Editor.ts';
import { Dravo, Kordo } from './textEditors.ts';
import { MindMap, Outline } from './treeEditors.ts';

const browser = await launch();
afterAll(() => browser.close());

/** By these the host hands over text, has all of it changed, or deletes what stands before the caret. */
const changing = ['content', 'rte.content', 'rtecontent', 'plaintext', 'delete'];
/**
 * Every name goes through all four, whether or not it is meant for that operation.
 */
const operations = ['execCommand', 'queryCommandValue', 'queryCommandState', 'queryCommandEnabled'];

test.each(Object.entries({ Kordo, Dravo, MindMap, Outline }))(
  '%s: no call changes the note that is coming, nor the one after an unreadable one',
  { timeout: 300_000 },
  async (_, Adapter) => {
    const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
    // Has to be in place before the page's own scripts run, as these find their host in
    // `noteEditor`. Only the names of notifications are kept.
    await page.addInitScript(() => {
      const told: string[] = [];
      const handlePageEvent = (name: string) => told.push(name);
      Object.assign(window, { told, noteEditor: { onWebViewLoaded() {}, handlePageEvent } });
    });
    const editor = new Adapter(page, false);
    await page.goto(builtPage(editor.file));
    await editor.start();
    let count = 0;
    const newNote = () => {
      const guid = `n${++count}`;
      return {
        guid,
        words: ['a', 'b', 'c'].map(letter => guid + letter),
        link: `${guid}link`,
        readOnly: false,
      };
    };
    const textOf = async (answer: string) => {
      const { success, value } = JSON.parse(answer || '{}') ?? {};
      return success ? editor.textOf(value) : undefined;
    };
    const saved = async () => textOf(await editor.call('queryCommandValue', 'content'));
    const wrong: string[] = [];
    // Opens a note with the calls in the same turn as its setup. If the save at once fails, it
    // waits until the note stands. Missing words are collected in `wrong` instead of failing here,
    // so that one run names every call that does harm. Words too many are not noticed.
    const open = async (what: string, calls?: HostCall[], more: string[] = []) => {
      const note = newNote();
      let text = await textOf(await editor.setup(note, undefined, calls));
      if (!text) {
        await expect.poll(saved, { message: `the note stands: ${what}` }).toBeDefined();
        text = await saved();
      }
      const words = [...note.words, note.link, ...more];
      if (!words.every(word => text!.includes(word))) wrong.push(`${what}: ${text}`);
    };
    await open('at first');
    const names = (await editor.commandNames()).filter(name => !changing.includes(name));
    // For `undo` this gives four calls, one for each operation.
    const callsOf = (name: string) => operations.map((operation): HostCall => [operation, name]);
    for (const name of names) await open(name, callsOf(name));
    const writing = editor.writing?.('written');
    if (writing) await open('what the host writes', [writing], ['written']);
    if (editor.unreadable) {
      // All calls of all names at once, on a note that must stay unsaved both in the same turn and
      // afterwards.
      const answer = await editor.setup(newNote(), editor.unreadable, names.flatMap(callsOf));
      expect([await textOf(answer), await saved()], 'saves of an unreadable note').toEqual([
        undefined,
        undefined,
      ]);
      // Without calls of its own: if anything held back from the unreadable note reached this one
      // and cost it a word, it would show here.
      await open('after an unreadable note');
    }
    expect(wrong).toEqual([]);
    await page.close();
  },
);
