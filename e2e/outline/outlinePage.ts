/*
 * Drives the built mind map page from both its sides: as the host, through calls on VQ inside the
 * page, and as the user, with mouse and keyboard. A script installed before loading records the
 * page's notifications in the window's sent list. Loading content or switching mode clears that
 * list, makes the call and then waits for the notification, so an older one cannot satisfy the
 * wait. Small builders turn trees into payloads, and shape turns a saved tree into a short string
 * to compare.
 */
import type { Browser, Page } from 'playwright';
import { expect } from 'vitest';
import type { MindMapNode } from '../../src/mindmap/base/tree/treeRecord';
import { builtPage } from '../browser';

/**
 * Types the page's global VQ for the functions given to host; the object itself exists only in the
 * browser.
 */
interface PageObject {
  setup(payload: object): number | undefined;
  cleanup(): void;
  execCommand(name: string, value?: unknown): unknown;
  queryCommandValue(name: string): string | undefined;
  queryCommandState(name: string): boolean | null;
  queryCommandEnabled(name: string): boolean;
}

/** The page's window, with what the host has heard. */
export interface HostWindow {
  VQ: PageObject;
  /**
   * Pairs of name and parsed details, oldest first.
   */
  sent: [string, Record<string, unknown>][];
}

/**
 * The name defaults to the id; fields in more are spread last and so override both.
 */
export const node = (id: string, more: Partial<MindMapNode> = {}): MindMapNode => ({ id, name: id, ...more });
export const root = (...children: MindMapNode[]): MindMapNode => ({ id: '1', name: 'Root', children });

/**
 * Ampersands must be escaped first: the other way round, "<" would become "&amp;lt;" and read back
 * as "&lt;".
 */
export const vqmlOf = (tree: object): string =>
  `<vq-note><center>${JSON.stringify(tree).replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</center></vq-note>`;

/** "Root(a(a1) b)"; folded children stand in square brackets. */
export function shape({ name, children, _children }: MindMapNode): string {
  // Missing, null and empty lists all give an empty string, so a leaf is its bare name. The
  // two-character string is destructured into its opening and closing bracket.
  const list = (nodes: MindMapNode[] | null | undefined, [open, close]: string) =>
    nodes?.length ? open + nodes.map(shape).join(' ') + close : '';
  return name + list(children, '()') + list(_children, '[]');
}

/**
 * A string is taken as finished vqml, an object is wrapped first. Both rte and more are spread
 * last, so a test can replace any default, the platform included.
 */
export const payloadOf = (tree: object | string, platform = 'mac', rte: object = {}, more: object = {}) => ({
  outlineModeEnabled: true,
  rte: { vqml: typeof tree === 'string' ? tree : vqmlOf(tree), locale: 'en', platform, ...rte },
  ...more,
});

export const androidAgent =
  'Mozilla/5.0 (Linux; Android 12) AppleWebKit/537.36 Chrome/110.0 Mobile Safari/537.36';

/** The mind map page, driven as its host and its user do. */
export class OutlinePage {
  private constructor(readonly page: Page) {}

  static async load(browser: Browser, platform = 'mac', userAgent?: string): Promise<OutlinePage> {
    const isPhone = platform === 'android' || platform === 'ios';
    const page = await browser.newPage({
      viewport: isPhone ? { width: 390, height: 780 } : { width: 1100, height: 700 },
      hasTouch: isPhone,
      isMobile: isPhone,
      userAgent,
    });
    // Has to be registered before goto, so that noteEditor is there when the page's own scripts
    // first run.
    await page.addInitScript(() => {
      const sent: unknown[] = [];
      const handlePageEvent = (name: string, info: string) => sent.push([name, JSON.parse(info)]);
      Object.assign(window, { sent, noteEditor: { handlePageEvent } });
    });
    await page.goto(builtPage('mindmap/index'));
    return new OutlinePage(page);
  }

  static async open(browser: Browser, ...payload: Parameters<typeof payloadOf>): Promise<OutlinePage> {
    // The platform goes to the viewport here and to the payload below; left out, both fall back to
    // "mac".
    const outline = await OutlinePage.load(browser, payload[1]);
    await outline.setup(...payload);
    return outline;
  }

  /** Calls of the host in one turn of the page. */
  host<Value, Result>(run: (VQ: PageObject, value: Value) => Result, value?: Value): Promise<Result> {
    // The function travels as source text, so it cannot use variables from the test around it.
    // What it needs must come through value and survive JSON.
    return this.page.evaluate(`(${run})(VQ, ${JSON.stringify(value)})`);
  }

  async setup(...payload: Parameters<typeof payloadOf>): Promise<void> {
    // Clearing comes before the call, since a contentLoaded sent during setup would otherwise be
    // wiped and the wait below would time out.
    await this.forget();
    expect(await this.host((VQ, given) => VQ.setup(given), payloadOf(...payload))).toBe(1);
    await this.told('contentLoaded');
  }

  /** Draws from a row to the one below it, as one does to delete or cut both. */
  async selectRows(upper: string, lower: string): Promise<void> {
    const [from, to] = await Promise.all(
      [upper, lower].map(async id => (await this.row(id, '.outline__node-content').boundingBox())!),
    );
    const { mouse } = this.page;
    await mouse.move(from.x + 3, from.y + 8);
    await mouse.down();
    // Intermediate steps give the page a series of mouse moves, as in a real drag, instead of one
    // jump.
    await mouse.move(to.x + 20, to.y + to.height - 3, { steps: 6 });
    await mouse.up();
    await expect.poll(() => this.page.locator('.outline__node--selected').count()).toBe(2);
  }

  exec(name: string, value?: unknown): Promise<unknown> {
    return this.host((VQ, call) => VQ.execCommand(call.name, call.value), { name, value });
  }

  query(name: string): Promise<string | undefined> {
    return this.host((VQ, wanted) => VQ.queryCommandValue(wanted), name);
  }

  hasChanges(): Promise<boolean | null> {
    return this.host(VQ => VQ.queryCommandState('rte.changes'));
  }

  async switchTo(mode: string): Promise<void> {
    await this.forget();
    await this.exec('switchmode', mode);
    await this.told('contentLoaded');
  }

  sent(): Promise<HostWindow['sent']> {
    return this.page.evaluate(() => (window as unknown as HostWindow).sent);
  }

  async names(): Promise<string[]> {
    return (await this.sent()).map(([name]) => name);
  }

  async forget(): Promise<void> {
    // Empties the array in place because the recorder keeps pushing to that same array; a new one
    // on the window would stay empty.
    await this.page.evaluate(() => (window as unknown as HostWindow).sent.splice(0).length);
  }

  /** Waits for the notification, and answers with what its latest one said. */
  async told(name: string): Promise<Record<string, unknown>> {
    // Returns at once if the name is already in the list, so callers wanting a fresh notification
    // call forget first.
    await this.page.waitForFunction(
      wanted => (window as unknown as HostWindow).sent.some(([sent]) => sent === wanted),
      name,
    );
    // Reversing touches only the copy brought over from the page, not the recorded order.
    return (await this.sent()).reverse().find(([sent]) => sent === name)![1];
  }

  /** The tree as the host would save it now. */
  saved(): Promise<MindMapNode> {
    // The content value is JSON around vqml. Parsing that as HTML undoes the escapes made by
    // vqmlOf, so the text of center is the tree's JSON again.
    return this.host(VQ => {
      const { value } = JSON.parse(VQ.queryCommandValue('content')!);
      return JSON.parse(
        new DOMParser().parseFromString(value, 'text/html').querySelector('center')!.textContent!,
      );
    });
  }

  async shape(): Promise<string> {
    return shape(await this.saved());
  }

  /**
   * The child combinator keeps to the node's own item and leaves out nested nodes. An attribute
   * selector is used because "#1" is not a valid CSS id selector.
   */
  row(id: string, part = '') {
    return this.page.locator(`.outline__node[id="${id}"] > .outline__item ${part}`);
  }

  async write(id: string, ...keys: string[]): Promise<void> {
    await this.row(id, '.outline__node-content').click();
    // Keys go to whatever has focus, so typing waits until this row's editor has it.
    await this.row(id, '[contenteditable]:focus').waitFor();
    await this.press(...keys);
  }

  /** Keys by their names; what stands in quotes is typed. */
  async press(...keys: string[]): Promise<void> {
    // Each key is awaited to keep the order: "Enter" is pressed as a key, while '"ab"' loses its
    // quotes and is typed as ab.
    for (const key of keys)
      await (key.startsWith('"') ? this.page.keyboard.type(key.slice(1, -1)) : this.page.keyboard.press(key));
  }
}

/**
 * Browser.newPage gives each page its own context, so closing the contexts closes the pages and
 * leaves the browser running for the next test.
 */
export const closePages = (browser: Browser) =>
  Promise.all(browser.contexts().map(context => context.close()));
