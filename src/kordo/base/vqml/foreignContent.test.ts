import { expect, test } from 'vitest';
import { regularElements } from './foreignContent';

const cell = (content: string) => `<table><tbody><tr><td>${content}</td></tr></tbody></table>`;

test.each([
  ['code', '<pre>a\nb</pre>', '<div style="--vq-codeblock:true;">a\nb</div>'],
  [
    'code in an item',
    '<ul><li>a<pre>b</pre>c</li></ul>',
    '<ul><li><div>a</div><pre>b</pre><div>c</div></li></ul>',
  ],
  ['a quote', '<blockquote>a</blockquote>', '<div style="--vq-blockquote:true;"><p>a</p></div>'],
  ['a rule in a cell', cell('a<div>b<hr></div>'), cell('<div>a</div><div>b</div>')],
  ['a heading in a cell', cell('<h1>a</h1>b'), cell('<p>a</p><div>b</div>')],
  [
    'a table in a cell',
    cell('a<table><caption>b</caption><tr><td>c</td><td>d</td></tr></table>e'),
    cell('<div>a</div><div>b</div><div>c</div><div>d</div><div>e</div>'),
  ],
])('%s from elsewhere becomes regular with all its text', (_, markup, expected) => {
  expect(regularElements(markup, false).innerHTML).toBe(expected);
});
