import { afterEach, expect, test } from 'vitest';
import { textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { selectMarked } from '../../content/testing/selectMarked';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());

const all = 'font-weight: bold; font-style: italic; text-decoration: underline line-through; color: blue;';
const note = (filler: number) =>
  `<div><span style="${all}">ab‹cd</span>e</div><h1>f</h1><div><br /></div>` +
  `<div style="text-align: right;"><b>g<i>h</i></b><sub>i</sub><sup>j</sup><font face="Courier">k</font></div>` +
  '<div>x</div>'.repeat(filler) +
  '<ul><li><div><vq-todo />l<u>m</u></div></li></ul><table><tr><td><div>n</div></td></tr></table>' +
  '<div><strike><b>o›p</b></strike>q</div><div>r</div>';

/** How each letter looks to a reader. */
function looks(): Record<string, string> {
  const letters = textsIn(editor.field).flatMap(({ data, parentElement }) => {
    const { fontWeight, fontStyle, fontFamily, fontSize, color, textAlign } = getComputedStyle(
      parentElement!,
    );
    let lines = '';
    for (let at = parentElement!; at !== editor.field; at = at.parentElement!)
      lines += getComputedStyle(at).textDecorationLine + getComputedStyle(at).verticalAlign;
    const marks = ['underline', 'line-through', 'sub', 'super'].filter(mark => lines.includes(mark));
    const size = marks.some(mark => mark.startsWith('su')) ? '' : fontSize;
    const look = [
      Number(fontWeight) > 500,
      fontStyle,
      fontFamily,
      size,
      color,
      textAlign.replace('start', 'left'),
      marks,
    ];
    return [...data].map(letter => [letter, look.join()]);
  });
  return Object.fromEntries(letters);
}

test.each([
  ['bold'],
  ['italic'],
  ['subscript'],
  ['superscript'],
  ['fontname', 'Georgia'],
  ['fontsize', '30'],
  ['forecolor', '#ff0000'],
  ['justifycenter'],
  ['justifyleft'],
])('%s, given twice, makes a long selection look as the browser makes a short one', async (name, value?) => {
  const outcomes = [];
  for (const filler of [1, 120]) {
    editor?.cleanup();
    editor = await startEditor(`<vq-note>${note(filler)}</vq-note>`);
    selectMarked(editor);
    const before = savedContent(editor);
    const step = () => {
      editor.execCommand(name, value, undefined, true);
      return [looks(), editor.queryCommandValue(name), String(getSelection()).replace(/[\sx]/g, '')];
    };
    outcomes.push([step(), step()]);
    editor.execCommand('undo');
    editor.execCommand('undo');
    expect(savedContent(editor)).toBe(before);
  }
  expect(outcomes[1]).toEqual(outcomes[0]);
});

test.each([
  ['underline', 'underline', 'line-through'],
  ['strikethrough', 'line-through', 'underline'],
])('%s comes and goes, and leaves the other line where it is', async (name, line, other) => {
  editor = await startEditor(`<vq-note>${note(1)}</vq-note>`);
  selectMarked(editor);
  const having = (mark: string) =>
    Object.entries(looks())
      .flatMap(([letter, look]) => (look.includes(mark) ? letter : []))
      .join('');
  const untouched = having(other);
  const outside = having(line).replace(/[c-o]/g, '');
  editor.execCommand(name, undefined, undefined, true);
  expect([having(line).replace(/p/, ''), having(other)]).toEqual(['abcdefghijkxlmno', untouched]);
  editor.execCommand(name, undefined, undefined, true);
  expect([having(line), having(other)]).toEqual([outside, untouched]);
});
