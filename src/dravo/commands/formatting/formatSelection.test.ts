/*
 * Checks formatting with random notes, random selections and one to three commands in a row. The
 * generators build a note in which no letter occurs twice, so a letter alone identifies its place
 * however the elements around it change. Looks reads from the page what a reader would see of each
 * letter; the test compares that before and after each command, then undoes the steps and compares
 * the saved content.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

/** How each letter looks to a reader. The letters of a note all differ. */
function looks(): Record<string, Record<string, unknown>> {
  const letters = textsIn(editor.field).flatMap(({ data, parentElement }) => {
    const { fontWeight, fontStyle, fontFamily, fontSize, color, textAlign } = getComputedStyle(
      parentElement!,
    );
    // Lines, shifts and grounds aren't inherited in the computed style, so they are gathered from
    // the ancestors up to the field.
    let lines = '';
    let ground = '';
    for (let at = parentElement!; at !== editor.field; at = at.parentElement!) {
      const { textDecorationLine, verticalAlign, backgroundColor } = getComputedStyle(at);
      // A link's own line is none of its text's.
      if (!at.matches('a') || at.style.textDecoration) lines += textDecorationLine;
      if (!at.matches('td')) lines += verticalAlign;
      // The innermost ground that isn't transparent wins, as it covers those further out.
      ground ||= backgroundColor === 'rgba(0, 0, 0, 0)' ? '' : backgroundColor;
    }
    // The styles were joined from the inside out, so the first match is the innermost shift: text
    // in a sub within a sup counts as lowered.
    const raised = /sub|super/.exec(lines)?.[0];
    const look = {
      bold: Number(fontWeight) > 500,
      italic: fontStyle === 'italic',
      underline: lines.includes('underline'),
      strikethrough: lines.includes('line-through'),
      subscript: raised === 'sub',
      superscript: raised === 'super',
      highlight: ground === 'rgb(255, 250, 165)',
      fontname: fontFamily,
      fontsize: raised ? 'raised' : fontSize,
      forecolor: color,
      isLink: parentElement!.closest('a') !== null,
      align: textAlign.replace('start', 'left'),
    };
    return [...data.trim()].map(letter => [letter, look]);
  });
  // Keys that aren't integers keep the order in which they were added, so the keys of the result
  // follow the order of the note.
  return Object.fromEntries(letters);
}

/**
 * Where no look is given the command is a toggle, and selected letters are expected to take the
 * opposite of the state that was told before it. With a look, they must take exactly that.
 */
const commands: [name: string, value?: string, look?: string][] = [
  ['bold'],
  ['italic'],
  ['underline'],
  ['strikethrough'],
  ['subscript'],
  ['superscript'],
  ['highlight'],
  ['fontname', 'Georgia', 'Georgia'],
  ['fontsize', '30', '30px'],
  ['forecolor', '#ff0000', 'rgb(255, 0, 0)'],
];

const wrappers = [
  '<b>',
  '<i>',
  '<u>',
  '<strike>',
  '<sup>',
  '<sub>',
  '<span style="color: rgb(0, 0, 200);">',
  '<span style="font-size: 20px; font-weight: bold;">',
  '<span style="background-color: rgb(255, 250, 165);">',
  '<span style="text-decoration: underline line-through;">',
  '<a href="https://e.org/">',
];
/**
 * The closing tag for an opening one: a span with a style gives a bare closing span.
 */
const end = (tag: string) => tag.replace(/^<(\w+).*$/, '</$1>');

/** A line as a row of letters, each run of them in some wrappers. */
const line = fc.array(fc.tuple(fc.integer({ min: 1, max: 4 }), fc.subarray(wrappers, { maxLength: 3 })), {
  minLength: 1,
  maxLength: 3,
});
const kinds = ['<div>', '<h1>', '<div style="text-align: right;">', '<ul><li><div>', '<table><tr><td><div>'];

const note = fc
  .array(fc.tuple(fc.constantFrom(...kinds), line), { minLength: 1, maxLength: 4 })
  .map(blocks => {
    // Counting starts anew for each note. Four blocks of three runs of four letters make 48 at
    // most, each with its own code point.
    let letter = 0;
    const next = () => String.fromCodePoint(0x4e00 + letter++);
    return blocks
      .map(([kind, runs]) => {
        const text = runs
          .map(
            ([length, around]) =>
              around.join('') + Array.from({ length }, next).join('') + around.map(end).reverse().join(''),
          )
          .join('');
        // A kind can open several elements; their ends are reversed so that the innermost closes
        // first.
        const tags = kind.match(/<[^>]*>/g)!;
        return kind + text + tags.map(end).reverse().join('');
      })
      .join('');
  });

test('a format changes what is selected, in that alone, and can be taken back', {
  timeout: 120_000,
}, async () => {
  editor = await startEditor();
  await fc.assert(
    fc.asyncProperty(
      note,
      fc.nat(100),
      fc.nat(100),
      fc.array(fc.constantFrom(...commands), { minLength: 1, maxLength: 3 }),
      (content, from, length, steps) => {
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });
        const letters = Object.keys(looks());
        // One to eight letters, fewer where the note ends. With 12 letters, from 50 and length 10:
        // the start is 50 % 12 = 2, the end 2 + 1 + 10 % 8 = 5, which selects three letters.
        const selected = letters.slice(from % letters.length, (from % letters.length) + 1 + (length % 8));
        const point = (letter: string): [Text, number] => {
          const text = textsIn(editor.field).find(({ data }) => data.includes(letter))!;
          return [text, text.data.indexOf(letter)];
        };
        const [last, at] = point(selected.at(-1)!);
        document.getSelection()!.setBaseAndExtent(...point(selected[0]), last, at + 1);
        // Taken after loading, so that what loading itself rewrites doesn't count as a change.
        const original = savedContent(editor);
        for (const [name, value, look] of steps) {
          const before = looks();
          const isOn = editor.queryCommandState(name);
          if (look === undefined && !selected.some(letter => before[letter].isLink))
            expect(isOn, name).toBe(selected.every(letter => before[letter][name] === true));
          editor.execCommand(name, value, undefined, true);
          const after = looks();
          // No letter may be lost, doubled or moved.
          expect(Object.keys(after).join('')).toBe(letters.join(''));
          for (const letter of letters) {
            const expected = { ...before[letter] };
            // A link has a line anyway, and the toolbar speaks of the text around it.
            const isUnderlined =
              name === 'underline' && (before[letter].isLink || before[selected[0]].isLink);
            if (selected.includes(letter))
              expected[name] = isUnderlined ? after[letter][name] : (look ?? !isOn);
            // Raised text is smaller, and can't be lowered as well.
            const isOpen = (key: string) =>
              name.endsWith('script')
                ? key !== name && /script|fontsize/.test(key)
                : key === 'fontsize' && after[letter].fontsize === 'raised';
            for (const key of Object.keys(expected)) {
              if (isOpen(key)) continue;
              expect(after[letter][key], `${name}: ${key} of ${letter}`).toEqual(expected[key]);
            }
          }
          // The selection must stay on the same letters, since the next step relies on it. Line
          // breaks between blocks are left out of the comparison.
          expect(String(getSelection()).replace(/\s/g, '')).toBe(selected.join(''));
        }
        for (const _ of steps) editor.execCommand('undo');
        expect(savedContent(editor)).toBe(original);
      },
    ),
    { numRuns: 40 },
  );
});
