/*
 * Plays random rows of one to seven steps on a rich note, then walks the history back to the start
 * and forward to the end. The saved content after each step is kept in a list, and whatever undo
 * or redo shows has to be in that list. take lets each step settle before its state is recorded,
 * as a late change would otherwise show up in history as something never seen. A last part checks
 * that new writing ends what could be redone.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { changeNotice } from '../../base/field/changeNotice';
import { selectLetters } from '../../content/testing/selectLetters';
import { savedContent, startEditor } from '../testing/startEditor';

const content =
  '<div>ab <b>cd</b> ef</div><div>gh</div><ul><li><div>ij</div></li><li><div>kl mn</div></li></ul>' +
  '<table><tr><td><div>op</div></td><td><div>qr</div></td></tr></table><div><br /></div><hr />' +
  '<div style="-vq-codeblock:true;"><div>st</div><div>uv</div></div><blockquote><div>wx</div></blockquote><div>yz</div>';

const commands: [string, unknown?][] = [
  ...['bold', 'italic', 'highlight', 'insertunorderedlist', 'insertorderedlist', 'indent', 'outdent'],
  ...['justifycenter', 'justifyleft', 'codeblock', 'inserthorizontalrule', 'inserttodo', 'simpletext'],
].map(name => [name]);
// `undo` stands here twice, so it is drawn twice as often as `redo`, and rows really go back
// before they go on.
commands.push(
  ['fontsize', 30],
  ['forecolor', '#ff0000'],
  ['paste', { type: 'plain', value: '1\n2' }],
  ['paste', { type: 'html', value: '<ul><li>3</li><li>4</li></ul>' }],
  ['paste', { type: 'html', value: '<b>5</b>' }],
  ['cut'],
  ['undo'],
  ['undo'],
  ['redo'],
  ['inserttable', { rows: 1, columns: 2 }],
);

const keys = [
  'x',
  ' ',
  'y',
  '{Enter}',
  '{Backspace}',
  '{Delete}',
  '{Tab}',
  '{Shift>}{Enter}{/Shift}',
  '{Control>}b{/Control}',
];

type Step =
  | { kind: 'place'; from: number; length: number }
  | { kind: 'key'; key: string }
  | { kind: 'run'; command: [string, unknown?] };

/**
 * The length comes from 0 alone in one case of two, so at least half of the places are a bare
 * caret and not a selection.
 */
const step = fc.oneof(
  fc.record({
    kind: fc.constant('place' as const),
    from: fc.nat(60),
    length: fc.oneof(fc.constant(0), fc.nat(12)),
  }),
  fc.record({ kind: fc.constant('key' as const), key: fc.constantFrom(...keys) }),
  fc.record({ kind: fc.constant('run' as const), command: fc.constantFrom(...commands) }),
);

async function take(editor: Editor, done: Step): Promise<void> {
  if (done.kind === 'key') await userEvent.keyboard(done.key);
  else if (done.kind === 'run') editor.execCommand(...done.command, undefined, true);
  else selectLetters(editor, done.from, done.from + done.length);
  // One timer turn lets work that the step has put off run before the flush.
  await new Promise(resolve => setTimeout(resolve));
  // The line below a last list comes some time after the change: on a busy machine in the midst of the next ones.
  changeNotice.flush();
}

test('any row of changes is taken back through what was there, and made again', {
  timeout: 600_000,
}, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 1, maxLength: 7 }), async steps => {
      const editor = await startEditor(`<vq-note>${content}</vq-note>`);
      try {
        editor.field.focus();
        const states = [savedContent(editor)];
        for (const each of steps) {
          await take(editor, each);
          states.push(savedContent(editor));
        }
        // A row may itself end in undos, so the true end of the history is reached first: after
        // “x” and `undo` the last state recorded is the start, but the end is the note with the x.
        while (editor.execCommand('redo'));
        const end = savedContent(editor);
        expect(states, 'redone').toContain(end);
        let changes = 0;
        // Listening starts only here, so the count covers the two walks below and not the steps.
        editor.on('change', () => changes++);
        // A command that answers true must have raised `change` at least once; the answer false
        // ends the walk.
        const go = (command: string) => {
          const told = changes;
          const isGone = editor.execCommand(command);
          if (isGone) expect(changes, `${command} is told`).toBeGreaterThan(told);
          return isGone;
        };
        while (go('undo')) expect(states, 'undone').toContain(savedContent(editor));
        expect(savedContent(editor), 'undone to the start').toBe(states[0]);
        while (go('redo')) expect(states, 'redone').toContain(savedContent(editor));
        expect(savedContent(editor), 'redone to the end').toBe(end);
        // Leaves something to redo, if the row changed the note at all, so that the key typed next
        // has something to end.
        editor.execCommand('undo');
        editor.selection.placeCursorAtStart();
        await userEvent.keyboard('z');
        expect(editor.queryCommandValue('redo'), 'redo after a new change').toBe(false);
        const written = savedContent(editor);
        editor.execCommand('redo');
        expect(savedContent(editor), 'redone after a new change').toBe(written);
      } finally {
        // Each run starts its own editor, and a failing row is tried again in shorter forms, so it
        // has to go even when a check throws.
        editor.cleanup();
      }
    }),
    { numRuns: 50 },
  );
});
