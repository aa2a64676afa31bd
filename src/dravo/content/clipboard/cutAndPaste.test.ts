/*
 * Browser tests that copy, cut and paste in a running editor, by real key presses and by the
 * editor's commands. A property test cuts random stretches out of one note, lets something happen
 * in between and compares where the letters end up. The fixed cases after it paste something other
 * than what was copied, or change the note or the page between a cut and its paste. All of them
 * share one editor variable, which is assigned anew for each run. Markup is mostly compared as
 * saved content, or stripped down to its letters where only their order matters.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { setDarkmode } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { selectLetters } from '../testing/selectLetters';
import type { ClipboardPayload } from './copy';

let editor: Editor;
// Dark mode lives in the page's store and outlasts an editor, so it is reset here for the next
// test. Some tests have already cleaned up their editor by then, so cleanup has to bear a second
// call.
afterEach(() => {
  editor?.cleanup();
  dispatch(setDarkmode(false));
});
vi.stubGlobal('VQ', {
  notify() {},
  notifyAsync() {},
  convertCorvantaLinkToPublicLink: (href: string) => href,
});

/**
 * Upper and lower case count as different letters, which gives 40 that each stand once. A new kind
 * of block needs letters that are not used yet; the Z typed later must stay free too.
 */
const content =
  '<div>ab <b>cd</b> <a href="https://a.example/">ef gh</a> ij</div><h2>kl</h2><div>mn</div>' +
  '<ul><li><div>op</div></li><li><div>qr st</div></li></ul><ol><li><div>uv</div><div>KL</div><div>MN</div></li></ol><hr />' +
  '<table><tr><td><div>wx</div></td><td><div>yz</div></td></tr></table><div><vq-todo checked="false"/>AB</div>' +
  '<div style="-vq-codeblock:true;"><div>CD</div><div>EF</div></div><blockquote><div>GH</div></blockquote><div>IJ</div>';

interface Clipboard {
  values: { type: string; value: string }[];
}

/** By the browser's own keys, as the host is asked for the clipboard's content then. */
async function clipboardAfter(keys: string): Promise<Clipboard> {
  // These keys have to be done before the listener is added and Ctrl+V pressed, as they may change
  // the clipboard. The promise's executor runs at once, so the listener is there before the key.
  // It reads the data inside the event, since a browser gives it out only while that is
  // dispatched.
  if (keys) await userEvent.keyboard(keys);
  const read = new Promise<Clipboard>(resolve =>
    document.addEventListener(
      'paste',
      ({ clipboardData }) =>
        resolve({
          values: ['text/html', 'text/plain'].map(type => ({ type, value: clipboardData!.getData(type) })),
        }),
      { once: true, capture: true },
    ),
  );
  await userEvent.keyboard('{Control>}v{/Control}');
  return read;
}

/** In code the marks of lists and boxes are written out. */
const letters = (markup: string) => markup.replace(/<[^>]*>|[^a-z]/gi, '');

/**
 * The result is an index into the letters of the saved note: blanks and marks before the caret
 * don't count.
 */
function lettersBefore({ anchorNode, anchorOffset }: Selection): number {
  const before = document.createRange();
  before.setStart(editor.field, 0);
  before.setEnd(anchorNode!, anchorOffset);
  return letters(String(before)).length;
}

/** Every letter stands once in the note, so what is missing tells where it was. */
function cutFrom(before: string, left: string): string {
  // With "abcdef" before and "abef" left, the loop stops at 2 and the lengths differ by 2, so the
  // result is "cd". This holds for one connected gap only, and must be worked out before anything
  // else is typed.
  const [all, rest] = [letters(before), letters(left)];
  let at = 0;
  while (at < rest.length && all[at] === rest[at]) at++;
  return all.slice(at, at + all.length - rest.length);
}

/** All test files share the machine's clipboard: another may have cut something in between. */
async function untilUndisturbed(run: () => Promise<boolean>): Promise<void> {
  // Only a run that returns false is tried again, up to five times. A failed expectation throws
  // and ends the test at once.
  for (let tries = 5; tries; tries--) if (await run()) return;
  expect.fail('The clipboard never has what was put there.');
}

test.each([true, false])(
  'what is cut comes back whole; intercepted: %s',
  { timeout: 300_000 },
  async intercept => {
    await fc.assert(
      fc.asyncProperty(
        fc.nat(34),
        fc.integer({ min: 1, max: 12 }),
        fc.constantFrom('nothing', 'the same keys', 'a letter', 'another place'),
        fc.nat(45),
        (from, length, meanwhile, place) =>
          untilUndisturbed(async () => {
            editor = await startEditor(`<vq-note>${content}</vq-note>`, { clipboard: { intercept } });
            editor.field.focus();
            selectLetters(editor, from, from + length);
            const before = savedContent(editor);
            const { html } = editor.queryCommandValue('copy') as ClipboardPayload;
            // The selection still stands, so the copy replaces its own source and the note must
            // come out unchanged.
            editor.execCommand('paste', html, undefined, true);
            expect(savedContent(editor), 'pasted over itself').toBe(before);
            // The paste has moved the caret, so the same stretch is selected again for the real
            // cut.
            selectLetters(editor, from, from + length);
            await userEvent.keyboard('{Control>}x{/Control}');
            const cut = cutFrom(before, savedContent(editor));
            if (meanwhile === 'another place') {
              // As the press does that puts the caret there.
              editor.multirange.clear();
              selectLetters(editor, place);
            }
            // The other two choices have no entry and press nothing. After the Z the caret steps
            // back, so the paste comes in before that letter.
            const keys = new Map([
              ['the same keys', '{Control>}x{/Control}'],
              ['a letter', 'Z{ArrowLeft}'],
            ]);
            const clipboard = await clipboardAfter(keys.get(meanwhile) ?? '');
            // Read after the keys in between, which may change the note, and before the paste,
            // which moves the caret.
            const left = savedContent(editor);
            const at = lettersBefore(getSelection()!);
            editor.execCommand('paste', clipboard, undefined, true);
            const after = savedContent(editor);
            editor.cleanup();
            // Nothing was taken out, so there is nothing to bring back.
            if (left === before) return true;
            // Other letters in the plain text, the second of the values, mean that someone else's
            // content is on the clipboard. The editor is cleaned up by now, so another try can
            // start its own.
            if (letters(clipboard.values[1].value) !== cut) return false;
            // Where the caret stayed at the gap the exact markup has to return; elsewhere only the
            // letters and their order are compared.
            if (/nothing|keys/.test(meanwhile)) expect(after).toBe(before);
            else {
              const rest = letters(left);
              // If "cd" is cut from "abcdef" and Z typed, rest is "abZef" and at is 2, which makes
              // "abcdZef".
              expect(letters(after)).toBe(rest.slice(0, at) + cut + rest.slice(at));
            }
            return true;
          }),
      ),
      { numRuns: 60 },
    );
  },
);

// The pasted HTML resembles what was just copied but differs in looks, link or source. The
// expected patterns fail if the copied original is put back instead.
test.each([
  [
    'a word that got other looks elsewhere',
    'one two',
    '<b>one</b>',
    /^<div><span[^>]*bold[^>]*>one<\/span> two/,
  ],
  [
    'a word that leads somewhere',
    'one two',
    '<a href="https://a.test/">one</a>',
    /^<div><a href="https:\/\/a.test\/">one</,
  ],
  [
    'another picture',
    '<img src="data:,"/>',
    '<img src="https://a.test/b.png">',
    /^<div><img src="https:\/\/a.test\/b.png"/,
  ],
])('%s comes in the place of what was copied', async (_, content, html, expected) => {
  editor = await startEditor(`<vq-note><div>${content}</div></vq-note>`, { clipboard: { intercept: true } });
  editor.field.focus();
  const text = editor.field.firstElementChild!.firstChild!;
  // A picture has no letters to count, so it is selected as the first child of its line.
  if (content.startsWith('one')) selectLetters(editor, 0, 3);
  else document.getSelection()!.setBaseAndExtent(text.parentNode!, 0, text.parentNode!, 1);
  await userEvent.keyboard('{Control>}c{/Control}');
  editor.execCommand('paste', { values: [{ type: 'text/html', value: html }] }, undefined, true);
  expect(savedContent(editor)).toMatch(expected);
});

// The length 7 takes in the blank of "one two", while the check of the clipboard expects the six
// letters "onetwo".
test.each([
  [
    'words',
    '<div>one <b>two</b></div><div>x</div>',
    'one',
    'x',
    7,
    '<div>one <b>two</b></div><div>xone <b>two</b></div>',
  ],
])('%s that the browser copies keep their own looks only', (_, vqml, __, to, length, expected) =>
  untilUndisturbed(async () => {
    editor = await startEditor(`<vq-note>${vqml}</vq-note>`);
    editor.field.focus();
    selectLetters(editor, 0, length);
    const clipboard = await clipboardAfter('{Control>}c{/Control}');
    placeCaret(editor, to);
    editor.execCommand('paste', clipboard, undefined, true);
    // Bold may be saved as a styled span; both spellings are made one before the comparison.
    const saved = savedContent(editor).replace(
      /<span style="font-weight: bold;">(.*?)<\/span>/g,
      '<b>$1</b>',
    );
    editor.cleanup();
    if (letters(clipboard.values[1].value) !== 'onetwo') return false;
    expect(saved).toBe(expected);
    return true;
  }),
);

// Each row has a name, what happens between cut and paste, and the note expected at the end, where
// an empty string stands for the stored note. The functions read the editor only when called, as
// it doesn't exist yet when the table is built.
test.each<[string, () => unknown, string]>([
  [
    'a file that has come',
    () => {
      // The update has to name the file by the reference on the drawn element. Its hash goes from
      // "aa" to "bb", and the paste must not bring "aa" back.
      const { reference } = editor.field.querySelector<HTMLElement>('.vq-media')!.dataset;
      const file = { reference, hash: 'bb', mime: 'application/zip', url: 'file:///b.zip' };
      editor.execCommand('resources', { ...file, action: 'update', state: 'loaded' }, undefined, true);
    },
    '<div>one two</div><div><span style="color: rgb(0, 0, 0);">x</span><vq-media hash="bb" type="application/zip" /></div>',
  ],
  [
    'the colours of a page that has gone dark',
    () => {
      dispatch(setDarkmode(true));
      editor.undoRedo!.followDarkmode();
    },
    '',
  ],
  ['the zoom that was chosen since', () => editor.execCommand('zoomscale', 1.5), ''],
  [
    'an empty note that the host has loaded',
    () => editor.execCommand('content', '<vq-note></vq-note>'),
    '<div>two</div>',
  ],
])('what is cut and pasted back leaves %s alone', async (_, meanwhile, expected) => {
  const stored =
    '<div>one two</div><div><span style="color: rgb(0, 0, 0);">x</span><vq-media hash="aa" type="application/zip" /></div>';
  editor = await startEditor(`<vq-note>${stored}</vq-note>`, { clipboard: { intercept: true } });
  editor.field.focus();
  selectLetters(editor, 4, 7);
  const { html } = editor.queryCommandValue('cut') as ClipboardPayload;
  meanwhile();
  // Taken after the change in between, so that the paste is measured against the newer zoom.
  const zoom = editor.queryCommandValue('zoomscale');
  editor.execCommand('paste', html, undefined, true);
  expect(savedContent(editor)).toBe(expected || stored);
  expect(editor.queryCommandValue('zoomscale')).toBe(zoom);
});

test('what the page has drawn since a cut stays when that is pasted back', async () => {
  editor = await startEditor('<vq-note><div>one two</div></vq-note>', { clipboard: { intercept: true } });
  editor.field.focus();
  selectLetters(editor, 4, 7);
  const { html } = editor.queryCommandValue('cut') as ClipboardPayload;
  // The element is held from before the paste. It must get its text back itself and keep the
  // attribute, so a paste that swaps in another line fails.
  const line = editor.field.firstElementChild!;
  editor.undoRedo!.unrecorded(() => line.setAttribute('data-drawn', ''));
  editor.execCommand('paste', html, undefined, true);
  expect(line.textContent).toBe('one two');
  expect(line.hasAttribute('data-drawn')).toBe(true);
});
