/** Whatever a command has begun on the page is gone when it has ended, in whichever way. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { leaveByKeyAndPress, leftBehind, watchPage } from '../../../common/testing/watchPage';
import { commandNames } from '../../base/commands/commandNames';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { places, values } from '../testing/everyPlace';
import { endPage, showSelection, silenceConsole, startPage, vq } from '../testing/startPage';

const held = watchPage();

function open(): void {
  vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true } as any);
  vq().queryCommandValue('content');
}

beforeAll(async () => {
  silenceConsole();
  startPage('web');
  open();
  showSelection(places['a word']);
  // The first title and the first code editor each listen to the page from then on. Coming late, in one round after the
  // other, they would look like something forgotten.
  for (const late of ['textarea', '.cm-editor'])
    await vi.waitUntil(() => document.querySelector(late), { timeout: 60_000 });
}, 150_000);
afterAll(endPage);

const endings: Record<string, () => unknown> = {
  'Escape and a press': () => leaveByKeyAndPress(getEditorInstance()!.view.dom.lastElementChild!),
};

test.each(Object.entries(endings))(
  'no command leaves a listener or a timer behind: %s',
  { timeout: 300_000 },
  async (_, end) => {
    open();
    const left: string[] = [];
    for (const place of ['a word', 'a table cell'])
      for (const name of commandNames.filter(each => each !== 'active')) {
        const found = await leftBehind(held, () => {
          showSelection(places[place]);
          vq().execCommand(name, structuredClone(values[name]) as never);
          end();
        });
        if (found.length) left.push(`${name} in ${place}: ${found.join('; ')}`);
      }
    expect(left).toEqual([]);
  },
);

test.each([
  ['the next note comes', open],
  [
    'the note is closed',
    () => {
      vq().cleanup();
      open();
    },
  ],
])('what all commands have begun is gone when %s', { timeout: 300_000 }, async (_, end) => {
  open();
  const left = await leftBehind(held, () => {
    for (const place of ['a word', 'a table cell'])
      for (const name of commandNames.filter(each => each !== 'active')) {
        showSelection(places[place]);
        vq().execCommand(name, structuredClone(values[name]) as never);
      }
    end();
  });
  expect(left).toEqual([]);
});
