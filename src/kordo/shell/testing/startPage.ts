import { afterAll, beforeAll, beforeEach, vi } from 'vitest';
import type { EditorMediator } from '../entry/EditorMediator';
import { entryObject } from '../entry/entryObject';

const page = globalThis as Record<string, any>;

/** The whole page, as a host starts it that hears nothing. */
export function startPage(client: string): void {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  page.noteEditor = { handlePageEvent() {} };
  page.VQ = entryObject;
  entryObject.initializeKordo(
    JSON.stringify({ rte: { locale: 'en' }, env: { client }, user: { userID: 7 } }),
  );
}

export function endPage(): void {
  delete page.noteEditor;
  delete page.VQ;
}

export const vq = () => page.VQ as EditorMediator;

export function silenceConsole(): void {
  for (const level of ['log', 'warn', 'error', 'time', 'timeEnd'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
}

/** A page with an open note, for all tests of a file: they put their own documents into it. */
export function testInOpenNote(): void {
  beforeAll(() => {
    startPage('web');
    vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true } as any);
    vq().queryCommandValue('content');
  });
  beforeEach(silenceConsole);
  afterAll(endPage);
}
