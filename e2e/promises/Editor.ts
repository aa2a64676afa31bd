import type { Page } from 'playwright';
import { expect } from 'vitest';

export interface Note {
  guid: string;
  /** One to a line. */
  words: string[];
  /** The text of a link. */
  link: string;
  readOnly: boolean;
}

/** One of the editors in its built page, as its host and its user reach it. */
export abstract class Editor {
  /** The built page. */
  abstract readonly file: string;
  /** Where the note's words are shown. */
  abstract readonly area: string;
  /** Markup that is no note of this editor, if there is such. */
  readonly unreadable?: string;

  constructor(
    readonly page: Page,
    readonly isPhone: boolean,
  ) {}

  /** What the host does once, when the page has loaded. */
  async start(): Promise<void> {}

  /** Every name that the host may call. */
  abstract commandNames(): Promise<readonly string[]>;

  /** The host writes a word at the caret, if it can before the note stands. */
  writing?(word: string): HostCall;

  /** Calls `setup`, and in the same turn `calls` and a query for the content, whose answer it returns. */
  setup(note: Note, markup = this.markupOf(note), calls: HostCall[] = []): Promise<string> {
    return this.page.evaluate(
      ([payload, more]) => {
        const { VQ, told } = window as unknown as HostWindow;
        told.length = 0;
        VQ.setup(payload);
        for (const [operation, ...args] of more) VQ[operation](...args);
        // On the way, the note before has told its last change.
        told.splice(0, told.length, ...told.filter(name => name !== 'contentChanged'));
        return VQ.queryCommandValue('content') as string;
      },
      [this.payload(note, markup), calls] as const,
    );
  }

  protected abstract markupOf(note: Note): string;
  protected abstract payload(note: Note, markup: string): object;

  /** The text of the note in markup that the editor saved. */
  abstract textOf(markup: string): Promise<string>;
  abstract hasChanges(): Promise<boolean>;
  abstract setReadOnly(on: boolean): Promise<unknown>;
  abstract search(word: string): Promise<unknown>;
  abstract endSearch(): Promise<unknown>;

  /** By pointer and keys: the caret ends up at the end of the word's line. */
  abstract putCaretAfter(word: string): Promise<void>;
  async finishWriting(): Promise<void> {}

  /** Cuts the line of the word, and gives what pastes it back. */
  abstract cut(word: string): Promise<() => Promise<unknown>>;

  /** Starts something that the host or the service answers, and gives what lets the answer come. */
  abstract ask(word: string, stranger: string): Promise<() => Promise<unknown>>;

  call<Answer = string>(operation: string, ...args: unknown[]): Promise<Answer> {
    return this.page.evaluate(
      ([name, values]) => (window as unknown as HostWindow).VQ[name](...values) as Answer,
      [operation, args] as const,
    );
  }

  exec = (command: string, ...args: unknown[]) => this.call('execCommand', command, ...args);

  /** The notifications since the last `setup`, or since the host last forgot them. */
  told(): Promise<string[]> {
    return this.page.evaluate(() => (window as unknown as HostWindow).told);
  }

  async forget(name: string): Promise<void> {
    await this.page.evaluate(forgotten => {
      const { told } = window as unknown as HostWindow;
      told.splice(0, told.length, ...told.filter(each => each !== forgotten));
    }, name);
  }

  /** Waits for what the page tells on a timer without delay: after a click the browser lets such timers wait. */
  async hearOut(): Promise<void> {
    await this.page.evaluate(() => new Promise(resolve => setTimeout(resolve)));
  }

  /** An editor hears of a selection a moment after the keys that made it. */
  protected async selectionIsKnown(word: string): Promise<void> {
    await expect.poll(() => this.copy()).toContain(word);
  }

  protected copy = () => this.call('queryCommandValue', 'copy');

  /** Clicks or taps the last letter of the word, wherever the editor has put it, whatever lies over it. */
  async press(word: string): Promise<void> {
    const place = await this.page.waitForFunction(
      ([area, wanted]) => {
        const walker = document.createTreeWalker(document.querySelector(area)!, NodeFilter.SHOW_TEXT);
        for (let text = walker.nextNode(); text; text = walker.nextNode()) {
          const at = text.nodeValue!.indexOf(wanted);
          if (at < 0 || !text.parentElement!.checkVisibility({ visibilityProperty: true })) continue;
          const range = new Range();
          range.setStart(text, at + wanted.length - 1);
          range.setEnd(text, at + wanted.length);
          const { x, y, width, height } = range.getBoundingClientRect();
          // Twice the same: it has come to rest.
          const page = window as { lastPlace?: string };
          const [before, now] = [page.lastPlace, `${wanted} ${x} ${y}`];
          page.lastPlace = now;
          return width > 0 && before === now && { x: x + width / 2, y: y + height / 2 };
        }
      },
      [this.area, word],
    );
    const { x, y } = (await place.jsonValue()) as { x: number; y: number };
    await (this.isPhone ? this.page.touchscreen.tap(x, y) : this.page.mouse.click(x, y));
  }
}

export type HostCall = [operation: string, command: string, value?: unknown];

export interface HostWindow {
  VQ: Record<string, (...args: unknown[]) => unknown>;
  told: string[];
}
