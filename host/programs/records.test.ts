import { expect, test, vi } from 'vitest';
import { buildVqex } from '../../src/brimPattern/store/vqex/buildVqex';
import { notesClient } from '../app/notesClient';
import { dravo } from './dravo';
import { templateGallery } from './gallery';
import { knowledgeGraph } from './graph/graph';
import { noteGraph } from './graph/noteGraph';
import { insertFiles } from './insertions';
import { kordo } from './kordo';
import type { HostContext, HostProgram, Note, NoteResource } from './program';

const resource = (hash: string): NoteResource => ({
  hash,
  filename: `${hash}.png`,
  mime: 'image/png',
  filesize: 1,
  url: `/resources/${hash}`,
});

/** The app around one open note that has a picture. */
function openNote() {
  const note = { title: 'Mine', resources: { old: resource('old') } } as unknown as Note;
  // Notes that the program asked the host to create, in the order of the calls.
  const made: Partial<Note>[] = [];
  const host = {
    note,
    page: window,
    VQ: { execCommand: () => true, queryCommandValue: () => '{}' },
    notes: async () => [note],
    // `Object.assign` replaces `resources` as a whole, so a program that saves just its new
    // records loses `old`, and the tests notice.
    saveNote: async (change: Partial<Note>) => Boolean(Object.assign(note, change)),
    saveContent: async () => true,
    createNote: async (created: Partial<Note>) => {
      made.push(created);
      return { guid: 'new', ...created };
    },
    // It takes a moment to come into the page's place.
    openNote: () => new Promise(resolve => setTimeout(resolve, 100)),
    // The file's text becomes the hash: `new File(['one'], 'a')` gets the record of `one`,
    // whatever the file is called.
    addResource: async (file: File) => resource(await file.text()),
  } as unknown as HostContext<any>;
  return { host, note, made };
}

const tellGallery = (host: HostContext, name: string, info: object) =>
  templateGallery.onCall('', '', [name, JSON.stringify({ info })], host);

// The second insertion has to build on what the first one saved, not on the records from before
// it.
test('a file that comes into a note leaves those that it has', async () => {
  const { host, note } = openNote();
  await insertFiles(host, [new File(['one'], 'a'), new File(['two'], 'b')]);
  await insertFiles(host, [new File(['three'], 'c')]);
  expect(Object.keys(note.resources)).toEqual(['old', 'one', 'two', 'three']);
});

test('a note that is made of a template has the records of its files', async () => {
  const { host, made } = openNote();
  const vqml = '<vq-note><vq-media hash="old" type="image/png"/></vq-note>';
  // `data` decodes to `one`, so the stored file is expected under that hash, although the markup
  // still names `old`.
  const file = { hash: '', mime: 'image/png', url: '', data: btoa('one'), metaexist: true, state: 'loaded' };
  const content = buildVqex('Trip', vqml, [file as never], { sourceText: '' });
  const notes = [{ title: 'Trip', content }];
  // The same note stands once by itself and once in a notebook, which makes two notes.
  tellGallery(host, 'applyTemplate', { template: { construction: { notes, notebooks: [{ notes }] } } });
  await vi.waitFor(() => expect(made).toHaveLength(2));
  // A double click tells it twice.
  for (const _ of [1, 2]) tellGallery(host, 'applyPersonalTemplate', { content: vqml });
  // Three and not four: `openNote` takes 100 ms, so the second telling comes while the first is
  // still at work.
  await vi.waitFor(() => expect(made).toHaveLength(3));
  // The first two hold the file that came with the template. The third brought no file, and its
  // record equals the one that the open note has for `old`.
  expect(made.map(({ resources = {} }) => Object.values(resources))).toEqual([
    [resource('one')],
    [resource('one')],
    [resource('old')],
  ]);
});

// The first template has no content at all; the second is well formed, and fails because
// `createNote` rejects.
test.each([
  ['applyTemplate', { template: { construction: { notes: [{ title: 'Trip' }] } } }],
  ['applyPersonalTemplate', { content: '<vq-note></vq-note>' }],
])('a template that can’t become a note says so, and can be tried again (%s)', async (name, info) => {
  const { host } = openNote();
  // A bare `EventTarget` has no `focus()` method, so the listener below hears only an event that
  // is dispatched on the page.
  const [ask, page] = [vi.fn(async () => ({ result: 'cancelled' })), new EventTarget()];
  const isBack = vi.fn();
  page.addEventListener('focus', isBack);
  Object.assign(host, { ask, page, createNote: () => Promise.reject(new Error()) });
  tellGallery(host, name, info);
  await vi.waitFor(() => expect(isBack).toHaveBeenCalled());
  expect(ask.mock.lastCall).toMatchObject([
    'showConfirmAlert',
    { bodyText: expect.stringContaining('reached') },
  ]);
});

// The newer editor is asked for one hash, while the older one hears only that something changed
// and must find the missing record from the note's text.
test.each<[string, HostProgram<any, any>, string, string]>([
  ['newer', kordo, 'fetchResourceState', '{"hash":"new"}'],
  ['older', dravo, 'resourcesChanged', '{}'],
])(
  'a picture that a template has brought into the open note gets its record in the %s editor',
  async (_, editor, ...told) => {
    const { host, note } = openNote();
    const media = (hash: string) => `<vq-media hash="${hash}" type="image/png" filename="hills.png"/>`;
    const value = `<vq-note>${media('old')}${media('new')}</vq-note>`;
    const execCommand = vi.fn();
    // Gives the same content for any command, so the test doesn't depend on which one the editor
    // asks with.
    Object.assign(host, { VQ: { execCommand, queryCommandValue: () => JSON.stringify({ value }) } });
    editor.onCall('', 'handlePageEvent', told, host);
    await vi.waitFor(() => expect(execCommand).toHaveBeenCalled());
    const record = { hash: 'new', mime: 'image/png', filename: 'hills.png' };
    // Checked as soon as the page has been told, so the record must be in the note before
    // `execCommand` runs.
    expect(note.resources).toMatchObject({ old: resource('old'), new: record });
    // The array must match in length too: `old` has its record already and is not sent again.
    expect(execCommand.mock.lastCall).toMatchObject([
      'resources',
      [{ ...record, action: 'update', state: 'loaded', metaexist: true }],
    ]);
  },
);

test.each([
  [100, true],
  [102, undefined],
])('a note counts as shared once the service has it: its answer is %i', async (code, shared) => {
  vi.spyOn(window, 'open').mockReturnValue(null);
  const { host, note } = openNote();
  kordo.onCall('', 'handlePageEvent', ['rteConvertFinished', JSON.stringify({ code })], host);
  kordo.onCall('', 'handlePageEvent', ['titleChanged', '{"title":"New"}'], host);
  // With 102 nothing happens that could be polled for, so a fixed wait gives a wrong `shared` time
  // to appear.
  await new Promise(resolve => setTimeout(resolve, 20));
  expect([note.title, note.shared]).toEqual(['New', shared]);
});

const handsOn: [string, HostProgram<any, any>][] = [
  ['Save as template', kordo],
  ['Edit together in a second window', dravo],
];
test.each(handsOn)(
  '“%s” hands on what is on the disk, and nothing while the last words are not',
  async (name, program) => {
    const open = vi.spyOn(window, 'open').mockReset().mockReturnValue(null);
    const { run } = program.actions!.find(action => action.name === name)!;
    const { host } = openNote();
    // Collects the fields that are saved and the commands that are run; while it is empty, nothing
    // has been handed on.
    const done: string[] = [];
    // Ends the pending `saveContent`. The test holds it to choose when the save finishes and
    // whether it succeeded.
    let saved: ((isSaved: boolean) => void) | undefined;
    Object.assign(host, {
      isLatest: async () => true,
      saveContent: () =>
        new Promise<boolean>(resolve => {
          saved = resolve;
        }),
      saveNote: async (change: object) => Boolean(done.push(...Object.keys(change))),
      VQ: {
        setup() {},
        execCommand: (command: string) => done.push(command),
        queryCommandValue: () => '{"contentChanged":true}',
      },
      settings: { client: 'web' },
    });
    // The failed save comes first: `done` must still be empty when the second round starts, so
    // anything it left behind fails there.
    for (const isSaved of [false, true]) {
      // Without this the wait below would be met at once by the resolver of the round before.
      saved = undefined;
      const running = run(host);
      await vi.waitFor(() => expect(saved).toBeTruthy());
      // One timer turn lets a program that doesn't wait for the save show itself.
      await new Promise(resolve => setTimeout(resolve));
      expect([done, open.mock.calls]).toEqual([[], []]);
      saved!(isSaved);
      await running;
      expect(done.length > 0, `saved: ${isSaved}`).toBe(isSaved);
    }
  },
);

test('a link that the graph recommends goes into the note as it is by then, and into no shared one', async () => {
  const note = (guid: string, title: string, text: string, shared?: boolean) =>
    ({ guid, title, shared, vqml: `<vq-note><div>${text}</div></vq-note>` }) as Note;
  const bees = note('a', 'Bees', 'like Roses');
  const notes = [bees, note('b', 'Roses', 'need Bees', true)];
  // Each text names the other note, but only the edge from `a` is there: `b` is shared and gets no
  // link written into it.
  expect(noteGraph(notes).edges).toEqual([{ sourceNodeGuid: 'a', destinationNodeGuid: 'b', edgeType: '1' }]);

  const update = vi.spyOn(notesClient, 'update').mockResolvedValue(bees);
  const host = {
    VQ: { execCommand: () => true },
    notes: async () => notes,
    // The note changes while the dialog is open. Text read before the answer would still say "like
    // Roses", and the match at the end would fail.
    async ask() {
      notes[0] = note('a', 'Bees', 'love Roses');
      return { result: 'confirmed' };
    },
  } as unknown as HostContext<any>;
  const link = { sourceNodeGuid: 'a', destinationNodeGuid: 'b', destinationNodeTitle: 'Roses' };
  knowledgeGraph.onCall('', '', ['showAddBiDiLink', JSON.stringify(link)], host);
  await expect.poll(() => update.mock.calls).toHaveLength(1);
  expect(update.mock.lastCall?.[1].vqml).toMatch(/love Roses.*<a href="corvanta:\/\/\/view\/b">Roses<\/a>/);
});
