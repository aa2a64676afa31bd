/** An input method composes a word while the host asks, saves, or tells of something. */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

const file = { hash: 'bb', mime: 'application/zip', filename: 'b.zip', url: 'file:///b.zip' };
/**
 * Both give back a function, so the table below can be built before there is an editor; `editor`
 * is read when the function is called, in the midst of a word.
 */
const exec = (name: string, value?: unknown) => () => editor.execCommand(name, value, undefined, true);
const ask = (name: string, value?: unknown) => () => editor.queryCommandValue(name, value);

/**
 * The order matters. `nothing` comes first and so gives the result the others are measured by, and
 * the light colours follow the dark ones to turn them back.
 */
const meanwhile: Record<string, () => unknown> = {
  nothing() {},
  'a save': ask('content'),
  'a save with the caret’s place': ask('content', { saveSelection: true }),
  'a look at the text': ask('content', { resetChangesState: false }),
  'the plain text': ask('plainContent'),
  'a count': ask('count'),
  'a copy': ask('copy'),
  'a Word document': ask('exportWord'),
  'a file that has come': exec('resources', { ...file, action: 'update', state: 'loaded' }),
  'dark colours': exec('darkmode', true),
  'light colours': exec('darkmode', false),
  'a search': ask('find', { value: 'below' }),
  'a pause': () => new Promise(resolve => setTimeout(resolve, 30)),
};

const empty = '<br />';
/**
 * Each place holds either the word “one”, behind which the caret goes, or the empty line.
 */
const places = [
  `<div>${empty}</div>`,
  `<ul><li><div>${empty}</div></li></ul>`,
  '<div>one</div>',
  '<div><b>one</b> two</div>',
  '<div>one<b>two</b></div>',
  '<div><a href="https://a.example/">one</a></div>',
  '<div><vq-todo checked="false"/>one</div>',
  '<ul><li><div>one</div></li><li><div>two</div></li></ul>',
  '<table><tr><td><div>one</div></td><td><div>two</div></td></tr></table>',
  '<div style="-vq-codeblock:true;"><div>one</div><div>two</div></div>',
];

test('the word comes whole, nothing else changes, and undo takes back just the word', {
  timeout: 300_000,
}, async () => {
  editor = await startEditor('', { rte: { resources: { bb: file } } } as object);
  // Failures are gathered instead of thrown, so one run shows every pair of place and event that
  // goes wrong.
  const wrong: string[] = [];
  for (const place of places) {
    let wanted: string | undefined;
    for (const [what, happens] of Object.entries(meanwhile)) {
      const content = `<vq-note><div>above</div>${place}<div>below</div><div><vq-media hash="bb" type="application/zip"/></div><div>end</div></vq-note>`;
      editor.execCommand('content', { type: 'vqml', content });
      editor.field.focus();
      // An empty line has no text to put a caret in, so it goes into the element around the break,
      // at offset 0.
      if (place.includes(empty))
        document.getSelection()!.collapse(editor.field.querySelector('br')!.parentNode);
      else placeCaret(editor, 'one');
      const before = savedContent(editor);
      // The event happens after each stage of the word, so it meets a composition just begun as
      // well as one that has grown.
      for (const text of ['n', 'ni', 'ni h']) {
        const { length } = text;
        await cdp().send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
        await happens();
      }
      // Commits the word, which takes the place of the letters still being composed.
      await cdp().send('Input.insertText', { text: '你好' });
      const after = savedContent(editor);
      wanted ??= after;
      // Taking the word out has to give the note from before. In an empty line the word replaced
      // the break, so the break is put back: `<div>你好</div>` becomes `<div><br /></div>`.
      if (after !== wanted || after.replace('你好', place.includes(empty) ? empty : '') !== before)
        wrong.push(`${what}: ${after}`);
      // A single undo has to be enough; a second step left over from the composition would show
      // here.
      editor.execCommand('undo');
      if (savedContent(editor) !== before) wrong.push(`${what}, undone: ${savedContent(editor)}`);
    }
  }
  expect(wrong).toEqual([]);
});
