/*
 * Starts an editor on a stored note with dark mode on and checks both directions: colours in the
 * live field suit the dark page, and the saved note has them light or as they were. Dark mode has
 * to be dispatched before the editor starts, because colours are converted while the content is
 * read in.
 */
import { afterEach, expect, test } from 'vitest';
import { parseInert } from '../../../common/dom/inertDocument';
import type { Editor } from '../../base/editor/Editor';
import { setDarkmode } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
// The setting lives in a store that outlasts a single test, so it is switched off again here.
afterEach(() => {
  dispatch(setDarkmode(false));
  editor?.cleanup();
});

/**
 * Takes the largest number in the colour, so rgb(255, 128, 0) gives 255. It needs digits: a bare
 * name such as navy would match nothing and throw.
 */
const brightness = (colour: string) => Math.max(...colour.match(/\d+/g)!.map(Number));

test.each(['rgb(0, 0, 0)', 'rgb(255, 128, 0)', 'navy'])(
  'text in %s can be read on a dark page and is stored as it was',
  async colour => {
    const stored = `<div><span style="color: ${colour};">x</span></div>`;
    dispatch(setDarkmode(true));
    editor = await startEditor(`<vq-note>${stored}</vq-note>`);
    expect(brightness(editor.field.querySelector('span')!.style.color)).toBeGreaterThan(130);
    // For navy the word itself has to come back, not the same colour in numbers.
    expect(savedContent(editor)).toBe(stored);
  },
);

test('a colour that only its own page knows is stored as it was', async () => {
  const stored = '<div><span style="color: var(--accent);">x</span></div>';
  dispatch(setDarkmode(true));
  editor = await startEditor(`<vq-note>${stored}</vq-note>`);
  expect(savedContent(editor)).toBe(stored);
});

test('a colour that is chosen on a dark page comes back there', async () => {
  dispatch(setDarkmode(true));
  editor = await startEditor('<vq-note><div><span style="color: rgb(0, 0, 0);">x</span></div></vq-note>');
  const chosen = 'rgb(255, 204, 204)';
  // Set on the element directly, so the colour has not passed through the conversion for incoming
  // content.
  editor.field.querySelector('span')!.style.color = chosen;
  const { value } = editor.queryCommandValue('content') as { value: string };
  expect(value).toContain('--inversion-type-color');
  expect(value).not.toContain(chosen);
  // Reading the written value in again has to restore exactly the chosen colour, although the
  // value doesn't contain it.
  editor.execCommand('content', value);
  expect(editor.field.querySelector('span')!.style.color).toBe(chosen);
});

test.each([
  ['background: #ffffcc', 'backgroundColor'],
  ['border: 1px solid #eeeeee', 'borderTopColor'],
  ['border-right: 1px solid #eeeeee', 'borderRightColor'],
] as const)('the colour in "%s" is dark on a dark page, and is stored light', async (style, property) => {
  dispatch(setDarkmode(true));
  editor = await startEditor(`<vq-note><div style="${style}">x</div></vq-note>`);
  expect(brightness(editor.field.querySelector('div')!.style[property])).toBeLessThan(110);
  const stored = parseInert(savedContent(editor)).querySelector('div')!;
  // The stored colours start at 255 and 238 by this measure, so 230 allows only a small loss on
  // the way there and back.
  expect(brightness(stored.style[property])).toBeGreaterThan(230);
  expect(stored.getAttribute('style')).not.toContain('--');
});
