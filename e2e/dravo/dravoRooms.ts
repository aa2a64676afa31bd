/*
 * Lets several pages of the older editor work on one shared note and tells when they agree.
 * `dravoRooms` ties the pages to a relay and hands out writers, each of which drives one page. A
 * test usually gets its writers from `share`, edits through them, perhaps cuts and restores a
 * connection, and then calls `settled`, which waits until the changes are saved and the pages read
 * the same.
 */
import type { BrowserContextOptions } from 'playwright';
import { expect } from 'vitest';
import { roomService } from '../roomService.ts';
import { DravoShellPage } from './dravoShellPage.ts';

/**
 * Picked by a writer's number, counted from 0; past the fifth there is no name left.
 */
const names = ['Ana María', 'Ben Okafor', 'Bea Lind', 'Dana', 'Eli'];

export const patiently = { timeout: 30_000, interval: 25 };

/** One who has a shared note open in the older editor. */
export class Writer {
  constructor(readonly host: DravoShellPage) {}

  get page() {
    return this.host.page;
  }

  /**
   * `code` is pasted into the source that the page evaluates, so it has to be a single expression;
   * in it, `layer` is the editor's realtime object.
   */
  private inLayer(code: string): Promise<unknown> {
    return this.page.evaluate(`(layer => ${code})(VQ.getEditor('dravo').realtime)`);
  }

  /**
   * Returns only when the editor itself knows that it is offline, so whatever is typed next is
   * typed without a connection. `reconnect` doesn't wait in this way; `settled` does.
   */
  async cut(): Promise<void> {
    await this.inLayer('layer.connector.provider.disconnect()');
    await expect.poll(() => this.inLayer('layer.editor.context.realtime.connected'), patiently).toBe(false);
  }

  async reconnect(): Promise<void> {
    await this.inLayer('layer.connector.provider.connect()');
  }

  /**
   * Asks for the connection as well, so a page that is cut off doesn't count as saved.
   */
  isSaved(): Promise<unknown> {
    return this.inLayer('layer.editor.context.realtime.saved && layer.editor.context.realtime.connected');
  }

  /** Selects a word of the note, or puts the caret beside it. */
  select(word: string, where: 'all' | 'before' | 'after' = 'all'): Promise<void> {
    return this.page.evaluate(
      ([word, where]) => {
        const field = document.querySelector<HTMLElement>('vq-note')!;
        const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
        while (walker.nextNode()) {
          const text = walker.currentNode as Text;
          // A no-break space counts as a space. One character replaces one, so the offsets still
          // fit the real text. The first node that has the whole word wins: in `one two`, the word
          // `two` runs from 4 to 7, and `after` puts both ends at 7.
          const start = text.data.replaceAll('\u00a0', ' ').indexOf(word);
          if (start < 0) continue;
          const end = start + word.length;
          field.focus({ preventScroll: true });
          getSelection()!.setBaseAndExtent(
            text,
            where === 'after' ? end : start,
            text,
            where === 'before' ? start : end,
          );
          return;
        }
        throw new Error(`the note has no ${word}: ${field.innerHTML}`);
      },
      [word, where],
    );
  }

  async typeAfter(word: string, text: string): Promise<void> {
    await this.select(word, 'after');
    await this.page.keyboard.type(text);
  }

  /**
   * What a save holds, line by line, each with the blocks around it: `*` stands before bold text and `/` before
   * italic text, whichever elements say so.
   */
  lines(): Promise<string[]> {
    return this.page.evaluate(() => {
      const { VQ } = window as unknown as { VQ: { queryCommandValue(...args: unknown[]): string } };
      // Asks for the content without a reset of the change state, as this is read again and again
      // while `settled` polls.
      const { value } = JSON.parse(VQ.queryCommandValue('content', { resetChangesState: false }));
      // An HTML parser ignores the slash in `<vq-media />` and would put all that follows inside
      // the element, so such tags get a closing one first.
      const note = new DOMParser().parseFromString(
        value.replace(/<(vq-\w+)([^>]*)\/>/g, '<$1$2></$1>'),
        'text/html',
      );
      const blocks = 'div, li, td, h1, h2, hr';
      // Keeps the innermost blocks alone, so a `div` in an `li` gives one line and not two.
      const leaves = [...note.querySelectorAll(blocks)].filter(block => !block.querySelector(blocks));
      return leaves.map(block => {
        const walker = note.createTreeWalker(block, NodeFilter.SHOW_TEXT);
        let [text, looks] = ['', ''];
        while (walker.nextNode()) {
          const { parentElement: at, data } = walker.currentNode as Text;
          const now =
            (at!.closest('b, [style*="bold"]') ? '*' : '') + (at!.closest('i, [style*="italic"]') ? '/' : '');
          // A mark is written only where the look changes, and `|` where it returns to plain: `a
          // <b>b</b> c` reads `a *b| c`.
          text += (now === looks ? '' : now || '|') + data.replaceAll('\u00a0', ' ');
          looks = now;
        }
        // The prefixes come in this fixed order, whatever the nesting: an item in a cell begins
        // with `td:li:`.
        const around = ['td', 'li', 'h1'].filter(tag => block.closest(tag));
        return [...around.map(tag => `${tag}:`), text.replace(/ +/g, ' ').trim()].join('');
      });
    });
  }
}

/** Pages of the older editor that share their notes through the host app's relay. */
export function dravoRooms() {
  /** The tokens that the relay turns away. */
  const expired = new Set<string>();
  // The set is looked at anew for each request, so a test can add a token while pages are open and
  // have their next attempt refused.
  const { notes, rooms, url, forTest } = roomService(
    request => ![...expired].some(token => request.url?.includes(`/${token}?`)),
  );

  interface Options {
    token?: string;
    config?: Record<string, unknown>;
    browser?: BrowserContextOptions;
  }

  /** `content` is what this writer's host has of the note. */
  async function open(guid: string, number: number, content: string, options: Options = {}): Promise<Writer> {
    const writer = new Writer(await forTest(browser => DravoShellPage.open(browser, options.browser)));
    await reopen(writer, guid, number, content, options);
    return writer;
  }

  /** In the same page. */
  async function reopen(
    { host }: Writer,
    guid: string,
    number: number,
    content: string,
    options: Options = {},
  ): Promise<void> {
    // `config` is spread last, so a test can replace the whole `note`, `realtime` or `user` entry;
    // the entries aren't merged.
    await host.show(content, {
      note: { guid, title: 'Plans for spring' },
      realtime: { enabled: true, commenting: true, url: url() },
      user: {
        userID: number + 1,
        displayName: names[number],
        shardID: 's1',
        authToken: options.token ?? 'SECRET',
      },
      ...options.config,
    });
  }

  // Unlike `open`, waits until the host has heard that the realtime setup is done. A test that
  // expects the setup to fail needs `open`, as this would run into the timeout.
  async function join(...args: Parameters<typeof open>): Promise<Writer> {
    const writer = await open(...args);
    await expect.poll(() => writer.host.sent('realtimeSetupDone'), patiently).toHaveLength(1);
    return writer;
  }

  const create = async (): Promise<string> => (await notes.create({ title: 'Shared' })).guid;

  /** A new note that so many open at the same moment. */
  async function share(content: string, count = 2, options?: Options) {
    const guid = await create();
    // The joins run side by side, each host bringing the same content to a note that was just
    // created, so the first filling of the note is contested too.
    const writers = await Promise.all(
      Array.from({ length: count }, (_, i) => join(guid, i, content, options)),
    );
    return { guid, writers };
  }

  return { rooms, expired, create, open, reopen, join, share, url };
}

/** Waits until the service has all changes and all pages read the same; answers that. */
export async function settled(writers: Writer[]): Promise<string[]> {
  for (const writer of writers) await expect.poll(() => writer.isSaved(), patiently).toBe(true);
  let all: string[][] = [];
  // Answers either a fixed word or all the readings, so that a timeout shows what each page had.
  // `all` keeps the last readings, which are equal once the poll has passed.
  const others = async () => {
    all = await Promise.all(writers.map(writer => writer.lines()));
    return all.some(lines => String(lines) !== String(all[0])) ? all : 'the same';
  };
  await expect.poll(others, patiently).toBe('the same');
  return all[0];
}
