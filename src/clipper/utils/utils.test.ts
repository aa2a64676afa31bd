/*
 * Checks the library's helpers one by one, mostly with plain values in and out. The tests of
 * localizing, system info and the cache put their own objects or flags on the shared clipper
 * window, which the code under test reads when it is called. The clock and the user agent are
 * mocked, so results don't depend on the machine or the time of the run.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { clipperWindow } from '../page/clipperWindow';
import { buildGoogleRegEx, componentizeUrl, getNoteURI, getQueryParams } from './addresses';
import { escapeXML, removeControlCharacters, removePunctuation, unescapeXML } from './escaping';
import { localize } from './localize';
import { type RecordCache, setupCache } from './recordCache';
import { generateSystemInfo, parseOperatingSystem } from './systemInfo';

// The window object outlives a test, so messages or a Safari flag left on it would reach the next
// one.
afterEach(() => {
  clipperWindow.Browser = undefined;
  clipperWindow.SAFARI = undefined;
  vi.restoreAllMocks();
});

test.each([
  ['http://www.a.test:80/b/c?d=e#f', 'http', 'www.a.test', 'a.test', ':80', '/b/c', '?d=e#f'],
  ['http://WWW.a.test/b', 'http', 'WWW.a.test', 'WWW.a.test', '', '/b', ''],
  ['http://a.test/b#c?d', 'http', 'a.test', 'a.test', '', '/b#c', '?d'],
  ['http://a.test?b', 'http', 'a.test', 'a.test', '', '', '?b'],
  ['no address', '', '', '', '', '', ''],
])('splits %s', (address, protocol, domain, domainNoWww, port, path, queryString) => {
  expect(componentizeUrl(address)).toEqual({ protocol, domain, domainNoWww, port, path, queryString });
});

test('reads the parameters of a query', () => {
  const params = getQueryParams('http://a.test/?A=1&a=2&b=x+y%20z&c&d=&k=a=b#e=1');
  // "a" comes twice in different case and the last value stays. The plus becomes a space while
  // "%20" is kept, and the fragment adds no parameter. toEqual treats an undefined "c" like an
  // absent one.
  expect({ ...params }).toEqual({ a: '2', b: 'x y%20z', c: undefined, d: '', k: 'a' });
});

test('a note has an address that signs in first', () => {
  const address = getNoteURI('https://a.test', { shardId: 's1', noteGuid: 'g' }, 7, 'S=s1:U/a');
  expect(address).toBe(
    'https://a.test/SetAuthToken.action?auth=S%3Ds1%3AU%2Fa&targetUrl=%2Fshard%2Fs1%2Fnl%2F7%2Fg%2F',
  );
});

test('knows the search service in every country, and nobody else', () => {
  for (const ending of ['com', 'de', 'co.jp', 'com.au', 'cat']) {
    expect(buildGoogleRegEx().test(`https://www.google.${ending}/search`)).toBe(true);
  }
  // "com" is a known ending, but the next character has to be a slash.
  expect(buildGoogleRegEx().test('https://www.google.comx/')).toBe(false);
});

test('escapes and takes back one level', () => {
  // The text already holds "&amp;", which becomes "&amp;amp;" and must come back as "&amp;", not
  // as a bare "&".
  const marks = `a & b < c > "d" 'e' &amp;`;
  expect(unescapeXML(escapeXML(marks))).toBe(marks);
  // References other than the five that escaping writes are left as they are.
  expect(unescapeXML('&#65;&nbsp;')).toBe('&#65;&nbsp;');
});

test('cleans texts', () => {
  // Each mark becomes a space of its own, hence three between "x" and "y". The opening guillemet
  // isn't in the set, the closing one is.
  expect(removePunctuation('sea—sky «x» (y)')).toBe('sea sky «x   y ');
  // Carriage return goes while line feed stays, and U+007F is kept although it is a control
  // character.
  expect(removeControlCharacters('a\u0000\tb\r\n\u0085\uFFFDc\u007f')).toBe('a\tb\nc\u007f');
  expect(removeControlCharacters(undefined)).toBeUndefined();
});

// A piece that only mentions Windows, without the version marker, names no system.
test.each([
  ['Windows NT 10.0', 'Windows'],
  ['Windows NT 6.1', 'Windows 7'],
  ['Windows Phone 8', undefined],
  ['Intel Mac OS X 10_15_7', 'Mac 10.15.7'],
  ['CrOS x86_64 1', 'Chrome OS x86_64 1'],
  ['Linux', 'Linux'],
  ['KHTML, like Gecko', undefined],
])('the system of "%s"', (piece, name) => {
  expect(parseOperatingSystem(piece)).toBe(name);
});

test('names browser and system', () => {
  const agent =
    'Mozilla/5.0 (Linux; Android 9; wv) AppleWebKit/537 (KHTML, like Gecko) Version/4.0 Chrome/99.1 Mobile';
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);
  clipperWindow.SAFARI = true;
  // The agent has both a Version and a Chrome token; the flag alone decides which is read.
  expect(generateSystemInfo()).toEqual({ browser: 'Safari 4.0', os: 'Linux' });
  clipperWindow.SAFARI = false;
  expect(generateSystemInfo().browser).toBe('Chrome 99.1');
});

test('localises a page of its own', () => {
  const messages: Record<string, string> = { hello: '<b>Hi</b>', tip: 'Tip!', ask: 'Ask me' };
  clipperWindow.Browser = {
    addMessageHandlers() {},
    sendToExtension() {},
    i18n: { getMessage: key => messages[key] ?? '' },
  };
  const box = document.createElement('div');
  box.innerHTML =
    '<p message="hello" title="tip">x</p><p message="none">y</p><input placeholder="ask"><input type="radio">';
  // The second paragraph has no message and keeps its "y"; the radio button is passed over without
  // an error.
  localize(box);
  expect(box.innerHTML).toBe(
    '<p message="hello" title="Tip!"><b>Hi</b></p><p message="none">y</p><input placeholder="Ask me"><input type="radio">',
  );
  // A date field is neither written to nor left alone.
  box.innerHTML = '<input type="date">';
  expect(() => localize(box)).toThrow('We need to localize the value of input elements.');
});

test('the record cache drops what is too old or too much', () => {
  const records = new Map<string, { timestamp?: number }>();
  // This store calls back at once, so the results can be checked right after each call. It ignores
  // user and store name and keeps all records in one map.
  clipperWindow.IDB = {
    get: (_u: number, _s: string, key: string, done: (r?: object) => void) => done(records.get(key)),
    put: (_u: number, _s: string, key: string, record: object, done: () => void) => {
      records.set(key, record);
      done();
    },
    getAll: (_u: number, _s: string, _i: null, _r: null, done: (all: object[]) => void) =>
      done([...records.values()]),
    deleteWhere: (_u: number, _s: string, _i: string, value: number | IDBKeyRange, done: () => void) => {
      for (const [key, { timestamp }] of records) {
        // A number must equal the timestamp; a range is asked whether it includes it.
        const hit = typeof value === 'number' ? timestamp === value : value.includes(timestamp);
        if (hit) records.delete(key);
      }
      done();
    },
  };
  const now = vi.spyOn(Date, 'now').mockReturnValue(1000);
  const cache: RecordCache = { idbStoreSuffix: '_x' };
  // The second call runs the installer; before it the cache has neither get nor add.
  setupCache(cache, 2, 500)();
  cache.add?.(1, 'a', 'old', {});
  now.mockReturnValue(1100);
  cache.add?.(1, 'a', 'b', {});
  now.mockReturnValue(1200);
  cache.add?.(1, 'a', 'c', {});
  // The third add makes three records where two are allowed, so the one from 1000 goes. Age plays
  // no part yet, as the bound at 1200 is 700.
  expect([...records.keys()]).toEqual(['b', 'c']);
  now.mockReturnValue(1650);
  const got = vi.fn();
  cache.get?.(1, 'a', 'b', got);
  cache.get?.(1, 'a', 'c', got);
  // At 1650 the bound is 1150: "b" from 1100 is culled before it is read, "c" from 1200 is still
  // found.
  expect(got.mock.calls).toEqual([[undefined], [{ timestamp: 1200 }]]);
});
