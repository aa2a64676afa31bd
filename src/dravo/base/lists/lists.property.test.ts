import fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { savedContent, startEditor } from '../../shell/testing/startEditor';
import { textsIn } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';

let editor: Editor;
afterEach(() => editor?.cleanup());

type Item = { lines: number; below: List | null };
type List = { kind: 'ul' | 'ol'; items: Item[] };

const list = (depth: number): fc.Arbitrary<List> =>
  fc.record({
    kind: fc.constantFrom('ul', 'ol'),
    items: fc.array(
      fc.record({
        lines: fc.constantFrom(1, 1, 1, 2),
        below: depth ? fc.option(list(depth - 1), { freq: 2 }) : fc.constant(null),
      }),
      { minLength: 1, maxLength: 3 },
    ),
  });
const block = fc.oneof(list(2), fc.constantFrom('line', 'heading', 'cells'));

function write(blocks: (List | string)[]): string {
  let letter = 0;
  const next = () => String.fromCodePoint(0x4e00 + letter++);
  const writeList = ({ kind, items }: List): string =>
    `<${kind}>${items
      .map(({ lines, below }) => {
        const content = Array.from({ length: lines }, () => `<div>${next()}</div>`).join('');
        return `<li>${content}</li>${below ? writeList(below) : ''}`;
      })
      .join('')}</${kind}>`;
  return blocks
    .map(each => {
      if (typeof each === 'object') return writeList(each);
      if (each === 'cells')
        return `<table><tr><td><div>${next()}</div></td><td><div>${next()}</div></td></tr></table>`;
      return each === 'line' ? `<div>${next()}</div>` : `<h2>${next()}</h2>`;
    })
    .join('');
}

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
        const first = texts()[from % all.length];
        const last = texts()[Math.min((from % all.length) + length, all.length - 1)];
        const selected = all.slice(from % all.length, (from % all.length) + length + 1);
        document.getSelection()!.setBaseAndExtent(first, 0, last, length ? last.length : 0);
        const original = savedContent(editor);
        for (const name of steps) {
          const value = editor.queryCommandValue(name);
          if (editor.execCommand(name, undefined, undefined, true) === false) continue;
          expect(letters(), name).toBe(all);
          if (!kinds[name]) continue;
          const wanted = value === kinds[name] ? 'none' : kinds[name];
          expect(editor.queryCommandValue(name), `${name} after ${value}`).toBe(wanted);
        }
        expect(String(getSelection()).replace(/\s/g, '')).toBe(length ? selected : '');
        while (editor.execCommand('undo'));
        expect(savedContent(editor)).toBe(original);
      },
    ),
    { numRuns: 40 },
  );
});
