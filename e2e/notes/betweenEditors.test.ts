import { readFileSync } from 'node:fs';
import fc from 'fast-check';
import type { Browser, Page } from 'playwright';
import { transformWithOxc } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { storedNote } from '../../src/common/testing/storedNotes.ts';
import { launch } from '../browser.ts';
import { DravoShellPage, note } from '../dravo/dravoShellPage.ts';
import { EditorPage } from '../kordo/editorPage.ts';

let browser: Browser;
let newer: EditorPage;
let older: DravoShellPage;
/** A page without styles, which shows a note as any browser would. */
let bare: Page;

beforeAll(async () => {
  browser = await launch();
});
beforeEach(async () => {
  newer = await EditorPage.open(browser);
  await newer.initialize();
  older = await DravoShellPage.open(browser);
  await older.show('');
  bare = await browser.newPage();
  const file = 'src/common/testing/whatShows.ts';
  const { code } = await transformWithOxc(readFileSync(file, 'utf8'), file);
  await bare.addScriptTag({ content: code.replace(/^export /gm, '') });
});
afterAll(() => browser?.close());

const inside = (markup: string) => markup.replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/gs, '');

const whatShows = (markup: string) =>
  bare.evaluate(
    text => (window as unknown as { whatShows(markup: string): string[] }).whatShows(text),
    inside(markup),
  );

async function saveInNewer(markup: string): Promise<string> {
  await newer.call('cleanup');
  await newer.setup(note(inside(markup)));
  return newer.content();
}

async function saveInOlder(markup: string): Promise<string> {
  await older.exec('content', note(inside(markup)));
  return (await older.query<{ value: string }>('content')).value;
}

/** `SEEDS=7` tries others. Long notes only take longer. */
const notes = fc
  .sample(storedNote, { seed: Number(process.env.SEEDS ?? 1), numRuns: 150 })
  .filter(({ length }) => length < 500)
  .slice(0, 25);

test('the older editor keeps what the newer one has written', async () => {
  for (const stored of notes) {
    const written = await saveInNewer(stored);
    expect(await whatShows(await saveInOlder(written)), written).toEqual(await whatShows(written));
  }
}, 120_000);
