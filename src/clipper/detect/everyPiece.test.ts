/**
 * What the clean article has of each piece that can stand in it, as it is in `everyPiece.txt`. Where a change is
 * meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { afterEach, expect, test } from 'vitest';
import { queryLib } from '../queryLib/queryLib';
import type { DetectResult } from './DetectComponent';
import { initDetect } from './initDetect';

const words = 'Twice a day the sea leaves the harbour and twice it returns to the boats. ';
const links = (count: number) =>
  Array.from({ length: count }, (_, i) => `<a href="http://a.test/${i}">Ferry ${i}</a> `).join('');
/**
 * A data address carries the image in itself, so the pages need no network.
 */
const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
const picture = (width: number, height: number, more = '') =>
  `<img src="${dot}" alt="tide" title="low" width="${width}" height="${height}" ${more}>`;

/**
 * Each piece yields two lines of the record, in this order, so moving one shows up as a difference
 * too. Among the bare picture sizes 500 by 300 and 200 by 300 are large, 100 by 210 is medium, 150
 * by 120 and 20 by 20 are small, and 1 by 1 is skipped; that way each branch of the size rules is
 * met.
 */
const pieces = [
  'text beside all <b>paragraphs</b> &lt;here&gt; &amp; there',
  ...[
    'h1',
    'h2',
    'h4',
    'b',
    'i',
    'pre',
    'blockquote',
    'section',
    'font',
    'details',
    'button',
    'noscript',
  ].map(name => `<${name} id="a" class="b" onclick="c()">Low water</${name}>`),
  `<p>${words}<a href="http://a.test/" title="t" rel="r">a link</a> and <a href="javascript:x()">one that runs</a></p>`,
  `<b>${words.repeat(30)}</b>`,
  `<h2>${words.repeat(8)}</h2>`,
  '<p></p>',
  '<p>a</p><p> </p><div>b</div><div>four</div><div>fives</div>',
  'a<br>b<hr>c',
  '<ul><li>first tide</li><li><a href="/x">second tide</a></li><li>third</li></ul>',
  '<ol><li>one<ul><li>within it</li></ul></li></ol>',
  '<dl><dt>Ebb</dt><dd>Falling water</dd></dl>',
  '<table><tbody><tr><th colspan="2">Tides</th></tr><tr><td rowspan="2">high</td><td>6</td></tr><tr><td></td></tr></tbody></table>',
  '<table><tbody><tr><td></td><td></td></tr></tbody></table>',
  `<ul>${links(9)}</ul>`,
  `<div>${links(9)}</div>`,
  `<div>${words}${links(2)}</div>`,
  `<div>${words.repeat(6)}${links(9)}</div>`,
  `<div style="float:right">A box about ferries</div>`,
  `<div style="float:left">${words.repeat(6)}</div>`,
  `<div style="float:left"><h3>Ferries</h3><p>${words}</p></div>`,
  `<div style="float:right">${picture(400, 300)}low water</div>`,
  ...['display:none', 'visibility:hidden', 'height:0;overflow:hidden'].map(
    style => `<div style="${style}">What nobody sees here</div>`,
  ),
  ...[
    [500, 300],
    [200, 300],
    [100, 210],
    [150, 120],
    [20, 20],
    [1, 1],
  ].map(([width, height]) => picture(width, height)),
  `<a href="http://a.test/">${picture(500, 300)}</a>`,
  `<a href="http://a.test/">${picture(100, 210)}</a>`,
  `<a href="http://a.test/">${picture(20, 20)}Share</a>`,
  `<ul><li>${picture(20, 20)}Print</li><li>${picture(20, 20)}${words}</li></ul>`,
  `<h3>${picture(20, 20)}Tip</h3><h3>${picture(20, 20)}The whole heading</h3>`,
  `<div>${picture(500, 300)}<p>The harbour at noon</p></div>`,
  `<div>${picture(500, 300)}${links(3)}</div>`,
  '<iframe src="//player.test/youtube.com" width="400" height="300"></iframe>',
  '<iframe src="http://ads.test/a"></iframe>',
  '<embed src="http://player.test/vimeo.com" type="x" width="4">',
  '<object data="http://player.test/vimeo.com"><param name="movie" value="http://player.test/vimeo.com"><param name="b" value="javascript:x()"></object>',
  '<object data="http://a.test/a"><param name="movie" value="http://a.test/a">Film</object>',
  '<video src="http://a.test/a" poster="http://a.test/b" controls="controls">Film of the tide</video>',
  '<luzenta>Its own name</luzenta><span><span>wrapped</span> twice</span>',
];

afterEach(() => {
  document.body.innerHTML = '';
});

/**
 * Gives the article's markup for a page, or 'nothing' when the detection is refused or reports no
 * result. `finished` must have been called by the time `start()` returns, as nothing waits for it.
 */
function article(html: string): string {
  document.body.innerHTML = html;
  let result: DetectResult | undefined;
  const detection = initDetect({
    window,
    queryLib,
    callbacks: {
      finished: found => {
        result = found;
      },
    },
  });
  if (detection) detection.start();
  return result?._html ?? 'nothing';
}

/**
 * The sentence with its trailing blank has to be replaced first: the other way round, blanks would
 * stay between the marks and no run would form. The second pass catches a last sentence whose
 * blank was trimmed. Thirty sentences become `~×30`, while one or two stay as `~` or `~~`.
 */
const short = (html: string) =>
  html
    .replaceAll(words, '~')
    .replaceAll(words.trim(), '~')
    .replace(/~{3,}/g, all => `~×${all.length}`);

test('what the article has of each piece', async () => {
  // Nine sentences on either side give the story enough text to win whatever stands between them,
  // and the closing words mark where the piece begins and ends.
  const [before, after] = ['before', 'after'].map(mark => `<p>${words.repeat(9)}${mark}</p>`);
  const lines = pieces.flatMap(piece => {
    // The link lists around the story stand for a site's menus, so that the article has to be
    // chosen from a page and is not simply all of it.
    const html = article(
      `<ul>${links(20)}</ul><div id="story">${before}${piece}${after}</div><div>${links(9)}</div>`,
    );
    const [start, rest] = html.split('before</p>');
    // The second paragraph must come back unchanged to be found. If it does not, `end` is
    // undefined and the line starts with OTHERWISE and shows more than the piece, so a piece that
    // upsets the choice of the article stands out in the record.
    const [inside, end] = (rest ?? '').split(`<p>${words.repeat(9)}after</p>`);
    return [short(piece), `  ${end === undefined ? `OTHERWISE ${short(start + rest)}` : short(inside)}`];
  });
  // The comparison with the file is asynchronous; without `await` the test could end before a
  // difference is reported.
  await expect(`${lines.join('\n')}\n`).toMatchFileSnapshot('everyPiece.txt');
});
