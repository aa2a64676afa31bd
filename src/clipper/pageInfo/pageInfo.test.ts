/*
 * Checks how a page's article is chosen, and how its text, selection and search engine are read,
 * against small pages written into document.body. Tests of the choice hand chooseArticle a made-up
 * detection result through found; those that build a PageInfo run the real detection components,
 * reached through clipperWindow. These are set anew before each test, so a test may replace one
 * without putting it back. Many expectations hang on lengths, so changing the shared sentence can
 * tip them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DetectResult } from '../detect/DetectComponent';
import { initDetect } from '../detect/initDetect';
import { initNext } from '../nextPage/initNext';
import { clipperWindow } from '../page/clipperWindow';
import { queryLib } from '../queryLib/queryLib';
import { createBridge } from '../start/bridge';
import { chooseArticle, getCommonAncestor } from './chooseArticle';
import { PageInfo } from './PageInfo';
import { getText } from './pageText';
import { searchEngines } from './searchEngines';
import { hostWithoutWww } from './siteTables';

/**
 * The sentence has 74 characters with its last space, 59 without any spaces. One is thus enough to
 * introduce an article (40 letters), but a main part beside the article needs two to reach 100.
 */
const text = 'Twice a day the sea leaves the harbour and twice it returns to the boats. ';
const host = (sites: string[] = []) => ({ getImageSites: () => JSON.stringify(sites) });

beforeEach(() => {
  clipperWindow.Browser = createBridge();
  clipperWindow.PageClipInterface = { ...host(), articleReady() {}, clipFailed() {}, getResource() {} };
  clipperWindow.queryLibForLuzentaComponent = queryLib;
  clipperWindow.initLuzentaComponent__detect = initDetect;
  clipperWindow.initLuzentaComponent__next = initNext;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  document.body.innerHTML = '';
  vi.restoreAllMocks();
});

const found = (...elements: Node[]) => ({ _elements: elements }) as unknown as DetectResult;

test('the article is what detection found, or the deepest element around it', () => {
  document.body.innerHTML = '<div id="a"><h2>t</h2>x<div id="b">text</div></div>';
  const [outer, inner] = ['a', 'b'].map(id => document.getElementById(id) as Element);
  const choose = (result: DetectResult | null) => chooseArticle(result, undefined, host()).article;
  expect(choose(found(inner))).toBe(inner);
  expect(choose(found(outer.childNodes[1], inner))).toBe(outer);
  expect(choose(found(inner.firstChild as Node))).toBe(inner);
  expect(choose(found(inner.firstChild as Node, outer.childNodes[1], inner))).toBe(outer);
  expect(choose(null)).toBe(document.body);
  expect(getCommonAncestor([])).toBeNull();
});

test('a text right in the main part of a page comes without the menus around that', () => {
  const menu = '<nav><a href="/x">Ferries</a></nav>';
  const choose = (html: string) => {
    document.body.innerHTML = menu + html;
    const box = document.querySelector('article, #page') ?? document.body;
    return chooseArticle(found(box), undefined, host()).article.localName;
  };
  expect(choose(`<main>${text}</main>`)).toBe('main');
  expect(choose(`<main>Tides</main>${text}`)).toBe('body');
  expect(choose(`<main hidden>${text}</main>${text}`)).toBe('body');
  // The nine options count as links, so the list marks #page as holding more than the article, and
  // its length isn't held against the section.
  const mails = `<div role="listbox">${`<div role="option">${text}</div>`.repeat(9)}</div>`;
  expect(choose(`<div id="page">${mails}<section role="main">${text}</section></div>`)).toBe('section');
  expect(choose(`<main>${text}</main><footer>${'Harbour Street 1, Norrby. '.repeat(30)}</footer>`)).toBe(
    'main',
  );
  // One link in the box's menu is enough here: withinMain calls holdsSite with a limit of 0, while
  // withTitle allows up to 4.
  expect(choose(`<div id="page">${menu}<main>${text}</main></div>`)).toBe('main');
  // The paragraph between heading and main has 59 letters, over the 40 that make an introduction,
  // so the body stays although main is three times as long.
  const introduced = `<h1>Tide</h1><p>${text}</p><main>${text.repeat(3)}</main>`;
  expect(choose(introduced)).toBe('body');
  expect(choose(`<article>${introduced}</article>`)).toBe('article');
  expect(choose(`<article><h1>Tide</h1><main>${text}</main></article>`)).toBe('article');
});

test('a conversation is chosen, not the list of others beside it', () => {
  // Here main stands outside what detection found, so it must say something by itself: at least
  // 100 characters that aren't links. Two sentences do, five letters don't.
  const choose = (main: string, other = 'div') => {
    document.body.innerHTML = `<div id="all"><${other}>${text.repeat(5)}</${other}></div><div role="main">${main}</div>`;
    return chooseArticle(found(document.getElementById('all') as Element), undefined, host()).article.id;
  };
  expect([choose(text.repeat(2)), choose('Tides')]).toEqual(['', 'all']);
  expect(choose(`<a href="/x">${text}</a>`.repeat(9))).toBe('all');
  // An article may stand beside what the site calls its main part.
  expect(choose(text.repeat(2), 'p')).toBe('all');
  const others = `<div role="grid">${`<div role="row">${text}</div>`.repeat(9)}</div>`;
  document.body.innerHTML = `<div id="all">${others}<div role="main">${text.repeat(2)}</div></div>`;
  expect(chooseArticle(found(document.getElementById('all') as Element), undefined, host()).article.id).toBe(
    '',
  );
});

test('an article that lies over the page is chosen, what asks something there is not', () => {
  // A dialog is looked at before detection's result, so found offers main each time and the dialog
  // alone decides.
  const choose = (inner: string, style = 'position:fixed;inset:0') => {
    document.body.innerHTML = `<main>${text}</main><div role="dialog" style="${style}">${inner}</div>`;
    return chooseArticle(found(document.querySelector('main') as Element), undefined, host()).article
      .localName;
  };
  const story = `<article>${text.repeat(5)}</article>`;
  expect(choose(story)).toBe('div');
  expect(choose(`${text.repeat(5)}<div role="article">So it does</div>`)).toBe('div');
  expect(choose(story, 'display:none')).toBe('main');
  expect(choose(`<p>${text.repeat(5)}</p><button>Accept</button>`)).toBe('main');
  expect(choose(`<article>${text}<button>Subscribe</button></article>`.repeat(5))).toBe('main');
});

test('the article has the page’s title and what stands between the two, but not the whole page for it', () => {
  const story = `<div id="story">${text.repeat(9)}</div>`;
  const title = '<div><h1>Tide</h1>Ada Quill</div><ul><li>The ferry waits</li></ul>';
  const choose = () =>
    chooseArticle(found(document.getElementById('story') as Element), undefined, host()).article.id;
  // The site's name is a heading too, but leads away and is passed over. Title and story then meet
  // in #a, which adds only 25 letters to the story's 531.
  document.body.innerHTML = `<div id="page"><h1><a href="/">Paper</a></h1><div id="a">${title}${story}</div></div>`;
  expect(choose()).toBe('a');
  const slider = `<div role="listbox">${'<a href="/boat">Boat</a>'.repeat(6)}</div>`;
  document.body.innerHTML = `<div id="page"><div id="a"><h1>Tide</h1>${slider}${story}</div></div>`;
  expect(choose()).toBe('a');
  // Title and story meet in #page, which holds 1736 letters, more than twice the story's 531.
  document.body.innerHTML = `<div id="page">${title}${story}<div>${text.repeat(20)}</div></div>`;
  expect(choose()).toBe('story');
  document.body.innerHTML = title + story;
  expect(choose()).toBe('story');
  const menu = `<nav>${'<a href="/x">Ferries</a>'.repeat(6)}</nav>`;
  // The plain heading counts as the title, but nothing except the menu stands between it and the
  // story, and a menu of six links marks #page as the whole site.
  document.body.innerHTML = `<div id="page"><header><h1>Paper</h1>${menu}</header>${story}</div>`;
  expect(choose()).toBe('story');
  // The same menu is outweighed by a paragraph that introduces the story, and 636 letters are
  // under twice 531.
  document.body.innerHTML = `<div id="page">${menu}<h1>Tide</h1><p>${text}</p>${story}</div>`;
  expect(choose()).toBe('page');
});

test('on a site of pictures the largest one is the article', () => {
  // The areas are 81, 9801 and 9801; of the two equal images the first wins, because findImage
  // replaces its best only by a larger one.
  document.body.innerHTML =
    '<img width="9" height="9"><img id="b" width="99" height="99"><img width="99" height="99">';
  const { article } = chooseArticle(found(document.body), undefined, host([location.host]));
  expect(article.id).toBe('b');
  document.body.innerHTML = '<p id="p">x</p>';
  const p = document.getElementById('p') as Element;
  expect(chooseArticle(found(p), undefined, host([location.host])).article).toBe(p);
});

test('a search without results clips as nothing', () => {
  document.body.innerHTML = '<div id="rso"> </div><p>Menu</p>';
  const { Google } = searchEngines();
  const { article } = chooseArticle(found(document.body), Google, host());
  // Asked after the call, the first child is the empty box that was put in, not #rso, whose text
  // is a space.
  expect(article).toBe(document.body.firstChild);
  expect(article.textContent).toBe('');
});

test.each([
  ['an article at the address of an engine is clipped', '?id=1', 'Ebb'],
  ['a search whose results have no place clips as nothing', '?wd=ebb', ''],
])('%s', (_, query, clipped) => {
  // isSearch reads the real address, so the test changes it, and puts it back before the
  // expectation so that a failed one leaves nothing behind for later tests.
  const here = location.href;
  history.replaceState(null, '', `/s${query}`);
  document.body.innerHTML = '<p>Ebb</p>';
  const { article } = chooseArticle(found(document.body.firstChild as Node), searchEngines().Baidu, host());
  history.replaceState(null, '', here);
  expect(article.textContent).toBe(clipped);
});

test.each([
  ['Google', 'https://www.google.co.uk/search?q=a'],
  ['Bing', 'http://cn.bing.com/search?q=a'],
  ['Yahoo', 'https://uk.search.yahoo.com/search?p=a'],
  ['YahooJP', 'https://search.yahoo.co.jp/search?p=a'],
  ['Baidu', 'https://www.baidu.com/s?wd=a'],
  [undefined, 'https://www.google.com.evil.test/search'],
  [undefined, 'https://paper.test/?u=https://www.google.com/'],
])('%s answers at %s', (engine, address) => {
  expect(Object.entries(searchEngines()).find(([, { regex }]) => regex.test(address))?.[0]).toBe(engine);
});

test('the search runs once, and again when the article has gone', () => {
  document.body.innerHTML = `<div id="a">${`<p>${text.repeat(3)}</p>`.repeat(5)}</div>`;
  const detect = vi.fn(initDetect);
  clipperWindow.initLuzentaComponent__detect = detect;
  const info = new PageInfo();
  const callback = vi.fn();
  const article = info.getDefaultArticle(callback);
  expect(article?.textContent).toContain('Twice');
  expect(callback).toHaveBeenCalledWith(article);
  expect(info.getDefaultArticle(callback)).toBe(article);
  expect(detect).toHaveBeenCalledTimes(1);
  // This takes the remembered article out of the page, so the next call has to search again.
  document.body.innerHTML = `<div><p>${text.repeat(9)}</p></div>`;
  expect(info.getDefaultArticle(callback)).not.toBe(article);
  expect(detect).toHaveBeenCalledTimes(2);
});

// 4000 sentences make about 296,000 characters, still under the limit tested below. The callback
// must have been called by the time the call returns, so the work can't be put off to a timer.
test.each([
  ['is large', `<div id="a">${`<p>${text}</p>`.repeat(4000)}</div>`],
  [
    'stands in an element without a box',
    `<div style="display:contents"><div>Menu</div><div id="a">${`<p>${text}</p>`.repeat(9)}</div></div>`,
  ],
])('the article of a page that %s is found within the call', (_, html) => {
  document.body.innerHTML = html;
  const chosen = vi.fn();
  expect(new PageInfo().getDefaultArticle(chosen)).toBe(document.getElementById('a'));
  expect(chosen).toHaveBeenCalledOnce();
});

test('without its components, and on pages too large, the body is the article', () => {
  document.body.innerHTML = `<div>${text}</div>`;
  clipperWindow.initLuzentaComponent__next = undefined;
  expect(new PageInfo().getDefaultArticle(() => {})).toBe(document.body);
  expect(console.warn).toHaveBeenCalledWith("Couldn't find luzenta!");
  // 16,000 sentences make 1,184,000 characters. The component is still missing here, yet the size
  // is reported.
  document.body.innerHTML = `<div>${text.repeat(16_000)}</div>`;
  expect(new PageInfo().getDefaultArticle(() => {})).toBe(document.body);
  expect(console.warn).toHaveBeenCalledWith('Page over 1mb, skipping article detection.');
});

test('a selection in a frame counts', () => {
  // The first is closed to the page.
  document.body.innerHTML = '<iframe sandbox></iframe><iframe></iframe><iframe id="chosen"></iframe>';
  const frame = document.getElementById('chosen') as HTMLIFrameElement;
  const body = frame.contentDocument?.body as HTMLElement;
  body.textContent = 'text';
  // Only the third frame has a selection; the search for it must get past the closed one, whose
  // contentDocument is null, and the empty second.
  frame.contentWindow?.getSelection()?.selectAllChildren(body);
  const info = new PageInfo();
  expect(info.getSelection()?.toString()).toBe('text');
  expect(info.getSelectionFrame()).toBe(frame);
});

test('text is collected in pieces up to a limit', () => {
  const box = document.createElement('div');
  box.innerHTML =
    '<p>one,  two</p><script>no</script><div id="corvantaUserTools">no</div><p>three</p><p>four</p>';
  // Each piece brings its own space: ' one two' has 8 characters, so the walk goes on; ' one two
  // three' has 14, over the 10, so 'four' is never reached.
  expect(getText(box, '', { maxLen: 10, removePunc: true })).toBe(' one two three');
});

test('on a result page only titles and snippets count', () => {
  const rules = searchEngines().Google;
  const box = document.createElement('div');
  box.innerHTML = `Menu <a class="l" href="http://en.wikipedia.org/wiki/Tide">Tide - <b>Wikipedia</b> more</a>
    <span class="st"><span class="f">Jan 1</span>12 likes of the sea</span>`;
  const options = { maxLen: 500, removePunc: false, engine: { name: 'Google', rules } };
  // 'Tide - ' is cut at its divider and marks the link, so 'Wikipedia' and 'more' after it are
  // dropped. 'Menu' is outside the allowed elements, the date is banned, and '12 likes' is removed
  // as boilerplate.
  expect(getText(box, '', options)).toBe(' Tide of the sea');
});

test('hosts are known with and without their first label', () => {
  expect(hostWithoutWww('www.imgur.com')).toBe('imgur.com');
  expect(hostWithoutWww('wwwimgur.com')).toBe('wwwimgur.com');
});
