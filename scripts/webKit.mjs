/** WebKit, Safari's engine, as Debian has it: packages `webkit2gtk-driver` and `xvfb`. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { createServer } from 'node:net';
import path from 'node:path';

export const webKitPackages = ['webkit2gtk-driver', 'xvfb'];

/** The small browser that comes with the engine; nothing where it, its driver or a screen without a monitor is missing. */
export function findWebKit() {
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  const isHere = name => folders.some(folder => existsSync(path.join(folder, name)));
  if (!['WebKitWebDriver', 'Xvfb'].every(isHere)) return;
  return readdirSync('/usr/lib')
    .map(folder => `/usr/lib/${folder}/webkit2gtk-4.1/MiniBrowser`)
    .find(file => existsSync(file));
}

async function freePort() {
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = /** @type {import('node:net').AddressInfo} */ (probe.address());
  await once(probe.close(), 'close');
  return port;
}

/** What WebDriver calls the keys that write nothing. */
const keyCodes = {
  ...{
    Backspace: '\ue003',
    Tab: '\ue004',
    Enter: '\ue007',
    Shift: '\ue008',
    Control: '\ue009',
    Alt: '\ue00a',
  },
  ...{ Escape: '\ue00c', PageUp: '\ue00e', PageDown: '\ue00f', End: '\ue010', Home: '\ue011' },
  ...{ ArrowLeft: '\ue012', ArrowUp: '\ue013', ArrowRight: '\ue014', ArrowDown: '\ue015' },
  ...{ Delete: '\ue017', Meta: '\ue03d' },
};

/** No name outside this machine is asked for, whatever a page wants: this port has no proxy. */
const nowhere = '127.0.0.1:9';

/** One window of the browser, with a driver and a screen of its own. */
export class WebKitWindow {
  #address;
  #programs;
  #session = '';

  constructor(address, programs) {
    this.#address = address;
    this.#programs = programs;
  }

  static async open() {
    const binary = findWebKit();
    if (!binary) throw new Error(`WebKit isn't here: install ${webKitPackages.join(' and ')}.`);
    const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1280x900x24', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    const [display] = await once(/** @type {import('node:stream').Readable} */ (screen.stdio[3]), 'data');
    const port = await freePort();
    const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
      env: {
        ...process.env,
        DISPLAY: `:${String(display).trim()}`,
        GDK_BACKEND: 'x11',
        // Its input method composes a character from its number.
        GTK_IM_MODULE: 'gtk-im-context-simple',
        LANG: 'C.UTF-8',
        // Root may open no sandbox.
        ...(process.getuid?.() === 0 && { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }),
      },
      stdio: 'ignore',
    });
    const window = new WebKitWindow(`http://127.0.0.1:${port}`, [driver, screen]);
    try {
      await window.#start(driver, binary);
      return window;
    } catch (error) {
      await window.close();
      throw error;
    }
  }

  async #start(driver, binary) {
    while (!(await this.#ask('GET', '/status').catch(() => undefined))) {
      if (driver.exitCode !== null) throw new Error("WebKit's driver has ended.");
      await new Promise(resolve => setTimeout(resolve, 50));
    }
    // As WebDriver's own setting, the proxy makes one start in three wait for ever.
    const proxy = [`--proxy=http://${nowhere}`, '--ignore-host=localhost', '--ignore-host=127.0.0.1'];
    // Else each error of a page that comes from a file is only called "Script error.".
    const named = '--allow-universal-access-from-file-urls=true';
    const browser = { binary, args: ['--automation', named, ...proxy] };
    const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browser } };
    const { sessionId } = await this.#ask('POST', '/session', { capabilities });
    this.#session = `/session/${sessionId}`;
  }

  async #ask(method, command, body = undefined) {
    const answer = await fetch(this.#address + command, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`${value.error}: ${value.message}`);
    return value;
  }

  /** A command of WebDriver, within this window's session. */
  send(command, body = {}) {
    return this.#ask('POST', `${this.#session}/${command}`, body);
  }

  goto(url) {
    return this.send('url', { url });
  }

  /**
   * Runs a function in the page, and waits for what it promises.
   * @template {unknown[]} Values
   * @template Result
   * @param {(...args: Values) => Result} script
   * @param {Values} args
   * @returns {Promise<Awaited<Result>>}
   */
  run(script, ...args) {
    return this.send('execute/sync', { script: `return (${script})(...arguments)`, args });
  }

  /** @param {['keyDown' | 'keyUp', string][]} actions */
  async act(actions) {
    const known = actions.map(([type, key]) => ({ type, value: keyCodes[key] ?? key }));
    await this.send('actions', { actions: [{ type: 'key', id: 'keys', actions: known }] });
  }

  /** Names of keys, with those held in front ("Shift+Home"); what stands in quotes is typed. */
  press(...keys) {
    const strokes = keys.flatMap(key => (/^".*"$/su.test(key) ? [...key.slice(1, -1)] : [key.split('+')]));
    return this.act(
      strokes.flatMap(stroke => {
        const held = [stroke].flat();
        return [...held.map(key => ['keyDown', key]), ...held.reverse().map(key => ['keyUp', key])];
      }),
    );
  }

  /** Moves the pointer there, and presses a button of the mouse as often as told. */
  async point(x, y, times = 1, button = 0) {
    const clicks = Array.from({ length: times }, () => [
      { type: 'pointerDown', button },
      { type: 'pointerUp', button },
    ]);
    const actions = [
      { type: 'pointerMove', x: Math.round(x), y: Math.round(y), duration: 0 },
      ...clicks.flat(),
    ];
    await this.send('actions', { actions: [{ type: 'pointer', id: 'mouse', actions }] });
  }

  async close() {
    if (this.#session) await this.#ask('DELETE', this.#session).catch(() => {});
    for (const program of this.#programs)
      if (program.exitCode === null && program.kill()) await once(program, 'exit');
  }
}
