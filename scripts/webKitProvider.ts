/** Lets the unit tests run in WebKit: their keys and their mouse come from its own driver. */
import path from 'node:path';
import { parseKeyDef } from '@vitest/browser';
import { playwright } from '@vitest/browser-playwright';
import type { BrowserProvider, TestProject } from 'vitest/node';
import { WebKitWindow } from './webKit.mjs';
import type { Place } from './webKitPointer.ts';

interface Context {
  window: WebKitWindow;
}

interface PointerOptions {
  button?: 'left' | 'middle' | 'right';
  modifiers?: string[];
}

/**
 * Zero times only moves the pointer, which is how hovering is done. The button's place in the list
 * is its number for the driver: left 0, middle 1, right 2. Modifiers go down before the pointer
 * moves and come up after the last click.
 */
const click =
  (times: number) =>
  async ({ window }: Context, { x, y }: Place, { button = 'left', modifiers = [] }: PointerOptions = {}) => {
    await window.act(modifiers.map(key => ['keyDown', key]));
    await window.point(x, y, times, ['left', 'middle', 'right'].indexOf(button));
    await window.act(modifiers.map(key => ['keyUp', key]));
  };

/**
 * Turns Vitest's notation into key strokes: "{Shift>}a{/Shift}" becomes Shift down, a down, a up,
 * Shift up. Keys left down are returned as `unreleased` and come back in with the next call, so
 * one call can hold a key for another.
 */
async function keyboard({ window }: Context, text: string, { unreleased }: { unreleased: string[] }) {
  const held = new Set(unreleased);
  const actions: ['keyDown' | 'keyUp', string][] = [];
  for (const { releasePrevious, releaseSelf, repeat, keyDef } of parseKeyDef(text)) {
    const key = keyDef.key!;
    // A key that is still held comes up first, whether the text releases it or presses it again;
    // in the second case a new stroke follows.
    if (held.delete(key)) actions.push(['keyUp', key]);
    if (releasePrevious) continue;
    for (let i = 0; i < repeat; i++) actions.push(['keyDown', key]);
    if (releaseSelf) actions.push(['keyUp', key]);
    else held.add(key);
  }
  await window.act(actions);
  return { unreleased: [...held] };
}

/** As a hand does it. */
async function fill(context: Context, place: Place, text: string) {
  // The click gives the field the focus that the keys need. The old text is selected and deleted
  // before the new one is typed, so an empty `text` just clears the field.
  await click(1)(context, place);
  await context.window.press('Control+a', 'Backspace', `"${text}"`);
}

const commands = {
  __vitest_click: click(1),
  __vitest_dblClick: click(2),
  __vitest_tripleClick: click(3),
  __vitest_hover: click(0),
  __vitest_fill: fill,
  __vitest_keyboard: keyboard,
  // Lets go of the keys that a test left down, which would otherwise act on the next test in the
  // same window.
  __vitest_cleanup: ({ window }: Context, { unreleased }: { unreleased: string[] }) =>
    window.act(unreleased.map(key => ['keyUp', key])),
};

class WebKitProvider implements BrowserProvider {
  readonly name = 'webkit';
  readonly supportsParallelism = true;
  readonly initScripts = [
    // How a test names an element is the same in both.
    path.resolve('node_modules/@vitest/browser-playwright/dist/locators.js'),
    path.resolve('scripts/webKitPointer.ts'),
  ];
  /**
   * By session. Each window has its own driver and screen, so sessions can run side by side
   * without sharing keys or pointer.
   */
  private readonly windows = new Map<string, WebKitWindow>();

  constructor(project: TestProject) {
    for (const [name, command] of Object.entries(commands))
      project.browser!.registerCommand(name as never, command as never);
  }

  getCommandsContext = (session: string) => ({ window: this.windows.get(session) });

  async openPage(session: string, url: string): Promise<void> {
    // A session that opens another page starts with a new window; the old one's programs have
    // ended before that.
    await this.windows.get(session)?.close();
    const window = await WebKitWindow.open();
    this.windows.set(session, window);
    await window.goto(url);
  }

  async close(): Promise<void> {
    await Promise.all([...this.windows.values()].map(window => window.close()));
    this.windows.clear();
  }
}

/**
 * Keeps what Playwright's provider declares and puts its own name, browser and factory over it, so
 * the order of the spread matters.
 */
export const webKit = () => ({
  ...playwright(),
  name: 'webkit',
  supportedBrowser: ['webkit'],
  providerFactory: (project: TestProject) => new WebKitProvider(project),
});
