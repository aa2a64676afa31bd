/** `npm start`: builds the pages and the host app, and serves them on this machine. */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';

const root = path.resolve(import.meta.dirname, '..');
const port = Number(process.env.PORT ?? 4600);

function run(command, ...args) {
  const { status } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}

if (!existsSync(path.join(root, 'node_modules/.package-lock.json'))) run('npm', 'ci');
// Only now, as the server's parts need what has just been installed.
const { localPages } = await import('../host/server/localPages.mjs');
const { NotesFolder } = await import('../host/server/notesFolder.mjs');
const { serveRooms } = await import('../host/server/relay.mjs');
const { createHostServer, isOwnRequest } = await import('../host/server/server.mjs');

if (!process.argv.includes('--built')) {
  run('npx', 'rsbuild', 'build');
  run('npx', 'rsbuild', 'build', '--config', 'host/rsbuild.config.ts');
}

const notes = new NotesFolder(process.env.NOTES ?? path.join(root, 'notes'));
await notes.prepare(path.join(root, 'host/samples'));
const server = createHostServer({
  app: path.join(root, 'dist-host'),
  pages: path.resolve(root, process.env.DIST ?? 'dist'),
  notes,
  routes: localPages,
});
serveRooms(server, notes, isOwnRequest);
server.on('error', error => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${port} is taken: choose another with PORT=…` : error);
  process.exit(1);
});
server.listen(port, '127.0.0.1', () => console.log(`Notes: http://localhost:${port}`));
