/*
 * Starts an editor on a small note, sends it the resources command, and compares the slugs in the
 * field and the saved markup with what went in. The tests share one editor variable, which open
 * fills and which is cleaned up after each test. Saved content is what counts for the note; data
 * attributes and drawn pictures are checked only on the live slugs.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

const picture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * The mime of aa11 is in capitals on purpose: the tests expect image/png on the slug, so they also
 * prove that the type is lowered on its way in.
 */
const resources = {
  aa11: { hash: 'aa11', mime: 'IMAGE/PNG', url: picture, filename: 'cat.png' },
  bb22: {
    hash: 'bb22',
    mime: 'application/pdf',
    url: 'files/b.pdf',
    filename: 'Report.final.PDF',
    filesize: 2048,
  },
};

let editor: Editor;
// The optional call covers a test whose startEditor failed before any editor was assigned.
afterEach(() => editor?.cleanup());

/**
 * Each editor gets its own deep copy of the resources, so whatever a command changes in them can't
 * reach the next test.
 */
const open = async (content: string, client = 'generic') => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    env: { client },
    rte: { resources: structuredClone(resources) },
  });
};
/**
 * Queries the field afresh on each call and gives document order, which the tests on neighbours
 * and beforeRef rely on.
 */
const slugs = () => [...editor.field.querySelectorAll<HTMLElement>('.vq-media')];

/**
 * The first four have both hash and type and become slugs; cc33 is unknown to the host and lives
 * on what the note says. The last two lack one of the two, yet still have to come through a save.
 */
const stored = [
  '<vq-media hash="aa11" type="image/png" />',
  '<vq-media hash="aa11" type="image/png" style="--vq-view: {&quot;a&quot;:1}; cursor: pointer;" width="40" align="right" alt="a cat" title="Cat" />',
  '<vq-media hash="bb22" type="application/pdf" />',
  '<vq-media hash="cc33" type="application/unknown" />',
  '<vq-media hash="dd44" />',
  '<vq-media type="image/png" />',
];

test.each(['generic', 'android', 'ios', 'mac', 'win'])(
  'every file comes back from %s as it was',
  async client => {
    const content = stored.map(media => `<div>a${media}b</div>`).join('');
    await open(content, client);
    const attributes = (markup: string) =>
      [...new DOMParser().parseFromString(`<r>${markup}</r>`, 'text/xml').querySelectorAll('vq-media')].map(
        media => Object.fromEntries([...media.attributes].map(({ name, value }) => [name, value])),
      );
    expect(slugs()).toHaveLength(4);
    const before = attributes(content);
    // The second round saves what the first one saved and loaded again, so a change that needs a
    // reload to appear is caught too.
    for (let round = 0; round < 2; round++) {
      const after = attributes(savedContent(editor));
      // Elements are paired by position, so one that is lost or moved fails as well. On win those
      // without a title may gain attributes but lose none; the one with a title has to match
      // exactly on each client.
      for (const [at, media] of before.entries()) {
        // The height of a document on Windows follows the window.
        if (media.title || client !== 'win') expect(after[at]).toEqual(media);
        else expect(after[at]).toMatchObject(media);
      }
      editor.execCommand('content', `<vq-note>${savedContent(editor)}</vq-note>`);
    }
  },
);

test('what the host says of a file counts more than the note', async () => {
  // Hash and type both differ from the host's entry: AA11 still has to find aa11, and text/plain
  // has to give way to image/png.
  await open('<div><vq-media hash="AA11" type="text/plain" /></div>');
  const [slug] = slugs();
  expect(slug.dataset).toMatchObject({ hash: 'aa11', type: 'image/png', filename: 'cat.png' });
  expect(slug.classList.contains('vq-media-image')).toBe(true);
  expect((slug as HTMLImageElement).src).toBe(picture);
});

test('the host adds files, renews and removes them', async () => {
  await open('<div>text</div>');
  editor.field.focus();
  placeCaret(editor, 'text');
  const changed = vi.fn();
  editor.on('change', changed);
  // The fields of more are spread last, so a call can replace the reference r1 or add beforeRef.
  const add = (more: object) =>
    editor.execCommand('resources', [{ action: 'insert', ...resources.bb22, reference: 'r1', ...more }]);
  expect(add({})).toBe(true);
  expect(savedContent(editor)).toBe(
    '<div>text<br /></div><div><vq-media hash="bb22" type="application/pdf" /></div>',
  );
  const [tile] = slugs() as HTMLImageElement[];
  const drawn = tile.src;
  // Forgets the change events of the insert, so the check below sees only those of the update.
  changed.mockClear();
  expect(
    editor.execCommand('resources', { action: 'update', reference: 'r1', state: 'loading', progress: 0.5 }),
  ).toBe(false);
  // Progress redraws the tile inside the same element: the src differs, but the note does not,
  // hence no change event and false as the answer.
  expect(slugs()[0]).toBe(tile);
  expect(tile.src).not.toBe(drawn);
  expect(changed).not.toHaveBeenCalled();
  add({ reference: 'r2', beforeRef: 'r1' });
  expect(slugs().map(slug => slug.dataset.reference)).toEqual(['r2', 'r1']);
  const [first, second] = editor.queryCommandValue('resources', 'neighbors') as Record<string, any>[];
  expect(first.nextNeighbour.reference).toBe('r1');
  expect(second.prevNeighbour.reference).toBe('r2');
  // Both r1 and r2 show bb22, so a delete by hash takes both, and a single undo has to bring both
  // back.
  expect(editor.execCommand('resources', { action: 'delete', hash: 'bb22' })).toBe(true);
  expect(savedContent(editor)).toBe('<div>text<br /></div><div><br /></div>');
  editor.execCommand('undo');
  expect(slugs()).toHaveLength(2);
});

test('code holds no files', async () => {
  await open('<div style="--vq-codeblock: true;">code</div>');
  const [code] = editor.field.querySelectorAll('.vq-code');
  if (!code) return;
  placeCaret(editor, 'code');
  expect(editor.execCommand('resources', { action: 'insert', ...resources.aa11 })).toBe(false);
});

test('a name from outside is never part of a selector', async () => {
  await open('<div>a</div>');
  // Set between the quotes of an attribute selector, this would close it and begin a second one
  // that starts with a star: [data-reference=""],*[x=""]. Insert and delete have to treat it as
  // plain text to compare.
  const reference = '"],*[x="';
  editor.execCommand('resources', { action: 'insert', ...resources.aa11, reference });
  expect(editor.execCommand('resources', { action: 'delete', reference })).toBe(true);
  expect(slugs()).toHaveLength(0);
});
