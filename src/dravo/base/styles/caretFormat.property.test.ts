/*
 * Plays random sequences of commands, typed letters and keys on random notes in one real editor.
 * `looks` reads how each letter is displayed, and every step is judged by comparing that list
 * before and after it. Choices pile up in `chosen` until a letter is typed, which must show them.
 * At the end of each run everything is undone, and the saved note must be what it was at the
 * start.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { savedContent, startEditor } from '../../shell/testing/startEditor';
import { textsIn } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';

let editor: Editor;
afterEach(() => editor?.cleanup());

/** Each letter's looks, in the order of the note; letters of the same kind may come several times. */
const looks = () =>
  textsIn(editor.field).flatMap(({ data, parentElement }) => {
    // A text node has no computed style, so its parent is asked.
    const { fontWeight, fontStyle, fontSize, color } = getComputedStyle(parentElement!);
    // Text decoration isn't inherited: in `<u><b>x</b></u>` the `b` itself reports none. So the
    // lines of all elements up to the field are gathered.
    let lines = '';
    for (let at = parentElement!; at !== editor.field; at = at.parentElement!)
      lines += getComputedStyle(at).textDecorationLine;
    const look = {
      bold: Number(fontWeight) > 500,
      italic: fontStyle === 'italic',
      underline: lines.includes('underline'),
      fontsize: fontSize,
      forecolor: color,
    };
    // Zero-width spaces are dropped, so a caret holder in the page never counts as a letter.
    return [...data.replaceAll('\u200b', '')].map(letter => ({ letter, ...look }));
  });

/**
 * The third entry is the value as the computed style reports it. Formats without one are toggles.
 */
const formats = [
  ['bold'],
  ['italic'],
  ['underline'],
  ['fontsize', '30', '30px'],
  ['forecolor', '#ff0000', 'rgb(255, 0, 0)'],
] as const;
const moves = [
  'indent',
  'outdent',
  'justifycenter',
  'justifyleft',
  'insertunorderedlist',
  'insertorderedlist',
];

/**
 * `letter` stands twice to come as often as Backspace and Enter together.
 */
const step = fc.oneof(
  fc.constantFrom(...formats),
  fc.constantFrom(...moves.map(name => [name] as const)),
  fc.constantFrom('letter', 'letter', 'Backspace', 'Enter'),
);
const line = fc.constantFrom(
  '<div>ab<b>cd</b>ef</div>',
  '<div><br /></div>',
  '<h1>ab</h1>',
  '<ul><li><div>ab<i>cd</i></div></li><li><div><span style="color: rgb(0, 0, 200);">ef</span></div></li></ul>',
  '<table><tr><td><div>ab</div></td><td><div><u>cd</u></div></td></tr></table>',
  '<div><span style="font-size: 20px; font-weight: bold;">abcd</span></div>',
);

test('a letter has what was chosen for it, whatever moved its line meanwhile, and no other letter changes', {
  timeout: 120_000,
}, async () => {
  editor = await startEditor();
  await fc.assert(
    fc.asyncProperty(
      fc.array(line, { minLength: 1, maxLength: 3 }),
      fc.nat(50),
      fc.array(step, { minLength: 1, maxLength: 8 }),
      async (lines, place, steps) => {
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${lines.join('')}</vq-note>` });
        editor.field.focus();
        const texts = textsIn(editor.field);
        // Any number fits any note: with three texts of two letters, 50 picks the last text (50 %
        // 3 = 2) and the offset behind its last letter (50 % 3 = 2). Without texts the index is 0
        // and finds nothing.
        const text = texts[place % (texts.length || 1)];
        if (text) document.getSelection()!.collapse(text, place % (text.length + 1));
        else editor.selection.placeCursorAtStart();
        const original = savedContent(editor);
        let chosen: Record<string, unknown> = {};
        for (const each of steps) {
          const before = looks();
          // The first Backspace at a table only selects it.
          if (!document.getSelection()!.isCollapsed) break;
          if (each === 'letter') {
            document.execCommand('insertText', false, 'X');
            const after = looks();
            // Past the end of `before` the comparison is with undefined, so a letter added at the
            // very end is found too. Beside an equal X the first difference lies at the end of the
            // run, which makes no odds, as equal entries are interchangeable.
            const at = after.findIndex((now, index) => JSON.stringify(now) !== JSON.stringify(before[index]));
            const written = after.find(({ letter }, index) => letter === 'X' && (index >= at || at < 0))!;
            expect(written, 'the letter').toMatchObject(chosen);
            expect(after.map(({ letter }) => letter).join('')).toHaveLength(before.length + 1);
            const rest = [...after];
            rest.splice(after.indexOf(written), 1);
            expect(rest).toEqual(before);
            // The letter has used up the choice. Backspace and Enter don't clear it, so it has to
            // outlast them.
            chosen = {};
          } else if (typeof each === 'string') {
            const key = new KeyboardEvent('keydown', {
              key: each,
              keyCode: each === 'Enter' ? 13 : 8,
              bubbles: true,
              cancelable: true,
            });
            // A scripted key event has no default action in the browser. Unless the editor cancels
            // it, the command does what the key would have done.
            if (editor.field.dispatchEvent(key))
              document.execCommand(each === 'Enter' ? 'insertParagraph' : 'delete');
          } else {
            const [name, value, look] = each;
            // Asked before the command runs, since a toggle must turn this answer round: where
            // bold is on, the next letter is expected without it.
            const isOn = editor.queryCommandState(name);
            editor.execCommand(name, value, undefined, true);
            if (!moves.includes(name)) chosen[name] = look ?? !isOn;
            expect(looks().map(({ letter }) => letter)).toEqual(before.map(({ letter }) => letter));
            expect(looks()).toEqual(before);
          }
        }
        // Runs until `undo` answers with something falsy, also after a sequence that was broken
        // off early.
        while (editor.execCommand('undo'));
        expect(savedContent(editor)).toBe(original);
      },
    ),
    { numRuns: 30 },
  );
});
