/*
 * Runs both command objects against real stores and reads the page state afterwards, then checks
 * how notifications reach host objects set on `globalThis`. `fullGraph` makes a new store for each
 * use, so no state carries over. Host objects and fake timers are cleared after each test, since a
 * host left behind would take the next test's notifications.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { GraphSubType } from '../base/graphTypes';
import { announceReady, notify } from '../base/notify';
import { createGraphStore } from '../store/globalStore';
import { fullGraphSlice, twoWayLinkSlice } from '../store/pageSlice';
import { fullGraphCommands, twoWayLinkCommands } from './commands';

const host = globalThis as any;

afterEach(() => {
  delete host.corvantaClient;
  delete host.noteEditor;
  vi.useRealTimers();
});

const fullGraph = () => {
  const store = createGraphStore(fullGraphSlice);
  return { run: fullGraphCommands(store).execCommand, page: () => store.getState().page };
};

// "zh-TW" contains "zh" and becomes "zh_CN"; "ZH" doesn't, because the search minds case. A type
// other than "bidi" counts as the atlas, while a missing one leaves the initial null, as a missing
// config leaves locale and dark mode.
test.each([
  [{ locale: 'zh-TW', darkmode: true }, 'bidi', 'zh_CN', true, GraphSubType.Bidi],
  [{ locale: 'fr' }, 'knowledgeAtlas', 'en', false, GraphSubType.KnowledgeAtlas],
  [{ locale: 'ZH' }, 'other', 'en', false, GraphSubType.KnowledgeAtlas],
  [undefined, undefined, '', false, null],
])('setup with %o and the type %s', (graphConfig, graphType, locale, darkmode, subType) => {
  const payload = { nodes: [], edges: [], graphConfig, graphType };
  for (const form of [payload, JSON.stringify(payload)]) {
    const { run, page } = fullGraph();
    run('setupKnowledgeGraph', form);
    expect(page()).toMatchObject({ hasSetupdone: true, locale, darkmode, graphTypeForMobile: subType });
    expect(page().graphData).toEqual(JSON.parse(JSON.stringify(payload)));
  }
});

test('a setup that can not be read changes nothing', () => {
  const { run, page } = fullGraph();
  const before = page();
  expect(() => run('setupKnowledgeGraph', '{')).toThrow(SyntaxError);
  // Without a locale the command throws before its first dispatch, so the page is still the very
  // same object at the end.
  expect(() => run('setupKnowledgeGraph', { nodes: [], graphConfig: {} })).toThrow();
  // Commands are looked up in a `Map`, so a name that plain objects inherit finds nothing and the
  // call does nothing.
  run('constructor' as never, {});
  expect(page()).toBe(before);
});

test('the other commands set what they name', () => {
  const { run, page } = fullGraph();
  run('changeMode', '{"darkmode":true}');
  run('setNodeTitles', { a: 'A' });
  run('updateKnowledgeGraphEdges', { edges: [] });
  run('updateKnowledgeGraph', { nodes: [] });
  expect(page()).toMatchObject({
    hasSetupdone: false,
    darkmode: true,
    titlesMap: { a: 'A' },
    propareToUpdateEdges: [],
    graphData: { nodes: [] },
  });
  // An empty text isn't JSON, but a command without parameters never has its argument parsed. Each
  // run stores a new random number, which is how a repeated order shows as a change.
  run('clearInstruction', '');
  const first = page().clearInstruction;
  run('clearInstruction');
  expect(page().clearInstruction).not.toBe(first);

  const store = createGraphStore(twoWayLinkSlice);
  // The two-way link object has no command of this name, so its store stays as it was.
  twoWayLinkCommands(store).execCommand('setupKnowledgeGraph' as never, {});
  expect(store.getState().page.hasSetupdone).toBe(false);
  twoWayLinkCommands(store).execCommand('setupBiDirectionalLink', { currentNodeGuid: 'a' });
  expect(store.getState().page).toMatchObject({ hasSetupdone: true, graphData: { currentNodeGuid: 'a' } });
});

test('notifications go to the first host object that can take them', () => {
  expect(notify('firstRenderFinish')).toBe(false);
  // This object comes first in the order of channels but lacks the method, so the notification
  // passes on to `noteEditor`.
  host.corvantaClient = {};
  host.noteEditor = { handlePageEvent: vi.fn() };
  expect(notify('firstRenderFinish')).toBe(true);
  expect(host.noteEditor.handlePageEvent).toHaveBeenCalledWith('firstRenderFinish', '{"version":"1.0"}');
});

test('the page announces itself until a host is there, and then no more', () => {
  vi.useFakeTimers();
  announceReady();
  // The tries at 0, 100 and 200 ms find no host. The one at 300 ms does, and sets no further
  // timer, so exactly one call is recorded.
  vi.advanceTimersByTime(250);
  host.corvantaClient = { postNotification: vi.fn() };
  vi.advanceTimersByTime(1000);
  expect(host.corvantaClient.postNotification.mock.calls).toEqual([
    ['ready', expect.stringMatching(/^\{"supportWebGL":(true|false)\}$/)],
  ]);
});
