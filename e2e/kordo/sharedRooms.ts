import { expect } from 'vitest';
import * as Y from 'yjs';
import { roomService } from '../roomService.ts';
import { androidPhone, EditorPage } from './editorPage.ts';

/** Runs in the page, with its editor; the page's own types aren't known here. */
type InPage<Result> = (editor: any) => Result;

export const inEditor = <Result>({ page }: EditorPage, run: InPage<Result>): Promise<Result> =>
  page.evaluate(`(${run})(VQ.getEditor())`);

/** What is sent meanwhile, either way, waits: as while an input method composes, or on a train. */
export const cutOff = (editor: EditorPage) => inEditor(editor, e => e.websocketProvider.suspend());
export const reconnect = (editor: EditorPage) => inEditor(editor, e => e.websocketProvider.resume());

export const linesOf = (editor: EditorPage): Promise<string[]> =>
  inEditor(editor, ({ view: { state } }) =>
    state.doc.textBetween(0, state.doc.content.size, '\n').split('\n'),
  );

/** Puts the caret behind a text. */
export const goBehind = (editor: EditorPage, text: string) =>
  editor.page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    doc.descendants((node, pos) => {
      const at = (node.text ?? '').indexOf('${text}');
      if (at >= 0) tr.setSelection(selection.constructor.create(doc, pos + at + ${text.length}));
    });
    view.focus();
    view.dispatch(tr);
  }`);

/** Pages of the editor that share their notes through the host app's relay. */
export function sharedRooms() {
  const { notes, rooms, url, forTest } = roomService();

  async function openPage(userID: string, client = 'web') {
    const options = client === 'android' ? { userAgent: androidPhone } : {};
    const editor = await forTest(browser => EditorPage.open(browser, client, options));
    await editor.initialize({
      realtime: { url: url() },
      env: { userDeviceID: `device ${userID}` },
      user: { userID, formalName: `Writer ${userID}`, shardID: 's1', authToken: 'SECRET-token' },
    });
    return editor;
  }

  async function join(guid: string, userID: string, client = 'web') {
    const editor = await openPage(userID, client);
    await editor.setup('', { guid, realtime: {} });
    return editor;
  }

  /** A shared note, open on one page for each client. */
  async function share(body: string, ...clients: string[]) {
    const { guid } = await notes.create({ title: 'Shared' });
    const pages = [await openPage('1', clients[0])];
    await pages[0].setup(`<vq-note>${body}</vq-note>`, { guid });
    await pages[0].call('execCommand', 'convertRte');
    await expect.poll(() => pages[0].notifications('rteConvertFinished')).toHaveLength(1);
    for (const client of clients.slice(1)) pages.push(await join(guid, String(pages.length + 1), client));
    const room = rooms.get(guid)!;

    /** Waits until these pages have all that the relay has, and the relay all of theirs. */
    const settled = (some = pages) =>
      expect
        .poll(
          async () => {
            const state = () => Buffer.from(Y.encodeSnapshot(Y.snapshot(room.note))).toString('base64');
            const before = state();
            const theirs = await Promise.all(some.map(page => page.call('queryCommandValue', 'rteversion')));
            return theirs.every(version => version.includes(before)) && state() === before;
          },
          { interval: 10, timeout: 20_000 },
        )
        .toBe(true);
    return { guid, pages, room, settled };
  }

  return { notes, openPage, join, share, url };
}
