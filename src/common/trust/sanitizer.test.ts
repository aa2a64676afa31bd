/*
 * Compares the exact text that `cleanBoxedMarkup` returns: the first table must come back
 * unchanged, the second lists markup beside what is left of it.
 */
import { expect, test } from 'vitest';
import { cleanBoxedMarkup } from './sanitizer';

test.each([
  '<a href="sms:1">a</a><a href="otherapp://x">b</a>',
  '<p style="position:absolute;left:4px">a<vq-crypt hint="pet: first dog">AAAA</vq-crypt></p>',
  '<svg viewBox="0 0 1 1"><image href="data:image/svg+xml,a"></image><path d="M0 0" style="fill:red"></path></svg>',
  '<video src="vq-resource:1" controls=""></video><math><mi>x</mi></math>',
])('boxed markup keeps %s', markup => expect(cleanBoxedMarkup(markup)).toBe(markup));

// Parsing turns `&#9;` into a tab, so the first row holds a script address split by one. A refused
// attribute leaves its element in place, while `style` goes together with its text.
test.each([
  ['<a href=" java&#9;script:x()">a</a><a href="data:text/html,x">b</a>', '<a>a</a><a>b</a>'],
  ['<vq-media href="javascript:x()" onclick="x()"></vq-media>', '<vq-media></vq-media>'],
  ['<svg><a xlink:href="javascript:x()"></a></svg>', '<svg><a></a></svg>'],
  ['<img src="a" data-url="javascript:x()"><img data-url="a">', '<img src="a"><img data-url="a">'],
  ['<p>a</p><style>p{}</style><iframe src="x"></iframe><embed src="x">', '<p>a</p>'],
  ['<button popovertarget="a">a</button><p id="a" popover>b</p>', '<button>a</button><p id="a">b</p>'],
])('boxed markup is rid of %s', (markup, cleaned) => expect(cleanBoxedMarkup(markup)).toBe(cleaned));
