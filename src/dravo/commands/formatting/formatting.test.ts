/*
 * Runs commands in a started editor and checks what comes of them: the computed look, the saved
 * content, the selection that remains and the look of what is typed next. A test first calls open,
 * which replaces the shared editor, then sets a caret or a selection by the words it stands at,
 * since the helpers search the current field. The cases go from single styles, letter case and the
 * removal of formats to read-only notes, elements of the newer editor and text that stands
 * directly in a cell or an item.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { selectMarked } from '../../content/testing/selectMarked';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

import { renderedText } from '../information/renderedText';

let editor: Editor;
// The editor is still undefined if the very first start fails; the failure of that test should
// then be the one reported.
afterEach(() => editor?.cleanup());

const open = async (content: string, payload = {}) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
  // Keys sent by userEvent go to the focused element, so the field needs the focus before a test
  // types.
  editor.field.focus();
};

/** Selects from the start of one text to the end of another. */
function select(from: string, to = from): void {
  placeCaret(editor, from, 'before');
  // Placing the second caret replaces the selection, so the first position is kept as a copy.
  const start = document.getSelection()!.getRangeAt(0).cloneRange();
  placeCaret(editor, to, 'after');
  const { startContainer, startOffset } = document.getSelection()!.getRangeAt(0);
  document
    .getSelection()!
    .setBaseAndExtent(start.startContainer, start.startOffset, startContainer, startOffset);
}
const selected = () => String(document.getSelection());

/** How the text looks to a reader: a ground isn't inherited, yet shows through. */
const looksOf = (text: string) => {
  const walker = document.createTreeWalker(editor.field, NodeFilter.SHOW_TEXT);
  // Stops at the first text node that contains the words. They have to stand within one node, and
  // not earlier in the note as part of something else.
  while (walker.nextNode() && !(walker.currentNode as Text).data.includes(text));
  const element = walker.currentNode.parentElement!;
  const { color, fontSize, fontWeight, fontFamily } = getComputedStyle(element);
  let ground = element;
  while (ground !== editor.field && getComputedStyle(ground).backgroundColor === 'rgba(0, 0, 0, 0)')
    ground = ground.parentElement!;
  return {
    color,
    fontSize,
    fontWeight,
    fontFamily,
    backgroundColor: getComputedStyle(ground).backgroundColor,
  };
};

// Each row holds the command, its argument, the property to look at, its computed value and the
// answer of the query. The answers differ in form: a size comes without its unit, a colour as rgb,
// a highlight as a boolean.
test.each([
  ['fontsize', 30, 'fontSize', '30px', '30'],
  ['forecolor', '#ff0000', 'color', 'rgb(255, 0, 0)', 'rgb(255, 0, 0)'],
  ['highlight', undefined, 'backgroundColor', 'rgb(255, 250, 165)', true],
] as const)(
  '%s on a selection, over lines, in a list and for what is written next',
  async (name, value, property, look, answer) => {
    const before =
      '<div>one two</div><ul><li><div>three <a href="https://a.b/">four</a> five</div></li></ul><div>six</div>';
    await open(before);
    // The selection starts within a line and ends in a link in a list item, so texts have to be
    // parted at its start, and the end must not spill over to the words after the link.
    select('two', 'four');
    editor.execCommand(name, value, undefined, true);
    for (const text of ['two', 'three', 'four']) expect(looksOf(text)[property], text).toBe(look);
    for (const text of ['one', 'five']) expect(looksOf(text)[property], text).not.toBe(look);
    expect(editor.queryCommandValue(name)).toBe(answer);
    expect(selected().replace(/\s+/g, ' ')).toBe('two three four');
    editor.execCommand('undo');
    // A single undo has to bring back the three formatted places together.
    expect(savedContent(editor)).toBe(before);
    placeCaret(editor, 'six');
    editor.execCommand(name, value, undefined, true);
    await userEvent.keyboard('new');
    expect(looksOf('new')[property]).toBe(look);
    expect(looksOf('six')[property]).not.toBe(look);
    expect(savedContent(editor)).not.toContain('\u200b');
    // The live text may hold zero-width spaces around the caret, so they are taken out here; the
    // saved content must have none.
    expect(editor.field.textContent?.replaceAll('\u200b', '')).toContain('sixnew');
  },
);

test('a size in points for Windows, and as it was before text was raised', async () => {
  await open('<div>one x<sup>two</sup></div>', { env: { client: 'win' } });
  select('one');
  editor.execCommand('fontsize', '18');
  expect(savedContent(editor)).toContain('font-size: 18pt');
  placeCaret(editor, 'x');
  const size = editor.queryCommandValue('fontsize');
  placeCaret(editor, 'wo');
  // A caret in raised text reports the size of the text beside it, not the smaller one that it is
  // shown at.
  expect(editor.queryCommandValue('fontsize')).toBe(size);
});

test('raised text stays smaller than its line, whatever size that gets, and when it is opened again', async () => {
  await open('<div>one x<sup>two</sup></div>');
  select('one', 'two');
  editor.execCommand('fontsize', 30);
  // The second round runs on the saved content in a new editor, which shows that the proportion is
  // stored and not just computed in the page.
  for (let time = 0; time < 2; time++) {
    const sizes = ['one', 'two'].map(text => Math.round(Number.parseFloat(looksOf(text).fontSize)));
    // Raised text is shown at five sixths of its line: 30 gives 25. The query below still answers
    // 30.
    expect(sizes).toEqual([30, 25]);
    placeCaret(editor, 'wo');
    expect(editor.queryCommandValue('fontsize')).toBe('30');
    const stored = savedContent(editor);
    editor.cleanup();
    await open(stored);
  }
});

test('highlighting twice leaves nothing, and ends for what is written next', async () => {
  await open('<div>one <b>two</b> three</div>');
  select('one', 'three');
  editor.execCommand('highlight');
  expect(savedContent(editor)).toContain('-vq-highlight');
  select('two');
  expect(editor.queryCommandValue('highlight')).toBe(true);
  editor.execCommand('highlight');
  expect(looksOf('two').backgroundColor).toBe('rgba(0, 0, 0, 0)');
  select('one', 'two');
  // Only one of the two words is highlighted now, and a state holds only if the whole selection
  // has it.
  expect(editor.queryCommandValue('highlight')).toBe(false);
  placeCaret(editor, 'three');
  editor.execCommand('highlight');
  await userEvent.keyboard('four');
  // The new word must follow a closing tag, with at most one bare opening tag between, so it
  // stands outside the highlight of the word before.
  expect(savedContent(editor)).toMatch(/three<\/\w+>(<\w+>)?four/);
  expect(savedContent(editor)).not.toContain('0.01');
});

// The selected part covers the end of one word and the start of the next. Both are converted as a
// whole, while the selection keeps to the same four characters. Capitalizing also lowers the rest
// of a word: TWo becomes Two.
test.each([
  ['uppercase', 'ne T', 'ONE TWO', 'NE T'],
  ['lowercase', 'ne T', 'one two', 'ne t'],
  ['capitalize', 'ne T', 'One Two', 'ne T'],
])('%s converts whole words and keeps the selection', async (name, part, whole, after) => {
  await open('<div>oNe TWo <b>thr</b>ee</div>'.replace('oNe', 'One'));
  select(part);
  expect(editor.execCommand(name, undefined, undefined, true)).toBe(true);
  expect(editor.field.textContent).toBe(`${whole} three`);
  expect(selected()).toBe(after);
});

test('a word that grows moves those after it', async () => {
  await open('<div>straße weit don\u2019t</div>');
  select('straße', 'weit');
  editor.execCommand('uppercase');
  expect(editor.field.textContent).toBe('STRASSE WEIT don\u2019t');
  // The first word grows from 6 letters to 7. The selection ended at offset 11, and as that word
  // lies wholly before it, the end moves by 7 - 6 to 12; the start at 0 stays. Without that shift
  // the last T would drop out of the selection.
  expect(selected()).toBe('STRASSE WEIT');
  select('don\u2019t');
  editor.execCommand('capitalize');
  // The apostrophe keeps the word in one piece; as two words it would get a capital T at its end.
  expect(editor.field.textContent).toContain('Don\u2019t');
});

const styled =
  '<div style="text-align: center;"><span style="font-weight: bold; color: rgb(255, 0, 0); font-size: 20px;">one two three</span> <a href="https://a.b/" style="color: red;">link</a></div>';

// The three commands differ in what they leave: the first takes weight and colour, the second
// keeps the weight, the third takes the weight and sets a typewriter font.
test.each([
  ['removeformat', { fontWeight: '400', color: 'rgb(51, 51, 51)' }],
  ['simpletext', { fontWeight: '700', color: 'rgb(51, 51, 51)' }],
  ['plaintext', { fontWeight: '400', fontFamily: /Courier/ }],
])('%s on a word leaves the words around it', async (name, looks) => {
  await open(styled);
  select('two');
  expect(editor.execCommand(name, undefined, undefined, true)).toBe(true);
  expect(looksOf('two')).toMatchObject(
    Object.fromEntries(
      Object.entries(looks).map(([property, value]) => [
        property,
        value instanceof RegExp ? expect.stringMatching(value) : value,
      ]),
    ),
  );
  // These words shared one span with the selected word, so the span has to be split and both outer
  // parts must keep its whole style.
  for (const text of ['one', 'three'])
    expect(looksOf(text)).toMatchObject({ fontWeight: '700', color: 'rgb(255, 0, 0)', fontSize: '20px' });
  expect(editor.field.textContent).toBe('one two three link');
  expect(selected()).toBe('two');
  editor.execCommand('undo');
  expect(looksOf('two').color).toBe('rgb(255, 0, 0)');
});

test('without a selection the whole note loses its formatting, and no text or link', async () => {
  await open(`${styled}<ul><li><div><b>item</b></div></li></ul>`);
  placeCaret(editor, 'one');
  editor.execCommand('removeformat');
  // The link loses its own colour but keeps its address, and the line loses its alignment.
  expect(savedContent(editor)).toBe(
    '<div>one two three <a href="https://a.b/">link</a></div><ul><li><div>item</div></li></ul>',
  );
  await userEvent.keyboard('!');
  // The caret was set in the first line, but after a command on the whole note typing goes on at
  // the end.
  expect(editor.field.textContent).toMatch(/item!$/);
});

test.each(['removeformat', 'simpletext', 'plaintext'])(
  '%s without a selection selects nothing that the next letter would replace',
  async name => {
    await open('<div>one</div><div><b>two</b></div><hr/>');
    placeCaret(editor, 'one');
    editor.execCommand(name);
    await userEvent.keyboard('!');
    // Were anything still selected, the typed character would take its place and letters would be
    // missing here.
    expect(editor.field.textContent!.replace('!', '')).toBe('onetwo');
  },
);

test('plain text leaves comments on their words, and the table around them whole', async () => {
  const commented = (text: string) => `<b><span style="-vq-comment: t1;">${text}</span></b>`;
  const row = (...cells: string[]) => `<tr>${cells.map(cell => `<td><div>${cell}</div></td>`).join('')}</tr>`;
  const table = `<table>${row('a', commented('b'))}${row('c', 'd')}</table>`;
  await open(`<h1>one ${commented('two')}</h1>${table}<div>end</div>`);
  placeCaret(editor, 'one');
  editor.execCommand('plaintext');
  const texts = (selector: string) =>
    [...editor.field.querySelectorAll(selector)].map(({ textContent }) => textContent);
  // Comments are stored as a style on a span but stand in the field as elements of their own.
  // Those must outlast the loss of the bold around them.
  expect(texts('vq-comment')).toEqual(['two', 'b']);
  expect(texts('tr > td')).toEqual(['a', 'b', 'c', 'd']);
  expect(editor.field.querySelector('b, h1')).toBeNull();
});

test('plain text over lines keeps the lines, the list and the blanks', async () => {
  await open('<div>a   <b>b</b></div><ul><li><div><i>c</i></div></li><li><div>d</div></li></ul>');
  select('a', 'c');
  editor.execCommand('plaintext');
  expect(editor.field.querySelectorAll('li')).toHaveLength(2);
  // Non-breaking spaces count as blanks here: what matters is that three are still shown between
  // the letters.
  expect(renderedText(editor.field).replaceAll('\u00a0', ' ')).toBe('a   b\nc\nd');
  expect(editor.field.querySelector('b, i')).toBeNull();
});

test.each([
  ['bold', undefined, { fontWeight: '700' }],
  ['fontname', 'Georgia', { fontFamily: 'Georgia' }],
])('a size and then %s both hold for what is written next', async (name, value, looks) => {
  await open('<div>one</div>');
  placeCaret(editor, 'one');
  editor.execCommand('fontsize', 30);
  editor.execCommand(name, value);
  await userEvent.keyboard('Z');
  expect(looksOf('Z')).toMatchObject({ fontSize: '30px', ...looks });
  // Looks for an element that closes right after it opens: the two choices must not leave empty
  // wrappers behind.
  expect(savedContent(editor)).not.toMatch(/<(\w+)[^>]*><\/\1>/);
});

const link = '<a href="https://a.b/">one</a>';

// Bold is a toggle: on a plain line it makes the next text bold, on a bold one it ends that, hence
// 700 and 400 for the same steps. The rows without it show that weight is carried over to a new
// line, but a link is not.
test.each([
  ['one', ['bold', 'insertparagraph'], '700'],
  ['one', ['bold', 'inserttodo'], '700'],
  ['one', ['bold', 'insertunorderedlist'], '700'],
  ['<b>one</b>', ['bold', 'insertparagraph'], '400'],
  ['<vq-todo /><b>one</b>', ['{Enter}'], '700'],
  [link, ['insertparagraph'], '400'],
  [`<vq-todo />${link}`, ['{Enter}'], '400'],
])('after %s and %s the text goes on in its style, and is no link', async (line, steps, fontWeight) => {
  await open(`<div>${line}</div>`);
  placeCaret(editor, 'one');
  // A step in braces is pressed as a key; the others are run as commands.
  for (const step of steps)
    if (step.startsWith('{')) await userEvent.keyboard(step);
    else editor.execCommand(step);
  await userEvent.keyboard('Z');
  expect(looksOf('Z')).toMatchObject({ fontWeight, color: 'rgb(51, 51, 51)' });
  // One link if the line had one, else none: the typed letter must not have made a second.
  expect(editor.field.querySelectorAll('a')).toHaveLength(Number(line.includes('href')));
});

test.each([
  'insertorderedlist',
  'inserthorizontalrule',
  'fontsize',
  'forecolor',
  'outdent',
  'bold',
  'justifycenter',
  'removeformat',
  'createlink',
])('%s does nothing in a read-only note', async name => {
  const content = '<div style="margin-left: 40px;">one two</div>';
  await open(content, { rte: { active: false } });
  // Tried with a caret as well as with a selection, because formatting takes a different path for
  // each.
  for (const choose of [() => placeCaret(editor, 'one'), () => select('two')]) {
    choose();
    expect(editor.execCommand(name, '30', undefined, true)).toBe(false);
  }
  expect([editor.queryCommandValue('changes'), savedContent(editor)]).toEqual([false, content]);
});

// In the second case text-align is left already, but the last line is still centred on its own.
// The line therefore counts as not aligned: the command writes left and removes text-align-last.
test.each(['center', 'left'])('a centred line of the newer editor, now %s, goes left', async align => {
  await open(`<div style="text-align: ${align}; text-align-last: center;">one</div>`);
  placeCaret(editor, 'one');
  editor.execCommand('justifyleft', undefined, undefined, true);
  expect(savedContent(editor)).toBe('<div style="text-align: left;">one</div>');
});

test('in view mode a size is for what is selected only', async () => {
  await open('<div>one two</div>');
  editor.leaveEditMode(true);
  placeCaret(editor, 'one');
  editor.execCommand('fontsize', 30);
  // With a caret the size would apply to what is typed next, and in view mode there is no such
  // thing, so the note stays as it was.
  expect(savedContent(editor)).toBe('<div>one two</div>');
  select('two');
  editor.execCommand('fontsize', 30);
  expect([looksOf('one').fontSize, looksOf('two').fontSize, editor.inEditMode()]).toEqual([
    '16px',
    '30px',
    false,
  ]);
});

const plain = (text: string) => `<div><font face="Courier New">${text}</font></div>`;
const cells = '<table><tbody><tr><td><div>b</div></td><td><div>c</div></td></tr></tbody></table>';
/**
 * A card carries its title in a hidden element, which has to survive when only its visible text
 * loses its format.
 */
const card = (address: string) =>
  `<a href="https://b.test/" style="--vq-type: bookmark;"><var title="title" style="display: none;">T</var>${address}</a>`;

// The angle marks stand for the ends of the selection, the bar for a caret. A link that is
// selected in part is split, and both parts keep the address. Plain text turns the cells of a
// table into lines. A new link that starts within a card replaces the whole card, but one that
// ends right before the card's text leaves it alone.
test.each([
  ['removeformat', '<div>‹<i>call</i> 555-123-4567 now›</div>', '<div>call 555-123-4567 now</div>'],
  ['removeformat', '<div><a href="h:a"><i>‹x›</i></a></div>', '<div><a href="h:a">x</a></div>'],
  ['removeformat', '<div><a href="h:a">‹x›y</a></div>', '<div><a href="h:a">x</a><a href="h:a">y</a></div>'],
  ['removeformat', '<div><a href="h:a">x‹y›</a></div>', '<div><a href="h:a">x</a><a href="h:a">y</a></div>'],
  [
    'insertparagraph',
    '<div><font color="red">a|</font>b</div>',
    '<div><span style="color: red;">a</span><br /></div><div>b</div>',
  ],
  ['simpletext', '<div>‹a&#160;b&#160;<font color="red">c</font>&#160; d›</div>', '<div>a b c&nbsp; d</div>'],
  ['plaintext', `<div>‹a</div>${cells}<div>d›</div>`, ['a', 'b', 'c', 'd'].map(plain).join('')],
  ['plaintext', '<div>‹a</div><div><br /></div><div>b›</div>', `${plain('a')}<div><br /></div>${plain('b')}`],
  [
    'createlink',
    '<div>‹a</div><div><br /></div><div>b›</div>',
    '<div><a href="h:a">a</a></div><div><br /></div><div><a href="h:a">b</a></div>',
  ],
  ['removeformat', `${card('‹b.test')}<div>c›</div>`, `${card('b.test')}<div>c</div>`],
  ['createlink', `${card('b‹.test')}<div>c›</div>`, '<a href="h:a">b.test</a><div><a href="h:a">c</a></div>'],
  ['createlink', `<div>‹a</div>${card('›b.test')}`, `<div><a href="h:a">a</a></div>${card('b.test')}`],
])('%s on %s', async (name, content, expected) => {
  await open(content, { rte: { typebehind: { phone: true } } });
  selectMarked(editor);
  editor.execCommand(name, 'h:a');
  // Non-breaking spaces are written out so that a row can tell them from blanks. In the row for
  // simple text, single ones between letters become blanks, while the one next to a blank stays.
  expect(savedContent(editor).replaceAll('\u00a0', '&nbsp;')).toBe(expected);
});

/** Blocks, a date, a card and a service's data as the newer editor stores them. */
const newer = [
  '<div style="--vq-callout: true;"><div>called</div></div>',
  '<div>on <span style="--vq-timestamp: 1700000016148; --vq-type: date; --vq-task: t1;">2023-11-14</span> at noon</div>',
  '<a href="https://b.test/" style="--vq-type: bookmark;"><var title="icon" style="display: none;">https://b.test/i.png</var>b.test</a>',
  '<center style="display: none !important;">{"a":1}</center>',
  '<div style="--vq-summary: eyJib29rIjoxfQ==;">from a book</div>',
].join('');

test.each(['removeformat', 'simpletext'])('%s leaves what the newer editor’s elements are', async name => {
  await open(`<div>one <font color="red">two</font></div>${newer}<div>end</div>`);
  // Cuts off the first line, the only one that is meant to change, and compares the rest as it is
  // saved.
  const others = () => savedContent(editor).replace(/^.*?<\/div>/, '');
  const before = others();
  placeCaret(editor, 'one');
  editor.execCommand(name);
  expect(savedContent(editor)).not.toContain('red');
  expect(others()).toBe(before);
});

test('upper case is for what one reads and has written', async () => {
  const option = '<span style="--vq-title: Done; --vq-capsuletext: true;">Done</span>';
  await open(`<div>one ${option} two</div>${newer}<div>end</div>`);
  select('one', 'end');
  editor.execCommand('uppercase');
  const saved = savedContent(editor);
  // The callout is converted, as it is text in a block. The option's label stays because its span
  // carries a property of the newer editor, and the icon's address and the data stay because they
  // are hidden.
  for (const text of ['ONE', 'TWO', 'CALLED', 'END', '>Done<', '>https://b.test/i.png<', '{"a":1}'])
    expect(saved).toContain(text);
});

test('simple text keeps what is raised or lowered, also a second time, and is then no step to take back', async () => {
  await open('<div>x<sup>2</sup> H<sub>2</sub>O</div>');
  const shapes = () => [...editor.field.querySelectorAll('span')].map(({ style }) => style.verticalAlign);
  for (let time = 0; time < 2; time++) {
    editor.execCommand('simpletext');
    expect(shapes()).toEqual(['super', 'sub']);
  }
  // Undo answers false, so neither run may have added a step to the history.
  expect(editor.execCommand('undo')).toBe(false);
});

test('the ground that older versions typed with is gone at the next save', async () => {
  const ground = 'background-color: rgba(255, 255, 255, 0.01); --inversion-type-background-color: simple;';
  await open(`<div>one<span style="${ground}">two</span></div>`);
  // A span left without attributes is accepted, so bare span tags are removed before comparing.
  expect(savedContent(editor).replace(/<\/?span>/g, '')).toBe('<div>onetwo</div>');
});

test('a state is told without an argument, too', async () => {
  await open('<ul><li><div>one</div></li></ul><div style="-vq-codeblock: true;"><div>two</div></div>');
  // The argument is passed as null on purpose; the cast only gets it past the type.
  const isOn = (name: string) => editor.queryCommandState(name, null as never);
  placeCaret(editor, 'one');
  expect([isOn('insertunorderedlist'), isOn('insertorderedlist'), isOn('codeblock')]).toEqual([
    true,
    false,
    false,
  ]);
  placeCaret(editor, 'two');
  expect(isOn('codeblock')).toBe(true);
  select('one');
  editor.execCommand('highlight');
  expect(isOn('highlight')).toBe(true);
  // The value of this one is what it has cut.
  expect(isOn('cut')).toBe(false);
  // Asking for the state of cut must not carry it out: the selected word has to be still there.
  expect(editor.field.textContent).toContain('one');
});

test('simple text leaves code as it is', async () => {
  await open('<div>a</div><div style="-vq-codeblock: true;"><div><b>let</b> b</div></div>');
  editor.execCommand('simpletext');
  expect(looksOf('let').fontWeight).toBe('700');
});

test.each(['vq_rl_small', 'vq_rl_minimal'])('without its format a card %s shows its address', async rev => {
  const href = 'https://docs.google.com/document/d/abc';
  await open(`<div><a href="${href}" rev="${rev}">Plan</a></div>`, { rte: { richLinks: true } });
  // The card appears some time after the start, so the test waits for it; otherwise there would be
  // no card to take away.
  await expect.poll(() => editor.field.querySelector('.vq-richlink')).not.toBeNull();
  editor.execCommand('removeformat');
  expect(editor.field.querySelector('.vq-richlink')).toBeNull();
  // The address takes the place of the link's text, while the link keeps its attributes.
  expect(savedContent(editor)).toBe(`<div><a href="${href}" rev="${rev}">${href}</a></div>`);
});

test.each([
  ['insertunorderedlist', 'td > ul > li > div'],
  ['indent', 'td > div[style*="margin-left"]'],
])('%s works within a cell that holds its text directly', async (name, result) => {
  await open(cells);
  // Puts the text directly into the cell after loading, without the block that cells otherwise
  // hold here.
  editor.field.querySelector('td')!.replaceChildren('bare');
  placeCaret(editor, 'bare');
  editor.execCommand(name);
  // The new block has to arise inside the cell. Were the cell itself wrapped or replaced, the row
  // would no longer have its two cells.
  expect(editor.field.querySelectorAll('tr > td')).toHaveLength(2);
  expect(editor.field.querySelector(result)?.textContent).toBe('bare');
});

test('Enter splits an item that holds its text directly at the caret', async () => {
  await open('<ul><li>one two</li></ul>');
  editor.field.querySelector('li')!.replaceChildren('one two');
  placeCaret(editor, 'one');
  await userEvent.keyboard('{Enter}');
  // The blank at the split may end up in either half, so both are trimmed.
  expect([...editor.field.querySelectorAll('li')].map(item => item.textContent?.trim())).toEqual([
    'one',
    'two',
  ]);
});
