/*
 * Checks with fixed cases what becomes of a format chosen at a caret when text follows from the
 * keyboard, from an input method or after other commands. `act` plays one short step on the shared
 * editor, and `shown` turns the displayed note into a line of text that a test can compare. Steps
 * are awaited one after another, because each depends on the caret and the composition that the
 * last one left. Further tests cover withdrawn words, the answers to the toolbar and the colours
 * stored in dark mode.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { selectMarked } from '../../content/testing/selectMarked';
import { savedContent, startEditor } from '../../shell/testing/startEditor';
import { textsIn } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { setDarkmode } from '../store/actions';
import { dispatch } from '../store/pageStore';

let editor: Editor;
afterEach(() => editor?.cleanup());

/**
 * Each text replaces the one before it within the same composition, with the caret at its end.
 * Nothing is committed here, so the composition is still open afterwards.
 */
async function compose(...texts: string[]): Promise<void> {
  for (const text of texts)
    await cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
}

/** Keys; "~word" for a composed word, "~word…" for one that is still being composed; "!command value". */
async function act(step: string): Promise<void> {
  // The word is matched lazily, else it would swallow the ellipsis: "~cd…" parts into "~", "cd"
  // and "…". Without a sign the whole step is keys.
  const [, sign, text, open] = /^([!~]?)(.*?)(…?)$/.exec(step)!;
  if (sign === '!') {
    // "!fontsize 30" gives the name and "30"; "!bold" leaves the value undefined. A value can't
    // contain a space, as what follows it would be lost.
    const [name, value] = text.split(' ');
    editor.execCommand(name, value, undefined, true);
  } else if (!sign) await userEvent.keyboard(text);
  else {
    // The word grows as under a keyboard: "~cd" composes "c", then "cd". After "~cd…" a further
    // "~cdef" goes on in the composition that is still open. The word must not be empty.
    await compose(text[0], text);
    // Commits the word in place of the composed text.
    if (!open) await cdp().send('Input.insertText', { text });
  }
}

/**
 * `shown` leaves these out, so they must match what the editor gives plain text.
 */
const usual = { color: 'rgb(51, 51, 51)', size: '16px' };

/** The note's letters, with the looks that aren't the usual ones behind each run: "one two{bold}". */
function shown(): string {
  const runs: [text: string, look: string][] = [];
  for (const text of textsIn(editor.field)) {
    const { fontWeight, color, fontSize, fontStyle, fontFamily } = getComputedStyle(text.parentElement!);
    const around: string[] = [];
    // Lines and backgrounds aren't inherited, so they are collected from each element between the
    // text and the field.
    for (let at = text.parentElement!; at !== editor.field; at = at.parentElement!) {
      const { textDecorationLine, backgroundColor } = getComputedStyle(at);
      if (textDecorationLine !== 'none') around.push(...textDecorationLine.split(' '));
      if (backgroundColor === 'rgb(255, 250, 165)') around.push('marked');
    }
    // The order is fixed and what was gathered around the text is sorted and freed of duplicates.
    // So equal looks give equal strings however the elements are nested.
    const look = [
      Number(fontWeight) > 500 && 'bold',
      fontStyle === 'italic' && 'italic',
      fontSize !== usual.size && fontSize,
      color !== usual.color && color,
      fontFamily === 'Georgia' && 'Georgia',
      ...new Set(around.sort()),
    ].filter(Boolean);
    const last = runs.at(-1);
    const written = text.data.replaceAll('\u200b', '').replaceAll('\u00a0', ' ');
    // Texts of the same look join even across elements and lines, so the result tells nothing of
    // the markup: after Enter, "ab" and a bold "X" still read "abX{bold}". A text that is empty
    // once cleaned starts no run.
    if (last && last[1] === look.join()) last[0] += written;
    else if (written) runs.push([written, look.join()]);
  }
  return runs.map(([text, look]) => (look ? `${text}{${look}}` : text)).join('');
}

test.each([
  ['ab|', ['!bold', 'X'], 'abX{bold}'],
  ['a|b', ['!bold', 'X', 'Y'], 'aXY{bold}b'],
  ['<b>a|b</b>', ['!bold', 'XY'], 'a{bold}XYb{bold}'],
  ['ab|', ['!bold', '!bold', 'X'], 'abX'],
  ['ab|', ['!bold', '!fontsize 30', '!forecolor #ff0000', 'XY'], 'abXY{bold,30px,rgb(255, 0, 0)}'],
  // A command that moves or aligns the line changes nothing else.
  ['ab|', ['!fontsize 30', '!insertunorderedlist', 'X'], 'abX{30px}'],
  ['a|b', ['!fontsize 30', '!indent', '!bold', 'X'], 'aX{bold,30px}b'],
  [
    'ab|',
    [
      '!fontsize 30',
      '!forecolor #ff0000',
      '!fontname Georgia',
      '!highlight',
      '!underline',
      '!justifycenter',
      'X',
    ],
    'abX{30px,rgb(255, 0, 0),Georgia,marked,underline}',
  ],
  ['<strike>ab|</strike>', ['!underline', '!outdent', 'X'], 'ab{line-through}X{line-through,underline}'],
  ['<b>ab|</b>', ['!bold', '!insertparagraph', 'X'], 'ab{bold}X'],
  ['ab|', ['!bold', '{Enter}', 'X'], 'abX{bold}'],
  ['ab|', ['!bold', '{Tab}', 'X'], 'ab    X{bold}'],
  // Backspace deletes a letter, and the choice stays.
  ['ab|', ['!fontsize 30', '{Backspace}', 'X'], 'aX{30px}'],
  ['<strike>ab|</strike>', ['!underline', '{Backspace}', 'X'], 'a{line-through}X{line-through,underline}'],
  ['<span style="background-color: rgb(255, 250, 165);">ab|</span>', ['!highlight', 'XY'], 'ab{marked}XY'],
  // What is deleted letter by letter leaves its format to what comes in its place, and to nothing else.
  ['ab <b>cd|</b>', ['{Backspace}{Backspace}', 'X'], 'ab X{bold}'],
  ['ab <b>|cd</b> ef', ['{Delete}{Delete}', 'X'], 'ab X{bold} ef'],
  ['ab<b>cd|</b>', ['{Backspace}{Backspace}{Backspace}', 'X'], 'aX'],
  ['a<b>cd|</b>', ['{Backspace}{Backspace}{Backspace}', 'X'], 'X'],
  ['ab <b>cd|</b>', ['{Backspace}{Backspace}', '!bold', 'X'], 'ab X'],
  ['<b>ab</b>x|', ['{Backspace}', '!bold', 'X'], 'abX{bold}'],
  // So an iPhone writes each Korean syllable.
  ['<b>ab|</b>', ['!bold', 'ㅎ', '{Backspace}', '하'], 'ab{bold}하'],
  ['ab <a href="https://a.example/">cd|</a>', ['{Backspace}{Backspace}', 'X'], 'ab X'],
  // Elsewhere the choice is forgotten.
  ['ab|', ['!bold', '{ArrowLeft}', 'X'], 'aXb'],
  // As phones write.
  ['ab |', ['!bold', '~cd', ' ', '~ef'], 'ab cd ef{bold}'],
  ['|', ['!bold', '~cd', '~ef'], 'cdef{bold}'],
  [
    '<a href="https://a.example/">ab|</a> cd',
    ['!bold', '~ef', 'X'],
    'ab{rgb(51, 119, 221),underline}efX{bold} cd',
  ],
  ['<b>ab |cd</b>', ['!bold', '~ef'], 'ab {bold}efcd{bold}'],
  ['ab&#160;|', ['~cd…', '!bold', '~cdef'], 'ab cdef{bold}'],
  ['ab&#160;|', ['~cd…', '!bold', '~cd', ' ', '~ef'], 'ab cd ef{bold}'],
  ['ab |', ['!bold', '~cd…', '!italic', '~cd', ' ', '~ef'], 'ab cd{bold} ef{bold,italic}'],
])('at %s, %j gives %s', async (line, steps, expected) => {
  editor = await startEditor(`<vq-note><div>${line}</div></vq-note>`);
  selectMarked(editor);
  for (const step of steps) await act(step);
  expect(shown()).toBe(expected);
  // The page may hold zero-width spaces while someone writes, but the saved note mustn't.
  expect(savedContent(editor)).not.toContain('\u200b');
  // Loads the saved note again: the looks have to survive saving, not just stand in the page.
  editor.execCommand('content', { type: 'vqml', content: savedContent(editor) });
  expect(shown()).toBe(expected);
});

test.each([
  ['<div>|</div>', [], 'cd'],
  ['<div>|</div>', ['!bold'], 'cd{bold}'],
  ['<ul><li><div>|</div></li></ul>', [], 'cd'],
  ['<div>x <b>y|</b></div>', ['{Backspace}'], 'x cd{bold}'],
])('a word that the keyboard takes back leaves %s its line and %j', async (note, steps, expected) => {
  editor = await startEditor(`<vq-note>${note}</vq-note>`);
  selectMarked(editor);
  for (const step of steps) await act(step);
  // The word grows, shrinks and is withdrawn by the empty text. The next word then starts a new
  // composition on a line that may have nothing left in it.
  await compose('a', 'ab', 'a', '');
  await act('~cd');
  expect(shown()).toBe(expected);
  // The looks alone wouldn't tell whether the word landed beside its line instead of inside it.
  expect(editor.field.querySelector('div')?.textContent).toContain('cd');
});

test('what is chosen at a caret puts nothing into the note, and the toolbar shows it', async () => {
  editor = await startEditor('<vq-note><div>ab|</div></vq-note>', {
    trackchanges: { state: ['bold', 'underline'], value: ['fontsize'], enabled: [] },
  } as never);
  selectMarked(editor);
  // Taken after the caret is set, so that a difference can only come from the commands.
  const { innerHTML } = editor.field;
  for (const command of ['!bold', '!underline', '!highlight', '!fontsize 30']) await act(command);
  expect(editor.field.innerHTML).toBe(innerHTML);
  // A function, because the answers are asked for again after the caret has moved.
  const answers = () => ['bold', 'underline', 'highlight'].map(name => editor.queryCommandState(name));
  expect([...answers(), editor.queryCommandValue('fontsize')]).toEqual([true, true, true, '30']);
  await act('{ArrowLeft}');
  // Polled, since the browser reports a moved selection only after the key has been handled.
  await expect.poll(answers).toEqual([false, false, false]);
  expect(editor.queryCommandValue('fontsize')).toBe('16');
});

test.each([
  ['!indent', 'one |two'],
  ['!insertorderedlist', 'one |two'],
  ['!justifyright', 'one |two'],
  ['{Backspace}{Backspace}{Backspace}{Backspace}X', 'one |two'],
  ['{Backspace}X', 'o|'],
])('in dark mode %s in %s leaves the colours that are stored', async (step, text) => {
  dispatch(setDarkmode(true));
  // The store outlives the test, so dark mode is switched off even when an expectation fails.
  onTestFinished(() => void dispatch(setDarkmode(false)));
  const coloured = `<span style="color: rgb(200, 0, 0);">${text}</span>`;
  editor = await startEditor(`<vq-note><div>a ${coloured}</div><div>x</div></vq-note>`);
  selectMarked(editor);
  // Repeated because a later round works on what the earlier one wrote: with "{Backspace}X" the
  // second round deletes the first X, and the third X must still get the stored colour.
  for (let time = 0; time < 3; time++) await act(step);
  // Without a match this is null, which makes an empty set, so a colour that got lost fails as
  // well as a changed one.
  const colours = savedContent(editor).match(/rgb\([^)]*\)/g);
  expect(new Set(colours)).toEqual(new Set(['rgb(200, 0, 0)']));
});
