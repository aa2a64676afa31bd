/*
 * Runs deletions in a real browser editor, by key, by command and by raw input events, and
 * compares the lines, the saved content or the selection afterwards. The cases gather where a
 * browser's own deletion does harm: at the edges of code, lists and tables, beside files and
 * cards, and at blanks that don't show. Tables follow a rule of two steps: the first deletion only
 * selects the table, the next one removes it. Most tests open a note with the caret beside a given
 * text, press something, and often type a "!" to show where the caret ended up.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());
// A host whose notifications do nothing, in place for all tests of the file.
vi.stubGlobal('VQ', { notifyAsync() {} });

/**
 * The focus comes before the caret, so that focusing can't move the caret away from its place.
 */
const open = async (content: string, caret: string, side: 'before' | 'after' = 'before', payload = {}) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
  editor.field.focus();
  placeCaret(editor, caret, side);
};
/**
 * One entry for each top-level block: the lines of a list or of code run together, as in
 * "onetwo!three".
 */
const lines = () => [...editor.field.children].map(({ textContent }) => textContent);
const code = (...texts: string[]) =>
  `<div style="-vq-codeblock: true;">${texts.map(text => `<div>${text}</div>`).join('')}</div>`;

// The first Backspace joins "three" to "two", and the "!" marks the seam. The second, at the start
// of the code, moves "one" out as a line of its own. Delete before "two" takes just its "t".
test('code takes in the line below it, and lets its first line go', async () => {
  await open(`<div>a</div>${code('one', 'two')}<div>th<b>ree</b></div>`, 'th');
  await userEvent.keyboard('{Backspace}!');
  // After a pause in the writing, an empty line comes below the code.
  const written = () => lines().filter(Boolean);
  expect(written()).toEqual(['a', 'onetwo!three']);
  placeCaret(editor, 'one', 'before');
  await userEvent.keyboard('{Backspace}');
  expect(written()).toEqual(['a', 'one', 'two!three']);
  expect(editor.field.querySelector('.vq-code')?.textContent).toBe('two!three');
  placeCaret(editor, 'two', 'before');
  await userEvent.keyboard('{Delete}');
  expect(written()).toEqual(['a', 'one', 'wo!three']);
});

// Shift and Enter put a break between "tw" and "o". When the line joins the code its bold goes,
// but the break stays.
test('code takes in a line with a break in it as plain text', async () => {
  await open(`${code('one')}<div><b>two</b></div>`, 'tw', 'after');
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  placeCaret(editor, 'one');
  await userEvent.keyboard('{Delete}');
  const block = editor.field.querySelector<HTMLElement>('.vq-code')!;
  expect(block.innerHTML).toBe('<div>onetw<br>o</div>');
});

const commented = '<span style="-vq-comment: t1;">two</span>';

test.each([
  ['into', `${code('one')}<div>${commented}</div>`],
  ['out of', `<div>a</div>${code(commented, 'three')}`],
])('a line that goes %s code keeps its comment, and its words apart', async (_, content) => {
  await open(content, 'tw', 'after');
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  placeCaret(editor, 'tw', 'before');
  await userEvent.keyboard('{Backspace}');
  // innerText turns the break into a white space character, which textContent would leave out:
  // "two" there would mean that the break was lost.
  expect(editor.field.querySelector('vq-comment')).toHaveProperty(
    'innerText',
    expect.stringMatching(/^tw\so$/),
  );
});

// Delete after "a" pulls only the first line out of the code: "one" joins "a", and "two" stays
// behind as code.
test.each([
  ['a', ['a!one', 'two', 'b']],
  ['two', ['a', 'onetwo!b']],
])('Delete after "%s" takes no looks across the edge of code', async (caret, left) => {
  await open(`<div>a</div>${code('one', 'two')}<div>b</div>`, caret, 'after');
  await userEvent.keyboard('{Delete}!');
  expect(lines().filter(Boolean)).toEqual(left);
  // A browser that joins lines of different looks may wrap the moved text in an element with
  // inline styles; none may be left.
  expect(editor.field.querySelector('span, font')).toBeNull();
});

// A word goes with the blank after it, even from its middle: behind "tw" the caret is at 6, inside
// "two " from 4 to 8, so "one three" is left. "two" at the end has no blank after it, and the one
// before it stays.
test.each([
  ['one two three', 'one', false, 'two three'],
  ['one two three', 'tw', false, 'one three'],
  ['one two', 'two', false, 'one '],
  ['one two three', 'on', true, 'two three'],
])('in "%s" after "%s" a word goes (forward: %s)', async (text, caret, forward, left) => {
  await open(`<div>${text}</div>`, caret, 'after');
  editor.execCommand(forward ? 'forwarddelete' : 'delete', 'word');
  expect(editor.field.textContent?.replaceAll('\u00a0', ' ')).toBe(left);
});

const file = '<vq-media hash="aa" type="application/pdf" />';

test.each([
  [
    'a file and a blank, a word',
    `<div>one${file} two</div>`,
    'two',
    '{Control>}{Backspace}',
    `one${file}two`,
  ],
  ['a blank and a file, a word', `<div>one ${file}two</div>`, 'one', '{Control>}{Delete}', `one${file}two`],
  [
    'a check box, a word',
    '<div>one<vq-todo checked="true" />two</div>',
    'two',
    '{Control>}{Backspace}',
    'onetwo',
  ],
  [
    'a table, a word',
    '<div>one a&#160;</div><table><tr><td><div>two</div></td></tr></table>',
    'two',
    '{Control>}{Backspace}',
    '<div>one a',
  ],
  [
    'a blank that doesn’t show, a letter',
    '<h1>one</h1><div> two</div>',
    'two',
    '{Backspace}',
    '<h1>onetwo</h1>',
  ],
  [
    'a blank that doesn’t show, a word',
    '<h1>one</h1><div> two</div>',
    'two',
    '{Control>}{Backspace}',
    '<h1>onetwo</h1>',
  ],
  [
    'blanks that show, a letter',
    '<div>one</div><div><span style="white-space: pre;">    </span>two</div>',
    'two',
    '{Backspace}',
    '>   </span>two',
  ],
  [
    'a blank that doesn’t show, a letter',
    '<h1>one </h1><div>two</div>',
    'one',
    '{Delete}',
    '<h1>onetwo</h1>',
  ],
])('at %s is deleted without what stands beyond: %s', async (_, content, word, keys, left) => {
  // "one" stands before the place in question and "two" behind it, so the word alone decides on
  // which side the caret goes.
  await open(content, word, word === 'one' ? 'after' : 'before');
  await userEvent.keyboard(keys);
  // Only a part of the content is looked for, so an expected value may be a fragment such as
  // "<div>one a".
  expect(savedContent(editor)).toContain(left);
});

/**
 * The title sits in the link before the address but isn't displayed. A caret before the address
 * therefore looks like one at the start of the card, with hidden content still in front of it.
 */
const card = (address = 'b.example') =>
  `<a href="https://b.example/" style="--vq-type: bookmark;"><var title="title" style="display:none;">B</var>${address}</a>`;

// In the third case Delete takes the "b" of the visible address and leaves the title alone. In the
// last one the first Backspace selects the table and the second removes it.
test.each([
  ['<div>a</div><div>CARD</div>', '{Backspace}', `<div>a${card()}</div>`],
  ['<div>xyCARD</div>', '{Backspace}', `<div>x${card()}</div>`],
  ['<div>xCARD</div>', '{Delete}', `<div>x${card('.example')}</div>`],
  [
    '<ul><li><div>CARD</div></li></ul>',
    '{Enter}',
    `<ul><li><div><br /></div></li><li><div>${card()}</div></li></ul>`,
  ],
  [
    '<table><tr><td><div>a</div></td></tr></table><div>CARD</div>',
    '{Backspace}{Backspace}',
    `<div>${card()}</div>`,
  ],
])('a card of the newer editor keeps its hidden title: %s, %s', async (before, keys, after) => {
  await open(before.replace('CARD', card()), 'b.example');
  await userEvent.keyboard(keys);
  expect(savedContent(editor)).toContain(after);
});

test('of a card that joins code only its address is read there', async () => {
  await open(`<div>a</div>${code('one')}<div>${card()}</div>`, 'b.example');
  await userEvent.keyboard('{Backspace}');
  // textContent also reads hidden elements, so a title carried along into the code would show up
  // here as "B".
  expect(editor.field.querySelector('.vq-code')?.textContent).toBe('oneb.example');
});

test.each([
  ['a note', '<div>one</div>'],
  ['code', code('one')],
  ['a list', '<ul><li><div>one</div></li></ul>'],
])('in %s, blanks that begin a new line go one by one', async (_, content) => {
  await open(content, 'one', 'after');
  // Two blanks and one Backspace must leave exactly one blank before "two". A browser or editor
  // that treats the pair as one unit would leave none.
  await userEvent.keyboard('{Enter}  {Backspace}two');
  // Picks the innermost divs, so that the same check reads lines of a note, of code and of a list.
  const written = [...editor.field.querySelectorAll('div:not(:has(div))')].map(line => line.textContent);
  expect(written.filter(Boolean).map(text => text?.replaceAll('\u00a0', ' '))).toEqual(['one', ' two']);
});

/**
 * The second cell begins with an empty line, which the test about the way into the next cell
 * depends on.
 */
const table =
  '<table><tbody><tr><td><div>x</div></td><td><div><br /></div><div>y</div></td></tr></tbody></table>';

test('a word that was selected by a double click is cut alone, and comes back to its place', async () => {
  await open('<div>ab cde fg</div>', 'cd');
  const { left, top } = editor.getRange()!.getBoundingClientRect();
  const { left: x, top: y } = editor.field.getBoundingClientRect();
  // The click position is relative to the field, hence the subtraction; 8 pixels right and down
  // from the caret before "cd" lies within the word.
  await userEvent.dblClick(editor.field, { position: { x: left - x + 8, y: top - y + 8 } });
  // Trimmed because on some systems a double click also selects the blank behind the word. Cutting
  // must still leave both neighbours' blanks, or the paste would give "abxy fg" or "ab xyfg".
  expect(String(getSelection()).trim()).toBe('cde');
  editor.queryCommandValue('cut');
  editor.execCommand('paste', { type: 'plain', value: 'xy' });
  expect(editor.field.textContent?.replaceAll('\u00a0', ' ')).toBe('ab xy fg');
});

test('a count that is larger than the text ends with it', async () => {
  await open(`<div>${'x'.repeat(30)}</div><div>b</div>`, 'b');
  const run = vi.spyOn(document, 'execCommand');
  editor.execCommand('delete', 10_000);
  // Thirty letters and one line edge take about 31 deletions at most. The command has to stop at
  // the first one that changes nothing, or the count would lead to 10,000 calls.
  expect(run.mock.calls.length).toBeLessThan(40);
  run.mockRestore();
});

test('the line above a first code block comes in the same step as the deletion', async () => {
  await open(code('one two'), 'two', 'after');
  const before = savedContent(editor);
  editor.execCommand('delete', 'word');
  // The new first line is there as soon as the command returns, and a single undo takes it away
  // together with the deletion.
  expect(lines()[0]).toBe('');
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(before);
});

test('Enter puts one line in the place of a whole table', async () => {
  await open(`<div>a</div>${table}<div>b</div>`, 'a', 'after');
  // Delete only selects the table; Enter then replaces the selection, and leaves one empty line
  // between "a" and "b".
  await userEvent.keyboard('{Delete}{Enter}');
  expect(lines()).toEqual(['a', '', 'b']);
});

// Writing goes on where the caret was before the key selected the table: before "b" after
// Backspace, behind "a" after Delete. An undo or a format command in between must not change that.
test.each([
  ['{Backspace}', 'b', 'before', ['a', '!b']],
  ['{Delete}', 'a', 'after', ['a!', 'b']],
  ['{Backspace}{Backspace}{Control>}z{/Control}', 'b', 'before', ['a', '!b']],
  ['{Delete}{Control>}b{/Control}', 'a', 'after', ['a!', 'b']],
] as const)('a table that %s leaves selected stays when one writes on', async (key, text, side, left) => {
  const write = [
    () => userEvent.keyboard('!'),
    async () => editor.execCommand('paste', { type: 'plain', value: '!' }, undefined, true),
    () => {
      editor.execCommand('removeformat');
      return userEvent.keyboard('!');
    },
  ];
  for (const each of write) {
    await open(`<div>a</div>${table}<div>b</div>`, text, side);
    await userEvent.keyboard(key);
    expect(String(getSelection())).toContain('x');
    await each();
    expect(editor.field.querySelectorAll('td')).toHaveLength(2);
    expect([lines()[0], lines().at(-1)]).toEqual(left);
    // Each way of writing opens an editor of its own, and afterEach would only clean up the last.
    editor.cleanup();
  }
});

test.each([
  ['Backspace', 'b', 'before'],
  ['Delete', 'a', 'after'],
] as const)('a table stays while the %s that has selected it is held', async (key, text, side) => {
  await open(`<div>a</div>${table}<div>b</div>`, text, side);
  // Sends four keydowns without a release between them: the first selects the table, and the
  // repeats must not delete it. The fresh press below does.
  await userEvent.keyboard(`{${key}>4/}`);
  expect(editor.field.querySelectorAll('td')).toHaveLength(2);
  await userEvent.keyboard(`{${key}}`);
  expect(editor.field.querySelector('td')).toBeNull();
});

test('a table goes only while it is selected as a whole', async () => {
  await open(`<div>a</div>${table}<div>b</div>`, 'b');
  await userEvent.keyboard('{Backspace}');
  expect(String(document.getSelection())).toContain('x');
  // From behind the text the selection would reach into the next cell, and take the caret to the cells.
  placeCaret(editor, 'x', 'before');
  // Only the text "x" is selected now, so Backspace empties that line and both cells stay.
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}{Backspace}');
  expect(editor.field.querySelectorAll('td')).toHaveLength(2);
  placeCaret(editor, 'b', 'before');
  await userEvent.keyboard('{Backspace}{Backspace}');
  expect(editor.field.querySelector('td')).toBeNull();
  expect(editor.field.textContent).toBe('ab');
  // One undo is enough, since the first of the two presses changed only the selection.
  editor.execCommand('undo');
  expect(editor.field.querySelectorAll('td')).toHaveLength(2);
});

test.each([
  ['Backspace', `${table}<div><a href="https://a.b/">b</a></div>`, 0],
  ['Delete', `<div><a href="https://a.b/">b</a></div>${table}`, 1],
] as const)(
  '%s selects a table also from beside a link, where a paste leaves the caret',
  async (key, content, at) => {
    await open(content, 'b');
    // Puts the caret in the line itself, before or behind the link as a child, and not in the
    // link's text.
    document.getSelection()!.collapse(editor.field.querySelector('a')!.parentElement, at);
    await userEvent.keyboard(`{${key}}`);
    expect(editor.field.querySelector('vq-table.selected')).not.toBeNull();
  },
);

test('an empty line at the top of a cell is no way into the next cell', async () => {
  await open(`<div>a</div>${table}`, 'x');
  const [, second] = editor.field.querySelectorAll('td');
  editor.selection.selectStart(second);
  await userEvent.keyboard('{Backspace}z');
  // The "z" tells where the caret is after Backspace: still in the second cell, not at the end of
  // the first.
  expect([...editor.field.querySelectorAll('td')].map(cell => cell.textContent?.includes('z'))).toEqual([
    false,
    true,
  ]);
});

test.each([
  ['a keyboard that names no key', true],
  ['a menu, or a Mac’s Control and H,', false],
])('%s deletes by the same rules', async (_, implicitBackspace) => {
  // dispatchEvent returns false once a handler has called preventDefault, so false means that the
  // editor did the deletion itself. A synthetic event deletes nothing on its own; true just shows
  // that the browser would have been left to do it.
  const press = () => {
    const event = new InputEvent('beforeinput', {
      inputType: 'deleteContentBackward',
      cancelable: true,
      bubbles: true,
    });
    return editor.field.dispatchEvent(event);
  };
  await open('<ul><li><div>a</div></li></ul>', 'a', 'before', { implicitBackspace });
  expect(press()).toBe(false);
  expect(savedContent(editor)).toContain('<div>a</div>');
  expect(editor.field.querySelector('li')).toBeNull();
  placeCaret(editor, 'a', 'after');
  expect(press()).toBe(true);
});

test('a Mac’s Control and K joins the next line to a heading without the page’s looks', async () => {
  await open('<h1>one</h1><div>two</div>', 'one', 'after');
  await cdp().send('Input.dispatchKeyEvent', {
    ...{ type: 'rawKeyDown', key: 'k', code: 'KeyK', windowsVirtualKeyCode: 75, modifiers: 2 },
    commands: ['DeleteToEndOfParagraph'],
  });
  expect(savedContent(editor)).toBe('<h1>onetwo</h1>');
});

const afterTable = `<div>a</div>${table}<div>text</div>`;

/** Deletes as a keyboard does that can't be stopped. */
function deleteUnasked(announces: boolean): void {
  // Neither event is cancelable, so preventDefault has no effect on them and the browser's
  // deletion below happens in any case. Without the announcement the editor can learn of it only
  // from the keydown and the change itself.
  editor.field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Unidentified', keyCode: 229 }));
  if (announces)
    editor.field.dispatchEvent(new InputEvent('beforeinput', { inputType: 'deleteContentBackward' }));
  document.execCommand('delete');
}

test.each([
  ['a count', () => editor.execCommand('delete', 2)],
  ['a key with Ctrl', () => userEvent.keyboard('{Control>}{Backspace}{/Control}')],
  ['a deletion that is announced and can’t be stopped', () => deleteUnasked(true)],
  ['a deletion that is told afterwards', () => deleteUnasked(false)],
])('after a table, %s only selects it', async (_, press) => {
  await open(afterTable, 'text', 'before', { implicitBackspace: true });
  const before = savedContent(editor);
  await press();
  expect(editor.field.querySelector('vq-table.selected')).not.toBeNull();
  // Whatever the browser had already deleted must be back: only the selection may differ. The
  // second deletion then removes the table.
  expect(savedContent(editor)).toBe(before);
  deleteUnasked(true);
  expect(editor.field.textContent).toBe('atext');
});

test('a deletion that can’t be stopped stands where no rule applies, and is one step where one does', async () => {
  const list = '<ul><li><div>a</div></li><li><div>b</div></li><li><div>c</div></li></ul>';
  await open(list, 'c', 'before', { implicitBackspace: true });
  deleteUnasked(false);
  // The last item has become a line below the list, and one undo restores it. Before "b" the join
  // with "a" stands, so the "!" lands between the two.
  expect(lines()).toEqual(['ab', 'c']);
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(list);
  placeCaret(editor, 'b', 'before');
  deleteUnasked(false);
  await userEvent.keyboard('!');
  expect([...editor.field.querySelectorAll('li')].map(item => item.textContent)).toEqual(['a!b', 'c']);
});

test.each([
  ['{Backspace}', 'one', ['!', 'two']],
  ['{Delete}', 'two', ['one', '!']],
])('%s takes what is selected in a cell, and leaves the rest', async (key, word, left) => {
  // The selection covers the whole text of one line. That line must stay, empty, to take the "!",
  // and its neighbour in the cell must not be drawn in.
  await open('<table><tbody><tr><td><div>one</div><div>two</div></td><td>x</td></tr></tbody></table>', word);
  const { startContainer } = editor.getRange()!;
  getSelection()!.setBaseAndExtent(startContainer, 0, startContainer, word.length);
  await userEvent.keyboard(`${key}!`);
  expect([...editor.field.querySelector('td')!.children].map(line => line.textContent)).toEqual(left);
});

test('each letter of a cell goes alone, by either key', async () => {
  await open('<div>a</div>', 'a');
  // Letters at the edges of a format, of a line and of a break. The third entry closes the div
  // around it and opens another, which makes two lines in the cell.
  for (const cell of ['1<b>2</b>', '<b>1</b>23', '1</div><div>2', '1<br />2'])
    for (const letter of cell.replace(/<[^>]*>/g, ''))
      for (const [key, side] of [
        ['{Backspace}', 'after'],
        ['{Delete}', 'before'],
      ] as const) {
        const content = `<vq-note><table><tr><td><div>${cell}</div></td><td>x</td></tr></table></vq-note>`;
        editor.execCommand('content', { type: 'vqml', content });
        editor.field.focus();
        placeCaret(editor, letter, side);
        await userEvent.keyboard(key);
        // Zero-width spaces are no letters of the cell, so they don't count.
        const left = editor.field.querySelector('td')!.textContent!.replaceAll('\u200b', '');
        expect(left, `${key} at ${letter} of ${cell}`).toBe(cell.replace(letter, '').replace(/<[^>]*>/g, ''));
      }
});

// With b, 0 to c, 1 the letters of both items go and one empty item takes the "!". In the last
// case the selection ends behind "x": the line between goes, the lists still join, and "c" stays
// an item of its own.
test.each([
  ['b', 0, 'c', 1, ['a', '!', 'd']],
  ['b', 1, 'c', 1, ['a', 'b!', 'd']],
  ['b', 0, 'c', 0, ['a', '!c', 'd']],
  ['b', 1, 'x', 1, ['a', 'b!', 'c', 'd']],
])(
  'two lists are one when all between them goes (from %s, %i to %s, %i)',
  async (from, at, to, end, left) => {
    const list = (...items: string[]) =>
      `<ol>${items.map(item => `<li><div>${item}</div></li>`).join('')}</ol>`;
    await open(`${list('a', 'b')}<div>x</div>${list('c', 'd')}`, from);
    const first = editor.getRange()!.startContainer;
    // Moves the caret only to find the text node at the far end; the selection is set from both
    // nodes afterwards.
    placeCaret(editor, to);
    getSelection()!.setBaseAndExtent(first, at, editor.getRange()!.startContainer, end);
    await userEvent.keyboard('{Backspace}!');
    const [only, ...others] = editor.field.children;
    expect([...only.children].map(({ textContent }) => textContent)).toEqual(left);
    expect(others).toEqual([]);
  },
);
