/** Whatever a command has begun on the page is gone when it has ended, in whichever way. */
import { afterEach, expect, test, vi } from 'vitest';
import { everyAct } from '../../../common/testing/everyAct';
import * as stored from '../../../common/testing/storedNotes';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../../../common/testing/watchPage';
import type { Editor } from '../../base/editor/Editor';
import { selectLetters } from '../../content/testing/selectLetters';
import { commandNames } from '../commandNames';
import { startEditor } from '../testing/startEditor';

/**
 * Taken as the module loads, before any editor starts, and handed to each measurement below, so
 * what an editor registers comes after the watching has begun.
 */
const held = watchPage();
let editor: Editor;
afterEach(() => editor?.cleanup());
// A host object whose calls do nothing, so commands that turn to the host can run here; a query
// resolves to null.
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

const note =
  '<vq-note><div>ab <a href="https://a.example/">cd</a></div><ul><li><div>ef</div></li></ul>' +
  '<table><tr><td><div>gh</div></td><td><div>ij</div></td></tr></table><div><vq-todo checked="false"/>kl</div></vq-note>';
const open = async (vqml = note) => {
  editor = await startEditor(vqml, { clipboard: { intercept: true } });
  editor.field.focus();
};

/** Each command takes from it what it needs. */
const value = {
  rows: 2,
  columns: 2,
  title: 'a',
  url: 'https://b.example/',
  type: 'plain',
  value: 'x',
  search: 'a',
};
/**
 * Two ways for a command to end. Cleaning up destroys the editor, so that one opens a new one for
 * the next command; the other keeps the same editor through the whole loop.
 */
const endings: Record<string, () => unknown> = {
  cleanup: () => {
    editor.cleanup();
    return open();
  },
  'Escape and a press': () => leaveByKeyAndPress(editor.field.lastElementChild!),
};

test.each(Object.entries(endings))(
  'no command leaves a listener or a timer behind: %s',
  { timeout: 300_000 },
  async (_, end) => {
    await open();
    const left: string[] = [];
    // These two are left out because they change the state of the editor itself rather than work
    // on the note.
    for (const name of commandNames.filter(each => !['active', 'shutdown'].includes(each)))
      for (const given of [undefined, value]) {
        // Selecting, running and ending all happen inside the measured step, so only what outlives
        // the ending is reported.
        const found = await leftBehind(held, async () => {
          selectLetters(editor, 1, 4);
          try {
            editor.execCommand(name, given, undefined, true);
          } catch {
            // A value of the wrong kind.
          }
          await end();
        });
        if (found.length) left.push(`${name} ${JSON.stringify(given)}: ${found.join('; ')}`);
      }
    expect(left).toEqual([]);
  },
);

test('no click, key, paste or drop on any part of a note leaves a listener or a timer behind', {
  timeout: 300_000,
}, async () => {
  const { inlineObjects, wholeBlocks } = stored;
  const parts = [...inlineObjects.map(object => `<div>a ${object}b</div>`), ...wholeBlocks];
  const all = note.replace('</vq-note>', `${parts.join('')}<div>z</div></vq-note>`);
  await open(all);
  const left = await leftBehind(held, async () => {
    editor.execCommand('content', all);
    await new Promise(resolve => setTimeout(resolve));
    // Copied into an array first, because the acts change the note while the loop runs. Elements
    // already taken out of the page are still visited.
    for (const element of [...editor.field.querySelectorAll('*')]) {
      getSelection()!.selectAllChildren(element);
      for (const act of everyAct) {
        const event = act();
        // A real click on a link or frame could lead the test page away, so those get every act
        // but the click.
        if (event.type !== 'click' || !element.closest('a, iframe')) element.dispatchEvent(event);
      }
      leaveByKeyAndPress(editor.field.lastElementChild!);
    }
  });
  expect(left).toEqual([]);
});
