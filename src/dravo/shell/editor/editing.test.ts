/*
 * Drives a started editor in the browser through typed keys, commands, pastes, clicks and drags,
 * and compares what comes out of it. A test begins with `start`, which mounts a note, focuses its
 * field and sets the caret; then it acts and looks at the saved markup, at the field's own
 * elements, or at both. The two differ in form: an empty line is saved as `<br />` but stands as
 * `<br>` in the field. The editor is held in one variable of the module, which the helpers read
 * when they are called, so `start` has to come before `paste`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

/**
 * Set anew by `start` for each case. The cleanup asks with `?.` because the variable is still
 * empty if the very first start fails.
 */
let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * The caret is named by a piece of the note's text and the side of it, not by a position. The
 * field gets the focus first, so that keys typed later go to it. The payload is handed on as it is
 * and carries what the host tells the editor, such as its resources.
 */
const start = async (content: string, caret: string, side: 'before' | 'after' = 'after', payload = {}) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
  editor.field.focus();
  placeCaret(editor, caret, side);
};

/**
 * One row, with a line of its own in each cell: `cells('x', 'y')` gives two cells that hold
 * `<div>x</div>` and `<div>y</div>`.
 */
const cells = (...texts: string[]) =>
  `<table><tbody><tr>${texts.map(text => `<td><div>${text}</div></td>`).join('')}</tr></tbody></table>`;

test.each([
  ['joins two lines', '<div>a</div><div>b</div>', 'b', '{Backspace}', '<div>ab</div>'],
  [
    'takes an empty line away',
    '<div>a</div><div><br /></div><div>b</div>',
    'b',
    '{Backspace}',
    '<div>a</div><div>b</div>',
  ],
  [
    'leaves a list by its first item',
    '<ul><li><div>a</div></li><li><div>b</div></li></ul>',
    'a',
    '{Backspace}',
    '<div>a</div><ul><li><div>b</div></li></ul>',
  ],
  [
    'leaves a quote',
    '<blockquote><div>a</div><div>b</div></blockquote>',
    'a',
    '{Backspace}',
    '<div>a</div><blockquote><div>b</div></blockquote>',
  ],
])('deleting %s', async (_, before, caret, keys, after) => {
  // The caret stands before the letter, at the very start of its line, where Backspace has no
  // letter to take and must act on the blocks instead.
  await start(before, caret, 'before');
  await userEvent.keyboard(keys);
  // A moment later a line follows a list or quote that ends the note.
  expect(savedContent(editor).replace(/(<\/(?:ul|blockquote)>)<div><br \/><\/div>$/, '$1')).toBe(after);
  // Undoes until the command answers that nothing is left, so the test need not know how many
  // steps the key, and the line that may follow it, have made.
  while (editor.execCommand('undo'));
  expect(savedContent(editor)).toBe(before);
});

test('a cell keeps a line, and a table is selected before it goes', async () => {
  await start(`${cells('x', 'y')}<div>a</div>`, 'y', 'before');
  // Takes the only letter of the second cell. The cell has to stay and keep a line with a break,
  // or there would be no place left for the caret.
  await userEvent.keyboard('{Delete}');
  expect(editor.field.querySelectorAll('td')).toHaveLength(2);
  expect(editor.field.querySelectorAll('td')[1].innerHTML).toBe('<div><br></div>');
  placeCaret(editor, 'a', 'before');
  // The first Backspace after a table only marks it as selected; it takes a second one to remove
  // it, and the text beside it stays.
  await userEvent.keyboard('{Backspace}');
  expect(editor.field.querySelector('.selected')).not.toBeNull();
  await userEvent.keyboard('{Backspace}');
  expect(editor.field.querySelector('table')).toBeNull();
  expect(editor.field.textContent).toBe('a');
});

test('deleting by count, by word and only what is selected', async () => {
  await start('<div>one two three</div>', 'three');
  // With a bare caret there is nothing selected, so the command refuses, and the next step still
  // finds the whole text.
  expect(editor.execCommand('delete', 'selection')).toBe(false);
  // A number counts letters backwards from the caret: two off "three" leave "thr". The word that
  // is deleted next is this rest, and the blank before it may stay or go, which is why the end is
  // trimmed.
  editor.execCommand('delete', 2);
  expect(editor.field.textContent).toBe('one two thr');
  editor.execCommand('delete', 'word');
  expect(editor.field.textContent?.trimEnd()).toBe('one two');
});

/**
 * Hands the editor a list of typed values, here a single one of HTML, and returns what the command
 * answers, which tells whether the paste was taken.
 */
const paste = (html: string, more = {}) =>
  editor.execCommand('paste', { values: [{ type: 'text/html', value: html }], ...more }, undefined, true);

test.each([
  ['a word into a word', '<div>abcd</div>', 'b', 'x', '<div>abxcd</div>'],
  ['lines into a line', '<div>abcd</div>', 'b', '<div>x</div><div>y</div>', '<div>abx</div><div>ycd</div>'],
  [
    'a list after a line',
    '<div>ab</div>',
    'b',
    '<ul><li>x</li></ul>',
    '<div>ab</div><ul><li><div>x</div></li></ul>',
  ],
  [
    'text into a link',
    '<div><a href="https://a.b/">abcd</a></div>',
    'b',
    '<a href="https://c.d/">x</a>',
    '<div><a href="https://a.b/">abxcd</a></div>',
  ],
  [
    'bold text into bold text',
    '<div><b>abcd</b></div>',
    'b',
    '<i>x</i>',
    '<div><span style="font-weight: bold;">ab</span><span style="font-style: italic;">x</span><span style="font-weight: bold;">cd</span></div>',
  ],
])('pasting %s', async (_, before, caret, html, after) => {
  await start(before, caret);
  expect(paste(html)).toBe(true);
  expect(savedContent(editor)).toBe(after);
  // Typing shows where the paste has left the caret: the mark must come right behind the last
  // pasted letter, as in "abx!cd", and not at the end of the line.
  await userEvent.keyboard('!');
  expect(editor.field.textContent).toMatch(/[xy]!/);
});

test('what is pasted never runs', async () => {
  await start('<div>a</div>', 'a');
  // Three ways in which markup can run a script: the handler of a picture that fails to load, a
  // script element, and an address. Any of them would set the global `pasted`.
  paste('<img src="x:" onerror="pasted=1"><script>pasted=1</script><a href="javascript:pasted=1">b</a>');
  // A picture of the same address that is asked for later fails later.
  await new Promise(onerror => Object.assign(new Image(), { onerror, src: 'x:' }));
  expect((globalThis as Record<string, unknown>).pasted).toBeUndefined();
  // That nothing has run yet is not enough, as a link waits for its click; so none of the three
  // may be left in the field either.
  expect(editor.field.querySelector('script, [onerror], [href^=javascript]')).toBeNull();
});

test('what is copied comes back with its form, and as text', async () => {
  await start(
    '<ul><li><div>a <b>b</b></div></li></ul><div><vq-todo checked="true" />c</div><div>d</div>',
    'a',
    'before',
  );
  // The end is counted in nodes, not letters: two nodes into the second block, behind the box and
  // its "c". The line with "d" stays out of the copy.
  document
    .getSelection()!
    .setBaseAndExtent(editor.field.querySelector('li')!, 0, editor.field.children[1], 2);
  const copied = editor.queryCommandValue('copy') as { html: string; plain: string };
  expect(copied.plain).toBe('* a b\n[x]c');
  expect(copied.html).toContain('-vq-clipboard: true;');
  placeCaret(editor, 'd');
  paste(copied.html);
  // Matched at the end only, because the copied lines still stand above. Bold text comes back as a
  // span with a style, not as `<b>`.
  expect(savedContent(editor)).toMatch(
    /<div>d<\/div><ul><li><div>a <span[^>]*bold[^>]*>b<\/span><\/div><\/li><\/ul><div><vq-todo checked="true" \/>c<\/div>$/,
  );
  // The mark that tells the editor its own copies apart belongs to the clipboard and must not get
  // into the note.
  expect(savedContent(editor)).not.toContain('clipboard');
});

/**
 * Such a program writes a list as plain paragraphs: the level stands in a style, and the bullet or
 * number is text within a span marked to be ignored. The paste has to build the nesting from the
 * level and the kind of list from the sign, and drop the sign itself.
 */
const officeLine = (text: string, level: number, sign: string) =>
  `<p class="MsoListParagraph" style="mso-list:l0 level${level} lfo1"><span style="mso-list:Ignore">${sign}</span>${text}</p>`;

test.each([
  [
    'the lists of an office program',
    officeLine('a', 1, '·') + officeLine('b', 2, '1.') + officeLine('c', 1, '·'),
    '<ul><li><div>a</div></li><ol><li><div>b</div></li></ol><li><div>c</div></li></ul>',
  ],
  [
    'an online document’s wrapper',
    '<b id="docs-internal-guid-1" style="font-weight:normal"><p>a</p><p>b</p></b>',
    /^<div[^>]*>a<\/div><div[^>]*>b<\/div>$/,
  ],
  [
    'addresses in text',
    'see a.com or me@b.org.',
    '<div>see <a href="http://a.com">a.com</a> or <a href="mailto:me@b.org">me@b.org</a>.</div>',
  ],
])('%s paste as what they are', async (_, html, expected) => {
  // An empty line has no text beside which a caret could be put, so a refusal is let pass here,
  // and the next line sets the caret.
  await start('<div><br /></div>', '', 'before').catch(() => {});
  editor.selection.placeCursorAtStart();
  paste(html);
  const saved = savedContent(editor).replace(/<div><br \/><\/div>$/, '');
  // A pattern is used where the lines may carry attributes that don't matter to the case.
  if (typeof expected === 'string') expect(saved).toBe(expected);
  else expect(saved).toMatch(expected);
});

test('plain text keeps its lines and blanks', async () => {
  await start('<div><br /></div><div>z</div>', 'z', 'before');
  editor.selection.placeCursorAtStart();
  // Two blanks in a row are saved as no-break spaces, as HTML would show them as one. The empty
  // line between two line ends stays a line, and what looks like a tag stays text.
  editor.execCommand('inserttext', 'a  b\n\n<c>');
  expect(savedContent(editor)).toBe(
    '<div>a\u00a0\u00a0b</div><div><br /></div><div>&lt;c&gt;</div><div>z</div>',
  );
});

test('Enter continues a list of check boxes and ends it at an empty one', async () => {
  await start('<div><vq-todo checked="true" />milk</div>', 'milk');
  // The new line gets a box that is not checked, though the one above it is.
  await userEvent.keyboard('{Enter}bread');
  const both = '<div><vq-todo checked="true" />milk</div><div><vq-todo checked="false" />bread</div>';
  expect(savedContent(editor).replaceAll('<br />', '')).toBe(both);
  // The first Enter makes a line with an empty box, the second takes the box away, and so "x"
  // lands in a plain line.
  await userEvent.keyboard('{Enter}{Enter}x');
  expect(savedContent(editor).replaceAll('<br />', '')).toBe(`${both}<div>x</div>`);
});

test('a click checks a box, unless the note is read-only', async () => {
  await start('<div><vq-todo checked="false" />milk</div>', 'milk');
  const box = editor.field.querySelector('img')!;
  await userEvent.click(box);
  expect(savedContent(editor)).toContain('checked="true"');
  editor.execCommand('active', false);
  // Listens only from here on, after the click that was allowed, so a call can come from the
  // second click alone.
  const denied = vi.fn();
  editor.on('actionDenied', denied);
  await userEvent.click(box);
  expect(savedContent(editor)).toContain('checked="true"');
  expect(denied).toHaveBeenCalled();
});

test('a word also ends after the note was locked within it', async () => {
  await start('<div>milk</div>', 'milk');
  const compose = (type: string) => editor.field.dispatchEvent(new CompositionEvent(type, { bubbles: true }));
  compose('compositionstart');
  // Locks the note between the start and the end of a composed word. The end must still be heard
  // in a read-only note, or the editor would go on believing that a word is being composed.
  editor.execCommand('active', false);
  expect(editor.context.isComposing).toBe(true);
  compose('compositionend');
  expect(editor.context.isComposing).toBe(false);
});

/**
 * The picture is held in its own address, so that showing it asks no server.
 */
const pixel =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('pictures and files are shown by what the host knows of them, and keep all that the note says', async () => {
  const media =
    '<vq-media hash="ab12" type="image/png" style="--vq-x: 1;" width="40" height="30" align="left" alt="cat" /><vq-media hash="cd34" type="application/zip" />';
  await start(`<div>a</div><div>${media}</div>`, 'a', 'after', {
    rte: {
      resources: {
        ab12: { hash: 'ab12', mime: 'image/png', url: pixel },
        cd34: { hash: 'cd34', mime: 'application/zip', filename: 'b.zip' },
      },
    },
  });
  // In the field both are image elements, the archive too; they come in the order of the note.
  const [picture, file] = editor.field.querySelectorAll<HTMLImageElement>('img.vq-media');
  expect(picture.src).toBe(pixel);
  expect(file.dataset.filename).toBe('b.zip');
  expect(savedContent(editor)).toContain(media);
  placeCaret(editor, 'a');
  editor.execCommand('resources', { action: 'insert', hash: 'ef56', mime: 'image/png', url: pixel });
  expect(savedContent(editor).replaceAll('<br />', '')).toMatch(
    /^<div>a<\/div><div><vq-media hash="ef56" type="image\/png" \/><\/div>/,
  );
  // Listed in the order of the note, not of their coming: the new picture was put below "a", and
  // so above the two that were there.
  expect(editor.queryCommandValue('resources')).toMatchObject([
    { hash: 'ef56' },
    { hash: 'ab12' },
    { filename: 'b.zip' },
  ]);
  editor.execCommand('resources', { action: 'delete', hash: 'ab12' });
  expect(savedContent(editor)).not.toContain('ab12');
});

test('text is dragged to another place, and what comes from elsewhere is cleaned', async () => {
  await start('<div>one two</div><div>three</div>', 'one ');
  const text = editor.field.querySelector('div')!.firstChild!;
  document.getSelection()!.setBaseAndExtent(text, 4, text, 7);
  // Drops near the right edge of the line, which puts the text behind its last letter. The event
  // must be cancelled, or the browser would insert the text as well.
  const drop = (target: Element, html: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('text/html', html);
    const { right, top } = target.getBoundingClientRect();
    const place = { clientX: right - 2, clientY: top + 8, dataTransfer, bubbles: true, cancelable: true };
    const event = new DragEvent('drop', place);
    target.dispatchEvent(event);
    expect(event.defaultPrevented).toBe(true);
  };
  // Only this start tells the editor that its own selection is on the way, so that the drop moves
  // it. The second drop has none before it, and its text is added as foreign.
  text.parentElement!.dispatchEvent(new DragEvent('dragstart', { bubbles: true, cancelable: true }));
  drop(editor.field.children[1], 'two');
  expect(editor.field.textContent?.replaceAll('\u00a0', ' ')).toMatch(/^one ?threetwo$/);
  // A single undo brings back both halves of the move, the text taken away and the text put in.
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe('<div>one two</div><div>three</div>');
  drop(editor.field.children[1], '<b onclick="x()">!</b>');
  expect(editor.field.textContent).toBe('one twothree!');
  expect(editor.field.querySelector('[onclick]')).toBeNull();
});

test.each([
  ['code', '<div style="-vq-codeblock:true;"><div>a</div></div>', '.vq-code'],
  ['a quote', '<blockquote><div>a</div></blockquote>', 'blockquote'],
])('%s whose only letter was deleted stays one', async (_, content, block) => {
  await start(content, 'a');
  await userEvent.keyboard('{Backspace}{Enter}x{Enter}y');
  // A block that had been split by Enter would show up among the others.
  const [only, ...others] = editor.field.querySelectorAll(block);
  expect(others).toEqual([]);
  expect([...only.children].map(({ textContent }) => textContent)).toEqual(['', 'x', 'y']);
});

test('a phone number is one link, however many blanks it has', async () => {
  await start('<div>c</div>', 'c', 'after', { rte: { typebehind: { phone: true } } });
  await userEvent.keyboard(' +1 555 123 4567 ');
  // Joining puts a comma between links, so a number cut into two of them can't pass for one.
  const links = [...editor.field.querySelectorAll('a')].map(({ textContent }) => textContent);
  expect(links.join().replaceAll('\u00a0', ' ')).toBe('+1 555 123 4567');
});
