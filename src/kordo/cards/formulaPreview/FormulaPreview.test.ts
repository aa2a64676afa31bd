/*
 * Runs the formula page in a real browser, with a host object in the globals that records what the
 * page tells it. The tests drive the page as a host would, by commands, and as a user would, by
 * typing. They cover the choice of language, typesetting and its errors, inserting with undo, and
 * the search for a host.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { FormulaPreview } from './FormulaPreview';
import './formulaPreview.css';
import { textsFor } from './previewTexts';

const postNotification = vi.fn();
/**
 * The details of a notification travel as JSON text, which is parsed here for comparison.
 */
const sent = () => postNotification.mock.calls.map(([name, info]) => [name, JSON.parse(info)]);

beforeEach(() => {
  postNotification.mockClear();
  Object.assign(globalThis, { corvantaClient: { postNotification } });
});
// `setup` fills the body and `showDark` sets a class on it, so both are emptied for the next test.
afterEach(() => {
  document.body.replaceChildren();
  document.body.className = '';
  Object.assign(globalThis, { corvantaClient: undefined });
});

it.each([
  ['zh_TW', '预览'],
  ['zh', '预览'],
  [undefined, '预览'],
  ['en_US', 'Preview'],
  ['fr', 'Preview'],
])('speaks to %s', (locale, text) => expect(textsFor(locale).preview).toBe(text));

it('typesets what is written, and says whether it can', async () => {
  const preview = new FormulaPreview();
  preview.execCommand('setup', JSON.stringify({ locale: 'en_US', darkmode: true }));
  expect(document.body.className).toContain('dark');
  await userEvent.keyboard('x^2');
  const shown = document.querySelector('#preview')!;
  expect(shown.querySelector('.katex-display')).not.toBeNull();
  // An unfinished `\frac{` with markup in front must appear as text in the error message, not as
  // an element.
  await page.getByRole('textbox').fill('<img onerror=alert(1)>\\frac{');
  expect(shown.textContent).toMatch(/^Parse Error/);
  expect(shown.querySelector('img')).toBeNull();
  await page.getByRole('textbox').fill('  ');
  expect(shown.childNodes).toHaveLength(0);
  const results = sent().map(([, { result }]) => result);
  // Only the first and the last two results are compared, because a formula half typed, such as
  // "x^", reports results of its own in between.
  expect([results[0], ...results.slice(-2)]).toEqual([true, false, false]);
});

it('takes a piece in the place of what is selected', () => {
  const preview = new FormulaPreview();
  // There is no field before `setup`, and the piece is dropped without an error.
  preview.execCommand('insert', 'too early');
  preview.execCommand('setup', {});
  const input = document.querySelector('textarea')!;
  input.value = 'a+b+c';
  // Selects the "b". The five characters of `\beta` take its place, so the caret lands at 2 + 5 =
  // 7.
  input.setSelectionRange(2, 3);
  preview.execCommand('insert', '\\beta');
  expect([input.value, input.selectionStart]).toEqual(['a+\\beta+c', 7]);
  preview.execCommand('latex');
  expect(sent().at(-1)).toEqual(['latex', { result: 'a+\\beta+c' }]);
  // The browser's own undo must know the insertion, which setting `value` from a script wouldn't
  // allow.
  document.execCommand('undo');
  expect(input.value).toBe('a+b+c');
  expect(preview.execCommand('unknown')).toBeUndefined();
});

it('looks for a host eleven times, and no more once it has one', async () => {
  Object.assign(globalThis, { corvantaClient: undefined });
  vi.useFakeTimers();
  const handlePageEvent = vi.fn();
  const preview = new FormulaPreview();
  const notify = vi.spyOn(preview, 'notify');
  preview.announce();
  await vi.advanceTimersByTimeAsync(5000);
  // One attempt and ten retries, 100 ms apart, are over after a second; the remaining four show
  // that no more follow.
  expect(notify).toHaveBeenCalledTimes(11);
  // This time the host is found under the second channel's name.
  Object.assign(globalThis, { noteEditor: { handlePageEvent } });
  preview.announce();
  await vi.advanceTimersByTimeAsync(5000);
  expect(handlePageEvent.mock.calls).toEqual([['ready', '{"version":"1.0"}']]);
  vi.useRealTimers();
  Object.assign(globalThis, { noteEditor: undefined });
});
