/*
 * Drives the chooser through a real `DravoMediator` whose two editors are small objects with a
 * fixed answer for the note's content. `start` sets up a fresh page; the tests then switch and
 * check which editor is active, what config it was given and whether the app lock is back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { MediatorApp } from '../../../common/host/mediator/MediatorApp';
import { localStore } from '../../../common/storage/localStore';
import { DravoMediator } from '../DravoMediator';
import { EditorChooserApp } from './EditorChooserApp';

// The first test stores `dravo` as the choice, which would otherwise decide the editor in whatever
// runs after it.
afterEach(() => void localStore.removeItem('dravo_editorChoice'));

function editorApp(answer: object) {
  return {
    isEditor: true,
    init() {},
    setup: vi.fn<MediatorApp['setup']>(() => true),
    cleanup: vi.fn(),
    activate: () => true,
    deactivate() {},
    run() {},
    // The `reference` is there to be dropped: the first test expects the carried resource to hold
    // only its hash.
    queryCommandValue: (name: string) => (name === 'content' ? answer : [{ hash: 'a1', reference: 'r' }]),
  };
}

/** A page that has both editors. */
async function start(answer: object, config: object = {}) {
  const apps = { wj: new EditorChooserApp(), dravo: editorApp(answer), kordo: editorApp(answer) };
  const ignore = () => {};
  const VQ = new DravoMediator({
    name: 'VQ',
    readyNotification: 'ready',
    filterLogObject: (_, value) => value,
    apps: Object.fromEntries(
      Object.entries(apps).map(([name, app]) => [name, { getApp: async () => app, bundled: true }]),
    ),
    record: { activeApp: ignore, user: ignore, teamEdition: ignore, enabledApp: ignore },
  });
  await VQ.init();
  VQ.setup({ lockDefaultApp: true, rte: { vqml: 'old' }, ...config });
  return { VQ, ...apps };
}

test('a switch carries the note as it is now, and is remembered', async () => {
  const { VQ, wj, dravo, kordo } = await start({ success: true, value: 'written' });
  expect(VQ.activeApp).toBe('kordo');
  expect(await wj.switchEditor()).toBe(true);
  expect(kordo.cleanup).toHaveBeenCalledOnce();
  expect(dravo.setup.mock.lastCall?.[0].rte).toEqual({ vqml: 'written', resources: { a1: { hash: 'a1' } } });
  expect([VQ.activeApp, VQ.lockDefaultApp]).toEqual(['dravo', true]);
  // This second page names no preferred editor, so only the stored choice can have led to `dravo`.
  expect((await start({})).VQ.activeApp).toBe('dravo');
});

// The two rows are refused at different points: the first when the content is read, the second at
// once, because a template locks the page to `dravo` even against the preference for `kordo`.
test.each([
  ['can’t be read', { success: false }, { preferredEditor: 'dravo' }],
  ['is a contact card', { success: true, value: '' }, { preferredEditor: 'kordo', template: {} }],
])('a note that %s stays where it is', async (_, answer, config) => {
  const { VQ, wj } = await start(answer, config);
  expect(await wj.switchEditor()).toBe(false);
  expect([VQ.activeApp, VQ.lockDefaultApp]).toEqual(['dravo', true]);
});
