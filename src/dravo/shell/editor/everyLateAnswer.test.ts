/**
 * What becomes of the note when the host, or a service, answers late: its place has moved, is gone, or another note is
 * open. As it stands in `everyLateAnswer.txt`. Where a change is meant, `-u` writes the record anew: its difference
 * shows what else it has changed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Auth } from '../../../common/host/Auth';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
// The real clock and `fetch` are brought back here too, as a test that fails midway never reaches
// the end of its own loop.
afterEach(() => {
  editor?.cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

/**
 * A link to an online document, for which the editor looks up a title once it has a sign-in.
 */
const document1 = 'https://docs.google.com/document/d/1AbCdEfGhIjKlM/edit';
const text =
  '<vq-note><div>one</div><div>two <a href="https://a.example/">link</a> end</div>' +
  '<div><vq-media hash="bb" type="application/zip"/></div><ul><li><div>item</div></li></ul>' +
  `<div><a rev="vq_rl_minimal" href="${document1}">plan</a></div><div>last</div></vq-note>`;

const exec = (name: string, value?: unknown) => editor.execCommand(name, value, undefined, true);
/**
 * Sets the caret before the word and stretches the selection by the word's length. Both ends lie
 * in the same text node, so the word must not run across a tag.
 */
const select = (word: string) => {
  placeCaret(editor, word, 'before');
  const { anchorNode, anchorOffset } = document.getSelection()!;
  document.getSelection()!.extend(anchorNode!, anchorOffset + word.length);
};
/**
 * Taken before the clock is faked, as the loop below needs turns that really pass.
 */
const { setTimeout: endTurn } = window;
/** The editor's own clock: however busy the machine is, all that was to come has come. */
const settle = async () => {
  // Each round lets one real turn go by, in which promises and events are served, and then moves
  // the false clock on by 200 ms: five rounds make one second for the editor.
  for (let turn = 0; turn < 5; turn++) {
    await new Promise(resolve => endTurn(resolve));
    await vi.advanceTimersByTimeAsync(200);
  }
};
/**
 * The first file is new to the note; the second is the one that the note already holds and that
 * the editor knows from its start.
 */
const file = { hash: 'cc', mime: 'application/zip', filename: 'c.zip', url: 'file:///c.zip' };
const known = { hash: 'bb', mime: 'application/zip', filename: 'b.zip', url: 'file:///b.zip' };

/** The sign-in on which a link's preview waits. */
let signIn = () => {};

/** Each begins at a place of the note, and gives the answer. */
const requests: Record<string, () => () => unknown> = {
  'a paste': () => {
    // The keydown stands for the user's wish to paste, and the content follows later as a command
    // of the host.
    select('two');
    const key = { key: 'v', code: 'KeyV', keyCode: 86, ctrlKey: true, bubbles: true, cancelable: true };
    editor.field.dispatchEvent(new KeyboardEvent('keydown', key));
    return () => exec('paste', { type: 'html', value: '<b>P</b>' });
  },
  'a new file': () => {
    placeCaret(editor, 'tw');
    return () => exec('resources', { ...file, action: 'insert', reference: 'r2' });
  },
  'a file beside another': () => {
    // The reference is read while asking, because the element may be gone when the answer comes.
    const { reference } = editor.field.querySelector<HTMLElement>('[data-hash=bb]')!.dataset;
    return () => exec('resources', { ...file, action: 'insert', reference: 'r2', afterRef: reference });
  },
  'a file that has come': () => () => exec('resources', { ...known, action: 'update', state: 'loaded' }),
  'a file that is gone': () => () => exec('resources', { ...known, action: 'delete' }),
  'a link': () => {
    select('two');
    return () => exec('createlink', { title: 'L', url: 'https://l.example/' });
  },
  'another address': () => {
    placeCaret(editor, 'lin');
    return () => exec('createlink', { title: 'L', url: 'https://l.example/' });
  },
  'an encrypted text': () => {
    let asked: unknown;
    // Listens before the command is given, and keeps what the editor sends along with its request.
    // The answer has to hand the same back, as this tells the editor which text was meant.
    editor.on('encrypt', ({ cryptInfo }: { cryptInfo: object }) => {
      asked = cryptInfo;
    });
    select('two');
    exec('crypt');
    return () => exec('crypt', { encrypt: { cryptInfo: asked, cipherText: 'zz', cipher: 'AES' } });
  },
  'headings by AI': () => () => exec('aiformatresult'),
  'a preview': () => signIn,
};

const type = (word: string) => exec('inserttext', word);
/**
 * What happens between asking and answering. With "nothing" the record also shows the plain
 * outcome, to which the others can be compared.
 */
const meanwhile: Record<string, () => unknown> = {
  nothing() {},
  'all of it again above'() {
    // Puts a copy of the whole note above it, so that everything the answer could look for is
    // there twice.
    exec('selectall');
    const { html } = editor.queryCommandValue('copy') as { html: string };
    placeCaret(editor, 'one', 'before');
    exec('inserthtml', html);
  },
  'letters before': () => {
    placeCaret(editor, 'two', 'before');
    type('xyz');
  },
  'letters elsewhere': () => {
    placeCaret(editor, 'last');
    type('xyz');
  },
  'a selected word elsewhere': () => select('last'),
  'a split line': () => {
    placeCaret(editor, 'tw');
    exec('insertparagraph');
  },
  'all deleted': () => {
    exec('selectall');
    exec('delete');
  },
  'all deleted and back': () => {
    exec('selectall');
    exec('delete');
    exec('undo');
  },
  'a read-only note': () => exec('active', false),
  'another note': () => exec('content', { type: 'vqml', content: '<vq-note><div>another</div></vq-note>' }),
};

test('each late answer does as recorded', { timeout: 300_000 }, async () => {
  const plan = { title: 'Plan B', mimeType: 'application/vnd.google-apps.document' };
  // Whatever address is asked for, the answer is the same title and type.
  vi.spyOn(globalThis, 'fetch').mockResolvedValue({
    ok: true,
    status: 200,
    json: async () => plan,
  } as Response);
  const lines: string[] = [];
  for (const [request, ask] of Object.entries(requests)) {
    lines.push('', request);
    for (const [what, change] of Object.entries(meanwhile)) {
      // A new promise for each pair: the preview stays without a sign-in until `signIn` is called,
      // which is the answer of that request.
      const token = new Promise<string>(resolve => {
        signIn = () => resolve('token');
      });
      editor = await startEditor(text, {
        rte: { richLinks: true, resources: { bb: known } },
        auth: { getTokenAsync: () => token, getLastErrorCode: () => null } as unknown as Auth,
        clipboard: { intercept: true },
      } as object);
      // Faked only now, so the editor has started on the real clock.
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
      editor.field.focus();
      await settle();
      // The order matters: ask, change, let all of that settle, and only then note the state. What
      // differs after the answer is then the work of the answer alone.
      const answer = ask();
      change();
      await settle();
      const before = savedContent(editor);
      answer();
      await settle();
      const after = savedContent(editor);
      // A dash means that the answer has changed nothing.
      lines.push(`  ${what}: ${after === before ? '-' : after}`);
      // Goes back to the beginning and forth again. If this does not lead to the same note, the
      // difference gets a line of its own in the record.
      while (exec('undo'));
      while (exec('redo'));
      const again = savedContent(editor);
      if (again !== after) lines.push(`    undone and redone: ${again}`);
      // Cleaned up in the loop, as the hook after the test sees only the last of the many editors.
      editor.cleanup();
      vi.useRealTimers();
    }
  }
  // Identifiers are made anew in each run, so the record holds one word in their place.
  const steady = lines.join('\n').replace(/[\da-f]{8}-[\da-f-]{27}/g, 'ID');
  await expect(`${steady.trim()}\n`).toMatchFileSnapshot('everyLateAnswer.txt');
});
