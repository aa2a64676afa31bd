/*
 * Takes encrypted sections through the editor, with the test in the part of the host that encrypts
 * and decrypts. The editor reports decrypt or encrypt with a cryptInfo, and the answer comes back
 * through the crypt command under the same id. Between the two, the tests look at what would be
 * saved.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const locked = '<div>a<vq-crypt cipher="AES" length="128" hint="cat">x1</vq-crypt>b</div>';
const section = () => editor.field.querySelector<HTMLElement>('.vq-crypt')!;
const run = (value?: object) => editor.execCommand('crypt', value, undefined, true);

test('a section opens, is changed, and is saved only with its new cipher text', async () => {
  editor = await startEditor(`<vq-note>${locked}</vq-note>`);
  const decrypt = vi.fn();
  editor.on('decrypt', decrypt);
  section().click();
  const { id } = decrypt.mock.lastCall![0].cryptInfo;
  expect(decrypt.mock.lastCall![0].cryptInfo).toMatchObject({ cipherText: 'x1', hint: 'cat' });

  expect(
    run({ decrypt: { cryptInfo: { id }, plainText: '<b onclick="x()">secret</b><script>x()</script>' } }),
  ).toBe(true);
  // The plain text is filtered on its way in: the handler and the script are gone, the bold text
  // stays.
  expect(section().innerHTML).toBe('<b>secret</b>');
  // Opening alone changes nothing that is saved, so the old cipher text is still written.
  expect(savedContent(editor)).toContain('>x1</vq-crypt>');

  section().append('!');
  // After the change x1 no longer fits the text, so the content is refused and the new plain text
  // is handed out for encryption.
  const refused = editor.queryCommandValue('content') as { success: boolean; cryptInfo: object[] };
  expect(refused).toMatchObject({ success: false, cryptInfo: [{ id, plainText: '<b>secret</b>!' }] });
  // The same question, now with a cipher text for that id, gets the content.
  const saved = editor.queryCommandValue('content', { cryptInfo: [{ id, cipherText: 'x2' }] });
  expect(saved).toMatchObject({ success: true, value: expect.stringContaining('hint="cat">x2</vq-crypt>') });
  expect(JSON.stringify(saved)).not.toContain('secret');

  expect(run({ close: { id } })).toBe(true);
  expect(section().textContent).toBe('');
  expect(savedContent(editor)).toContain('>x2</vq-crypt>');
});

test('selected text becomes a section once the host has encrypted it, and text again', async () => {
  editor = await startEditor('<vq-note><div>my secret word</div></vq-note>');
  const encrypt = vi.fn();
  editor.on('encrypt', encrypt);
  placeCaret(editor, 'my ');
  // A mere caret selects nothing that could be encrypted.
  expect(run()).toBe(false);
  document.getSelection()!.modify('extend', 'forward', 'word');
  expect(run()).toBe(true);
  const { cryptInfo } = encrypt.mock.lastCall![0];
  expect(cryptInfo.plainText).toContain('secret');
  expect(run({ encrypt: { cryptInfo, cipherText: 'zz', cipher: 'AES', length: '128', hint: '' } })).toBe(
    true,
  );
  // The browser keeps the blanks at the ends of a line.
  const text = () => savedContent(editor).replaceAll('\u00a0', ' ');
  expect(text()).toBe('<div>my <vq-crypt cipher="AES" length="128" hint="">zz</vq-crypt> word</div>');
  // With revert the section dissolves into ordinary text, where the first test's decrypt only
  // opened it.
  run({ decrypt: { cryptInfo: { id: cryptInfo.id, revert: true }, plainText: 'secret' } });
  expect(text()).toBe('<div>my secret word</div>');
});
