/*
 * Drives a `Mediator` with fake apps and a fake host object, and checks what either side gets to
 * see. `start` puts `page.noteEditor` in place, which parses notifications back from JSON into
 * `sent`, and makes a mediator around the given apps. It does not call `init`: a test that sets a
 * page up awaits that first and then calls `setup`. Some notifications leave from a timer, so
 * tests poll `sent` for those. The host objects are globals and are removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createLogFilter } from '../redaction';
import { Mediator, type MediatorOptions } from './Mediator';
import type { MediatorApp } from './MediatorApp';

const page = globalThis as Record<string, any>;

/**
 * Agrees to everything and has the functions that `register` insists on; `members` come last and
 * so replace the defaults.
 */
function makeApp(members: Partial<MediatorApp> = {}): MediatorApp {
  return {
    init: vi.fn(),
    setup: vi.fn(() => true),
    cleanup: vi.fn(),
    activate: vi.fn(() => true),
    deactivate: vi.fn(),
    run: vi.fn(() => true),
    ...members,
  };
}

async function start(apps: Record<string, MediatorApp>, options: Partial<MediatorOptions> = {}) {
  const sent: { name: string; info: any }[] = [];
  page.noteEditor = {
    handlePageEvent: (name: string, info: string) => sent.push({ name, info: JSON.parse(info) }),
  };
  const record = { activeApp: vi.fn(), user: vi.fn(), teamEdition: vi.fn(), enabledApp: vi.fn() };
  const mediator = new Mediator({
    name: 'TM',
    readyNotification: 'templatemanager.ready',
    apps: Object.fromEntries(
      Object.entries(apps).map(([name, app]) => [name, { getApp: async () => app, bundled: true }]),
    ),
    filterLogObject: createLogFilter({ setup: ['user.authToken'], ec_insert: [] }),
    record,
    ...options,
  });
  return { mediator, record, sent };
}

afterEach(() => {
  delete page.noteEditor;
  delete page.Corvanta;
});

test('a page is set up once it is ready, and each app gets its own part of the payload', async () => {
  const list = makeApp({ config: { user: undefined } });
  const background = makeApp({ appType: 'background' });
  const { mediator, sent } = await start({ list, background });
  // Setup is refused before it keeps the payload, so this early try leaves nothing for the next
  // one to clean up.
  expect(() => mediator.setup({ defaultApp: 'list' })).toThrow('wait for a "ready" notification');
  await mediator.init();
  // The ready notification leaves from a timer that `init` sets, hence the poll.
  await expect.poll(() => sent).toEqual([{ name: 'templatemanager.ready', info: { version: '1.0' } }]);

  const payload = { defaultApp: 'list', user: { userID: 7 }, note: {}, list: { size: 3 } };
  expect(mediator.setup(JSON.stringify(payload))).toBe(true);
  // `size` comes out of the app's own section. `user` is passed because `config` has that key,
  // even with an undefined value; `note` was not asked for and stays out.
  expect(list.setup).toHaveBeenCalledWith({ user: { userID: 7 }, size: 3 });
  // The background app is listed second, yet has to be set up first.
  expect(vi.mocked(background.setup).mock.invocationCallOrder[0]).toBeLessThan(
    vi.mocked(list.setup).mock.invocationCallOrder[0],
  );
  expect(mediator.isActive('list')).toBe(true);
  // Activating one app deactivates the other registered ones, background apps too.
  expect(background.deactivate).toHaveBeenCalled();
  await expect.poll(() => sent.at(-1)?.name).toBe('setupDone');

  mediator.setup(payload);
  // The second setup finds the first one done and cleans up after it by itself.
  expect(list.cleanup).toHaveBeenCalledOnce();
  expect(await mediator.setup({ ...payload, async: true })).toBe(true);
  expect(list.setup).toHaveBeenCalledTimes(3);
});

test.each<[end: string, last: () => unknown, isAsync?: boolean]>([
  ['went well', () => true],
  ['was refused', () => false],
  [
    'failed',
    () => {
      throw new Error('no');
    },
  ],
  ['is still under way', () => new Promise(() => {}), true],
])('a setup after one that %s finds nothing of it', async (_, last, isAsync = false) => {
  // Stands for what an app leaves behind: its name goes in when a setup gives a truthy result and
  // comes out at cleanup.
  const open = new Set<string>();
  let answer = last;
  const appThat = (name: string, setup: () => unknown) =>
    makeApp({
      setup: () => {
        // Fails when an app is set up on top of an earlier setup that was not cleaned up.
        expect([...open]).not.toContain(name);
        const result = setup();
        // A pending promise is truthy too, so a setup that is still under way counts as open.
        if (result) open.add(name);
        return result;
      },
      cleanup: () => open.delete(name),
    });
  const background = { ...appThat('background', () => true), appType: 'background' as const };
  const { mediator } = await start({ background, editor: appThat('editor', () => answer()) });
  await mediator.init();
  try {
    void mediator.setup({ defaultApp: 'editor', async: isAsync });
  } catch {
    // The host hears of it, and opens another note.
  }
  // An async setup reaches the apps only after some awaits, so the test waits for the background
  // app.
  await expect.poll(() => [...open]).toContain('background');
  // The mediator calls `cleanup` on enabled apps only, and an app whose promise is pending is not
  // enabled yet, so its name is taken out by hand.
  if (isAsync) open.delete('editor');
  answer = () => true;
  mediator.setup({ defaultApp: 'editor' });
  expect([...open]).toEqual(['background', 'editor']);
});

test('commands reach the active app, or the background app that takes them', async () => {
  const active = makeApp({ execCommand: vi.fn(() => 'done'), queryCommandValue: () => 'value' });
  const background = makeApp({
    appType: 'background',
    execCommands: ['resolve'],
    execCommand: vi.fn(() => 'answered'),
  });
  const { mediator } = await start({ active, background });
  await mediator.init();
  mediator.setup({ defaultApp: 'active' });
  expect(mediator.execCommand('insert', '{"a":1}')).toBe('done');
  expect(active.execCommand).toHaveBeenCalledWith('insert', { a: 1 }, undefined);
  expect(mediator.execCommand('resolve')).toBe('answered');
  // The app has no `queryCommandState`, so its `queryCommandValue` is asked instead.
  expect(mediator.queryCommandState('bold')).toBe('value');
  // Each entry runs as a command of its own. The answer is true whatever the entries return; this
  // one gives 'done'.
  expect(mediator.execCommand('activateapp', '[{"execCommand":"insert","value":5}]')).toBe(true);
  expect(active.execCommand).toHaveBeenLastCalledWith('insert', 5, undefined);
});

test('null is what a host leaves out, unless it says something to the command', async () => {
  const app = makeApp({ execCommand: vi.fn(), queryCommandValue: vi.fn() });
  const { mediator } = await start({ app }, { nullCommands: ['resize'] });
  await mediator.init();
  mediator.setup({ defaultApp: 'app' });
  const given = { title: null, boxes: [null, { top: 0, left: null }], text: '' };
  const read = { boxes: [{ top: 0 }], text: '' };
  mediator.execCommand('insert', given, null);
  // A null in an array goes with its place, a null field with its key, and a null `extra` arrives
  // as undefined.
  expect(app.execCommand).toHaveBeenLastCalledWith('insert', read, undefined);
  // The module's name does not count: `rte.resize` is looked up as `resize`, so the nulls stay,
  // here in parsed JSON text.
  mediator.execCommand('rte.resize', JSON.stringify(given));
  expect(app.execCommand).toHaveBeenLastCalledWith('rte.resize', given, undefined);
  mediator.queryCommandValue('content', given);
  expect(app.queryCommandValue).toHaveBeenLastCalledWith('content', read);
  const whole = { due: new Date(0), bytes: new Uint8Array([1]) };
  mediator.execCommand('insert', { ...given, ...whole });
  expect(app.execCommand).toHaveBeenLastCalledWith('insert', { ...read, ...whole }, undefined);
});

test('only an enabled app answers, and nobody is asked in silence', async () => {
  const app = makeApp({ runCommands: ['open'], queries: ['list'], query: () => 'plain' });
  const { mediator } = await start({ app });
  await mediator.init();
  // Both calls throw at once instead of returning a rejected promise, so nothing is awaited.
  expect(() => mediator.run('save')).toThrow('Assert failed: no app registered to handle command save');
  expect(() => mediator.query('list')).toThrow(
    'Assert failed: a disabled app cannot accept queries: app::list',
  );
  mediator.setup({ defaultApp: 'app' });
  expect(mediator.run('open', 1, 2)).toBe(true);
  expect(app.run).toHaveBeenCalledWith('open', 1, 2);
  await expect(mediator.query('list')).resolves.toBe('plain');
});

test('with the lock on, another app is the decision of the host', async () => {
  const { mediator, sent } = await start({ app: makeApp(), refusing: makeApp({ activate: () => false }) });
  await mediator.init();
  mediator.setup({ defaultApp: 'app', lockDefaultApp: true });
  const payload = [{ execCommand: 'applytemplate', value: { guid: 'g' } }];
  // `wj` is not registered, yet nothing throws: the lock is checked before the name.
  expect(mediator.activate('wj', payload)).toBe(false);
  // This went out at once while `setupDone` still waits for its timer, so it is the last entry.
  expect(sent.at(-1)).toEqual({ name: 'activateapp', info: { app: 'wj', payload, version: '1.0' } });
  mediator.disableAppLock();
  expect(() => mediator.activate('wj')).toThrow('Assert failed: unknown app to activate: wj');
  // `activeApp` is `refusing` while that app is asked, and goes back to `app` when it says no.
  expect(mediator.activate('refusing')).toBe(false);
  expect(mediator.activeApp).toBe('app');
});

test('the first host object takes a notification, with the version it came with', async () => {
  const { mediator, sent } = await start({});
  page.Corvanta = { handlePageEvent: vi.fn() };
  expect(mediator.notify('saved', { version: '2' })).toBe(true);
  // This host object gets name and info together in one JSON text, and the given version is kept.
  expect(page.Corvanta.handlePageEvent).toHaveBeenCalledWith(
    'saved',
    '{"name":"saved","info":{"version":"2"}}',
  );
  expect(sent).toEqual([]);
});
