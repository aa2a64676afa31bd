/*
 * Pins down how the different shapes of a paste request become one record, and that reading text
 * out of HTML is harmless to the page. The table runs each request through `normalizePasteRequest`
 * and compares part of the result; the last test watches what is appended to `body` meanwhile.
 */
import { expect, test, vi } from 'vitest';
import { normalizePasteRequest, type PasteRequest } from './pasteRequest';

const html = (value: string) => ({ type: 'text/html', value });
const plain = (value: string) => ({ type: 'text/plain', value });

// With two HTML values, `1` and `2`, the list is read from its end: `values` comes out reversed,
// and `pasteValue` is first `2`, then overwritten by `1`, so the first one offered wins. The half
// marker fails for want of the semicolon after `true`.
test.each<[string, PasteRequest | null, object]>([
  [
    'text',
    '<p>a</p>',
    { values: [html('<p>a</p>')], pasteValue: '<p>a</p>', type: 'text/html', vqclipboard: false },
  ],
  [
    'one plain value',
    { type: 'plain', value: 'a' },
    { values: [plain('a')], pasteValue: 'a', type: 'text/plain' },
  ],
  [
    'one HTML value',
    { type: 'html', value: '<p>a</p><p>b</p>' },
    { values: [html('<p>a</p><p>b</p>'), plain('a\n\nb')], type: 'text/html' },
  ],
  ['a list without HTML', { values: [plain('a')] }, { pasteValue: 'a', type: '' }],
  [
    'a list with more than one HTML',
    { values: [html('1'), plain('a'), html('2')] },
    { values: [html('2'), plain('a'), html('1')], pasteValue: '1', type: 'text/html' },
  ],
  ['content of this editor', '<p style="--vq-clipboard:true;">a</p>', { vqclipboard: true }],
  ['what the editing view copies', '<p data-pm-slice="1 1 []">a</p>', { vqclipboard: true }],
  ['a text about it', '<p>data-vq-clipboard="true"</p>', { vqclipboard: false }],
  ['half of its marker', '<p style="--vq-clipboard:true">a</p>', { vqclipboard: false }],
  [
    'marks of a resource',
    { values: [html('a')], resources: [{ hash: 'h' }], mark: { h: [1] } },
    { resources: [{ hash: 'h', marks: [1] }] },
  ],
  [
    'one value with its files',
    { type: 'html', value: '<img src="a">', resources: [{ hash: 'h' }] },
    { resources: [{ hash: 'h' }] },
  ],
  ['a way of pasting', { value: 'a', matchStyle: true }, { matchStyle: true, retainStyle: false }],
  [
    'text of a mind map',
    { values: [html('[_MORVELIN_MINDMAP_]<p>a</p>'), plain('a')] },
    { values: [plain('a'), html('<p>a</p>')], pasteValue: '<p>a</p>' },
  ],
  ['nothing', '', { values: [], pasteValue: '' }],
  ['what is no request', null, { values: [], pasteValue: '' }],
])('%s', (_, request, expected) => {
  // Fields that a row leaves out aren't compared, but an array such as `values` must match in
  // length and order.
  expect(normalizePasteRequest(request)).toMatchObject(expected);
});

test('reading the text of HTML puts nothing into the page that could act', () => {
  // The spy records the call and still lets it through, so the text is really rendered.
  const append = vi.spyOn(document.body, 'append');
  const value =
    '<p style="background:url(http://a.test/)">a</p><meta http-equiv="refresh" content="0"><img src="x">';
  // Index 0 holds the HTML itself, index 1 the text rendered from it.
  expect(normalizePasteRequest({ type: 'html', value }).values[1]).toEqual(plain('a'));
  expect((append.mock.calls[0][0] as Element).innerHTML).not.toMatch(/meta|url|img/);
  append.mockRestore();
});
