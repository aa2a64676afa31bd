/*
 * Tests the gallery as a user meets it on a phone and in a desktop window, from browsing and
 * searching to previewing and applying a template. A page helper opens the gallery with a given
 * configuration and records both the messages to the host and the requests to the service, which
 * the tests poll. Many cases hinge on timing: they hold back a response with a promise, let a
 * request fail, or go offline, and then check what the page shows meanwhile and afterwards. Routes
 * added by a test take precedence over earlier ones and can pass a request on to them.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser.ts';
import { answer, GalleryPage, service } from './galleryPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterEach(async () => {
  // Closing contexts also closes their pages, so a test that fails halfway leaves nothing open for
  // the next one.
  for (const context of browser.contexts()) await context.close();
});
afterAll(() => browser.close());

const plan = { templateId: 102, title: 'Project plan', templateType: 'NOTE' };
const handbook = { templateId: 110, title: 'Team handbook', templateType: 'SPACE' };
const android = { env: { client: 'android' } };

const editorOf = ({ page }: GalleryPage) => page.frameLocator('iframe');
/**
 * Finds the list item by the heading within it, so buttons and text can then be looked up inside
 * that one card.
 */
const cardOf = ({ page }: GalleryPage, title: string) =>
  page.getByRole('listitem').filter({ has: page.getByRole('heading', { name: title }) });

/**
 * Waits for the message and insists on exactly one, so applying twice by mistake is caught. The
 * template is returned as JSON text to make searching it easy.
 */
async function applied(gallery: GalleryPage) {
  await expect.poll(() => gallery.told('applyTemplate')).toHaveLength(1);
  const [{ type, template }] = await gallery.told('applyTemplate');
  return { type, text: JSON.stringify(template) };
}

/** Two taps in one turn of the page, however busy the machine. */
const doubleTap = (element: HTMLElement | SVGElement) => {
  // Both clicks run inside a single evaluate call, so no other task of the page can come between
  // them.
  for (const _ of [1, 2]) (element as HTMLElement).click();
};

test('on a phone a burst of taps opens one view and counts once', async () => {
  const gallery = await GalleryPage.open(browser, { device: 'phone', config: android });
  const views = () => gallery.told('openWebview');
  await gallery.button('Life').evaluate(doubleTap);
  // Each view is awaited before the next burst, so the expected order of messages below is fixed.
  await expect.poll(views).toHaveLength(1);
  await gallery.button('More').nth(1).evaluate(doubleTap);
  await expect.poll(views).toHaveLength(2);
  await gallery.button(/Project plan/).evaluate(doubleTap);
  await expect.poll(() => gallery.requests('IncrementTemplateUsageCount')).toHaveLength(1);
  // The first message is left out. Messages that open a view are shown by their hash, the others
  // by their action, so a second tap that got through would appear as a repeated entry.
  expect((await gallery.sent()).slice(1).map(({ info }) => info.hash ?? info.action)).toEqual([
    '#/subseries',
    'click_button_primary_classification',
    'show_series',
    'click_button_secondary_classification_more',
    '#/more-templates',
    '#/preview',
  ]);
});

test('on a phone banners go on by themselves, a search moves nothing, and the user can refresh', async () => {
  const gallery = await GalleryPage.open(browser, { device: 'phone' });
  const { page } = gallery;
  // Nothing has been tapped yet, so the second banner can become current only by the page's own
  // timing.
  await expect.poll(() => gallery.button('Go to banner 2').getAttribute('aria-current')).toBe('true');
  const tabs = await page.getByRole('tablist').boundingBox();
  await gallery.button('Search templates').tap();
  await page.keyboard.type('check');
  await gallery.button(/Checklist/).waitFor();
  // Compares the position and size of the tabs before and during the search; a layout shift of any
  // size fails.
  expect(await page.getByRole('tablist').boundingBox()).toEqual(tabs);
  await page.keyboard.type('x');
  await gallery.button('Clear search').tap();
  await gallery.button('Cancel').tap();
  await gallery.button('Refresh').tap();
  // One request came with opening the page, the second comes from Refresh.
  await expect.poll(() => gallery.requests('GetAllSeriesV2')).toHaveLength(2);
});

test('a card opens its preview over the page, and its menu applies it', async () => {
  const gallery = await GalleryPage.open(browser);
  const { page } = gallery;
  await page.getByRole('tab', { name: 'Whole notebooks' }).click();
  // In a wide window a card lies beside the preview.
  await page.setViewportSize({ width: 1900, height: 800 });
  await cardOf(gallery, 'Journey').getByText('Plan it').dblclick({ delay: 50 });
  const editor = editorOf(gallery);
  await editor.getByRole('heading', { name: 'Tent' }).waitFor();
  // Changing to another template within the open preview must replace the editor's content, hence
  // the wait for a heading of the new note.
  await gallery.button('Travel diary').click();
  await editor.getByRole('heading', { name: 'What we ate' }).waitFor();
  expect(await editor.locator('[contenteditable="true"]').count()).toBe(0);
  await gallery.button('Share').click();
  // The shared address names the template, 109, and the note within it, so it has to follow the
  // change made above.
  expect(await gallery.told('shareTemplate')).toMatchObject([
    { title: 'Travel diary', url: 'https://static.notes.example/template-share/public/109?noteid=sample-9' },
  ]);
  await page.keyboard.press('Escape');
  await cardOf(gallery, 'Journey').getByRole('button', { name: 'Ways to use it' }).click();
  expect(await page.getByRole('menuitem').allTextContents()).toEqual(['Save as space', 'Save as notebook']);
  await page.getByRole('menuitem', { name: 'Save as notebook' }).click();
  const { type, text } = await applied(gallery);
  expect(type).toBe('NOTEBOOK');
  // The template was turned into JSON, which escapes its quotation marks, hence the backslashes in
  // the expected text.
  expect(text).toContain('<data encoding=\\"base64\\">iVBOR');
  // Applying from the card's menu closes the menu and opens no view.
  expect([await page.getByRole('menu').count(), await gallery.told('openWebview')]).toEqual([0, []]);
});

test('a template whose note the service refuses gives the page back without a message', async () => {
  const gallery = await GalleryPage.open(browser);
  const { page } = gallery;
  // With the clock under the test's control, a second can pass at once further down.
  await page.clock.install();
  await page.getByRole('tab', { name: 'Whole notebooks' }).click();
  await cardOf(gallery, 'Journey').getByRole('button', { name: 'Ways to use it' }).click();
  const overlay = page.getByText('Applying the template');
  // The refusal waits until the overlay is showing. Otherwise the overlay could come and go
  // unseen, and the wait for it to disappear would prove nothing.
  await page.route(`${service}/**`, async route => {
    await overlay.waitFor();
    await answer(route, null);
  });
  // Listening starts before the click, so that a quick response is not missed.
  const refused = page.waitForResponse(response => response.status() === 404);
  await page.getByRole('menuitem', { name: 'Save as notebook' }).click();
  await refused;
  await overlay.waitFor({ state: 'detached' });
  // Lets timers of up to a second run out, so a message that comes with a delay would be caught
  // too.
  await page.clock.runFor(1000);
  expect(await page.getByRole('alert').textContent()).toBe('');
  expect(await gallery.told('applyTemplate')).toEqual([]);
});

// After the name come the configuration, whether frames get a host object as well, and whether the
// gallery is served rather than opened as a file.
test.each([
  ['a file', {}, false, false],
  ['a file, with the host’s object in frames too', {}, true, false],
  ['the address of an Android app', android, false, false],
  ['an Android app that serves the gallery too, with its object in frames', android, true, true],
])(
  'a closed preview is empty until the next template has come: %s',
  async (_, config, isInFrames, isServed) => {
    // The resolver is taken out of the promise, so the test itself decides when the held note
    // arrives.
    let release = () => {};
    const held = new Promise<void>(resolve => {
      release = resolve;
    });
    const gallery = await GalleryPage.open(browser, {
      address: '#/preview',
      isServed,
      config,
      async before(page) {
        // Each frame gets its own array, and the one read below belongs to the top page, so it
        // holds what the editor's frame posted to it.
        await page.addInitScript(() => {
          const heard: string[] = [];
          Object.assign(window, { heard });
          addEventListener('message', ({ data }) => heard.push(data.name));
        });
        // Init scripts reach the iframe too, so here the editor finds a host object where it would
        // otherwise have none.
        if (isInFrames)
          await page.addInitScript(() => Object.assign(window, { Corvanta: { handlePageEvent() {} } }));
        // Note 10 is held until release is called, then passed on to the handler registered
        // earlier.
        await page.route(`${service}/**/notes/10`, route => held.then(() => route.fallback()));
      },
    });
    const { page } = gallery;
    const editor = editorOf(gallery);
    await gallery.call('setPageInfo', plan);
    await editor.getByRole('heading', { name: 'Questions' }).waitFor();
    const picture = editor.locator('vq-note img').first();
    // A natural width means that the picture has loaded and been decoded, not merely that the
    // element exists.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(480);
    await expect.poll(() => page.evaluate('heard')).toContain('setupDone');
    await expect.poll(() => page.getByRole('progressbar').count()).toBe(0);
    // The object itself is compared, so both rows that pass the shared android constant expect the
    // Android editor page.
    expect(await page.locator('iframe').getAttribute('src')).toContain(
      config === android ? '/access_wj_local/kordo-android.html' : '/kordo-web.html',
    );
    await gallery.call('webviewClosed');
    await gallery.call('setPageInfo', handbook);
    // The handbook's note is still held at this point. The editor must show neither the old
    // template's text nor its title while it waits.
    await expect.poll(() => editor.locator('body').innerText()).not.toMatch(/Questions|Project plan|object/);
    // A dash stands in for the number until the handbook has come; after release it reads "2
    // notebooks".
    await page.getByText('- notebooks').waitFor();
    release();
    await editor.getByRole('heading', { name: 'Who we are' }).waitFor();
    await page.getByText('2 notebooks').waitFor();
    await gallery.button('How we work').click();
    await gallery.button('Meetings').waitFor({ state: 'hidden' });
  },
);

test('the document library is read page by page, and not while the device is offline', async () => {
  const gallery = await GalleryPage.open(browser);
  const { page } = gallery;
  await gallery.button('Library').click();
  await expect.poll(() => gallery.button('Open').count()).toBe(20);
  await gallery.button('Open').first().click();
  // The last two messages belong to the click: first the usage record with its label, then the
  // request to open the document.
  expect((await gallery.sent()).slice(-2)).toMatchObject([
    { info: { action: 'show_public_templates_templates', label: 'wenku-0' } },
    { name: 'baiduDocUrl' },
  ]);
  await expect
    .poll(async () => {
      // Scrolling is repeated with each poll, because the list grows as its end is reached and one
      // turn of the wheel may not get there.
      await page.mouse.wheel(0, 5000);
      return page.getByText('That’s all').count();
    })
    .toBe(1);
  // The end is reached at 50 documents, up from the first 20.
  expect(await gallery.button('Open').count()).toBe(50);
  await page.context().setOffline(true);
  await page.getByText('You’re offline').waitFor();
  // Going offline also takes away the documents that were already listed.
  expect(await gallery.button('Open').count()).toBe(0);
});

test('a new user previews a suggestion and takes it, pictures and all', async () => {
  const config = { templates: { nux: true }, user: { accountType: 'basic' }, rte: { locale: 'zh_CN' } };
  const gallery = await GalleryPage.open(browser, { device: 'phone', config });
  await gallery.page.getByRole('heading', { name: '免费帐户热门精选模板' }).waitFor();
  await gallery.button(/Journey/).tap();
  await editorOf(gallery).getByRole('heading', { name: 'Tent' }).waitFor();
  await gallery.button('使用').tap();
  await gallery.button('存为空间').tap();
  const { type, text } = await applied(gallery);
  // The expected type follows the choice in the sheet, and the second value shows that picture
  // data travelled with the template.
  expect([type, text.includes('iVBOR')]).toEqual(['SPACE', true]);
  // The suggestions do without the gallery's catalogue, so its series are never requested here.
  expect(gallery.requests('GetAllSeriesV2')).toEqual([]);
});

test('one note comes of a template, whatever is tapped while it is being applied', async () => {
  const gallery = await GalleryPage.open(browser, { device: 'phone', config: { templates: { nux: true } } });
  const { page } = gallery;
  let release = () => {};
  const held = new Promise<void>(resolve => {
    release = resolve;
  });
  // Holding the template's resources keeps the applying stage open for as long as the taps below
  // need.
  await page.route(`${service}/**/resources/*`, route => held.then(() => route.fallback()));
  await gallery.button(/Project plan/).tap();
  await editorOf(gallery).getByRole('heading', { name: 'Questions' }).waitFor();
  await gallery.button('Use').tap();
  await gallery.button('Save as note').tap();
  await page.getByText('Applying the template').waitFor();
  // The taps and the Escape key try to leave or start again while the overlay is up; none of them
  // may have an effect.
  await page.touchscreen.tap(360, 28);
  await page.touchscreen.tap(20, 28);
  await page.keyboard.press('Escape');
  // The sheet that offered it takes a moment to leave.
  await expect.poll(() => gallery.button('Save as note').isVisible()).toBe(false);
  release();
  await applied(gallery);
  // The preview is still there, so the taps did not close it while the template was being applied.
  expect(await page.getByRole('dialog', { name: 'Project plan' }).count()).toBe(1);

  // The host has shown the note, and the user comes back for another.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await page.getByText('Applying the template').waitFor({ state: 'detached' });
  // Replaced by a promise that never settles, so if the overlay goes away, it was the events below
  // that removed it and not a finished job.
  await page.evaluate('store.applyTemplate = () => new Promise(() => {})');
  await gallery.button('Use').tap();
  await gallery.button('Save as note').tap();
  await page.getByText('Applying the template').waitFor();
  // A look at another app ends nothing that is still under way.
  await page.evaluate(async () => {
    dispatchEvent(new Event('focus'));
    document.dispatchEvent(new Event('visibilitychange'));
    // Gives handlers a moment to act, since a check made at once could pass before the overlay was
    // taken away.
    await new Promise(resolve => setTimeout(resolve, 50));
  });
  expect(await page.getByText('Applying the template').isVisible()).toBe(true);
});

test('a catalogue that fails can be asked for again', async () => {
  // Kept in a constant because unroute has to be given the same pattern to lift the failure.
  const fail = `${service}/**/GetBanners`;
  // The route is set up before the page loads, so the very first request for banners fails.
  const before = (page: GalleryPage['page']) => page.route(fail, route => answer(route, null));
  const gallery = await GalleryPage.open(browser, { before, config: { rte: { locale: 'de' } } });
  await gallery.page.getByText('Try again').waitFor();
  await gallery.page.unroute(fail);
  await gallery.page.getByText('Try again').click();
  await cardOf(gallery, 'Memo').waitFor();
  // The configured locale "de" leaves the page in English.
  expect(await gallery.page.locator('html').getAttribute('lang')).toBe('en');
});

test('pictures that couldn’t be had come once the device is connected', async () => {
  const pictures = `${service}/**/{thumbnails,banners,icons}/**`;
  const refused: string[] = [];
  // Records each refused address, which lets the test wait until thumbnails have really been asked
  // for.
  const before = (page: GalleryPage['page']) =>
    page.route(pictures, route => {
      refused.push(route.request().url());
      return route.abort();
    });
  const { page } = await GalleryPage.open(browser, { before });
  await expect.poll(() => refused.join()).toContain('/thumbnails/');
  // Images that failed are taken out of the page rather than left broken.
  await expect.poll(() => page.locator('img[src*="/thumbnails/"]').count()).toBe(0);
  await page.context().setOffline(true);
  // The block is lifted while the device is offline, so the pictures can come back only after the
  // connection does.
  await page.unroute(pictures);
  await page.context().setOffline(false);
  // All three kinds are checked, as each has to be asked for anew; a natural width above zero
  // shows that the picture arrived.
  for (const kind of ['thumbnails', 'banners', 'icons'])
    await expect
      .poll(() =>
        page
          .locator(`img[src*="/${kind}/"]`)
          .first()
          .evaluate((image: HTMLImageElement) => image.naturalWidth),
      )
      .toBeGreaterThan(0);
});

// Each row gives the link, the tab remembered from last time, the tab expected and the views
// expected. In the last row the tab named in the link wins over the remembered one; in the second,
// subseries 31 opens a view with series 3 selected.
test.each([
  ['?templateId=9999', 'my-templates', 'Gallery', []],
  ['?tab=team-templates&subseriesId=31', 'my-templates', 'Gallery', [{ currentSelectedSeriesId: 3 }]],
  ['?tab=my-templates&templateId=102', 'scene-templates', 'My templates', []],
])('the link %s, after the tab %s, shows %s', async (address, remembered, tab, views) => {
  const gallery = await GalleryPage.open(browser, {
    address,
    // Written before the page's own scripts run, so they find the remembered tab when they start.
    before: page => page.addInitScript(last => localStorage.setItem('lastActiveNav', last), remembered),
  });
  await gallery.page.getByRole('tab', { name: tab, selected: true }).waitFor();
  expect(await gallery.told('openWebview')).toMatchObject(views);
});

test.each(['templatemanager.js', 'views.js'])(
  'own templates can be tried again when %s failed',
  async file => {
    const gallery = await GalleryPage.open(browser);
    const { page } = gallery;
    // Fails the first request for the script and then steps aside, so the second attempt loads it.
    await page.route(`**/${file}`, route => route.abort(), { times: 1 });
    await page.getByRole('tab', { name: 'My templates' }).click();
    await page.getByText('Try again').click();
    await gallery.button(/Weekly plan/).waitFor();
  },
);

test('the user’s own templates follow the search, the keys and the user', async () => {
  const gallery = await GalleryPage.open(browser);
  const { page } = gallery;
  const viewport = () => page.locator('meta[name="viewport"]').getAttribute('content');
  // Taken before the user's own templates are opened, to show later that opening them leaves the
  // page's viewport setting alone.
  const own = await viewport();
  // The search is entered before the tab is opened, so the list has to pick up a word that is
  // already there.
  await page.getByRole('textbox').fill('weekly');
  await page.getByRole('tab', { name: 'My templates' }).click();
  await gallery.button(/Weekly plan/).press('Enter');
  await page.getByText('Rename template…').waitFor();
  // Enter on a card opens its menu and applies nothing yet.
  expect(await gallery.told('applyPersonalTemplate')).toEqual([]);
  await page.getByText('Apply template').click();
  await expect.poll(() => gallery.told('applyPersonalTemplate')).toHaveLength(1);
  expect([await gallery.button(/Meeting notes/).count(), await viewport()]).toEqual([0, own]);

  // Only requests carrying the second user's token get this list; the others go on to the usual
  // service.
  await page.route(`${service}/third/template/metadata/*`, route =>
    route.request().headers()['x-vq-template'].includes('second')
      ? answer(
          route,
          '[{"guid":"b","description":"Weekly shopping","created_by_id":2},{"guid":"c","description":"Other"}]',
        )
      : route.fallback(),
  );
  await gallery.setup({ user: { userID: 2, authToken: 'second' } });
  await gallery.button('Weekly shopping').waitFor();
  // The first user's card is gone, and "Other" is missing because the search for "weekly" still
  // holds.
  expect([await gallery.button(/Weekly plan|Other/).count(), await viewport()]).toEqual([0, own]);
  await gallery.button('Weekly shopping').press('Enter');
  await page.getByText('Rename template…').click();
  const title = page.getByRole('dialog').getByRole('textbox');
  await title.fill('Shopping');
  // The token changes while the rename dialog is open with text typed in it.
  await gallery.setup({ user: { userID: 2, authToken: 'third' } }, 'updateConfig');
  // Waits until the list has been requested with the new token, so the check below comes after the
  // change has taken hold and shows that the typed title survived it.
  await expect
    .poll(() => gallery.requests('/metadata/').at(-1)?.headers()['x-vq-template'])
    .toContain('third');
  expect(await title.inputValue()).toBe('Shopping');
});
