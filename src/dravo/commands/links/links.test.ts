/*
 * Covers the life of a link in a running editor: it is made, changed, typed over, removed and
 * opened. Notes are opened from markup, commands and real key presses or clicks act on them, and
 * the result is read from the field or from the saved content. Many cases end with undo, which has
 * to bring back the opened content. What the host would hear is caught by a listener for linkclick
 * or by a stubbed VQ.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * The field gets focus before the caret is placed, so that later key presses arrive in it.
 */
const open = async (content: string, caret: string) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`);
  editor.field.focus();
  placeCaret(editor, caret);
};
const link = (text: string, href = 'https://a.b/') => `<a href="${href}">${text}</a>`;

test('a link is written at the caret, and what follows is none', async () => {
  await open('<div>one two</div>', 'one ');
  expect(editor.execCommand('createlink', { url: 'https://a.b/', title: 'site' }, undefined, true)).toBe(
    true,
  );
  // The caret still counts as in the link here, and yet the letters typed next land behind it.
  expect(editor.queryCommandValue('createlink')).toBe('https://a.b/');
  await userEvent.keyboard('xy');
  expect(editor.field.textContent).toBe('one sitexytwo');
  expect(editor.field.querySelector('a')?.textContent).toBe('site');
  // Typing and linking are two steps of the history.
  editor.execCommand('undo');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe('<div>one two</div>');
});

// A plain string carries no title, so the link's text stays; an object with a title replaces it.
test.each([
  ['https://c.d/', 'my site'],
  [{ url: 'https://c.d/', title: 'yours' }, 'yours'],
])(
  'the link around the caret takes the address and the title %j, and keeps its formatting',
  async (request, text) => {
    const bold = (address: string, text: string) =>
      `<a href="${address}" style="font-weight: bold;">${text}</a>`;
    const before = `<div>a ${bold('https://a.b/', 'my site')} b</div>`;
    await open(before, 'my');
    editor.execCommand('createlink', request, undefined, true);
    expect(savedContent(editor)).toBe(`<div>a ${bold('https://c.d/', text)} b</div>`);
    editor.execCommand('undo');
    expect(savedContent(editor)).toBe(before);
  },
);

test('in a bold line a link that is no longer one, or is written over, stays bold', async () => {
  await open(`<div><b>a ${link('my site')} b</b></div>`, 'my');
  // Looks at spans, since bold has to survive on the texts themselves: three pieces, the middle
  // one being the former link.
  const weights = () =>
    [...editor.field.querySelectorAll('span')].map(text => [text.textContent, text.style.fontWeight]);
  editor.execCommand('unlink');
  expect(weights()).toEqual(['a ', 'my site', ' b'].map(text => [text, 'bold']));
  // Brings the link back, to be written over this time.
  editor.execCommand('undo');
  document.getSelection()!.selectAllChildren(editor.field.querySelector('a')!);
  await userEvent.keyboard('new');
  expect(weights()).toEqual(['a ', 'new', ' b'].map(text => [text, 'bold']));
});

test('a selection over lines and formats becomes links that keep both', async () => {
  await open(
    `<div>one <b>two</b></div><ul><li><div>three ${link('old', 'https://c.d/')} four</div></li></ul>`,
    'one ',
  );
  const text = (selector: string) => editor.field.querySelector(selector)!.firstChild!;
  // From behind the first letter to the end of the old link, so the o and the last word stay
  // outside. The old link's own address gives way to the new one.
  document.getSelection()!.setBaseAndExtent(text('div'), 1, text('a'), 3);
  editor.execCommand('createlink', 'https://a.b/');
  expect([...editor.field.querySelectorAll('a')].map(a => [a.textContent, a.getAttribute('href')])).toEqual([
    ['ne two', 'https://a.b/'],
    ['three old', 'https://a.b/'],
  ]);
  expect(editor.field.querySelectorAll('li')).toHaveLength(1);
  // A leading space and a line break inside don't hide from the check that the address is a
  // script.
  expect(editor.execCommand('createlink', ' java\nscript:alert(1)')).toBe(false);
});

test('the check box of a line that is selected as a whole is no part of its link', async () => {
  await open('<div><vq-todo checked="false" />one <b>two</b></div>', 'one');
  // This takes in the box as well, which is what the command has to sort out.
  document.getSelection()!.selectAllChildren(editor.field.firstElementChild!);
  editor.execCommand('createlink', 'https://a.b/');
  expect(editor.field.querySelector('a')?.textContent).toBe('one two');
  expect(editor.field.querySelector('a .vq-todo')).toBeNull();
  expect(editor.field.querySelector('.vq-todo')).not.toBeNull();
});

test('unlinking keeps the text and tells which targets are gone', async () => {
  const notifyAsync = vi.fn();
  vi.stubGlobal('VQ', { notifyAsync });
  await open(`<div>${link('one')} ${link('two', 'https://c.d/')} x</div><div>${link('three')}</div>`, ' x');
  // The caret stands in plain text, so there is nothing to unlink and the command refuses.
  expect(editor.execCommand('unlink')).toBe(false);
  document.getSelection()!.selectAllChildren(editor.field.firstElementChild!);
  expect(editor.queryCommandValue('unlink')).toBe(2);
  expect(editor.execCommand('unlink', undefined, undefined, true)).toBe(true);
  expect(savedContent(editor)).toBe(`<div>one two x</div><div>${link('three')}</div>`);
  // The third link still leads to the first one's address, so only the second target is gone.
  expect(notifyAsync.mock.calls).toEqual([['removeBiDirectionalLink', { href: 'https://c.d/' }]]);
  vi.unstubAllGlobals();
});

test('unlinking leaves cards of the newer editor what they are', async () => {
  const card = '<a href="https://c.d/" style="--vq-type: bookmark;">c.d</a>';
  await open(`<div>${link('one')} x</div>${card}<div>y</div>`, ' x');
  document.getSelection()!.selectAllChildren(editor.field);
  editor.execCommand('unlink');
  // The selection covers the card too, but its anchor is what makes it a card and must remain.
  expect([...editor.field.querySelectorAll('a')].map(({ textContent }) => textContent)).toEqual(['c.d']);
});

test('a card that is linked together with other words is text among them', async () => {
  await open('<div>see <a href="https://c.d/" style="--vq-type: bookmark;">c.d</a></div>', 'see');
  document.getSelection()!.selectAllChildren(editor.field);
  editor.execCommand('createlink', 'https://a.b/');
  // The words and the card are siblings and form one run, hence one link with the card's own
  // anchor dissolved.
  expect(savedContent(editor)).toBe(`<div>${link('see c.d')}</div>`);
});

test('a link that comes in at the start of a card leaves that whole', async () => {
  const card =
    '<a href="https://c.d/" style="--vq-type: bookmark;"><var title="title" style="display:none;">C</var>c.d</a>';
  await open(`<div>x ${card}</div>`, 'x ');
  // Behind the hidden title and before the visible text, which puts the caret inside the card. The
  // new link has to come out in front of it.
  document.getSelection()!.collapse(editor.field.querySelector('var')!.nextSibling);
  editor.execCommand('createlink', 'https://a.b/');
  expect(savedContent(editor)).toBe(`<div>x ${link('https://a.b/')}${card}</div>`);
});

// In the second case the typed word is deleted again, and even then the next letter must not
// become a link.
test.each([
  ['new', 'a new b'],
  ['new{Backspace}{Backspace}{Backspace}x', 'a x b'],
])('over a whole link %s is written as text', async (keys, expected) => {
  await open(`<div>a ${link('site')} b</div>`, 'site');
  document.getSelection()!.selectAllChildren(editor.field.querySelector('a')!);
  await userEvent.keyboard(keys);
  // Blanks beside the text may have become no-break spaces, which doesn't matter here.
  expect(savedContent(editor).replaceAll('\u00a0', ' ')).toBe(`<div>${expected}</div>`);
  // Runs until undo answers false, that is, back to the opened note.
  while (editor.execCommand('undo'));
  expect(savedContent(editor)).toBe(`<div>a ${link('site')} b</div>`);
});

test('over the end of a link a word is written as text', async () => {
  await open(`<div>a ${link('<b>my</b> site')} b</div>`, 'site');
  const text = editor.field.querySelector('a')!.lastChild!;
  // Offsets 1 to 5 are the word "site" without the blank before it, so the bold "my" and that
  // blank stay linked.
  document.getSelection()!.setBaseAndExtent(text, 1, text, 5);
  await userEvent.keyboard('new');
  expect(editor.field.querySelector('a')!.textContent!.trim()).toBe('my');
  expect(editor.field.textContent!.replaceAll('\u00a0', ' ')).toBe('a my new b');
  editor.execCommand('undo');
  expect(editor.field.textContent).toBe('a my site b');
});

test('a tap on a phone number that was changed calls the new one', async () => {
  editor = await startEditor('<vq-note><div>call 555-123-4567 now</div></vq-note>', {
    rte: { typebehind: { phone: true } },
  });
  editor.field.focus();
  placeCaret(editor, '555-1');
  // Removes the 1 before the caret and types a 9, so 123 becomes 923. The address must follow the
  // text as it now reads.
  await userEvent.keyboard('{Backspace}9');
  const heard = vi.fn();
  editor.on('linkclick', heard);
  await userEvent.click(editor.field.querySelector('a')!);
  expect(heard.mock.calls[0][0].data.href).toBe('tel:555-923-4567');
});

test('the host opens what a part of a picture leads to', async () => {
  editor = await startEditor(
    '<vq-note><div>a<map name="m"><area href="https://a.b/" /></map></div></vq-note>',
  );
  const heard = vi.fn();
  editor.on('linkclick', heard);
  // No picture uses the map, so the area has no place to press and is clicked by script.
  editor.field.querySelector('area')!.click();
  expect(heard.mock.calls[0][0].data).toMatchObject({ href: 'https://a.b/', module: 'link' });
});

test('in a note that is only read, Enter at the end of a link opens it, and adds no line', async () => {
  const content = `<div>a ${link('site')}</div>`;
  editor = await startEditor(`<vq-note>${content}</vq-note>`, { rte: { active: false } });
  const heard = vi.fn();
  editor.on('linkclick', heard);
  placeCaret(editor, 'site');
  // With the focus on the anchor, the browser itself turns Enter into a click, provided the editor
  // doesn't take the key.
  editor.field.querySelector('a')!.focus();
  await userEvent.keyboard('{Enter}');
  expect(savedContent(editor)).toBe(content);
  expect(heard).toHaveBeenCalled();
});

test('two clicks open a link once, and a drag that selects its words doesn’t', async () => {
  await open(`<div>a ${link('linked words')}</div>`, 'a');
  const heard = vi.fn();
  editor.on('linkclick', heard);
  const words = editor.field.querySelector('a')!;
  await userEvent.dblClick(words);
  expect(heard).toHaveBeenCalledTimes(1);
  // Made by hand to control the distance between press and click. From 20 to 50 it is a drag and
  // opens nothing; from 20 to 21, measured against the same press, it is a click.
  const tell = (type: string, clientX: number) =>
    words.dispatchEvent(new MouseEvent(type, { clientX, detail: 1, bubbles: true, cancelable: true }));
  tell('mousedown', 20);
  tell('click', 50);
  expect(heard).toHaveBeenCalledTimes(1);
  tell('click', 21);
  expect(heard).toHaveBeenCalledTimes(2);
});

test('a click opens the link, and Enter at its end begins plain text', async () => {
  await open(`<div>a <b>${link('site')}</b></div>`, 'site');
  const heard = vi.fn();
  editor.on('linkclick', heard);
  await userEvent.click(editor.field.querySelector('a')!);
  expect(heard.mock.calls[0][0].data).toMatchObject({ href: 'https://a.b/', module: 'link' });
  placeCaret(editor, 'site');
  await userEvent.keyboard('{Enter}next');
  expect([...editor.field.children].map(line => line.textContent)).toEqual(['a site', 'next']);
  // The new line took over the link's looks but no second anchor.
  expect(editor.field.querySelectorAll('a')).toHaveLength(1);
  // In the middle of the link Enter merely splits its text, "si" from "te".
  placeCaret(editor, 'si');
  await userEvent.keyboard('{Enter}');
  expect([...editor.field.children].map(line => line.textContent)).toEqual(['a si', 'te', 'next']);
});
