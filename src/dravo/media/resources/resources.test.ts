/*
 * Drives a whole editor in a real browser through the commands a host would send, and compares the
 * saved note, the slugs on the page and the answers to queries with what is expected. The helpers
 * share one editor variable: a test starts the editor, the helpers act on it, and afterEach cleans
 * up the one that was started last. A test that starts a second editor therefore has to clean up
 * the first itself. Most tests follow one fixed story; the last one runs random steps against a
 * simple list that says which files should be there.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { getLogger } from '../../../common/log/loggers';
import type { Editor } from '../../base/editor/Editor';
import { selectLetters } from '../../content/testing/selectLetters';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { toggleObjectsInRange } from './resource';

/**
 * The picture is in its own address, so it loads without a server.
 */
const picture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
/**
 * Keyed by hash, as the editor takes them. The picture's type is in capitals on purpose of the
 * checks below, which expect image/png on the slug.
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
// The optional call covers a test that fails before any editor has started.
afterEach(() => editor?.cleanup());

/**
 * The records are cloned, so whatever an editor writes into them cannot reach the next test.
 */
const open = async (content: string, client = 'generic') => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    env: { client },
    rte: { resources: structuredClone(resources) },
  });
};
/**
 * Looks anew at each call, because an update may put another element in the place of a slug.
 */
const slugs = () => [...editor.field.querySelectorAll<HTMLElement>('.vq-media')];

/**
 * Tests pick from this list by index: 0 is a plain picture, 1 one with style, size and texts, 2 a
 * PDF, 3 a file without a record. The last two lack a type or a hash.
 */
const stored = [
  '<vq-media hash="aa11" type="image/png" />',
  '<vq-media hash="aa11" type="image/png" style="--vq-view: {&quot;a&quot;:1}; margin-left: 4px;" width="40" align="right" alt="a cat" title="Cat" />',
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
    // Parsed as XML, since an HTML parser would not close these elements at the slash. Turned into
    // objects, the attributes compare without regard to their order.
    const attributes = (markup: string) =>
      [...new DOMParser().parseFromString(`<r>${markup}</r>`, 'text/xml').querySelectorAll('vq-media')].map(
        media => Object.fromEntries([...media.attributes].map(({ name, value }) => [name, value])),
      );
    // Six files are stored but four are shown: those without a hash or without a type get no slug,
    // and still have to be saved.
    expect(slugs()).toHaveLength(4);
    const before = attributes(content);
    // The second round starts from what the first one saved, so a loss that shows only after
    // reopening is found too.
    for (let round = 0; round < 2; round++) {
      const after = attributes(savedContent(editor));
      for (const [at, media] of before.entries()) {
        // The height of a document on Windows follows the window.
        if (media.title || client !== 'win') expect(after[at]).toEqual(media);
        else expect(after[at]).toMatchObject(media);
      }
      editor.execCommand('content', `<vq-note>${savedContent(editor)}</vq-note>`);
    }
    // With no text beside it, the file must not gain a line break or a letter in its line.
    const alone = `<div>${stored[2]}</div>`;
    editor.execCommand('content', `<vq-note>${alone}</vq-note>`);
    expect(savedContent(editor)).toBe(alone);
  },
);

test('what the host says of a file counts more than the note', async () => {
  // The note disagrees with the record in the case of the hash and in the type; the slug must show
  // the record's values.
  await open('<div><vq-media hash="AA11" type="text/plain" /></div>');
  const [slug] = slugs();
  expect(slug.dataset).toMatchObject({ hash: 'aa11', type: 'image/png', filename: 'cat.png' });
  expect(slug.classList.contains('vq-media-image')).toBe(true);
  expect((slug as HTMLImageElement).src).toBe(picture);
});

test('a file stays in the note when a host that tells of it leaves its hash empty', async () => {
  const content = '<div><vq-media hash="aa11" type="image/png" /></div>';
  // The record is found by its key aa11 but has an empty hash, which must not replace the one in
  // the note.
  const openWith = async (note: object) => {
    const known = { aa11: { ...resources.aa11, hash: '' } };
    editor = await startEditor('', { env: { client: 'mac' }, rte: { ...note, resources: known } });
  };
  await openWith({ vqml: `<vq-note>${content}</vq-note>` });
  expect(savedContent(editor)).toBe(content);
  // The dataset gives back what the slug says of itself; the later empty hash takes the place of
  // its own.
  editor.execCommand('resources', { action: 'update', ...slugs()[0].dataset, hash: '', state: 'loaded' });
  expect(savedContent(editor)).toBe(content);
  const { value: html } = editor.queryCommandValue('content', { type: 'html' }) as { value: string };
  editor.cleanup();
  // Now the note is read from HTML alone, so the hash has to come through that form as well,
  // without help from the record's hash field.
  await openWith({ vqml: undefined, html });
  expect(savedContent(editor)).toBe(content);
});

test('the host adds files, renews and removes them', async () => {
  await open('<div>text</div>');
  editor.field.focus();
  placeCaret(editor, 'text');
  const changed = vi.fn();
  editor.on('change', changed);
  // What is passed in comes last and so replaces the reference r1.
  const add = (more: object) =>
    editor.execCommand('resources', [{ action: 'insert', ...resources.bb22, reference: 'r1', ...more }]);
  expect(add({})).toBe(true);
  expect(savedContent(editor)).toBe(
    '<div>text<br /></div><div><vq-media hash="bb22" type="application/pdf" /></div>',
  );
  const [tile] = slugs() as HTMLImageElement[];
  const drawn = tile.src;
  expect(tile.ariaLabel).toBe('Report.final.PDF');
  changed.mockClear();
  // Progress is no edit of the note: the command gives false and no change is told, although the
  // tile is drawn anew.
  expect(
    editor.execCommand('resources', { action: 'update', reference: 'r1', state: 'loading', progress: 0.5 }),
  ).toBe(false);
  // The very same element, since refreshSlug copies attributes onto an image instead of replacing
  // it. A selection on it would be lost otherwise.
  expect(slugs()[0]).toBe(tile);
  expect(tile.src).not.toBe(drawn);
  expect(changed).not.toHaveBeenCalled();
  add({ reference: 'r2', beforeRef: 'r1' });
  expect(slugs().map(slug => slug.dataset.reference)).toEqual(['r2', 'r1']);
  const [first, second] = editor.queryCommandValue('resources', 'neighbors') as object[];
  expect(first).toMatchObject({ nextNeighbour: { reference: 'r1' } });
  expect(second).toMatchObject({ prevNeighbour: { reference: 'r2' } });
  // Both r1 and r2 have this hash, so one command removes two files, and the single undo below
  // must bring both back.
  expect(editor.execCommand('resources', { action: 'delete', hash: 'bb22' })).toBe(true);
  expect(savedContent(editor)).toBe('<div>text<br /></div><div><br /></div>');
  editor.execCommand('undo');
  expect(slugs()).toHaveLength(2);
});

test('a file that the host removes leaves the text beside it', async () => {
  await open(
    '<div>a<vq-media hash="aa11" type="image/png" />b</div><div><vq-media hash="aa11" type="image/png" /></div>',
  );
  // The first line keeps its letters joined as ab; the second would be empty and gets a break so
  // that it stays a line.
  editor.execCommand('resources', { action: 'delete', hash: 'aa11' });
  expect(savedContent(editor)).toBe('<div>ab</div><div><br /></div>');
});

test('in a note that is only looked at, a file comes to its end', async () => {
  editor = await startEditor('<vq-note><div>one</div><div>two</div></vq-note>', {
    stayInEditMode: false,
  } as object);
  // Without a selection there is no caret to insert at, which leaves the end of the note.
  document.getSelection()!.removeAllRanges();
  expect(editor.inEditMode()).toBe(false);
  expect(editor.execCommand('resources', { action: 'insert', ...resources.aa11 })).toBe(true);
  expect(savedContent(editor)).toMatch(/^<div>one<\/div><div>two.*<vq-media/);
});

test('a file that comes while one writes in a panel goes where one was in the note, also with cells selected', async () => {
  // Where the file should land differs: from plain text between the two lines, from selected cells
  // behind the text of the second cell, and from code behind the line after it, because code takes
  // no file.
  for (const [content, keys, caretIn, expected] of [
    ['<div>one</div><div>two</div>', '{End}', '#text', /^<div>one.*<vq-media.*<div>two<\/div>$/],
    [
      '<table><tr><td><div>one</div></td><td><div>two</div></td></tr></table>',
      '{Shift>}{ArrowRight}{/Shift}',
      'CURSOR-PROXY',
      /one<.*two<.*<vq-media.*<\/td>/,
    ],
    [
      '<div style="-vq-codeblock:true;"><div>one</div></div><div>two</div>',
      '{End}',
      '#text',
      /one<.*two<.*<vq-media/,
    ],
  ] as const) {
    await open(content);
    editor.field.focus();
    placeCaret(editor, 'one');
    await userEvent.keyboard(keys);
    // Waits until the keys have moved the selection. Leaving the note earlier would test another
    // starting place.
    await expect.poll(() => getSelection()!.anchorNode!.nodeName).toBe(caretIn);
    // A field outside the note takes the focus, so the command can't rely on the live selection.
    const field = document.body.appendChild(document.createElement('input'));
    await userEvent.click(field);
    editor.execCommand('resources', { action: 'insert', ...resources.bb22 });
    field.remove();
    expect(savedContent(editor)).toMatch(expected);
    // afterEach cleans up the last of these editors once more, so cleanup has to bear a second
    // call.
    editor.cleanup();
  }
});

test('a note that can only be read takes no file in, and loses none', async () => {
  const content = '<div>one<vq-media hash="aa11" type="image/png" /></div>';
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    rte: { active: false, resources: structuredClone(resources) },
  });
  // A caret is set so that a refusal comes from the note being read-only and not from a missing
  // place.
  placeCaret(editor, 'on');
  const { length } = slugs();
  for (const action of ['insert', 'delete'])
    expect(editor.execCommand('resources', [{ ...resources.aa11, action }])).toBe(false);
  expect(slugs()).toHaveLength(length);
});

test('on a fine screen one undo takes a new picture away', async () => {
  await open('<div>text</div>');
  editor.field.focus();
  placeCaret(editor, 'text');
  vi.stubGlobal('devicePixelRatio', 0.5);
  editor.execCommand('resources', { action: 'insert', ...resources.aa11 });
  // The size may come after the insert has returned, so the test waits for it.
  await expect.poll(() => slugs()[0].getAttribute('width')).toBe('2');
  vi.unstubAllGlobals();
  // The late width must belong to the same step as the insert. As a step of its own it would use
  // up this undo, and the picture would stay.
  editor.execCommand('undo');
  expect(slugs()).toHaveLength(0);
  editor.execCommand('redo');
  expect(slugs()[0].getAttribute('width')).toBe('2');
});

test('on a fine screen the host hears of the size of a pasted picture, though one beside it never comes', async () => {
  await open('<div>text</div>');
  placeCaret(editor, 'text');
  vi.stubGlobal('devicePixelRatio', 0.5);
  // The first image has no address and so never loads; the size of the second must not wait for
  // it.
  editor.execCommand('paste', `<p><img alt="a"><img alt="b" src="${picture}"></p>`);
  const changed = vi.fn();
  // Listening starts after the paste, so the one change counted is that of the size.
  editor.on('change', changed);
  await expect.poll(() => changed.mock.calls.length).toBe(1);
  vi.unstubAllGlobals();
  expect(savedContent(editor)).toContain('width="2"');
});

test('on a fine screen what comes with a size keeps it, and a picture that is still fetched takes its own', async () => {
  await open(`<div>text</div><div>${stored[2]}</div>`);
  editor.field.focus();
  document.getSelection()!.selectAllChildren(editor.field.lastChild!);
  const { html } = editor.queryCommandValue('copy') as { html: string };
  placeCaret(editor, 'text');
  vi.stubGlobal('devicePixelRatio', 0.5);
  // The copied document has no stored width and must not gain one; the image brings 30 by 20
  // pixels and must keep them.
  for (const value of [html, `<p><img style="width: 30px; height: 20px" src="${picture}"></p>`])
    editor.execCommand('paste', { values: [{ type: 'text/html', value }] });
  editor.execCommand('resources', { action: 'insert', ...resources.aa11, state: 'loading' });
  const slug = slugs().find(({ dataset }) => dataset.hash === 'aa11')!;
  // Nothing is awaited between the insert and this listener, so the load event can't have passed
  // unheard.
  await new Promise(resolve => slug.addEventListener('load', resolve, { once: true }));
  editor.execCommand('resources', { action: 'update', hash: 'aa11', state: 'loaded' });
  await expect.poll(() => slug.getAttribute('width')).toBe('2');
  vi.unstubAllGlobals();
  expect(editor.field.querySelector<HTMLElement>('img:not(.vq-media)')!.style.width).toBe('30px');
  // One is the document of the note, the other its pasted copy; both must equal the stored form,
  // without a width.
  expect(savedContent(editor).match(/<vq-media hash="bb22"[^>]*>/g)).toEqual([stored[2], stored[2]]);
});

test('code holds no files', async () => {
  await open('<div style="--vq-codeblock: true;">code</div>');
  const [code] = editor.field.querySelectorAll('.vq-code');
  if (!code) return;
  placeCaret(editor, 'code');
  expect(editor.execCommand('resources', { action: 'insert', ...resources.aa11 })).toBe(false);
});

test('a file that comes before a card of the newer editor is not in its hidden title', async () => {
  const title = '<var title="title" style="display:none;">Title</var>';
  const card = `<a href="https://a.example/" style="--vq-type: bookmark;">${title}https://a.example/</a>`;
  await open(`<div>x</div>${card}`);
  editor.field.focus();
  // This place is inside the link, right behind the hidden title. The file has to go before the
  // whole card, or it would be hidden or become part of the link.
  placeCaret(editor, 'https://a', 'before');
  editor.execCommand('resources', { action: 'insert', ...resources.aa11 });
  expect(savedContent(editor)).toContain(`<vq-media hash="aa11" type="image/png" />${card}`);
});

test('an empty hash names no file, not even one that has none', async () => {
  await open(`<div>${stored[0]}</div>`);
  // The slug now has no hash at all, and a loose comparison could take that for the empty one.
  slugs()[0].removeAttribute('data-hash');
  // The command gives true although no slug goes.
  expect(editor.execCommand('resources', { action: 'delete', hash: '' })).toBe(true);
  expect(slugs()).toHaveLength(1);
});

test('a name from outside is never part of a selector', async () => {
  await open('<div>a</div>');
  // Put between the quotes of an attribute selector, this would close it and add a second selector
  // for other elements. Compared as text, it names just its own file.
  const reference = '"],*[x="';
  editor.execCommand('resources', { action: 'insert', ...resources.aa11, reference });
  expect(editor.execCommand('resources', { action: 'delete', reference })).toBe(true);
  expect(slugs()).toHaveLength(0);
});

/**
 * A hash among the changes replaces aa11, which lets a test address the document instead.
 */
const update = (changes: object) =>
  editor.execCommand('resources', { action: 'update', hash: 'aa11', ...changes });

// Each row ends with the picture visible again, so style, width and texts must be saved just as
// they were before the first update.
test.each([
  ['an overlay', [{ overlayImageURL: 'data:,b', overlayOpacity: 1 }, { state: 'loaded' }]],
  ['hiding it for a while', [{ hidden: true }, { state: 'loaded' }, { hidden: false }]],
  ['a download', [{ state: 'loading' }, { state: 'loaded', url: 'data:,c' }]],
])('%s leaves the stored picture as it was', async (_, updates) => {
  await open(`<div>${stored[1]}</div>`);
  const before = savedContent(editor);
  for (const changes of updates) update(changes);
  expect(savedContent(editor)).toBe(before);
  // With this option a picture left at zero opacity counts as hidden too.
  expect(slugs()[0].checkVisibility({ opacityProperty: true })).toBe(true);
});

test.each([null, ''])(
  'a file shows on when the host tells how far it is, and has %j for the rest',
  async nothing => {
    await open(`<div>${stored[1]}</div><div>${stored[2]}</div>`);
    // State and timestamp are left out because the update itself may change them.
    const look = () => slugs().map(({ dataset: { state, timestamp, ...known } }) => known);
    const before = [savedContent(editor), look()];
    const names = ['url', 'filename', 'filesize', 'mime', 'style', 'width', 'height'];
    // In refreshSlug a null or empty width takes the attribute away. The stored 40 survives only
    // if the command drops such values before they get there.
    const rest = Object.fromEntries(names.map(name => [name, nothing]));
    for (const hash of ['aa11', 'bb22'])
      editor.execCommand('resources', { action: 'update', hash, state: 'loaded', ...rest });
    expect([savedContent(editor), look()]).toEqual(before);
  },
);

test.each(['ios', 'android', 'win'])(
  'on %s a picture that was not there yet is fetched again once the host has it',
  async client => {
    const late = { ...resources.aa11, url: 'files/late.png', state: 'loading' };
    editor = await startEditor(`<vq-note><div>${stored[0]}</div></vq-note>`, {
      env: { client },
      rte: { resources: { aa11: late } },
    });
    const [slug] = slugs();
    // The first fetch must have failed before the listener is added, or its error would be counted
    // as the second.
    await expect.poll(() => slug.classList.contains('vq-media-missing')).toBe(true);
    const asked = vi.fn();
    slug.addEventListener('error', asked);
    // The address is the same as before, so a mere comparison of addresses would not fetch again.
    // The second error proves that it was asked for.
    update({ state: 'loaded', url: late.url });
    await expect.poll(() => asked.mock.calls.length).toBe(1);
  },
);

test('who writes behind a document while it is downloaded stays there', async () => {
  await open('<div>a<vq-media hash="bb22" type="application/pdf" />b</div>', 'mac');
  editor.field.focus();
  const [line] = editor.field.children;
  // From 0 to 2 the range holds the letter a and the document.
  document.getSelection()!.setBaseAndExtent(line, 0, line, 2);
  for (const state of ['loading', 'loaded']) {
    editor.execCommand('resources', { action: 'update', hash: 'bb22', state });
    expect(editor.getRange()!.cloneContents().querySelectorAll('.vq-media')).toHaveLength(1);
  }
  // The caret is now at 2, behind the document. When refreshSlug swaps an element it inserts
  // first: the end moves from 2 to 3, and the removal brings it back to 2. Removing first would
  // give 1, and the new element would then come behind the caret.
  editor.getRange()!.collapse(false);
  await userEvent.keyboard('x');
  expect(savedContent(editor)).toBe('<div>a<vq-media hash="bb22" type="application/pdf" />xb</div>');
});

test.each([
  ['undone', 'loaded'],
  ['undone', 'loading'],
  ['cut', 'loaded'],
  ['cut', 'loading'],
])('a file that is %s while it comes is %s when it comes back, as the host last said', async (how, last) => {
  await open('<div>a</div>');
  editor.field.focus();
  placeCaret(editor, 'a');
  editor.execCommand('resources', { action: 'insert', ...resources.bb22, state: 'loading' });
  let copied = '';
  if (how === 'undone') editor.execCommand('undo');
  else {
    const [slug] = slugs();
    document.getSelection()!.selectAllChildren(slug.parentNode!);
    copied = (editor.queryCommandValue('cut') as { html: string }).html;
  }
  // No slug is there to take the next update, so the editor has to remember it for when the file
  // returns.
  expect(slugs()).toHaveLength(0);
  const tell = (state: string) =>
    editor.execCommand('resources', { action: 'update', hash: 'bb22', state, url: 'files/c.pdf' });
  const shown = () => slugs().map(({ dataset: { state, url } }) => [state, url]);
  tell(last);
  if (how === 'undone') editor.execCommand('redo');
  else editor.execCommand('paste', copied);
  // The old address files/b.pdf must not come back with the undone or copied markup.
  expect(shown()).toEqual([[last, 'files/c.pdf']]);
  tell('loaded');
  // What is told while it is there counts more.
  editor.execCommand('paste', 'q');
  // The paste gave a step to undo. Going back and forth over it must not revive the state that was
  // told earlier.
  for (const step of ['undo', 'redo'] as const) {
    editor.execCommand(step);
    expect(shown()).toEqual([['loaded', 'files/c.pdf']]);
  }
});

test('a picture that has come stays through undo and redo', async () => {
  editor = await startEditor(`<vq-note><div>a</div><div>${stored[0]}</div></vq-note>`);
  editor.field.focus();
  placeCaret(editor, 'a');
  await userEvent.keyboard('x');
  // The address arrives after the letter was typed, so undo returns to a moment when the picture
  // had none. It must keep its source all the same.
  update({ state: 'loaded', url: picture });
  for (const [command, text] of [
    ['undo', 'a'],
    ['redo', 'ax'],
  ]) {
    editor.execCommand(command);
    expect(editor.field.textContent).toBe(text);
    expect(slugs()[0].getAttribute('src')).toBe(picture);
  }
});

test.each([
  ['generic', false],
  ['android', false],
  ['ios', false],
  ['ios', true],
  ['mac', false],
  ['mac', true],
  ['win', false],
])('what is cut on %s (newer web view: %s) is pasted back whole', async (client, isWKWebview) => {
  // Together these cover a picture with its own style and size, a document with a title and a file
  // that has no record.
  const content = `<div>a${stored[1]}${stored[2].replace(' />', ' title="Report" />')}${stored[3]}b</div>`;
  const openNote = (markup: string) =>
    startEditor(`<vq-note>${markup}</vq-note>`, {
      env: { client, isWKWebview },
      rte: { resources: structuredClone(resources) },
    });
  editor = await openNote(content);
  const files = () => savedContent(editor).match(/<vq-media[^>]*>/g);
  const before = files();
  editor.field.focus();
  document.getSelection()!.selectAllChildren(editor.field.firstChild!);
  const { html } = editor.queryCommandValue('cut') as { html: string };
  expect(slugs()).toHaveLength(0);
  // The same clipboard text is used twice, first in the note it was cut from and then in a new
  // one.
  const paste = () => editor.execCommand('paste', { values: [{ type: 'text/html', value: html }] });
  paste();
  expect(files()).toEqual(before);
  editor.cleanup();
  editor = await openNote('<div>c</div>');
  placeCaret(editor, 'c');
  paste();
  // Without a record, that note's host has no such file.
  const known = (media: string[] | null) => media?.filter(file => !file.includes('cc33'));
  // The file without a record is taken out on both sides, so the test leaves open whether it is
  // pasted there.
  expect(known(files()), 'in another note').toEqual(known(before));
});

test.each([
  ['mac', false],
  ['mac', true],
  ['win', false],
])('what %s (newer web view: %s) gets as its own HTML comes back whole', async (client, isWKWebview) => {
  const records = {
    aa11: { ...resources.aa11, url: 'corvantacid:aa11' },
    bb22: resources.bb22,
    ee55: { hash: 'ee55', mime: 'application/zip', url: 'corvantacid:ee55', filename: 'all.zip' },
  };
  // Each text starts inside the quotes of the hash and stops before the last closing quote; the
  // template below adds both ends.
  const files = [
    'aa11" type="image/png" width="40',
    'bb22" type="application/pdf',
    'ee55" type="application/zip',
  ];
  const setup = (rte: object) =>
    startEditor(undefined, {
      env: { client, isWKWebview },
      rte: { resources: structuredClone(records), ...rte },
    });
  // The closing slash is matched but not returned, so the results are the opening parts with their
  // attributes.
  const saved = () => savedContent(editor).match(/<vq-media[^>]*(?= \/>)/g);
  editor = await setup({
    vqml: `<vq-note>${files.map(file => `<div>a<vq-media hash="${file}" /></div>`).join('')}</vq-note>`,
  });
  const before = saved();
  // Without this, two empty results would compare as equal further down.
  expect(before).toHaveLength(3);
  const { value: html } = editor.queryCommandValue('content', { type: 'html' }) as { value: string };
  // The HTML is read in two ways, by the command here and at the start of a new editor below.
  editor.execCommand('content', { type: 'html', content: html });
  expect(saved()).toEqual(before);
  editor.cleanup();
  editor = await setup({ vqml: undefined, html });
  expect(saved()).toEqual(before);
});

test('a picture in the HTML of Windows is stored when the host leaves its hash empty', async () => {
  const url = 'vq-resource://aa11';
  const known = { aa11: { hash: '', mime: 'image/png', url } };
  editor = await startEditor(undefined, {
    env: { client: 'win' },
    rte: { vqml: undefined, html: `<div>a<img src="${url}" /></div>`, resources: known },
  });
  // With the record's hash empty, aa11 can come only from the record's key or from the address.
  expect(savedContent(editor)).toMatch(/<vq-media hash="aa11" type="image\/png"/);
});

test('on Android a column makes room for a tile of the loaded note', async () => {
  await open(
    `<table><colgroup><col style="width: 100px"/></colgroup><tr><td><div>${stored[2]}</div></td></tr></table>`,
    'android',
  );
  // The full 320 pixels show that the tile is not squeezed into the column of 100.
  await expect.poll(() => slugs()[0].offsetWidth).toBe(320);
});

test('a document that Windows shows as an attachment is no taller than its picture', async () => {
  editor = await startEditor(`<vq-note><div>${stored[2]}</div></vq-note>`, {
    env: { client: 'win' },
    rte: { resources: { bb22: { ...resources.bb22, attachment: true } } },
  });
  // The height of an embedded document follows the window, so a resize would be the moment for a
  // height to be set here by mistake.
  window.dispatchEvent(new Event('resize'));
  expect(slugs()[0].matches('img')).toBe(true);
  expect(slugs()[0].style.height).toBe('');
});

test('embedded documents on Windows come back as they were saved', async () => {
  await open(`<div>${stored[2]}</div>`, 'win');
  const range = document.createRange();
  range.selectNodeContents(editor.field);
  // The first call gives the elements to keep; handing them to a second call restores them, and
  // that call answers false.
  const saved = toggleObjectsInRange(range) as Element[];
  // Stands for the loss of the address between the two calls, which the second has to make good.
  slugs()[0].removeAttribute('data');
  expect(toggleObjectsInRange(range, saved)).toBe(false);
  expect(slugs()[0].getAttribute('data')).toBe('files/b.pdf');
});

test('the log tells how far a file has come', async () => {
  await open(`<div>${stored[2]}</div>`);
  // Works because the editor asks for the same channel and gets the same logger object.
  const info = vi.spyOn(getLogger('resources'), 'info');
  update({ hash: 'bb22', state: 'loading', progress: 0.5 });
  const actions = info.mock.calls.map(([line]) => JSON.parse(line).action);
  info.mockRestore();
  // The host's report comes first, then the redrawing it causes. A progress of 0.5 is written as
  // 50%.
  expect(actions).toEqual(['Client reported resource loading (50%).', 'updating resource slug: IMG']);
});

/**
 * The letters a to x stand once each in plain and bold text, lists, cells, a heading and code, so
 * a lost letter is noticed wherever it stood.
 */
const around =
  '<div>ab <b>cd</b> ef</div><div>gh<br/>ij</div><ul><li><div>kl</div></li><li><div>mn</div></li></ul>' +
  '<table><tr><td><div>op</div></td><td><div>qr</div></td></tr></table><div><br/></div><h2>st</h2>' +
  '<div style="-vq-codeblock:true;"><div>uv</div></div><div>wx</div>';
/**
 * Insert is listed twice to come up more often, since the other steps need a file. With 24
 * letters, a number from 0 to 23 reaches each of them.
 */
const fileStep = fc.record({
  act: fc.constantFrom(
    'insert',
    'insert',
    'insert before',
    'insert after',
    'load',
    'rename',
    'delete',
    'delete all',
  ),
  hash: fc.constantFrom<keyof typeof resources>('aa11', 'bb22'),
  at: fc.nat(23),
});

test('whatever the host does with its files: each is where it was put, and no letter goes', async () => {
  editor = await startEditor();
  // Tags and spaces are dropped, so files and line breaks may come and go without changing the
  // result.
  const letters = () => savedContent(editor).replace(/<[^>]*>|\s|&nbsp;|\u00a0/g, '');
  fc.assert(
    fc.property(fc.array(fileStep, { minLength: 1, maxLength: 8 }), steps => {
      // One editor serves all the runs. Undoing everything must end at this content, so loading it
      // has to leave no steps of an earlier run behind.
      editor.execCommand('content', { type: 'vqml', content: `<vq-note>${around}</vq-note>` });
      editor.field.focus();
      // Taken from the editor after loading, because saving may write the markup differently from
      // the text above.
      const [before, text] = [savedContent(editor), letters()];
      /** In their order, with what the host knows of each. */
      let files: { reference: string; hash: string; filename: string }[] = [];
      const shown = () =>
        (editor.queryCommandValue('resources') as Record<string, string>[]).map(
          ({ reference, hash, filename }) => ({
            reference,
            hash,
            filename,
          }),
        );
      for (const [number, { act, hash, at }] of steps.entries()) {
        const run = (more: object) => editor.execCommand('resources', more, undefined, true);
        // With three files, 7 picks index 1. With none the index is NaN, file is undefined, and a
        // step that needs one is skipped.
        const file = files[at % files.length] as (typeof files)[number] | undefined;
        const { reference = '' } = file ?? {};
        // The step number makes the reference unique within a run, even when the same hash is
        // inserted again.
        const added = { reference: `r${number}`, hash, filename: resources[hash].filename };
        const insertion = { action: 'insert', ...resources[hash], ...added };
        if (act === 'insert') {
          selectLetters(editor, at, at);
          // An insert may be refused, as in code; the list then stays as it is.
          if (!run(insertion)) continue;
          // A caret gives no index among the files, so the place is read from the editor. If the
          // new file were missing there, the comparison below would fail.
          files.splice(
            shown().findIndex(each => each.reference === added.reference),
            0,
            added,
          );
        } else if (!file) continue;
        else if (act.startsWith('insert')) {
          const isBefore = act.endsWith('before');
          if (!run({ ...insertion, [isBefore ? 'beforeRef' : 'afterRef']: reference })) continue;
          // Before a file at index 1 the new one goes to 1, after it to 2. Here the order comes
          // from the list alone and so checks the editor's.
          files.splice(files.indexOf(file) + Number(!isBefore), 0, added);
        } else if (act === 'load')
          run({ action: 'update', hash: file.hash, state: 'loaded', url: `data:,${number}` });
        else if (act === 'rename') {
          // Named by reference, the change concerns this one file; others with the same hash keep
          // their names.
          run({ action: 'update', reference, filename: `${number}.txt` });
          file.filename = `${number}.txt`;
        } else if (act === 'delete') {
          run({ action: 'delete', reference });
          files = files.filter(each => each !== file);
        } else {
          // Named by hash, the removal takes every occurrence of the file.
          run({ action: 'delete', hash: file.hash });
          files = files.filter(each => each.hash !== file.hash);
        }
        expect(shown(), act).toEqual(files);
        expect(letters(), act).toBe(text);
        // The saved note must hold the same files in the same order as the page shows.
        const kept = [...savedContent(editor).matchAll(/<vq-media hash="(\w+)"/g)].map(([, name]) => name);
        expect(kept, `saved after ${act}`).toEqual(files.map(each => each.hash));
      }
      // Undo gives false when no step is left, which ends the loop.
      while (editor.execCommand('undo'));
      expect(savedContent(editor)).toBe(before);
      while (editor.execCommand('redo'));
      // After the redo only references and their order are compared, not the names.
      expect(shown().map(each => each.reference)).toEqual(files.map(each => each.reference));
    }),
    { numRuns: 40 },
  );
});
