/*
 * Runs the gallery store against a stubbed catalogue service and checks what reaches the device
 * and what a caller gets. serveCatalogue returns the list of what was asked, which the tests count
 * or filter. Between tests the two catalogue collections are emptied but kept texts are not, so
 * the ids of notes whose text is fetched carry the time. A second makeStore plays a page that
 * starts anew on the same device.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bytesOf, framed, serveCatalogue } from '../testing/catalogueService';
import { parseVqex } from '../vqex/parseVqex';
import { GalleryTemplateStore } from './GalleryTemplateStore';
import { listSuggestions, recommendTemplates } from './recommendTemplates';

let stores: GalleryTemplateStore[] = [];

/**
 * With nux set the constructor starts no refresh timer, so no sync begins just because a store was
 * made. The store is remembered for afterEach to close.
 */
function makeStore(user: object = {}): GalleryTemplateStore {
  const store = new GalleryTemplateStore({
    user: { serviceHost: 'a.example', userID: 1, ...user },
    templates: { nux: true },
  });
  stores.push(store);
  return store;
}

const note = (noteid: string) => ({
  noteid,
  version: 1,
  title: noteid,
  order: 0,
  noteurl: `https://notes/${noteid}`,
});
const template = (templateId: number, ...notes: object[]) => ({
  templateId,
  title: `template ${templateId}`,
  state: 'PRODUCTION',
  construction: JSON.stringify({ notes }),
});
const exported = (resource = '') =>
  `<vq-export><note><title>t</title><content><![CDATA[<?xml version="1.0"?><vq-note>text</vq-note>]]></content><note-attributes><source>s</source></note-attributes>${resource}</note></vq-export>`;
/**
 * The hexadecimal part of the file name must be the hash of the bytes served for it, here those of
 * 'hello', since downloadResources refuses other bytes. The source address is asked for with
 * '&sig=S' added at its end.
 */
const picture =
  '<resource><mime>image/png</mime><resource-attributes><file-name>x:5d41402abc4b2a76b9719d911017c592:y:a.png:z:5</file-name><source-url>https://files/1?a=b</source-url></resource-attributes></resource>';

/**
 * Empties both collections and gives them no fetch time or version, as on a device that has never
 * synced. It runs before each test, and again within a test for each device that is to count as
 * fresh.
 */
async function forgetCatalogue(): Promise<void> {
  localStorage.clear();
  const { localStore } = makeStore();
  await localStore.setTemplateCollection({ items: [] });
  await localStore.setSeriesCollection({ items: [] });
}

beforeEach(forgetCatalogue);
afterEach(() => {
  for (const store of stores) store.close();
  stores = [];
  vi.unstubAllGlobals();
});

test('the catalogue is fetched, and then kept until it is old or somebody else’s', async () => {
  const series = [
    { seriesId: 1, name: 's', subseriesInfo: [{ seriesId: 2, templates: [null, { templateId: 10 }] }, null] },
  ];
  const draft = { ...template(11), state: 'DRAFT' };
  const asked = serveCatalogue({
    series,
    templates: [template(10), draft],
    statistics: [{ templateid: 10, usagecount: 5 }],
  });
  const store = makeStore();
  const [listed] = await store.listAllSeries();
  expect(listed.subseriesInfo[0].templates).toMatchObject([
    { title: 'template 10', usageCount: 5, order: 0 },
  ]);
  expect(await store.listAllBanners({ fast: true })).toMatchObject([{ bannerimage: 'b' }]);
  const fetches = () => asked.filter(name => name === 'GetAllSeriesV2').length;
  await store.listAllTemplates();
  // Three listings for the first user cost one fetch. A store for user 2 must fetch again, since
  // the catalogue kept so far is another user's.
  expect(fetches()).toBe(1);
  await makeStore({ userID: 2 }).listAllTemplates();
  expect(fetches()).toBe(2);
});

test('what is suggested to a new user outlives a sync that began before it came', async () => {
  serveCatalogue({ series: [], templates: [template(10), template(11)] });
  const service = globalThis.fetch;
  const store = makeStore();
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (address.endsWith('GetRecommendTemplates'))
      return framed(
        bytesOf('GetRecommendTemplatesReply', { templates: JSON.stringify([template(11), template(12)]) }),
      );
    // The suggestions are written while the sync still waits for its series, so the sync ends
    // after them with a list of 10 and 11. Template 11 must keep its mark, and 12, which the sync
    // never got, must stay.
    if (address.endsWith('GetAllSeriesV2')) await recommendTemplates(store);
    return service(address, init);
  });
  await store.listAllTemplates();
  expect(await listSuggestions(store)).toMatchObject([{ templateId: 11 }, { templateId: 12 }]);
});

/**
 * Asks for a new fetch and waits until a sync stops. The number that comes with the event is the
 * wait in milliseconds before the next one: 3000 after a failed fetch, over 200000 at the usual
 * pace.
 */
const nextRefresh = (store: GalleryTemplateStore) => {
  store.syncEngine.forcePublicRefreshOnNextSync();
  return store.getPendingPromise<number>('sync.stop');
};

test('a template that can’t be read leaves the catalogue as it was, a fresh device what can be read', async () => {
  const broken = { ...template(13), construction: '{' };
  // The first has no id. The second has one, but '' ?? [] is still '', which is no list, so
  // isSeries turns both away.
  const unreadable = [{ name: 'without an id' }, { seriesId: 3, subseriesInfo: '' }];
  serveCatalogue({ series: [{ seriesId: 1 }, ...unreadable], templates: [template(10), broken, {}] });
  const store = makeStore();
  expect(await nextRefresh(store)).toBeGreaterThan(200_000);
  serveCatalogue({ series: [{ seriesId: 2 }], templates: [template(12), broken] });
  await nextRefresh(store);
  const { seriesCollection, templateCollection } = await store.listSyncResult();
  // The device already had template 10, so a list with a gap may not replace it, and 12 isn't
  // taken over either. Series are judged on their own, so series 2 does replace series 1.
  expect(seriesCollection.items).toEqual([{ seriesId: 2 }]);
  expect(templateCollection).toMatchObject({ items: [{ templateId: 10 }] });
  expect(templateCollection.productionversion).toBe(undefined);
});

test('after a failed fetch the next comes soon, and after that one at the usual pace', async () => {
  const store = makeStore();
  serveCatalogue({ series: [], templates: [] });
  const service = globalThis.fetch;
  vi.stubGlobal('fetch', (address: string) =>
    address.endsWith('GetAllSeriesV2') ? Promise.reject(new Error('lost')) : service(address),
  );
  expect(await nextRefresh(store)).toBe(3000);
  vi.stubGlobal('fetch', service);
  // Nothing forces this sync: the store starts it by itself after the short wait, now with the
  // service back.
  expect(await new Promise(resolve => store.once('sync.stop', resolve))).toBeGreaterThan(200_000);
});

test('an applied template brings its pictures along, each fetched once', async () => {
  const id = `n${Date.now()}`;
  const asked = serveCatalogue({
    series: [],
    templates: [template(20, note(id), note(`${id}b`), { ...note('lost'), noteurl: undefined })],
    files: {
      [`https://notes/${id}`]: () => new Response(exported(picture)),
      [`https://notes/${id}b`]: () => new Response(exported()),
      'https://files/1?a=b&sig=S': () => new Response('hello'),
    },
  });
  const store = makeStore();
  await store.listAllTemplates();
  // Both calls start on the same notes at once and share what inFlight has on its way, so the
  // first note is asked for once. The note 'lost' has no address and nothing stored, and is handed
  // back without text instead of failing the template.
  const [applied] = await Promise.all([store.applyTemplate(20), store.getTemplate(20)]);
  const [first] = applied.construction!.notes!;
  expect(Object.values(parseVqex(first.content!).resources)).toMatchObject([
    { url: 'data:image/png;base64,aGVsbG8=', filename: 'a.png' },
  ]);
  const before = asked.length;
  await store.applyTemplate(20);
  expect(asked.length).toBe(before);
  expect(asked.filter(name => name === `https://notes/${id}`)).toHaveLength(1);
});

const pictureAddress = 'https://files/1?a=b&sig=S';
/**
 * Comes with status 200, so only a look at the body can tell it from the real answer: holdsNote
 * for a note, the hash for a picture.
 */
const login = () => new Response('<html><body>Please log in</body></html>');
test.each([
  ['the note', 'breaks off', () => Response.error()],
  ['the note', 'is a login page', login],
  ['the picture', 'breaks off', () => Response.error()],
  ['the picture', 'is a login page', login],
])('a template that couldn’t be had whole is whole the next time: %s %s', async (part, _, answer) => {
  const id = `whole${Date.now()}`;
  const files = {
    [`https://notes/${id}`]: () => new Response(exported(picture)),
    [pictureAddress]: () => new Response('hello'),
  };
  const broken = part === 'the note' ? `https://notes/${id}` : pictureAddress;
  const catalogue = { series: [], templates: [template(40, note(id))] };
  serveCatalogue({ ...catalogue, files: { ...files, [broken]: answer } });
  const store = makeStore();
  // Replaces the picture that an earlier test may have left by a record without data, which
  // downloadResources treats as absent. Otherwise the broken picture would never be asked for.
  await store.localStore.setAttachment({ hash: '5d41402abc4b2a76b9719d911017c592' } as never);
  await store.listAllTemplates();
  await expect(store.applyTemplate(40)).rejects.toThrow();
  serveCatalogue({ ...catalogue, files });
  const [whole] = (await makeStore().applyTemplate(40)).construction!.notes!;
  expect(whole.content).toContain('<data encoding="base64">aGVsbG8=</data>');
});

/**
 * Ways for one request to fail. The first gives no response, the second breaks while the body is
 * read, the third has an error status, and the last two look like success until the body is
 * checked.
 */
const ways: Record<string, () => Response | Promise<Response>> = {
  'is lost': () => Promise.reject(new TypeError('Failed to fetch')),
  'breaks off': () => new Response(new ReadableStream({ pull: stream => stream.error(new Error('lost')) })),
  'is refused': () => new Response('busy', { status: 503 }),
  'is a login page': login,
  'is empty': () => new Response(''),
};

test.each(Object.entries(ways))(
  'whichever answer %s while a template is applied, it comes whole or not at all, and whole the next time',
  async (way, fail) => {
    const other = picture.replace('5d41402abc4b2a76b9719d911017c592', '7d793037a0760186574b0282f2f435e7');
    const files = (id: string) => ({
      [`https://notes/${id}`]: () => new Response(exported(picture)),
      [`https://notes/${id}b`]: () => new Response(exported(picture + other.replace('files/1', 'files/2'))),
      [pictureAddress]: () => new Response('hello'),
      'https://files/2?a=b&sig=S': () => new Response('world'),
    });
    /** Applies it as a fresh device does, with one request that fails each time; then again, as if started anew. */
    const apply = async (id: string, broken?: string) => {
      await forgetCatalogue();
      // Pictures are kept by what is in them, for all templates.
      for (const hash of ['5d41402abc4b2a76b9719d911017c592', '7d793037a0760186574b0282f2f435e7'])
        await makeStore().localStore.setAttachment({ hash } as never);
      const templates = [template(50, note(id), note(`${id}b`))];
      const asked = serveCatalogue({ series: [], templates, files: files(id) });
      const store = makeStore();
      await store.listAllTemplates();
      const service = globalThis.fetch;
      const before = asked.length;
      // The id is cut out because each run has its own. The first note's address then ends in
      // 'notes/' and the second's in 'notes/b', so a failure meant for one can't hit the other.
      vi.stubGlobal('fetch', (address: string) =>
        broken && address.replace(id, '').endsWith(broken) ? fail() : service(address),
      );
      const contents = async (from: GalleryTemplateStore) =>
        (await from.applyTemplate(50)).construction!.notes!.map(({ content }) => content);
      const first = await contents(store).catch(() => undefined);
      vi.stubGlobal('fetch', service);
      return { first, next: await contents(makeStore()), requests: asked.slice(before) };
    };
    const id = `${way} ${Date.now()}`.replaceAll(' ', '-');
    let count = 0;
    const { first: whole, requests } = await apply(id);
    // The first note has one picture and the second has two, so three are put in, though they come
    // from only two files.
    expect(whole!.join('').match(/<data encoding="base64">(aGVsbG8|d29ybGQ)=<\/data>/g)).toHaveLength(3);
    const addresses = new Set(requests.map(address => address.replace(id, '')));
    expect(addresses.size).toBeGreaterThan(3);
    for (const broken of addresses) {
      // A new id for each run keeps the texts stored by the run before from being found.
      const { first, next } = await apply(`${id}-${count++}`, broken);
      // A round that threw gives undefined and passes; one that returned must equal the
      // undisturbed result.
      expect(first ?? whole, `without ${broken}`).toEqual(whole);
      expect(next, `after ${broken} had failed`).toEqual(whole);
    }
  },
);

test('a template isn’t applied without one of its notes', async () => {
  serveCatalogue({ series: [], templates: [template(30, note(`gone${Date.now()}`))] });
  const store = makeStore();
  await store.listAllTemplates();
  await expect(store.applyTemplate(30)).rejects.toThrow('404');
  await expect(store.applyTemplate(31)).rejects.toThrow("doesn't exist");
});

test('a template that was written anew brings its new text and pictures, also where the old ones are kept', async () => {
  const id = `anew${Date.now()}`;
  const other = picture.replace('5d41402abc4b2a76b9719d911017c592', '7d793037a0760186574b0282f2f435e7');
  const editions = [
    { word: 'text', text: exported(picture), file: 'hello', data: 'aGVsbG8=' },
    { word: 'TEXT', text: exported(other).replace('text', 'TEXT'), file: 'world', data: 'd29ybGQ=' },
  ];
  const store = makeStore();
  // The note keeps its id and address in both editions. Only the version differs, so its key ends
  // in -1 and then in -2, and the old text isn't taken for the new one.
  for (const [i, { word, text, file, data }] of editions.entries()) {
    serveCatalogue({
      series: [],
      templates: [template(60, { ...note(id), version: i + 1 })],
      files: {
        [`https://notes/${id}`]: () => new Response(text),
        [pictureAddress]: () => new Response(file),
      },
    });
    await nextRefresh(store);
    for (const each of [store, makeStore()]) {
      const [applied] = (await each.applyTemplate(60)).construction!.notes!;
      expect(applied.content).toContain(`<vq-note>${word}</vq-note>`);
      expect(applied.content).toContain(`<data encoding="base64">${data}</data>`);
    }
  }
});
