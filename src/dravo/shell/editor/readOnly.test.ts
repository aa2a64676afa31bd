/*
 * Puts an editor that starts with rte.active false through commands, keys and dispatched events,
 * and expects its note to stay as it was. Both tests take the saved content as before, act, and
 * compare by a local check, which also looks at isModified. A failed check notes the act in
 * changing and puts the content back, so one failure doesn't colour the next. The list is compared
 * with an empty one only at the end, so a single run names all acts that got through.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { everyAct } from '../../../common/testing/everyAct';
import * as stored from '../../../common/testing/storedNotes';
import type { Editor } from '../../base/editor/Editor';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectLetters } from '../../content/testing/selectLetters';
import { savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

const content =
  '<div>ab <b>cd</b> <a href="https://a.example/">ef</a></div><ul><li><div>gh</div></li></ul>' +
  '<table><tr><td><div>ij</div></td><td><div>kl</div></td></tr></table><div><vq-todo checked="false"/>mn</div>' +
  '<div style="-vq-codeblock:true;"><div>op</div></div><div>qr</div>';

/** The host's own: they set the note, write into it by themselves, or say whether a person may. */
const hosts = ['active', 'content', 'shutdown', 'aiformatresult', 'summary'];
/**
 * Command names that are tried besides those the SingleCommand plugins give. The Set in the first
 * test drops a name that comes from both.
 */
const withoutClass = [
  ...['bold', 'italic', 'subscript', 'superscript', 'insertorderedlist', 'insertunorderedlist', 'pasteplain'],
  ...[
    'justifycenter',
    'justifyright',
    'formatblock',
    'uppercase',
    'lowercase',
    'removeformat',
    'undo',
    'redo',
  ],
];
const values = [
  undefined,
  'x',
  2,
  { type: 'html', value: '<b>x</b>' },
  { rows: 2, columns: 2 },
  { title: 'a', url: 'https://b.example/' },
];

/**
 * Start and end for selectLetters. In the text of content, counted from 0 with its spaces, 9 is
 * the h of the list item, 11 the j of the first cell and 16 the o of the code.
 */
const places = { text: [1, 5], item: [9, 10], cell: [11, 12], 'several lines': [3, 17], code: [16, 17] };

test.each(Object.entries(places))(
  'nothing changes a read-only note: %s selected',
  { timeout: 120_000 },
  async (_, [from, to]) => {
    editor = await startEditor(`<vq-note>${content}</vq-note>`, { rte: { active: false } });
    const before = savedContent(editor);
    const commands = editor.plugins.allPluginsInOrder.flatMap(plugin =>
      plugin instanceof SingleCommand ? plugin.command : [],
    );
    const changing: string[] = [];
    const settle = () => new Promise(resolve => setTimeout(resolve));
    // The flag counts as a change even where the content is equal. It is reset after every check,
    // since putting the content back could set it too.
    const check = (what: string) => {
      if (savedContent(editor) !== before || editor.isModified()) changing.push(what);
      if (savedContent(editor) !== before) {
        editor.execCommand('content', `<vq-note>${content}</vq-note>`);
      }
      editor.resetModified();
    };
    editor.resetModified();
    for (const name of new Set([...commands, ...withoutClass].filter(each => !hosts.includes(each))))
      for (const value of values) {
        selectLetters(editor, from, to);
        try {
          editor.execCommand(name, value, undefined, true);
        } catch {
          // A value of the wrong kind.
        }
        if (name === 'cut') editor.queryCommandValue('cut');
        // Lets timers that are already due run first, so that a delayed change is charged to this
        // command and not to the next one.
        await settle();
        check(`${name} ${JSON.stringify(value)}`);
      }
    for (const key of [
      'x',
      '{Enter}',
      '{Backspace}',
      '{Delete}',
      '{Tab}',
      '{Control>}b{/Control}',
      '{Control>}x{/Control}',
      '{Control>}z{/Control}',
    ]) {
      selectLetters(editor, from, to);
      await userEvent.keyboard(key);
      await settle();
      check(key);
    }
    expect(changing).toEqual([]);
  },
);

test('no click, key, paste or drop on any part of a read-only note changes it', {
  timeout: 120_000,
}, async () => {
  const { inlineObjects, wholeBlocks } = stored;
  const all = `<vq-note>${content}${inlineObjects.map(object => `<div>a ${object}b</div>`).join('')}${wholeBlocks.join('')}</vq-note>`;
  editor = await startEditor(all, { rte: { active: false }, clipboard: { intercept: true } });
  const before = savedContent(editor);
  editor.resetModified();
  const changing: string[] = [];
  const check = (what: string) => {
    if (savedContent(editor) === before && !editor.isModified()) return;
    changing.push(what);
    editor.execCommand('content', all);
    editor.resetModified();
  };
  for (const element of [editor.field, ...editor.field.querySelectorAll('*')])
    for (const act of everyAct) {
      const event = act();
      // A real click on a link could lead the page away from the test, so links, frames and what
      // lies within them get the other events only.
      if (event.type === 'click' && element.closest('a, iframe')) continue;
      element.dispatchEvent(event);
      check(`${event.type} ${(event as KeyboardEvent).key ?? ''} on ${element.outerHTML.slice(0, 100)}`);
    }
  // Work that an event has put off may still come, and can no longer be told apart by event.
  await new Promise(resolve => setTimeout(resolve, 300));
  check('later');
  expect(changing).toEqual([]);
});
