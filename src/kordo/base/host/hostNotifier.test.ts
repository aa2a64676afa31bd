/*
 * Checks how notifications leave the page and what is taken out of them before they are logged. A
 * fake host object on the global scope collects the arguments of each call in `taken`, and the
 * tests compare that list with what was sent. The host log travels the same way, so its records
 * land in `taken` as well.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getLogger } from '../../../common/log/loggers';
import { nativeLog } from '../log/nativeLog';
import { HostNotifier } from './hostNotifier';

/**
 * The host objects are plain globals, so a test changes hosts by setting or deleting a property
 * here.
 */
const page = globalThis as Record<string, any>;
let taken: unknown[][];

beforeEach(() => {
  taken = [];
  page.noteEditor = { handlePageEvent: (...args: unknown[]) => taken.push(args) };
});

// Both host objects, the log level and the spies outlive a test unless they are undone here.
afterEach(() => {
  delete page.noteEditor;
  delete page.Corvanta;
  getLogger().setLevel('warn', false);
  vi.restoreAllMocks();
});

test('the host gets a versioned notification, through its first object', () => {
  // Without info the payload is an empty object that gains version 1.0. A version given by the
  // caller stays, and an array goes out as it is.
  HostNotifier.send('contentChanged');
  HostNotifier.send('ready', { version: '2' });
  HostNotifier.send('analytics', [{ eventLabel: 'bold' }]);
  expect(taken).toEqual([
    ['contentChanged', '{"version":"1.0"}'],
    ['ready', '{"version":"2"}'],
    ['analytics', '[{"eventLabel":"bold"}]'],
  ]);

  const messages: unknown[] = [];
  // This host takes one JSON message with name and info nested in it, while `noteEditor` gets the
  // info as a string of its own. With both present only this one is called, so `taken` stays at
  // three.
  page.Corvanta = { handlePageEvent: (_name: string, message: string) => messages.push(JSON.parse(message)) };
  expect(HostNotifier.send('ready')).toBe(true);
  expect(messages).toEqual([{ name: 'ready', info: { version: '1.0' } }]);
  expect(taken).toHaveLength(3);
});

test('without a host the notification goes to the parent window', async () => {
  delete page.noteEditor;
  const message = new Promise<MessageEvent>(resolve => {
    window.parent.addEventListener('message', function listen(event: MessageEvent) {
      if (event.data?.name !== 'styleChanged') return;
      window.parent.removeEventListener('message', listen);
      resolve(event);
    });
  });
  // False means that no host object took it, though the message is still posted. The cast lets a
  // payload through that is not a full `StyleState`.
  expect(HostNotifier.send('styleChanged', { module: 'content' } as never)).toBe(false);
  expect((await message).data).toEqual({
    name: 'styleChanged',
    info: '{"module":"content","version":"1.0"}',
  });
});

test('the console never shows what the host alone may see', () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {});
  getLogger().setLevel('info', false);
  HostNotifier.send('encrypt', { plainText: 'my secret' });
  // The host needs the real text; only the console's copy is redacted.
  expect(taken[0][1]).toContain('my secret');
  expect(info).toHaveBeenCalledOnce();
  expect(info.mock.calls.join()).toContain('#removed#');
  expect(info.mock.calls.join()).not.toContain('my secret');
});

test('host log records are short, redacted, and only there once switched on', () => {
  // Empties `taken` as it reads, so each call returns just the records since the last one, without
  // their varying prefix.
  const lines = () =>
    taken.splice(0).map(([, info]) => JSON.parse(info as string).log.replace(/^k:\S+ \S+ /, ''));
  // Has to run before `enableHostLog`, as it shows that a log not switched on sends nothing.
  nativeLog.logHostCall('cleanup');
  expect(taken).toEqual([]);

  nativeLog.enableHostLog();
  nativeLog.logCommandRecord({ cmdTypeName: 'execCmd', cmdName: 'undo', returnValue: true });
  // Leaves no line in the expected list, unlike `undo` before it.
  nativeLog.logCommandRecord({ cmdTypeName: 'execCmd', cmdName: 'bold', returnValue: true });
  nativeLog.logCommandRecord({
    cmdTypeName: 'queryCmdVal',
    cmdName: 'content',
    returnValue: '{"value":"<vq-note>my secret</vq-note>"}',
    appendMsg: 'vqml的长度：28',
  });
  nativeLog.logHostCall('setup', { guid: 'g1', title: 'my secret', vqml: 'my secret', contentClass: '' });
  expect(lines()).toEqual([
    "execCmd('undo') => true",
    "queryCmdVal('content') vqml的长度：28",
    'setup({"guid":"g1","title":"#removed#","contentClass":""})',
  ]);

  nativeLog.setVerboseLog(true);
  nativeLog.logHostCall('initializeKordo', { rte: { aiConfig: {} }, user: { authToken: 'my secret' } });
  nativeLog.logCommandRecord({
    cmdTypeName: 'execCmd',
    cmdName: 'rte.content',
    cmdValue: { content: 'my secret' },
  });
  expect(lines().join()).not.toContain('my secret');
  nativeLog.setVerboseLog(false);
});

test('at full length, too, the host log holds nothing of what a command has cut', () => {
  nativeLog.enableHostLog();
  nativeLog.setVerboseLog(true);
  const returnValue = '{"plain":"my secret","html":"<p>my secret</p>"}';
  nativeLog.logCommandRecord({ cmdTypeName: 'execCmd', cmdName: 'cut', returnValue });
  // Switched back before the expectations, so that a failing one cannot leave the log verbose.
  nativeLog.setVerboseLog(false);
  // Proves that a record was written at all; otherwise the next line would also pass on an empty
  // log.
  expect(taken.join()).toContain('#removed#');
  expect(taken.join()).not.toContain('my secret');
});
