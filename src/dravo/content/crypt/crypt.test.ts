/*
 * Plays the host against a running editor: the tests catch the encrypt and decrypt events, answer
 * them with the crypt command, and then look at the page and at what is saved. Nothing is
 * enciphered here; short texts such as x1 and zz serve as cipher text, so that the saved content
 * shows which one a section ended up with. The current editor lies in one shared variable that the
 * helpers section, run and save read, so a test has to start its editor before it calls them.
 * afterEach cleans up the last one started.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { plainText } from '../../base/dom/plainText';
import type { Editor } from '../../base/editor/Editor';
import { setDarkmode } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { characterCount } from '../../commands/information/renderedText';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { selectLetters } from '../testing/selectLetters';
import { selectMarked } from '../testing/selectMarked';
import { hash } from './crypto';

let editor: Editor;
afterEach(() => editor?.cleanup());

const locked = '<div>a<vq-crypt cipher="AES" length="128" hint="cat">x1</vq-crypt>b</div>';
/**
 * Looked up anew at each call, since a locked section is an image and an open one a blockquote, so
 * that opening or locking changes the element. With several sections it gives the first.
 */
const section = () => editor.field.querySelector<HTMLElement>('.vq-crypt')!;
const run = (value?: object) => editor.execCommand('crypt', value, undefined, true);

/** The host is asked to encrypt "secret". */
async function askToEncrypt(): Promise<{ id: string; plainText?: string }> {
  editor = await startEditor('<vq-note><div>my secret word</div></vq-note>');
  const encrypt = vi.fn();
  editor.on('encrypt', encrypt);
  editor.field.focus();
  // In 'my secret word' the letters from 3 up to 9 are 'secret'.
  selectLetters(editor, 3, 9);
  run();
  return encrypt.mock.lastCall![0].cryptInfo;
}

test('a section opens, is changed, and is saved only with its new cipher text', async () => {
  editor = await startEditor(`<vq-note>${locked}</vq-note>`);
  const decrypt = vi.fn();
  editor.on('decrypt', decrypt);
  section().click();
  // The stored section has no id. The page gave it one when it was loaded, and the answers below
  // have to name it.
  const { id } = decrypt.mock.lastCall![0].cryptInfo;
  expect(decrypt.mock.lastCall![0].cryptInfo).toMatchObject({ cipherText: 'x1', hint: 'cat' });

  expect(
    run({ decrypt: { cryptInfo: { id }, plainText: '<b onclick="x()">secret</b><script>x()</script>' } }),
  ).toBe(true);
  expect(section().innerHTML).toBe('<b>secret</b>');
  expect(savedContent(editor)).toContain('>x1</vq-crypt>');

  // Changing the HTML makes its hash differ from data-hash, so the section is dirty. The first
  // query is refused and empties the old cipher text; the second brings x2, is measured against
  // the text that was asked about, and passes.
  section().append('!');
  const refused = editor.queryCommandValue('content') as { success: boolean; cryptInfo: object[] };
  expect(refused).toMatchObject({ success: false, cryptInfo: [{ id, plainText: '<b>secret</b>!' }] });
  const saved = editor.queryCommandValue('content', { cryptInfo: [{ id, cipherText: 'x2' }] });
  expect(saved).toMatchObject({ success: true, value: expect.stringContaining('hint="cat">x2</vq-crypt>') });
  expect(JSON.stringify(saved)).not.toContain('secret');

  expect(run({ close: { id } })).toBe(true);
  expect(section().textContent).toBe('');
  expect(savedContent(editor)).toContain('>x2</vq-crypt>');
});

test('who presses a picture in an open section that nobody may change still writes where one was', async () => {
  editor = await startEditor(`<vq-note><div>note</div>${locked}</vq-note>`, { rte: { cryptReadOnly: true } });
  editor.on('decrypt', ({ cryptInfo: { id } }: { cryptInfo: { id: string } }) =>
    run({ decrypt: { cryptInfo: { id }, plainText: '<img src="data:," width="50" height="50">' } }),
  );
  section().click();
  placeCaret(editor, 'note');
  // The picture lies inside the open section, so handleClick finds the section among its ancestors
  // and asks for encryption, which nobody answers here. The caret set after 'note' has to survive
  // this, or the 's' would land elsewhere.
  await userEvent.click(section().querySelector('img')!);
  editor.execCommand('paste', { type: 'plain', value: 's' }, undefined, true);
  expect(savedContent(editor)).toMatch(/^<div>notes<\/div>/);
});

test('selected text becomes a section once the host has encrypted it, and text again', async () => {
  editor = await startEditor('<vq-note><div>my secret word</div></vq-note>');
  const encrypt = vi.fn();
  editor.on('encrypt', encrypt);
  placeCaret(editor, 'my ');
  expect(run()).toBe(false);
  document.getSelection()!.modify('extend', 'forward', 'word');
  expect(run()).toBe(true);
  const { cryptInfo } = encrypt.mock.lastCall![0];
  expect(cryptInfo.plainText).toContain('secret');
  // A host may keep the text to itself.
  const answer = { cryptInfo: { ...cryptInfo, plainText: '' }, cipherText: 'zz', cipher: 'AES' };
  expect(run({ encrypt: { ...answer, length: '128', hint: '' } })).toBe(true);
  // The browser keeps the blanks at the ends of a line.
  const text = () => savedContent(editor).replaceAll('\u00a0', ' ');
  expect(text()).toBe('<div>my <vq-crypt cipher="AES" length="128" hint="">zz</vq-crypt> word</div>');
  run({ decrypt: { cryptInfo: { id: cryptInfo.id, revert: true }, plainText: 'secret' } });
  expect(text()).toBe('<div>my secret word</div>');
});

test('what the host has encrypted takes the place of just that text, whatever is selected by then', async () => {
  editor = await startEditor('<vq-note><div>my secret word</div></vq-note>');
  const encrypt = vi.fn();
  editor.on('encrypt', encrypt);
  const request = (from: number, to: number) => {
    selectLetters(editor, from, to);
    run();
    return encrypt.mock.lastCall![0].cryptInfo;
  };
  const answer = (cryptInfo: object) =>
    run({ encrypt: { cryptInfo, cipherText: 'zz', cipher: 'AES', length: '128', hint: '' } });
  editor.field.focus();
  // Letters 10 to 14 are 'word'. Typing replaces them with 'open', so the answer for 'word' has
  // lost its text and is refused, though 'secret' is selected and could be taken by mistake.
  const word = request(10, 14);
  await userEvent.keyboard('open');
  selectLetters(editor, 3, 9);
  expect(answer(word)).toBe(false);
  // Now the text asked about is untouched and just the selection has moved to 'open'. The section
  // takes the place of 'secret', which shows that the answer follows the request and not the
  // selection.
  const secret = request(3, 9);
  selectLetters(editor, 10, 14);
  expect(answer(secret)).toBe(true);
  expect(savedContent(editor)).toMatch(/^<div>my.<vq-crypt [^>]*>zz<\/vq-crypt>.open<\/div>$/);
  // The node after the section holds a blank and 'open', so offset 1 leaves the blank out. The
  // same answer a second time finds its text gone and must not swallow the selected word.
  const last = editor.field.querySelector('div')!.lastChild!;
  document.getSelection()!.setBaseAndExtent(last, 1, last, last.textContent!.length);
  expect(answer(secret)).toBe(false);
  expect(savedContent(editor)).toContain('open');
});

test('an answer that doesn’t repeat the text and comes twice takes no other text', async () => {
  // Without plainText the answer can't be compared with the text it is meant for. The second one
  // has to fail all the same, although 'word' is selected and would be at hand.
  const cryptInfo = { ...(await askToEncrypt()), plainText: undefined };
  const answer = () => run({ encrypt: { cryptInfo, cipherText: 'zz', cipher: 'AES' } });
  expect(answer()).toBe(true);
  const last = editor.field.querySelector('div')!.lastChild!;
  document.getSelection()!.setBaseAndExtent(last, 1, last, last.textContent!.length);
  expect(answer()).toBe(false);
  expect(savedContent(editor)).toContain('word');
});

test('who writes on elsewhere while the host encrypts or decrypts a text stays there', async () => {
  const { id } = await askToEncrypt();
  // The caret leaves the text asked about before the answer comes. Both the encrypting and the
  // reverting replace nodes in the same line, and the letters a, b and c, typed around them, have
  // to end up together after 'word'.
  placeCaret(editor, 'word');
  await userEvent.keyboard('a');
  run({ encrypt: { cryptInfo: { id }, cipherText: 'zz', cipher: 'AES' } });
  expect(section()).not.toBeNull();
  await userEvent.keyboard('b');
  run({ decrypt: { cryptInfo: { id, revert: true }, plainText: 'secret' } });
  await userEvent.keyboard('c');
  expect(plainText(editor.field)).toContain('my secret wordabc');
});

test('who writes in a title meanwhile goes on there, too', async () => {
  const { id } = await askToEncrypt();
  const title = document.createElement('textarea');
  document.body.append(title);
  onTestFinished(() => title.remove());
  // The focus lies in a field outside the editor here. If an answer drew it back into the note, b
  // or c would be missing from the title.
  title.focus();
  await userEvent.keyboard('a');
  run({ encrypt: { cryptInfo: { id }, cipherText: 'zz', cipher: 'AES' } });
  await userEvent.keyboard('b');
  run({ decrypt: { cryptInfo: { id, revert: true }, plainText: 'secret' } });
  await userEvent.keyboard('c');
  expect(title.value).toBe('abc');
});

test('an answer for the note before changes no section that has the same id', async () => {
  const encrypt = vi.fn();
  const decrypt = vi.fn();
  const open = async (text: string, cipherText: string) => {
    editor?.cleanup();
    const stored = `<vq-note><div>my ${text}</div><div><vq-crypt cipher="AES">${cipherText}</vq-crypt></div></vq-note>`;
    editor = await startEditor(stored);
    editor.on('encrypt', encrypt);
    editor.on('decrypt', decrypt);
    selectLetters(editor, 3, 8);
    run();
    section().click();
  };
  await open('first', 'x1');
  const [{ cryptInfo: text }, { cryptInfo: locked }] = [encrypt, decrypt].map(
    asked => asked.mock.lastCall![0],
  );
  await open('other', 'x2');
  // Both editors have handed out the same ids, which is the premise of this test: by its id alone,
  // an answer for the first note would fit the second.
  expect(encrypt.mock.lastCall![0].cryptInfo.id).toBe(text.id);
  expect(decrypt.mock.lastCall![0].cryptInfo.id).toBe(locked.id);
  const before = savedContent(editor);
  expect(run({ encrypt: { cryptInfo: text, cipherText: 'zz', cipher: 'AES' } })).toBe(false);
  expect(run({ decrypt: { cryptInfo: { ...locked, revert: true }, plainText: 'old' } })).toBe(false);
  expect(savedContent(editor)).toBe(before);
});

// Positions count from the start of 'my secret word', where 'secret' is 3 to 9. The rows lead to
// 'my X word', 'my secXret word', 'my seet word' and a line broken after 'sec'.
test.each([
  ['written over', 3, 9, 'X'],
  ['written on within', 6, 6, 'X'],
  ['shortened', 5, 7, '{Backspace}'],
  ['split', 6, 6, '{Enter}'],
])('text that was %s while the host encrypted it stays as it is', async (_, from, to, keys) => {
  const cryptInfo = await askToEncrypt();
  selectLetters(editor, from, to);
  await userEvent.keyboard(keys);
  const changed = savedContent(editor);
  expect(run({ encrypt: { cryptInfo, cipherText: 'zz', cipher: 'AES', length: '128', hint: '' } })).toBe(
    false,
  );
  expect(savedContent(editor)).toBe(changed);
});

/**
 * What a save answers: value when it succeeds, and when it is refused, the sections that the host
 * has to encrypt first.
 */
interface Refusal {
  success: boolean;
  value?: string;
  cryptInfo: { id: string; plainText: string }[];
}
const save = (query?: object) => editor.queryCommandValue('content', query) as Refusal;

/** A note whose one section is revealed. */
async function reveal(note: string, plainText: string, payload = {}): Promise<void> {
  editor = await startEditor(`<vq-note>${note.replace('§', '<vq-crypt>x1</vq-crypt>')}</vq-note>`, payload);
  run({ decrypt: { cryptInfo: { id: section().id }, plainText } });
  // The marks for caret and selection may stand in the secret as well as in the note, so they are
  // looked for only now that both are in the page.
  if (/[|‹]/.test(editor.field.textContent!)) selectMarked(editor);
}

/**
 * Gives a function instead of acting at once: the table below is built before its editors run, and
 * its rows act after reveal.
 */
const key = (keys: string) => () => userEvent.keyboard(keys);
const command = (name: string, value?: unknown) => () => editor.execCommand(name, value, undefined, true);
const around = '<div>ab§cd</div>';

// The secret is written in capitals.
test.each<[string, string, string, () => unknown, string, string]>([
  ['Enter', around, 'SEC|RET', key('{Enter}X'), 'abcd', 'SEC\nXRET'],
  ['Enter twice at the end', around, 'SECRET|', key('{Enter}{Enter}X'), 'abcd', 'SECRET\n\nX'],
  ['a new paragraph', around, 'SEC|RET', command('insertparagraph'), 'abcd', 'SEC\nRET'],
  ['a new paragraph for all of it', around, '<div>‹SECRET›</div>', command('insertparagraph'), 'abcd', '\n'],
  [
    'a word forward before it',
    '<div>ab|</div><div><b>cd§ef</b></div>',
    'SECRET',
    key('{Control>}{Delete}{/Control}'),
    'abcdef',
    'SECRET',
  ],
  [
    'Enter over what follows it in an item',
    '<ul><li><div><b>ab§‹cd</b></div></li></ul><div>ef›</div>',
    'SECRET',
    key('{Enter}'),
    'ab',
    'SECRET',
  ],
  ['Backspace on a blank without width', around, '‹ ›SECRET', key('{Backspace}'), 'abcd', 'SECRET'],
  ['Backspace at the start', around, '|SECRET', key('{Backspace}'), 'abcd', 'SECRET'],
  [
    'a word back at the start',
    around,
    '<div>|SEC</div><div>RET</div>',
    key('{Control>}{Backspace}{/Control}'),
    'abcd',
    'SEC\nRET',
  ],
  ['the host deleting past the start', around, 'S|ECRET', command('delete', 4), 'abcd', 'ECRET'],
  ['Delete at the end', around, 'SECRET|', key('{Delete}'), 'abcd', 'SECRET'],
  ['Delete before it', '<div>ab|§cd</div>', 'SECRET', key('{Delete}'), 'abcd', 'SECRET'],
  ['Delete in the line before', '<div>ab|</div><div>§</div>', 'SECRET', key('{Delete}'), 'ab', 'SECRET'],
  ['Backspace after it', '<div>§</div><div>|cd</div>', 'SECRET', key('{Backspace}'), 'cd', 'SECRET'],
  [
    'Backspace between its lines',
    around,
    '<div>SEC</div><div>|RET</div>',
    key('{Backspace}'),
    'abcd',
    'SECRET',
  ],
  ['writing over its start', '<div>a‹b§cd</div>', 'SEC›RET', key('x'), 'axcd', 'RET'],
  ['deleting over its end', '<div>ab§c›d</div>', 'SEC‹RET', key('{Backspace}X'), 'abd', 'SECX'],
  [
    'deleting a word beside it in a cell',
    '<table><tr><td><div>a</div><div>‹bc›§d</div></td></tr></table>',
    'SECRET',
    key('{Backspace}'),
    'ad',
    'SECRET',
  ],
  ['writing over all of it', around, '‹SECRET›', key('X'), 'abcd', 'X'],
  ['pasting over all of it', around, '‹SECRET›', command('inserttext', 'X\nY'), 'abcd', 'X\nY'],
  [
    'pasting lines',
    around,
    'SEC|RET',
    command('paste', '<h1>X</h1><ul><li>Y</li></ul>'),
    'abcd',
    'SECX\n* YRET',
  ],
  ['making plain text', '<div>‹ab§cd›</div>', 'SECRET', command('plaintext'), 'abcd', 'SECRET'],
  [
    'joining code',
    '<div style="-vq-codeblock:true"><div>x</div></div><div>|ab§</div>',
    'SECRET',
    key('{Backspace}'),
    'xab',
    'SECRET',
  ],
])('%s leaves the secret in its one section', async (_, note, secret, act, outside, inside) => {
  await reveal(note, secret);
  await act();
  expect(editor.field.querySelectorAll('.vq-crypt')).toHaveLength(1);
  expect(plainText(section())).toBe(inside);
  // The first save names the sections that the act has changed, and each gets '1' as cipher text.
  // Where nothing was changed it has already succeeded and may name none, hence the empty list.
  const cryptInfo = (save().cryptInfo ?? []).map(record => ({ ...record, cipherText: '1' }));
  // Takes out the section with its content first and then the remaining tags, so just the text
  // outside is compared: ab, a section and cd give 'abcd'. The greedy pattern relies on there
  // being one section, as checked above.
  expect(save({ cryptInfo }).value!.replace(/<vq-crypt.*<\/vq-crypt>|<[^>]*>/g, '')).toBe(outside);
});

test('a save is refused until the cipher text holds what the section holds', async () => {
  await reveal(around, 'SECRET|');
  await userEvent.keyboard('1');
  const [{ id }] = save().cryptInfo;
  // The first refusal has emptied the cipher text, so a save that brings none can't fall back on
  // x1.
  expect(save({ cryptInfo: [] }).success).toBe(false);
  await userEvent.keyboard('2');
  // 'old' was asked for when the section held 'SECRET1'. Its hash is taken from that text, the
  // section now holds 'SECRET12', and so it stays dirty and is asked for again.
  const again = save({ cryptInfo: [{ id, cipherText: 'old' }] });
  expect(again).toMatchObject({ success: false, cryptInfo: [{ id, plainText: 'SECRET12' }] });
  expect(save({ cryptInfo: [{ id, cipherText: 'new' }] }).value).toContain('>new</vq-crypt>');
});

test('the place of the caret is no change of a section', async () => {
  await reveal(around, 'SECRET');
  placeCaret(editor, 'SEC');
  // If saving the selection left a mark in the section, its hash would no longer fit and the save
  // would be refused.
  expect(save({ saveSelection: true }).value).toContain('>x1</vq-crypt>');
  expect(save().success).toBe(true);
});

test.each([undefined, 'plain'])(
  'pasted sections stay sections, each with an id of its own (%s)',
  async mode => {
    await reveal(`<div>‹a§<vq-crypt>x2</vq-crypt>b›</div><div>c</div>`, 'SECRET');
    const { html } = editor.queryCommandValue('copy') as { html: string };
    editor.selection.placeCursorAtEnd();
    for (const value of [html, html, '<vq-crypt>x3</vq-crypt>']) editor.execCommand('paste', { value, mode });
    const ids = [...editor.field.querySelectorAll('.vq-crypt')].map(({ id }) => id);
    // Two sections in the note, two from each of the two pastes of the copy and one from the last
    // paste make seven; a repeated id would make the set smaller.
    expect(new Set(ids).size).toBe(7);
    expect(
      savedContent(editor)
        .match(/x\d|SECRET/g)!
        .join(' '),
    ).toBe('x1 x2 x1 x2 x1 x2 x3');
  },
);

test.each(['win', 'mac'])(
  'the HTML of the %s client holds no secret, nor what gives one away',
  async client => {
    await reveal(around, 'SECRET', { env: { client } });
    const { value } = save({ type: 'html' });
    expect(value).toMatch(/<img [^>]*data-ciphertext="x1"/);
    run({ close: { all: true } });
    document.getSelection()!.selectAllChildren(editor.field);
    const { html } = editor.queryCommandValue('copy') as { html: string };
    expect(html).toContain('x1');
    // An open section keeps the digest of its text in data-hash, so that is looked for as well as
    // the text.
    for (const text of [value, html])
      for (const secret of ['SECRET', hash('SECRET')]) expect(text).not.toContain(secret);
  },
);

test('what Kordo has locked is locked where it is pasted, though it was open, and a tap opens it', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>');
  const decrypt = vi.fn();
  editor.on('decrypt', decrypt);
  editor.selection.placeCursorAtEnd();
  // These two shapes meet the two halves of otherSections: an image with the class but not
  // vq-crypt-hidden, and a div with cipher text. The div's 'SECRET' gives way to a placeholder.
  const closed = '<img class="vq-crypt vq-crypt-placeholder" data-ciphertext="x1">';
  const value = `<div>b${closed}c<div data-ciphertext="x2">SECRET</div>d</div>`;
  editor.execCommand('paste', { value });
  expect(savedContent(editor)).toMatch(/^<div>ab<vq-crypt[^>]*>x1<.vq-crypt>c<vq-crypt[^>]*>x2<.vq-crypt>d</);
  for (const section of editor.field.querySelectorAll<HTMLElement>('.vq-crypt')) section.click();
  expect(decrypt.mock.calls.map(([{ cryptInfo }]) => cryptInfo.cipherText)).toEqual(['x1', 'x2']);
});

test('a copied part of a revealed section gives no hint of the rest', async () => {
  await reveal(around, 'SECRET');
  const after = section().nextSibling!;
  // From offset 3 of 'SECRET' to offset 1 of 'cd' the selection holds 'RET' and 'c'. The copied
  // part no longer fits data-hash, so cleanContentsDom empties that.
  document.getSelection()!.setBaseAndExtent(section().firstChild!, 3, after, 1);
  const { html } = editor.queryCommandValue('copy') as { html: string };
  expect(html).toContain('RET');
  expect(html).not.toContain(hash('SECRET'));
});

test('neither the host’s preview, nor the assistant, nor the count of characters reads a revealed section', async () => {
  await reveal(`${around}<div>ef</div>`, 'SECRET');
  const query = (name: string) => JSON.stringify(editor.queryCommandValue(name));
  expect(query('stats')).toContain('"firstLine":"abcd"');
  expect(query('plainContent')).toContain('abcd\\nef');
  expect(query('aiformatrequest')).toContain('ef');
  for (const name of ['stats', 'plainContent', 'aiformatrequest'])
    expect(query(name)).not.toContain('SECRET');
  expect(save({ type: 'plain' }).value).toBe('abcd\nef');
  // 'abcd' and 'ef' make six; neither the section nor the line break counts.
  expect(characterCount(editor.field)).toBe(6);
});

test('the pictures that Windows gives for its sections are sections', async () => {
  editor = await startEditor('<vq-note/>', { env: { client: 'win' } });
  const src = 'vq-resource://database/pprotect:1';
  editor.execCommand('content', { type: 'html', content: `<div><img src="${src}"></div>` });
  expect(run({ decrypt: { cryptInfo: { id: section().id }, plainText: 'SECRET' } })).toBe(true);
  const { value } = save({ type: 'html' });
  expect(value).toContain(`src="${src}"`);
  // Only the host has their cipher text.
  expect(save().success).toBe(false);
  // exportHTML copies the classes of an open section, so its image comes back marked as revealed.
  // prepareContentsHtml turns it into a locked placeholder and takes the address over from src.
  editor.execCommand('content', { type: 'html', content: value });
  expect(save({ type: 'html' }).value).toContain(`src="${src}"`);
});

test.each([
  ['paste', { type: 'plain', value: 'new' }, 'anew'],
  ['inserttext', 'new', 'anew'],
  ['insertparagraph', undefined, 'a<br /></div><div>'],
  ['inserttodo', undefined, 'a<vq-todo checked="false" />'],
])(
  '%s after a press on a locked section stands beside it, and that stays one',
  async (name, value, before) => {
    editor = await startEditor(`<vq-note>${locked}</vq-note>`);
    // A press leads there. Right after another test's it would be a double click, which Safari takes otherwise.
    getSelection()!.collapse(section());
    expect(editor.queryCommandValue('crypt', 'selected')).toMatchObject({ id: section().id, open: false });
    editor.execCommand(name, value);
    expect(savedContent(editor)).toBe(locked.replace('<div>a', `<div>${before}`));
  },
);

test('no key changes a revealed section of a read-only note', async () => {
  await reveal(around, 'SECRET', { rte: { active: false } });
  await userEvent.click(section());
  await userEvent.keyboard('x{Backspace}{Backspace}');
  expect(section().textContent).toBe('SECRET');
});

test.each([
  '<h1>a‹b›c</h1>',
  '<div style="text-align: center;">a‹b›c</div>',
  '<div>a‹b</div><h1>c</h1><div>d›e</div>',
  '<ul><li><div>‹a›</div></li></ul>',
  '<div>a‹<span style="color: rgb(0, 0, 0);">b</span>›c</div>',
])('%s is as it was once it is decrypted for good, on a dark page too', async content => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  // The store is shared by the tests of this file, so the dark mode has to be switched off even if
  // an assertion fails.
  onTestFinished(() => void dispatch(setDarkmode(false)));
  dispatch(setDarkmode(true));
  editor.undoRedo!.followDarkmode();
  selectMarked(editor);
  const before = savedContent(editor);
  const encrypt = vi.fn();
  editor.on('encrypt', encrypt);
  run();
  const { cryptInfo } = encrypt.mock.lastCall![0];
  run({ encrypt: { cryptInfo, cipherText: 'zz' } });
  // Gives back the very plain text that the page sent out, so a style or block lost in the request
  // or the return shows as a difference.
  run({ decrypt: { cryptInfo: { id: cryptInfo.id, revert: true }, plainText: cryptInfo.plainText } });
  expect(savedContent(editor)).toBe(before);
});

test.each(['', '<div>1</div>'])(
  'what is written anew before an open section stays in its line, after %s',
  async above => {
    editor = await startEditor(`<vq-note>${above}${locked}</vq-note>`);
    run({ decrypt: { cryptInfo: { id: section().id }, plainText: 'secret' } });
    editor.field.focus();
    placeCaret(editor, 'a');
    // Deleting 'a' leaves the line empty before the section, where the browser may put a break to
    // hold it. The pattern below has no room for one between X and the section.
    await userEvent.keyboard('{Backspace}X');
    // After a pause an empty line may come below.
    const line = /<div>X<vq-crypt [^>]*>x1<\/vq-crypt>b<\/div>(<div><br \/><\/div>)?$/;
    expect(savedContent(editor)).toMatch(line);
    run({ close: { all: true } });
    expect(savedContent(editor)).toMatch(line);
  },
);

test('undo doesn’t open a section that was locked again', async () => {
  await reveal('<div>a§</div>', 'SECRET');
  placeCaret(editor, 'a');
  await userEvent.keyboard('x');
  run({ close: { all: true } });
  for (const [step, text] of [
    ['undo', 'a'],
    ['redo', 'ax'],
  ]) {
    // The typing was recorded while the section was open. Undo and redo may move just the 'x', as
    // an opened section would add 'SECRET' to the text.
    editor.execCommand(step);
    expect(editor.field.textContent).toBe(text);
    expect(savedContent(editor)).toContain('>x1</vq-crypt>');
  }
});

test('a paste of what was cut doesn’t open a section that was locked in between', async () => {
  await reveal('<div>a§</div><div>‹word›</div>', 'SECRET', { clipboard: { intercept: true } });
  // The section isn't part of what is cut, so 'SECRET' could return only from an earlier state of
  // the note.
  const { html } = editor.queryCommandValue('cut') as { html: string };
  expect(editor.field.textContent).not.toContain('word');
  run({ close: { all: true } });
  editor.execCommand('paste', html, undefined, true);
  expect(editor.field.textContent).toContain('word');
  expect(editor.field.textContent).not.toContain('SECRET');
});

test('a section that was opened once more stays open at an undo, with what was written in it', async () => {
  await reveal('<div>a§</div>', 'SECRET');
  const { id } = section();
  run({ close: { all: true } });
  run({ decrypt: { cryptInfo: { id }, plainText: 'SECRET' } });
  // Goes straight into the page, by no key or command. The undo may take back the 'x' alone, and
  // '!' has to stay.
  section().append('!');
  placeCaret(editor, 'a');
  await userEvent.keyboard('x');
  editor.execCommand('undo');
  expect(editor.field.textContent).toBe('aSECRET!');
});
