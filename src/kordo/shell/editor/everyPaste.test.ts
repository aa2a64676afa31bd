/**
 * What each kind of content becomes that is pasted into each kind of place, as it stands in `everyPaste.txt`. Where a
 * change is meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { expect, test } from 'vitest';
import { describeChange, describeState } from '../testing/describeChange';
import { showMarkup, testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

/** "|" stands for the caret, two for the ends of a selection. */
const notes = [
  '<div>|</div>',
  '<div>a<b>b|c</b>d</div>',
  '<div>a|b</div><div>c|d</div>',
  '<h2>a|b</h2>',
  '<ul><li>a|b</li><li>c</li></ul>',
  '<ul><li>|a</li></ul><div>|b</div>',
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">a|</li></ul>',
  '<div style="--vq-blockquote:true"><p>a|b</p></div>',
  '<div style="--vq-callout:true"><p>a|b</p></div>',
  '<div style="--vq-codeblock:true;">a|b</div>',
  '<table><tr><td>a|b</td><td>c</td></tr></table>',
  '<table><tr><td><ul><li>a|b</li></ul></td><td>c</td></tr></table>',
];

const html = [
  'x',
  'x<p>y</p>z',
  '<p>x</p><p>y</p>',
  '<p>x <i>y</i> <span style="color:red;font-size:30px">z</span></p>',
  '<p><a href="http://a.test/">x</a></p>',
  '<h3>x</h3><p>y</p>',
  '<ul><li>x</li><ul><li>y</li></ul></ul>',
  '<ol><li><p>x</p><p>y</p></li></ol><p>z</p>',
  '<ul data-todo="true"><li data-checked="true">x</li><li data-checked="false">y</li></ul>',
  '<ul><li><span data-vq-todo="true">[x]</span>x</li><li><span data-vq-todo="true">[]</span>y</li></ul>',
  '<blockquote><p>x</p><h4>y</h4></blockquote>',
  '<pre>x\n  y</pre><p>z</p>',
  '<p>x</p><hr><p>y</p>',
  '<table><tr><td>x</td><td rowspan="2">y</td></tr><tr><td><b>z</b><ul><li>w</li></ul></td></tr></table>',
  '<p>x</p><table><tr><td>y</td></tr></table>',
  '<details><summary>x</summary><p>y</p></details>',
];
const text = [
  'x\n\ny',
  '- x\n  - y\n\nz',
  '> x\n> **y**',
  '```js\nx\n  y\n```\nz',
  '# x\n1. y\n2. z',
  'a | b\n- | -\nx | y',
];

/**
 * Only the first tag gets the attribute. A value without a tag, such as "x", stays as it is.
 */
const own = (value: string) => value.replace(/<(\w+)/, '<$1 data-vq-clipboard="true"');
/**
 * The order matters: each HTML value comes first as from elsewhere, then as own and as plain, and
 * the loop below compares these two with the one before them.
 */
const pastes: [name: string, request: object][] = [
  ...html.flatMap((value): [string, object][] => [
    [value, { values: [{ type: 'text/html', value }] }],
    [`own ${value}`, { values: [{ type: 'text/html', value: own(value) }] }],
    [`plain ${value}`, { values: [{ type: 'text/html', value }], matchStyle: true }],
  ]),
  ...text.map((value): [string, object] => [
    JSON.stringify(value),
    { values: [{ type: 'text/plain', value }] },
  ]),
];

// In one turn: nothing that is fetched or drawn later comes between.
test('what is pasted anywhere becomes what is recorded', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  for (const note of notes) {
    // The closing line gives each note something after the place of the paste, so that changes
    // beyond it show as well.
    const before = describeState(showMarkup(`${note}<div>end</div>`).state);
    lines.push('', before);
    let last = '';
    for (const [name, request] of pastes) {
      // Each paste starts from the note as it was, not from what the last paste has left.
      const view = showMarkup(`${note}<div>end</div>`);
      // The same requests serve all notes, so each paste gets its own copy, and nothing that
      // changes it can reach the next note.
      vq().execCommand('paste', structuredClone(request) as never);
      view.state.doc.check();
      const change = describeChange(before, describeState(view.state));
      // The same as from elsewhere.
      if (!/^(?:own|plain) /.test(name)) last = change;
      else if (change === last) continue;
      lines.push(`  ${name}: ${change}`);
    }
  }
  // Has to be awaited, or the test would end before the record is compared.
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyPaste.txt');
});

test.each([
  ['a check list of which only one item has a box', '<ul><li>a</li><li><input type="checkbox">b</li></ul>'],
  ['a list and a check list', '<ul><li>a</li></ul><ul><li><input type="checkbox">b</li></ul>'],
  ['a check list and a list', '<ul><li><input type="checkbox">a</li></ul><ul><li>b</li></ul>'],
  ['a list and a numbered one', '<ul><li>a</li></ul><ol><li>b</li></ol>'],
])('items below stay what they are when %s is pasted into their list', (_, value) => {
  const lists = ['<ol><li>', '<ul><li>', '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">'];
  const kinds = lists.map(start => {
    // Builds a list of two items of the same sort: `<ol><li>` gives
    // `<ol><li>x|y</li><li>below</li></ol>`. The second item is cut from the start as well, so
    // that a checked one stays checked, and the two letters after the first bracket close the
    // list.
    const view = showMarkup(
      `${start}x|y</li>${start.slice(start.indexOf('<li'))}below</li></${start.slice(1, 3)}>`,
    );
    vq().execCommand('paste', { values: [{ type: 'text/html', value }] } as never);
    let kind = '';
    view.state.doc.descendants(({ text }, pos) => {
      // Counted from the paragraph that holds the text, -1 is its item and -2 the list. If "below"
      // is gone, the kind stays empty and the comparison fails.
      if (text === 'below') kind = view.state.doc.resolve(pos).node(-2).type.name;
    });
    return kind;
  });
  expect(kinds).toEqual(['ol', 'ul', 'todolist']);
});

test.each([
  ['<ul><li>|</li></ul>', 'doc(…)'],
  ['<ol><li>a</li><li>|</li></ol>', 'doc(ol(li(p("a"))), …)'],
  ['<ul><li>a</li><ul><li>|</li></ul></ul>', 'doc(ul(li(p("a")), …))'],
  [
    '<ul><li>a</li><ul><li>b|</li><li>c</li></ul></ul>',
    'doc(ul(li(p("a")), ul(li(p("b"))), …, ul(li(p("c")))))',
  ],
])('a check list that is pasted into %s keeps its boxes and stands on that level', (note, expected) => {
  const view = showMarkup(note);
  const value = '<ul><li><input type="checkbox" checked>x</li><li><input type="checkbox">y</li></ul>';
  vq().execCommand('paste', { values: [{ type: 'text/html', value }] } as never);
  // The pasted list shrinks to "…" only if it is there in one piece as a check list of both items;
  // what is left shows the level on which it stands.
  expect(view.state.doc.toString().replace('todolist(li(p("x")), li(p("y")))', '…')).toBe(expected);
});
