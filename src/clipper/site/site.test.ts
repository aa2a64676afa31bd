/*
 * Runs the clipper against small pages that are written into the live document as HTML and
 * compares what comes back: the content as a string, the addresses of pictures and videos, and a
 * few helpers by themselves. A new bridge with default settings is put on the global object before
 * a test, and the clipper's code finds it there, so a test changes a setting by calling init again
 * on the same bridge. The body, the meta elements with a property and the webkit object are
 * cleared afterwards. The address and the canonical link are not part of that, so the tests that
 * change them put them back themselves. Where the size of a picture matters, the test waits for
 * its decoding before it clips.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { siteOf } from './Content';
import { KOVLog } from './KOVLog';
import { QZClipperBridge } from './QZClipperBridge';
import { extension } from './QZDOMClipper';
import { QZUtility } from './QZUtility';
import { shownElements } from './shownTree';

/**
 * Both names live on the real global object, so what one test leaves here is seen by the next
 * unless it is set anew or cleared.
 */
const globals = globalThis as { QZPageBridge?: QZClipperBridge; webkit?: unknown };
let bridge: QZClipperBridge;

// The order of tests does not matter to the settings, because a bridge is never carried over: it
// starts from an empty init and takes the place of the one before. The spy on console.log keeps
// the output quiet and also records the calls, which two tests below read.
beforeEach(() => {
  bridge = new QZClipperBridge();
  bridge.init({});
  globals.QZPageBridge = bridge;
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

// The selector takes only meta elements that have a property attribute, which is what the helper
// meta adds. Other things put into the head, such as a link, stay unless their test removes them.
afterEach(() => {
  document.body.innerHTML = '';
  for (const meta of document.head.querySelectorAll('meta[property]')) meta.remove();
  globals.webkit = undefined;
  // Gives console.log back its real function; the spy is made again before the next test, with an
  // empty list of calls.
  vi.restoreAllMocks();
});

test('a setting that is empty or not named is at its default', () => {
  // A width of 0 counts as not set, so coverWidth gives 252, while the platform 1 and the true are
  // taken as they are.
  bridge.init({ platform: 1, coverWidth: 0, eliminateBackgroundColor: true, wechatImageAttributes: [] });
  expect([bridge.platform(), bridge.coverWidth(), bridge.eliminateBackgroundColor()]).toEqual([1, 252, true]);
  // This bridge has never had init called on it, and still answers with an empty list instead of
  // failing.
  expect(new QZClipperBridge().wechatImageAttributes()).toEqual([]);
  // A second init replaces the settings and does not add to them: the platform goes from 1 back to
  // 0 and the flag from true back to false, though neither is named in the new call.
  bridge.init({});
  expect([bridge.platform(), bridge.eliminateBackgroundColor()]).toEqual([0, false]);
  expect(bridge.weChatImagePattern()).toBe('rich_pages|wxw-img');
});

test('the document is ready for one receiver', () => {
  // Here there is neither a notifyFunc nor a webkit object, and the call must simply do nothing.
  // An exception would end the test at this point.
  bridge.notifyDocReady();
  const postMessage = vi.fn();
  globals.webkit = { messageHandlers: { notificationHandler: { postMessage } } };
  bridge.notifyDocReady();
  // The outer list holds the calls and the inner one the arguments, so this asks for exactly one
  // call with one argument, the message in its wrapper.
  expect(postMessage.mock.calls).toEqual([[{ clipNotification: { type: 'docReady' } }]]);
  const notifyFunc = vi.fn();
  // With both receivers present, notifyFunc takes the message and the handler gets nothing more.
  // Its count is still the one from before, which is how the last line tells that the page was not
  // announced twice.
  bridge.init({ notifyFunc });
  bridge.notifyDocReady();
  expect(notifyFunc).toHaveBeenCalledOnce();
  expect(postMessage).toHaveBeenCalledOnce();
});

/**
 * Adds meta elements to the head from pairs of key and content. A pair without content gives an
 * element that lacks the attribute altogether, which is not the same as an empty one; the test of
 * the missing title needs that difference.
 */
const meta = (...list: [key: string, content?: string][]) => {
  for (const [key, content] of list) {
    const element = document.createElement('meta');
    element.setAttribute('property', key);
    if (content !== undefined) element.content = content;
    document.head.append(element);
  }
};

test('a page tells its title, description and picture', () => {
  // Both titles are there, and the result has to be "a" and not "d": og:title goes before
  // twitter:title.
  meta(['og:title', 'a'], ['og:description', 'b'], ['og:image', 'c'], ['twitter:title', 'd']);
  expect(new QZUtility().findWebPageBasicInfo()).toEqual({ title: 'a', desc: 'b', cover: 'c' });
});

test('a title without content is no value, one that is missing is the document’s', () => {
  document.title = 'Tides';
  // The three steps build on one another. Without a meta element the title of the document is
  // used. With an og:title that has no content the answer is null, and it does not fall back. With
  // the pattern /./ passed in, the document's title comes back, though the same meta element is
  // still in the head.
  expect(new QZUtility().findWebPageBasicInfo().title).toBe('Tides');
  meta(['og:title']);
  expect(new QZUtility().findWebPageBasicInfo().title).toBeNull();
  expect(new QZUtility().findWebPageBasicInfo(/./).title).toBe('Tides');
});

test('a cover has at least the size that the host asks', () => {
  // The pictures have no source, so their size comes from the attributes alone. The first is
  // exactly at the default width of 252 and passes, which makes the limit inclusive; the second is
  // one pixel narrower and fails at the same height.
  document.body.innerHTML = '<img width="252" height="189"><img width="251" height="189">';
  const images = [...document.querySelectorAll('img')];
  expect(images.map(image => new QZUtility().isValidCoverImage(image))).toEqual([true, false]);
  expect(console.log).toHaveBeenCalledWith('[DEBUG] isValidCoverImage Width: 252, height:189');
  // The utility asks the bridge for the width when it is called: with 300 set, the picture of 252
  // that has just passed is refused.
  bridge.init({ coverWidth: 300 });
  expect(new QZUtility().isValidCoverImage(images[0])).toBe(false);
});

// What decides is where the video stands. Inside the content container it makes the page a video
// note, and nothing is expected of it. Beside the container it belongs to a live photo, and the
// picture of the gallery is still clipped. The optional chaining in the test lets a clip that is
// absent count as undefined.
test.each([
  [
    'an image note',
    '<div class="content-container"><p>x</p></div><div class="image-gallery-container"><img src="http://a.test/1.jpg"></div>',
    ['http://a.test/1.jpg'],
  ],
  [
    'a live photo',
    '<div class="content-container"><p>x</p></div><video src="v"></video><div class="image-gallery-container"><img src="http://a.test/1.jpg"></div>',
    ['http://a.test/1.jpg'],
  ],
  ['a video note', '<div class="content-container"><p>x</p><video src="v"></video></div>', undefined],
])('clips %s', (_, html, sources) => {
  bridge.init({ platform: 1 });
  document.body.innerHTML = html;
  expect(extension.clipXiaoHongshuArticle()?.imageSources).toEqual(sources);
});

test('clips the article of another site by its text and its names', () => {
  // The sidebar has nine copies of this sentence and the article only four, three in its first
  // paragraph and one in its second. Length alone would therefore choose the sidebar, and the
  // names of the boxes have to outweigh it.
  const text = 'Twice a day the sea leaves the harbour, and twice it returns to the boats. ';
  document.body.innerHTML = `<div class="sidebar">${`<p>${text}</p>`.repeat(9)}</div>
    <div class="article"><p style="color:red;background-color:blue" onclick="x()">${text.repeat(3)}</p><p>${text}</p>
    <img class="rich_pages" data-src="http://a.test/1.jpg" data-w="640">
    <img src="data:image/svg+xml,<svg></svg>" data-actualsrc="http://a.test/2.jpg">
    <style>.folded{display:none}</style><p class="folded">Secret</p><pre><span class="comment">// ebb</span></pre>
    <div class="comment">First!<img src="http://a.test/face.jpg"></div></div>`;
  bridge.init({ eliminateBackgroundColor: true });
  const clip = extension.clipArticle();
  // The first picture has its address in data-src, the second shows an empty drawing until
  // data-actualsrc is loaded. The face in the comment box must not be listed, since the host would
  // then fetch a picture that the content does not have.
  expect(clip.imageSources).toEqual(['http://a.test/1.jpg', 'http://a.test/2.jpg']);
  // The colour of the text stays, while the ground goes because eliminateBackgroundColor is set.
  // Without that setting this expectation would not follow.
  expect(clip.content).toContain('<p style="color:red;">Twice');
  // The clip must work without the page's scripts, so the address moves from data-src to src and
  // the 640 of data-w becomes an ordinary width.
  expect(clip.content).toContain('src="http://a.test/1.jpg" width="640"');
  // The name "comment" occurs twice in the page: on a span in code, where it marks a remark of the
  // program, and on a box with what readers say. The first has to stay and the second has to go,
  // so the name by itself is not enough to drop an element.
  expect(clip.content).toContain('// ebb');
  expect(clip.content).not.toMatch(/onclick|Secret|First/);
});

test('an article is there though all around it is named after what stands beside it', () => {
  const text = 'Twice a day the sea leaves the harbour, and twice it returns to the boats. ';
  // The outer box has "sidebar" in its name but holds the article as well as the menu. Dropping it
  // by its name would lose both paragraphs; only the list in it may go.
  document.body.innerHTML = `<div class="has-sidebar"><ul><li>Menu</li></ul><div><p>${text}</p><p>${text}</p></div></div>
    <div>All rights are reserved by the harbour</div>`;
  const { content } = extension.clipArticle();
  expect(content.match(/Twice/g)).toHaveLength(2);
  expect(content).not.toContain('Menu');
});

/**
 * The marker words make the pages below countable. This paragraph has "Twice" with a capital once,
 * and its second "twice" is not matched, so the number of matches is the number of copies kept.
 * The other paragraph differs only in its first word, so neither its length nor its style gives it
 * away, and it is recognised by "Not a day". "Menu" marks further text that must stay out.
 */
const tides = '<p>Twice a day the sea leaves the harbour, and twice it returns to the boats that wait.</p>';
const other = tides.replace('Twice', 'Not');
const menu = '<div><ul><li>Menu</li></ul></div>';
const teaser = `<div><h4><a href="/moon">Moon</a></h4>${other}</div>`;

// Each row has the end of a sentence, a page and the number of times "Twice" must be found. The
// number counts headings and list entries too: the row with facts in a column has 1 heading, 5
// paragraphs and 7 entries, which makes 13, and the row with many authors has 1 + 12 + 12 + 5 =
// 30. When a row is added, what belongs to the article should say "Twice" and what does not should
// say "Menu" or use the other paragraph, or else the test cannot tell them apart.
test.each([
  [
    'stands in several boxes',
    `${menu}<div><div class="part-1">${tides}</div><hr><div class="part-2">${tides}${tides}</div></div>`,
    3,
  ],
  [
    'has a box for what a press unfolds',
    `${menu}<div>${tides}${tides}<a>Read on</a><div><div>${tides.repeat(6)}</div></div></div>`,
    8,
  ],
  [
    'has a box whose name others have too',
    `<div>${menu}<div class="text">${tides.repeat(6)}</div><div><div class="text">${other}</div></div></div>`,
    6,
  ],
  [
    'is shorter than what others say to it',
    `<div class="post">${tides}</div><div class="comments">${other.repeat(30)}</div>`,
    1,
  ],
  [
    'has a column at its side',
    `<div><div class="col-md-8">${tides.repeat(6)}</div><div class="col-md-4">${other.repeat(3)}</div></div>`,
    6,
  ],
  [
    'has facts in a column at its side',
    `${menu}<div class="row"><div class="col-md-8"><h1>Twice</h1>${tides.repeat(5)}</div>
      <div class="col-md-4"><ul>${'<li>Twice in 25 hours</li>'.repeat(7)}</ul></div>
      <div class="col-md-2"><ul>${'<li><a href="#ebb">Menu of chapters</a></li>'.repeat(7)}</ul></div></div>
      <div>${other}</div><div style="position:fixed;top:0">${'<p>Menu of all that we store</p>'.repeat(5)}</div>`,
    13,
  ],
  [
    'has more code than text',
    `${menu}<div>${tides}<div><pre>${'f(a, b, c, d, e, f); '.repeat(30)}</pre></div>${tides.repeat(4)}</div>`,
    5,
  ],
  [
    'follows a notice, in a box named after what stands at its side',
    `<div><div>${other}</div></div><div class="has-sidebar"><div><h1>Tides</h1>${tides.repeat(6)}</div></div>`,
    6,
  ],
  [
    'has notes and headings in boxes of their own',
    `<div class="post"><div class="section-header"><h2>Twice</h2></div>${tides.repeat(4)}
      <section class="footnotes"><ol><li>Twice in 25 hours</li></ol></section><div class="footer">${other}</div></div>`,
    6,
  ],
  [
    'has chapters named like what stands around an article',
    `${menu}<main><section id="tides"><h2>Tides</h2>${tides.repeat(4)}</section>
      <section id="footer-notes"><h2>Footer notes</h2>${tides.repeat(2)}</section>
      <section id="comments"><h2>Comments<a href="#comments">#</a></h2>${tides}</section></main>`,
    7,
  ],
  [
    'is shorter than the teasers behind it, whose boxes have the same name',
    `<main><div class="post"><h1>Tides</h1>${tides}</div>
      ${`<div class="post"><h2><a href="/moon">Moon</a></h2>${other}</div>`.repeat(4)}</main>`,
    1,
  ],
  [
    'has an introduction in a box of its own, and a letter to order behind it',
    `<div class="page"><div class="intro">${tides}</div><div class="text">${tides.repeat(5)}</div>
      <h3>Menu</h3><div class="letter">${other}</div></div>`,
    6,
  ],
  [
    'ends behind a box of its own',
    `${menu}<div><div class="text">${tides.repeat(5)}</div><div class="box">${tides}</div>${tides}</div>`,
    7,
  ],
  [
    'has what it takes at the side, steps and notes, each in a box of its own name',
    `${menu}<div class="soup"><h1>Soup</h1><div style="display:flex"><div class="takes"><h2>Takes</h2>${tides}</div>
      <div class="steps"><h2>Steps</h2>${tides.repeat(6)}</div></div><div class="hints"><h2>Hints</h2>${tides}</div>
      <div class="more"><h2>More</h2><h3><a href="/moon">Moon</a></h3>${other}</div></div><div>${other}</div>`,
    8,
  ],
  [
    'has its text in one box and links to its sources behind it',
    `${menu}<article><h1>Twice</h1><div class="text">${tides.repeat(3)}</div><table><tr><td>Twice</td></tr></table>
      <ul>${'<li><a href="/book">The moon and the harbour</a></li>'.repeat(4)}</ul></article>`,
    5,
  ],
  [
    'is hardly more than links, above a line that names the owner',
    `<div><div><h1>Twice</h1>${tides}<ul>${'<li><a href="/book">The moon and the harbour</a></li>'.repeat(4)}</ul></div></div>
      <div>All rights are reserved by the harbour</div>`,
    2,
  ],
  [
    'has a row of two columns that are not as wide as one another',
    `${menu}<div><div class="row"><div class="col-12">${tides.repeat(6)}</div></div>
      <div class="row"><div class="col-4">${tides}</div><div class="col-8">${tides.repeat(2)}</div></div></div>`,
    9,
  ],
  [
    'has its sources behind the box with its title, before what the site says of itself',
    `${menu}<div><div class="text"><h1>Twice</h1>${tides.repeat(5)}</div><div class="from"><h3>Twice</h3><p>Harbour log,
      page 3. Pilots of the harbour, their letters and tables. Printed at the pier in 1924, second edition.</p></div>
      <div class="links"><ul>${'<li><a href="http://sea.test/">Twice</a></li>'.repeat(2)}</ul></div>
      <div class="more">${'<p><a href="/moon">The moon and the harbour</a></p>'.repeat(4)}</div><div class="we">${other}</div></div>`,
    9,
  ],
  [
    'has chapters under the names of other pages, behind an introduction',
    `${menu}<div><div class="intro"><h1>Twice</h1>${tides}</div><div class="list">${`<h3><a href="/moon">Twice</a></h3>${tides}${tides}`.repeat(6)}</div></div>`,
    20,
  ],
  [
    'is shorter than the teasers at its side and below it, under headings of their own',
    `<div><div class="row" style="display:flex"><div><h1>Twice</h1>${tides}</div><div><h3>Menu</h3>${teaser.repeat(2)}</div></div>
      <div class="row"><h2>Menu</h2><div>${teaser.repeat(3)}</div></div></div>`,
    2,
  ],
  [
    'is shorter than what the site asks before one reads, stands below a short menu and above short teasers',
    `<div><div style="position:fixed;bottom:0">${other.repeat(6)}</div></div><div><a href="/">Menu</a></div>
      <div><h1>Twice</h1>${tides}${tides}</div><div><h2>Menu</h2>${'<div><a href="/moon">Menu of soups</a> 9.50</div>'.repeat(5)}</div>`,
    3,
  ],
  [
    'is a table of names that lead to pages of their own',
    `${menu}<main><div><h1>Twice</h1>${tides}</div><div class="scroll"><table>${'<tr><td>1</td><td><a href="/club">Twice</a></td></tr>'.repeat(20)}</table></div></main>`,
    22,
  ],
  [
    'has its title in the narrow column at its side',
    `${menu}<div style="display:flex"><div class="side"><h1>Twice</h1>${tides}</div><div class="text">${tides.repeat(6)}</div></div>`,
    8,
  ],
  [
    'ends with names that lead to pages of their own, each with a word on it',
    `${menu}<div><div><h1>Twice</h1></div><div class="text">${tides.repeat(5)}</div>
      <div class="cast"><h3>Twice</h3>${'<div><a href="/ada">Ada Quill</a> Twice a pilot</div>'.repeat(9)}</div></div>`,
    16,
  ],
  [
    'begins with a row of pictures and ends with a box that is short beside them',
    `${menu}<div><div class="row">${'<img width="300" height="200">'.repeat(4)}<p>Twice</p></div>${tides}<div class="box">${tides}</div></div>`,
    3,
  ],
  [
    'has links to other articles amid its paragraphs, and those that it announces',
    `<article>${tides}${tides}<div><b>Menu</b>${'<p><a href="/moon">Menu of soups and the harbour</a></p>'.repeat(4)}</div>${tides}
      <p>Twice a pilot:</p><div>${'<p><a href="/ada">Twice, said Ada Quill in the harbour</a></p>'.repeat(4)}</div>${tides}
      <div>${'<p><a href="#ebb">Twice the moon and the harbour</a></p>'.repeat(4)}</div>${tides}</article>`,
    14,
  ],
  [
    'stands in no box, below one with a menu',
    `<div>${'<a href="/moon">Menu</a> '.repeat(5)}</div><h1>Twice</h1><pre>${tides.repeat(5)}</pre>`,
    6,
  ],
  [
    'has many authors between its title and its text, in a box with the title or beside it',
    `${menu}<main><div><h1>Twice</h1><div>By ${'<a href="/ada">Twice Ada</a>, '.repeat(12)}</div></div>
      <div class="text"><div>With ${'<a href="/ada">Twice Ada</a>, '.repeat(12)}</div>${tides.repeat(5)}</div></main>`,
    30,
  ],
  [
    'has short menus above, amid and below its text',
    `<div>${`<p>${'<a href="/moon">Menu</a> | '.repeat(3)}</p>`}</div><h1>Twice</h1><div>By <a href="/ada">Twice Ada</a></div>${tides}${tides}
      <div>${'<a href="/moon">Menu</a> | '.repeat(3)}</div>${tides}<p>Twice:</p><div>${'<a href="/ada">Twice</a> '.repeat(3)}</div>${tides}
      <div><ul>${'<li><a href="/moon">Menu</a></li>'.repeat(3)}</ul></div>`,
    10,
  ],
  [
    'tells of places under names that lead to their own pages, before teasers whose pictures lead on, too',
    `${menu}<main><div class="text"><h2>Twice</h2>${tides}${`<div><a href="/ada"><h3>Twice</h3></a>${tides.repeat(3)}</div>`.repeat(3)}
      ${`<div><h3><a href="http://sea.test/">Twice</a></h3>${tides.repeat(3)}</div>`.repeat(3)}${tides}</div>
      <div class="more"><h2>Menu</h2>${`<div><a href="/moon"><img width="300" height="200"><h3>Moon</h3></a>${other}</div>`.repeat(3)}</div></main>`,
    27,
  ],
  [
    'ends before the next one, which comes as one reads on',
    `<div><article class="post"><h1>Twice</h1>${tides.repeat(5)}</article><article class="post"><h1><a href="/moon">Moon</a></h1>${other.repeat(5)}</article></div>`,
    6,
  ],
  [
    'has boxes that are named after football, a menu of meals or a column at their side',
    `<div><h1>Twice</h1>${tides}${tides}</div><div class="football">${tides}${tides}</div>
      <div class="menu"><div class="menu-item">Twice</div></div><div class="has-sidebar"><div>${tides.repeat(3)}</div>
      <div class="sidebar">${'<p><a href="/moon">Menu</a></p>'.repeat(3)}</div></div>`,
    9,
  ],
  [
    'is a song whose lines lead to notes on them',
    `<div>${'<a href="/moon">Menu</a> '.repeat(5)}</div><div><h1>Twice</h1>${tides}</div><div>[The first part of it]<br>${'<a href="/ada">Twice a day the sea leaves</a><br>'.repeat(8)}</div>`,
    10,
  ],
  [
    'is a list of links',
    `<div>${'<a href="/moon">Menu</a> '.repeat(5)}</div><div><h1>Twice</h1><ul>${'<li><a href="/ada">Twice a day the sea leaves</a></li>'.repeat(9)}</ul></div>
      <div class="more">${'<a href="/moon">Menu</a> '.repeat(25)}<p>Menu</p></div>`,
    10,
  ],
  [
    'is a list of links without a title',
    `<div><ul>${'<li><a href="/ada">Twice a day the sea leaves</a></li>'.repeat(9)}</ul></div>`,
    9,
  ],
  [
    'is a row of posts, some of them short',
    `${menu}<div>${[3, 3, 1, 1].map(length => `<div class="post"><h2><a href="/ada">Twice</a></h2>${tides.repeat(length)}</div>`).join('')}</div>`,
    12,
  ],
  [
    'tells who plays on which day, behind a short text',
    `${menu}<div><div class="text"><h1>Twice</h1>${tides}${tides}</div>${`<div class="day"><h2>Twice</h2>${'<a href="/ada">Twice Ada</a> '.repeat(4)}</div>`.repeat(2)}</div>`,
    13,
  ],
  [
    'is short, above headlines in Chinese and what the site says on each page',
    `<div><div><h1>Twice</h1>${tides}<table><tr><td>Twice</td></tr></table></div>
      <div class="list"><h3>Menu</h3>${'<p><a href="/bridge">港口新桥今日正式通车市民可免费乘坐渡轮</a></p>'.repeat(5)}</div></div>
      <div><ul>${'<li><a href="/moon">Menu</a></li>'.repeat(5)}</ul><p>© 2026 Menu of soups. All rights reserved.</p></div>`,
    3,
  ],
  [
    'is a post, between its author and its time',
    `${menu}<div><div><a href="/ada">Twice Ada</a></div><div>${tides}</div><p>Twice, May 4</p><div>${'<a href="/more">Menu</a> '.repeat(4)}</div></div>`,
    3,
  ],
  [
    'ends with what it says of copyright',
    `${menu}<div><div>${tides.repeat(3)}</div><div><p>Twice the copyright of a letter has gone to whoever wrote it.</p></div></div>`,
    4,
  ],
  [
    'is interrupted by what the site sends by letter',
    `<h1>Twice</h1>${tides}<div>${other}<input type="email"></div>${tides}`,
    3,
  ],
  [
    'says little',
    `<div><h1>Twice a day, at noon and at midnight</h1><div><p>Twice at most.</p></div></div>`,
    2,
  ],
  [
    'begins in its head, and has others that the site recommends behind it',
    `<main><div class="post-header"><div><h1>Twice</h1></div><div class="post-header-detail">${tides}</div></div>
      <div class="text">${tides.repeat(5)}</div><div class="recommend-box">${`<div>${other}</div>`.repeat(5)}</div></main>`,
    7,
  ],
  [
    'is an interview',
    `<div>${`<div class="question">${tides}</div><div class="answer">${tides.repeat(5)}</div>`.repeat(2)}</div>`,
    12,
  ],
  [
    'consists of letters, each with a head and a foot of its own',
    `${menu}<main><h1>Twice</h1>${`<div class="letter"><div class="letter-header">Twice</div>${tides}<div class="letter-footer">Twice</div></div>`.repeat(3)}</main>
      <div>${`<div class="footer-part">${other}</div>`.repeat(3)}</div>`,
    10,
  ],
  [
    'fades in as one reads',
    `${menu}<div><div>${tides}</div><div style="visibility:hidden">${tides}<b>Twice</b></div>
      <div style="opacity:0">${tides}<div style="position:absolute;opacity:0">${other}</div></div>
      <style>.come{display:block!important}</style><div class="come" style="display:none">${tides}</div></div>`,
    5,
  ],
  [
    'stands in a form whose fields are named like what every element has',
    `<form>${['id', 'style', 'children', 'title', 'append', 'closest', 'contains', 'matches', 'textContent'].map(name => `<input name="${name}">`)}<div id="twice"><h2>Twice</h2>${tides.repeat(3)}</div></form>`,
    4,
  ],
  [
    'stands deep in boxes without names',
    `<div class="rich_media_content">${`<section><section><section>${tides}</section></section></section>`.repeat(4)}</div>`,
    4,
  ],
  [
    'has drawings with links',
    `<div>${tides}${tides}<svg><a href="/sea"><text>Sea</text></a></svg><svg><a xlink:href="/moon"><text>Moon</text></a></svg>${tides}</div>`,
    3,
  ],
  [
    'stands under a short notice that lies over the page',
    `<header><a href="/">Menu</a></header><main><h1>Twice</h1>${tides.repeat(6)}</main><div style="position:fixed;bottom:0"><img width="400" height="300" src="/x.png">Menu of the cookies that we use</div>`,
    7,
  ],
  [
    'has a video that stays in sight as one reads on',
    `<main><h1>Twice</h1>${tides.repeat(3)}<div style="position:fixed;top:0"><video></video>Twice</div>${tides.repeat(3)}</main>`,
    8,
  ],
  [
    'is several posts, each with a head of its own',
    `${menu}<main>${`<div><div class="post-header"><a href="/ada">Twice</a> 3 h</div>${tides}</div>`.repeat(4)}</main>`,
    8,
  ],
  [
    'has the head of the page above it twice, once for phones',
    `${'<div><div class="header"><a href="/">Paper</a> Twice</div></div>'.repeat(2)}<div><h1>Twice</h1>${tides.repeat(3)}</div>`,
    4,
  ],
  [
    'is a list of short lines below its title',
    `${menu}<main><header><h1>Twice</h1></header><div><ul>${'<li>Twice</li>'.repeat(3)}</ul></div></main>`,
    4,
  ],
  [
    'lies over a list of others',
    `<main>${`<article>${other}</article>`.repeat(9)}</main>
      <div role="dialog" style="position:fixed;inset:0"><article>${tides.repeat(4)}</article></div>`,
    4,
  ],
])('an article is whole and alone that %s', (_, html, count) => {
  // The page has to be in the document, not just parsed, because rows depend on computed styles
  // and on places such as fixed or flex boxes. In the row with the form, fields named "children"
  // or "closest" cover the form's own members of that name, so code that reads these straight from
  // the form gets an input element instead.
  document.body.innerHTML = html;
  const { content } = extension.clipArticle();
  // A number that is too low means that part of the article is lost, and one that is too high that
  // something is there twice. With no match at all the result is null, which fails here too.
  expect(content.match(/Twice/g)).toHaveLength(count);
  // The last two words concern the row whose text fades in. Its hidden parts count as text to
  // come: 1 + 2 + 1 + 1 = 5. If the styles that hide them were copied along, the words would be in
  // the clip but nobody could see them. The transparent box laid over the page in that row must be
  // left out, which "Not a day" checks.
  expect(content).not.toMatch(/Menu|Not a day|opacity|visibility/);
});

// The expected text shows where a gap belongs: none inside a word that is partly bold, a space
// between two blocks within a paragraph, and a line break between the blocks of code. Text meant
// only for hearing is left out, so a formula that is there in two forms gives a single x.
test.each([
  ['Un<b>believ</b>able H<sub>2</sub>O', 'Unbelievable H2O'],
  ['今天<strong>天气</strong>很<a href="http://a.test/">好</a>', '今天天气很好'],
  ['<i class="line">Author</i><i class="line">Date</i>', 'Author Date'],
  ['<i class="heard"><math><mi>x</mi></math></i><i aria-hidden="true">x</i>', 'x'],
  ['12 boats<i class="heard" style="width:1px;height:1px;overflow:hidden">twelve</i>', '12 boats'],
  ['<pre><code class="line">ebb()</code><code class="line">  wait()</code></pre>', 'ebb()\n  wait()'],
  ['<pre><code class="grid"><b>a</b><span>b</span><span>c</span></code></pre>', 'a\nb\nc'],
])('an article’s words are parted as the page parts them: %s', (html, text) => {
  document.body.innerHTML = `<style>.line{display:block} .grid{display:grid} .heard{position:absolute;clip:rect(1px,1px,1px,1px)}</style>
    <div>${tides.repeat(3)}<p>${html}</p>${tides}</div>`;
  // Tags are removed without putting anything in their place. A space or a line break in the
  // result must therefore stand in the text of the clip itself.
  const words = extension.clipArticle().content.replace(/<[^>]*>/g, '');
  // The sentence around the sample ends with "wait." and begins with "Twice". After three copies,
  // the fourth piece of the first split begins with the sample and runs on into the last copy, and
  // the second split cuts that off. The sample "wait()" does no harm, as it has no full stop.
  expect(words.split('wait.')[3].split('Twice')[0]).toBe(text);
});

test.each([
  ['div role="listbox"', 'div role="option"'],
  ['table role="grid"', 'td'],
])('a short mail comes without the list of others beside it, a %s', (list, mail) => {
  // The entry of the table may carry attributes, so the closing tag takes only the part before the
  // first blank: div role="option" is closed by div. The cells are written straight into the
  // table, and the parser adds the body and the row around them.
  const mails = `<${mail}>The ferry will leave from the old pier on Monday, as in each winter</${mail.split(' ')[0]}>`;
  // Fifteen entries are much longer together than the one mail, so the list would win by its
  // length. The roles are what tells the two apart.
  document.body.innerHTML = `<div><${list}>${mails.repeat(15)}</${list.split(' ')[0]}>
    <div role="main"><div role="heading">Keys</div><p>They lie under the third stone behind the boat house. Lock the door when you leave, and put them back.</p></div></div>`;
  const { content } = extension.clipArticle();
  // Both answers are compared at once, so that a failure shows whether the mail is missing, the
  // list is there, or both.
  expect([content.includes('third stone'), content.includes('ferry')]).toEqual([true, false]);
});

test('an article keeps a slider of pictures, which has the role of a list of mails', () => {
  // The roles are those of the list of mails in the test before, but here they hold pictures
  // within an article. The six copies must all be in the clip, so the role alone must not remove a
  // list.
  const boat =
    '<div role="option"><a href="/boat"><img width="600" height="400" src="/boat.jpg">Boat</a></div>';
  document.body.innerHTML = `<div><h1>Tide</h1>${tides.repeat(3)}<div role="listbox">${boat.repeat(6)}</div>${tides.repeat(3)}</div>`;
  expect(extension.clipArticle().content.match(/<img/g)).toHaveLength(6);
});

test('an article that is a table of words has its rows and cells', () => {
  const row =
    '<tr><td>Ebb</td><td>Twice a day the sea leaves the harbour, and the boats that wait.</td></tr>';
  document.body.innerHTML = `${menu}<div><table>${row.repeat(5)}</table></div>`;
  // The anchors make sure that the table is the whole content, without the menu and without a box
  // around it. The tbody is not in the source above: the parser adds it, and the clip keeps it.
  expect(extension.clipArticle().content).toMatch(/^<table[^>]*><tbody><tr><td>Ebb.*<\/table>$/);
});

// In the first row the text before the bold word splits at its line breaks into "Ebb", nothing and
// "  and ", which gives two breaks and two fixed blanks. The text between the bold and the italic
// word is a single line break and counts, because both neighbours are in line. With pre-line the
// blanks around a break vanish, but the wide blank at the start is no space or tab and stays. With
// normal the text is copied as it is.
test.each([
  [
    'pre-wrap',
    'Ebb\n\n  and <b>flood</b>\n<i>#tides</i>',
    'Ebb<br><br>\u00a0\u00a0and <b>flood</b><br><i>#tides</i>',
  ],
  ['pre-line', '　Ebb \n  and <b>flood</b>', '　Ebb<br>and <b>flood</b>'],
  ['normal', 'Ebb\n  and flood', 'Ebb\n  and flood'],
])('a post has the lines that the page shows in its text: %s', (whiteSpace, html, expected) => {
  document.body.innerHTML = `<style>.text{white-space:${whiteSpace}}</style>
    <div>${tides.repeat(3)}<div class="text">${html}</div></div>`;
  // The content can have a closing tag after a break, which is taken out so that the expected
  // lines stay readable. The box is expected without a style: the page's white-space rule does not
  // come along, and the breaks have to do its work.
  expect(extension.clipArticle().content.replaceAll('</br>', '')).toContain(`<div>${expected}</div>`);
});

test('what keeps the place of a picture that is to come says nothing of its shape', async () => {
  const square = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
  document.body.innerHTML = `<div>${tides.repeat(3)}<img src="${square}" data-src="http://a.test/1.jpg" width="300"></div>`;
  // Only after decoding does the picture have a natural size. Without this wait the clipper might
  // find no shape at all, and the test would pass without checking anything.
  await document.querySelector('img')!.decode();
  // The width of 300 is the page's own and stays. A height worked out from the picture that is
  // loaded now would press the real one into a wrong shape, so none may be written.
  expect(extension.clipArticle().content).toContain('<img src="http://a.test/1.jpg" width="300">');
});

test('the numbers that a page draws beside its code leave no empty list', () => {
  document.body.innerHTML = `<div>${tides.repeat(3)}<ul><li></li><li></li></ul><pre>ebb()</pre></div>`;
  // The paragraph must be followed directly by the code; a list that has only empty entries leaves
  // nothing between them.
  expect(extension.clipArticle().content).toMatch(/<\/p><pre>ebb\(\)<\/pre>/);
});

test('the cells of a table that lays out a page are texts of their own', () => {
  const text = 'Twice a day the sea leaves the harbour, and the boats that wait.<br><br>'.repeat(4);
  // The long cell below makes this a table for layout, and its cells become boxes. The two dark
  // grounds are written differently, once as a number without its sign and once as a name, and
  // both come out as rgb(0, 0, 128). They have to be kept, because white letters would vanish on a
  // white page. The width of 9px is dropped.
  document.body.innerHTML = `<table><tr><td>Ann Lee</td><td bgcolor="000080" style="width:9px;color:white">3 May</td><td bgcolor="navy"><font color="white">Tide</font></td></tr><tr><td colspan="3">${text}</td></tr></table>`;
  const ground = 'background-color:rgb(0, 0, 128);';
  expect(extension.clipArticle().content).toContain(
    `<div>Ann Lee</div><div style="${ground}color:white;">3 May</div><div style="${ground}"><font color="white">Tide</font></div>`,
  );
});

test('an article’s colours are there where the page has names for them', () => {
  // The name --ink is defined on a box of the page and would mean nothing in the host, so the clip
  // must have the value, red, in its place.
  document.body.innerHTML = `<div style="--ink:red">${tides.repeat(3)}<b style="color:var(--ink)">Ebb</b></div>`;
  expect(extension.clipArticle().content).toContain('<b style="color:red;">Ebb');
});

test('the host can fetch the pictures and videos that it is told of', () => {
  // Three kinds of short address: one lacks only the protocol, one begins at the root of the site
  // and one is relative to the base of the document. The host does not load them from within the
  // page, so each must come back complete.
  document.body.innerHTML = `<div>${tides.repeat(3)}<img src="//a.test/1.jpg"><img data-src="/2.jpg"><video src="3.mp4"></video></div>`;
  const { imageSources, videoSources } = extension.clipArticle();
  expect(imageSources).toEqual([`${location.protocol}//a.test/1.jpg`, `${location.origin}/2.jpg`]);
  expect(videoSources).toEqual([new URL('3.mp4', document.baseURI).href]);
});

test('an article’s pictures keep their shape, and its drawings what was drawn', async () => {
  const drawn = Object.assign(document.createElement('canvas'), { width: 300, height: 200 });
  // Both addresses are taken while the canvas is still blank, 300 by 200. The first picture is
  // shown at no more than 150 pixels, but its own width of 600 counts, which gives 600 × 200 / 300
  // = 400 for the height. The second is cut to a square of 90; at that height its whole width is
  // 90 × 300 / 200 = 135.
  document.body.innerHTML = `<style>img{max-width:150px} .square{width:90px;height:90px;object-fit:cover}</style>
    <div>${tides.repeat(3)}<img src="${drawn.toDataURL()}" width="600"><img src="${drawn.toDataURL()}" class="square"></div>`;
  // Drawing comes after the pictures have their address, so the canvas now has a different one.
  // The last check would otherwise be met by the pictures and say nothing about the canvas.
  drawn.getContext('2d')!.fillRect(0, 0, 9, 9);
  document.querySelector('div')!.append(drawn);
  await Promise.all(Array.from(document.images, image => image.decode()));
  const { content } = extension.clipArticle();
  // Only the first four numbers belong to the two pictures; what is written for the canvas comes
  // behind them.
  expect(content.match(/(?:width|height)="\d+"/g)?.slice(0, 4)).toEqual([
    'width="600"',
    'height="400"',
    'width="135"',
    'height="90"',
  ]);
  expect(content).toContain(drawn.toDataURL());
});

test('an article has the pictures that only lie behind its boxes, but no patterns', () => {
  // An empty style is not the default: the default applies only when the argument is left out. The
  // box "sand" thus has no background-size and repeats its picture as a pattern. In "sign" the
  // later height of 20px overrides the 300px before it, which leaves a strip. The box "blurred"
  // has a real picture beside its ground, and that one is taken instead.
  const box = (name: string, style = 'background-size:cover', inner = '') =>
    `<div><div style="width:600px;height:300px;background-image:url(http://a.test/${name}.jpg);${style}"></div>${inner}</div>`;
  document.body.innerHTML = `<div>${tides.repeat(3)}${box('sea')}${box('sand', '')}${box('sign', 'background-size:cover;height:20px')}
    ${box('blurred', 'background-size:cover', '<img src="http://a.test/pier.jpg">')}</div>`;
  expect(extension.clipArticle().imageSources).toEqual(['http://a.test/sea.jpg', 'http://a.test/pier.jpg']);
});

test('a post has its photos below its text, and who wrote it', () => {
  document.body.innerHTML = `<div>${menu}<div><div><div>Jo Reed</div><div><p>Twice a day, and more often in spring.</p></div>
    <div class="media"><a href="/sea.jpg"><img src="http://a.test/sea.jpg" width="300" height="225"></a></div><div>More to read</div></div></div></div>`;
  const { content, imageSources } = extension.clipArticle();
  // The flag s lets the dot run over line breaks, so the author may stand anywhere before the
  // text, but must not come after it or be missing.
  expect(content).toMatch(/Jo Reed.*Twice/s);
  expect(imageSources).toEqual(['http://a.test/sea.jpg']);
});

test('each entry that a page draws in an element of its own kind has its line', () => {
  document.body.innerHTML = `<style>list-entry{display:flex}</style>
    <div>${tides.repeat(3)}<list-entry><i>Bread</i><i>€2</i></list-entry><list-entry>Milk</list-entry></div>`;
  // The element's name has no display of its own outside this page, where a rule makes it flex. As
  // a plain span it would run on in the same line, so the block style is written onto both
  // entries.
  expect(extension.clipArticle().content.match(/<span style="display:block;">/g)).toHaveLength(2);
});

test('a post has the photo that its page draws behind the same picture, which nobody sees', async () => {
  // The address of the blank canvas is taken first and then that of the canvas with something
  // drawn on it, which gives two pictures of equal size with different addresses.
  const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 300 });
  const photo = canvas.toDataURL();
  canvas.getContext('2d')!.fillRect(0, 0, 9, 9);
  const shownAtHover = canvas.toDataURL();
  const size = 'width:600px;height:300px';
  document.body.innerHTML = `<style>img{position:absolute;opacity:0;${size}}</style><div>${tides.repeat(3)}
    <div><div style="background-image:url(${photo});${size}"></div><img src="${photo}"><img src="${shownAtHover}"></div></div>`;
  await Promise.all(Array.from(document.images, image => image.decode()));
  // Both pictures are transparent, so being unseen cannot decide. The first has the address of the
  // ground that the page does show, and it is listed once, not once for the ground and again for
  // the picture. The second matches nothing that is shown and is left out.
  expect(extension.clipArticle().imageSources).toEqual([photo]);
});

test('an article has each picture sharp and once, also where the page still shows a blurred one', async () => {
  // The width serves two ends: it makes the addresses differ, and it is the natural width that can
  // be compared with the size on the page. A picture of 20 pixels stretched to 600 is a blurred
  // one, while one of 600 is sharp.
  const drawn = (width: number) => Object.assign(document.createElement('canvas'), { width }).toDataURL();
  const img = (source: string) => `<img src="${source}" style="position:absolute;width:600px;height:300px">`;
  const blurred = img(drawn(20));
  const waiting = (name: string) =>
    `<img src="${drawn(1)}" data-src="http://a.test/${name}.jpg" width="600" height="300">`;
  // Each box is another way of waiting. The first has the sharp picture above two that keep its
  // place. The second names it in data-original. The third has one loaded picture beside two that
  // are to come, and all three count. In the fourth, the quotation mark in the argument closes src
  // and opens data-src, and the address is also in a noscript, yet it may come only once. In the
  // last, {width} is a gap that a script fills, so the address already loaded is kept.
  document.body.innerHTML = `<div>${tides.repeat(3)}<div>${blurred}${img('http://a.test/grey-placeholder.png')}${img(drawn(600))}</div>
    <div>${blurred.replace('style', 'data-original="http://a.test/1.jpg" style')}</div>
    <div><img src="${drawn(500)}">${waiting('a')}${waiting('b')}</div>
    <div>${blurred}<noscript><img src="http://a.test/c.jpg"></noscript>${img('" data-src="http://a.test/c.jpg')}</div>
    <img src="http://a.test/2_800.jpg" data-src="http://a.test/2_{width}.jpg"></div>`;
  // Some addresses here cannot be loaded, and their decode rejects. Promise.all would pass that on
  // and end the test, while allSettled just waits until the others are ready.
  await Promise.allSettled(Array.from(document.images, image => image.decode()));
  const { content, imageSources } = extension.clipArticle();
  expect(imageSources).toEqual([
    drawn(600),
    'http://a.test/1.jpg',
    drawn(500),
    'http://a.test/a.jpg',
    'http://a.test/b.jpg',
    'http://a.test/c.jpg',
    'http://a.test/2_800.jpg',
  ]);
  // The content must name the same pictures in the same order as the list, so that the host can
  // match what it has fetched with its place in the text.
  expect(Array.from(content.matchAll(/<img src="([^"]*)/g), ([, source]) => source)).toEqual(imageSources);
});

test('an article of a shop has its grey shirt, and not the picture that hovering shows in its place', async () => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 600 });
  const img = (source: string, style = '') =>
    `<img src="${source}" style="position:absolute;width:600px;height:300px;${style}">`;
  // The address has "grey" in it, as the placeholder in the test before has, but here it is the
  // colour of the goods. That word alone must not get a picture dropped. The one that hovering
  // shows is loaded and equally large, and goes because it is transparent over a picture that is
  // seen.
  const shirt = 'http://a.test/shirt_grey?wid=600';
  document.body.innerHTML = `<div>${tides.repeat(3)}<a href="/x">${img(shirt)}${img(canvas.toDataURL(), 'opacity:0')}</a></div>`;
  await Promise.allSettled(Array.from(document.images, image => image.decode()));
  expect(extension.clipArticle().imageSources).toEqual([shirt]);
});

test('an article whose title links to it is no teaser, though one came by a longer address', () => {
  const here = location.href;
  // The address changes without loading anything. It has one parameter more than the link in the
  // title, which must still count as the same page, whereas page=3 leads to another one.
  history.replaceState(null, '', '/tides?page=2&from=mail');
  const post = (href: string, text: string) =>
    `<div class="post"><h1><a href="${href}">${text}</a></h1>${text === 'Twice' ? tides : other}</div>`;
  document.body.innerHTML = `<main>${post('/tides?page=2', 'Twice')}${post('/tides?page=3', 'Moon').repeat(4)}</main>`;
  const { content } = extension.clipArticle();
  // The address is put back before the checks, because a failed check ends the test and the tests
  // behind it would run under the wrong address.
  history.replaceState(null, '', here);
  expect(content.match(/Twice/g)).toHaveLength(2);
  expect(content).not.toContain('Moon');
});

test('nor is one whose title has the address that the page calls its own', () => {
  const own = Object.assign(document.createElement('link'), {
    rel: 'canonical',
    href: 'http://a.test/tides',
  });
  // The address of the page itself does not fit the title's link, so only this element can say
  // that the link leads to the page one is on. The cleaning after each test does not cover it; the
  // test removes it before its check.
  document.head.append(own);
  document.body.innerHTML = `<main><div class="post"><h1><a href="http://a.test/tides">Twice</a></h1>${tides}</div>
    <div class="said">${`<div>${other}</div>`.repeat(4)}</div></main>`;
  const { content } = extension.clipArticle();
  own.remove();
  expect(content.match(/Twice/g)).toHaveLength(2);
});

test('a short text has the small pictures beside it', async () => {
  const drawn = document.createElement('canvas').toDataURL();
  // At 110 pixels the pictures are small enough to pass for decoration, and they stand in a box
  // without words. Beside a text of one sentence they still belong to it.
  const pictures = `<img src="${drawn}" width="110" height="110">`.repeat(3);
  document.body.innerHTML = `${menu}<div><div>${tides}</div><div>${pictures}</div></div>`;
  await Promise.all(Array.from(document.images, image => image.decode()));
  expect(extension.clipArticle().content.match(/<img/g)).toHaveLength(3);
});

test.each(['Paper', '<a href="/">Paper</a>'])(
  'the article’s title is the heading that the page is named after, not "%s"',
  site => {
    const [here, title] = [location.href, document.title];
    // With the page at /tides, a link to the root leads to another page, as the second form of the
    // site's heading needs. The title of the document has both names, "Twice" and "Paper", and the
    // lower heading has to win over the one of higher rank above the menu. The six matches are
    // that heading and five paragraphs.
    history.replaceState(null, '', '/tides');
    document.title = 'Twice - Paper';
    document.body.innerHTML = `<div><h1>${site}</h1>${'<a href="/moon">Menu</a> '.repeat(5)}</div><div><div><h2>Twice</h2></div>
    <div class="text">${tides.repeat(5)}</div><div><a href="/sea">The sea</a> <a href="/moon">The moon</a></div></div>`;
    const { content } = extension.clipArticle();
    history.replaceState(null, '', here);
    document.title = title;
    expect(content.match(/Twice/g)).toHaveLength(6);
    expect(content).not.toMatch(/Paper|Menu/);
  },
);

test('without a heading the article’s title is the largest line that says what the page is named', () => {
  const { title } = document;
  // Two lines fit this title, which also has the name of the site behind them: a small one at the
  // end of the menu, and one of 30px that is split by a break and must be compared without it.
  // Taking the first would draw the menu into the clip, so the size decides.
  document.title = 'Twice a day, seen from the pier_Paper';
  document.body.innerHTML = `<div>${'<a href="/sea">Menu of soups</a> '.repeat(4)}<span>Twice a day, seen from the pier</span></div>
    <div class="news-header"><div style="font-size:30px">Twice a day, seen <br>from the pier</div>May 4</div><div class="text">${tides.repeat(5)}</div>`;
  const { content } = extension.clipArticle();
  document.title = title;
  expect(content.match(/Twice/g)).toHaveLength(6);
  expect(content).not.toContain('Menu');
});

// An ending may have two parts, as with co.uk and com.br, and the site is then named by the part
// before it. In the last row "co" stands before "test" and is itself the name of the site, so it
// must not be taken for part of an ending.
test.each([
  ['www.paper.test', 'paper.test'],
  ['shop.paper.co.uk', 'paper.co.uk'],
  ['paper.com.br', 'paper.com.br'],
  ['www.co.test', 'co.test'],
])('%s belongs to the site %s', (host, site) => {
  expect(siteOf(host)).toBe(site);
});

test('an article that an element draws for itself is there, with what the page has put into it', () => {
  document.body.innerHTML = `${menu}<x-page><div>${tides.repeat(3)}</div></x-page><div>${other}</div>`;
  // The children of x-page stay outside its shadow tree and appear where the slot is. In the order
  // of the page there are thus the heading, the one paragraph that x-lead draws in a tree of its
  // own, and then the three from outside, which makes four. The rule that hides nav applies only
  // within this tree. The mode has to be open, since a closed tree cannot be reached through
  // shadowRoot.
  const shown = document.querySelector('x-page')!.attachShadow({ mode: 'open' });
  shown.innerHTML = `<style>nav{display:none}</style><nav>Menu</nav><h1>Tides</h1><x-lead></x-lead><slot></slot>`;
  shown.querySelector('x-lead')!.attachShadow({ mode: 'open' }).innerHTML = tides;
  const { content } = extension.clipArticle();
  expect(content.match(/Tides|Twice/g)).toEqual(['Tides', ...Array(4).fill('Twice')]);
  expect(content).not.toMatch(/Menu|Not a day/);
});

test('a text of very many lines in one box is read whole', () => {
  // The number is what matters: 200,000 breaks with the body and the box make 200,002 elements.
  // The walk in shownElements keeps its own list of waiting nodes and pushes them one by one.
  // Handing so many to a single push as arguments could exceed what the engine allows for one
  // call.
  document.body.innerHTML = `<div>${'<br>'.repeat(200_000)}</div>`;
  expect(shownElements(document.body)).toHaveLength(200_002);
});

test('a function is named with its arguments where the engine tells them', () => {
  // The body of a class is strict code, where the engine does not give away the arguments of a
  // running function. Only the name can be told for this method.
  class Clip {
    strict(_text: string) {
      KOVLog.prettyFunction(this, true);
    }
  }
  // A function made by the constructor Function is not strict, even if the code around it is, so
  // its arguments can still be read. Written as an ordinary function in this module it would be
  // strict, and the case could not be tested.
  const loose = new Function('log', 'return function loose(text, node) { log.prettyFunction(this, true) }')(
    KOVLog,
  );
  // The function is put on an instance, so that this is a Clip when it runs and the name of the
  // class stands before its own.
  const clip = Object.assign(new Clip(), { loose });
  clip.loose('a', new Text('How tides work'));
  clip.strict('a');
  // A string appears in quotation marks and a text node by its name with the first seven
  // characters of its text: "How tides work" becomes "How tid...". The strict call has no brackets
  // at all, which sets unknown arguments apart from an empty list.
  expect(vi.mocked(console.log).mock.calls).toEqual([
    ['Clip.loose("a", #text[How tid...])'],
    ['Clip.strict'],
  ]);
});
