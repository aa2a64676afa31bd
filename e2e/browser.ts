import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, type CDPSession, chromium } from 'playwright';
import { launchOptions } from '../scripts/chromium.mjs';

const uncaught: string[] = [];

/** The errors that no page has caught since the last call. Any that a test leaves here fails it. */
export const takePageErrors = (): string[] => uncaught.splice(0);

export async function launch(...args: string[]): Promise<Browser> {
  const browser = await chromium.launch(launchOptions(...args));
  const newContext = browser.newContext.bind(browser);
  // `newPage` comes through here too.
  browser.newContext = async options => {
    const context = await newContext(options);
    context.on('weberror', event => uncaught.push(event.error().stack || String(event.error())));
    return context;
  };
  return browser;
}

/** The address of a built page as the app opens it: a local file. */
export const builtPage = (name: string): string =>
  pathToFileURL(path.resolve(process.env.DIST ?? 'dist', `${name}.html`)).href;

/** An input method shows its word as far as it is composed, with the caret at its end unless it is led back. */
export const composeWord = (keyboard: CDPSession, text: string, caret = text.length) =>
  keyboard.send('Input.imeSetComposition', { text, selectionStart: caret, selectionEnd: caret });
