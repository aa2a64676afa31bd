/*
 * Builds random notes from a few kinds of block, selects a random stretch of text and deletes it
 * or types over it. What a reader sees must then be the old text without that stretch, with a
 * typed letter in the gap, and undoing must bring back the saved content. As the letters are all
 * different, a position in the visible text leads to exactly one text node.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { closest, textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

/** "?" stands for a letter of its own. */
const blocks = [
  '<div>?? ??</div>',
  '<div>?<b>? ?</b> ?</div>',
  '<div><a href="https://e.org/">??</a> ?</div>',
  '<h2>??</h2>',
  '<ul><li><div>??</div></li><li><div>? ?</div></li></ul>',
  '<ol><li><div>?</div></li><ul><li><div>??</div></li></ul></ol>',
  '<div style="-vq-codeblock: true;"><div>??</div><div>?</div></div>',
  '<blockquote><div>??</div><div>?</div></blockquote>',
  '<table><tr><td><div>??</div></td><td><div>?</div></td></tr></table>',
  '<hr />',
  '<div><br /></div>',
  '<div><vq-todo />??</div>',
];

const texts = () => textsIn(editor.field).filter(({ data }) => data.trim());
/** A note that ends in a list or a table gets a last line a moment later. */
const saved = () => savedContent(editor).replace(/<div><br \/><\/div>$/, '');
/** With the blanks that a reader sees. */
const shown = () =>
  // biome-ignore lint/performance/useDomNodeTextContent: a blank that doesn't show counts as lost.
  editor.field.innerText.replace(/[\n\t\u200b]/g, '').replaceAll('\u00a0', ' ');

test.each(['delete', 'Backspace', 'letter'])(
  'after %s over a random selection all other text is there, in its order, and a letter goes where that was',
  { timeout: 120_000 },
  async how => {
    editor = await startEditor();
    await fc.assert(
      fc.asyncProperty(
        fc.array(fc.constantFrom(...blocks), { minLength: 1, maxLength: 5 }),
        fc.nat(60),
        fc.nat(10),
        async (chosen, from, length) => {
          // Starts at zero in each run, so "?? ??" becomes four different characters, counted up
          // from code point 0x4e00.
          let count = 0;
          const content = chosen.join('').replaceAll('?', () => String.fromCodePoint(0x4e00 + count++));
          editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });
          const all = shown();
          // Notes of nothing but rules and empty lines have no letter to select; such runs are
          // discarded.
          fc.pre(all.length > 0);
          const letters = all.replaceAll(' ', '');
          // Both ends fall on letters, never on blanks. With 5 letters, from 7 and length 10, the
          // start is letter 7 % 5 = 2 and the end is capped at the last one, 4.
          const start = all.indexOf(letters[from % letters.length]);
          const end = all.indexOf(letters[Math.min((from % letters.length) + length, letters.length - 1)]);
          const point = (at: number): [Text, number] => {
            const text = texts().find(({ data }) => data.includes(all[at]))!;
            return [text, text.data.indexOf(all[at])];
          };
          const [[first, offset], [last, at]] = [point(start), point(end)];
          // Cells are selected as wholes.
          const cells = [first, last].map(text => closest(text, 'td'));
          fc.pre(cells[0] === cells[1]);
          editor.field.focus();
          // The end letter belongs to the selection, hence the + 1 here and in the slices below.
          document.getSelection()!.setBaseAndExtent(first, offset, last, at + 1);
          const original = saved();
          if (how === 'delete') editor.execCommand('delete', 'selection', undefined, true);
          else if (how === 'Backspace') await userEvent.keyboard('{Backspace}');
          if (how !== 'letter') expect(shown()).toBe(all.slice(0, start) + all.slice(end + 1));
          await userEvent.keyboard('X');
          expect(shown()).toBe(`${all.slice(0, start)}X${all.slice(end + 1)}`);
          // Repeats until undo reports that nothing is left, so the number of steps doesn't
          // matter, only that they end at the loaded content.
          while (editor.execCommand('undo'));
          expect(saved()).toBe(original);
        },
      ),
      { numRuns: 30 },
    );
  },
);
