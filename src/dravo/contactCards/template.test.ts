/*
 * Runs contact cards in a real browser and checks three things: what is shown, what is saved and
 * what the host is told. The helpers build stored markup in the very form in which it is saved, so
 * that cards can be compared as strings. A test calls start first, which sets the shared editor
 * and template; then it usually writes into a field by its index and compares saved() with the
 * expected card. Both shared objects are torn down after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { SetupConfig } from '../../common/host/mediator/SetupConfig';
import type { Editor } from '../base/editor/Editor';
import { startEditor } from '../shell/testing/startEditor';
import { Template } from './Template';

let editor: Editor;
let template: Template;
const notify = vi.fn();

beforeEach(() => {
  notify.mockClear();
  // One mock takes both kinds of messages, so a test finds them in a single list, in their order.
  vi.stubGlobal('VQ', { notify, notifyAsync: notify });
});

afterEach(() => {
  // The template goes first, as it was built upon the editor.
  template.cleanup();
  editor.cleanup();
  vi.unstubAllGlobals();
});

/**
 * Blanks and semicolons count here: the result is compared with saved markup letter by letter.
 */
const field = (type: string, name: string, content: string) =>
  `<div style="-corvanta-editable:${type};x-corvanta:${name};">${content}</div>`;
const value = (content: string) => `<span style="x-corvanta:value;">${content}</span>`;
const context = (name: string) =>
  `<span style="x-corvanta:context;-corvanta-context-name:${name};">${name}</span>`;

async function start(card: string, payload: SetupConfig = {}) {
  editor = await startEditor('', payload);
  editor.stopListening();
  template = new Template('vq-note', payload, editor, () => []);
  const vqml = `<vq-note>${card}</vq-note>`;
  // The payload's own template settings are spread last and so win over the class and the card
  // given here.
  template.setup({ ...payload, template: { contentClass: 'corvanta.contact.1', vqml, ...payload.template } });
}

const saved = () => {
  const answer = template.queryCommandValue('content') as { success: boolean; value: string };
  // Leaves just what stands inside the root, without the declaration and the root's attributes,
  // which makes it comparable with the card handed to start.
  return answer.value.replace(/^.*?<vq-note[^>]*>/, '').replace('</vq-note>', '');
};
/**
 * Fields are counted in the order of the card, and one that holds others comes before them.
 */
const line = (at = 0) => template.fields[at].node;

async function write(text: string, at = 0) {
  // A field with a preview keeps the element that is written in hidden, and a hidden element can't
  // take the focus.
  line(at).classList.remove('vq-editable-hidden');
  line(at).focus();
  // The field selects its text in the next turn.
  await new Promise(resolve => setTimeout(resolve));
  // The whole value is selected by now, so the text replaces it rather than being added.
  await userEvent.keyboard(text);
  // Leaving the field tidies up the text, so a test that calls this sees the finished value.
  line(at).blur();
}

test('a letter that is typed in the turn of the press replaces the old text, and stays', async () => {
  await start(field('field', 'contact-title', 'Baker'));
  // The focus only schedules the selection of the text; the timer has not run when the next line
  // comes.
  line().focus();
  // This key makes the field select "Baker" at once, so the "C" inserted next replaces it.
  line().dispatchEvent(new KeyboardEvent('keydown', { key: 'C' }));
  document.execCommand('insertText', false, 'C');
  // Lets the timer run. It must find nothing left to select, or else "ook" would replace the "C"
  // and leave "ook" instead of "Cook".
  await new Promise(resolve => setTimeout(resolve));
  await userEvent.keyboard('ook');
  line().blur();
  expect(saved()).toBe(field('field', 'contact-title', 'Cook'));
});

test.each([
  ['lines', field('textarea', 'note-body', '<div>one</div><div>two</div>'), '<div>one</div><div>two!</div>'],
  ['a link', field('phone', 'phone', value('two')), 'two!'],
])('who comes back from another window goes on in %s', async (_, card, expected) => {
  await start(card);
  line().classList.remove('vq-editable-hidden');
  line().focus();
  // Waits for the selection that the first focus brings. The note has "one" selected as well,
  // hence only a part is compared.
  await expect.poll(() => String(document.getSelection())).toContain('two');
  // The caret goes behind "two". If the focus that returns selected everything again, the "!"
  // would wipe out the value.
  document.getSelection()!.collapseToEnd();
  // The element stays the page's active one.
  for (const type of ['blur', 'focus']) line().dispatchEvent(new FocusEvent(type));
  // Gives a selection that might have been scheduled by the second focus the time to happen before
  // the key is pressed.
  await new Promise(resolve => setTimeout(resolve));
  await userEvent.keyboard('!');
  line().blur();
  expect(saved()).toContain(expected);
});

// The value may be the link itself, stand inside one, or be text right in the field's own element;
// in each case the new text has to take the old one's place.
test.each([
  ['a link', field('email', 'email', '<a href="mailto:old" style="x-corvanta:value;">old</a>')],
  ['a link around it', field('email', 'email', `<a href="mailto:old">${value('old')}</a>`)],
  ['a paragraph', '<p style="-corvanta-editable:textarea;x-corvanta:note-body;">old</p>'],
])('a value that stands in %s is there when the card is opened again', async (_, card) => {
  await start(card);
  await write('new');
  const first = saved();
  // Loads what was just saved, as a host does when it opens the card again.
  template.execCommand('content', { type: 'vqml', content: `<vq-note>${first}</vq-note>` });
  expect(line().textContent).toBe('new');
  // Looks at the whole markup, so an old address left in a link would be found, too.
  expect(first).not.toContain('old');
  // Saving what was loaded must add nothing, or a card would grow each time it is opened.
  expect(saved()).toBe(first);
});

test('what lies outside the fields comes back as it was stored', async () => {
  // An unknown style property, a media element and formatting: none of them belongs to a field.
  const around = '<div style="x-mark:a;"><vq-media hash="ab" type="image/png" />after<b>bold</b></div>';
  await start(`${around}${field('field', 'contact-title', 'Baker')}`);
  expect(template.getElement().textContent).toContain('Baker');
  await write('Cook <1>');
  // The angle brackets that were typed are text and are stored escaped, while the markup around
  // the field is untouched.
  expect(saved()).toBe(`${around}${field('field', 'contact-title', 'Cook &lt;1&gt;')}`);
});

// Each row has the type, what is typed, the address of the link that is shown, and what is stored.
// Without an address no link may appear, as for a script address. A phone number is shown as a
// link but stored as plain text.
test.each([
  ['phone', '+1 2', 'tel:%2B1%202', '+1 2'],
  ['email', 'mailto:a@b.c', 'mailto:a@b.c', '<a href="mailto:a@b.c">a@b.c</a>'],
  ['twitter', '@ann', 'https://twitter.com/ann', '<a href="https://twitter.com/ann">@ann</a>'],
  ['weibo', '@ann', undefined, '@ann'],
  ['facebook', 'javascript:alert(1)', undefined, 'javascript:alert(1)'],
  ['linkedin', 'ann', 'https://www.linkedin.com/in/ann', '<a href="https://www.linkedin.com/in/ann">ann</a>'],
  ['linkedin', 'https://x.y/ann', 'https://x.y/ann', '<a href="https://x.y/ann">https://x.y/ann</a>'],
  ['linkedin', 'x.com/in/ann', 'http://x.com/in/ann', '<a href="http://x.com/in/ann">x.com/in/ann</a>'],
  ['facebook', 'x.com/ann', 'http://x.com/ann', '<a href="http://x.com/ann">x.com/ann</a>'],
])('a %s that reads %s', async (type, written, href, stored) => {
  await start(field(type, type, value('old')));
  await write(written);
  // The preview is what one sees of the field; the element that is written in is another one.
  const [shown] = template.getElement().querySelectorAll('.vq-editable-preview');
  expect(shown.querySelector('a')?.getAttribute('href')).toBe(href);
  expect(saved()).toBe(field(type, type, value(stored)));
});

test('an unchanged profile keeps its address', async () => {
  const card = field('linkedin', 'linkedin', value('<a href="https://x.y/ann">Ann</a>'));
  await start(card);
  // Loading and saving alone must not rebuild the link from the name "Ann".
  expect(saved()).toBe(card);
  // The address that reaches the host is the stored one as well, not one made from the visible
  // name.
  template.getElement().querySelector('a')!.click();
  expect(notify).toHaveBeenCalledWith('openLink', { href: 'https://x.y/ann', module: 'template' });
});

test('the kind of a number can be chosen', async () => {
  await start(field('phone', 'phone', context('fax') + value('12')));
  const chooser = template.getElement().querySelector('select')!;
  // The stored "fax" is offered as "work-fax", otherwise no option would match.
  expect(chooser.value).toBe('work-fax');
  await userEvent.selectOptions(chooser, 'home');
  // The choice changes the marker in the style and the visible label together, and the card counts
  // as changed.
  expect(saved()).toContain('x-corvanta:context;-corvanta-context-name:home;">Home<');
  expect(template.queryCommandValue('changes')).toBe(true);
});

test('notes have several lines, other values one', async () => {
  await start(
    field('textarea', 'note-body', '<div>a</div><div><br /></div><div>b</div>') +
      field('field', 'x', 'c<br />d'),
  );
  // The empty line gets its break back in the notes, while the break in the one-line field becomes
  // a blank: "c", "d" turn into "c d".
  expect([line(0).innerHTML, line(1).innerHTML]).toEqual(['<div>a</div><div><br></div><div>b</div>', 'c d']);
  line().focus();
  // Both kinds are offered, and the words are taken from the HTML one: "no" is not what the field
  // is expected to hold.
  template.execCommand('paste', {
    values: [
      { type: 'text/plain', value: 'no' },
      {
        type: 'text/html',
        value: '<p>Main St <b>1</b><br><img src=x onerror="window.ran=1">Berlin</p><p>DE</p>',
      },
    ],
  });
  expect(line().textContent).toContain('Main St 1 Berlin DE');
  // The picture's handler would set this property if the pasted markup ever became live in the
  // page.
  expect('ran' in window).toBe(false);
});

test('a picture that is pasted over a value leaves it', async () => {
  await start(field('field', 'contact-org', 'Org'));
  line().focus();
  // With "Org" selected, a paste that removed the selection before it looked for words would lose
  // the value.
  await expect.poll(() => String(document.getSelection())).toBe('Org');
  const values = [{ type: 'text/html', value: '<img src="data:,">' }];
  // A picture has no words for a field, so the command reports that nothing was done.
  expect(template.execCommand('paste', { values })).toBe(false);
  expect(line().textContent).toBe('Org');
});

test('notes that stand in a span are written over, line by line', async () => {
  const notes = (text: string) => field('textarea', 'note-body', value(text));
  await start(notes('<div>a</div><div>b</div>'));
  // In notes Enter is left to the browser, which starts a new line; in a one-line field it would
  // end the writing.
  await write('x{Enter}y');
  // The span stays in the saved card, with the new lines inside.
  expect(saved()).toBe(notes('<div>x</div><div>y</div>'));
});

test('a card that could not be loaded gets no values of the last one', async () => {
  await start(field('field', 'x', 'first'));
  const content = `<vq-note>${field('field', 'x', 'second')}</vq-note>`;
  // The card is refused for its type, and the one on the screen stays.
  expect(template.execCommand('content', { type: 'other', content })).toBe(false);
  // A save now gives back the content that was asked for. With the fields of the first card filled
  // in, the second card would be overwritten by "first".
  expect(saved()).toContain('second');
  expect(template.getElement().textContent).toBe('first');
});

test('unknown fields are left out, and a read-only card can’t be edited', async () => {
  await start(field('date', 'x', 'a') + field('field', 'y', 'b'), { rte: { active: false } });
  // The index counts only the fields that are made, so the one behind the unknown field is number
  // 0.
  expect(template.fields.map(({ name, index }) => [name, index])).toEqual([['y', 0]]);
  expect(template.getElement().querySelector('[contenteditable]')).toBeNull();
  // The whole class name is compared: the dots of the content class have become hyphens, and there
  // is nothing else beside it.
  expect(template.getElement().className).toBe('corvanta-contact-1');
});

test('many changes are told once', async () => {
  await start(field('field', 'x', 'a'));
  // Switched on only after start, which waits for the editor and could hang with a stopped clock.
  vi.useFakeTimers();
  try {
    for (let i = 0; i < 10; i++) template.execCommand('changes', true);
    // Taking the changes back does not call off the notice that is already on its way.
    template.execCommand('changes', false);
    // From here on only what the timer sends is counted.
    notify.mockClear();
    vi.advanceTimersByTime(1000);
    expect(notify.mock.calls).toEqual([['contentChanged', { module: 'content' }]]);
  } finally {
    // Runs also when an expectation fails; the later tests wait for real timers.
    vi.useRealTimers();
  }
  expect(template.queryCommandValue('changes')).toBe(false);
});

test('a card is saved as it was, but for the values that were changed', async () => {
  const others =
    field('address', 'address', value('1 Main St<br />Town')) + field('title', 'display-as', '<b>Ann</b>');
  // The label "Company: " stands in the field beside the value and has to survive when the value
  // is written over.
  const company = (name: string) => field('field', 'contact-org', `Company: ${value(name)}`);
  await start(company('Org') + others);
  // Nothing was written yet, so even the line break and the bold name are saved as they were
  // stored.
  expect(saved()).toBe(company('Org') + others);
  // Shown on one line, with a blank for the break, although the save above still has the break.
  expect(line(1).textContent).toBe('1 Main St Town');
  await write('New');
  // Only the field that was written in is made anew; the address is not turned into a link just
  // because it was shown as one.
  expect(saved()).toBe(company('New') + others);
});

test('a field that held others leaves those behind it in their places', async () => {
  const inner = field('field', 'contact-org', 'Org');
  await start(field('textarea', 'note-body', inner) + field('field', 'a', '1') + field('field', 'b', '2'));
  // Writing over the note removes the field inside it from the page.
  await write('x');
  // Index 2 is still field "a": note 0, the lost field 1, "a" 2, "b" 3. If the list closed up, the
  // "3" would land in "b".
  await write('3', 2);
  expect(saved()).toBe(
    field('textarea', 'note-body', '<div>x</div>') + field('field', 'a', '3') + field('field', 'b', '2'),
  );
});

test('a field and those that it holds keep each its own value', async () => {
  const phone = (number: string) => field('phone', 'phone', value(number));
  // Here fields stand before a value, behind a text, alone in a picture field and behind another
  // text, so that each could be mistaken for a part of its neighbour.
  const card = (...[street, number, org, pager]: string[]) =>
    field('address', 'address', phone(number) + value(street)) +
    field('title', 'display-as', `Ann ${field('field', 'contact-org', org)}`) +
    field('profile-image', 'x', phone(pager)) +
    field('field', 'contact-title', `Baker ${phone('3')}`);
  await start(card('Street', '1', 'Org', '2'));
  expect(saved()).toBe(card('Street', '1', 'Org', '2'));
  // The empty strings skip the fields at 2 and 4, which hold others: writing there would replace
  // the fields inside. The phone at the end stays "3".
  for (const [at, text] of ['Road', '4', '', 'Inc', '', '5'].entries()) if (text) await write(text, at);
  // The address that was changed is stored as a link, whereas the phone numbers beside it stay
  // plain text.
  const road = '<a href="https://maps.google.com/?q=Road">Road</a>';
  expect(saved()).toBe(card(road, '4', 'Inc', '5'));
});

test('the app’s menu selects and cuts what is written in a field', async () => {
  await start(field('field', 'contact-org', 'Org'));
  line().focus();
  await expect.poll(() => String(document.getSelection())).toBe('Org');
  // Drops the selection that the focus made, so that the cut depends on the command below.
  document.getSelection()!.collapseToEnd();
  expect(template.execCommand('selectall')).toBe(true);
  expect(template.queryCommandValue('cut')).toBe('{"plain":"Org"}');
  expect(line().textContent).toBe('');
});

test('what the app copies of a card is what one sees there', async () => {
  await start(field('phone', 'phone', context('home') + value('12')));
  document.getSelection()!.selectAllChildren(template.getElement());
  // The label and the number are two lines, and the options of the select are not copied.
  expect(template.queryCommandValue('copy')).toBe('{"plain":"Home\\n12"}');
});

test('a card is printed and exported as it is now, and stands alone afterwards', async () => {
  const phone = field('phone', 'phone', context('home') + value('12'));
  await start(field('field', 'contact-org', 'Org') + phone + field('field', 'contact-title', ''));
  // The editor's own field is hidden, so the card is the only thing to be seen, as the last checks
  // require.
  editor.field.style.display = 'none';
  await write('Inc');
  editor.execCommand('printpreview');
  // The text is the current one, "Inc" and not "Org", and the empty title adds no placeholder.
  expect(document.getElementById('print-container')!.textContent).toBe('IncHome12');
  expect(template.getElement().getClientRects()).toHaveLength(0);
  editor.execCommand('printpreview', undefined, { disable: true });
  expect(template.getElement().getClientRects()).toHaveLength(1);
  // Ending the preview must not bring back the editor's field, which was hidden before it began.
  expect(editor.field.getClientRects()).toHaveLength(0);
  const { document: main } = editor.queryCommandValue('exportWord') as { document: string };
  // The tags of the document are taken out, so that only its words are compared.
  expect(main.replace(/<[^>]*>/g, '')).toBe('IncHome12');
  const empty = template.getElement().querySelector<HTMLElement>('.vq-editable-placeholder')!;
  const copy = empty.cloneNode() as HTMLElement;
  editor.plugins.drawIntoCopy(copy);
  // The copy is no longer a field: it can't be written in and shows no hint of what to write.
  expect(copy.matches('.vq-editable-placeholder, [contenteditable]')).toBe(false);
});

test('any link of the card goes to the host, once for two clicks, and the page stays', async () => {
  await start('<div><a href="https://a.b/"><b>site</b></a></div>');
  notify.mockClear();
  // The detail counts clicks in a row, so these two are what a browser sends for a double click.
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { detail, bubbles: true, cancelable: true });
    // The click starts in the bold text inside the link and has to be traced up to it.
    // dispatchEvent gives false when the default was prevented, so the page does not leave.
    expect(template.getElement().querySelector('b')!.dispatchEvent(click)).toBe(false);
  }
  const opened = notify.mock.calls.filter(([name]) => name === 'openLink');
  expect(opened).toEqual([['openLink', { href: 'https://a.b/', module: 'template' }]]);
});

test('what was written in the fields is taken back step by step, also once they have tidied it up', async () => {
  await start(field('field', 'contact-org', 'Org') + field('email', 'email', value('a@b.c')));
  const shown = () => [line(0).textContent, template.getElement().querySelector('a')?.textContent];
  expect(template.queryCommandValue('undo')).toBe(false);
  // The blank behind "Inc" is removed when the field is left, so the text is no longer the one
  // that the browser knows from its own steps.
  await write('Inc ');
  await write('x@y.z ', 1);
  line(0).focus();
  await userEvent.keyboard('{End}orporated');
  // Takes back "orporated" in one step, to the tidied "Inc".
  expect(template.execCommand('undo')).toBe(true);
  await userEvent.keyboard('.');
  expect(shown()).toEqual(['Inc.', 'x@y.z']);
  // Two steps by key: first the full stop goes, then the address in the other field, although the
  // caret is in this one.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(shown()).toEqual(['Inc', 'a@b.c']);
  template.execCommand('undo');
  expect(shown()).toEqual(['Org', 'a@b.c']);
  // "Org" was the first value, so there is nothing left to take back.
  expect(template.execCommand('undo')).toBe(false);
  // Redone in the order of writing: "Inc", the address, the full stop.
  for (let i = 0; i < 3; i++) template.execCommand('redo');
  expect(shown()).toEqual(['Inc.', 'x@y.z']);
  expect(saved()).toContain('>x@y.z<');
});

test('who writes over a whole value by mistake, right after writing it, gets it back', async () => {
  await start(field('field', 'contact-org', 'Org'));
  line().focus();
  // Types behind "Org", selects all of it and writes "x" over it without a pause.
  await userEvent.keyboard("{End} & O'Neill{Control>}a{/Control}x");
  expect(line().textContent).toBe('x');
  // Two steps are needed: writing over the value must not be joined with the typing before it, or
  // the first undo would already give "Org".
  for (const text of ["Org & O'Neill", 'Org']) {
    template.execCommand('undo');
    expect(line().textContent).toBe(text);
  }
});

test.each([
  ['field', 'Plain ', 'words', 'Plain text'],
  ['textarea', 'one{Enter}', 'two', '<div>one</div><div>text</div>'],
])(
  'in a %s a word that is taken back leaves its place to the next one',
  async (type, first, word, expected) => {
    await start(field(type, 'note-body', ''));
    line().focus();
    await userEvent.keyboard(first);
    // The composition of an input method can't be typed with userEvent, so it is sent through the
    // browser's debugging protocol.
    const session = cdp();
    await session.send('Input.imeSetComposition', { text: word, selectionStart: 3, selectionEnd: 3 });
    await session.send('Input.insertText', { text: word });
    // Only the composed word may go. Without the blank behind "Plain" the result would be
    // "Plaintext", and without the second line "text" would join "one".
    template.execCommand('undo');
    await userEvent.keyboard('text');
    line().blur();
    expect(saved()).toBe(field(type, 'note-body', expected));
  },
);
