import { afterEach, expect, test, vi } from 'vitest';
import { platform } from '../../base/config/platform';
import { openNote, p } from '../../base/testing/noteView';
import { windowsDropUpload } from './windowsDropUpload';

afterEach(() => {
  platform.init('web');
  vi.restoreAllMocks();
});

function drop(client: string, names: string[], editable = true): DragEvent {
  platform.init(client);
  const view = openNote([], [p('text')], [windowsDropUpload()]);
  view.setProps({ editable: () => editable });
  const dataTransfer = new DataTransfer();
  for (const name of names) dataTransfer.items.add(new File(['bytes'], name));
  const event = new DragEvent('drop', { dataTransfer, cancelable: true });
  view.dom.dispatchEvent(event);
  return event;
}

test('the Windows client takes dropped files one by one, and knows the last', async () => {
  const send = vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  expect(drop('win', ['one.txt', '报告 final.pdf']).defaultPrevented).toBe(true);
  await expect.poll(() => send.mock.calls.length).toBe(2);
  const headers = send.mock.calls.map(([, options]) => options?.headers as Record<string, string>);
  headers.sort((a, b) => a['X-File-Sequence'].localeCompare(b['X-File-Sequence']));
  expect(headers).toMatchObject([
    { 'X-File-Sequence': '1 of 2' },
    {
      'X-File-Sequence': '2 of 2',
      'X-File-Final': 'true',
      'X-Content-Filename': '%E6%8A%A5%E5%91%8A%20final.pdf',
    },
  ]);
  expect(headers[0]).not.toHaveProperty('X-File-Final');
});

test('other drops, other clients and read-only notes are left to the editor', () => {
  const read = vi.spyOn(File.prototype, 'arrayBuffer');
  drop('win', []);
  drop('mac', ['one.txt']);
  drop('win', ['one.txt'], false);
  expect(read).not.toHaveBeenCalled();
});
