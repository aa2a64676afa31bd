/*
 * Runs the article detection on small pages written into the test document and checks what comes
 * out: title, language, direction, chosen elements and markup. Some tests call `start()` and read
 * the shared `result`, which the `finished` callback fills; others call a single step of the
 * component. Since `result` is read straight after `start()`, the detection has to finish within
 * that call.
 */
import { afterEach, expect, test } from 'vitest';
import { queryLib } from '../queryLib/queryLib';
import type { DetectComponent, DetectRequest, DetectResult } from './DetectComponent';
import { tidyBreaks } from './findInPage';
import { initDetect } from './initDetect';

const sentence = 'Twice a day the sea leaves the harbour and twice it returns to the boats. ';
const text = (times: number) => sentence.repeat(times);
const links = (count: number, caption = 'Ferry times') =>
  Array.from({ length: count }, (_, i) => `<a href="/${i}">${caption}</a> `).join('');

let result: DetectResult | undefined;

/**
 * Builds a component without starting it, so that a test can start it or call one step. `result`
 * is cleared first, lest the article of an earlier run pass for this one. The cast drops the
 * `false` that `initDetect` gives on refusal.
 */
function detect(html: string, options: Partial<DetectRequest> = {}): DetectComponent {
  document.body.innerHTML = html;
  result = undefined;
  return initDetect({
    window,
    queryLib,
    callbacks: {
      finished: found => {
        result = found;
      },
    },
    ...options,
  }) as DetectComponent;
}

afterEach(() => {
  document.title = '';
  document.body.innerHTML = '';
  // The direction sits on the body itself, so emptying the body would leave it to the next test.
  document.body.removeAttribute('dir');
});

test('finds the article among menus and side boxes, with the title above it', () => {
  document.title = 'How tides work - Harbour Paper';
  detect(`<ul>${links(20)}</ul>
    <div id="page"><h2>How tides work</h2><div id="story">${`<p>${text(4)}</p>`.repeat(6)}</div></div>
    <div id="more">${links(15)}</div>`).start();
  const story = document.getElementById('story');
  expect(result?._elements.at(-1)).toBe(story);
  expect(result?._title).toBe('How tides work');
  expect(result?._html.startsWith('<div id="articleHeader"><h1>How tides work</h1></div>')).toBe(true);
  // Both link lists use the caption 'Ferry times', so the absence of 'Ferry' shows that neither
  // got in.
  expect(result?._html).not.toContain('Ferry');
});

test('without a heading the document names the article', () => {
  // Of this title in two parts the one after the dash is taken; the title below has no dash and is
  // taken whole, with its angle brackets escaped.
  document.title = 'Sea <news> - How tides work';
  detect(`<div>${text(10)}</div>`).start();
  expect(result?._title).toBe('How tides work');
  document.title = 'Tides <1>';
  detect(`<div>${text(10)}</div>`).start();
  expect(result?._title).toBe('Tides &lt;1&gt;');
});

test('marks of a language without blanks make the page one', () => {
  detect(`<p>${'海は一日に二度、港を離れる。'.repeat(20)}</p>`).start();
  expect(result?._language).toBe('cjk');
});

test('the direction is read from the page, its blocks and the article', () => {
  document.body.dir = 'rtl';
  detect(`<p>${text(9)}</p>`).start();
  expect(result).toMatchObject({ _rtl: true, _rtl_maybe: false });
  document.body.dir = '';
  // The cell that runs from right to left lies outside the article, so it raises only
  // `_rtl_maybe`.
  detect(`<table><tr><td dir="rtl">x</td></tr></table><div>${text(9)}</div>`).start();
  expect(result).toMatchObject({ _rtl: false, _rtl_maybe: true });
});

test('a page without any text has its body for an article', () => {
  // One short word is below the 5 words and 22 characters that a container needs, which leaves the
  // root of the walk, the body, as the one candidate.
  detect('<p>Short.</p>').start();
  expect(result?._elements).toEqual([document.body]);
});

test('refuses what lacks a callback, a window or the library', () => {
  expect(initDetect()).toBe(false);
  // The casts get incomplete requests past the type checker, since the refusal happens at run
  // time.
  expect(initDetect({ window, queryLib } as unknown as DetectRequest)).toBe(false);
  expect(initDetect({ window, callbacks: { finished() {} } } as unknown as DetectRequest)).toBe(false);
});

test('exploration keeps text and link text apart, and skips what is hidden', () => {
  const component = detect(`<div id="a">one two <a href="/x">three</a> <a>four</a>
    <div style="display:none">hidden</div><script>1</script><button>go</button></div>`);
  // 'four' is plain text because its `a` has no address. The hidden `div` gets no record, and a
  // record does not count itself, hence no containers.
  const record = component.getContent__exploreNodeAndGetStuff(document.getElementById('a') as Element, true);
  expect(record).toMatchObject({
    _length__plain_text: 'onetwofour'.length,
    _length__links_text: 'three'.length,
    _count__links: 1,
    _count__containers: 0,
  });
  expect(component.getContent__exploreNodeAndGetStuff(document.createElement('br'), true)).toBeUndefined();
});

// The sizes sit near the limits: 400 by 80 is only 32000 pixels but wide enough to be large, 100
// by 210 reaches 21000 and is medium, 150 by 120 stays at 18000 and is small. Size alone skips an
// image just when neither side is over 5, so 6 by 5 is small again.
test.each([
  [400, 80, '_count__images_large'],
  [100, 210, '_count__images_medium'],
  [150, 120, '_count__images_small'],
  [5, 5, '_count__images_skip'],
  [6, 5, '_count__images_small'],
] as const)('an image of %d by %d adds to %s', (width, height, field) => {
  const component = detect(`<div id="a"><img style="width:${width}px;height:${height}px"></div>`);
  const record = component.getContent__exploreNodeAndGetStuff(document.getElementById('a') as Element, true);
  const images = Object.entries(record as object).filter(
    ([name, count]) => /images/.test(name) && count === 1,
  );
  expect(images.map(([name]) => name)).toEqual([field]);
});

test('the adjustment step keeps a share and what the ratio leaves of the rest', () => {
  const component = detect('');
  const history = [100];
  // From 100 a share of 0.1 keeps 10, and 22.5 of the other 90 is added: 32.5. The next call keeps
  // half of that, 16.25, and its negative ratio adds nothing. Each new value goes to the front, so
  // the latest score is at index 0.
  component.getContent__computePointsForCandidate__do(0.1, 2, 0.5, history);
  component.getContent__computePointsForCandidate__do(0.5, 1, -1, history);
  expect(history).toEqual([16.25, 32.5, 100]);
});

// The rows give a name, the source and the markup expected. In the first link the parser turns
// `&#9;` into a tab; browsers drop tabs and leading blanks from an address, so it would still run
// as a script and must be recognised despite them. The frame after it names a film host but is
// dropped for its scheme.
test.each([
  ['text stays text', '<p>a &lt; b &amp;copy; "c" d</p>', '<p>a &lt; b &amp;copy; "c" d</p>'],
  [
    'a link that runs loses its address',
    '<a href=" java&#9;script:x()">seaweed</a>',
    '<a target="_blank">seaweed</a>',
  ],
  [
    'a frame that runs is no film',
    '<p>seaweed<iframe src="javascript:void 0//youtube.com"></iframe></p>',
    '<p>seaweed</p>',
  ],
  ['wrappers vanish', '<p><span>sea</span><font>weed</font></p>', '<p>seaweed</p>'],
  ['few attributes stay', '<p id="x" class="y" onclick="z">seaweed</p>', '<p id="x">seaweed</p>'],
  ['empty paragraphs are breaks', '<p> </p>', '<br /><br />'],
  ['near-empty ones go', '<p>ab</p>', ''],
  ['an empty inline element goes', '<p>seaweed<b></b></p>', '<p>seaweed</p>'],
  [
    'a link keeps its address',
    '<p><a href="/x?a=1&amp;b">seaweed</a></p>',
    '<p><a href="/x?a=1&amp;b" target="_blank">seaweed</a></p>',
  ],
  ['a long heading is text', `<h1>${'x'.repeat(131)}</h1>`, 'x'.repeat(131)],
  ['foreign frames go', '<p>seaweed<iframe src="http://ads.test/"></iframe></p>', '<p>seaweed</p>'],
  [
    'films stay',
    '<p>seaweed<iframe src="//player.test/youtube.com" width="9"></iframe></p>',
    '<p>seaweed<div class="readableLargeObjectContainer"><iframe src="//player.test/youtube.com" width="9" /></div></p>',
  ],
])('markup: %s', (_, source, written) => {
  const component = detect(`<div id="a">${source}</div>`);
  // The first child is built and not `#a` itself, so a source must begin with the node that is
  // meant.
  const node = document.getElementById('a')?.firstChild as Node;
  expect(component.getContent__buildHTMLForNode(node, 'the-target')).toBe(written);
});

test('lists of links and floating boxes stay out of the article', () => {
  // The two floating boxes differ in the heading, which is what keeps the second one in the
  // article.
  const component = detect(`<div id="a"><p>${text(30)}</p>
    <div id="links">${links(20, 'Fourteen signs')}</div>
    <div id="box" style="float:right">${'x'.repeat(100)}</div>
    <div id="titled" style="float:right"><h3>Seaweed soup</h3>${'y'.repeat(100)}</div></div>`);
  const html = component.getContent__buildHTMLForNode(document.getElementById('a') as Node, 'the-target');
  expect(html).not.toContain('id="links"');
  expect(html).not.toContain('id="box"');
  expect(html).toContain('id="titled"');
});

test('runs of line breaks shrink', () => {
  const component = detect(`<div id="a">${text(5)}${'<br>'.repeat(5)}${text(5)}<p><br>${text(2)}</p></div>`);
  const { _html: html } = component.getContent__findInPage(window);
  // The five breaks in the middle become three: two pairs shrink to one pair and the odd break
  // stays. The break at the start of the paragraph goes altogether.
  expect(html.match(/<br \/>/g)).toHaveLength(3);
  expect(html).toContain('<p>Twice');

  // A rule that looked at a long run from each of its breaks would take minutes.
  expect(tidyBreaks(`a${'<br />'.repeat(200_001)}b`)).toBe('a<br /><br /><br />b');
});

test('debug operations leave the page alone unless they are asked for', () => {
  const quiet = detect('<p id="a">x</p>');
  const element = document.getElementById('a') as Element;
  expect(quiet.debugOutline(element, 'target', 'first')).toBe(false);
  expect(element.getAttribute('readable__outline')).toBeNull();
  // The second component works on the same element, so the attribute found afterwards can come
  // only from debug mode.
  const loud = initDetect({ window, queryLib, callbacks: { finished() {} }, debug: true }) as DetectComponent;
  loud.debugOutline(element, 'target', 'first');
  expect(element.getAttribute('readable__outline')).toBe('target: first');
});
