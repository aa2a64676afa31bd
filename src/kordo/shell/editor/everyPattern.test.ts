/**
 * What each typed pattern makes of each kind of place, as it stands in `everyPattern.txt`. Where a change is meant, `-u`
 * writes the record anew: its difference shows what else it has changed.
 */
import { expect, test } from 'vitest';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { describeChange, describeState } from '../testing/describeChange';
import { showMarkup, testInOpenNote } from '../testing/startPage';

testInOpenNote();

/** "|" stands for the caret. */
const notes = [
  '<div>|</div>',
  '<div>|a <b>b</b></div>',
  '<div>a <b>b</b> |c</div>',
  '<div style="text-align: center;"><i>|a</i></div>',
  '<h2>|a</h2>',
  '<ul><li>a</li><li>|b</li><li>c</li></ul>',
  '<ul><li>a</li></ul><div>|b</div><ol><li>c</li></ol>',
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">|a</li></ul>',
  '<div style="--vq-codeblock:true;">|a</div>',
  '<div style="--vq-callout:true"><p>a</p><p>|b</p></div>',
  '<table><tr><td>|a</td><td>b</td></tr></table>',
  '<div style="--vq-blockquote:true"><p>|a</p><p>b</p></div>',
  '<div><vq-todo checked="true"/>|a</div>',
];

const patterns = [
  ...['```', '````', '>', '#', '###', '---', '===', '[][]', '[][]x3', '$$x$$', '![x](http://y.test/z.png)'],
  ...['1.', '3)', '-', '*', '[]', '[x]', '`x`', '**x**', '*x*', '***x***', '~~x~~', '==x==', '~x~', '^x^'],
  ...['[x](http://y.test/)', 'http://y.test/x.', 'x@y.test', ':)', '5 * 3 *', '**x', '/'],
];

function press(key: string, keyCode: number): boolean {
  const event = new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true });
  return getEditorInstance()!.view.dom.dispatchEvent(event);
}

function type(letter: string): void {
  const { view } = getEditorInstance()!;
  if (!press(letter, letter === ' ' ? 32 : 0)) return;
  const { from, to } = view.state.selection;
  const usual = () => view.state.tr.insertText(letter, from, to);
  if (!view.someProp('handleTextInput', take => take(view, from, to, letter, usual))) view.dispatch(usual());
}

// In one turn: nothing that is fetched or drawn later comes between.
test('each typed pattern does as recorded, and Backspace brings back what was typed', {
  timeout: 600_000,
}, async () => {
  const lines: string[] = [];
  const kept: string[] = [];
  for (const [i, note] of notes.entries()) {
    lines.push('', describeState(showMarkup(note).state));
    // A line's end, which they take alike, in some places.
    for (const pattern of patterns)
      for (const end of i % 4 ? [' '] : [' ', 'Enter']) {
        const view = showMarkup(note);
        for (const letter of pattern) type(letter);
        const before = view.state;
        const typed = describeState(before);
        if (end === ' ') type(' ');
        else press('Enter', 13);
        view.state.doc.check();
        const after = describeState(view.state);
        const plain = before.apply(before.tr.insertText(' '));
        if (end === ' ' && view.state.doc.eq(plain.doc)) continue;
        lines.push(`  ${pattern}${end}: ${describeChange(typed, after)}`);
        if (end !== ' ') continue;
        press('Backspace', 8);
        // A rule comes in the place of the blank.
        if (!view.state.doc.eq(plain.doc) && !view.state.doc.eq(before.doc))
          kept.push(
            `${pattern} in ${note}: ${describeChange(describeState(plain), describeState(view.state))}`,
          );
      }
  }
  expect(kept).toEqual([]);
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyPattern.txt');
});
