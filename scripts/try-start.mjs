/** What a newcomer does first: `npm start` on a clone where nothing is installed and nothing built. */
import { spawn } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

/**
 * The clone gets its own folder under the system's temporary one, so nothing installed or built
 * here can help the start, and the `finally` at the end can delete it whole.
 */
const root = path.resolve(import.meta.dirname, '..');
const clone = mkdtempSync(path.join(tmpdir(), 'clone-'));
/**
 * Tested on the path relative to `root`, so `dist` at the top is left out while `src/dist` would
 * be copied.
 */
const notCloned = /^(\.git|\.build-.*|node_modules|dist|dist-host|notes)$/;
cpSync(root, clone, { recursive: true, filter: file => !notCloned.test(path.relative(root, file)) });

/**
 * Taken out of the environment, so that the caller's own settings don't reach the start.
 */
const { DIST: _dist, NOTES: _notes, NODE_ENV: _mode, ...env } = process.env;
const isWindows = process.platform === 'win32';
const start = spawn('npm', ['start'], {
  cwd: clone,
  env: { ...env, PORT: '0', npm_config_prefer_offline: 'true' },
  // A group of its own, which ends with its server.
  detached: !isWindows,
  shell: isWindows,
});

let output = '';
/**
 * Port 0 lets the system choose, so the address is known only from the output. If npm ends first,
 * this gives `undefined` instead of waiting for ever.
 */
const address = await new Promise(resolve => {
  for (const stream of [start.stdout, start.stderr])
    stream.on('data', data => {
      output += data;
      const [, found] = /Notes: (http\S+)/.exec(output) ?? [];
      if (found) resolve(found);
    });
  start.on('close', () => resolve(undefined));
});

async function read(name) {
  const answer = await fetch(new URL(name, address));
  if (!answer.ok) throw new Error(`${name} answers ${answer.status}`);
  return answer.text();
}

try {
  if (!address) throw new Error('It ended without serving anything');
  for (const page of ['/', '/pages/kordo-web.html']) {
    const [, script] = /<script[^>]* src="([^"]+)"/.exec(await read(page)) ?? [];
    if (!script) throw new Error(`${page} has no script`);
    await read(new URL(script, new URL(page, address)).pathname);
  }
  if (!JSON.parse(await read('/api/notes')).length) throw new Error('There are no sample notes');
} catch (error) {
  console.error(`${output}\n${error.message}`);
  process.exitCode = 1;
} finally {
  // A negative number signals the whole group, so the server that npm started ends too.
  if (start.exitCode === null) process.kill(isWindows ? start.pid : -start.pid);
  rmSync(clone, { recursive: true, force: true });
}
