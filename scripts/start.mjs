/** `npm start`: builds the pages and the host app, and serves them on this machine. */
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer } from 'node:net';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
/**
 * An empty `PORT` also means 4600. `PORT=0` stays 0, which lets the system choose a free port.
 */
const address = { port: Number(process.env.PORT || 4600), host: '127.0.0.1' };
const app = path.join(root, 'dist-host');
const pages = path.resolve(root, process.env.DIST || 'dist');
const folder = path.resolve(root, process.env.NOTES || 'notes');

function stop(reason) {
  console.error(reason);
  process.exit(1);
}

/**
 * Waits for the command, and ends the whole start if it fails. `status` is null when a signal
 * ended it or it couldn't be started, which counts as 1.
 */
function run(command, ...args) {
  const { status } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}

/**
 * Serves both the probe and the real server.
 */
const refused = ({ code, message }) =>
  stop(
    code === 'EADDRINUSE'
      ? `Port ${address.port} is taken: choose another with PORT=…`
      : `Port ${process.env.PORT} can't be used (${message}): choose another with PORT=…`,
  );

// What can't work is told before the build, which replaces the files that a running server hands out.
if (!Number.isInteger(address.port)) stop(`PORT=${process.env.PORT} is no number.`);
if (/[#!?]/.test(root)) stop(`The build can't read a folder with #, ! or ? in its path: move ${root}.`);
// Binds the real address for a moment. A port such as 70000 makes `listen` throw, and a taken one
// makes `once` reject, so both reach the catch. Waiting for `close` frees the port for the server
// below.
try {
  const probe = createServer();
  await once(probe.listen(address), 'listening');
  await once(probe.close(), 'close');
} catch (error) {
  refused(error);
}

if (!existsSync(path.join(root, 'node_modules/.package-lock.json'))) run('npm', 'ci');
// Only now, as the server's parts need what has just been installed.
const { localPages } = await import('../host/server/localPages.mjs');
const { NotesFolder } = await import('../host/server/notesFolder.mjs');
const { serveRooms } = await import('../host/server/relay.mjs');
const { createHostServer, isOwnRequest } = await import('../host/server/server.mjs');

const notes = new NotesFolder(folder);
await notes.prepare(path.join(root, 'host/samples')).catch(({ message }) => {
  stop(`The notes folder can't be used (${message}): choose another with NOTES=…`);
});

// With `--built` both builds are skipped, so both output folders must already be there.
if (!process.argv.includes('--built')) {
  run('npx', 'rsbuild', 'build');
  run('npx', 'rsbuild', 'build', '--config', 'host/rsbuild.config.ts');
} else if (![app, pages].every(existsSync)) stop('Nothing is built yet: run npm start once without --built.');

const server = createHostServer({ app, pages, notes, routes: localPages });
serveRooms(server, notes, isOwnRequest);
// The port may have been taken since the probe, as the builds lie between.
server.on('error', refused);
// Asks the server for its port, since with `PORT=0` only it knows the number.
server.listen(address, () => console.log(`Notes: http://localhost:${server.address().port}`));
