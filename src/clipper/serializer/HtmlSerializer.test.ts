import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clipperWindow, type TextResourceResponse } from '../page/clipperWindow';
import { HtmlSerializer } from './HtmlSerializer';

let answer: (response: TextResourceResponse) => void;
let requested: string[];
let serializer: HtmlSerializer;
const styles: HTMLStyleElement[] = [];

beforeEach(() => {
  requested = [];
  clipperWindow.Browser = {
    addMessageHandlers: handlers => {
      answer = handlers.content_textResource;
    },
    sendToExtension: message => requested.push(message?.href ?? ''),
  };
  serializer = new HtmlSerializer();
});

afterEach(() => {
  for (const style of styles.splice(0)) style.remove();
  document.body.innerHTML = '';
  vi.restoreAllMocks();
});

function page(html: string, css = ''): Element {
  const style = document.createElement('style');
  style.textContent = css;
  document.head.append(style);
  styles.push(style);
  document.body.innerHTML = html;
  return document.body.firstElementChild as Element;
}

const serialize = (
  element: Element | null,
  keepStyle = true,
  range?: Range,
  frames?: Record<string, string>,
) =>
  new Promise<string>((resolve, reject) => {
    serializer.serialize(
      element,
      range,
      keepStyle,
      (str, error) => (str === null ? reject(error) : resolve(str)),
      frames,
    );
  });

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
  ['mail links work on', '<a href="mailto:jo@a.test">a</a>', '<a href="mailto:jo@a.test">a</a>'],
  [
    'lists hold their items only',
    '<dl><dt>a</dt><div>b</div><dd>c</dd></dl>',
    '<dl><dt>a</dt><dd>c</dd></dl>',
  ],
  [
    'grouped terms stay in their list',
    '<dl><div><dt>a</dt><dd>b</dd></div></dl>',
    '<dl><dt>a</dt><dd>b</dd></dl>',
  ],
  [
    'a picture still to come has its address',
    '<img data-src="http://b.test/a.jpg" src="data:," width="1" height="1">',
    '<img src="http://b.test/a.jpg" width="1" height="1"></img>',
  ],
  [
    'videos are their picture',
    '<video src="v" poster="http://a.test/p"></video>',
    '<img src="http://a.test/p"></img>',
  ],
  [
    'a picture without an address has none',
    '<img src=" " width="1" height="1">',
    '<img src="" width="1" height="1"></img>',
  ],
  [
    'marked text keeps its mark',
    '<highlight>a</highlight>',
    '<span style="x-corvanta:highlighted;background-color:#F6EE96;">a</span>',
  ],
])('without styles: %s', async (_, html, markup) => {
  const clip = await serialize(page(`<div>${html}</div>`), false);
  expect(clip).toBe(`<div>${markup}</div>`);
});

test.each([
  ['the later of two equals', '.a{color:red} .b{color:blue}', 'color:blue;'],
  ['the stronger selector', 'div .a{color:red} .b{color:blue}', 'color:red;'],
  ['what is important', '.a{color:red!important} #p{color:blue}', 'color:red;'],
  ['what is in no layer', '.a{color:red} @layer x{#p{color:blue}}', 'color:red;'],
  ['what applies to the screen', '@media screen{.a{color:red}} @media print{#p{color:blue}}', 'color:red;'],
  ['nested rules', '.a{color:red; &.b{color:blue}}', 'color:blue;'],
  ['a shorthand over its parts', '.a{padding-top:1px} p{padding:0px}', 'padding:0px;'],
  ['values of the page', ':root{--c:red} .a{color:var(--c); top:var(--no, 1px)}', 'color:red;top:1px;'],
  ['no custom or selection properties', '.a{--x:1;user-select:none;top:0px}', 'top:0px;'],
])('of the rules that match wins: %s', async (_, css, style) => {
  const clip = await serialize(page('<div><p id="p" class="a b">x</p></div>', css));
  expect(clip).toContain(`<p style="${style}">x</p>`);
});

test('the own attribute wins, and keeps its addresses', async () => {
  const html = '<div><p style="color:blue;background:url(x.png)" bgcolor="red">x</p></div>';
  const clip = await serialize(page(html, 'p{color:red!important;width:50%}'));
  const directory = document.URL.replace(/[^/]*$/, '');
  expect(clip).toContain('color:blue;width:50%;');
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
  expect(clip).toContain('<li><span style="color:red;">5</span>a</li>');
  expect(clip).toContain('>6</span>b<span style="">&lt;t&gt;</span></li><span style="">\u201c</span></ol>');
});

test('what the page hides stays out, the root apart', async () => {
  const root = page(
    '<div class="x"><p class="x">a</p><p hidden>b</p><p>c</p><dl><div class="x"><dt>d</dt></div></dl></div>',
    '.x{display:none}',
  );
  expect(await serialize(root)).toContain('<div><p>c</p><dl></dl></div>');
});

const picture = (width: number) =>
  URL.createObjectURL(
    new Blob([`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="9"/>`], {
      type: 'image/svg+xml',
    }),
  );
const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=';

test('a picture has the address of what it shows, or will show, and not the size of a dot', async () => {
  const [first, second] = [picture(600), picture(700)];
  const root = page(`<div><picture><source srcset="${first}"><img alt="a"></picture>
    <picture><source srcset="${second}"><img src="${dot}"></picture>
    <img src="${dot}" data-srcset="http://b.test/s.jpg 300w, http://b.test/l.jpg 1200w, http://b.test/xl.jpg 4000w">
    <img loading="lazy" src="http://b.test/own.jpg" srcset="http://b.test/s.jpg 300w">
    <img src="data:," alt="a picture that did not load"></div>`);
  const images = [...document.images];
  await vi.waitFor(() => expect(images[0].naturalWidth + images[1].naturalWidth).toBe(1300));
  await vi.waitFor(() => expect([images[2].complete, images[4].complete]).toEqual([true, true]));
  const clip = await serialize(root, false);
  expect(clip.match(/<img[^>]*>/g)).toEqual([
    `<img src="${first}" alt="a" width="600" height="9">`,
    `<img src="${second}" width="700" height="9">`,
    '<img src="http://b.test/l.jpg">',
    '<img src="http://b.test/own.jpg">',
    '<img src="data:," alt="a picture that did not load">',
  ]);
});

test('the root and its ancestors keep fonts and colours and lose their boxes', async () => {
  page(
    '<form class="o"><table><tr><td class="i"><p class="i">x</p></td></tr></table></form>',
    '.o{color:red;width:9px} .i{font-weight:700;float:left}',
  );
  const clip = await serialize(document.querySelector('p'));
  expect(clip).toMatch(/^<div style="font-size: 16px"><div[^>]*><div[^>]*><div style="color:red;"><table/);
  expect(clip).toContain(
    '<td style="font-weight:700;"><p style="font-weight:700;">x</p></td></tr></tbody></table>',
  );
});

test('a page that hides itself until its scripts have run is clipped', async () => {
  document.body.style.display = 'none';
  page('<p>x</p>', 'html{opacity:0}');
  const clip = await serialize(document.body);
  document.body.removeAttribute('style');
  expect(clip).toContain('<p>x</p>');
  expect(clip).not.toContain('opacity');
});

test('a component shows its own tree, with its own rules, and what stands in its slots', async () => {
  const root = page(
    '<div><x-note><b slot="a">b</b><i>never shown</i></x-note></div>',
    'p{color:red} b{top:0px}',
  );
  const component = root.firstElementChild as Element;
  component.attachShadow({ mode: 'open' }).innerHTML =
    '<style>p{color:blue} b{top:9px}</style><p>a</p><slot name="a"></slot>';
  expect(await serialize(root)).toContain(
    '<div><span><p style="color:blue;">a</p><span><b style="top:0px;">b</b></span></span></div>',
  );
});

test('a selection is all there is', async () => {
  const root = page('<div><p>one two</p><p>three</p><p>four</p></div>');
  const range = document.createRange();
  range.setStart(root.children[0].firstChild as Node, 4);
  range.setEnd(root.children[2], 0);
  expect(await serialize(root, false, range)).toBe('<div><p>two</p><p>three</p></div>');
});

test('frames serialized beforehand take their place', async () => {
  const root = page('<div><iframe data-vq_id="a" width="300"></iframe><iframe></iframe></div>');
  const clip = await serialize(root, false, undefined, { a: '<p>in</p>' });
  expect(clip).toBe('<div><div style="width:300px;position:relative;"><p>in</p></div><div></div></div>');
});

test('a second request shares the result of the first', async () => {
  const root = page('<div>a</div>');
  const [first, second] = await Promise.all([serialize(root, false), serialize(document.head, false)]);
  expect([first, second]).toEqual(['<div>a</div>', '<div>a</div>']);
});

test('a missing element and a callback that throws end well', async () => {
  await expect(serialize(null)).rejects.toThrow(TypeError);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const root = page('<div>a</div>');
  serializer.serialize(root, null, false, () => {
    throw new Error('no');
  });
  expect(await serialize(root, false)).toBe('<div>a</div>');
});

test('the host fetches what an import names, and the page is as it was', async () => {
  const root = page('<div><p>x</p></div>', '@import url("data:text/css,p{color:red}"); p{top:0px}');
  await vi.waitFor(() => expect((styles[0].sheet!.cssRules[0] as CSSImportRule).styleSheet).toBeTruthy());
  const before = document.head.innerHTML;
  const clip = serialize(root);
  expect(requested).toEqual(['data:text/css,p{color:red}']);
  answer({ href: 'http://never.asked/', responseText: 'p{color:green}' });
  answer({ href: requested[0], responseText: 'p{color:blue}' });
  expect(await clip).toContain('<p style="color:blue;top:0px;">');
  expect(document.head.innerHTML).toBe(before);
});

test('pictures of other origins, moving ones and unloaded ones keep their address', () => {
  const image = new Image();
  for (const address of ['http://b.test/a.png', `${location.origin}/a.gif?x`, `${location.origin}/a.png`]) {
    expect(serializer.convertImgSrcToBase64IfPossible(image, address)).toBe(address);
  }
});
