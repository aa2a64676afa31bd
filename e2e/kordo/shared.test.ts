/*
 * Drives editor pages in a browser and checks that notes shared between them stay the same on all
 * sides while text, files, comments, links and undo are worked on. Pages belong together through
 * the guid of a note; tests open them singly with `openPage` or get them ready from `share`, act
 * on one with commands, keys or ProseMirror transactions, and read the outcome on another. Changes
 * travel asynchronously, so results are polled for, or read after `settled()`. Where a test needs
 * to be a peer without an editor, it writes straight into the Yjs documents `room.note` and
 * `room.comments`.
 */
import { expect, test } from 'vitest';
import * as Y from 'yjs';
import type { EditorPage } from './editorPage.ts';
import { resources } from './kordoMedia.ts';
import { cutOff, goBehind, inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { notes, openPage, share, join } = sharedRooms();

/**
 * What a reader sees, with blocks separated by line breaks. Tests that care about the saved form
 * use `content()` instead.
 */
const text = ({ page }: EditorPage) => page.locator('#vq-note').innerText();
const json = (value: unknown) => JSON.stringify(value);

test('a note becomes a shared one, is edited on two pages, and takes comments', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const first = await openPage('1');
  const logged: string[] = [];
  // Attached before setup, because messages logged earlier would escape the check at the end of
  // the test.
  first.page.on('console', message => logged.push(message.text()));
  await first.setup('<vq-note><h1>Head</h1><div>one two</div></vq-note>', { guid });
  // The string 'true' says just that the command was taken. The conversion goes on afterwards and
  // is over when the notification with code 100 arrives, so the second page must not open before
  // that.
  expect(await first.call('execCommand', 'convertRte')).toBe('true');
  await expect.poll(() => first.notifications('rteConvertFinished')).toMatchObject([{ code: 100 }]);

  const second = await openPage('2', 'android');
  // No text is passed in, so whatever this page shows has come from the shared note.
  await second.setup('', { guid, realtime: {} });
  expect(await text(second)).toBe('Head\none two');
  await second.page.getByText('one two').click();
  await second.page.keyboard.press('End');
  await second.page.keyboard.type(' three');
  // Waiting here matters for the next steps: the first page is about to select the word that the
  // second has typed.
  await expect.poll(() => text(first)).toBe('Head\none two three');
  await expect.poll(() => first.notifications('awarenessChange')).not.toEqual([]);

  await first.page.getByText('two').click();
  await first.page.keyboard.press('End');
  // From the end of the line this selects one word back, 'three', so the thread is attached to
  // text that the other page wrote.
  await first.page.keyboard.press('Control+Shift+ArrowLeft');
  await expect.poll(() => first.call('queryCommandEnabled', 'comment')).toBe(true);
  // The selection comes as JSON text. Its fields are passed on unchanged, with the comment's words
  // added, and that tells `addThread` where the thread belongs.
  const selected = JSON.parse(await first.call('queryCommandValue', 'ySelection'));
  expect(await first.call('execCommand', 'addThread', json({ ...selected, text: 'Why?' }))).toBe('true');
  await expect.poll(() => second.page.locator('.vq-comment-text.open').count()).toBe(1);
  await expect.poll(() => second.notifications('threadListUpdated')).not.toEqual([]);
  // On the desktop client the comments stand beside the note.
  await first.page.getByPlaceholder('Reply…').fill('Because.');
  await first.page.keyboard.press('Enter');
  const asked = json({ type: ['undeleted'] });
  // Reads the thread on the page that wrote neither comment, which shows that both the thread and
  // the reply have travelled.
  const heard = async () => {
    const { undeleted } = JSON.parse(await second.call('queryCommandValue', 'getThreadList', asked));
    return undeleted[0].comments.map((comment: { text: string }) => comment.text);
  };
  await expect.poll(heard).toEqual(['Why?', 'Because.']);

  // Undo takes back what this page wrote, not what the other did.
  await first.page.locator('#vq-note h1').click();
  await first.page.keyboard.press('End');
  await first.page.keyboard.type('er');
  await expect.poll(() => text(second)).toBe('Header\none two three');
  // The newest change in the note is 'er' by the first page, yet the second page's undo must take
  // away its own older ' three': 'Header / one two three' becomes 'Header / one two'.
  await second.call('execCommand', 'undo');
  await expect.poll(() => text(first)).toBe('Header\none two');
  expect(logged.join()).not.toContain('SECRET');
});

test('a shared note that the service cannot give yet is neither edited nor saved', async () => {
  const page = await openPage('3');
  // This guid was not made by `notes.create`, so there is no note for the service to hand out and
  // the status report ends in 'error'.
  await page.call('setup', { guid: 'unknown', title: '', realtime: {} });
  const reports = async () => (await page.notifications('rteWebsocketStatus')).map(({ status }) => status);
  await expect.poll(reports).toContain('error');
  // An empty string, not the markup of an empty note, so the host can tell "not there yet" from
  // "nothing in it".
  expect(await page.call('queryCommandValue', 'content')).toBe('');
  await page.page.locator('#vq-note').click();
  await page.page.keyboard.type('lost?');
  // `trim` is needed because an empty block may still count as a line break in `innerText`.
  expect((await text(page)).trim()).toBe('');
  // A dispatched event skips the checks a real click makes for a visible and enabled button, so
  // the command is tried even if the button is switched off. The next line then looks into the
  // document itself, where the first block must still have no children.
  await page.page.locator('#topmenu-container [data-cmd=inserttodo]').first().dispatchEvent('click');
  expect(await inEditor(page, e => e.view.state.doc.firstChild.childCount)).toBe(0);
});

test('a shared note of which the host has nothing can be written in at once, and is saved only then', async () => {
  const editor = await openPage('3');
  await editor.call('setup', { guid: 'unknown', title: '', realtime: {} });
  // The empty object is the host's answer that it holds no text for this note. From here on the
  // page accepts typing, unlike in the previous test.
  await editor.call('execCommand', 'rtecontent', {});
  // The service may have a long text.
  expect(await editor.call('queryCommandValue', 'content')).toBe('{"success":false}');
  await editor.page.locator('#vq-note').click();
  await editor.page.keyboard.type('new');
  expect(await editor.content()).toContain('>new<');
  await editor.call('execCommand', 'undo');
  // After undo the note is as empty as at the start, but `content` now returns an empty note
  // instead of a refusal: once something has been written, emptiness is a state worth saving.
  expect(await editor.content()).toMatch(/<vq-note><div[^>]*><br \/><\/div><\/vq-note>$/);
});

test('a text that the host hands over before the service answers stands in the shared note once', async () => {
  // `share` takes the text and then one client kind for each page it should open, here a single
  // 'web' page.
  const { guid, pages } = await share('<div>one</div><div>two</div>', 'web');
  const saved = await pages[0].content();
  const other = await openPage('2');
  await other.page.evaluate(
    ([guid, content]) => {
      // Both calls run in one `evaluate`, with no round trip between them, so the text is handed
      // over before the service can have answered the setup.
      const { VQ } = window as any;
      VQ.setup({ guid, title: '', realtime: {} });
      // The host's version differs from the shared one in a single line. Joining them must change
      // 'two' to 'two three' and leave 'one' alone, not put the two versions one after the other.
      VQ.execCommand('content', { content: content.replace('two', 'two three') });
    },
    [guid, saved],
  );
  // The page that was there first is checked as well, since doubled lines would spread to it.
  for (const editor of [other, ...pages])
    await expect.poll(() => linesOf(editor), { timeout: 5000 }).toEqual(['one', 'two three']);
});

test('a new shared note that was begun from a template without a connection keeps all its lines', async () => {
  const { guid } = await notes.create({ title: 'Trip' });
  const editor = await openPage('1');
  // Sets the note up and runs the commands in the same `evaluate`, so nothing can come in between.
  // The test calls it twice on one page to open the same note again.
  const open = (...commands: [name: string, value: object][]) =>
    editor.page.evaluate(
      ([guid, commands]) => {
        const { VQ } = window as any;
        VQ.setup({ guid, title: '', realtime: {} });
        for (const command of commands) VQ.execCommand(...command);
      },
      [guid, commands] as const,
    );
  const content = '<vq-note><div>Task 1</div><div>Task 2</div></vq-note>';
  await open(['rtecontent', {}]);
  // Has to come before the template is put in, so that its two lines exist in this page alone.
  await cutOff(editor);
  await editor.call('execCommand', 'content', { content });
  // Besides the text, the answer carries the state of the Yjs document. Opening the note again
  // from `yDoc` continues that same document; building it anew from the text would create the
  // lines a second time.
  const { yDoc } = JSON.parse(await editor.call('queryCommandValue', 'content'));
  await open(['rtecontent', { yDocLocalBase64: yDoc }]);
  await goBehind(editor, 'Task 1');
  await editor.page.keyboard.press('Enter');
  await editor.page.keyboard.type('Task 1b');
  // Versions of a note are joined by then.
  await editor.page.waitForTimeout(6000);
  // Read once after the fixed wait instead of being polled: the right lines are there already
  // before versions are joined, so a poll would pass too early and miss lines lost or doubled by
  // the joining.
  expect(await linesOf(editor)).toEqual(['Task 1', 'Task 1b', 'Task 2']);
});

test('the shared note tells the size and type of its files', async () => {
  const { guid } = await notes.create({ title: 'Files' });
  const editor = await openPage('4');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  const meta = () =>
    editor.page.evaluate(() => {
      const { view } = (window as any).VQ.getEditor();
      // `y-sync$` is the key under which the y-prosemirror plugin keeps its state, and that state
      // leads to the shared document. The map is part of the document and not of the visible text.
      return view.state['y-sync$'].doc.getMap('resource-meta').toJSON();
    });
  const file = { hash: 'h1', mime: 'text/plain', filesize: 5, filename: 'a.txt', reference: 'r1' };
  await editor.call('execCommand', 'resources', json([{ action: 'insert', ...file }]));
  // The entry is keyed by the file's hash and holds size and type alone; the name and the
  // reference given to the command stay out of it.
  await expect.poll(meta).toEqual({ h1: { filesize: 5, mime: 'text/plain' } });
  await editor.call('execCommand', 'resources', json([{ action: 'delete', ...file }]));
  await expect.poll(meta).toEqual({});
});

test('a file that comes back after the host has stored it is up to date on all pages, and so is a copy', async () => {
  const { pages, settled } = await share('<div>one</div>', 'web', 'web');
  const [editor, other] = pages;
  // Hides the imported `resources` within this test. The fixed hash makes each command concern the
  // same file, also in the second round.
  const resources = (change: object) =>
    editor.call('execCommand', 'resources', json({ hash: 'a'.repeat(32), ...change }));
  // Read from the other page, one match per file in the text. A global `match` gives null when
  // nothing is found, hence the fallback to an empty list.
  const states = async () => (await other.content()).match(/--vq-uploadstate:\w+/g) ?? [];
  const uploaded = '--vq-uploadstate:uploaded';
  // Each round inserts the file, undoes that, reports the upload while that insertion is undone,
  // and redoes it. Round one goes from [] to ['uploaded']; round two starts from that one, adds a
  // second copy of the same file and ends with two. A redo that restored the state from before the
  // report would fail here.
  for (const before of [[], [uploaded]]) {
    await resources({ action: 'insert', mime: 'text/plain', filename: 'new.txt' });
    await editor.call('execCommand', 'undo');
    await expect.poll(states).toEqual(before);
    await resources({ action: 'update', uploadstate: 'uploaded' });
    await editor.call('execCommand', 'redo');
    await expect.poll(states).toEqual([...before, uploaded]);
  }
  await settled();
  expect(await other.content()).toBe(await editor.content());
});

test('undo brings back what a shared note held unseen, along with the text that the host had replaced', async () => {
  // The same word stands twice, once visibly and once in a hidden element, so it shows whether the
  // hidden part follows each step along with the visible one.
  const note = (data: string) => `<div>${data}</div><center style="display:none">${data}</center>`;
  const { pages } = await share(note('old'), 'web', 'web');
  // `allowUndo` is passed because the next two commands step back over this replacement and
  // forward again.
  const replace = { content: `<vq-note>${note('new')}</vq-note>`, allowUndo: true };
  // The order counts: each command starts from what the one before has left. All run on the first
  // page, while the result is checked on both.
  for (const [command, value, data] of [
    ['content', replace, 'new'],
    ['undo', undefined, 'old'],
    ['redo', undefined, 'new'],
  ] as const) {
    await pages[0].call('execCommand', command, value);
    for (const editor of pages)
      await expect
        .poll(() => editor.content())
        .toMatch(new RegExp(`>${data}</div><center style="display:none">${data}</center></vq-note>$`));
  }
});

test('what is being written of a recording stays when another writes there, moves it or takes it away for a moment', async () => {
  const { pages, settled } = await share('<p>one</p>', 'web', 'web');
  const [a, b] = pages;
  const mark = [{ time: 10, text: 'memo' }];
  await a.call(
    'execCommand',
    'resources',
    json({
      action: 'insert',
      hash: 'a'.repeat(32),
      mime: 'audio/wav',
      filename: 'talk.wav',
      url: 'a.wav',
      mark,
    }),
  );
  await settled();
  // Gives name and marks of each recording in the note. The marks are kept as URI-encoded JSON in
  // one attribute, so they are decoded for comparing.
  const memos = (editor: EditorPage): Promise<string> =>
    inEditor(editor, ({ view }) => {
      let marks = '';
      view.state.doc.descendants((node: any) => {
        if (node.type.name === 'audio') marks += `${node.attrs.filename} ${node.attrs.marks}`;
      });
      return decodeURIComponent(marks);
    });
  // Leaves the field open with the words typed behind the old text and no Enter pressed. What the
  // other page does next therefore hits an unfinished entry.
  const write = async (words: string) => {
    await a.page.locator('.audio-marks li').hover();
    await a.page.locator('.audio-marks').getByRole('button', { name: 'Edit' }).click();
    await a.page.locator('.audio-marks input:focus').waitFor();
    await a.page.keyboard.type(words);
  };
  await write(' mine');
  await inEditor(b, ({ view }) => {
    // Page b overwrites the whole attribute, while a's open field was begun from the older 'memo'.
    const marks = encodeURIComponent(JSON.stringify([{ time: 10, text: 'memo, theirs' }]));
    const { tr, doc } = view.state;
    doc.forEach((node: any, pos: number) => {
      if (node.type.name === 'audio') tr.setNodeAttribute(pos, 'marks', marks);
    });
    view.dispatch(tr);
  });
  await settled();
  await a.page.keyboard.press('Enter');
  // Both started from 'memo': a has typed ' mine', b has added ', theirs'. Enter must join the two
  // additions, giving 'memo mine, theirs', and not put a's text over b's.
  await expect.poll(() => memos(b)).toContain('"memo mine, theirs"');

  const rename = async (words: string) => {
    await a.page.locator('.audio-block').hover();
    await a.page.locator('.resource-header').getByRole('button', { name: 'Rename' }).click();
    await a.page.locator('.resource-header input:focus').waitFor();
    await a.page.keyboard.type(words);
  };
  await rename('speech');
  await inEditor(b, ({ view }) => {
    const { tr, doc } = view.state;
    doc.forEach((node: any, pos: number) => {
      // The recording is a node of size 1, so `pos + 1` is its end. It goes to the front, or to
      // the end if it was in front already. The deletion has been applied by the time
      // `tr.doc.content.size` is read, so the target fits the shortened document.
      if (node.type.name === 'audio') tr.delete(pos, pos + 1).insert(pos ? 0 : tr.doc.content.size, node);
    });
    view.dispatch(tr);
  });
  await settled();
  // Typed without focusing the field again, so the field must have kept both its focus and its
  // text while the block moved. 'talk', 'speech' and 'es' make 'talkspeeches', and the extension
  // stays behind them.
  await a.page.keyboard.type('es');
  await a.page.keyboard.press('Enter');
  await expect.poll(() => memos(b)).toContain('talkspeeches.wav');
  expect(await a.notifications('rename')).toHaveLength(1);

  // Page b takes the recording out and brings it back by undo. `meanwhile` runs after the block
  // has left page a, so its keys arrive while there is nothing on the page to which they belong.
  const deleteForAMoment = async (meanwhile: () => Promise<void>) => {
    await b.call('execCommand', 'resources', json({ action: 'delete', hash: 'a'.repeat(32) }));
    await a.page.locator('#vq-note .audio-block').waitFor({ state: 'detached' });
    await meanwhile();
    await b.call('execCommand', 'undo');
    await settled();
  };
  await write(' too');
  await deleteForAMoment(() => a.page.keyboard.type(', and'));
  await a.page.evaluate(async () => {
    const { VQ } = window as any;
    VQ.execCommand('active', false);
    // Gives the page a turn between the two commands, so that it can react to being switched off
    // before it is switched on again.
    await new Promise(resolve => setTimeout(resolve));
    VQ.execCommand('active', true);
  });
  await a.page.keyboard.type(' more');
  await a.page.keyboard.press('Enter');
  // All three parts must arrive: ' too' typed before the deletion, ', and' during it, ' more'
  // after the return and the change of mode.
  await expect.poll(() => memos(b)).toContain('"memo mine, theirs too, and more"');

  await rename(' of mine');
  // This time the entry is finished while the recording is gone. The new name has to wait and be
  // applied when the block returns, and the host then hears of a second renaming.
  await deleteForAMoment(() => a.page.keyboard.press('Enter'));
  await expect.poll(() => memos(b)).toContain('talkspeeches of mine.wav');
  await expect.poll(() => a.notifications('rename')).toHaveLength(2);
});

test('a picture’s address and a column’s title stay when another moves the block in which they are written', async () => {
  // The JSON goes into a style attribute in double quotes, so its own quotes have to be written as
  // entities.
  const heads = json([{ text: 'Head', style: {}, cellStyle: {} }]).replaceAll('"', '&quot;');
  const table = `<table style="--vq-headInfos:${heads};--vq-type:smarttable;"><tbody><tr><td><p>cell</p></td></tr></tbody></table>`;
  const { pages, settled } = await share(`<p>one</p>${table}<p>two</p>`, 'web', 'web');
  const [a, b] = pages;
  const { picture } = resources;
  await a.call('execCommand', 'resources', json({ ...picture, action: 'insert' }));
  await settled();
  // Passed as source text, so that `type` can be put into it. Unlike the recording above, a table
  // has content, hence `node.nodeSize` instead of 1 for its end.
  const moveToEnd = (type: string) =>
    b.page.evaluate(`{
      const { view } = VQ.getEditor();
      const { tr, doc } = view.state;
      doc.forEach((node, pos) => {
        if (node.type.name === '${type}') tr.delete(pos, pos + node.nodeSize).insert(tr.doc.content.size, node);
      });
      view.dispatch(tr);
    }`);
  await a.page.locator('.vq-media-image img').hover();
  await a.page.locator('#vq-note').getByRole('button', { name: 'Link', exact: true }).hover();
  await a.page.getByRole('textbox', { name: 'Link' }).fill('site.example');
  await moveToEnd('image');
  await settled();
  await a.page.keyboard.type('/more');
  await a.page.keyboard.press('Enter');
  await expect
    .poll(async () => decodeURIComponent(await b.content()))
    .toContain('"link":"http://site.example/more"');

  await a.page.locator('[data-column="0"]').dblclick();
  // Until the link field is gone, the first dialog input found by the next line might not be that
  // of the column.
  await a.page.locator('.image-link-menu').waitFor({ state: 'detached' });
  await a.page.locator('[role="dialog"] input').first().fill('Title');
  await moveToEnd('smarttable');
  await settled();
  await a.page.keyboard.type(' of mine');
  // After the move comes the harder case: the table is taken away altogether, Enter is pressed on
  // page a without it, and b's undo then brings it back. The title typed so far must be in the
  // returned table.
  await b.page.evaluate(`{
    const { view } = VQ.getEditor();
    const { tr, doc } = view.state;
    doc.forEach((node, pos) => {
      if (node.type.name === 'smarttable') tr.delete(pos, pos + node.nodeSize);
    });
    view.dispatch(tr);
  }`);
  await settled();
  await a.page.keyboard.press('Enter');
  await b.call('execCommand', 'undo');
  await expect.poll(() => b.content()).toContain('&quot;Title of mine&quot;');
});

/**
 * Builds an element that belongs to no document until it is pushed into one. The attribute values
 * may be of any type, not just strings, which the test with odd attribute values relies on.
 */
function element(name: string, attrs: object, ...children: (Y.XmlElement | Y.XmlText)[]) {
  const made = new Y.XmlElement(name);
  for (const [key, value] of Object.entries(attrs)) made.setAttribute(key, value);
  made.insert(0, children);
  return made;
}

test('an address that is being written for a link stays, and so does what another writes in that line', async () => {
  const link = '<a href="https://one.example/">site</a>';
  const { pages, settled } = await share(`<p>see ${link} now</p>`, 'web', 'web');
  const [a, b] = pages;
  const { page } = a;
  // In '<p>see site now</p>' the text starts at position 1, so 'site' covers 5 to 9 and 'now' 10
  // to 13. The first call thus selects 'now'.
  const open = async (anchor: number, head: number) => {
    await a.call('execCommand', 'selection', { anchor, head, focus: true });
    await a.call('execCommand', 'createlink');
    await page.getByRole('dialog').getByLabel('Link', { exact: true }).focus();
  };
  const write = async (text: string, pos: number) => {
    // The function is sent as source text because `text` and `pos` are known here and not in the
    // page; the cast gets it past the parameter's type.
    await inEditor(b, `({ view }) => view.dispatch(view.state.tr.insertText('${text}', ${pos}))` as never);
    await settled();
  };
  await open(10, 13);
  await page.keyboard.type('https://two.');
  await write('I ', 1);
  await page.keyboard.type('example/');
  await page.keyboard.press('Enter');
  // The inserted 'I ' has moved 'site' to 7 to 11, so 9 is the middle of the link. 'XY' then lands
  // inside it, giving 'siXYte', while its address is being edited.
  await open(9, 9);
  await write('XY', 9);
  await page.keyboard.press('End');
  await page.keyboard.type('new');
  await page.keyboard.press('Enter');
  await settled();
  // Attributes that saving adds to the elements are removed first, so the comparison covers just
  // text and addresses.
  expect((await b.content()).match(/<p.*p>/)![0].replace(/ (?:rev|style)="[^"]*"/g, '')).toBe(
    '<p>I see <a href="https://one.example/new">siXYte</a> <a href="https://two.example/">now</a></p>',
  );
});

test('whatever a peer writes into attributes, nothing runs, and the note is edited and saved', async () => {
  const { guid, pages, room, settled } = await share('<p>start</p>', 'web');
  const [editor] = pages;
  // The types come from the page's own schema, so the leaf, inline and mark types among them are
  // covered without being listed here.
  const types: { name: string; attrs: string[]; kind: string }[] = await inEditor(editor, ({ view }) => {
    const { nodes, marks } = view.state.schema;
    return [...Object.values(nodes), ...Object.values(marks)].map(type => {
      const { name, spec, isInline, isLeaf, rank } = type as Record<string, never>;
      // `rank` exists on mark types but not on node types, so it is asked first. Inline comes
      // before leaf, because an inline node can be a leaf too and has to be wrapped in a paragraph
      // below.
      const kind = rank !== undefined ? 'mark' : isInline ? 'inline' : isLeaf ? 'leaf' : 'parent';
      return { name, kind, attrs: Object.keys((spec as { attrs?: object }).attrs ?? {}) };
    });
  });
  // Resembles ProseMirror's array description of an element, tag name first and attributes second,
  // but as a plain object. Were it drawn as an element, the image would fail to load and set
  // `window.ran`, for which both pages are checked.
  const picture = { 0: 'img', 1: { src: 'x:', onerror: 'window.ran = true' }, length: 2 };
  // Each value, a number, a boolean, an array and the object above, is given in turn to all
  // attributes of the types built here.
  const blocks = [7, true, [null], picture].flatMap(value => {
    const of = (name: string, ...children: (Y.XmlElement | Y.XmlText)[]) => {
      const { attrs } = types.find(type => type.name === name)!;
      return element(name, Object.fromEntries(attrs.map(attr => [attr, value])), ...children);
    };
    const marked = (name: string, attrs: string[]) => {
      const text = new Y.XmlText();
      // y-prosemirror keeps a mark as a formatting attribute of the text, with the mark's name as
      // key and its attributes as value.
      text.insert(0, 'x', { [name]: Object.fromEntries(attrs.map(attr => [attr, value])) });
      return text;
    };
    const line = () => of('p', new Y.XmlText('x'));
    return [
      ...types.filter(({ kind }) => kind === 'leaf').map(({ name }) => of(name)),
      ...types
        .filter(({ kind, name }) => kind === 'inline' && name !== 'text')
        .map(({ name }) => element('p', {}, of(name))),
      ...types
        .filter(({ kind }) => kind === 'mark')
        .map(({ name, attrs }) => element('p', {}, marked(name, attrs))),
      ...['h', 'codeblock'].map(name => of(name, new Y.XmlText('x'))),
      ...['callout', 'blockquote'].map(name => of(name, line())),
      ...['ul', 'ol', 'todolist'].map(name => of(name, of('li', line()))),
      ...['table', 'smarttable'].map(name => of(name, of('tr', of('td', line())))),
    ];
  });
  // These attributes claim that the content is revealed and bring a text along. Neither page may
  // show that text.
  const secret = element('crypt', { ciphertext: 'abc', revealed: true, plaintext: 'planted' });
  blocks.push(element('h', { opened: 0 }, secret), element('p', {}, new Y.XmlText('last')));
  // Goes into the shared document without passing through an editor, so the receiving page has to
  // cope with the values itself.
  room.note.getXmlFragment('prosemirror').push(blocks);
  await settled();

  await editor.page.getByText('start').click();
  await editor.page.keyboard.press('End');
  await editor.page.keyboard.type('ed');
  // Blocks get their components when they come on screen.
  await editor.page.setViewportSize({ width: 1000, height: 16_000 });
  await editor.page.getByText('last').click();
  await settled();
  // This page finds the blocks there when it loads, whereas the first received them as a change;
  // the two ways are checked alike.
  const late = await join(guid, '2');
  for (const page of [editor, late]) {
    expect(await page.content()).toMatch(/started.*last/s);
    expect(await page.page.evaluate('window.ran')).toBeUndefined();
    expect(await text(page)).not.toContain('planted');
  }
});

test('a page that cannot show what others wrote takes no keys and says so, until it can again', async () => {
  const { pages, room, settled } = await share('<p>one</p>', 'web');
  const [editor] = pages;
  await editor.page.getByText('one').click();
  // Makes the page fail on purpose: the hook throws as soon as the incoming text contains
  // 'poison', so that change cannot be shown.
  await inEditor(editor, ({ view }) =>
    view.setProps({
      onYFragmentSyncToDocBefore(_view: unknown, tr: { doc: { textContent: string } }) {
        if (tr.doc.textContent.includes('poison')) throw new Error('not drawn');
      },
    }),
  );
  const fragment = room.note.getXmlFragment('prosemirror');
  fragment.push([element('p', {}, new Y.XmlText('poison'))]);
  await editor.page.getByText('editing is paused').waitFor();
  await editor.page.keyboard.type('lost');
  // Neither the other's paragraph nor the typed word may appear. Keys accepted now would go into a
  // text that differs from the shared one.
  expect(await text(editor)).toBe('one');
  // Removes the paragraph at index 1, the one that could not be shown, and the page has to accept
  // typing again without being reloaded.
  fragment.delete(1);
  await settled();
  await editor.page.getByText('one').click();
  await editor.page.keyboard.press('End');
  await editor.page.keyboard.type(' two');
  // Looks at the shared document and not at the page, since the point is that writing reaches the
  // others again.
  await expect.poll(() => fragment.toString()).toContain('one two');
});

/**
 * Selects a word by double click and opens the comment field for it. The result is a locator,
 * which is looked up anew at each use, so one kept from an earlier call finds the field that is
 * open at the time.
 */
async function addThread(editor: EditorPage, word: string) {
  await editor.page
    .locator('#vq-note')
    .getByText(word)
    .dblclick({ position: { x: 8, y: 8 } });
  await expect.poll(() => editor.call('queryCommandEnabled', 'comment')).toBe(true);
  await editor.call('execCommand', 'triggerThreadEditor');
  return editor.page.getByPlaceholder('Write a comment…');
}

test('the panel mentions those who were picked, and keeps what it could not send', async () => {
  const { pages, room } = await share('<p>alpha</p><p>beta</p><p>gamma</p>', 'web');
  const [editor] = pages;
  const { page } = editor;
  // The ids are 11, 12 and 13, and the last two share a nickname. Picking the second option must
  // report 12, which could not be told from 13 by name.
  const members = ['Writer', 'Writer 2', 'Writer 2'].map((nickname, i) => ({ userId: 11 + i, nickname }));
  await editor.call('execCommand', 'setContactMembers', json({ members }));
  const field = await addThread(editor, 'alpha');
  await field.pressSequentially('@Wr');
  expect(await editor.call('queryCommandValue', 'focusedinput')).toContain('commentEditor');
  await page.getByRole('option').nth(1).click();
  await field.pressSequentially('hello');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => editor.notifications('commentAtMentions'))
    .toMatchObject([{ mentions: [members[1]] }]);
  // Who corrects the words still means the same people, whatever they are called by now.
  const renamed = members.map(({ userId }, i) => ({ userId, nickname: i ? `Other ${i}` : undefined }));
  // Now 11 has no nickname and the others are 'Other 1' and 'Other 2'. Correcting the comment must
  // report 12 once more, although the name in its text is no longer that person's.
  await editor.call('execCommand', 'setContactMembers', json({ members: renamed }));
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.keyboard.type(' there');
  await page.keyboard.press('Enter');
  await page.getByText('hello there').waitFor();
  expect(await editor.notifications('commentAtMentions')).toMatchObject(
    Array(2).fill({ mentions: [{ userId: members[1].userId }] }),
  );

  // A comment without a time, in a thread that is full.
  const threads = room.comments.getMap<Y.Map<Y.Map<unknown>>>('comments');
  await expect.poll(() => threads.size).toBe(1);
  const [threadId] = threads.keys();
  // The first comment of a thread is stored under the thread's own id, so the same id is looked up
  // twice. Without this entry the panel shows no time, which the next line waits for.
  threads.get(threadId)!.get(threadId)!.delete('2');
  await expect.poll(() => page.locator('aside time').count()).toBe(0);
  // 49 replies and the first comment make 50, after which the thread accepts no more.
  for (let i = 1; i < 50; i++)
    await editor.call('execCommand', 'replyThread', json({ threadId, text: `${i}` }));
  const reply = page.getByPlaceholder('Reply…');
  await reply.pressSequentially('one @o');
  // The member without a nickname is not offered, and must not upset the search for the others.
  await expect.poll(() => page.getByRole('option').allInnerTexts()).toEqual(['Other 1', 'Other 2']);
  await reply.fill('one too many');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('can’t take more').waitFor();

  await (await addThread(editor, 'beta')).fill('too late');
  // Index 1 is the paragraph 'beta', to which the open comment field belongs.
  room.note.getXmlFragment('prosemirror').delete(1);
  await expect.poll(() => linesOf(editor)).toEqual(['alpha', 'gamma']);
  await field.press('Enter');
  await page.getByRole('alert').getByText('has been deleted').waitFor();
  // Both attempts failed, one because the thread was full and one because its text was gone, and
  // both fields must still hold what was typed.
  expect([await field.inputValue(), await reply.inputValue()]).toEqual(['too late', 'one too many']);
});

test('who mentions somebody within a comment writes on behind the name, and Enter elsewhere sends it', async () => {
  const { pages } = await share('<p>alpha</p>', 'web');
  const [editor] = pages;
  const { keyboard } = editor.page;
  await editor.call(
    'execCommand',
    'setContactMembers',
    json({ members: [{ userId: 11, nickname: 'Writer' }] }),
  );
  const field = await addThread(editor, 'alpha');
  await field.fill('Hello , please');
  // One step to the left for each of the eight characters, which puts the caret right before the
  // comma.
  for (const _ of ', please') await keyboard.press('ArrowLeft');
  await keyboard.type('@wr');
  // With a name on offer, Enter picks it instead of sending. A space follows the name, so typing
  // goes on directly with 'and'.
  await keyboard.press('Enter');
  await keyboard.type('and @wr');
  expect(await field.inputValue()).toBe('Hello @Writer and @wr, please');
  await keyboard.press('Home');
  await keyboard.press('Enter');
  await editor.page.getByText('Hello @Writer and @wr, please').waitFor();
});

test('the panel asks before it deletes, and changes nothing in a read-only note', async () => {
  const { pages } = await share('<p>alpha</p>', 'web');
  const [editor] = pages;
  const panel = editor.page.getByRole('complementary', { name: 'Comments' });
  await (await addThread(editor, 'alpha')).fill('Why?');
  await editor.page.keyboard.press('Enter');
  await panel.getByPlaceholder('Reply…').fill('half a reply');

  await editor.call('execCommand', 'active', false);
  // What remains in the read-only state is the button with the quoted word; reply field, editing
  // and deleting are gone.
  await expect
    .poll(() => panel.getByRole('listitem').locator('button, textarea').allInnerTexts())
    .toEqual(['alpha']);
  await editor.call('execCommand', 'active', true);
  // The reply field was absent in between, so its draft has to be kept outside of it.
  expect(await panel.getByPlaceholder('Reply…').inputValue()).toBe('half a reply');

  const threadCount = async () => Number(await editor.call('queryCommandValue', 'threadCount'));
  // Cancel comes first, since it must leave the thread that the second round deletes.
  for (const [name, left] of [
    ['Cancel', 1],
    ['Delete', 0],
  ] as const) {
    await panel.getByRole('button', { name: 'Delete' }).click();
    await panel.getByRole('alertdialog').getByRole('button', { name }).click();
    expect(await threadCount()).toBe(left);
  }
});

test('on a phone the menu of a commented link offers its threads', async () => {
  const { pages } = await share('<p><a href="https://example.com/">a long link</a> and more</p>', 'android');
  const [editor] = pages;
  const { page } = editor;
  await page.getByText('and more').click();
  await page.keyboard.press('End');
  await page.keyboard.press('Shift+Home');
  await expect.poll(() => editor.call('queryCommandEnabled', 'comment')).toBe(true);
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  await editor.call('execCommand', 'addThread', json({ ...selected, text: 'Why?' }));
  // The list is reported on each change, so the last notification is the one that counts.
  const [{ threads }] = (await editor.notifications('threadListUpdated')).slice(-1);
  expect(threads).toHaveLength(1);
  const { x, y } = (await page.getByText('a long link').boundingBox())!;
  const screen = await page.context().newCDPSession(page);
  await screen.send('Emulation.setTouchEmulationEnabled', { enabled: true });
  // The touch is sent through the browser's debugging protocol. Both events go off without waiting
  // for the first to be answered, which keeps the touch as short as a tap.
  await Promise.all([
    screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 20, y: y + 8 }] }),
    screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }),
  ]);
  await expect.poll(() => editor.notifications('linkMenu')).toMatchObject([{ threadList: threads }]);
});

test('a newcomer sees where the others are, and who has left is gone at once', async () => {
  const { guid, pages } = await share('<p>one</p>', 'web');
  await pages[0].page.getByText('one').click();
  await pages[0].page.keyboard.press('End');
  const late = await join(guid, '2');
  // Waits for the name in the page's markup and not for its being visible, as the label beside the
  // caret may be hidden.
  await late.page.getByText('Writer 1').waitFor({ state: 'attached', timeout: 10_000 });
  // The count leaves out the page itself: with two pages open it is 1. It is undefined until a
  // first report has come.
  const present = async () => (await late.notifications('awarenessChange')).at(-1)?.userList.length;
  await expect.poll(present).toBe(1);
  await pages[0].page.close();
  await expect.poll(present).toBe(0);
  await late.page.getByText('Writer 1').waitFor({ state: 'detached', timeout: 10_000 });
});

test('a code block that has a thread still takes the pointer', async () => {
  const { pages } = await share(
    '<p>one</p><div style="--vq-codeblock:true;"><div>code</div></div>',
    'android',
  );
  const [editor] = pages;
  await editor.page.locator('.cm-content').waitFor();
  await inEditor(editor, ({ view }) => {
    const { doc, tr, selection } = view.state;
    // The page does not hand out ProseMirror's classes, so the base class is reached through the
    // current selection's own class. Its `fromJSON` can make a node selection; 5 is where the code
    // block starts, right after '<p>one</p>', which has size 5.
    const selections = Object.getPrototypeOf(selection.constructor);
    view.dispatch(tr.setSelection(selections.fromJSON(doc, { type: 'node', anchor: 5 })));
  });
  const selected = JSON.parse(await editor.call('queryCommandValue', 'ySelection'));
  expect(await editor.call('execCommand', 'addThread', json({ ...selected, text: 'Why?' }))).toBe('true');
  await editor.page.locator('.code-layer > [class*="border"]').waitFor({ state: 'attached' });
  await editor.page.getByText('one').click();
  // This click is the actual check: it fails if the frame drawn for the thread lies over the code
  // and catches the pointer.
  await editor.page.locator('.cm-line').first().click();
});

test('who replaces, inserts or links something in a line goes on there when another makes it a heading', async () => {
  const { pages, settled } = await share(
    '<p>no cat</p><p>one cat</p><p>two</p><p>three</p><p>see <a href="http://a.example/">site</a></p>',
    'web',
    'web',
  );
  const [a, b] = pages;
  const { page } = a;
  // Changes the block type from page b while page a is in the middle of something in that line. It
  // waits before, so that b has a's text, and after, so that a knows of the heading before it goes
  // on.
  const makeHeading = async (text: string) => {
    await settled();
    await goBehind(b, text);
    expect(await b.call('execCommand', 'heading', 'h2')).toBe('true');
    await settled();
  };
  await settled();
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.locator('[data-cmd=searchAndReplace]').click();
  const search = page.getByRole('search');
  await search.getByRole('textbox').fill('cat');
  await page.keyboard.press('Enter');
  await expect.poll(() => search.locator('output').innerText()).toMatch(/^2/);
  await search.getByRole('button', { name: 'Replace' }).click();
  // The second of the two hits is the one replaced: the lines expected at the end keep 'no cat'
  // and have 'one dog'.
  await search.getByRole('textbox').last().fill('dog');
  await makeHeading('one');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');

  await goBehind(a, 'two');
  await page.keyboard.type(' /horiz');
  await page.getByRole('option').first().waitFor();
  await makeHeading('two');
  // Choosing the entry must also remove the typed '/horiz' from what is a heading by now; the line
  // is expected to read 'two' again.
  await page.keyboard.press('Enter');

  await goBehind(a, 'three');
  // Nothing is selected here, so the address itself becomes the link's text behind 'three'.
  await a.call('execCommand', 'createlink');
  await page.getByRole('dialog').getByLabel('Link', { exact: true }).fill('https://b.');
  await makeHeading('three');
  await page.keyboard.type('example/');
  await page.keyboard.press('Enter');

  await page.getByText('site').click();
  await page.getByRole('button', { name: 'Bookmark' }).click();
  await page.getByRole('button', { name: 'Create' }).click();
  // The host is asked for the bookmark's data and answers two steps later with 'transform'. The
  // line becomes a heading in between, and the link must still be found in it.
  await expect.poll(() => a.notifications('bookmark')).toHaveLength(1);
  await makeHeading('see');
  await a.call('execCommand', 'bookmark', { type: 'transform', url: 'http://a.example/', title: 'Site' });
  await settled();
  // Empty lines are dropped and the rest trimmed, because the inserted blocks and removed words
  // may leave blanks that are of no interest here.
  expect((await linesOf(b)).filter(Boolean).map(line => line.trim())).toEqual([
    'no cat',
    'one dog',
    'two',
    'threehttps://b.example/',
    'see',
  ]);
  expect(await b.content()).toMatch(/--vq-type:bookmark/);
});

test('a line that is pasted above another is taken back in one step', async () => {
  const { pages } = await share('<h2>one</h2><p>two</p>', 'web');
  const [editor] = pages;
  // However slow the machine: what belongs together is told apart by more than the time.
  await inEditor(editor, ({ view: { state } }) => {
    // Yjs joins changes made within `captureTimeout` milliseconds into one undo step. With 60
    // seconds, a slow run cannot split the paste by time alone.
    state['y-undo$'].undoManager.captureTimeout = 60_000;
  });
  await editor.page.getByText('one').click();
  await editor.page.keyboard.press('Home');
  // `data-pm-slice` tells ProseMirror that the slice is open by one level at both ends. The empty
  // last paragraph thus merges with the start of 'one', and 'new' becomes a line of its own above
  // it.
  const value = '<p data-pm-slice="1 1 []" data-vq-clipboard="true">new</p><p><br></p>';
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value }] });
  expect(await linesOf(editor)).toEqual(['new', 'one', 'two']);
  await editor.call('execCommand', 'undo');
  expect(await linesOf(editor)).toEqual(['one', 'two']);
});
