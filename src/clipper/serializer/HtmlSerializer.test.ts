import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clipperWindow, type TextResourceResponse } from '../page/clipperWindow';
import { HtmlSerializer } from './HtmlSerializer';
import { PageRules } from './PageRules';
import { serializeTree } from './serializeTree';

/**
 * The handler for fetched texts, caught when the bridge's handlers are registered. Calling it
 * plays the host's reply.
 */
let answer: (response: TextResourceResponse) => void;
/**
 * The addresses asked of the host, in the order of asking.
 */
let requested: string[];
let serializer: HtmlSerializer;
/**
 * Style elements stand in the head, where replacing the body's markup doesn't reach them, so they
 * are remembered for removal.
 */
const styles: HTMLStyleElement[] = [];

beforeEach(() => {
  requested = [];
  // Stands before the serializer is made, so that whatever it registers ends in this test's
  // variables.
  clipperWindow.Browser = {
    addMessageHandlers: handlers => {
      answer = handlers.content_textResource;
    },
    // Notes the address and never replies: a test with imports has to call answer() itself or let
    // the waiting time run out. The number that push returns isn't false, which a later case uses
    // for a host that refuses.
    sendToExtension: message => requested.push(message?.href ?? ''),
  };
  serializer = new HtmlSerializer();
});

afterEach(() => {
  // splice(0) hands out the elements and empties the list in one step, so the next test begins
  // with none.
  for (const style of styles.splice(0)) style.remove();
  document.body.innerHTML = '';
  vi.restoreAllMocks();
  // Timers left faked would stall each later test that waits for a real one.
  vi.useRealTimers();
});

/**
 * Puts the rules into the head and the markup into the body, and returns the body's first element.
 * A second call replaces the markup, while the rules of the first stay until the test ends.
 */
function page(html: string, css = ''): Element {
  const style = document.createElement('style');
  style.textContent = css;
  document.head.append(style);
  styles.push(style);
  document.body.innerHTML = html;
  return document.body.firstElementChild as Element;
}

/**
 * A picture within its own address. The cases use it for what stands in a picture's place until
 * the real one is loaded.
 */
const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';

/**
 * Clips with styles and without a range unless told otherwise. The frames are markup by the
 * frame's id.
 */
const serialize = (
  element: Element | null,
  keepStyle = true,
  range?: Range,
  frames?: Record<string, string>,
) =>
  new Promise<string>((resolve, reject) => {
    // A null clip means failure and rejects with the error. A promise settles once, so a callback
    // that is called twice goes unnoticed here; the test for that calls the serializer directly.
    serializer.serialize(
      element,
      range,
      keepStyle,
      (str, error) => (str === null ? reject(error) : resolve(str)),
      frames,
    );
  });

// Each row has a name, the markup to clip and the markup expected, both without the div that the
// test puts around them. The comparison is exact, so white space between elements counts, and so
// do end tags: "a<br>b" has to become "a<br></br>b". Many rows come in pairs, where a near
// relative of what is kept has to go, such as a button that is a heading's only word and one
// behind its words.
test.each([
  ['text is escaped', `a &lt; b &amp; 'c'`, 'a &lt; b &amp; &apos;c&apos;'],
  ['every element has an end tag', 'a<br>b', 'a<br></br>b'],
  ['newer blocks are divs', '<section><mark>a</mark></section>', '<div><span>a</span></div>'],
  ['controls go, forms stay', '<form>a<select><option>b</select></form>', '<div>a</div>'],
  ['comments and scripts go', 'a<!-- b --><script>c</script>', 'a'],
  [
    'only the vocabulary of notes stays',
    '<p id="a" class="b" onclick="c()" data-x="d" title="e" align="left">f</p>',
    '<p title="e" align="left">f</p>',
  ],
  ['scripts in links do not', '<a href=" java&#10;script:x()">a</a>', '<a href="#">a</a>'],
  ...['mailto:jo@a.test', 'ftp://files.test/a.zip', 'magnet:?xt=a', 'corvanta:///view/1'].map(href => [
    `${href} works on`,
    `<a href="${href}">a</a>`,
    `<a href="${href}">a</a>`,
  ]),
  ['half a character before another that XML hardly bears', 'a\ud83d\ufffd\ud83d\uffffb', 'a\ufffdb'],
  ['what XML forbids is left out', '<b title="a\bb">c\vd\ud83d\ufffe\fe😀</b>', '<b title="ab">cd e😀</b>'],
  [
    'lists hold their items only, and what else stands in them becomes one',
    '<dl><dt>a</dt><div>b</div><p> </p><dd>c</dd></dl>',
    '<dl><dt>a</dt><dd><div>b</div></dd><dd>c</dd></dl>',
  ],
  [
    'a picture in them, too',
    '<dl><dt>a</dt><div><img src="http://b.test/a.jpg"></div></dl>',
    '<dl><dt>a</dt><dd><div><img src="http://b.test/a.jpg"></img></div></dd></dl>',
  ],
  [
    'grouped terms stay in their list',
    '<dl><div><dt>a</dt><dd>b</dd></div></dl>',
    '<dl><dt>a</dt><dd>b</dd></dl>',
  ],
  [
    'a picture still to come has its address',
    '<img src="http://b.test/w_8,h_6/a.jpg" data-lazy="true" data-src="b.jpg">',
    '<img src="http://b.test/w_8,h_6/a.jpg"></img>',
  ],
  [
    'a picture that waits for the reader has the address that it will have',
    `<img data-src="http://b.test/a.jpg"><img src="${dot}" data-original="http://b.test/b.jpg"><img src="${dot}"
      data-srcset="http://b.test/c.jpg 300w, http://b.test/d,w_3.jpg 900w, http://b.test/c.jpg 4000w"><picture><source
      data-srcset="http://b.test/e.jpg"><img alt="e"></picture><img data-src="javascript:x()"><img src="${dot}" data-src="/f.jpg">
      <img src="${dot}" alt="a/b.jpg" data-error="/none.png" data-echo="/g.jpg?w=9">`,
    `<img src="http://b.test/a.jpg"></img><img src="http://b.test/b.jpg"></img><img src="http://b.test/d,w_3.jpg"></img>` +
      '<span><span></span><img src="http://b.test/e.jpg" alt="e"></img></span><img src="#"></img>' +
      `<img src="${location.origin}/f.jpg"></img>\n      <img src="${location.origin}/g.jpg?w=9" alt="a/b.jpg"></img>`,
  ],
  [
    'what stands in a picture’s place until it comes is not the picture',
    `<img src="http://b.test/img/blank.gif" data-original="http://b.test/a.jpg"><img src="http://b.test/c.jpg" data-src="x">
     <img src="http://b.test/ic_default_9.png" data-src="http://b.test/d.jpg"><img src="http://b.test/default.jpg">
     <img src="http://b.test/squares.svg" data-src="http://b.test/e">`,
    '<img src="http://b.test/a.jpg"></img><img src="http://b.test/c.jpg"></img>\n     ' +
      '<img src="http://b.test/d.jpg"></img><img src="http://b.test/default.jpg"></img>\n     ' +
      '<img src="http://b.test/e"></img>',
  ],
  [
    'nor does a set name the picture by it',
    `<picture><source data-srcset="http://b.test/a.webp 9w"><img srcset="${dot}"></picture>
     <img srcset="/img/blank.gif 1w" data-echo="http://b.test/b.jpg">`,
    '<span><span></span><img src="http://b.test/a.webp"></img></span>\n     <img src="http://b.test/b.jpg"></img>',
  ],
  [
    'a photo named like what stands there until it comes is itself',
    '<img src="http://b.test/grey-heron.jpg" data-author="http://b.test/face.jpg"><noscript><img src="http://b.test/count"></noscript>',
    '<img src="http://b.test/grey-heron.jpg"></img>',
  ],
  [
    'a drawing that only gives a picture its place is not there',
    `<i><img alt="" src="data:image/svg+xml,%3csvg%20width=%279%27/%3e"></i><img src="http://b.test/a.jpg">
     <img src="data:image/svg+xml;base64,${btoa('<svg width="9"></svg>')}"><img src="data:image/svg+xml,<svg/>" data-src="http://b.test/b.jpg">`,
    '<i></i><img src="http://b.test/a.jpg"></img>\n     <img src="http://b.test/b.jpg"></img>',
  ],
  [
    'a picture whose address is there only for browsers without scripts has it',
    `<img src="${dot}"><noscript><img alt="a" srcSet="/b.jpg 9w" src="http://b.test/?a=1&amp;b=2"></noscript>`,
    '<img src="http://b.test/?a=1&amp;b=2"></img>',
  ],
  [
    'buttons go, but for those that are a heading’s words',
    '<h3><button>Why?</button></h3><h3>How <button>Copy link</button></h3><button>Share</button>',
    '<h3><span>Why?</span></h3><h3>How </h3>',
  ],
  [
    'so do those that their label says the kind of',
    '<button aria-label="Address: Pier  3 "><i>&#xe0c8;</i><div>Pier 3</div></button><button aria-label="Reply: to Jo">Reply</button><button aria-label="Size: 38">38</button>',
    '<span><div>Pier 3</div></span>',
  ],
  [
    'the one before a time says who wrote a message',
    '<div><b><button>Jo</button></b> <a>9:41 AM</a></div><div><p>Ebb</p><button>Reply</button></div><p>9:42</p><div><button>Follow</button><i>Dec 30</i></div><p><button>Al</button><i></i> 9:43</p>',
    '<div><b><span>Jo</span></b> <a>9:41 AM</a></div><div><p>Ebb</p></div><p>9:42</p><div><i>Dec 30</i></div><p><span>Al</span><i></i> 9:43</p>',
  ],
  [
    'a term that a press explains stays in its sentence',
    '<p><button>Ebb</button> follows <!-- --><button>flow</button>.</p><p>Jo <button>Follow</button></p><div>At <button>sea</button> now</div>',
    '<p><span>Ebb</span> follows <span>flow</span>.</p><p>Jo </p><div>At <span>sea</span> now</div>',
  ],
  [
    'so does one beside a link, or with a box around it',
    '<p>The <button>ebb</button> <a>follows</a> <span><button>flow</button></span>.</p><p><span>Jo <button>Follow</button></span></p>',
    '<p>The <span>ebb</span> <a>follows</a> <span><span>flow</span></span>.</p><p><span>Jo </span></p>',
  ],
  [
    'so does one that a list’s item begins with',
    '<ul><li><button>Ebb</button> is when it leaves</li><li>Share <button>Link</button></li></ul>',
    '<ul><li><span>Ebb</span> is when it leaves</li><li>Share </li></ul>',
  ],
  [
    'a large picture that a press enlarges stays, a small one is a sign',
    `<button><img src="http://b.test/a.jpg" width="300" height="200"></button><button><img width="30" height="20"></button>
     <button><img src="http://b.test/b.jpg" width="300" height="200"><i>Enlarge</i></button>
     <button><img data-src="http://b.test/c.jpg"></button>`,
    `<span><img src="http://b.test/a.jpg" width="300" height="200"></img></span>
     <span><img src="http://b.test/b.jpg" width="300" height="200"></img><i>Enlarge</i></span>
     <span><img src="http://b.test/c.jpg"></img></span>`,
  ],
  [
    'the button above what it unfolds is a heading',
    `<div><button aria-expanded="false">Why?</button><p>So.</p><button aria-expanded="false">More</button></div>
     <button aria-expanded="false" aria-haspopup="true">Share</button>`,
    '<div><span>Why?</span><p>So.</p></div>\n     ',
  ],
  [
    'so is each of several with a text behind it',
    `<div><button>Why?</button><div><p>So.</p></div><button>How?</button><div><p>Thus.</p></div></div>
     <ul><li><button>Who?</button><div><p>I.</p></div></li><li><button>When?</button><div><p>Now.</p></div></li></ul>
     <div><button>Save</button><div><p>Ebb.</p></div></div>`,
    `<div><span>Why?</span><div><p>So.</p></div><span>How?</span><div><p>Thus.</p></div></div>
     <ul><li><span>Who?</span><div><p>I.</p></div></li><li><span>When?</span><div><p>Now.</p></div></li></ul>
     <div><div><p>Ebb.</p></div></div>`,
  ],
  [
    'of tabs, the open one names what is shown',
    '<p><button role="tab" aria-selected="true">Ebb</button><button role="tab">Flow</button></p>',
    '<p><span>Ebb</span></p>',
  ],
  [
    'old lists and moving texts are there',
    '<menu><li>a</li></menu><dir><li>b</li></dir><marquee>c</marquee>',
    '<ul><li>a</li></ul><ul><li>b</li></ul><div>c</div>',
  ],
  [
    'what only browsers without frames or sound would show is not',
    '<iframe>No frames</iframe><audio controls>No sound</audio>',
    '<div></div><span></span>',
  ],
  [
    'videos are their picture',
    '<video src="v" poster="http://a.test/p"></video><video src="v" poster=""></video>',
    '<img src="http://a.test/p"></img><img></img>',
  ],
  [
    'a picture without an address has none',
    '<img src=" " width="1" height="1">',
    '<img src="" width="1" height="1"></img>',
  ],
  [
    'tasks have their boxes as signs, forms have none',
    `<ul><li><input type="checkbox" checked> a</li><li><label><input type="CheckBox">b</label></li>
     <li>c <input type="checkbox"></li><li><input type="checkbox" hidden>d</li></ul><input type="checkbox">
     <ul><li><input type="checkbox" style="position:absolute;left:-9999px">e</li></ul>`,
    `<ul><li>☑  a</li><li><span>☐ b</span></li>
     <li>c </li><li>d</li></ul>
     <ul><li>e</li></ul>`,
  ],
  [
    'marked text keeps its mark',
    '<highlight>a</highlight>',
    '<span style="x-corvanta:highlighted;background-color:#F6EE96;">a</span>',
  ],
])('without styles: %s', async (_, html, markup) => {
  // The div gives each case one root, also where the case has several elements or bare text. With
  // styles off, no rule of the page is written into the clip.
  const clip = await serialize(page(`<div>${html}</div>`), false);
  expect(clip).toBe(`<div>${markup}</div>`);
});

// Each row has a name, the rules and the whole style attribute expected, in its order. The order
// carries meaning: for ".a{padding-top:9px} p{padding:0px}" the class is stronger, so padding:0px
// is written first and padding-top:9px behind it, where it still holds. The other way round the
// shorthand would wipe it out.
test.each([
  ['the later of two equals', '.a{color:red} .b{color:blue}', 'color:blue;'],
  ['the stronger selector', 'div .a{color:red} .b{color:blue}', 'color:red;'],
  ['what is important', '.a{color:red!important} #p{color:blue}', 'color:red;'],
  ['what is in no layer', '.a{color:red} @layer x{#p{color:blue}}', 'color:red;'],
  ['what applies to the screen', '@media screen{.a{color:red}} @media print{#p{color:blue}}', 'color:red;'],
  ['nested rules', '.a{color:red; &.b{color:blue}}', 'color:blue;'],
  ['a shorthand over its parts', '.a{padding-top:1px} .b{padding:0px}', 'padding:0px;'],
  [
    'a stronger part over a later shorthand',
    '.a{padding-top:9px} p{padding:0px}',
    'padding:0px;padding-top:9px;',
  ],
  [
    'a stronger shorthand over a later part',
    '.a{border-radius:9px} p{border-top-left-radius:8px}',
    'border-top-left-radius:8px;border-radius:9px;',
  ],
  [
    'an ampersand that is no nesting sign',
    'p:not([title="a&b"]){color:red} .\\&x, .\\[\\&\\]{top:0px}',
    'color:red;top:0px;',
  ],
  ['values of the page', ':root{--c:red} .a{color:var(--c); top:var(--no, 1px)}', 'color:red;top:1px;'],
  [
    'what a property that nobody set leaves',
    '.a{color:var(--no); border:1px solid var(--no, var(--no)); top:var(--c, 1px); --e:; filter:var(--e) none}',
    'color:unset;border:unset;top:1px;filter: none;',
  ],
  [
    'blocks that hold for the element alone',
    `div{container-type:inline-size} @container (min-width:9px){.a{top:1px}} @container (min-width:9999px){.a{top:2px}}
     @scope (div) to (i){p{left:1px}} @scope (.b){:scope{color:red} p,i{left:2px}}`,
    'top:1px;left:1px;color:red;',
  ],
  ['no custom or selection properties', '.a{--x:1;user-select:none;top:0px}', 'top:0px;'],
])('of the rules that match wins: %s', async (_, css, style) => {
  // The last class is literally "[&]", so the escaped selector in one of the cases has something
  // to match. The id and the other classes let rules of different strength meet on one element.
  const clip = await serialize(page('<div><p id="p" class="a b [&]">x</p></div>', css));
  // The closing quote belongs to the comparison, so a declaration too many fails as well as a
  // missing one.
  expect(clip).toContain(`<p style="${style}">x</p>`);
});

test('sizes are those of the page where it tells its own by that of the view, and those of tables in a layer', async () => {
  // With the browser's usual 16px, 1.5rem at the root is 24px, and .5rem in the table is half of
  // that, 12px. Were rem left in the clip, the sizes would depend on the root of whatever page
  // shows it.
  const css = 'html{font-size:1.5rem} @layer x{table{font-size:.5rem}}';
  const clip = await serialize(page('<div><table><tr><td>x</td></tr></table></div>', css));
  // The pattern allows no space behind the colon, so an outer wrapper written as "font-size: 16px"
  // isn't among the matches.
  expect(clip.match(/font-size:\d+px/g)).toEqual(['font-size:24px', 'font-size:12px']);
});

test('rules for a class hold as soon as the page gives it to an element', () => {
  // Escapes as CSS needs them: the first selector is for the class "md:a", the second for the
  // class "10", whose leading digit must be written as \31 and a space.
  const root = page('<div><p>x</p></div>', String.raw`.md\:a p, .\31 0 p{top:0px}`);
  // One instance serves all four class names, so an answer kept from the class before would show
  // as a wrong count.
  const rules = new PageRules(document);
  const counts = ['', 'md:a', '10', 'md'].map(name => {
    root.className = name;
    // The root is asked first, as in a walk from the top down, and the count is taken from the
    // paragraph, the target of both selectors.
    rules.getCss(root);
    return rules.getCss(root.firstElementChild!).length;
  });
  // No class gives no rule, "md:a" and "10" give one each, and "md" gives none, since the start of
  // a name is not the name.
  expect(counts).toEqual([0, 1, 1, 0]);
});

test('the own attribute wins over all but the important, and keeps its addresses', async () => {
  // Three declarations with different fates: blue loses to an important rule, top:1px beats the
  // plain top:0px, and the relative address must work outside this page. The bgcolor attribute is
  // a fourth source of style.
  const html = '<div><p style="color:blue;top:1px;background:url(x.png)" bgcolor="red">x</p></div>';
  const clip = await serialize(page(html, 'p{color:red!important;top:0px;width:50%}'));
  // The page's address up to its last slash, against which x.png is resolved.
  const directory = document.URL.replace(/[^/]*$/, '');
  // The rule's width stays because the attribute says nothing of it, and the important colour
  // stands last.
  expect(clip).toContain('top:1px;width:50%;color:red;');
  // The quotes are escaped because the declaration itself stands within an attribute.
  expect(clip).toContain(`url(&apos;${directory}x.png&apos;)`);
  expect(clip).toContain('background-color:red;');
});

test('counters and generated content come along', async () => {
  const clip = await serialize(
    page(
      '<ol><li>a</li><li title="&lt;t&gt;">b</li></ol>',
      `ol{counter-reset:n 4} li{counter-increment:n} li::before{content:counter(n) "."; color:red}
       li[title]::after{content:attr(title)} ol::after{content:open-quote}`,
    ),
  );
  // The reset gives 4 and the first item adds 1, so it reads "5." and the next one "6.". The
  // generated text becomes a span with the colour of the pseudo-element.
  expect(clip).toContain('<li><span style="color:red;">5.</span>a</li>');
  // The title's signs are escaped anew on their way into the markup, and open-quote has become the
  // sign itself. A pseudo-element without declarations worth keeping still gets its span, with an
  // empty style.
  expect(clip).toContain('>6.</span>b<span style="">&lt;t&gt;</span></li><span style="">\u201c</span></ol>');
});

// Each row has a name, the markup, the rules and the text that is left when the tags are gone. In
// the nested list, "1a1.1b1.2c2d" shows that the inner counter ends with its list: behind 1.2 the
// outer one goes on with 2.
test.each([
  [
    'words around a number',
    '<p>a</p>',
    'p{counter-increment:f} p::before{content:"Figure " counter(f) ": " / "x"}',
    'Figure 2: a',
  ],
  [
    'the outer list after an inner one',
    '<ol><li>a<ol><li>b</li><li>c</li></ol></li><li>d</li></ol>',
    'ol{counter-reset:n} li{counter-increment:n} li::before{content:counters(n, ".")}',
    '1a1.1b1.2c2d',
  ],
  [
    'the items of a list',
    '<ol start="4"><li>a</li><li hidden>b</li><li>c</li></ol>',
    'li::before{content:counter(list-item, upper-roman)}',
    'IVaVc',
  ],
  [
    'numbers, signs and badges apart from the words that only style parts them from',
    '<ol><li>a</li></ol><b>b</b><i>c</i>',
    `li::before{content:counter(list-item);position:absolute} b::before{content:"\u2713";margin-right:9px}
     b::after{content:"new";padding:9px} i::before{content:"\u201c";margin:9px}`,
    '1 a\u2713 b new\u201cc',
  ],
  [
    'no numbers of lines and no labels in code',
    '<pre><i>a()</i>\n<i>b(<b>2</b>)</i></pre>',
    'i{counter-increment:n} i::before{content:counter(n)} pre::before{content:"js"}',
    'a()\nb(2)',
  ],
  [
    'only the rule that wins',
    '<b>a</b><b>b</b>',
    'b{counter-increment:n} div b{counter-increment:n -2} div::after{content:counter(n)}',
    'ab-4',
  ],
  [
    'the stronger of two rules',
    '<b id="y" class="x">a</b>',
    '#y::before{content:"1"} b.x::before{content:"2"}',
    '1a',
  ],
])('generated content reads as in the page: %s', async (_, html, css, text) => {
  // The paragraph in front isn't clipped but matches rules for p, so the clip's own paragraph is
  // "Figure 2". A count that began at the clip's root would say 1.
  page(`<p>Outside the clip</p><div>${html}</div>`, css);
  // page() returns the paragraph outside, so the clip's root has to be looked up.
  const clip = await serialize(document.querySelector('div'));
  expect(clip.replace(/<[^>]*>/g, '')).toBe(text);
});

test('the walk goes on to its end, however long the page is halted and however it grows', async () => {
  // Faked before the walk begins, so that its pauses wait for the test to move the clock.
  vi.useFakeTimers();
  const root = page(`<div>${'<p>x</p>'.repeat(600)}</div>`);
  const clip = serialize(root, false);
  // Lets the walk get under way, so that the page grows in the middle of it.
  vi.advanceTimersByTime(300);
  root.insertAdjacentHTML('beforeend', '<p>x</p>'.repeat(12_000));
  // To the code the clock now stands far in the future, as after a long halt of the page. A walk
  // that gave up after a total time would stop here and lose the rest.
  vi.spyOn(performance, 'now').mockReturnValue(1e9);
  vi.runAllTimers();
  // 600 and 12,000 paragraphs make 12,600, and splitting at their start tags gives one piece more.
  expect((await clip).split('<p>')).toHaveLength(12_601);
});

test('what the page hides stays out, the root apart', async () => {
  // Root and first paragraph share the class that hides them. Only the root is kept, since it is
  // what was asked for, and it comes without the display that would hide the clip.
  const root = page(
    '<div class="x"><p class="x">a</p><p hidden>b</p><p>c</p><dl><div class="x"><dt>d</dt></div></dl></div>',
    '.x{display:none}',
  );
  // The term in the hidden group is gone, while its list stays, though empty: styles are on here,
  // and the list itself isn't hidden.
  expect(await serialize(root)).toContain('<div><p>c</p><dl></dl></div>');
});

test('words for those who listen stay out, but for a picture’s and all that a cell says', async () => {
  // Three ways to be out of sight or not: a box of one pixel, a box far to the left, and plain
  // visible words. The visible "minutes" stays, the hidden one goes. In the table cell the hidden
  // word stands beside a drawing, and without it the cell would say nothing.
  const root = page(
    '<div>10 <i class="small">minutes</i><b>minutes</b><i class="far">Menu</i><i class="small"><img src="#" alt="Ebb"></i><table><tr><td><svg></svg><i class="small">Late</i></td></tr></table></div>',
    '.small{position:absolute;width:1px;height:1px;overflow:hidden} .far{position:absolute;left:-9999px}',
  );
  const clip = await serialize(root);
  expect(clip.replace(/<[^>]*>/g, '')).toBe('10 minutesLate');
  // Words that are kept mustn't bring along the position that put them out of sight, or they would
  // be unseen in the clip too.
  expect(clip).not.toMatch(/position[^>]*>Late/);
  expect(clip).toContain('<img');
});

// Each row has a name, the rules and the lines expected, where brackets mark what is shown as a
// block. In a grid or among blocks the newline between two elements makes no line of its own, so
// keeping it would double the break; in the last row the page does show it, as an empty line.
test.each([
  ['a grid', 'code{display:grid} i{display:block}', '[a()][b()]'],
  ['a grid whose lines say nothing', 'code{display:grid}', 'a()\nb()'],
  ['boxes', 'pre{white-space:normal} i{display:block;white-space:pre}', '[a()][b()]'],
  ['boxes with an empty line between them', 'i{display:block}', '[a()]\n[b()]'],
])('code that is laid out in %s has the lines that the page shows', async (_, css, lines) => {
  const clip = await serialize(page('<pre><code><i>a()</i>\n<i>b()</i></code></pre>', css));
  // Puts each element that the clip shows as a block in brackets before the other tags are
  // dropped, so the text tells blocks from newlines.
  const read = clip.replace(/<i[^>]*display:block[^>]*>(.*?)<\/i>/g, '[$1]').replace(/<[^>]*>/g, '');
  expect(read).toBe(lines);
});

test('what the page shows, whatever its rules say, can be seen in the clip', async () => {
  const root = page('<div><p class="x">a</p></div>', '.x{display:none}');
  // Filling forwards keeps the last frame after the animation has ended, so the paragraph is
  // displayed although its rule says none and no attribute says otherwise. A clip made from the
  // rules alone would hide it.
  root.firstElementChild!.animate({ display: ['block', 'block'] }, { duration: 1, fill: 'forwards' });
  expect(await serialize(root)).toContain('<p style="display:block;">a</p>');
});

test('words that an animation has shown, though the rules hide them, are there', async () => {
  // One part is transparent by its rules and the other invisible, and the animation's last frame
  // makes up for both.
  const root = page(
    '<div><h2><b>Ebb</b> and flow</h2><i>Twice a day</i></div>',
    `b{display:inline-block;opacity:0} i{position:absolute;visibility:hidden} b,i{animation:come 1ms forwards}
     @keyframes come{to{opacity:1;visibility:visible}}`,
  );
  // Before the end the values are still on their way, and the result would depend on the moment of
  // clipping.
  await Promise.all(document.getAnimations().map(({ finished }) => finished));
  expect((await serialize(root)).replace(/<[^>]*>/g, '')).toBe('Ebb and flowTwice a day');
});

/**
 * Draws an empty picture 9 pixels high and gives it an address of its own. The widths differ, so
 * the size written into the clip tells which picture was taken.
 */
function picture(width: number): Promise<string> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height: 9 });
  return new Promise(resolve => canvas.toBlob(drawn => resolve(URL.createObjectURL(drawn!))));
}

test('a picture has the address of what it shows and its size, and stays as it is', async () => {
  // The third is only 20 pixels wide and stands for the small, blurred picture that a page shows
  // until the large one has come.
  const [first, second, blurred] = await Promise.all([600, 700, 20].map(picture));
  const root = page(`<div><picture><source srcset="${first}"><img alt="a"></picture>
    <picture><source srcset="${second}"><img src="${dot}"></picture>
    <img loading="lazy" src="http://b.test/own.jpg" srcset="http://b.test/s.jpg 300w">
    <img src="http://b.test/gone.jpg" alt="a picture that did not load">
    <img src="${blurred}" data-src="http://b.test/sharp.jpg" width="600">
    <p style="position:relative"><img src="${blurred}" width="600" style="position:absolute;left:0;top:0"><b><img
      data-src="http://b.test/p_{width}.jpg" data-widths="[180, 900, 1800]" style="position:absolute;left:0;top:0"></b></p></div>`);
  const images = [...document.images];
  // Waits until the drawn pictures are loaded: 600 + 700 + 20 + 20 = 1340, as the small one is
  // used twice. The others add 0, since they have nothing loaded.
  await expect.poll(() => images.reduce((sum, { naturalWidth }) => sum + naturalWidth, 0)).toBe(1340);
  // Compared after clipping, as the serializer works on the live page and has to leave it alone.
  const before = root.innerHTML;
  const clip = await serialize(root, false);
  expect(root.innerHTML).toBe(before);
  // What the page has made itself ends with it.
  expect(clip.replace(/data:image\/png;base64,[^"]+/g, 'drawn').match(/<img[^>]*>/g)).toEqual([
    '<img src="drawn" alt="a" width="600" height="9">',
    '<img src="drawn" width="700" height="9">',
    '<img src="http://b.test/own.jpg">',
    '<img src="http://b.test/gone.jpg" alt="a picture that did not load">',
    '<img src="http://b.test/sharp.jpg" width="600">',
    '<img src="http://b.test/p_900.jpg">',
  ]);
});

test('the root and its ancestors keep fonts and colours and lose their boxes', async () => {
  page(
    '<form class="o"><table><tr><td class="i"><p class="i">x</p></td></tr></table></form>',
    '.o{color:red;width:9px} .i{font-weight:700;float:left}',
  );
  // The root is the innermost paragraph, so form, table, row and cell belong to the wrapping and
  // not to what was asked for.
  const clip = await serialize(document.querySelector('p'));
  // The form has become a div that keeps its colour and has lost its width of 9px, which would
  // squeeze the clip. The table stays a table, as its cells need one around them.
  expect(clip).toMatch(/^<div style="font-size: 16px"><div[^>]*><div[^>]*><div style="color:red;"><table/);
  expect(clip).toContain(
    '<td style="font-weight:700;"><p style="font-weight:700;">x</p></td></tr></tbody></table>',
  );
});

test('a root that hides itself is the wrapping around nothing', async () => {
  const clip = await serialize(page('<div style="display:none">secret</div>'));
  // Nothing but div tags is allowed from start to end, so neither the word nor the root's own
  // style can slip through unnoticed in another element.
  expect(clip).toMatch(/^(?:<\/?div[^>]*>)+$/);
});

// A place is given as paragraph, whether it lies in the text, and offset. [0, 1, 4] is before the
// t of "two", while [2, 0, 0] lies in the third paragraph itself, before its text. In the last row
// the range touches two paragraphs without taking a letter of them, and they stay as empty ones.
test.each([
  ['in the middle of a text', [0, 1, 1], [0, 1, 5], '<p>ne t</p>'],
  ['at the end of a text', [0, 1, 4], [0, 1, 7], '<p>two</p>'],
  ['across two', [0, 1, 4], [1, 1, 2], '<p>two</p><p>th</p>'],
  ['up to the next paragraph', [0, 1, 4], [2, 0, 0], '<p>two</p><p>three</p>'],
  ['from the end of a text to the start of another', [0, 1, 7], [2, 1, 0], '<p></p><p>three</p><p></p>'],
])('a selection %s is all there is', async (_, start, end, markup) => {
  const root = page('<div><p>one two</p><p>three</p><p>four</p></div>');
  const range = document.createRange();
  // With a text node the offset counts characters, with the element it counts child nodes, as
  // ranges have it.
  const place = ([child, inText, offset]: number[]) =>
    [inText ? root.children[child].firstChild! : root.children[child], offset] as const;
  range.setStart(...place(start));
  range.setEnd(...place(end));
  // From 1 to 5 in "one two" are the characters "ne t", so the end is exclusive.
  expect(await serialize(root, false, range)).toBe(`<div>${markup}</div>`);
});

// In the table b covers two columns, so c stands in the third. When the selection reaches the next
// row, two empty cells go in front of c to keep it there. When it ends in the first row, there is
// nothing to line up with, and c and d stand alone.
test.each([
  ['goes on below', 'f', '<tr><td></td><td></td><td>c</td><td>d</td></tr><tr><td>e</td><td>f</td></tr>'],
  ['ends in it', 'd', '<tr><td>c</td><td>d</td></tr>'],
])('a selection from amid a row that %s has each cell under its head', async (_, last, rows) => {
  const root = page(
    `<table><tr><td colspan="2">b</td><td>c</td><td>d</td></tr><tr><td>e</td><td>f</td><td>g</td></tr></table>`,
  );
  // Ranges need the text node and not the cell, so that their offsets count letters.
  const textOf = (letter: string) =>
    [...root.querySelectorAll('td')].find(({ textContent }) => textContent === letter)!.firstChild!;
  const range = document.createRange();
  range.setStart(textOf('c'), 0);
  range.setEnd(textOf(last), 1);
  expect(await serialize(root, false, range)).toBe(`<table><tbody>${rows}</tbody></table>`);
});

test.each([
  '<div></div><noscript><img src="http://b.test/a.jpg"></noscript><img src="http://b.test/a.jpg">',
  '<noscript><img src="http://b.test/a.jpg"></noscript><div></div><picture><img src="http://b.test/a.jpg"></picture>',
])('a picture that has come behind the box that keeps its place is there once: %s', async html => {
  // The size makes each empty div look like a place kept for a picture. That is the temptation
  // here: the copy in the noscript could fill it although the picture itself already stands
  // elsewhere.
  const root = page(`<div>${html}</div>`, 'div div{width:60px;height:30px}');
  expect((await serialize(root, false)).match(/a\.jpg/g)).toHaveLength(1);
});

test('a picture that the page has yet to put into an empty box stands there', async () => {
  // The first line of boxes, and the second, have a picture to come, from a noscript near them or
  // an attribute. Others lead astray: a picture of one pixel by one, a box without height, and an
  // amp-img that already has its picture inside.
  const root = page(
    `<div><i><noscript><img src="http://b.test/a?w=1&amp;h=2" alt="a"></noscript><span>&nbsp;</span></i>
    <div></div><noscript><img src='http://b.test/b.jpg'></noscript><div><noscript><img src="http://b.test/c.jpg"></noscript></div>
    <div data-src="http://b.test/d.jpg"></div><b></b><div></div><noscript><img src="http://b.test/count" height="1" width="1"></noscript>
    <div style="height:0"></div><noscript><img src="http://b.test/e.jpg"></noscript>
    <amp-img src="http://b.test/f"><i></i></amp-img><amp-img src="http://b.test/"><img src="http://b.test/g"></amp-img></div>`,
    'div div, span, amp-img{display:block;width:60px;height:30px}',
  );
  // Without styles the size of a box can't come along as a rule, so it has to appear in the
  // picture's own attributes.
  const clip = await serialize(root, false);
  // Five pictures take the 60 by 30 pixels of the box they fill. The last was there already and
  // gets neither width nor height, and its parent's own address isn't used.
  expect(clip.match(/<img[^>]*>/g)).toEqual([
    ...['a?w=1&amp;h=2', 'b.jpg', 'c.jpg', 'd.jpg', 'f'].map(
      name => `<img src="http://b.test/${name}" width="60" height="30">`,
    ),
    '<img src="http://b.test/g">',
  ]);
});

// Each row has a name, the markup and the text expected. Browsers show formulas and readings by
// means that a note lacks, so the text has to carry them: a fraction whose top is a sum gets
// brackets, "(a+b)/2", and the 3 of a cube root stands before its sign. What is drawn for the eye
// and written again for those who listen has to appear once.
test.each([
  ['readings keep their brackets', '<ruby>漢字<rp>(</rp><rt>かんじ</rt><rp>)</rp></ruby>', '漢字(かんじ)'],
  ['readings get brackets', '<ruby>東<rt>とう</rt>京<rt>きょう</rt></ruby>', '東(とう)京(きょう)'],
  [
    'a formula is there once',
    '<p><i class="heard"><math><mi>x</mi></math></i><i aria-hidden="true">x</i></p>',
    'x',
  ],
  [
    'a formula is there once, however its copy is clipped',
    '<p><i style="clip-path:inset(50%);width:1px"><math><mi>x</mi></math></i><i aria-hidden="true">x</i></p>',
    'x',
  ],
  [
    'a formula drawn in lines has its words',
    '<p><svg aria-hidden="true"><path/></svg><i class="heard"><math><mi>y</mi></math></i></p>',
    'y',
  ],
  [
    'a formula reads as one line',
    `<p><i class="heard"><math><semantics><mrow><mi>y</mi><mo>=</mo><mfrac><mrow><mi>a</mi><mo>+</mo><mi>b</mi></mrow>
     <mn>2</mn></mfrac><msqrt><mi>c</mi></msqrt><mroot><mi>d</mi><mn>3</mn></mroot></mrow><annotation>TeX</annotation></semantics>
     </math></i><i aria-hidden="true">2a+b</i></p>`.replace(/\n\s*/g, ''),
    'y=(a+b)/2√c3√d',
  ],
  ['a root says which it is, if it does', '<math><mroot><mi>x</mi></mroot></math>', '√x'],
  [
    'drawings say what they show',
    '<svg><desc>a</desc><metadata>b</metadata><defs><text>c</text></defs><symbol><text>d</text></symbol><text>e</text></svg>',
    'e',
  ],
])('what the browser hides, and what is never drawn: %s', async (_, html, text) => {
  // The class clips an element to nothing, as pages do with words that only a screen reader is to
  // find.
  const clip = await serialize(
    page(`<div>${html}</div>`, '.heard{position:absolute;clip:rect(1px,1px,1px,1px)}'),
  );
  expect(clip.replace(/<[^>]*>/g, '')).toBe(text);
  // The formula is kept out of such a box, so the rule that hid it must be gone as well.
  expect(clip).not.toContain('clip:');
});

test('what stands high or low in a formula does so in the clip', async () => {
  const clip = await serialize(
    page('<div><math><msubsup><mi>x</mi><mn>1</mn><mn>2</mn></msubsup></math></div>'),
  );
  // The styles are dropped first, since only the names matter here. In msubsup the base comes
  // first, then the low part, then the high one.
  expect(clip.replace(/ style="[^"]*"/g, '')).toContain('<span>x</span><sub>1</sub><sup>2</sup>');
});

test('what browsers show of an element by its name alone stays when it gets another', async () => {
  // legend, mark and the parts of drawings become plain spans, which browsers show quite
  // differently. What the old name brought along has to be written out as style.
  const clip = await serialize(
    page(
      `<div><fieldset><legend>a</legend><b>b</b></fieldset><svg><text>c</text><text><tspan x="1">d</tspan></text></svg>
      <mark>e</mark><mark class="own">f</mark><b style="float:left">g</b><i><span style="position:absolute">h</span></i></div>`,
      '.own{background:red}',
    ),
  );
  expect(clip).toContain('<span style="display:block;">a</span><b>');
  // The exact number guards against too much: a float or an absolute position makes a computed
  // display of block as well, but the elements g and h must not get it written out, because their
  // own rule brings it about.
  expect(clip.match(/<span style="display:block;">/g)).toHaveLength(4);
  expect(clip).toContain('<span style="background-color:rgb(255, 255, 0);color:rgb(0, 0, 0);">e</span>');
  // The rule's own red stays as it was written, and only the text colour that the name mark had
  // brought is added.
  expect(clip).toContain('<span style="background:red;color:rgb(0, 0, 0);">f</span>');
  expect(clip).toContain('<span style="position:absolute;">h</span>');
});

// The last column says whether the dark ground is expected. The light words need it where a
// gradient or picture behind them may be lost. They don't where a plain colour, #123, comes along
// with the pattern, nor on white, where the page itself makes them all but unreadable.
test.each([
  ['on a gradient', '<p style="background:linear-gradient(red, blue)"><b>x</b></p>', true],
  ['on a picture', `<div style="position:relative"><b>x</b><img src="${dot}" class="large"></div>`, true],
  [
    'low on a picture in a line',
    `<div style="position:relative"><img src="${dot}" height="90" width="900"><b style="position:absolute;bottom:0">x</b></div>`,
    true,
  ],
  ['on a dark page with a pattern', '<p style="background:url(a.png) #123"><b>x</b></p>', false],
  ['that nobody is to see', '<p style="background:white"><b>x</b></p>', false],
])('light words %s have a dark ground in a clip only if they need one', async (_, html, isDark) => {
  // The class stretches a picture over its whole parent, so that it lies behind the words though
  // it is their neighbour in the markup.
  const css = 'b{color:#eee} .large{position:absolute;inset:0;width:100%;height:100%}';
  expect((await serialize(page(`<div>${html}</div>`, css))).includes('background-color:#333;')).toBe(isDark);
});

test('signs by which one shares a page leave no empty lists or items', async () => {
  // Four items without a word of the page's content: a linked drawing, a button, a small picture
  // in a button, and a word hidden in a box of one pixel. The unordered list has nothing else.
  const signs =
    '<li><a href="/x"><svg><title>X</title></svg></a></li><li><button>Save</button></li>' +
    '<li><button><img src="/boat.jpg" width="60" height="60"></button></li>' +
    '<li><i></i><b style="position:absolute;width:1px;height:1px;overflow:hidden">Quote</b></li>';
  // Two items that stay: the open tab names what is shown, and the other has a word of its own
  // beside its button.
  const tab = '<li><button role="tab" aria-selected="true">Tides</button></li>';
  const salt = '<li><span><button><svg><title>Add to list</title></svg></button></span><p>Salt</p></li>';
  const clip = await serialize(page(`<div><ul>${signs}</ul><ol>${signs}${tab}${salt}</ol></div>`));
  expect(clip).not.toContain('<ul');
  // The first piece is what stands before the first item. Two items follow, so the four signs have
  // left no empty ones behind.
  expect(clip.split('<li>').map(item => item.replace(/<.*?>/g, ''))).toEqual(['', 'Tides', 'Salt']);
  // The same inside a heading: the box around the button goes with it, not just the button.
  const heading = '<h2>Ebb<div><button><svg></svg></button></div></h2>';
  expect(await serialize(page(`<div>${heading}</div>`))).toContain('<h2>Ebb</h2>');
  // Looks as empty as the signs, but the span names a picture still to come, so the item has to
  // stay.
  const boat = '<li><i></i><span data-src="/boat.jpg" style="display:block;height:9px"></span></li>';
  expect(await serialize(page(`<ul>${boat}</ul>`))).toContain('<img src="http');
  // This link has no words either, but its background fills 250 by 300 pixels, so it is a picture
  // to look at and no sign.
  const tile =
    '<li><a href="/x" style="display:block;width:250px;height:300px;background:url(/boat.jpg) 0/cover"></a></li>';
  expect(await serialize(page(`<ul>${tile}</ul>`))).toContain('boat.jpg');
});

test('words for those who listen are there where they stand for a drawing, or where they introduce what follows', async () => {
  // Pairs of markup and the text expected from it. By the rules below, b is a word for listeners
  // in a box of one pixel, s an empty box in place of a drawing, i a sign from an icon font and u
  // something plainly seen. So "10 min" keeps the short form on view and drops the hidden
  // "minutes", while the stars of "2 of 5" have nothing else to speak for them.
  const cases = [
    ['<b>Was: </b>$9', 'Was: $9'],
    ['10 <u>min</u><b>minutes</b>', '10 min'],
    ['Dry <s></s><s></s><b>2 of 5</b>', 'Dry 2 of 5'],
    ['<b>2 of 5</b><div><svg><path/></svg></div><a href="/x">9 reviews</a>', '2 of 5 9 reviews'],
    ['<a href="/x"><u>4.6</u><s><b>4.6 of 5</b></s></a> (12)', '4.6 (12)'],
    ['Oslo <s><b>Norway</b></s><!-- -->3', 'Oslo Norway 3'],
    ['<ul><li><s></s><b>Not included</b>Lunch</li></ul>', 'Not included Lunch'],
    ['<a href="/x">Dry <s><b>3 of 5</b></s><s><b>opens here</b></s></a>', 'Dry 3 of 5'],
    ['<a href="/x"><s><b>Share</b></s></a><a href="/x"><s><b>Slide 2</b></s></a>', ''],
    ['<label><s></s><b>2 stars</b></label><s role="status"><b>Loading</b></s>', ''],
    ['<b>Advertisement</b><div style="height:250px"></div>', ''],
    ['<s class="turns"><b>Loading</b></s><p><u><s class="turns"></s></u><b>Loading</b></p>', ''],
    ['<div style="height:30px"><b>Window</b></div>ebb()', 'ebb()'],
    ['Dry <u role="img" aria-label="3 of 5"></u> <u role="img" aria-label="sun"></u>', 'Dry 3 of 5'],
    ['<u role="img" aria-label="Jo"></u>Jo <a href="/x"><u role="img" aria-label="Post"></u></a>', 'Jo'],
    ['<s role="img" aria-label="Jo"></s><section><p>Jo</p>9:41</section>', 'Jo9:41'],
    ['<s><b>Live</b></s><u>Liverpool</u>', 'Live Liverpool'],
    ['<table><tr><td><u role="img" aria-label="sun"></u></td><td><s></s></td></tr></table>', 'sun'],
    ['<table><tr><td><i>check</i><b>Late</b></td><td><i>check</i></td></tr></table>', 'Late check'],
    ['<table><tr><td><a href="/x"><s><b>Get</b></s></a></td><td><i>check</i>3</td></tr></table>', 'Get 3'],
  ];
  // All cases stand in one page, each in a section, with rules between them at which the clip is
  // cut again afterwards.
  const root = page(
    `<div>${cases.map(([html]) => `<section>${html}</section>`).join('<hr>')}</div>`,
    'b{position:absolute;width:1px;height:1px;overflow:hidden} s{display:inline-block;width:9px;height:9px} i{font-family:"Material Icons"} u[role]::before{content:"SSS"} .turns{animation:turn 1s infinite} @keyframes turn{to{rotate:1turn}}',
  );
  // The end of a block, item or cell becomes a space, so that words of neighbouring boxes don't
  // run together, and then runs of white space shrink to one.
  const shown = (await serialize(root)).split('<hr>').map(part =>
    part
      .replace(/<\/(?:div|li|td)>/g, ' ')
      .replace(/<[^>]*>/g, '')
      .replace(/\s+/g, ' ')
      .trim(),
  );
  // One comparison of the whole list shows each case that differs at once, but it needs every rule
  // between the cases to survive clipping.
  expect(shown).toEqual(cases.map(([, text]) => text));
});

test('signs of icon fonts don’t leave their names', async () => {
  // Three looks of the same thing: a name that an icon font draws as a sign, a character from the
  // range without a meaning of its own, and an honest word whose font, Lexicon, merely has "icon"
  // in its name. Only the last may stay.
  const root = page(
    '<p>a<b class="font">expand_more</b><b>&#xe601;</b> <i>icon</i></p>',
    '.font{font-family:"Material Icons"} i{font-family:Lexicon}',
  );
  expect((await serialize(root)).replace(/<[^>]*>/g, '')).toBe('a icon');
});

test('a heading is one, also where the page sets a button behind it', async () => {
  // Both elements have the same rule, so the difference in the clip comes from their names alone:
  // the heading goes back to being a block, and the b keeps its inline.
  const css = 'h2{display:inline} b{display:inline}';
  expect(await serialize(page('<div><h2>Ebb</h2><b>edit</b></div>', css))).toContain(
    '<h2>Ebb</h2><b style="display:inline;">',
  );
});

test('a heading comes without the link behind it by which one edits its part', async () => {
  // The brackets are part of the link's box and have to go with it. The rule against selecting
  // marks the box as a tool of the page.
  const edit = '<span>[<a href="/edit">edit</a>]</span>';
  const root = page(
    `<div><h2>Ebb${edit}</h2><h3>Flood</h3>${edit}<p>${edit}</p></div>`,
    'span{-webkit-user-select:none;user-select:none}',
  );
  const clip = await serialize(root);
  // The box is gone inside the first heading and right behind the second, but the one in the
  // paragraph stays, since it follows no heading.
  expect(clip).toContain('<h2>Ebb</h2><h3>Flood</h3><p><span>[');
});

test('words through which a gradient or a picture shows can be seen without it', async () => {
  // The b is expected without any style. Kept, the transparent colour would leave nothing to see,
  // as the ground that shone through is not there.
  expect(await serialize(page('<p><b>x</b></p>', 'b{color:transparent}'))).toContain('<b>x</b>');
});

// Each row has a name, the markup and the text expected once the tags are gone. Style alone keeps
// many words apart, and without it "Rooms" and "3" would be read as one, so a space has to be
// written. The opposite cases matter as much: a time such as "12:05", a power, a large first
// letter and code must not get one, whatever margin or gap lies between their parts.
test.each([
  ['a margin', '<b>Rooms</b><i style="margin-left:9px">3</i>', 'Rooms 3'],
  [
    'a margin, where people type',
    '<p style="white-space:pre-wrap">Bye<i style="margin-left:9px">9:30</i></p>',
    'Bye 9:30',
  ],
  [
    'a gap beside signs',
    '<p style="display:flex;gap:9px"><b>Total</b><b>$4</b><i>-20%</i><b>★</b><i>कमरे</i><b>3</b></p>',
    'Total $4 -20% ★ कमरे 3',
  ],
  ['a gap behind a label', '<p style="display:flex;gap:9px"><b>Prep:</b><i>10 min</i></p>', 'Prep: 10 min'],
  ['nothing, in a time', '<b>12:</b><i>05</i>', '12:05'],
  ['a gap around a colon', '<p style="display:flex;gap:9px"><b>2</b><i>:</i><b>1</b></p>', '2:1'],
  [
    'a gap behind marks',
    '<p style="display:flex;gap:9px"><b>1.</b><b>Is it wet?</b><i>Yes</i><b>(87)</b><i>Porto,</i><b>Portugal</b></p>',
    '1. Is it wet? Yes (87) Porto, Portugal',
  ],
  [
    'the room around code',
    '(<code style="padding:0 9px">a</code>)<code style="padding:0 9px">b</code>.',
    '(a) b.',
  ],
  ['the size of cents', '<b style="font-size:28px">29</b><i>99</i> 28<sup>2</sup>', '29 99 282'],
  ['nothing, in a power', '10<i style="font-size:9px;vertical-align:super">6</i>', '106'],
  ['columns', '<p style="display:flex;justify-content:space-between"><b>a</b><a href="x">b</a></p>', 'a b'],
  ['lines', '<p style="display:flex;flex-direction:column"><b>a</b><i>b</i></p>', 'a b'],
  ['nothing', '<b>Be</b><i>half</i><p><b style="width:0;display:block">漢<i>字</i></b></p>', 'Behalf漢字'],
  [
    'nothing, where the writing turns',
    '<p dir="rtl">ב<b>API</b>ו<i>12</i>ה<b>$4.50</b></p>',
    'בAPIו12ה$4.50',
  ],
  ['a margin, where it turns', '<p dir="rtl">אב<b style="margin-right:9px">API</b></p>', 'אב API'],
  ['a large first letter', '<b style="float:left;font-size:60px;margin-right:9px">T</b>wice', 'Twice'],
  ['marks', '<b style="margin-right:9px">a</b>, b<p>c</p>d', 'a, bcd'],
  ['code', '<pre><b style="margin-right:9px">a</b>b</pre>', 'ab'],
])('words that the page keeps apart by %s', async (_, html, text) => {
  const root = page(`<div>${html}</div>`);
  // Clips anew at each call, so the same root can be compared before and after it is changed.
  const words = async () => (await serialize(root)).replace(/<[^>]*>/g, '');
  expect(await words()).toBe(text);
  // Scripts that write pages leave empty texts between the others.
  for (const element of root.querySelectorAll('*')) {
    // Every element gets an empty text on both sides and at both ends within it. Nothing changes
    // to the eye, but code that looks only at the next sibling would now find an empty text there
    // instead of the word.
    element.before('');
    element.prepend('');
    element.append('');
    element.after('');
  }
  expect(await words()).toBe(text);
});

test('what fades in as the reader comes near is seen in the clip', async () => {
  const root = page(
    '<div><section>a</section><p style="opacity:0;visibility:hidden">b</p><i>#</i></div>',
    'section, i{opacity:0}',
  );
  // The section, which has become a div, and the paragraph are shown without what hid them. The
  // lone sign is no text to read: its element stays transparent and loses the "#".
  expect(await serialize(root)).toContain('<div>a</div><p>b</p><i style="opacity:0;"></i>');
});

test('a heading whose words come one by one is there, the hint at a word is not', async () => {
  // The same rule hides every b. In the heading these are all its words, so it would be empty
  // without them; in the paragraph "Copy" is an extra beside visible text.
  const root = page(
    '<div><h2><i><b>Ebb</b></i> <i><b>flow</b></i></h2><p>The moon<b>Copy</b></p></div>',
    'i{display:inline-block} b{opacity:0}',
  );
  const clip = await serialize(root);
  expect(clip.replace(/<[^>]*>/g, '')).toBe('Ebb flowThe moon');
});

test.each([
  ['a section that is hidden', 'div{visibility:hidden}'],
  ['a text without paragraphs that is hidden', 'aside{visibility:hidden}'],
  ['a column that is hidden', 'div{visibility:hidden;float:left}'],
  ['a column that is transparent', 'div{opacity:0;float:left}'],
])('%s until the reader comes near is seen in the clip', async (_, css) => {
  // Nine times 18 characters make 162, enough for a text to be read rather than a label.
  const seen = 'Words to be read. '.repeat(9);
  const root = page(
    `<section>${seen}<div><h2>Ebb</h2><p>Flow</p></div><aside>${seen}</aside><a class="anchor">#</a></section>`,
    `${css} .anchor{float:left;opacity:0}`,
  );
  const clip = await serialize(root);
  // What was hidden has to come as plain heading and paragraph, with no style on either, and still
  // before the text that follows.
  expect(clip).toMatch(/<h2>Ebb<\/h2><p>Flow<\/p>.*Words/);
  // The one that is left belongs to the anchor, which stays hidden, so the rule has been lifted
  // from the text alone.
  expect(clip.match(/opacity|visibility/g)).toHaveLength(1);
  expect(clip).not.toContain('#');
});

test('a list that is hidden until the reader comes near is there, a menu is not', async () => {
  // Six items each, under the same hidden class. The lists differ only in that the items of one
  // are links and nothing else.
  const list = (item: string) => `<div class="late"><ul>${`<li>${item}</li>`.repeat(6)}</ul></div>`;
  const lists = list('Free for a year') + list('<a href="/x">Menu of all</a>');
  // The long visible text around them makes this a page that is being read, in which a hidden part
  // may be just waiting.
  const root = page(`<div>${'Words to be read. '.repeat(30)}${lists}</div>`, '.late{visibility:hidden}');
  const clip = await serialize(root);
  expect(clip.match(/Free for a year/g)).toHaveLength(6);
  expect(clip).not.toContain('Menu');
});

test('a picture that the page loads and fades in when the reader comes near is there', async () => {
  // Lies far below the window and is loaded lazily, so the browser may not have chosen an address
  // from the set yet.
  const far = 'position:absolute;top:99999px;';
  const html = `<div><img loading="lazy" srcset="http://b.test/a.jpg 9w" style="${far}opacity:0"></div>`;
  // Only the transparency is taken away. The position stays, because it says where the picture
  // stands and not whether it is seen.
  expect(await serialize(page(html))).toContain(`<img src="http://b.test/a.jpg" style="${far}"></img>`);
});

test.each([
  [
    'is hidden until it has an address',
    '<img data-src="http://b.test/a.jpg">',
    'img:not([src]){visibility:hidden}',
  ],
  ['has come, and fades in', `<img src="${dot}" width="300" height="200">`, 'img{opacity:0}'],
])('a picture that %s is seen in the clip', async (_, html, css) => {
  // It doesn't matter here what else is written for the picture, as long as neither property
  // remains that could hide it.
  expect(await serialize(page(`<div>${html}</div>`, css))).not.toMatch(/opacity|visibility/);
});

test('what waits for the pointer has no words in the clip', async () => {
  // The hidden class is on a menu, on a hint and on a long text, and one item of the menu makes
  // itself visible again. The paragraph's own pseudo-elements are a transparent hint and one that
  // isn't displayed.
  const root = page(
    `<div><p title="hint">Words to be read</p><ul class="menu"><li>Menu</li><li class="seen">Seen</li></ul>
     <dl><div class="menu"><dt>Hint</dt></div></dl>
     <p class="menu">${'About to be seen. '.repeat(9)}</p></div>`.replace(/\n\s*/g, ''),
    '.menu{visibility:hidden} .seen{visibility:visible} p::after{content:attr(title);opacity:0} p::before{content:"x";display:none}',
  );
  // Being hidden doesn't decide it alone: the visible item speaks although its list is hidden, and
  // the long paragraph counts as text that is still to be shown.
  expect((await serialize(root)).replace(/<[^>]*>/g, '')).toBe(
    `Words to be readSeen${'About to be seen. '.repeat(9)}`,
  );
});

// The number 7 in the brackets is part of the code in each row, so dropping every number would
// fail just like keeping the others. What gives the numbers of lines away is a ban on selecting, a
// place outside the flow, or a cell of their own beside the code.
test.each([
  ['beside it', '<pre class="fixed">a(<i>7</i>)<ul><li>1</li></ul></pre>'],
  ['in it', '<pre><b class="fixed">1</b>a(<i>7</i>)</pre>'],
  [
    'in a cell of their own',
    '<table><tr><td><pre>1<br>2</pre></td><td><pre>a(<i>7</i>)</pre></td></tr></table>',
  ],
])('code has no numbers of lines that the page writes %s', async (_, html) => {
  const css = '.fixed{-webkit-user-select:none;user-select:none} ul{position:absolute}';
  const clip = await serialize(page(`<div>${html}</div>`, css));
  expect(clip.replace(/<[^>]*>/g, '')).toBe('a(7)');
});

test('an example’s numbers stay beside what comes of them', async () => {
  // Looks much like code with its numbers in a cell beside it, but the columns have heads and the
  // first one holds a 5, not a count from 1.
  const rows =
    '<thead><tr><th>In</th><th>Out</th></tr></thead><tr><td><pre>5</pre></td><td><pre>120</pre></td></tr>';
  const clip = await serialize(page(`<div><table>${rows}</table></div>`));
  // A space in place of each tag keeps "5" and "120" from becoming one number.
  expect(clip.replace(/<[^>]*>/g, ' ').match(/\w+/g)).toEqual(['In', 'Out', '5', '120']);
});

test('the links of a picture’s parts work on', async () => {
  const clip = await serialize(page('<div><map name="m"><area href="http://a.test/b"></map></div>'));
  // The area has no content, yet it gets an end tag like any other element, and its address stays
  // as it was.
  expect(clip).toContain('<map name="m"><area href="http://a.test/b"></area></map>');
});

test('elements that draw themselves come with what they show', async () => {
  const root = page('<div><my-card><b>mine</b> <i slot="none">hidden</i></my-card></div>', 'b{top:1px}');
  // From here on the browser shows the shadow tree, and the children in the markup appear only
  // where a slot takes them in.
  const tree = root.firstElementChild!.attachShadow({ mode: 'open' });
  // The unnamed slot takes the b. Nothing asks for the name "other", so that slot shows its own
  // content, "instead", and the i wants a slot that doesn't exist and is not shown at all.
  tree.innerHTML = `<style>:host{color:red} p{color:blue} .x{display:none}</style>
    <p>its own</p><p class="x">hidden</p><i style="position:absolute;left:-9999px">heard</i><slot></slot><slot name="other"><u>instead</u></slot>`;
  // Drops white space in front of tags, so that the line breaks of the markup above don't matter
  // for the comparison.
  const clip = (await serialize(root)).replace(/\s+(?=<)/g, '');
  // Each rule reaches only its own tree: the blue of the shadow tree colours its paragraph, and
  // the page's top:1px is found on the b, which belongs to the page though it is shown within the
  // card.
  expect(clip).toContain(
    '<span style="color:red;"><p style="color:blue;">its own</p><span><b style="top:1px;">mine</b></span><span><u>instead</u></span></span>',
  );
});

test('the clip inherits what old attributes around it say', async () => {
  const root = page('<div dir="rtl"><font color="#ff0000" size="5" face="serif"><p>x</p></font></div>');
  // Only the paragraph is clipped, so direction, colour, size and font have to come from the
  // wrapping around it.
  const clip = await serialize(root.querySelector('p'));
  expect(clip).toContain('<div style="direction:rtl;">');
  // The old attributes are written as the values that the browser computes from them: size 5 is
  // 24px, and #ff0000 is rgb(255, 0, 0).
  expect(clip).toContain(
    '<font style="color:rgb(255, 0, 0);font-size:24px;font-family:serif;"><p>x</p></font>',
  );
});

test('frames serialized beforehand take their place', async () => {
  const root = page('<div><iframe data-vq_id="a" width="300"></iframe><iframe></iframe></div>');
  // The key is the frame's data-vq_id. The second frame has none and so stays an empty div.
  const clip = await serialize(root, false, undefined, { a: '<p>in</p>' });
  // The width attribute means nothing on a div, so it has turned into a style.
  expect(clip).toBe('<div><div style="width:300px;position:relative;"><p>in</p></div><div></div></div>');
});

test('a second request shares the result of the first', async () => {
  const root = page('<div>a</div>');
  // Both calls come before either is done. The second names the head, yet it gets the clip of the
  // first root, so a caller can't assume that the answer belongs to its own element while another
  // request is running.
  const [first, second] = await Promise.all([serialize(root, false), serialize(document.head, false)]);
  expect([first, second]).toEqual(['<div>a</div>', '<div>a</div>']);
});

test('a missing element and a callback that throws end well', async () => {
  // The error arrives through the callback and not as an exception from the call, or the promise
  // would not tell the two apart.
  await expect(serialize(null)).rejects.toThrow(TypeError);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const root = page('<div>a</div>');
  // Follows directly with a request on the same serializer, so a callback that throws must not
  // keep another from getting its result.
  serializer.serialize(root, null, false, () => {
    throw new Error('no');
  });
  expect(await serialize(root, false)).toBe('<div>a</div>');
});

// The second request waits for the first to be answered. Had the serializer kept the first
// callback, it would be called again with the second clip, and the list would have three entries.
test('who asks for a clip hears of that one only, and once', async () => {
  const heard: (string | null)[] = [];
  for (const text of ['a', 'b']) {
    const root = page(`<p>${text}</p>`);
    await new Promise<void>(resolve => {
      serializer.serialize(root, null, false, clip => {
        heard.push(clip);
        resolve();
      });
    });
  }
  expect(heard).toEqual(['<p>a</p>', '<p>b</p>']);
});

test('each text is there once though the page drops and adds parts while it is clipped', () => {
  const root = page('<div><i>Notice</i><p>a</p><p>b</p><p>c</p></div>');
  // Drives the walk by hand: each next() is one step, so the page can change at an exact point
  // between two of them, without timers.
  const walk = serializeTree({ element: root, keepStyle: false, window, baseAddress: document.baseURI });
  // The element, the notice and the first paragraph.
  for (let steps = 0; steps < 3; steps++) walk.next();
  // The second child is the paragraph "a", so both parts removed here have already been written.
  for (const part of root.querySelectorAll('i, p:nth-child(2)')) part.remove();
  let step = walk.next();
  // Two parts went and two come, so the number of children is the same as before, and neither a
  // count nor an index would show that anything has changed.
  root.prepend(new Text('Offer'), new Text('Offer'));
  while (!step.done) step = walk.next();
  // The removed parts stay because they were written before, and the offers are left out, as they
  // stand before the place that the walk had reached.
  expect(step.value).toBe('<div><i>Notice</i><p>a</p><p>b</p><p>c</p></div>');
});

test('a text around which the page puts a box while it is clipped is there once', () => {
  const root = page('<div><p>a</p><p>b</p><p>c</p></div>');
  const walk = serializeTree({ element: root, keepStyle: false, window, baseAddress: document.baseURI });
  // The element and the first two paragraphs.
  for (let steps = 0; steps < 3; steps++) walk.next();
  const box = document.createElement('section');
  // Spreading copies the live list first, so moving the nodes doesn't disturb it. Afterwards all
  // three paragraphs are in the new box, two of which the walk has passed.
  box.append(...root.childNodes);
  root.append(box);
  let step = walk.next();
  while (!step.done) step = walk.next();
  // The box is new to the walk and is written as a div, but only with the paragraph that was still
  // to come.
  expect(step.value).toBe('<div><p>a</p><p>b</p><div><p>c</p></div></div>');
});

test('the words of a text that the page has replaced meanwhile stay whole', async () => {
  const root = page('<div><p>Un<b>believ</b>able</p></div>');
  // Outside the document an element has no layout, so nothing can be measured between the parts of
  // a word. Missing sizes must not be read as a gap.
  root.remove();
  expect(await serialize(root)).toContain('<p>Un<b>believ</b>able</p>');
});

test('the host fetches what an import names, and the page is as it was', async () => {
  const root = page('<div><p>x</p></div>', '@import url("data:text/css,p{color:red}"); p{top:0px}');
  // The browser loads the import by itself, and until then the rule has no sheet.
  await expect.poll(() => (styles[0].sheet!.cssRules[0] as CSSImportRule).styleSheet).toBeTruthy();
  const before = document.head.innerHTML;
  const clip = serialize(root);
  // The request goes out during the call itself, before anything is awaited.
  expect(requested).toEqual(['data:text/css,p{color:red}']);
  // A text for an address that nobody has asked for must have no effect; otherwise the paragraph
  // would turn green.
  answer({ href: 'http://never.asked/', responseText: 'p{color:green}' });
  // Differs from the red that the page has loaded itself, so the result tells whose text was used.
  answer({ href: requested[0], responseText: 'p{color:blue}' });
  expect(await clip).toContain('<p style="color:blue;top:0px;">');
  // Nothing may be left in the head, whatever was needed there while clipping.
  expect(document.head.innerHTML).toBe(before);
});

// Each row has a name, what the host does when asked, and the milliseconds after which the clip
// must be there. Silence is the dear case with 10,700, while a refusal or an empty reply has to be
// noticed within half a second.
test.each([
  ['refuses to fetch', () => false, 400],
  ['never answers', () => {}, 10_700],
  ['has no text for it', (href: string) => answer({ href } as TextResourceResponse), 500],
])('a host that %s holds up no clip for longer than it must', async (_, fetch, longest) => {
  // An address of the page's own origin, so its rules can be read here even when the host brings
  // nothing. The red in the result comes from them.
  const own = URL.createObjectURL(new Blob(['p{color:red}'], { type: 'text/css' }));
  const root = page('<div><p>x</p></div>', `@import url("${own}");`);
  await expect.poll(() => (styles[0].sheet!.cssRules[0] as CSSImportRule).styleSheet).toBeTruthy();
  clipperWindow.Browser!.sendToExtension = message => fetch(message?.href ?? '');
  // Only now, since the polling above needs real timers.
  vi.useFakeTimers();
  const done = vi.fn();
  serializer.serialize(root, null, true, done);
  vi.advanceTimersByTime(longest);
  // The callback must have run within the time given; otherwise there is no last call and the
  // comparison fails.
  expect(done.mock.lastCall?.[0]).toContain('<p style="color:red;">x</p>');
});

test('a page in the background, whose timers come once a second, is clipped in a few seconds', async () => {
  // Eight imports and two thousand paragraphs: enough that one timer for each import, or frequent
  // pauses in the walk, would add up.
  const imports = Array.from({ length: 8 }, (_, i) => `@import url("data:text/css,b{top:${i}px}");`);
  const root = page(`<div>${'<p>x</p>'.repeat(2000)}</div>`, imports.join(''));
  const rules = styles[0].sheet!.cssRules as unknown as CSSImportRule[];
  await expect.poll(() => Array.from(rules).every(({ styleSheet }) => styleSheet)).toBe(true);
  // Replies within the call, so any waiting that is measured is the serializer's own.
  clipperWindow.Browser!.sendToExtension = message => answer({ href: message?.href ?? '', responseText: '' });
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // The real functions are taken before they are replaced; the replacements would otherwise call
  // themselves.
  const { setTimeout, setInterval } = globalThis;
  // Whatever delay is asked for, the callback comes after a second, as in a hidden tab.
  vi.spyOn(window, 'setTimeout').mockImplementation(run => setTimeout(run, 1000));
  vi.spyOn(window, 'setInterval').mockImplementation(run => setInterval(run, 1000));
  const begun = performance.now();
  await serialize(root);
  // With a second for each timer, only about four can follow one another; one for each of the
  // eight imports would take too long.
  expect(performance.now() - begun).toBeLessThan(5000);
});

test('pictures of other origins, moving ones and unloaded ones keep their address', () => {
  // Never gets a source, so it has nothing loaded that could be drawn.
  const image = new Image();
  for (const address of ['http://b.test/a.png', `${location.origin}/a.gif?x`, `${location.origin}/a.png`]) {
    // A foreign origin, a GIF despite the query behind its name, and a picture of the own origin
    // that isn't loaded: each address must come back unchanged, with no exception.
    expect(serializer.convertImgSrcToBase64IfPossible(image, address)).toBe(address);
  }
});
