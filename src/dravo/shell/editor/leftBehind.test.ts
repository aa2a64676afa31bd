/** Whatever a command has begun on the page is gone when it has ended, in whichever way. */
import { afterEach, expect, test, vi } from 'vitest';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../../../common/testing/watchPage';
import type { Editor } from '../../base/editor/Editor';
import { selectLetters } from '../../content/testing/selectLetters';
import { commandNames } from '../commandNames';
import { startEditor } from '../testing/startEditor';

const held = watchPage();
let editor: Editor;
afterEach(() => editor?.cleanup());
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

const note =
  '<vq-note><div>ab <a href="https://a.example/">cd</a></div><ul><li><div>ef</div></li></ul>' +
  '<table><tr><td><div>gh</div></td><td><div>ij</div></td></tr></table><div><vq-todo checked="false"/>kl</div></vq-note>';
const open = async () => {
  editor = await startEditor(note, { clipboard: { intercept: true } });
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
    for (const name of commandNames.filter(each => !['active', 'shutdown'].includes(each)))
      for (const given of [undefined, value]) {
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
