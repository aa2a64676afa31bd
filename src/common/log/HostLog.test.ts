/*
 * Passes a caught parse error through `mirrorConsole` and collects in `lines` what the log hands
 * to `send`.
 */
import { expect, test } from 'vitest';
import { HostLog } from './HostLog';

test('an error in the host log tells where it happened, and none of the text it quotes', () => {
  const lines: string[] = [];
  const log = new HostLog({
    prefix: 'page ',
    send: ({ log }) => lines.push(log),
    filter: (_key, value) => value,
    normalizeCommandName: name => name,
    summarizeSetup: () => '',
  });
  // The log starts switched off and would send nothing.
  log.enableHostLog();
  const parse = () => JSON.parse('my secret note');
  try {
    parse();
  } catch (error) {
    log.mirrorConsole('error', ['could not read it', error]);
  }
  // Message and error are joined into one text, so `send` is called once.
  expect(lines).toHaveLength(1);
  expect(lines[0]).toMatch(/could not read it SyntaxError: Unexpected token[\s\S]*HostLog\.test/);
  expect(lines[0]).not.toMatch(/secret|note/);
});
