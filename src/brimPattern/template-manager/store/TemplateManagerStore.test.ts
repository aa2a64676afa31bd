/*
 * Runs the template store against a simulated service and the device's database. Most tests follow
 * one pattern: the handlers given to `serveTemplates` make the service slow, wrong or silent, the
 * store is used, and then both the list on the device and the recorded requests are compared with
 * what the user wanted. `listTemplates({ fast: true })` serves as the view of the device. The last
 * test does this with generated sequences of actions and faults.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { refusal, serveTemplates } from '../testing/templateService';
import { TemplateManagerStore } from './TemplateManagerStore';

/**
 * Raised for each store, as two of them may be made in the same millisecond.
 */
let users = 0;

/** Every store has a user, and so a database, of its own. */
function makeStore(user: object = {}, embedded = true): TemplateManagerStore {
  // `user` is spread after this id further down, so a test can pass its own `userID` and have two
  // stores share a database.
  const userID = `user ${Date.now()} ${users++}`;
  const note = { guid: 'note', source: 'web.clip' };
  const options = { businessID: (user as { businessID?: number }).businessID };
  return new TemplateManagerStore('https://service', { userID, ...user }, note, options, embedded);
}

const titles = (list: { description?: string }[]) => list.map(({ description }) => description).sort();

afterEach(() => {
  // Some tests replace `indexedDB`, `fetch` or the database's `put`; left in place, these would
  // break the tests that follow.
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a personal user has personal templates, a member of a team those of the team', async () => {
  serveTemplates([
    { guid: 'a', description: 'mine' },
    { description: 'without an id' },
    { guid: 'b', description: 'ours', bid: 4 },
  ]);
  // The same answer serves both users. The entry without a guid turns up in neither list.
  expect(titles(await makeStore().listTemplates())).toEqual(['mine']);
  expect(titles(await makeStore({ businessID: 4 }).listTemplates())).toEqual(['ours']);
});

test('a note saved as a template is confirmed under the id that the service gives it', async () => {
  const requests = serveTemplates([]);
  const store = makeStore({ displayName: '小明', authToken: 'secret' });
  // The call returns before the service has confirmed anything; `createPromise` settles when it
  // has or has refused.
  const { item, createPromise } = await store.createTemplate('Plan', 'private', false);
  // Until the confirmation, the new template isn't listed.
  expect(titles(await store.listTemplates({ fast: true }))).toEqual([]);
  // The service's id differs from the one made here, so the store must take over the service's.
  await expect(createPromise).resolves.toMatchObject({ id: `service ${item.guid}` });
  // `toEqual` compares the whole body, so an additional field with a value would fail here.
  expect(requests.find(({ method }) => method === 'POST')?.told).toEqual({
    authToken: 'secret',
    noteGUID: 'note',
    guid: item.guid,
    templateDescription: 'Plan',
    access: 'private',
    isBusinessNote: false,
  });
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['Plan']);
});

test.each([
  ['lets pages store nothing', () => vi.stubGlobal('indexedDB', undefined)],
  [
    'is full',
    () =>
      vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
        // Just writing fails in this case; the database still opens and can be read.
        throw new DOMException('', 'QuotaExceededError');
      }),
  ],
])('a device that %s has templates all the same', async (_, prepare) => {
  prepare();
  serveTemplates([{ guid: 'a', description: 'mine' }]);
  const store = makeStore();
  expect(titles(await store.listTemplates())).toEqual(['mine']);
  const { createPromise } = await store.createTemplate('Plan', 'private');
  await createPromise;
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['Plan', 'mine']);
  // 'a' has to come from somewhere other than the device's database, which has kept nothing.
  await expect(store.getTemplate('a', false)).resolves.toMatchObject({ guid: 'a' });
});

test('a note is saved as a template, whichever is open when the service can be reached', async () => {
  let works = false;
  // As long as `works` is false, the handler returns no template, so none of the creations can be
  // confirmed.
  const requests = serveTemplates([], {
    'POST ': ({ told }) => works && { guid: told.guid, created_ts: 'now' },
  });
  const store = makeStore();
  const user = { userID: 'same' };
  const options = {};
  const made = [];
  for (const guid of ['one', 'two', 'three']) {
    // The same store is pointed at another note before each creation. A creation sent later must
    // still carry the guid and the share key of the note that was open when it was asked for.
    store.serve(user, { guid, source: 'web.clip', shareKey: `key of ${guid}` }, options);
    made.push(await store.createTemplate(guid, 'private'));
  }
  // By now 'three' is the open note, so sending the open note's data would go wrong for 'one' and
  // 'two'.
  works = true;
  await Promise.all(made.map(({ createPromise }) => createPromise));
  const sent = requests.filter(({ method }) => method === 'POST');
  // Each title is its note's guid, so a request can be checked by itself, whichever attempt it
  // was.
  for (const { told } of sent)
    expect([told.noteGUID, told.shareKey]).toEqual([
      told.templateDescription,
      `key of ${told.templateDescription}`,
    ]);
  // Sets, because a note may have been sent more than once before the service worked.
  expect(new Set(sent.map(({ told }) => told.noteGUID))).toEqual(new Set(['one', 'two', 'three']));
});

test('who may not save any more templates hears the limit, and the template is gone', async () => {
  // The refusal's 101 and 50 must come out as `code` and `limit` of the error.
  serveTemplates([], { 'POST ': () => refusal(101, 50) });
  const store = makeStore();
  const { createPromise } = await store.createTemplate('Plan', 'private');
  await expect(createPromise).rejects.toMatchObject({ message: 'failure', code: 101, limit: 50 });
  // Looks into the database itself, since an entry not yet confirmed wouldn't show in the list.
  expect((await store.localStore.getCollection()).items).toEqual([]);
});

test('a template whose confirmation got lost on its way is confirmed by the list', async () => {
  const service: { guid: string; description?: string }[] = [];
  serveTemplates(service, {
    'POST ': ({ told }) => {
      // The template is saved and then the answer is a 504: the service has it, but the page can't
      // know.
      service.push({ guid: String(told.guid), description: told.templateDescription });
      return new Response('', { status: 504 });
    },
  });
  const { item, createPromise } = await makeStore().createTemplate('Plan', 'private');
  // The handler saved it under the guid that was sent, so the id is the item's own.
  await expect(createPromise).resolves.toMatchObject({ id: item.guid });
  // A second creation would have pushed a second entry.
  expect(service).toHaveLength(1);
});

test('a rename and a deletion show at once and reach the service', async () => {
  const service = [
    { guid: 'a', description: 'one', created_ts: 'now' },
    { guid: 'b', description: 'two' },
  ];
  const requests = serveTemplates(service);
  const store = makeStore();
  await store.listTemplates();
  // Both changes are awaited only until the device has them; the service is polled further down
  // because it hears of them later.
  await store.updateTemplate('a', 'uno');
  await store.removeTemplate('b', true);
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['uno']);
  await expect.poll(() => titles(service)).toEqual(['uno']);
  // The second argument of `removeTemplate` reaches the service as `undo`.
  expect(requests.find(({ method }) => method === 'DELETE')?.told).toMatchObject({ guid: 'b', undo: true });
  await expect(store.updateTemplate('none', 'x')).rejects.toThrow("template none doesn't exist");
});

test('a second rename while the first is on its way is not lost', async () => {
  const service = [{ guid: 'a', description: 'one', created_ts: 'now' }];
  // Replaced by the resolver of the latest PUT, so the test decides when that request is answered.
  let answer = (_response: Response) => {};
  const requests = serveTemplates(service, {
    'PUT ': () =>
      new Promise<Response>(resolve => {
        answer = resolve;
      }),
  });
  const renames = () =>
    requests.filter(({ method }) => method === 'PUT').map(({ told }) => told.templateDescription);
  const store = makeStore();
  await store.listTemplates();
  await store.updateTemplate('a', 'two');
  // The first rename has to be on its way before the second is made; otherwise the two wouldn't
  // overlap.
  await expect.poll(renames).toEqual(['two']);
  await store.updateTemplate('a', 'three');
  // The answer confirms 'two' when the device already has 'three'. Taking it over would lose the
  // newer title.
  answer(new Response(JSON.stringify([{ guid: 'a', description: 'two', created_ts: 'now' }])));
  // The second PUT is left unanswered, so the list below shows 'three' without the service having
  // confirmed it.
  await expect.poll(renames, { timeout: 5000 }).toEqual(['two', 'three']);
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['three']);
});

test('a rename while the list is on its way is not lost', async () => {
  const service = [{ guid: 'a', description: 'one', created_ts: 'now' }];
  const lists: (() => void)[] = [];
  serveTemplates(service, {
    'GET metadata/-'() {
      // The body is written when the list is asked for and delivered when the test releases it, so
      // it can be out of date by then.
      const list = new Response(JSON.stringify(service));
      return new Promise<Response>(resolve => lists.push(() => resolve(list)));
    },
  });
  const store = makeStore();
  const listed = store.listTemplates();
  await expect.poll(() => lists.length).toBe(1);
  // The first list goes through, so the store knows 'a' before the race begins.
  lists[0]();
  await listed;
  // Not awaited: it can't finish until the test releases the second list.
  void store.listTemplates({ forceRefresh: true });
  // Makes sure that the list was drawn up before the rename and still says 'one'.
  await expect.poll(() => lists.length).toBe(2);
  await store.updateTemplate('a', 'two');
  // The old title arrives after the rename; it must neither replace the new one nor keep it from
  // being sent.
  lists[1]();
  await expect.poll(() => titles(service)).toEqual(['two']);
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['two']);
});

test('content is fetched once, and a template without any is a failure', async () => {
  const requests = serveTemplates([{ guid: 'a', description: 'one' }], {
    'GET content/b': () => new Response('<html>busy</html>', { status: 502 }),
  });
  const store = makeStore();
  await store.listTemplates();
  expect(await store.getTemplate('a', true)).toMatchObject({ content: '<vq-note>a?version=2</vq-note>' });
  await store.getTemplate('a', true);
  // Two calls for the content, one request: the second is answered from what the first brought.
  expect(requests.filter(({ path }) => path.startsWith('content/a'))).toHaveLength(1);
  // 'b' isn't in the list, and its content request gets a 502. The failed calls mustn't leave an
  // entry for it, as the last line checks.
  await expect(store.getTemplate('b', true)).rejects.toThrow("doesn't exist");
  await expect(store.getTemplate('b', false)).rejects.toThrow();
  expect(titles(await store.listTemplates({ fast: true }))).toEqual(['one']);
});

test('an answer with the wrong thing in it is no template and no picture', async () => {
  // A page of HTML where content or a picture is expected. `TemplateDecorator` refuses the one
  // through `holdsNote` and the other because `createImageBitmap` can't decode it.
  const login = () => '<html>Please log in</html>';
  const requests = serveTemplates([{ guid: 'a' }], {
    'GET gone/-': () => ({ templates: [] }),
    'GET content/gone': login,
    'GET thumbnail': login,
  });
  const store = makeStore();
  // 'a' has no description, hence the single undefined title that the list is compared with
  // further down.
  await store.listTemplates();
  await expect(store.getTemplate('gone', false)).rejects.toThrow('content not available');
  // Nothing of it is left that the next sync could stumble over.
  expect(titles(await store.listTemplates())).toEqual([undefined]);
  const pictures = () => requests.filter(({ path }) => path.startsWith('thumbnail')).length;
  // A failed picture is struck from `askedThumbnails`, so the second list asks for it again.
  await expect.poll(pictures).toBeGreaterThan(1);
  // The bytes are decoded before they are stored, so the login page never got into the database.
  expect(await store.localStore.getThumbnail('a')).toBe(undefined);
});

test('content names its template, also one that the list has not brought', async () => {
  // The first answer breaks off in the middle, the second is whole; `shift` hands them out in
  // turn.
  const answers = ['<vq-note><div>cut of', '<vq-note>c</vq-note>'];
  serveTemplates([], { 'GET content/c': () => answers.shift() });
  const store = makeStore();
  // An entry for an id that the list hasn't brought: its item is empty, and `decorateItem` has to
  // fill in `id` and `guid`.
  await store.localStore.setItem('c', { id: 'c', tmp: true, item: {} as never });
  // The refused content isn't remembered, so the next call asks again and gets the whole note.
  await expect(store.getTemplate('c', true)).rejects.toThrow('content not available');
  expect(await store.getTemplate('c', true)).toEqual({ id: 'c', guid: 'c', content: '<vq-note>c</vq-note>' });
});

test('a gallery template that changed gets its new content', async () => {
  const listed = [{ guid: 'p', description: 'public', last_edited_ts: '1' }];
  let content = '<vq-note>old</vq-note>';
  serveTemplates([], {
    'GET public/metadata': () => listed,
    'GET public/content/p': () => content,
  });
  const store = makeStore({}, false);
  await store.listTemplates({ forcePublicRefresh: true });
  // This also puts the old content into the store's memory and database, where the last call must
  // not take it from.
  expect(await store.getTemplate('p', true)).toMatchObject({ content, public: true });
  content = '<vq-note>new</vq-note>';
  // In the list this is the only thing that differs. It has to lead to `contentChanged`, which
  // makes `contentOf` pass over the copies it has.
  listed[0].last_edited_ts = '2';
  await store.listTemplates({ forcePublicRefresh: true });
  expect((await store.getTemplate('p', true)).content).toBe(content);
});

test('another page of the user leaves a creation to the page that asked for it', async () => {
  // The POST is never answered, so the creation stays open while the other page syncs.
  const requests = serveTemplates([], { 'POST ': () => new Promise(() => {}) });
  // One user for both stores, so the second finds the first one's unfinished creation in the
  // shared database.
  const user = { userID: `two pages ${Date.now()}` };
  const [editor, gallery] = [makeStore(user), makeStore(user)];
  const creations = () => requests.filter(({ method }) => method === 'POST');
  await editor.createTemplate('Plan', 'private');
  // The editor's request must be out first, or the count below would prove nothing about the
  // gallery.
  await expect.poll(creations).toHaveLength(1);
  // Counting without this wait could come too early to catch a second request from the gallery.
  await gallery.getPendingPromise('synced');
  expect(creations()).toHaveLength(1);
});

test('a template that another page deletes isn’t told as renamed', async () => {
  serveTemplates([{ guid: 'a', description: 'mine' }]);
  const user = { userID: `deleting ${Date.now()}` };
  const [editor, gallery] = [makeStore(user), makeStore(user)];
  await editor.listTemplates();
  // Both changes start together on the same template. The deletion is taken; the rename must
  // report that it wasn't.
  const changes = await Promise.all([gallery.removeTemplate('a'), editor.updateTemplate('a', 'ours')]);
  expect(await Promise.all(changes.map(({ isTaken }) => isTaken))).toEqual([true, false]);
});

const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

/**
 * Values named twice are drawn twice as often: two in five actions are renames, and two in five
 * steps run without a fault.
 */
const change = fc.record({
  act: fc.constantFrom('rename', 'rename', 'delete', 'list', 'wait'),
  at: fc.nat(3),
  fault: fc.constantFrom('none', 'none', 'is late', 'answers nobody', 'is away'),
});

test('whatever is renamed and deleted, and however the service fails, it is so in the end, there and here', {
  timeout: 120_000,
}, async () => {
  // The rows are drawn once and run side by side, not through fast-check's own runner, so a
  // failure isn't shrunk; the messages name the row instead. The seed is 1 unless `VITE_SEED`
  // gives another, which makes a run repeatable.
  const rows = fc.sample(fc.array(change, { minLength: 3, maxLength: 10, size: 'max' }), {
    seed: Number((import.meta as { env?: Record<string, string> }).env?.VITE_SEED) || 1,
    numRuns: 20,
  });
  // Each row has a service, templates and a current fault of its own, so rows can't disturb one
  // another.
  const services = rows.map(() => ({
    fault: 'none',
    templates: ['a', 'b', 'c', 'd'].map(guid => ({ guid, description: guid, created_ts: 'now' })),
  }));
  vi.stubGlobal('fetch', async (address: string, { method, body }: { method: string; body?: string }) => {
    // All rows share this one `fetch`; the number in the host's name finds the row's service.
    const service = services[Number(/service(\d+)/.exec(address)![1])];
    const { fault, templates } = service;
    const path = decodeURIComponent(address.replace(/^.*\/third\/template\//, ''));
    // Thrown before anything is changed. With 'answers nobody', the change is made first and only
    // the answer is lost, so the store can't tell from a failure whether it took effect.
    if (fault === 'is away') throw new TypeError('Failed to fetch');
    let answer: unknown = [];
    // Deleting twice does no harm, which matters when a lost answer makes the store repeat it.
    if (method === 'DELETE') service.templates = templates.filter(({ guid }) => guid !== path);
    else if (method === 'PUT') {
      const { guid, templateDescription } = JSON.parse(body!);
      const template = templates.find(each => each.guid === guid);
      // A rename that arrives after the deletion finds nothing to change.
      if (!template) return refusal(404);
      answer = [Object.assign(template, { description: templateDescription })];
    } else if (path.startsWith('metadata')) answer = templates;
    // Written out before the pause, so a late answer shows the templates as they were when the
    // request came.
    const said = JSON.stringify(answer);
    if (fault === 'is late') await pause(40);
    return fault === 'answers nobody' ? new Response('', { status: 504 }) : new Response(said);
  });
  await Promise.all(
    rows.map(async (row, number) => {
      const service = services[number];
      const userID = `user ${Date.now()} ${users++}`;
      const note = { guid: 'note', source: 'web.clip' };
      const store = new TemplateManagerStore(`https://service${number}`, { userID }, note, {}, true);
      await store.listTemplates();
      // The model that both sides are compared with: guid to wanted title. At the start the two
      // are equal.
      const wanted = new Map(service.templates.map(({ guid }) => [guid, guid]));
      const here = async () => titles(await store.listTemplates({ fast: true }));
      for (const [i, { act, at, fault }] of row.entries()) {
        service.fault = fault;
        // The remainder picks among the templates that are left: `at` 3 with two left gives index
        // 1. With none left it is NaN, `id` is undefined, and renames and deletions are skipped.
        const id = [...wanted.keys()][at % wanted.size];
        if (act === 'wait') await pause(60);
        else if (act === 'list') void store.listTemplates({ forceRefresh: true });
        else if (id && act === 'rename') {
          // The step's number goes into the title, so 'a' renamed in step 4 becomes 'a4', and an
          // older title coming back would be noticed.
          wanted.set(id, `${id}${i}`);
          await store.updateTemplate(id, `${id}${i}`);
        } else if (id) {
          wanted.delete(id);
          await store.removeTemplate(id);
        }
        // Checked after each step, whatever the fault: the device shows what the user wanted even
        // while the service doesn't know it.
        expect(await here(), `row ${number}, step ${i}`).toEqual([...wanted.values()].sort());
      }
      // From here on the service works, and the store has to deliver what is outstanding without
      // being called again.
      service.fault = 'none';
      const end = { timeout: 60_000, message: `row ${number}: ${JSON.stringify(row)}` };
      await expect.poll(() => titles(service.templates), end).toEqual([...wanted.values()].sort());
      // A forced list after that must not bring back old titles or deleted templates.
      await store.listTemplates({ forceRefresh: true });
      expect(await here()).toEqual([...wanted.values()].sort());
    }),
  );
});
