import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { InitConfig } from '../../base/config/initConfig';
import { setupLogging } from '../../base/log/logging';
import type { EditorMediator } from './EditorMediator';
import { entryObject } from './entryObject';

const page = globalThis as Record<string, any>;
const vq = () => page.VQ as EditorMediator;
let sent: [name: string, info: any][] = [];
const sentOf = (name: string) => sent.filter(([of]) => of === name).map(([, info]) => info);

const note = (text: string) => `<vq-note><div>${text}</div></vq-note>`;
const setup = (vqml: unknown, more = {}) => vq().setup({ guid: 'g', title: 'T', vqml, ...more } as any);
const shown = () => document.getElementById('vq-note')!;
const markup = () => {
  const answer = vq().queryCommandValue('content') as string;
  return answer && JSON.parse(answer).value;
};
const loaded = () => new Promise(resolve => setTimeout(resolve, 20));

beforeAll(() => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  page.noteEditor = { handlePageEvent: (name: string, info: string) => sent.push([name, JSON.parse(info)]) };
  setupLogging();
  page.VQ = entryObject;
  const config: InitConfig = {
    rte: { locale: 'en' },
    env: { client: 'web' },
    user: { userID: 7, authToken: 'SECRET-token', serviceHost: 'https://x' },
  };
  expect(entryObject.initializeKordo(JSON.stringify(config))).toBe(true);
});
beforeEach(() => {
  sent = [];
});
afterEach(() => vi.restoreAllMocks());
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

test('the host meets the mediator, and a note that it hands over', async () => {
  expect(vq().getVersion()).toBe('76.0.13159');
  expect(setup(note('Hello'))).toBe(true);
  // The host may ask before the page has drawn the note.
  expect(markup()).toContain('Hello');
  await loaded();
  expect(shown().textContent).toBe('Hello');
  expect(sentOf('styleChanged')).not.toHaveLength(0);
  expect(vq().queryCommandState('rte.justifyleft')).toBe(true);
  expect(vq().execCommand('no such command')).toBe('false');
  expect(() => vq().run('switch-editor')).toThrow('no app registered to handle command switch-editor');
});
