/*
 * Feeds pieces of markup to `isContentValid` and checks the verdict, and for refused markup also
 * the text that reaches the log. Two tables stand side by side: markup that could run something,
 * paired with the danger to be named, and markup that only looks like it. The last case is a whole
 * page, which must pass without a request to the addresses it mentions. The logger is shared by
 * the whole module, so the refused cases put in their own before they call the check.
 */
import { expect, test } from 'vitest';
import { setLogger } from '../environment/logger';
import { isContentValid } from './isContentValid';

// The first column is the one danger that gets logged, even where a row holds several. The link
// with `onclick` followed by a script yields a handler, an anchor and a script danger, and the
// script is named because it stands first in `firstTold`. The `noscript` row depends on the second
// reading: renamed to `noframes`, the element ends inside the `title`, and the `img` behind it
// becomes a real element with `onerror`.
test.each([
  ['script tag detected', '<script>1</script>'],
  ['script tag detected', '<svg><script>1</script></svg>'],
  ['script tag detected', '<div><template shadowrootmode="open"><script>1</script></template></div>'],
  ['dangerous iframe tag detected', '<iframe srcdoc="<script>1</script>"></iframe>'],
  [
    'dangerous iframe tag detected',
    `<iframe srcdoc="<&#110;oscript><p title='</&#110;oscript><img src=x onerror=run()>'>"></iframe>`,
  ],
  ['dangerous meta tag detected', '<meta http-equiv="Refresh" content="0;url=data:text/html,x">'],
  ['dangerous anchor tag detected', '<a href="da&#9;ta:image/svg+xml,<svg onload=run()>">x</a>'],
  ['dangerous anchor tag detected', '<a href="data:image/png;base64,AAAA">x</a>'],
  ['dangerous form tag detected', '<form action="javascript:run()"><input name="attributes"></form>'],
  ['script tag detected', '<a href="javascript:run()" onclick="run()">x</a><script>1</script>'],
  ['on* attribute detected', '<body onload="run()">'],
  ['on* attribute detected', '<p ONCLICK="run()">'],
  ['on* attribute detected', '<o:p onclick="run()">x</o:p>'],
  ['on* attribute detected', '<svg><foreignObject><img src="x" onerror="run()"></foreignObject></svg>'],
  ['on* attribute detected', '<svg><set onbegin="run()"/></svg>'],
  ['script tag detected', '<svg><foreignObject><p><script>1</script></p></foreignObject></svg>'],
  ['on* attribute detected', '<img src="missing" onerror="run()">'],
  ['on* attribute detected', '<noscript><p title="</noscript><img src=x onerror=run()>"></noscript>'],
  ['dangerous img tag detected', '<img src="jav&#9;ascript:run()">'],
  ['dangerous anchor tag detected', '<a href=" java&#10;script:run()">x</a>'],
  ['dangerous anchor tag detected', '<a href="data:text/html,<script>1</script>">x</a>'],
  ['dangerous anchor tag detected', '<svg><a xlink:href="javascript:run()">x</a></svg>'],
  ['dangerous anchor tag detected', '<map><area href="javascript:run()"></map>'],
  ['dangerous iframe tag detected', '<iframe src="javascript:run()"></iframe>'],
  ['dangerous object tag detected', '<object data="data:image/svg+xml,x"></object>'],
  ['dangerous button tag detected', '<form><button formaction="javascript:run()">x</button></form>'],
  [
    'dangerous animate tag detected',
    '<svg><a><animate attributeName="href" values="#;javascript:run()"/></a></svg>',
  ],
])('%s: %s', (problem, html) => {
  const log: string[] = [];
  // Replaces the receiver of the row before, so `log` holds only what this row causes.
  setLogger(record => log.push(record));
  const safe = '<p>Hello</p>';
  // The same markup is checked alone and between two harmless paragraphs, because the parser
  // treats some tags differently in the middle of a text: a late `<body onload>` gives its
  // attributes to the body that is already there.
  expect([isContentValid(html), isContentValid(safe + html + safe)]).toEqual([false, false]);
  // One record for each call, however many dangers or readings there were.
  expect(log).toEqual([`[error] ${problem}`, `[error] ${problem}`]);
});

// Near misses of the rules: `once` and `only` begin with `on` but are no handlers, `o:p` fits the
// pattern for prefixed tags, and an animation is refused for its target only when that names an
// `href` or a handler, not `r` or `fill`.
test.each([
  '<p class="MsoNormal">Hello<o:p></o:p><o:p>&nbsp;</o:p></p>',
  '<svg viewBox="0 0 9 9"><foreignObject width="9" height="9"><p>Hello</p></foreignObject></svg>',
  '<math><semantics><mi>x</mi><annotation encoding="application/x-tex">x</annotation></semantics></math>',
  '<p once="1" only="2">Hello</p>',
  '<svg><circle r="4"><animate attributeName="r" to="9" dur="1s"/><set attributeName="fill" to="red"/></circle></svg>',
])('what runs nothing passes: %s', html => {
  expect(isContentValid(html)).toBe(true);
});

test('harmless HTML passes, and checking it loads and runs nothing', () => {
  // `data-on` holds `javascript:` but is no address attribute, and `?from=javascript` lacks the
  // colon. The `data:` addresses stand where they are allowed, in a picture and in a style sheet
  // link.
  const html = `<!doctype html><html><head><meta charset="utf-8"><title>News</title>
    <style>p { color: red }</style><link rel="stylesheet" href="data:text/css,p{}"></head>
    <body class="on" data-on="javascript: the good parts"><a href="#">x</a><a href="corvanta://commEngine/?userAction=e30">Close</a>
    <a href="https://example.org/?from=javascript">y</a><img src="#"><img src="data:image/png;base64,AAAA">
    <!-- a <b>remark</b> --><my-box frameborder="0"><svg xmlns="http://www.w3.org/2000/svg"><use href="#a"/></svg></my-box>
    <style>i { background: url("data:image/svg+xml,<svg></svg>") }</style><iframe src="https://example.org/film"></iframe>
    <img src="https://example.org/probe.png"><noscript><img src="https://example.org/pixel.png"></noscript></body></html>`;
  // The browser's resource timing list, narrowed to the host that the frame and the pictures above
  // point at.
  const loaded = () =>
    performance.getEntriesByType('resource').filter(({ name }) => name.includes('example.org'));
  expect(isContentValid(html)).toBe(true);
  expect(loaded()).toEqual([]);
});
