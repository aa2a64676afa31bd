/*
 * Runs the search command and the overlay of a picture in a real editor started from note markup.
 * Each test puts its editor into the shared variable, and the hook after it clears the search and
 * takes the editor down. Results that appear after a redraw are polled for instead of being read
 * at once.
 */
import { afterEach, expect, test } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
afterEach(() => {
  // Clearing has to come first, while there is still an editor to run the command.
  editor.execCommand('findBlock', { clear: true });
  editor.cleanup();
});

const files = ['ab12', 'cd34', 'ef56'];

test('files that a search has found are marked until it is over', async () => {
  const content = files.map(hash => `<vq-media hash="${hash}" type="application/zip" />`).join('');
  editor = await startEditor(`<vq-note><div>a</div><div>${content}</div></vq-note>`, {
    env: { client: 'mac', isWKWebview: true },
  });
  const marked = () => editor.queryCommandValue('findBlock');
  expect(marked()).toEqual({ find: [], deepFind: [] });
  editor.execCommand('findBlock', { resource: ['ab12'], deepFindResource: ['cd34'] });
  await expect.poll(marked).toEqual({ find: ['ab12'], deepFind: ['cd34'] });
  // A new search replaces the last one instead of adding to it: ab12 and cd34 lose their marks
  // though nothing was cleared.
  editor.execCommand('findBlock', { resource: ['ef56'] });
  await expect.poll(marked).toEqual({ find: ['ef56'], deepFind: [] });
  editor.execCommand('findBlock', { clear: true });
  await expect.poll(marked).toEqual({ find: [], deepFind: [] });
  // Marking redraws tiles but must leave nothing to undo.
  expect(editor.queryCommandValue('undo')).toBe(false);
});

test('what lies over a found picture goes with the next selection', async () => {
  const image = '<vq-media hash="ab12" type="image/png" />';
  // The two addresses differ in one letter, so src alone tells which picture is shown: b is the
  // overlay, a the file itself.
  const resources = { ab12: { hash: 'ab12', mime: 'image/png', url: 'data:,a', overlayImageURL: 'data:,b' } };
  editor = await startEditor(`<vq-note><div>text</div><div>${image}</div></vq-note>`, { rte: { resources } });
  const picture = () => editor.field.querySelector<HTMLImageElement>('img')!;
  expect(picture().src).toBe('data:,b');
  editor.field.focus();
  // Moving the caret into the text is the change of selection that has to bring back the file's
  // own picture.
  placeCaret(editor, 'text');
  await expect.poll(() => picture().src).toBe('data:,a');
});
