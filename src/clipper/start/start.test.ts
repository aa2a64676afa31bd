/*
 * Runs the start of a clip and the bridge against a fake host that records each call as a string,
 * so that a test can compare what the host was told and in which order. Fake timers stand in for
 * the waiting. The query library is left unset before each test, and a test that wants the clip to
 * start sets it itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clipperWindow } from '../page/clipperWindow';
import { queryLib } from '../queryLib/queryLib';
import { createBridge } from './bridge';
import { Console } from './Console';
import { clipperInit } from './start';

let host: { calls: string[] };
let lines: string[];

beforeEach(() => {
  vi.useFakeTimers();
  host = { calls: [] };
  lines = [];
  // Caught lines serve as evidence of the waiting, which the host never hears of.
  vi.spyOn(console, 'log').mockImplementation(line => lines.push(String(line)));
  clipperWindow.PageClipInterface = {
    getImageSites: () => '[]',
    articleReady: url => host.calls.push(`ready ${url}`),
    clipFailed: () => host.calls.push('failed'),
    getResource: href => host.calls.push(`get ${href}`),
  };
  clipperWindow.Browser = createBridge();
  clipperWindow.PageInfo = class {
    getDefaultArticle(callback: () => void) {
      callback();
    }
  };
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  clipperWindow.queryLibLuzenta = undefined;
  // The list is fixed before the loop starts, so the style is still found although the div before
  // it goes first.
  for (const element of document.querySelectorAll('#cssRulesCheckDiv, #cssRulesCheckDiv + style'))
    element.remove();
});

test('a complete page is clipped at the first check, once', () => {
  clipperWindow.queryLibLuzenta = queryLib;
  clipperInit();
  expect(host.calls).toEqual([]);
  vi.advanceTimersByTime(100);
  expect(host.calls).toEqual([`ready ${document.URL}`]);
  // Ten more intervals would pass here, so a timer left running would report again.
  vi.advanceTimersByTime(1000);
  expect(host.calls).toHaveLength(1);
});

test('it waits for the query library', () => {
  clipperInit();
  vi.advanceTimersByTime(100);
  expect(lines.some(line => line.startsWith('waiting for preconditions'))).toBe(true);
  expect(host.calls).toEqual([]);
  clipperWindow.queryLibLuzenta = queryLib;
  // The second check, at 200 ms, finds the library that the first one missed.
  vi.advanceTimersByTime(100);
  expect(host.calls).toHaveLength(1);
});

test('a page analysis that breaks fails the clip', () => {
  clipperWindow.queryLibLuzenta = queryLib;
  clipperWindow.PageInfo = class {
    getDefaultArticle() {
      throw new Error('broken');
    }
  };
  clipperInit();
  vi.advanceTimersByTime(100);
  expect(host.calls).toEqual(['failed']);
});

test('the page’s scripts hand on the console’s operations', () => {
  const lines: unknown[] = [];
  const { error, table } = new Console({
    error: (line: unknown) => lines.push(line),
    table: 1,
  }) as unknown as Console & {
    table: unknown;
  };
  // forEach calls it without an object and adds the index and the array; only the first argument
  // is recorded.
  ['a', 'b'].forEach(error);
  expect(lines).toEqual(['a', 'b']);
  expect(table).toBe(1);
});

test('the bridge passes style-sheet requests, and survives their answers', () => {
  const bridge = createBridge();
  bridge.sendToExtension({ name: 'simSearch_receivePageInfo' });
  bridge.sendToExtension({ href: 'a.css' });
  expect(host.calls).toEqual(['get a.css']);
  const response = { href: 'a.css', responseText: '' };
  // No handler is registered yet, so this takes the path where the bridge catches its own error.
  expect(() => bridge.handleResourceResponse?.(response)).not.toThrow();
  const [first, second] = [vi.fn(), vi.fn()];
  bridge.addMessageHandlers({ content_textResource: first, getInfo: vi.fn() });
  bridge.addMessageHandlers({ content_textResource: second });
  // A set without the style-sheet key must not clear the second handler.
  bridge.addMessageHandlers({ setFavIconUrl: vi.fn() });
  bridge.handleResourceResponse?.(response);
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenCalledWith(response);
});
