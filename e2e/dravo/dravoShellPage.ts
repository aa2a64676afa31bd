import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser, BrowserContextOptions, Page } from 'playwright';
import { expect } from 'vitest';
import { builtPage } from '../browser.ts';

type Payload = Record<string, unknown>;
export type HostCall = [operation: string, ...args: unknown[]];

interface HostWindow {
  VQ: Record<string, (...args: unknown[]) => unknown>;
  sent: { name: string; info: Payload }[];
}

export const note = (content: string) => `<vq-note>${content}</vq-note>`;
/**
 * An empty text becomes a div with only a break in it, so lines('a', '') gives one line with a
 * letter and one empty line.
 */
export const lines = (...texts: string[]) => texts.map(text => `<div>${text || '<br />'}</div>`).join('');

const placeholders: Payload = {
  noteTitle: 'Note',
  noteGuid: 'n1',
  noteSourceURL: null,
  trackStateChanges: [],
  trackValueChanges: null,
  trackEnabledChanges: [],
  templatesEnabled: true,
  locale: 'en',
  defaultApp: 'wj',
  userId: 7,
  placeholder: 'Write here',
};

/** A page of the older editor, and the host around it. */
export class DravoShellPage {
  private constructor(readonly page: Page) {}

  static async open(
    browser: Browser,
    {
      file = 'dravo-android',
      before,
      ...options
    }: BrowserContextOptions & { file?: string; before?: () => void } = {},
  ): Promise<DravoShellPage> {
    // The options come last, so a caller's viewport replaces the default one.
    const page = await browser.newPage({ viewport: { width: 1000, height: 800 }, ...options });
    if (before) await page.addInitScript(before);
    // Has to be registered before `goto`: init scripts run ahead of the page's own, which would
    // otherwise find no host. The page hands over its info as JSON text, hence the parsing.
    await page.addInitScript(() => {
      const sent: unknown[] = [];
      const noteEditor = {
        handlePageEvent: (name: string, info: string) => sent.push({ name, info: JSON.parse(info) }),
        onWebViewLoaded: () => sent.push({ name: 'onWebViewLoaded' }),
        onWebViewResized() {},
        setVersion: (version: string) => sent.push({ name: 'setVersion', info: { version } }),
      };
      Object.assign(window, { sent, noteEditor });
    });
    await page.goto(builtPage(file));
    await page.waitForFunction(
      () => (window as unknown as HostWindow).sent.filter(({ name }) => name === 'ready').length === 1,
    );
    return new DravoShellPage(page);
  }

  /** One after the other, with no turn of the page between them. */
  calls(...row: HostCall[]): Promise<unknown[]> {
    // All commands run inside one evaluate, so no timer or message of the page can come between
    // two of them.
    return this.page.evaluate(
      given => given.map(([name, ...args]) => (window as unknown as HostWindow).VQ[name](...args)),
      row,
    );
  }

  async call(...one: HostCall): Promise<unknown> {
    return (await this.calls(one))[0];
  }

  exec(name: string, value?: unknown): Promise<unknown> {
    return this.call('execCommand', name, value);
  }

  async query<Answer = Payload>(name: string, argument?: unknown): Promise<Answer> {
    return JSON.parse(String(await this.call('queryCommandValue', name, argument)));
  }

  /** What a save gives, without the element around all; nothing if it fails. */
  async saved(): Promise<string | undefined> {
    const { value } = await this.query<{ value?: string }>('content');
    // The first alternative drops all up to and including the opening vq-note tag, the second the
    // closing one. Hard spaces become plain ones, so that tests can compare with ordinary text.
    return value?.replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/g, '').replaceAll('\u00a0', ' ');
  }

  async show(content: string, { rte, ...config }: Payload = {}): Promise<void> {
    // Counted beforehand, because reports of earlier notes stay in `sent` and would satisfy a
    // plain wait.
    const { length } = await this.sent('contentLoaded');
    await this.calls(
      ['cleanup'],
      [
        'setup',
        { env: { client: 'web' }, ...config, rte: { locale: 'en', vqml: note(content), ...Object(rte) } },
      ],
    );
    await expect.poll(() => this.sent('contentLoaded')).toHaveLength(length + 1);
  }

  /** Runs one of the app's scripts, filled in, and then what the host does at once. */
  async boot(name: string, values: Payload = {}, then = ''): Promise<void> {
    const template = readFileSync(path.resolve(process.env.DIST ?? 'dist', `${name}.js`), 'utf8');
    const filled = { ...placeholders, ...values };
    // Each placeholder becomes a JSON literal: locale turns into "en" with its quotes, and an
    // unknown name into an empty string.
    await this.page.evaluate(
      template.replace(/\$\{(\w+)\}/g, (_, key) => JSON.stringify(key in filled ? filled[key] : '')) + then,
    );
  }

  sent(wanted: string): Promise<Payload[]> {
    return this.page.evaluate(
      name =>
        (window as unknown as HostWindow).sent.filter(each => each.name === name).map(({ info }) => info),
      wanted,
    );
  }

  /** Lets the page's timers without a delay run, and those that they set. */
  async settle(): Promise<void> {
    // Each turn waits for a timer set after those already due, so three turns cover a timer that
    // sets a second, which sets a third.
    for (let turn = 0; turn < 3; turn++)
      await this.page.evaluate(() => new Promise(resolve => setTimeout(resolve)));
  }

  async typeAfter(word: string, text: string): Promise<void> {
    // The text lands at the end of the visual line that holds the word, not right behind the word.
    await this.page.locator('vq-note').getByText(word).click();
    await this.page.keyboard.press('End');
    await this.page.keyboard.type(text);
  }
}
