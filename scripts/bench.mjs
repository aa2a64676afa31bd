/** `npm run bench [name …]`: builds the pages, then runs each `bench/*.bench.mjs`, which prints its own table. */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
const wanted = process.argv.slice(2);
const run = (...command) => spawnSync(command[0], command.slice(1), { cwd: root, stdio: 'inherit' }).status;

if (run('npx', 'rsbuild', 'build') !== 0) process.exit(1);
const benches = readdirSync(path.join(root, 'bench')).filter(
  name => name.endsWith('.bench.mjs') && (!wanted.length || wanted.some(part => name.includes(part))),
);
for (const name of benches) {
  console.log(`\n${name}`);
  if (run('node', `bench/${name}`) !== 0) process.exitCode = 1;
}
