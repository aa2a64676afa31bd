/** A shared note of the older editor in Safari's engine, beside somebody who writes in Chromium. */
import { expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';
import { dravoRooms, patiently, type Writer } from '../dravo/dravoRooms.ts';
import { lines, note } from '../dravo/dravoShellPage.ts';

/**
 * The tests share these rooms, but beside creates a new note for each run, so what one test writes
 * never shows up in the other.
 */
const { create, join, url } = dravoRooms();

/** Opens the note beside the other writer, and runs what is to be seen there. */
async function beside(
  content: string,
  run: (other: Writer, browser: WebKitWindow) => Promise<void>,
): Promise<void> {
  const guid = await create();
  const [other, browser] = await Promise.all([join(guid, 1, content), WebKitWindow.open()]);
  try {
    await browser.goto(builtPage('dravo-ios'));
    await browser.run(
      payload => {
        // The page calls its host through this object, so it is in place before setup. The
        // handlers do nothing, since these tests look only at the document.
        const noteEditor = {
          handlePageEvent() {},
          onWebViewLoaded() {},
          onWebViewResized() {},
          setVersion() {},
        };
        Object.assign(window, { noteEditor });
        (window as any).VQ.setup(payload);
      },
      {
        env: { client: 'ios' },
        note: { guid },
        realtime: { enabled: true, commenting: true, url: url() },
        user: { userID: 1, shardID: 's1', authToken: 'SECRET' },
        rte: { locale: 'en', vqml: note(content) },
      },
    );
    // The command's value is a string, hence the comparison with 'true'. The test's steps start
    // only once the editor reports itself active.
    const isActive = () => browser.run(() => (window as any).VQ.queryCommandValue('active') === 'true');
    await expect.poll(isActive, patiently).toBe(true);
    await run(other, browser);
  } finally {
    await browser.close();
  }
}

test('what one reads stays in its place while somebody else adds lines above', () =>
  beside(lines(...Array.from({ length: 90 }, (_, i) => `line ${i}.`)), async (other, browser) => {
    const look = () =>
      browser.run(() => {
        const all = [...document.querySelectorAll('vq-note > div')];
        const read = all.find(({ textContent }) => textContent === 'line 60.')!;
        return [all.length, Math.round(read.getBoundingClientRect().top)];
      });
    await browser.run(() => window.scrollTo(0, 1200));
    const [count, top] = await look();
    await other.typeAfter('line 3.', '\nnew');
    // Count and position are compared together: the unchanged position means something only once
    // the added line has arrived.
    await expect.poll(look, patiently).toEqual([count + 1, top]);
  }));

test('words that are composed behind a commented one aren’t commented, those over it are', () =>
  beside(lines('one two three'), async (other, browser) => {
    await other.select('two');
    await other.host.exec('comment');
    await other.page.getByPlaceholder('Add a comment...').fill('why?');
    await other.page.getByRole('button', { name: 'Post', exact: true }).click();
    const commented = () => browser.run(() => document.querySelector('vq-note vq-comment')?.textContent);
    await expect.poll(commented, patiently).toBe('two');
    await browser.run(() => {
      document.querySelector<HTMLElement>('vq-note')!.focus();
      // Offset 3 is behind the last letter of two but still inside the comment's element. Words
      // composed there must nevertheless end up outside it.
      getSelection()!.collapse(document.querySelector('vq-note vq-comment')!.firstChild, 3);
    });
    const word = ['Control+Shift+u', '"4f60"', 'Enter'];
    await browser.press(...word, ...word);
    await expect.poll(() => other.lines(), patiently).toEqual(['one two你你 three']);
    expect(await commented()).toBe('two');
    // Now the commented text itself is selected. The first word replaces it and takes over the
    // comment, and the second extends it to 你你.
    await browser.run(() => getSelection()!.selectAllChildren(document.querySelector('vq-note vq-comment')!));
    await browser.press(...word, ...word);
    await expect.poll(() => other.lines(), patiently).toEqual(['one 你你你你 three']);
    expect(await commented()).toBe('你你');
    // Each composed word is one step. Undo goes from 你你 to 你 and then to two, and redo returns the
    // same way.
    const steps = { undo: ['你', 'two'], redo: ['你', '你你'] };
    for (const [command, texts] of Object.entries(steps))
      for (const text of texts) {
        await browser.run(name => (window as any).VQ.execCommand(name), command);
        expect(await commented()).toBe(text);
      }
    await browser.run(() => {
      // The caret goes between the two commented characters, and bold is chosen with nothing
      // selected, so it applies to the next word only. That word must not split the comment, which
      // stays one element.
      getSelection()!.collapse(document.querySelector('vq-note vq-comment')!.firstChild, 1);
      (window as any).VQ.execCommand('bold');
    });
    await browser.press(...word);
    await expect.poll(() => other.lines(), patiently).toEqual(['one 你*你|你你你 three']);
    expect(await browser.run(() => document.querySelectorAll('vq-note vq-comment').length)).toBe(1);
  }));
