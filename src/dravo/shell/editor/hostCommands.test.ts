/*
 * Checks in a real browser what a host page gets when it drives the editor by command name:
 * closing a note, reading and restoring the selection, and running commands while the selection
 * lies outside the note. Two tables also pin down text counting and zoom steps, which are plain
 * functions and need no editor. Tests that start an editor put it in one shared variable, and the
 * hook after each test cleans it up; the last test keeps its own editors and cleans them itself.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { countText } from '../../commands/information/Count';
import { stepFrom } from '../../commands/page/ZoomScale';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
// The tables of counts and zoom steps start no editor, hence the optional call.
afterEach(() => editor?.cleanup());

// The columns after the text are words, characters without and with spaces, paragraphs, and lines.
// Characters are UTF-16 units, so the lone emoji counts 2 and yet is no word. In the mixed row 中,
// 文, abc, a and b make 5 words. Line breaks count neither as characters nor as spaces: "a", an
// empty line and "b" give 2 characters, 2 paragraphs and 3 lines. Empty text still has one
// paragraph and one line.
test.each([
  ['', 0, 0, 0, 1, 1],
  ["it's 2 cats", 3, 9, 11, 1, 1],
  ['中文abc a-b', 5, 8, 9, 1, 1],
  ['a\n\nb', 2, 2, 2, 2, 3],
  ['😀', 0, 2, 2, 1, 1],
  ['đẹp мир ❤️', 2, 8, 10, 1, 1],
  ['می\u200cخواهم', 1, 8, 8, 1, 1],
])('the counts of %j', (text, words, charsWithoutSpaces, charsWithSpaces, paragraphs, lines) => {
  expect(countText(text)).toEqual({ words, charsWithoutSpaces, charsWithSpaces, paragraphs, lines });
});

// A zoom between two steps behaves like the step above it: 1.05 counts as 1.1, so it goes up to
// 1.25 and down to 1. At the ends nothing moves further, and 5, beyond the largest step, comes
// back to 2 either way.
test.each([
  [1, 1.1, 0.9],
  [1.05, 1.25, 1],
  [2, 2, 1.75],
  [0.75, 0.9, 0.75],
  [5, 2, 2],
])('the steps from zoom %d', (zoom, larger, smaller) => {
  expect([stepFrom(zoom, 1), stepFrom(zoom, -1)]).toEqual([larger, smaller]);
});

test('a note is locked before it closes, and says so once', async () => {
  editor = await startEditor('<vq-note><div>a</div></vq-note>', { realtime: { enabled: true } });
  editor.execCommand('active', true);
  // Pretends that changes are still unsaved, so that the shutdown has something to wait for; the
  // command returns true and locks the note at once, but completion has to wait.
  editor.context.realtime.saved = false;
  const complete = vi.fn();
  editor.on('shutdowncomplete', complete);
  expect(editor.execCommand('shutdown')).toBe(true);
  expect(editor.readOnly).toBe(true);
  expect(complete).not.toHaveBeenCalled();
  editor.context.realtime.saved = true;
  // Sent twice, because a second notice of saving must not report the shutdown again.
  for (let i = 0; i < 2; i++) editor.dispatchEvent('realtimeNoteSavedNotification');
  expect(complete).toHaveBeenCalledOnce();
  expect(complete.mock.lastCall![0]).toMatchObject({ code: 'success' });
});

test('the selection can be asked for and set again', async () => {
  editor = await startEditor('<vq-note><div>one</div><div>two</div></vq-note>');
  placeCaret(editor, 'tw');
  const info = editor.queryCommandValue('selection');
  // A node is given as a path of child indexes from the note down: [1, 0] is the text in the
  // second line, and offset 2 is behind "tw".
  expect(info).toMatchObject({ startNode: [1, 0], startOffset: 2, collapsed: true });
  // Moves the caret away first; otherwise restoring the selection would pass without doing
  // anything.
  editor.selection.placeCursorAtStart();
  expect(editor.execCommand('selection', info)).toBe(true);
  expect(editor.queryCommandValue('selection')).toEqual(info);
  // The note has no tenth child, so the path leads nowhere and the command has to refuse.
  expect(editor.execCommand('selection', { ...(info as object), startNode: [9] })).toBe(false);
});

test('a keyboard that only tells what it writes makes lists too', async () => {
  editor = await startEditor('<vq-note><div>-</div></vq-note>', { rte: { typebehind: { list: true } } });
  editor.field.focus();
  placeCaret(editor, '-');
  const unnamed = { key: 'Unidentified', keyCode: 229, bubbles: true };
  // Key code 229 with no key name is what on-screen keyboards send, so the list can't be made from
  // the keydown and must come from the text that arrives.
  editor.field.dispatchEvent(new KeyboardEvent('keydown', unnamed));
  // As a keyboard on glass does it: without keys.
  const keyboard = cdp() as unknown as { send(method: string, info: object): Promise<void> };
  await keyboard.send('Input.insertText', { text: ' ' });
  await keyboard.send('Input.insertText', { text: 'a' });
  expect(savedContent(editor)).toContain('<ul><li><div>a</div></li></ul>');
});

test.each([
  ['beside the note', (beside: Node) => [beside, 1, beside, 3]],
  ['from the note to text beside it', (beside: Node, last: Node) => [last, 1, beside, 3]],
  ['nowhere', () => undefined],
])(
  'a command while text is selected %s changes nothing beside the note, and deletes none of its lines',
  async (_, endsOf) => {
    const lines = '<div>one</div><ul><li><div>two</div></li></ul><div>three</div>';
    const beside = document.body.appendChild(document.createElement('p'));
    const names = [
      ...['bold', 'highlight', 'insertunorderedlist', 'insertorderedlist', 'indent', 'outdent', 'tab', 'cut'],
      ...['justifycenter', 'codeblock', 'inserthorizontalrule', 'inserttodo', 'simpletext', 'plaintext'],
      ...['removeformat', 'uppercase', 'unlink', 'delete', 'forwarddelete', 'insertparagraph', 'deletetable'],
    ];
    const commands: [string, unknown?][] = [
      ...names.map((name): [string] => [name]),
      ['delete', 'word'],
      ['delete', 'selection'],
      ['forecolor', '#ff0000'],
      ['inserttext', 'x'],
      ['paste', { type: 'html', value: '<b>x</b><ul><li>y</li></ul>' }],
      ['createlink', { title: 'x', url: 'https://b.example/' }],
    ];
    const wrong: unknown[] = [];
    try {
      for (const [name, value] of commands) {
        const editor = await startEditor(`<vq-note>${lines}</vq-note>`);
        // Set anew for each command, since the one before may have changed it. This also replaces
        // the text node, so the ends of the selection are looked up only afterwards.
        beside.textContent = 'beside';
        const last = editor.field.lastElementChild!.lastChild!;
        const ends = endsOf(beside.firstChild!, last) as [Node, number, Node, number] | undefined;
        document.getSelection()!.removeAllRanges();
        if (ends) document.getSelection()!.setBaseAndExtent(...ends);
        editor.execCommand(name, value, undefined, true);
        const text = editor.field.textContent!.toLowerCase();
        // Compared in lower case, as "uppercase" rightly changes the letters. Failures are
        // gathered rather than thrown, so one run names every command that went wrong.
        if (beside.innerHTML !== 'beside' || !['one', 'two', 't'].every(each => text.includes(each)))
          wrong.push([name, value, beside.innerHTML, text]);
        editor.cleanup();
      }
    } finally {
      beside.remove();
    }
    expect(wrong).toEqual([]);
  },
);
