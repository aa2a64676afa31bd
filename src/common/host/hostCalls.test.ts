/*
 * Checks how host calls are written out as text, which texts are parsed as JSON, and how apps are
 * routed and ordered.
 */
import { expect, test } from 'vitest';
import { callText, HostRoutes, inSetupOrder, toObject } from './hostCalls';

// Digits and JSON-like text stand without quotes, and a missing first argument is written as
// `undefined` when a second follows.
test.each([
  [[], `VQ.execCommand('bold')`],
  [[`it's`], `VQ.execCommand('bold', 'it\\'s')`],
  [['{"a":1}'], `VQ.execCommand('bold', {"a":1})`],
  [['1.5'], `VQ.execCommand('bold', 1.5)`],
  [[{ a: 1 }], `VQ.execCommand('bold', {\n  "a": 1\n})`],
  [[undefined, 2], `VQ.execCommand('bold', undefined, 2)`],
])('a call with %j reads %s', (args, text) => {
  expect(callText('VQ.execCommand', 'bold', ...args)).toBe(text);
});

test('only text that is JSON becomes an object', () => {
  // '{a' passes the check of its first character but fails to parse, so it comes back unchanged;
  // 'true' is never parsed.
  expect(['{"a":1}', '[1]', '{a', 'true', '', 5].map(toObject)).toEqual([{ a: 1 }, [1], '{a', 'true', '', 5]);
});

test('a background app takes its commands from the others, which are set up after it', () => {
  const routes = new HostRoutes();
  const background = { appType: 'background' as const, execCommands: ['scroll'], runCommands: ['ask'] };
  // With no `appType`, `add` makes it 'normal', so 'bold' isn't intercepted.
  const editor: { appType?: 'normal'; execCommands: string[] } = { execCommands: ['bold'] };
  routes.add('editor', editor);
  routes.add('background', background);
  expect([...routes.interceptExecCommands]).toEqual([['scroll', 'background']]);
  expect(routes.find('command', 'ask')).toBe('background');
  expect(() => routes.find('query', 'ask')).toThrow('Assert failed: no app registered to handle query ask');
  expect(inSetupOrder([editor, background])).toEqual([background, editor]);
});
