/*
 * Checks that pasted code comes out with its lines as text, whichever markup carried them, and
 * that other input returns as the same string. Results are parsed once more before their text is
 * compared, so a line break that the parser drops would show.
 */
import { expect, test } from 'vitest';
import { parseInert } from '../../common/dom/inertDocument';
import { transformPastedHTML } from './pastedCode';

const editor = 'font-family: Menlo, Monaco, monospace; white-space: pre;';

test.each([
  ['a page', '<pre>a<br>b\n<b>c</b> &lt;stdio.h&gt;</pre>', 'a\nb\nc <stdio.h>'],
  ['a highlighter', '<pre><div>one</div><div><br></div><div>two</div></pre>', 'one\n\ntwo'],
  [
    'one with its lines further in',
    '<pre><code><div><span>a</span><br></div><div>b</div></code></pre>',
    'a\nb',
  ],
  ['code that begins with an empty line', '<pre>\n\na</pre>', '\na'],
  [
    'a code editor',
    `<meta charset="utf-8"><div style="${editor}"><div><span>a</span></div><br><div>&nbsp; b</div></div>`,
    'a\n\n  b',
  ],
  [
    'the older editor',
    '<div style="--vq-codeblock: true;"><div>a</div><div><br></div><div>b</div></div>',
    'a\n\nb',
  ],
  ['this editor', '<div style="--vq-codeblock:true;">a<br>\nb</div>', 'a\nb'],
])('pasted code keeps its lines from %s', (_, html, expected) => {
  // The last element, since a meta tag may come before the code.
  expect(parseInert(transformPastedHTML(html)).lastElementChild?.textContent).toBe(expected);
});

test('cells stay cells', () => {
  expect(transformPastedHTML('<td><pre>a</pre></td>')).toBe('<td><pre><span>a</span></pre></td>');
});

// The first has no sign of code; the second looks like an editor's copy but has one line. Upper
// case and missing end tags would not survive being written anew.
test.each(['<P class=x>a<BR>b', `<DIV style="${editor}">one line</DIV>`])('%s is left as it came', html => {
  expect(transformPastedHTML(html)).toBe(html);
});
