/*
 * Logs thrown errors through a named logger and checks the lines that `mirror` and `keep` receive;
 * both feed one list, set up once for the whole module.
 */
import { expect, test } from 'vitest';
import { getLogger, setupLoggers } from './loggers';

const parse = () => JSON.parse('my secret note');
const refuse = () => {
  throw new Error('401 - the secret token is refused');
};

const lines: string[] = [];
const listen = (line: unknown[]) => lines.push(line.map(String).join(' '));
setupLoggers({ rootName: 'page', mirror: (_, line) => listen(line), keep: listen });

test.each([
  ['SyntaxError: Unexpected token', parse],
  ['Error: 401 - …', refuse],
])('a logged error tells what it is (%s) and where it happened, and nothing that it quotes', (kind, fail) => {
  // The cases share this list.
  lines.length = 0;
  try {
    fail();
  } catch (error) {
    getLogger('note').error('could not read it', error);
  }
  // One line comes from `mirror`, before the console prints, and one from `keep`, after it.
  expect(lines).toHaveLength(2);
  for (const line of lines) {
    expect(line).toContain(`could not read it ${kind}`);
    expect(line).toContain('loggers.test');
    expect(line).not.toMatch(/secret|my/);
  }
});
