import { expect, test } from 'vitest';
import type { EditorPage } from './editorPage.ts';
import { cutOff, reconnect, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

/** Selects a word of the note, as the pointer does. */
const select = ({ page }: EditorPage, word: string) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    let at = 0;
    doc.descendants((node, pos) => {
      if (node.text?.includes('${word}')) at = pos + node.text.indexOf('${word}');
    });
    view.focus();
    view.dispatch(tr.setSelection(selection.constructor.create(doc, at, at + ${word.length})));
  }`);

async function comment(editor: EditorPage, word: string, text: string): Promise<string> {
  await select(editor, word);
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  expect(await editor.call('execCommand', 'addThread', JSON.stringify({ ...selected, text }))).toBe('true');
  const { all } = JSON.parse(await editor.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  return all.find(({ comments }: any) => comments[0].text === text).guid;
}

const isInNote = async (editor: EditorPage, threadId: string) =>
  JSON.parse(await editor.call('queryCommandValue', 'threadState', JSON.stringify({ threadId }))).quoteInNote;

test('two people comment on one word, one of them on a train', async () => {
  const { pages, settled } = await share('<p>one word here</p>', 'web', 'web');
  const [a, b] = pages;
  await cutOff(b);
  const threads = [await comment(a, 'word', 'From A'), await comment(b, 'word', 'From B')];
  await reconnect(b);
  for (const editor of pages)
    for (const thread of threads) await expect.poll(() => isInNote(editor, thread)).toBe(true);
  await settled();
  await a.call('execCommand', 'deleteThread', JSON.stringify({ threadId: threads[0] }));
  for (const editor of pages) {
    await expect.poll(() => isInNote(editor, threads[0])).toBe(false);
    expect(await isInNote(editor, threads[1])).toBe(true);
  }
});
