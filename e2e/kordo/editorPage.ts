import type { Browser, BrowserContextOptions, Page } from 'playwright';
import { builtPage } from '../browser.ts';

export { launch } from '../browser.ts';

/** The editing framework asks the browser, not the host, whether a keyboard is one of a phone. */
export const androidPhone =
  'Mozilla/5.0 (Linux; Android 14; Pixel 8; wv) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36';

export interface Notification {
  name: string;
  info: any;
}

/** Safari gives a pressed button no focus: that goes to what is around it and takes it, or is lost. */
function pressAsSafari(): void {
  addEventListener('mousedown', event => {
    const pressed = (event.target as Element).closest('button, a[href], [type=checkbox], [type=radio]');
    if (
      !pressed ||
      event.defaultPrevented ||
      pressed.matches('[tabindex], [draggable=true], [draggable=true] *')
    )
      return;
    event.preventDefault();
    const around = pressed.parentElement!.closest<HTMLElement>('[tabindex], [contenteditable=true]');
    if (around) around.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement).blur();
  });
}

/** The Kordo page as the app opens it: from its file, with the host's objects in place. */
export class EditorPage {
  private constructor(
    readonly page: Page,
    private readonly client: string,
  ) {}

  static async open(
    browser: Browser,
    client = 'android',
    options: BrowserContextOptions = {},
  ): Promise<EditorPage> {
    const page = await browser.newPage({ viewport: { width: 1000, height: 800 }, ...options });
    await page.addInitScript(() => {
      const notifications: unknown[] = [];
      Object.assign(window, {
        notifications,
        noteEditor: {
          onWebViewLoaded: () => notifications.push({ name: 'onWebViewLoaded' }),
          handlePageEvent: (name: string, info: string) =>
            notifications.push({ name, info: JSON.parse(info) }),
        },
      });
    });
    if (client === 'mac' || client === 'ios') await page.addInitScript(pressAsSafari);
    await page.goto(builtPage(`kordo-${client}`));
    return new EditorPage(page, client);
  }

  /** Calls an operation of `VQ`. */
  call(operation: string, ...args: unknown[]): Promise<any> {
    return this.page.evaluate(([name, values]) => (window as any).VQ[name](...values), [
      operation,
      args,
    ] as const);
  }

  initialize(option: Record<string, any> = {}): Promise<boolean> {
    return this.call('initializeKordo', {
      ...option,
      rte: { locale: 'en', ...option.rte },
      env: { client: this.client, ...option.env },
      user: { userID: '1', displayName: 'Writer', ...option.user },
    });
  }

  /** Hands a note over and waits until it stands. */
  async setup(vqml: string, option: object = {}): Promise<void> {
    await this.call('setup', { guid: 'n1', title: 'Note', contentClass: '', source: '', vqml, ...option });
    await this.page.waitForFunction(() => (window as any).VQ.getStoreState().client.contentLoaded);
  }

  /** The note as the host saves it. */
  async content(): Promise<string> {
    return JSON.parse(await this.call('queryCommandValue', 'content')).value;
  }

  async notifications(name: string): Promise<any[]> {
    const all: Notification[] = await this.page.evaluate(() => (window as any).notifications);
    return all.filter(notification => notification.name === name).map(({ info }) => info);
  }
}
