import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { usageCountText } from '../pages/cards/usageCountText';
import { GalleryLocalStore } from '../store/catalogue/GalleryLocalStore';
import { bytesOf, framed, serveCatalogue } from '../store/service/catalogueService.fixture';
import { GalleryApp } from './GalleryApp';
import { galleryL10n } from './galleryL10n';
import { addMessage, galleryState, removeMessage } from './galleryState';

const globals = globalThis as Record<string, any>;
let root: Root;
let sent: { name: string; info: any }[];

const told = (name: string) => sent.filter(entry => entry.name === name).map(({ info }) => info);

function start(config: object, pageInfo?: object) {
  sent = [];
  globals.brimPattern = { handlePageEvent: (_name: string, text: string) => sent.push(JSON.parse(text)) };
  const element = document.createElement('div');
  document.body.append(element);
  root = createRoot(element);
  root.render(<GalleryApp />);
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
  globals.store?.deactivateSync();
  root?.unmount();
  location.hash = '';
  vi.unstubAllGlobals();
});

const templates = Array.from({ length: 7 }, (_, i) => ({
  templateId: i + 1,
  title: `Template ${i + 1}`,
  state: 'PRODUCTION',
  templateType: 'NOTE',
  construction: '{}',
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
  location.hash = '#/more-templates';
  globals.brimPattern.setPageInfo(told('openWebview')[0]);
  await expect.element(page.getByRole('button', { name: /Template 7/ })).toBeInTheDocument();
  globals.brimPattern.updateConfig({ darkmode: false });
  expect(document.body.classList.contains('darkMode')).toBe(false);
});

test('documents of the library are fetched as the list is read', async () => {
  const documents = { ...subseries, templates: [] };
  serveCatalogue({
    series: [{ seriesId: 5, name: 'Library', type: 2, order: 0, subseriesInfo: [documents] }],
    templates: [],
  });
  const service = globalThis.fetch;
  const pages: string[] = [];
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    if (!address.includes('baidulibrary')) return service(address, init);
    const pn = new URL(address).searchParams.get('pn')!;
    pages.push(pn);
    const list = Number(pn) < 2 ? [{ docId: pn, title: `Document ${pn}`, url: `https://docs/${pn}` }] : [];
    return Promise.resolve(new Response(JSON.stringify({ data: { list } })));
  });
  location.hash = '#/subseries';
  await start({}, { currentSelectedSeriesId: 5 });
  await page.getByRole('button', { name: 'Document 1' }).click();
  expect(told('baiduDocUrl')).toEqual([{ url: 'https://docs/1' }]);
  await expect.element(page.getByText('That’s all')).toBeVisible();
  expect(pages).toEqual(['0', '1', '2', '3']);
});

test('new users see what the service suggests, in its order', async () => {
  serveCatalogue({ series: [], templates: [] });
  const service = globalThis.fetch;
  const suggested = [templates[2], templates[0]];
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
  for (const argument of ['', null, 'null', '{']) globals.brimPattern.setup(argument);
  expect(globals.store).toBe(store);
});

test('the same message twice in a moment is shown once', () => {
  const messages = () => galleryState.getState().message.messages;
  for (const text of ['A', 'A', 'B', 'A']) addMessage('MessageLevel_ERROR', text);
  expect(messages().map(({ message }) => message)).toEqual(['A', 'B', 'A']);
  for (const message of messages()) removeMessage(message);
  expect(messages()).toEqual([]);
});

test.each([
  [undefined, '0人已使用'],
  [9999, '9999人已使用'],
  [10_000, '1万人已使用'],
  [12_345, '1.2万人已使用'],
])('%s uses read %s', (count, text) => {
  galleryL10n.setLocale('zh_CN');
  expect(usageCountText(count)).toBe(text);
});
