/*
 * Follows the way from an article's links to its further pages: splitting addresses, filtering and
 * choosing links, removing scripts, and finally the component as a whole. The link tests work on
 * records built from a detached element and need no component. The last two tests pair `initNext`
 * with `initDetect` on the real document, and both empty the body at the end because the container
 * with its frames hangs there.
 */
import { expect, test, vi } from 'vitest';
import { watchPage } from '../../common/testing/watchPage';
import type { DetectComponent } from '../detect/DetectComponent';
import { ExploreRecord } from '../detect/ExploreRecord';
import { initDetect } from '../detect/initDetect';
import { queryLib } from '../queryLib/queryLib';
import { initNext, withoutScripts } from './initNext';
import type { NextPageComponent, NextPageResult } from './NextPageComponent';
import { captionOf, chooseNextLink, getURLDomain, getURLPath, possibleLinks } from './possibleLinks';

const held = watchPage();
const page = 'http://paper.test/news/tides';
/**
 * The same lists that `initNext` gives its component. Characters beyond ASCII are written as
 * decimal references because `captionOf` returns captions in that form.
 */
const keywords = {
  _next_page_keywords: ['next page', 'next', 'vorw&#228;rts', 'weiter', '&#27425;&#12408;'],
  _next_page_keywords_not: ['article', 'story', 'post', 'comment', 'section', 'chapter'],
};

/**
 * `taken` holds the addresses of pages already read; by default that is the current page. The
 * factor 0.5 is the one that `nextPage__find` passes.
 */
function possible(html: string, taken: string[] = [page]) {
  const box = document.createElement('div');
  box.innerHTML = html;
  const links = Array.from(box.querySelectorAll('a'), (link, i) => new ExploreRecord(link, i, 0, 0, 0));
  return possibleLinks(page, taken, links, 0.5);
}

const choose = (html: string, number = 2) => chooseNextLink(possible(html), number, keywords)?._href;

test('splits an address at its path', () => {
  expect([getURLDomain(page), getURLPath(page)]).toEqual(['http://paper.test', '/news/tides']);
  expect([getURLDomain('http://paper.test'), getURLPath('http://paper.test')]).toEqual([
    'http://paper.test',
    '',
  ]);
});

test('only near pages of the same site are possible, nearest first', () => {
  // The farther link `b` stands first in the markup, so the expected order can't come from the
  // document.
  const found = possible(`<a href="${page}/page/2">b</a><a href="${page}/2">a</a><a href="${page}#notes">c</a>
    <a href="http://other.test/news/tides/2">d</a><a href="http://paper.test/x">e</a><a href="${page}">f</a>
    <a href="http://paper.test/about/us/and/everybody/else">g</a>`);
  expect(found.map(link => link._caption)).toEqual(['a', 'b']);
});

test.each([
  ['a keyword', `<a href="${page}/a">2</a><a href="${page}/b">Next</a>`, '/b'],
  ['a keyword with an arrow written as a reference', `<a href="${page}/b">Next &gt;</a>`, '/b'],
  ['no keyword with more around it', `<a href="${page}/b">Next »</a>`, undefined],
  ['no next article', `<a href="${page}/b">Next story</a>`, undefined],
  ['the page number', `<a href="${page}/1">1</a><a href="${page}/2">2</a>`, '/2'],
  ['a title on a link without words', `<a href="${page}/b" title="Next page">›</a>`, undefined],
  ['a title on a picture', `<a href="${page}/b" title="Next page"><img></a>`, '/b'],
  ['another language', `<a href="${page}/b">次へ</a>`, '/b'],
])('takes %s', (_, html, address) => {
  // Where no link is expected, `address` is undefined and stays so instead of being joined to the
  // page's address.
  expect(choose(html)).toBe(address && page + address);
});

test('captions lose tags and references', () => {
  // Lower case comes before the reference: `Ü` would be 220, while `ü` is 252.
  expect(captionOf(' <b>Next</b>\n&nbsp;Ü ')).toBe('next &#252;');
});

test('scripts go from a fetched page, also one that never ends', () => {
  expect(withoutScripts('a<script src="x">1</script >b< script>2</script><noscript>3</noscript>c')).toBe(
    'abc',
  );
  expect(withoutScripts('1 < 2<SCRIPT>alert(1)')).toBe('1 < 2');
  // The first tag finds no end, so everything after it is dropped at once and the other tags are
  // never looked at.
  expect(withoutScripts('<script>'.repeat(100_000))).toBe('');
});

test.each([
  ['text/html; charset=utf-8', 1],
  ['application/xhtml+xml', 1],
  [null, 1],
  ['application/json', 0],
  ['text/plain', 0],
])('an answer of the type %s opens %i further page', async (type, frames) => {
  const detect = initDetect({ callbacks: { finished() {} }, window, queryLib }) as DetectComponent;
  const next = initNext({ callbacks: { newPageFound() {} }, detectComponentInstance: detect });
  if (!next) throw new Error('The component was refused');
  // Without the container `writeToFrame` returns early, and no type would open a frame.
  next.createNextPagesContainer();
  next.nextPage__ajaxComplete(2, '<p>x</p>', 'success', {
    getResponseHeader: () => type,
  } as unknown as XMLHttpRequest);
  // The frame is appended within the call itself, so it can be counted without waiting; only its
  // filling is left to a timer.
  expect(next.nextPages?.element.querySelectorAll('iframe')).toHaveLength(frames);
  // This disconnects the frame, and the interval that waits for its document clears itself on the
  // next tick.
  document.body.innerHTML = '';
  // A site that replaces its page is left alone.
  await expect.poll(held).toEqual([]);
});

test('an article of several pages comes whole: each once and in its order, up to one that was there', async () => {
  const words = ['harbour', 'moonlight', 'fishermen', 'lighthouse'];
  const here = location.href;
  // `address` reads `location.href` at each call, so this path has to stay in place until the last
  // expectation that uses it.
  history.replaceState(null, '', '/news/tides-of-the-harbour');
  const address = (number: number) => `${location.href}/${number}`;
  const body = (number: number) => {
    // The changing words, repeated this often, keep the pages apart: a first fragment at a
    // distance under 100 from that of the first or the latest page ends the search.
    const line = `Twice a day the ${words[number - 1]} ${words[number % 4]} of page ${number} is ${words[number - 1]}. `;
    return `<div>${`<p>${line.repeat(4)}</p>`.repeat(5)}</div><a href="${address(number + 1)}">Next</a>`;
  };
  document.body.innerHTML = body(1);
  const asked: string[] = [];
  const ajax = vi.spyOn(queryLib, 'ajax').mockImplementation((({ url, success }: any) => {
    // The first request finds one entry in `asked` and gets page 2. The fourth asks for page 5 but
    // gets page 4 again, which is recognised and not reported.
    asked.push(url);
    // Behind the last page the site shows it again.
    const text = `<html><body>${body(Math.min(asked.length + 1, 4))}</body></html>`;
    setTimeout(() => success(text, 'success', { getResponseHeader: () => 'text/html' }));
  }) as never);
  const found: NextPageResult[] = [];
  const detect = initDetect({
    callbacks: { finished: () => (next as NextPageComponent).start() },
    window,
    queryLib,
  }) as DetectComponent;
  const next = initNext({
    callbacks: { newPageFound: page => found.push(page) },
    detectComponentInstance: detect,
  });
  if (!next) throw new Error('The component was refused');
  next.createNextPagesContainer();
  detect.start();
  await expect.poll(() => asked).toEqual([2, 3, 4, 5].map(address));
  // Four frames for three reported pages: the mark is set before the content is compared, so the
  // repeated page carries it too.
  await expect.poll(() => document.querySelectorAll('iframe[luzenta_next_page_loaded]')).toHaveLength(4);
  expect(found.map(({ _url }) => _url)).toEqual([2, 3, 4].map(address));
  expect(found.map(({ _html }) => _html.match(/page (\d)/)?.[1])).toEqual(['2', '3', '4']);
  ajax.mockRestore();
  history.replaceState(null, '', here);
  document.body.innerHTML = '';
});
