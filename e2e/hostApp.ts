/*
 * Builds the host app into a fresh temporary folder, then serves it on localhost together with a
 * notes folder and the rooms. The returned stop and restart act on the same server object, so
 * notes, rooms and address carry over between them.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { localPages } from '../host/server/localPages.mjs';
import { NotesFolder } from '../host/server/notesFolder.mjs';
import { serveRooms } from '../host/server/relay.mjs';
import { createHostServer, isOwnRequest } from '../host/server/server.mjs';

/** The host app, built and served as `npm start` does it, with a notes folder of its own. */
export async function startHostApp(samples = mkdtempSync(path.join(tmpdir(), 'no-samples-'))) {
  const folder = mkdtempSync(path.join(tmpdir(), 'host-app-'));
  const env = { ...process.env, NODE_ENV: 'production', HOST_DIST: path.join(folder, 'app') };
  // Blocks until the build ends. A null status, from a command that could not start or was killed,
  // also counts as failure.
  const build = spawnSync('npx', ['rsbuild', 'build', '--config', 'host/rsbuild.config.ts'], { env });
  if (build.status !== 0) throw new Error(`${build.stdout}${build.stderr}`);
  const notes = new NotesFolder(path.join(folder, 'notes'));
  await notes.prepare(samples);
  const pages = path.resolve(process.env.DIST ?? 'dist');
  const server = createHostServer({ app: env.HOST_DIST, pages, notes, routes: localPages });
  const rooms = serveRooms(server, notes, isOwnRequest);
  const listen = (port: number) => new Promise<void>(resolve => server.listen(port, 'localhost', resolve));
  // Port 0 lets the system pick a free port, which restart later reuses so the address stays
  // valid.
  await listen(0);
  const { port } = server.address() as AddressInfo;
  return {
    notes,
    address: `http://localhost:${port}/`,
    stop() {
      server.close();
      server.closeAllConnections();
      // Upgraded sockets are not covered by closeAllConnections, so each member is ended here.
      for (const room of rooms.values()) for (const member of room.members.keys()) member.terminate();
    },
    restart: () => listen(port),
  };
}
