/*
 * Checks how an answer's markdown becomes blocks and then HTML, both for whole texts and for texts
 * that grow. Ids are random at each reading, so the helpers drop them before anything is compared.
 * The reading of a whole text is the yardstick for `GrowingAnswer`, which must give the same
 * blocks at every length and still keep the part objects that didn't change.
 */
import { expect, test } from 'vitest';
import { withBold } from '../gateway/growingText';
import { GrowingAnswer } from './GrowingAnswer';
import { parseAIMarkdownResult } from './parseAIMarkdownResult';
import { renderAIResultHtml } from './renderAIResultHtml';

/** The HTML without what differs at every reading. */
const htmlOf = (text: string, scenarioName = 'write') =>
  renderAIResultHtml(parseAIMarkdownResult(text, { requestId: 'r', scenarioName }))
    .html.replace(/--vq-ai\w+:[^;]*;/g, '')
    .replaceAll(' style=""', '');

test.each([
  ['{color:#FF0000}no{color} {x} {color', '<p><font color="#FF0000">no</font> {x} {color</p>'],
  ['**a `b` c** d', '<p><strong>a <code style="-vq-code:true;">b</code> c</strong> d</p>'],
  ['**注意：**约**5%**的人', '<p><strong>注意：</strong>约<strong>5%</strong>的人</p>'],
  ['\\(x_1 = \\{a\\}\\)', '<p>\\(x_1 = \\{a\\}\\)</p>'],
  ['\\[\nx \\, dx \\\\\ny\n\\]', '<p>\\[<br>x \\, dx \\\\<br>y<br>\\]</p>'],
  // What people have in their notes comes back as it was.
  ['2*3*4 = a*b*c, __init__.py, C:\\_a\\*.txt', '<p>2*3*4 = a*b*c, __init__.py, C:\\_a\\*.txt</p>'],
  ['2026. 3. 14. a\nb\n1. 5. 2026', '<p>2026. 3. 14. a<br>b</p><p>1. 5. 2026</p>'],
  ['一\n\n        二\n\n    He left.', '<p>一</p><p>二</p><p>He left.</p>'],
  ['[Ann]: 好的。\n\n- [1]: No', '<p>[Ann]: 好的。</p><ul><li><p>[1]: No</p></li></ul>'],
  ['[a][1]\n\n[1]: https://b.test', '<p><a href="https://b.test">a</a></p>'],
  ['>5 mg\n> a', '<p>&gt;5 mg</p><blockquote><p>a</p></blockquote>'],
  [
    '> Coming?\nYes (*^_^*)\n__init__.py',
    '<blockquote><p>Coming?</p></blockquote><p>Yes (*^_^*)<br>__init__.py</p>',
  ],
  ['Hi Ann,\nthanks\n--\nBob', '<p>Hi Ann,<br>thanks<br>--<br>Bob</p>'],
  ['It rained.\n---\na\n===', '<p>It rained.</p><hr><h1>a</h1>'],
  ['a {color} *b*', '<p>a {color} <em>b</em></p>'],
  ['```markdown\n# a\n\n**b**\n```', '<h1>a</h1><p><strong>b</strong></p>'],
  ['Here is it:\n```markdown\n- a\n```\nb', '<p>Here is it:</p><ul><li><p>a</p></li></ul><p>b</p>'],
  ['<img src=x onerror=alert(1)>', '<p>&lt;img src=x onerror=alert(1)&gt;</p>'],
  [
    '[a](a.com/%E4%BD%A0) ![](b.png)',
    '<p><a href="http://a.com/你">a</a> <img src="http://b.png" alt="" style="--vq-type:img;"></p>',
  ],
  ['<a@b.test>', '<p><a href="mailto:a@b.test">a@b.test</a></p>'],
  ['[a](javascript:alert(1))', '<p>[a](javascript:alert(1))</p>'],
  [
    '- [x] a\n- [ ] b',
    '<ul style="--vq-todo:true;" todo="true"><li style="--vq-checked:true;" data-checked="true"><p>a</p></li><li><p>b</p></li></ul>',
  ],
  // One can write in an item that the answer leaves empty.
  ['- a\n-', '<ul><li><p>a</p></li><li><p></p></li></ul>'],
  [
    '|a|\n|-:|\n|b<br>c|',
    '<table><thead><tr><th style="text-align:right">a</th></tr></thead><tbody><tr><td style="text-align:right">b<br>c</td></tr></tbody></table>',
  ],
  // Bars in its code part no row, and no cell is gone.
  [
    '|a|b|\n|-|-|\n|`x | y`|z| |\n|c|d|e \\| f|',
    '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td><code style="-vq-code:true;">x | y</code></td><td>z</td></tr><tr><td>c</td><td>d|e | f</td></tr></tbody></table>',
  ],
])('%s', (text, html) => {
  expect(htmlOf(text)).toBe(html);
});

test('a plan is a list of tasks, whatever list the answer wrote', () => {
  expect(htmlOf('1. a', 'todo-list')).toBe('<ul style="--vq-todo:true;" todo="true"><li><p>a</p></li></ul>');
});

test('code knows its language, keeps its text and follows the list it stood in', () => {
  // The `ul` enters the result at its opening token, before the fence inside its first item is
  // met. So the `pre` stands behind the whole list, item b included, and not between the items.
  const blocks = parseAIMarkdownResult('- a\n  ```Python\n  x\n  ```\n- b\n\ntext\n\n    indented');
  expect(blocks.map(({ type }) => type)).toEqual(['ul', 'pre', 'p', 'pre']);
  const { html, text } = renderAIResultHtml(blocks, true);
  // The language is looked up in lower case and written as the table spells it. The quotes are
  // escaped because the JSON stands in a style attribute.
  expect(html).toContain('&quot;lang&quot;:&quot;Python&quot;');
  expect(html).toContain('&quot;lang&quot;:&quot;Plain Text&quot;');
  // Code that already ends with a line break gets no second one, and those at the very end are cut
  // off.
  expect(text).toBe('a\nb\nx\ntext\nindented');
});

/**
 * The target of `[1]` comes near the end, but the quote uses it long before: when it arrives,
 * parts that were settled must be read anew. The emoji is two units long, so one of the prefixes
 * below ends in its middle.
 */
const sample = `# Title

A *first* line
and | one
--|--
x | 1

- a
- b

  more of b
*c* goes on
1. one
   1. two

> said [there][1]
so

\`\`\`js
let x = 1;

let y;
\`\`\`
Setext
---
[1]: http://a.com/b

The [end][1] 😀 of \`const { color } = props\``;

test('an answer reads the same however it arrives, and only its end is read again', () => {
  // Returning undefined leaves a key out of the JSON, so only the random ids are ignored.
  const plain = (blocks: unknown) =>
    JSON.stringify(blocks, (name, value) => (/^(id|parentId)$/.test(name) ? undefined : value));
  const growing = new GrowingAnswer();
  for (let end = 1; end <= sample.length; end++) {
    growing.update(sample.slice(0, end));
    expect(plain(growing.blocks)).toBe(plain(parseAIMarkdownResult(sample.slice(0, end))));
  }
  const wrapped = `\`\`\`markdown\n${sample}\n\`\`\`\n`;
  const growingIn = new GrowingAnswer();
  // Running up to nine past the length makes sure that the last slice holds the whole text, as a
  // length of 20 gives 0, 9, 18 and 27.
  for (let end = 0; end < wrapped.length + 9; end += 9) growingIn.update(wrapped.slice(0, end));
  expect(plain(growingIn.blocks)).toBe(plain(growing.blocks));
  const before = growing.parts;
  // Compares the objects themselves, not what they hold: a part that was read again is a new
  // object even when its text is the same.
  const same = growing.update(`${sample} more`).filter((part, i) => part === before[i]);
  // At most three parts at the end may have been made anew.
  expect(same.length).toBeGreaterThan(before.length - 4);
  // What is masked later changes text that was read long ago.
  growing.update(sample.replace('Title', '*****'));
  // The new text no longer starts with the settled one, so everything is read from the beginning.
  expect(growing.blocks[0].contentText).toBe('*****');
});

test('the signs of bold words are never seen while an answer grows', () => {
  const answer =
    'a **b c d** e, 约**5%**的人，运行**`g h`**\n\n- **注意：**请看\n- 2*3 = **six**\n\n# **f g**\n\n|a|**b c**|\n|-|-|\n|**d**|e|\n\nf **g';
  for (let length = 1; length <= answer.length; length++) {
    const html = htmlOf(withBold(answer.slice(0, length)));
    // The only star that may show is the one of `2*3`, which goes first. Its `3` is optional
    // because a prefix can end right behind the star.
    expect(html.replace(/2\*3?/, '').replace(/<[^>]*>/g, '')).not.toContain('*');
  }
  // In code that is still open the stars are text. The `<` begins the closing tag, so it also
  // shows that nothing was added behind `all`.
  expect(htmlOf(withBold('```\ndef f(**all'))).toContain('(**all<');
});
