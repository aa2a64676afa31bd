import { afterAll, beforeAll } from 'vitest';
import { cores } from '../cores';

/** For tests: a host that only listens. Answers what it is told, which the test may empty. */
export function standingHost(): string[] {
  const host = globalThis as { noteEditor?: object };
  const told: string[] = [];
  beforeAll(async () => {
    host.noteEditor = { handlePageEvent: (name: string) => told.push(name) };
    // Compiled for the first time, they can take longer than a note may to open.
    for (const load of Object.values(cores)) await load?.();
  }, 60_000);
  afterAll(() => {
    delete host.noteEditor;
  });
  return told;
}
