/*
 * Passes markup that tries to run or load something through three sanitizers and inspects what is
 * left, then checks what each profile must let through. The platform's client is shared state: the
 * last test sets it, and the hook after each test puts back the value read at the start.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { platform } from '../config/platform';
import { markupFromHtml, sanitizeBasic, sanitizeEditorHtml, sanitizeStrictMarkup } from './sanitizerProfiles';

const client = platform.client;
afterEach(() => platform.init(client));

/**
 * Some entries spell the same address differently: with a tab inside the word, or with &#106; for
 * its first letter.
 */
const hostile = [
  '<script>parent.ran = 1</script>a',
  '<img src="x" onerror="ran = 1">',
  '<svg><script>ran = 1</script></svg>',
  '<svg onload="ran = 1"><a xlink:href="javascript:ran=1"><text>x</text></a></svg>',
  '<a href=" java\tscript:ran=1">a</a>',
  '<a href="&#106;avascript:ran=1">a</a>',
  '<math><mtext><table><mglyph><style><img src=x onerror=ran=1></style></table></mtext></math>',
  '<iframe srcdoc="<script>ran=1</script>"></iframe>',
  '<embed src="https://foreign.example/page.html">',
  '<object data="data:text/html,x"></object>',
  '<form action="javascript:ran=1"><button formaction="javascript:ran=1">a</button></form>',
  '<p style="background:url(javascript:ran=1)" onclick="ran=1">a</p>',
  '<noscript><p title="</noscript><img src=x onerror=ran=1>"></noscript>',
];

describe.each([
  ['sanitizeBasic', sanitizeBasic],
  ['sanitizeEditorHtml', sanitizeEditorHtml],
  ['sanitizeStrictMarkup', sanitizeStrictMarkup],
])('%s', (_, sanitize) => {
  test.each(hostile)('%s', html => {
    // The result is parsed again because what counts is the tree that a browser builds from the
    // string. DOMParser runs no scripts while doing so.
    const result = new DOMParser().parseFromString(sanitize(html), 'text/html');
    expect(result.querySelector('script, iframe, object, [src^=http]')).toBeNull();
    // Name and value are joined so that one pattern covers handlers and addresses. White space is
    // removed first, as a browser ignores tabs and line breaks within an address.
    for (const element of result.querySelectorAll('*'))
      for (const { name, value } of element.attributes)
        if (name !== 'style') expect(`${name}=${value.replace(/\s/g, '')}`).not.toMatch(/^on|javascript:/i);
  });
});

test('each profile keeps what its callers need', () => {
  expect(sanitizeEditorHtml('<a href="vq-resource:1">a</a><embed hash="1">')).toBe(
    '<a href="vq-resource:1">a</a><embed hash="1">',
  );
  expect(sanitizeStrictMarkup('<a href="vq-resource:1" class="b">a</a><embed hash="1">')).toBe('<a>a</a>');
  expect(sanitizeStrictMarkup('<vq-todo checked="true" data-x="1"></vq-todo><vq-crypt>c</vq-crypt>')).toBe(
    '<vq-todo checked="true"></vq-todo><vq-crypt>c</vq-crypt>',
  );
  // Only the margin is matched, which leaves open how the declaration with var() is written.
  expect(sanitizeEditorHtml('<p style="color: var(--a); margin: 1px">a</p>')).toMatch(/margin: 1px/);
  expect(markupFromHtml('<p>a<b>b</b></p>').firstElementChild!.outerHTML).toBe('<p>a<b>b</b></p>');
});

test('a time stamp survives on Windows', () => {
  platform.init('win');
  const html = '<span style="--vq-timestamp:1700000000000;">a</span>';
  expect(sanitizeEditorHtml(html)).toBe(html);
});
