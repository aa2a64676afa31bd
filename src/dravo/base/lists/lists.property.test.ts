/*
 * Tests lists with random and paired input: commands in a running editor, then normalizeDom on
 * foreign markup and on neighbouring lists. The first test writes random blocks, selects some
 * texts and runs up to four commands. What should come out is worked out before each command and
 * compared after it, and at the end everything is undone. The editor is kept in module state so
 * that the hook can clean it up even when a test fails.
 */
import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { block, write } from '../../shell/testing/randomNote';
import { savedContent, startEditor } from '../../shell/testing/startEditor';
import { isList } from '../dom/nodeKinds';
import { closest, textsIn } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { normalizeDom } from '../normalize/normalizeDom';

let editor: Editor;
afterEach(() => editor?.cleanup());

const kinds = { insertunorderedlist: 'ul', insertorderedlist: 'ol' } as Record<string, string>;
const commands = [...Object.keys(kinds), 'indent', 'outdent', 'inserttodo'];

test('commands for lists keep all text in its order, treat all selected lines alike, and can be taken back', {
  timeout: 120_000,
}, async () => {
  editor = await startEditor();
  await fc.assert(
    fc.asyncProperty(
      fc.array(block, { minLength: 1, maxLength: 3 }),
      fc.nat(50),
      fc.nat(8),
      fc.array(fc.constantFrom(...commands), { minLength: 1, maxLength: 4 }),
      async (blocks, from, length, steps) => {
        editor.execCommand('content', { type: 'vqml', content: `<vq-note>${write(blocks)}</vq-note>` });
        const texts = () => textsIn(editor.field).filter(({ data }) => data.trim());
        const letters = () =>
          texts()
            .map(({ data }) => data.trim())
            .join('');
        const all = letters();
        // An index into the letters serves as an index into the texts, so each text must hold a
        // single letter. With 5 letters, from 12 and length 8, the selection runs from index 2 to
        // index 4.
        const first = texts()[from % all.length];
        const last = texts()[Math.min((from % all.length) + length, all.length - 1)];
        const selected = all.slice(from % all.length, (from % all.length) + length + 1);
        // With length 0 both ends are the start of the same text, which makes a caret.
        document.getSelection()!.setBaseAndExtent(first, 0, last, length ? last.length : 0);
        const original = savedContent(editor);
        const itemOf = (text: Text) => closest(text, 'li') ?? text;
        // A list counts as one level and so does a left margin of 40, so a text in a list inside a
        // block with a margin of 40px has depth 2.
        const depthOf = (text: Text) => {
          let depth = 0;
          for (let at = text.parentElement!; at !== editor.field; at = at.parentElement!)
            depth += isList(at) ? 1 : Number.parseFloat(at.style.marginLeft || '0') / 40;
          return depth;
        };
        for (const name of steps) {
          const value = editor.queryCommandValue(name);
          // An item moves as a whole: an unselected line that shares its item with a selected one
          // is expected to move too.
          const moved = new Set(
            texts()
              .filter(({ data }) => selected.includes(data.trim()))
              .map(itemOf),
          );
          const by = { indent: 1, outdent: -1 }[name];
          // Outdenting at depth 0 leaves the depth at 0.
          const wantedDepths = texts().map(text =>
            Math.max(depthOf(text) + (moved.has(itemOf(text)) ? (by ?? 0) : 0), 0),
          );
          if (editor.execCommand(name, undefined, undefined, true) === false) continue;
          expect(letters(), name).toBe(all);
          if (by) expect(texts().map(depthOf), `depths after ${name}`).toEqual(wantedDepths);
          if (!kinds[name]) continue;
          // A command for the kind already reported turns it off: insertunorderedlist after 'ul'
          // must give 'none', after 'ol' it must give 'ul'.
          const wanted = value === kinds[name] ? 'none' : kinds[name];
          expect(editor.queryCommandValue(name), `${name} after ${value}`).toBe(wanted);
        }
        expect(String(getSelection()).replace(/\s/g, '')).toBe(length ? selected : '');
        // Undo runs until it reports nothing more to take back; the note must then equal what was
        // saved before the first step.
        while (editor.execCommand('undo'));
        expect(savedContent(editor)).toBe(original);
      },
    ),
    { numRuns: 40 },
  );
});

const parts = [
  'x',
  '<b>x</b>',
  '<div>x</div>',
  '<ul><li>x</li></ul>',
  '<ol>x<li>x</li>x</ol>',
  '<pre>x</pre>',
];
const part = fc.constantFrom(...parts, '<table><tr><td>x</td></tr></table>', '<br>', ' ');

test('whatever the items of a foreign list hold, its words keep their order', () => {
  const items = fc.array(fc.array(part, { maxLength: 6 }), { minLength: 1, maxLength: 3 });
  fc.assert(
    fc.property(items, fc.constantFrom('ul', 'ol'), (list, kind) => {
      const root = document.createElement('div');
      let letter = 0;
      const markup = `<${kind}>${list.map(item => `<li>${item.join('')}</li>`).join('')}</${kind}>`;
      // Each x becomes a character of its own, so that two exchanged words are noticed. No tag in
      // the parts may contain an x, or it would be replaced as well.
      root.innerHTML = markup.replace(/x/g, () => String.fromCodePoint(0x4e00 + letter++));
      const before = root.textContent.replace(/\s/g, '');
      normalizeDom(root, { externalContent: true });
      expect(root.textContent.replace(/\s/g, '')).toBe(before);
    }),
  );
});

const lists = {
  plain: '<ul><li>x</li></ul>',
  boxes: '<ul><li><vq-todo checked="true"></vq-todo>x</li></ul>',
  squares: '<ul style="list-style-type: square;"><li>x</li></ul>',
  'right to left': '<ul dir="rtl"><li>x</li></ul>',
  numbers: '<ol><li>x</li></ol>',
};

test('lists side by side become one only where nobody can tell them apart', () => {
  for (const [first, one] of Object.entries(lists))
    for (const [second, other] of Object.entries(lists)) {
      const root = document.createElement('div');
      root.innerHTML = one + other;
      normalizeDom(root);
      // Numbered lists stay apart even from their own like, since only ul elements are merged.
      const isOne = first === second && first !== 'numbers';
      expect(root.querySelectorAll('ul, ol').length, `${first}, ${second}`).toBe(isOne ? 1 : 2);
    }
});
