/*
 * Drives a real editor, started on a note with one paragraph and a three-cell table, and checks
 * what commands do when several cells are selected. selectCells builds that note afresh and
 * registers the first and third cell with multirange, so the middle cell shows whether a command
 * strays. Tests then run commands by name and compare the HTML of the cells, the number of events
 * or selection calls, or the state that the toolbar would read. The shared editor variable holds
 * the latest one started, and that is the one cleaned up after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const table =
  '<table><tbody><tr><td><div>one</div></td><td><div>two</div></td><td><div>three</div></td></tr></tbody></table>';

/** Selects the first and the last cell, as a table's own selection does. */
async function selectCells(): Promise<HTMLElement[]> {
  editor = await startEditor(`<vq-note><div>a</div>${table}</vq-note>`);
  editor.field.focus();
  const cells = [...editor.field.querySelectorAll('td')];
  editor.selection.selectStart(cells[0]);
  // The range's container is the td itself, not its div. processFormattingOnSelection relies on
  // this: it takes the child nodes of the common ancestor as what to change, so the cell itself
  // stays.
  for (const cell of [cells[0], cells[2]]) {
    const range = document.createRange();
    range.selectNodeContents(cell);
    editor.multirange.addTextRange(range);
  }
  return cells;
}

// The third value is looked for in the cell's HTML. For uppercase a capital E is enough: ONE and
// THREE both have it, the untouched "two" does not.
test.each([
  ['fontsize', 30, 'font-size: 30px'],
  ['forecolor', '#ff0000', 'color: rgb(255, 0, 0)'],
  ['highlight', undefined, 'background-color: rgb(255, 250, 165)'],
  ['bold', undefined, '<b>'],
  ['justifycenter', undefined, 'text-align: center'],
  ['underline', undefined, '<u>'],
  ['uppercase', undefined, 'E'],
  ['insertunorderedlist', undefined, '<ul>'],
  ['indent', undefined, 'margin-left'],
  ['delete', undefined, '<div><br></div>'],
])('%s on the selected cells, and back in one step', async (name, value, mark) => {
  const [first, second, third] = await selectCells();
  const before = editor.field.innerHTML;
  expect(editor.execCommand(name, value, undefined, true)).toBe(true);
  for (const cell of [first, third]) expect(cell.innerHTML).toContain(mark);
  expect(second.textContent).toBe('two');
  expect(second.innerHTML).not.toContain(mark);
  editor.multirange.clear();
  editor.execCommand('undo');
  expect(editor.field.querySelectorAll('td')[0].textContent).toBe('one');
  expect(editor.field.innerHTML).toBe(before);
});

test.each(['insertunorderedlist', 'inserttodo', 'indent'])(
  '%s leaves code in selected cells alone',
  async name => {
    const [first, , third] = await selectCells();
    third.innerHTML = '<div class="vq-code"><div>x = 1</div></div>';
    editor.execCommand(name, undefined, undefined, true);
    // Without this, a command that did nothing at all would pass the check on the code below.
    expect(first.innerHTML).not.toBe('<div>one</div>');
    expect(third.innerHTML).toBe('<div class="vq-code"><div>x = 1</div></div>');
  },
);

test.each([
  ['insertunorderedlist', 'li', true],
  ['inserttodo', '.vq-todo', false],
])('%s makes selected cells alike, of which one has it', async (name, mark, expected) => {
  const [first, , third] = await selectCells();
  const marked = () => [first, third].map(cell => cell.querySelector(mark) !== null);
  // At the caret, as the page itself does it.
  editor.execCommand(name);
  expect(marked()).toEqual([true, false]);
  editor.execCommand(name, undefined, undefined, true);
  expect(marked()).toEqual([expected, expected]);
  editor.execCommand(name, undefined, undefined, true);
  expect(marked()).toEqual([!expected, !expected]);
});

test.each(['bold', 'forecolor', 'highlight', 'justifycenter', 'removeformat', 'simpletext', 'uppercase'])(
  '%s works on all selected cells at once, or a large table would be laid out anew for each',
  async name => {
    await selectCells();
    // Listening starts after the selection is made, so that only the command under test is
    // counted.
    const runs = vi.fn();
    editor.on('beforeexeccommand', runs);
    expect(editor.execCommand(name, 'red', undefined, true)).toBe(true);
    expect(runs).toHaveBeenCalledOnce();
  },
);

test.each(['insertunorderedlist', 'indent', 'inserttodo', 'controltodos'])(
  '%s has the browser select the first cell only, and then what was selected: for each it lays out the note',
  async name => {
    await selectCells();
    for (const _ of ['there', 'back']) {
      // A new spy each round starts its count at zero; it still calls the real method.
      const selects = vi.spyOn(Selection.prototype, 'setBaseAndExtent');
      editor.execCommand(name, undefined, undefined, true);
      expect(selects).toHaveBeenCalledTimes(2);
      selects.mockRestore();
    }
  },
);

test('the toolbar shows what the selected cells have', async () => {
  await selectCells();
  // The caret goes to the paragraph outside the table, which the commands leave alone, so bold and
  // center can only be read from the cells.
  document.getSelection()!.collapse(editor.field.firstElementChild!.firstChild, 1);
  const shown = () => [editor.queryCommandState('bold'), editor.queryCommandValue('justifycenter')];
  expect(shown()).toEqual([false, 'left']);
  for (const name of ['bold', 'justifycenter']) editor.execCommand(name, undefined, undefined, true);
  expect(shown()).toEqual([true, 'center']);
});

test('plain text and no formatting in selected cells leave the table whole', async () => {
  for (const name of ['removeformat', 'simpletext', 'plaintext']) {
    await selectCells();
    editor.execCommand(name, undefined, undefined, true);
    expect([...editor.field.querySelectorAll('td')].map(cell => cell.textContent)).toEqual([
      'one',
      'two',
      'three',
    ]);
    // Each round starts another editor, and afterEach reaches just the last.
    editor.cleanup();
  }
});

test('links go from selected cells, as the host is told that they can', async () => {
  const cells = await selectCells();
  // The middle cell gets a link too, and must keep it: hence false, true, false below.
  for (const { firstElementChild: line } of cells) line!.innerHTML = '<a href="https://a.b/">x</a>';
  expect(editor.queryCommandEnabled('unlink', undefined, true)).toBe(true);
  expect(editor.execCommand('unlink', undefined, undefined, true)).toBe(true);
  expect(cells.map(cell => cell.querySelector('a') !== null)).toEqual([false, true, false]);
  expect(cells.map(({ textContent }) => textContent)).toEqual(['x', 'x', 'x']);
});
