/*
 * Runs the link against a stubbed global `TM` that keeps the config it was last given and notes
 * each command with the title and guid it was set up for. The entries in `calls` therefore show
 * which note the manager worked for. `settings` reads `payload` afresh at each call, so a test
 * changes the open note by assigning a new one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NoteLives } from '../note/NoteLives';
import type { SetupConfig } from './mediator/SetupConfig';
import { type TemplateManagerCommands, TemplateManagerLink } from './TemplateManagerLink';

let calls: string[];
let given: SetupConfig | undefined;
let payload: SetupConfig;
let lives: NoteLives;
let link: TemplateManagerLink;

beforeEach(() => {
  // Creating a template goes through a timer, which fake time holds back until a test runs it.
  vi.useFakeTimers();
  [calls, given, lives] = [[], undefined, new NoteLives()];
  payload = { note: { title: 'One' }, rte: { vqml: 'SECRET', aiConfig: Object({ token: 'SECRET' }) } };
  link = new TemplateManagerLink(() => payload, lives);
  vi.stubGlobal('TM', {
    // A getter hands back the very object that `setup` received; the link compares it by identity
    // to tell its own setup from a host's.
    get config() {
      return given;
    },
    isEnabled: () => given !== undefined,
    setup: (config: SetupConfig) => {
      given = config;
    },
    cleanup: () => {
      given = undefined;
    },
    run: (name: string) => calls.push(`${name} for ${given?.note?.title} ${given?.note?.guid}`),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const request = { hasResources: false, restoreRange() {} };

test('the manager works for the open note, learns a late guid, and gets no secret it does not need', () => {
  // The manager isn't enabled yet, so the link only keeps 'g1' and puts it into the setup that
  // 'template-apply' causes.
  expect(link.run('template-updatenote', { guid: 'g1' })).toBe(true);
  link.run('template-apply', {});
  expect(JSON.stringify(given)).not.toContain('SECRET');
  // A late guid wins over the payload's, so 'g2' below shows that 'g1' went with the first note.
  lives.begin();
  payload = { note: { title: 'Two', guid: 'g2' } };
  link.showCreateDialog(request);
  vi.runAllTimers();
  expect(calls).toEqual(['template-apply for One g1', 'template-dialog for Two g2']);
});

test('a manager that the host has set up for another note works for the open one', () => {
  // This config isn't one the link gave, so the link cleans up and sets the manager up anew.
  (globalThis as unknown as { TM: TemplateManagerCommands }).TM.setup({ note: { title: 'Old', guid: 'n1' } });
  payload = { note: { title: 'Two', guid: 'g2' } };
  link.run('template-apply', {});
  expect(calls).toEqual(['template-apply for Two g2']);
});

test.each([
  ['wj', false],
  ['templatemanager', true],
])('under the lock of a page that shows "%s", a template waits for the host: %s', (defaultApp, waits) => {
  payload = { ...payload, defaultApp, lockDefaultApp: true };
  link.run('template-apply', {});
  expect(Boolean(given?.lockDefaultApp)).toBe(waits);
});

test('a dialog asked for by a note that has gone stays shut', () => {
  link.showCreateDialog(request);
  // The end of the note drops the timer and cleans the manager up; later commands find no manager
  // and yield false.
  lives.end();
  vi.runAllTimers();
  expect([calls, given, link.run('template-apply', {})]).toEqual([[], undefined, false]);
});
