/*
 * Drives the template gallery in a browser page and plays its host from two sides: network routes
 * answer for the user's service, and a script planted in the page supplies the object that the
 * gallery reports to. Opening puts the routes and that script in place before the page loads,
 * waits for the single "ready" report and then sends the settings, so a caller receives a gallery
 * that has been set up. What the gallery reports gathers in an array inside the page, and what it
 * asks of the service gathers in an array of the test, and tests read both afterwards.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser, BrowserContextOptions, Page, Request, Route } from 'playwright';
import { expect } from 'vitest';
import { templateCatalogue } from '../../host/server/templateCatalogue.mjs';
import { createTemplateService } from '../../host/server/templateService.mjs';
import { deployment } from '../../src/common/deployment.ts';
import { builtPage } from '../browser.ts';

type Payload = Record<string, unknown>;

interface HostWindow {
  sent: { name: string; info: Payload }[];
  brimPattern: Record<string, (argument?: unknown) => void>;
}

export const service = 'https://notes.example';

const android = 'Mozilla/5.0 (Linux; Android 12) AppleWebKit/537.36 Chrome/100.0';
export const devices = {
  phone: {
    viewport: { width: 390, height: 780 },
    hasTouch: true,
    isMobile: true,
    userAgent: `${android} Mobile`,
  },
  tablet: { viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true, userAgent: android },
  desktop: { viewport: { width: 1100, height: 800 } },
} satisfies Record<string, BrowserContextOptions>;

/** Answers as a service does that pages from files may ask. */
export function answer(route: Route, body: string | Buffer | null, contentType = 'text/plain') {
  // A request with credentials is refused by the browser if the answer allows "*", so the asking
  // origin is echoed. The star serves only requests that name no origin.
  const headers = {
    'Access-Control-Allow-Origin': route.request().headers().origin ?? '*',
    'Access-Control-Allow-Credentials': 'true',
  };
  // Only null means 404. An empty string is still an answer with status 200.
  return route.fulfill({ status: body === null ? 404 : 200, headers, contentType, body: body ?? '' });
}

/** The user's service with the host app's catalogue and templates. Returns what it is asked. */
export async function serveTemplates(page: Page, vqml = ''): Promise<Request[]> {
  const asked: Request[] = [];
  const ownTemplates = createTemplateService(async () => ({ vqml }));
  await page.route(`${service}/**`, async route => {
    const request = route.request();
    // Noted before the answer is worked out, so requests that end in a 404 are counted too.
    asked.push(request);
    const { pathname, searchParams } = new URL(request.url());
    // "/third/template/content/x" splits into "", "third", "template", "content" and "x": the
    // first two are skipped, the area is "template" and the rest is "content" and "x". Decoding
    // after the split keeps an encoded slash inside its own segment.
    const [, , area, ...rest] = pathname.split('/').map(decodeURIComponent);
    if (area === 'template')
      return answer(
        route,
        await ownTemplates(request.method(), rest, request.postDataBuffer() ?? Buffer.from('')),
      );
    // Where the catalogue returns nothing, the body falls back to null and so becomes a 404.
    const [contentType, body = null] = templateCatalogue(rest, service, searchParams) ?? [];
    return answer(route, body, contentType);
  });
  return asked;
}

interface Opening {
  device?: keyof typeof devices;
  /** What follows the file's name in its address. */
  address?: string;
  /** It lies beside the editor that an Android app serves, not in a file. */
  isServed?: boolean;
  config?: Payload;
  before?: (page: Page) => Promise<unknown>;
}

/** The gallery as the app opens it: from its file, with the host's object in place. */
export class GalleryPage {
  private constructor(
    readonly page: Page,
    readonly asked: Request[],
  ) {}

  static async open(
    browser: Browser,
    { device = 'desktop', address = '', isServed, config, before }: Opening = {},
  ) {
    const page = await browser.newPage(devices[device]);
    const gallery = new GalleryPage(page, await serveTemplates(page));
    // An Android app serves the editor under an address of the web.
    await page.route('**/access_wj_local/**', route => {
      const file = path.resolve(
        process.env.DIST ?? 'dist',
        route.request().url().split('/access_wj_local/')[1],
      );
      const contentType =
        { '.html': 'text/html', '.css': 'text/css' }[path.extname(file)] ?? 'text/javascript';
      return route.fulfill({ contentType, body: readFileSync(file) });
    });
    await page.addInitScript(() => {
      // Init scripts run in frames as well. Only the top window gets the host's object.
      if (window !== top) return;
      const sent: object[] = [];
      // The name that counts later is the one inside the parsed message, not the first argument.
      const handlePageEvent = (_name: string, text: string) => sent.push(JSON.parse(text));
      Object.assign(window, { sent, brimPattern: { handlePageEvent } });
    });
    // Playwright tries the route that was added last first, so routes added here win over those
    // above, and they are in place for the first load.
    await before?.(page);
    const served = `https://${deployment.serviceHost}/access_wj_local/brimPattern/index.html`;
    await page.goto((isServed ? served : builtPage('brimPattern/index')) + address);
    await expect.poll(() => gallery.told('ready')).toHaveLength(1);
    await gallery.setup(config);
    return gallery;
  }

  /**
   * User and templates are merged key by key with the defaults, whereas any other key replaces its
   * default whole: { user: { userID: 2 } } keeps the token, but { rte: {} } loses the locale.
   * Object(undefined) is an empty object, so both may be missing.
   */
  setup({ user, templates, ...config }: Payload = {}, operation = 'setup'): Promise<void> {
    return this.call(operation, {
      env: { client: 'web' },
      rte: { locale: 'en' },
      ...config,
      user: { userID: 1, serviceHost: new URL(service).host, authToken: 'token', ...Object(user) },
      templates: { url: service, staticSite: `${service}/third/advanced-template`, ...Object(templates) },
    });
  }

  call(operation: string, argument?: unknown): Promise<void> {
    // The argument crosses into the page as JSON text. With no argument, stringify gives undefined
    // and the operation is called with that.
    return this.page.evaluate(([name, given]) => (window as unknown as HostWindow).brimPattern[name](given), [
      operation,
      JSON.stringify(argument),
    ] as const);
  }

  async sent(): Promise<HostWindow['sent']> {
    return this.page.evaluate(() => (window as unknown as HostWindow).sent);
  }

  async told(name: string): Promise<Payload[]> {
    return (await this.sent()).filter(entry => entry.name === name).map(({ info }) => info);
  }

  button(name: string | RegExp) {
    return this.page.getByRole('button', { name, exact: true });
  }

  requests(part: string): Request[] {
    return this.asked.filter(request => request.url().includes(part));
  }
}
