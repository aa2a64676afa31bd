/*
 * Exercises commands that a host calls on a running editor, and reads the outcome from three
 * places: the live field, the saved content, and the calls that the stubbed VQ recorded. The stub
 * is in place before a test opens its note with open, which leaves the editor in a variable shared
 * with the teardown. Formatting, summaries, templates and phone links are covered, each with a
 * case that must stay as it is or be refused.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Editor } from '../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';

/**
 * One object serves the whole run, so its recorded calls have to be cleared between tests;
 * clearing leaves the implementation of run in place, which goes on answering true.
 */
const VQ = {
  notifyAsync: vi.fn(),
  notify: vi.fn(),
  run: vi.fn(() => true),
  isEnabled: () => true,
  config: {},
};
let editor: Editor;
beforeEach(() => void vi.stubGlobal('VQ', VQ));
// The editor is taken down while VQ is still stubbed. It is undefined if the first start failed,
// hence the optional call.
afterEach(() => {
  editor?.cleanup();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const open = async (content: string, payload = {}) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
};
/**
 * Trimming also drops no-break spaces, so indentation doesn't show here and needs a look at the
 * raw text.
 */
const shape = () =>
  [...editor.field.children].map(({ localName, textContent }) => [localName, textContent?.trim()]);

test('lines with numbers become headings of their rank, others are spaced and indented', async () => {
  // Eight lines go in and seven come out: the two empty ones become one. A number of three digits
  // makes no heading, nor does one inside a link.
  const texts = [
    '一、a',
    '1.2.3 b',
    '(1) c',
    '123. d',
    '   e',
    '<br />',
    '<br />',
    '<a href="https://a.b/">1. f</a>',
  ];
  await open(texts.map(text => `<div>${text}</div>`).join(''));
  // The answer is JSON whose value is itself a JSON string, so it is parsed twice.
  const request = JSON.parse(editor.queryCommandValue('aiformatrequest') as string);
  expect(JSON.parse(request.value)[0]).toEqual({ block_id: 0, plain_text: '一、a' });
  expect(request).toMatchObject({ success: true, hasTitle: false });
  expect(editor.execCommand('aiformatresult', {}, undefined, true)).toBe(true);
  expect(shape()).toEqual([
    ['h1', '一、a'],
    ['h3', '1.2.3 b'],
    ['h2', '(1) c'],
    ['div', '123. d'],
    ['div', 'e'],
    ['div', ''],
    ['div', '1. f'],
  ]);
  expect(editor.field.children[3].textContent).toBe(`${'\u00a0'.repeat(8)}123. d`);
  expect(VQ.notify).toHaveBeenCalledWith('aiFormatingDone', { result: true });
  expect(document.getSelection()!.rangeCount).toBe(0);
  // A single undo takes back the whole formatting, the dropped empty line included.
  editor.execCommand('undo');
  expect(shape()).toHaveLength(texts.length);
});

test('a line with a check box stays one', async () => {
  await open('<div><vq-todo />one</div><div>two</div>');
  editor.execCommand('aiformatresult');
  expect(editor.field.firstElementChild!.firstElementChild!.className).toContain('vq-todo');
  expect(shape().map(([, text]) => text)).toEqual(['one', 'two']);
  // Untrimmed on purpose: no indentation may come between the box and its words.
  expect(editor.field.firstElementChild!.textContent).toBe('one');
});

test('a code block that holds its text directly stays one', async () => {
  await open('<div>one</div><div style="-vq-codeblock: true;">1. npm install</div><div>two</div>');
  // Compared as the editor saves it, not as it was written above. The text starts like a numbered
  // line, which would otherwise invite a heading.
  const before = savedContent(editor).match(/<div[^>]*codeblock.*?<\/div>/)?.[0];
  editor.execCommand('aiformatresult');
  expect(before).toContain('1. npm install');
  expect(savedContent(editor)).toContain(before);
});

test('passages from books and cards of the newer editor stay as they are', async () => {
  const passage = '<div style="--vq-summary: eyJib29rIjoxfQ==;">1. Loomings</div>';
  const card = '<a href="https://a.b/" style="--vq-type: bookmark;">a.b</a>';
  await open(`${passage}${card}<div>1. text</div>`);
  const [before] = savedContent(editor).split('<div>1. text');
  expect(before).toContain('Loomings');
  editor.execCommand('aiformatresult');
  // The cut only gives the same text if the last line did become a heading.
  expect(savedContent(editor).split('<h')[0]).toBe(before);
});

test('without numbers short bold lines are the headings', async () => {
  // Five bold characters make a heading, 31 are too many.
  await open(`<div><b>title</b></div><div><b>${'x'.repeat(31)}</b></div><div>text</div>`);
  editor.execCommand('aiformatresult');
  expect(shape().map(([name]) => name)).toEqual(['h1', 'div', 'div']);
});

test('a summary stands above the note, with what the host hands in as text', async () => {
  await open('<div>position: fixed</div><div style="position: absolute; top: 0px;">b</div>');
  expect(editor.queryCommandValue('summary')).toBeUndefined();
  // Parsed as markup this would leave an image, and used as a replacement pattern it would lose
  // its last two characters.
  const summary = '<img src=x onerror=alert(1)> & $2';
  editor.execCommand('summary', {
    summary,
    characterNumber: 12,
    imageNum: 3,
    readTime: 4,
    evaluationLink: 'https://a.b/',
  });
  expect(editor.field.textContent).toContain(`智能摘要${summary}原文约 12 字`);
  expect(editor.field.textContent).toMatch(/position: fixedb$/);
  expect(editor.field.querySelector('img')).toBeNull();
  expect(editor.queryCommandValue('summary')).toContain('&lt;img');
  expect(savedContent(editor)).toContain('--vq-summary');
});

test('a template is applied by its manager, and made of a note that may be one', async () => {
  const TM = { isEnabled: () => false, setup: vi.fn(), cleanup: vi.fn(), run: vi.fn() };
  vi.stubGlobal('TM', TM);
  await open('<div>text</div>', { note: { guid: 'g1' } });
  placeCaret(editor, 'text');
  expect(editor.execCommand('applytemplate', { guid: 't1' })).toBe(true);
  expect(VQ.run).toHaveBeenCalledWith('template-apply', { template: { guid: 't1' } });
  expect(editor.execCommand('createtemplate', { title: 'T' })).toBe(true);
  // The command answers before the manager need have been called, so the call is waited for.
  await expect
    .poll(() => TM.run.mock.calls[0]?.[1])
    .toMatchObject({ title: 'T', type: 'create', hasResources: false });
  expect(TM.setup).toHaveBeenCalledOnce();
  // The next open overwrites the variable, and the teardown would reach only the second editor.
  editor.cleanup();
  await open('<div><br /></div>', { note: { guid: 'g1' } });
  expect(editor.queryCommandEnabled('createtemplate')).toBe(false);
  expect(editor.execCommand('createtemplate')).toBe(false);
});

test('phone numbers are links while the note is open', async () => {
  const content =
    '<div>call +49 151 2345678 or 0151 2345678, not 12.5</div><div><a href="https://a.b/">0151 2345678</a></div>';
  await open(content, { rte: { typebehind: { phone: true } } });
  expect([...editor.field.querySelectorAll('.vq-phone')].map(link => link.getAttribute('href'))).toEqual([
    'tel:+49 151 2345678',
    'tel:0151 2345678',
  ]);
  // The phone links exist in the field alone; what is saved equals what was opened.
  expect(savedContent(editor)).toBe(content);
});
