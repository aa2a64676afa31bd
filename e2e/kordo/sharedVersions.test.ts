/*
 * Shows older versions of a shared note in one editor while the note itself lives on, and checks
 * reading, comparing and restoring them. A version is asked for with queryCommandValue and put on
 * show by handing it to the rteversion command as JSON. From then on linesOf gives the old lines
 * on screen, whereas content still gives the current note, so the tests compare the two. Where
 * there is a second page, it shows what the others in the room get.
 */
import { expect, test } from 'vitest';
import type { EditorPage } from './editorPage.ts';
import { inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

/**
 * The text is matched as a part of the line, so 'first line' still finds its line after words were
 * added to it. The new text goes to the end.
 */
const write = async ({ page }: EditorPage, line: string, text: string) => {
  await page.locator('#vq-note').getByText(line).first().click();
  await page.keyboard.press('End');
  await page.keyboard.type(text);
};

test('an older version is read, and the note stays what it is', async () => {
  const { pages, settled } = await share('<p>first line</p><p>second line</p>', 'web', 'web');
  const [reader, writer] = pages;
  // Taken before anything is written, so this version lacks both later additions.
  const snapshot = await reader.call('queryCommandValue', 'rteversion');
  await write(reader, 'first line', ' and more');
  await settled();
  const now = await reader.content();
  expect(now).toContain('first line and more');
  // So long a change waits to be told.
  await reader.page.waitForTimeout(300);
  // Counted only after the wait: a late notice of the reader's own change would otherwise pass for
  // one caused by the attempts below.
  const told = (await reader.notifications('contentChanged')).length;

  await reader.call('execCommand', 'rteversion', JSON.stringify({ snapshot }));
  await expect.poll(() => linesOf(reader)).toEqual(['first line', 'second line']);
  // Typing, undoing, pasting and inserting a file are each tried on the old version. None may
  // alter the lines on show, the current note or the number of notices.
  await write(reader, 'first line', 'lost');
  await reader.call('execCommand', 'undo');
  await reader.call('execCommand', 'paste', { type: 'plain', value: 'lost' });
  const file = { action: 'insert', hash: '1'.repeat(32), mime: 'application/pdf', filename: 'a.pdf' };
  expect(await reader.call('execCommand', 'resources', [file])).toBe('false');
  await reader.page.waitForTimeout(300);
  expect(await linesOf(reader)).toEqual(['first line', 'second line']);
  expect(await reader.content()).toBe(now);
  expect(await reader.notifications('contentChanged')).toHaveLength(told);

  await write(writer, 'second line', ' of somebody else');
  // What others have changed is to be saved, whatever is on show. A save leaves nothing to tell.
  await expect
    .poll(async () => (await reader.notifications('contentChanged'))[told])
    .toMatchObject({ isEmpty: false, fromSyncYDoc: true, fromLocalUser: false });
  await settled();
  expect(await linesOf(writer)).toEqual(['first line and more', 'second line of somebody else']);
  // The reader has taken in the writer's change although its screen still shows the old lines.
  expect(await reader.content()).toBe(await writer.content());
  expect(await linesOf(reader)).toEqual(['first line', 'second line']);

  const prevSnapshot = snapshot;
  const latest = await reader.call('queryCommandValue', 'rteversion');
  // With two versions given, the later one is shown and what was added since the earlier is marked
  // in ychange elements, here the words of both people.
  await reader.call('execCommand', 'rteversion', JSON.stringify({ snapshot: latest, prevSnapshot }));
  const added = reader.page.locator('ychange');
  await expect.poll(() => added.allTextContents()).toEqual([' and more', ' of somebody else']);
  expect(await added.first().evaluate(element => getComputedStyle(element).backgroundColor)).not.toBe(
    'rgba(0, 0, 0, 0)',
  );
});

test('an older version has no items or rows that were gone by then', async () => {
  const rows = '<tr><td><p>a</p></td></tr><tr><td><p>b</p></td></tr>';
  const { pages } = await share(`<ul><li>one</li><li>two</li></ul><table>${rows}</table>`, 'web');
  const [reader] = pages;
  const { page } = reader;
  await page.getByText('one').click();
  await page.keyboard.press('Home');
  await page.keyboard.press('Shift+End');
  // The words, and then their item.
  for (const key of ['Backspace', 'Delete']) await page.keyboard.press(key);
  await page.getByText('b', { exact: true }).click();
  await reader.call('execCommand', 'deletetablerow');
  await expect.poll(() => linesOf(reader)).toEqual(['two', 'a']);
  const snapshot = await reader.call('queryCommandValue', 'rteversion');
  // Makes the note differ from the version: without the exclamation mark, the last check would
  // pass even if the version were never shown.
  await write(reader, 'two', '!');
  await reader.call('execCommand', 'rteversion', JSON.stringify({ snapshot }));
  await expect.poll(() => linesOf(reader)).toEqual(['two', 'a']);
});

test.each([true, false])(
  'the host brings back the version that is on show (to be undone: %s)',
  async allowUndo => {
    const { pages, settled } = await share('<p>first line</p><p>second line</p>', 'web', 'web');
    const [reader, writer] = pages;
    const snapshot = await reader.call('queryCommandValue', 'rteversion');
    // The HTML from the same moment as the version. The host later hands it back as the new
    // content.
    const content = await reader.content();
    await write(writer, 'second line', ' and more');
    await settled();
    await reader.call('execCommand', 'rteversion', JSON.stringify({ snapshot }));
    await expect.poll(() => linesOf(reader)).toEqual(['first line', 'second line']);
    await reader.call('execCommand', 'content', { content, allowUndo });
    await expect.poll(() => linesOf(writer)).toEqual(['first line', 'second line']);
    await write(reader, 'first line', '!');
    await expect.poll(() => linesOf(writer)).toEqual(['first line!', 'second line']);
    // The first undo takes back the exclamation mark. The second reaches the restored content only
    // if allowUndo was true, and then the writer's words return; otherwise it finds nothing to
    // undo.
    for (let step = 0; step < 2; step++) await reader.call('execCommand', 'undo');
    const left = ['first line', allowUndo ? 'second line and more' : 'second line'];
    for (const page of pages) await expect.poll(() => linesOf(page)).toEqual(left);
  },
);

test('an older version takes the note’s place while somebody else writes, and can be taken back', async () => {
  const { pages, settled } = await share('<p>first line</p><p>second line</p><p>third</p>', 'web', 'web');
  const [reader, writer] = pages;
  const snapshot = await reader.call('queryCommandValue', 'rteversion');
  await write(reader, 'first line', ' and more');
  await settled();
  // Waits until the old lines are drawn, because the steps after it read the version out of the
  // editor's state.
  const show = async () => {
    await reader.call('execCommand', 'rteversion', JSON.stringify({ snapshot }));
    await expect.poll(() => linesOf(reader)).toEqual(['first line', 'second line', 'third']);
  };
  await show();
  // The version is drawn again for what others write, and would be once more when it is no longer on show.
  await inEditor(reader, ({ view }) => {
    const { binding } = view.state['y-sync$'];
    binding.showVersionAgain();
    binding.unrenderSnapshot();
  });
  await write(writer, 'second line', '!');
  await expect.poll(() => linesOf(reader)).toEqual(['first line and more', 'second line!', 'third']);

  await show();
  await inEditor(reader, ({ view }) => {
    // This is the version as the sync plugin holds it while on show, not the value from the query
    // above, which has the same name.
    const { snapshot } = view.state['y-sync$'];
    view.dispatch(view.state.tr.setMeta('y-sync$', { snapshot, restore: true }));
  });
  // Written without waiting for the restored version to settle, so the two changes may cross. The
  // writer's word must survive on top of the old lines.
  await write(writer, 'third', ' one');
  await expect.poll(() => linesOf(writer)).toEqual(['first line', 'second line', 'third one']);
  // One key: a busy machine makes several steps of a word.
  await write(reader, 'first line', '?');
  await settled();
  for (const page of pages) expect(await linesOf(page)).toEqual(['first line?', 'second line', 'third one']);
  // One undo for the question mark and one for the restoring. Both earlier additions come back,
  // and the writer's ' one' stays because it is not the reader's to undo.
  for (let step = 0; step < 2; step++) await reader.call('execCommand', 'undo');
  await settled();
  for (const page of pages)
    expect(await linesOf(page)).toEqual(['first line and more', 'second line!', 'third one']);
});
