/**
 * What becomes of each piece of a page: its clip without and with styles, and the note of the latter, as they stand
 * in `everyClip.txt`. Where a change is meant, `-u` writes the record anew: its difference shows what else it has
 * changed.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { clipperWindow } from '../../../src/clipper/page/clipperWindow';
import { HtmlSerializer } from '../../../src/clipper/serializer/HtmlSerializer';
import { noteMarkup, readClip, takeTitle } from './noteMarkup';

// The stub does nothing with what it is given, so no message leaves the test. It is set anew
// before each test.
beforeEach(() => {
  clipperWindow.Browser = { addMessageHandlers() {}, sendToExtension() {} };
});
// The first test fills the live document, so its pieces must not stay there for the next one.
afterEach(() => {
  document.body.innerHTML = '';
});

/**
 * The picture lies in its own address and needs no network. The same string serves below to tell
 * this picture from others and to shorten the record.
 */
const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';
/**
 * Both sides decide: 60 by 60 is a picture that `noteMarkup` asks its callback for, while 9 by 9
 * is under 24 and leaves only its alt text in the line.
 */
const picture = (size = 60, alt = 'sea') =>
  `<img src="${dot}" alt="${alt}" width="${size}" height="${size}">`;

/**
 * Each piece gives four lines of the record, in this order. A piece has to close what it opens,
 * since a stray `</div>` would shift the ones behind it against their numbers.
 */
const pieces = [
  'one<p>two</p>three <!-- four --> five<br>six<br><br>',
  '<p>one <b> two</b><i>three </i>four<u><s>five</s></u> <b></b>six<b> </b>seven</p>',
  ...[
    'strong',
    'em',
    'cite',
    'q',
    'ins',
    'strike',
    'del',
    'code',
    'kbd',
    'tt',
    'samp',
    'sub',
    'sup',
    'mark',
    'small',
  ].map(name => `<p>one <${name}>two</${name}> three</p>`),
  '<p>a &lt;b&gt; &amp; "c"</p>',
  '<p style="font-weight:700">one</p><p><span style="font-weight:600">two</span><span style="font-style:italic">three</span> 12<span style="vertical-align:super">99</span></p>',
  '<strong><p>one <i>two</i></p></strong><div style="font-weight:bold">three: <i style="font-weight:400">four</i> five<ul><li>six</li></ul></div>',
  '<b style="display:flex">one</b>two<a style="display:block" href="http://b.test/">three</a>',
  '<ul style="font-weight:bold"><li><span style="position:absolute">1.</span>one</li></ul><i><b style="display:block">two</b><code>three</code></i>',
  '<div style="display:flex"><a style="display:block" href="http://b.test/">one</a><i style="display:block;margin-left:9px">two</i></div>',
  '<p style="text-align:center">one</p><div style="text-align:right"><p>two</p><p style="text-align:left">three</p></div>four',
  '<p style="white-space:pre">  one\n\ttwo   three</p><p style="white-space:pre-line">  one\n  two</p>',
  '<h1>one <b>two</b></h1><h2><div>three</div><div>four</div></h2><h3>five<ul><li>six</li></ul></h3><h4></h4>',
  '<ul><li>one</li><li>two<ul><li>three</li></ul>four</li><li></li><li><p>five</p><p>six</p></li>seven</ul>',
  `<ol start="3"><li>one</li><li>two${picture()}three</li><li>four</li></ol>`,
  '<ol><ol><li>one</li></ol><li value="7">two</li></ol><ul><div>three</div></ul>',
  '<dl><dt>one</dt><dd>two</dd></dl><address>three</address><center>four</center>',
  '<blockquote>one<p>two</p></blockquote><blockquote><h3>three</h3>four</blockquote><blockquote></blockquote>',
  `<pre>\none  two\n  three<br>four<div>five</div>six${picture()}</pre><pre> </pre>`,
  '<hr>one<hr>',
  '<table><caption>one</caption><tr><th>two</th><th colspan="2">three</th></tr><tr><td rowspan="2">four</td><td></td><td><p>five</p><p>six</p></td></tr><tr><td><hr>seven</td></tr></table>',
  '<table><tr><td>one</td><td><table><tr><td>two</td></tr><tr><td>three</td></tr></table></td></tr></table>',
  '<table><tr><td>one</td><td>two</td></tr></table>',
  `<p>one${picture()}two${picture(9)}${picture(9, ' ')}three</p><img src="http://b.test/a.jpg" alt="four">`,
  `<a href="http://b.test/?a=1&amp;b=2">one</a> <a href="http://b.test/">${picture()}two ${picture(9, 'x')}</a>`,
  '<a href="http://b.test/"><div>one</div><p>two</p></a>three <a>four</a><a href="javascript:x()">five</a><a href="#six">six</a>',
  '<p>one<span style="display:none">two</span><span style="visibility:hidden">three</span><span style="opacity:0">four</span></p>',
  '<p><i style="position:absolute;left:-999px">one</i><i style="position:absolute">two</i></p><ul><li><span style="position:absolute">1.</span>three</li></ul>',
  '<svg><text>one</text></svg><math><mi>x</mi></math><iframe></iframe><select><option>two</option></select><textarea>three</textarea>',
  '<details><summary>one</summary>two</details><figure>three<figcaption>four</figcaption></figure><article><header>five</header><footer>six</footer></article>',
];

/**
 * Turns the serializer's callback into a promise. Only `null` counts as failure, so an empty clip
 * still resolves. Each call has its own serializer, because many run at the same time.
 */
const clip = (root: Element, keepStyle: boolean) =>
  new Promise<string>((resolve, reject) => {
    new HtmlSerializer().serialize(root, undefined, keepStyle, (markup, error) =>
      markup === null ? reject(error) : resolve(markup),
    );
  });

test('what becomes of each piece of a page', async () => {
  // One `div` for each piece makes the index of a child in the body that of its piece.
  document.body.innerHTML = pieces.map(piece => `<div>${piece}</div>`).join('');
  const lines = [...document.body.children].map(async (root, number) => {
    // Each waits for its turn: all do at once.
    const [plain, styled] = await Promise.all([clip(root, false), clip(root, true)]);
    // The note comes from the styled clip. A picture with another address gets `undefined`, and
    // `noteMarkup` then falls back on a link or the bare alt text.
    const note = noteMarkup(readClip(styled), ({ src, alt }) =>
      src === dot ? `<vq-media title="${alt}"/>` : undefined,
    );
    // The page's address depends on where the tests run, so the record says `page` instead. It is
    // looked for with `&amp;`, as markup writes it. Line breaks are written out to keep each entry
    // on one line.
    return [pieces[number], `  ${plain}`, `  ${styled}`, `  ${note}`].map(line =>
      line
        .replaceAll(dot, 'dot')
        .replaceAll(document.URL.replaceAll('&', '&amp;'), 'page')
        .replaceAll('\n', '\\n'),
    );
  });
  // `Promise.all` keeps the order of the pieces, whichever is done first, so the record is stable.
  await expect(`${(await Promise.all(lines)).flat().join('\n')}\n`).toMatchFileSnapshot('everyClip.txt');
});

// The last column is what stays of the heading in the clip. "Boats" doesn't contain "Tides", so
// the page's title wins and the heading stays. "The tides | News" contains "the tides" once case
// and blanks are evened out, so the heading gives the name in its own spelling and goes.
test.each([
  ['Tides', 'Tides - Harbour Paper', 'Tides', ''],
  ['Tides', 'Boats', 'Boats', 'Tides'],
  ['the  TIDES', ' The\ntides  | News', 'the TIDES', ''],
  ['Tides', '', 'Tides', ''],
  ['', 'Boats', 'Boats', ''],
])('a clip that begins with "%s" on the page "%s" is the note "%s"', (heading, page, title, left) => {
  const read = readClip(`<div><h1>${heading}</h1><h2>Ebb</h2></div>`);
  // The order matters: `takeTitle` may remove the heading, and the text is read after that.
  expect([takeTitle(read, page), read.textContent]).toEqual([title, `${left}Ebb`]);
});

// An `h2` with text before it is never removed. It only lends its words where the page has no
// title.
test.each([
  ['Tides and Boats', 'Tides and Boats'],
  ['', 'Tides'],
])('the heading of a part stays where it is, on the page "%s"', (page, title) => {
  const read = readClip('<div><p>Twice a day</p><h2>Tides</h2><p>Ebb</p></div>');
  expect([takeTitle(read, page), read.textContent]).toEqual([title, 'Twice a dayTidesEbb']);
});

// List items and table rows each end a line of code, but cells don't, so the empty number cell
// adds nothing. The two blanks before `wait()` are its indent and must survive.
test.each([
  '<ol><li>ebb()</li><li>  wait()</li></ol>',
  '<table><tr><td></td><td>ebb()</td></tr><tr><td></td><td>  wait()</td></tr></table>',
])('numbered code has its lines in the note: %s', lines => {
  const note = noteMarkup(readClip(`<pre><code>${lines}</code></pre>`), () => undefined);
  expect(note).toContain('>ebb()\n  wait()</div>');
});

/**
 * The bar is where another holder goes, and each `x` becomes a word. No tag or attribute here may
 * contain an `x`, as it would be replaced too.
 */
const holders = [
  ...['p', 'b', 'div', 'h2', 'blockquote', 'pre'].map(name => `<${name}>x|x</${name}>`),
  '<a href="http://b.test/">x|x</a>',
  '<ul><li>x|x</li><li>x</li></ul>',
  '<ol><li>x</li><li><p>x</p>|x</li></ol>',
  '<table><tr><td>x</td><td>x|x</td></tr><tr><td>x</td><td>x</td></tr></table>',
  '<dl><dt>x</dt><dd>x|x</dd></dl>',
];

test('whatever stands in what on the page, the note has all its words', () => {
  // Sorted, because a note may move words, such as a list out of a heading. Blanks don't count.
  const letters = (text: string) => [...text.replace(/\s/g, '')].sort().join('');
  const lost: string[] = [];
  for (const outer of holders)
    for (const inner of holders) {
      let letter = 0;
      const markup = outer.replace('|', inner.replace('|', 'x'));
      // Every word is a different character, counted up from 0x4e00, so one that is lost can't be
      // made up for by another that stands twice. A `p` in a `div` has five, up to 0x4e04.
      const clip = readClip(markup.replace(/x/g, () => String.fromCodePoint(0x4e00 + letter++)));
      // Counted after `readClip`, so the comparison covers the step from clip to note alone.
      const said = letters(clip.textContent);
      const note = new DOMParser().parseFromString(
        noteMarkup(clip, () => undefined),
        'text/html',
      ).body;
      if (letters(note.textContent) !== said) lost.push(markup);
    }
  // The pairs are gathered first, so a failure lists the markup of all that differ, not just the
  // first.
  expect(lost).toEqual([]);
});
