import { expect, test } from 'vitest';
import { inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { notes, openPage, join } = sharedRooms();

test.each(['web', 'android'])(
  'who writes on %s while the note becomes a shared one goes on there',
  async client => {
    const { guid } = await notes.create({ title: 'Shared' });
    const editor = await openPage('1', client);
    const { keyboard } = editor.page;
    await editor.setup('<vq-note><div>one</div><div>two three</div><div>four</div></vq-note>', { guid });
    await editor.page.getByText('two three').click();
    await keyboard.press('Home');
    for (let i = 0; i < 3; i++) await keyboard.press('ArrowRight');
    await expect.poll(() => inEditor(editor, e => e.view.state.selection.$head.parentOffset)).toBe(3);
    const input = await editor.page.context().newCDPSession(editor.page);
    const compose = (text: string) =>
      input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    await compose('ne');
    await editor.call('execCommand', 'convertRte');
    await compose('new');
    await input.send('Input.insertText', { text: 'new' });
    await keyboard.type(' ');
    await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
    await keyboard.type('er');
    await keyboard.press('Shift+ArrowLeft');
    await keyboard.type('x');
    await expect.poll(() => linesOf(editor)).toEqual(['one', 'twonew ex three', 'four']);
  },
);

test('what is written while the service takes the note in reaches the others, though nothing follows', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const editor = await openPage('1');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  await editor.page.evaluate(`{
    const { send } = WebSocket.prototype;
    const convert = 4;
    WebSocket.prototype.send = function (frame) {
      send.call(this, frame);
      if (frame[0] !== convert) return;
      WebSocket.prototype.send = send;
      // The answer comes a turn later at the earliest.
      const { view } = VQ.getEditor();
      queueMicrotask(() => view.dispatch(view.state.tr.insertText('and ', 1)));
    };
  }`);
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  expect(await linesOf(editor)).toEqual(['and one']);
  const other = await join(guid, '2');
  await expect.poll(() => linesOf(other)).toEqual(['and one']);
});

test('what a note holds unseen stays with it when it becomes a shared one, and comes to no other', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const [editor, other] = [await openPage('1'), await openPage('2')];
  const hidden = '<center style="display:none">data</center>';
  await editor.setup(`<vq-note><div>one</div>${hidden}</vq-note>`, { guid });
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  await other.setup('<vq-note><center style="display:none">private</center></vq-note>');
  await other.setup('', { guid, realtime: {} });
  await expect.poll(() => linesOf(other)).toEqual(['one']);
  for (const page of [editor, other])
    expect(await page.content()).toMatch(new RegExp(`</div>${hidden}</vq-note>$`));
  const newer = hidden.replace('data', 'newer');
  await other.call('execCommand', 'content', {
    content: `<vq-note><div>two</div>${newer}</vq-note>`,
    allowUndo: true,
  });
  await expect.poll(() => linesOf(editor)).toEqual(['two']);
  for (const page of [editor, other])
    await expect.poll(() => page.content()).toMatch(new RegExp(`</div>${newer}</vq-note>$`));
});
