/*
 * Runs the whole gallery in a browser with the test in the role of the host. `start` installs a
 * host object that records what the page sends, renders the app, waits for `ready` and then sets
 * it up, so the tests can check both what is drawn and what was told. Storage is emptied before
 * each test, and the store, root, hash and stubs are cleared after it. The last tests call state
 * and text functions directly, without a page.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { usageCountText } from '../pages/cards/usageCountText';
import { GalleryLocalStore } from '../store/catalogue/GalleryLocalStore';
import { bytesOf, framed, serveCatalogue } from '../store/testing/catalogueService';
import './gallery.css';
import { addMessage, removeMessage } from '../gallery/galleryActions';
import { galleryL10n } from '../gallery/galleryL10n';
import { galleryState } from '../gallery/galleryState';
import { Modal, modalsSlice } from '../gallery/modalsSlice';
import { GalleryApp } from './GalleryApp';

const globals = globalThis as Record<string, any>;
let root: Root;
let sent: { name: string; info: any }[];

const told = (name: string) => sent.filter(entry => entry.name === name).map(({ info }) => info);

/**
 * `config` is spread last and not merged in depth: a test that gives its own `user` replaces the
 * whole default one.
 */
function start(config: object, pageInfo?: object) {
  sent = [];
  globals.brimPattern = { handlePageEvent: (_name: string, text: string) => sent.push(JSON.parse(text)) };
  const element = document.createElement('div');
  document.body.append(element);
  root = createRoot(element);
  root.render(<GalleryApp />);
  // The page offers `setup` before it says `ready`, so calling it earlier could find no such
  // method.
  return expect
    .poll(() => told('ready'))
    .toHaveLength(1)
    .then(() => {
      globals.brimPattern.setup(
        JSON.stringify({
          rte: { locale: 'en' },
          env: { client: 'web' },
          user: { userID: Math.random(), serviceHost: 'a.example' },
          ...config,
        }),
      );
      // Given as an object, while `setup` gets JSON text: the page takes both.
      if (pageInfo) globals.brimPattern.setPageInfo(pageInfo);
    });
}

beforeEach(async () => {
  localStorage.clear();
  const store = GalleryLocalStore.getStorage('brimPatterns');
  await store.setTemplateCollection({ items: [] });
  await store.setSeriesCollection({ items: [] });
});
afterEach(() => {
  globals.store?.close();
  root?.unmount();
  location.hash = '';
  vi.unstubAllGlobals();
});

/**
 * One more than the six a series shows at first, so that the last is found behind `More`.
 */
const templates = Array.from({ length: 7 }, (_, i) => ({
  templateId: i + 1,
  title: `Template ${i + 1}`,
  state: 'PRODUCTION',
  templateType: 'NOTE',
  construction: '{}',
  // The service may know badges that the page doesn't.
  badge: 'constructor',
}));
const subseries = {
  seriesId: 2,
  name: 'Work',
  order: 0,
  templates: templates.map(({ templateId }) => ({ templateId })),
};

test('a series shows its first templates, and leads to the others', async () => {
  serveCatalogue({
    series: [{ seriesId: 1, name: 'All', type: 1, order: 0, subseriesInfo: [subseries] }],
    templates,
  });
  await start({ darkmode: true, deviceType: 'foldable' });
  await expect.element(page.getByRole('button', { name: /Template 6/ })).toBeInTheDocument();
  await expect.element(page.getByRole('button', { name: /Template 7/ })).not.toBeInTheDocument();
  expect([...document.body.classList]).toEqual(expect.arrayContaining(['foldable', 'darkMode']));
  await page.getByRole('button', { name: 'More' }).click();
  await expect
    .poll(() => told('openWebview'))
    .toMatchObject([{ hash: '#/more-templates', title: 'Work', seriesId: 1, subseriesId: 2 }]);
  // A host would open another web view here. The test changes the hash in the same one and passes
  // on the information from the message.
  location.hash = '#/more-templates';
  globals.brimPattern.setPageInfo(told('openWebview')[0]);
  await expect.element(page.getByRole('button', { name: /Template 7/ })).toBeInTheDocument();
  globals.brimPattern.updateConfig({ darkmode: false });
  // Checked without polling, since the class changes within the call.
  expect(document.body.classList.contains('darkMode')).toBe(false);
});

test('new users see what the service suggests, in its order', async () => {
  serveCatalogue({ series: [], templates: [] });
  const service = globalThis.fetch;
  // Number 3 before number 1, so a list sorted by id would fail.
  const suggested = [templates[2], templates[0]];
  // Answers the one address itself and hands other requests to `service`, the fetch in place
  // before the stub.
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    address.endsWith('GetRecommendTemplates')
      ? Promise.resolve(
          framed(bytesOf('GetRecommendTemplatesReply', { templates: JSON.stringify(suggested) })),
        )
      : service(address, init),
  );
  await start({ templates: { nux: true } });
  await expect.element(page.getByText('Template 3')).toBeVisible();
  expect(
    page
      .getByRole('listitem')
      .elements()
      .map(item => item.textContent),
  ).toEqual(['Template 3Try it', 'Template 1Try it']);
  await page.getByRole('button', { name: 'Skip' }).click();
  expect(told('closeTemplate')).toHaveLength(1);
  expect(told('analytics').map(({ label }) => label)).toEqual(['show_nux_templates', 'click_jump_btn']);
});

test('a configuration that can’t be read changes nothing', async () => {
  serveCatalogue({ series: [], templates: [] });
  await start({});
  const { store } = globals;
  // An accepted configuration makes a new store, so the same object afterwards shows that none of
  // these was accepted.
  for (const argument of ['', null, 'null', '{']) globals.brimPattern.setup(argument);
  expect(globals.store).toBe(store);
});

test('an app that has no token may send null for it', async () => {
  serveCatalogue({ series: [], templates: [] });
  const service = globalThis.fetch;
  // A set, since the number of requests isn't fixed. A request without the header would add null
  // as an entry of its own.
  const tokens = new Set<string | null>();
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    tokens.add(new Headers(init.headers).get('auth'));
    return service(address, init);
  });
  await start({ user: { userID: Math.random(), serviceHost: 'a.example', authToken: null } });
  await expect.poll(() => [...tokens]).toEqual(['']);
});

test('the same message twice in a moment is shown once', () => {
  const messages = () => galleryState.getState().message.messages;
  // The second A repeats the message just before it. The last one follows B and is shown again.
  for (const text of ['A', 'A', 'B', 'A']) addMessage({ level: 'MessageLevel_ERROR', message: text });
  expect(messages().map(({ message }) => message)).toEqual(['A', 'B', 'A']);
  for (const message of messages()) removeMessage(message);
  expect(messages()).toEqual([]);
});

test('a modal stays while it loads and closes, and beside a global one', () => {
  const data = { templateId: 1 };
  // Feeds the actions to the slice one after another, starting from an open template preview,
  // without touching the page's store.
  const after = (...actions: [type: string, data?: object][]) =>
    actions.reduce(
      (state, [type, given]) => modalsSlice(state, { type, data: given }),
      modalsSlice(undefined, { type: Modal.templatePreview, data }),
    );
  const open = { activeModal: Modal.templatePreview, modalData: data };
  expect(after([Modal.loading], [Modal.isClosing])).toMatchObject({
    ...open,
    isModalLoading: true,
    isModalClosing: true,
  });
  expect(after([Modal.loading], [Modal.none])).toMatchObject({
    activeModal: Modal.none,
    modalData: null,
    isModalLoading: false,
  });
  // Global modals are kept in a list of their own, so closing one names it and leaves the preview
  // open.
  const more: [string, object] = [Modal.morePage, { global: true }];
  expect(after(more)).toMatchObject({ ...open, globalModal: [Modal.morePage] });
  expect(after(more, [Modal.none, { global: true, modal: Modal.morePage }])).toMatchObject({
    ...open,
    globalModal: [],
  });
});

// From 10,000 on the count is given in 万, tens of thousands, to one decimal: 12,345 is 1.2345万 and
// reads 1.2万.
test.each([
  [undefined, '0人已使用'],
  [9999, '9999人已使用'],
  [10_000, '1万人已使用'],
  [12_345, '1.2万人已使用'],
])('%s uses read %s', (count, text) => {
  // The locale carries a script suffix and must still lead to the Chinese texts.
  galleryL10n.setLocale('zh_CN_#Hans');
  expect(usageCountText(count)).toBe(text);
});
