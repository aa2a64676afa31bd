/*
 * Checks how the editors save notes as templates and apply them, against a faked service whose
 * answers can be held back. A test opens an editor, adds the service's routes, shows a note and
 * then runs commands as the host would; the dialogs and toasts are read from the page or, where
 * the host draws them itself, from the notifications. Routes that hold requests are added after
 * the service's own, because Playwright asks the latest first and they pass requests on by falling
 * back. Two tests leave the editors' usual path: one runs a copied build folder, the other sends
 * window messages. The browser is shared, and each test closes its page.
 */
import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { DravoShellPage, lines } from '../dravo/dravoShellPage.ts';
import { EditorPage, launch } from '../kordo/editorPage';
import { serveTemplates, service } from './galleryPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const markup = '<vq-note><div>Pack the tent</div></vq-note>';

/**
 * The routes have to stand before the editor is initialised with the service's address. The
 * service is given the same markup that is shown, so a template made from the note carries its
 * text.
 */
async function openNote(platform = {}, routesFiles = false) {
  const editor = await EditorPage.open(browser);
  await serveTemplates(editor.page, markup);
  // Local files are routed only for a page that is loaded after the first route.
  if (routesFiles) await editor.page.reload();
  await editor.initialize({
    platform,
    templates: { url: service },
    user: { authToken: 'token' },
  });
  await editor.setup(markup);
  return editor;
}

test('a note is saved as a template, and the next note begins with it', async () => {
  const editor = await openNote();
  const { page } = editor;
  await editor.call('execCommand', 'createtemplate', { title: 'Journey' });
  const dialog = page.getByRole('dialog', { name: 'Save as template' });
  await dialog.getByRole('textbox').fill('Camping');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Template created from note').waitFor();
  expect(await dialog.count()).toBe(0);

  const list = await page.evaluate<{ guid: string; description: string }[]>('TM.query("template-list", {})');
  const { guid } = list.find(({ description }) => description === 'Camping')!;
  // Another note is opened first, so that the template's text can't be mistaken for what was there
  // already.
  await editor.setup('<vq-note><div>Another note</div></vq-note>', { guid: 'n2' });
  await editor.call('execCommand', 'applytemplate', { guid });
  await page.getByText('Note created from template').waitFor();
  expect(await editor.content()).toContain('Pack the tent');
  await page.getByRole('button', { name: 'Undo' }).last().click();
  expect(await editor.content()).toContain('Another note');
  await page.close();
});

test('a template that can’t be had leaves the note as it is', async () => {
  const editor = await openNote();
  await editor.call('execCommand', 'applytemplate', { guid: 'unknown' });
  // The message is awaited before the text is compared. Otherwise the check could pass before the
  // answer had come.
  await editor.page.getByText('This template is not currently available').waitFor();
  expect(await editor.content()).toContain('Pack the tent');
  await editor.page.close();
});

test('a host that has dialogs of its own shows them', async () => {
  const editor = await openNote({ formDialog: '2', actionNotification: '1' });
  await editor.call('execCommand', 'createtemplate', { title: 'Journey' });
  await expect.poll(() => editor.notifications('showFormDialog')).toHaveLength(1);
  const [{ correlationId, formElements }] = await editor.notifications('showFormDialog');
  expect(formElements[0]).toMatchObject({ id: 'title', initialValue: 'Journey' });
  // The id from the notification ties this answer to the dialog that asked.
  await editor.call('execCommand', 'resolveFormDialog', {
    correlationId,
    result: 'submitted',
    values: { title: { value: 'Camping' } },
  });
  const toasts = async () =>
    (await editor.notifications('showActionNotification')).map(({ messageText }) => messageText);
  // The whole list is compared, so a missing, doubled or swapped toast fails.
  await expect.poll(toasts).toEqual(['Creating template…', 'Template created from note']);
  expect(await editor.page.evaluate('TM.getComponentManager("templatemanager")')).toBe(undefined);
  await editor.page.close();
});

test('a dialog that couldn’t be fetched comes at the next try, and outlives selecting its title', async () => {
  const editor = await openNote({}, true);
  const { page } = editor;
  // Only the first fetch is aborted. The second try goes on to the file itself, which is why the
  // note is opened with its local files routed.
  await page.route('**/views.js', route => route.abort(), { times: 1 });
  // Listening starts before the command, as the failure could otherwise pass unheard.
  const failure = page.waitForEvent('requestfailed', request => request.url().endsWith('/views.js'));
  await editor.call('execCommand', 'createtemplate', { title: 'Journey' });
  await failure;
  // The second try waits until the failed script element is gone, so that it can't meet the
  // remains of the first.
  await page.waitForFunction(() => !document.querySelector('script[src$="views.js"]'));
  await editor.call('execCommand', 'createtemplate', { title: 'Journey' });
  const dialog = page.getByRole('dialog');
  // The button goes down in the text field and comes up at (2, 2), outside the dialog, as happens
  // when one selects a title with a sweep. That must not count as a click outside; the plain click
  // that follows at the same point must.
  await dialog.getByRole('textbox').hover();
  await page.mouse.down();
  await page.mouse.move(2, 2, { steps: 3 });
  await page.mouse.up();
  expect(await dialog.count()).toBe(1);
  await page.mouse.click(2, 2);
  await dialog.waitFor({ state: 'detached' });
  await page.close();
});

test('the manager draws from a copy of its folder alone, in a frame of a file', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'manager-'));
  // Registered at once, so the folder goes even if a later step throws.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const built = path.resolve(process.env.DIST ?? 'dist', 'brimPattern/template-manager');
  cpSync(built, path.join(folder, 'copy'), { recursive: true });
  // The query holds a slash on purpose: cutting the address at its last slash would give
  // "copy/templatemanager.js?v=1/" as the folder instead of "copy/".
  writeFileSync(
    path.join(folder, 'frame.html'),
    '<script defer src="copy/templatemanager.js?v=1/2"></script>',
  );
  // The page waits for the first message from its frame and answers that one with the settings.
  // The arguments travel as a JSON array inside a string, so the outer message has one level of
  // JSON within it.
  writeFileSync(
    path.join(folder, 'page.html'),
    `<iframe src="frame.html"></iframe><script>
      const config = ${JSON.stringify({
        defaultApp: 'templatemanager',
        templates: { enabled: true, embedded: true, url: service },
        user: { userID: 1 },
        note: {},
      })};
      const setup = () => frames[0].postMessage({ name: 'setup', opt: JSON.stringify([config]) }, '*');
      addEventListener('message', setup, { once: true });
    </script>`,
  );
  const page = await browser.newPage();
  await serveTemplates(page);
  await page.goto(pathToFileURL(path.join(folder, 'page.html')).href);
  await page.frameLocator('iframe').getByText('Weekly plan').waitFor();
  await page.close();
});

/** Holds every creation until the test lets them go; answers with what each says. */
async function holdCreations(page: Page) {
  const told: object[] = [];
  // The function given to a promise runs at once, so this placeholder has been replaced by the
  // real resolver before the object is returned.
  let release = () => {};
  const held = new Promise<void>(resolve => {
    release = resolve;
  });
  // The star covers one path segment, so requests for a template's content pass by. What is asked
  // is noted before the wait, which lets a test count requests that are still under way. Once
  // released, the promise stays resolved and later creations aren't held.
  await page.route(`${service}/third/template/*`, async route => {
    told.push(route.request().postDataJSON());
    await held;
    await route.fallback();
  });
  return { told, release };
}

const team = { userID: 1, authToken: 'token', businessID: 4, businessAuthToken: 'team' };
/**
 * Gives both editors the same three handles, so that one test body can drive either. Kordo gets
 * its user and service once, when it is initialised, whereas Dravo gets them again with each note
 * that is shown.
 */
const editors = {
  async Kordo() {
    const editor = await EditorPage.open(browser);
    await editor.initialize({ templates: { url: service }, user: team });
    return {
      page: editor.page,
      show: (guid: string) => editor.setup(markup, { guid, title: `Note ${guid}` }),
      exec: (name: string, value: unknown) => editor.call('execCommand', name, value),
    };
  },
  async Dravo() {
    const editor = await DravoShellPage.open(browser);
    // The app's script always locks the page's app.
    const config = { user: team, templates: { enabled: true, url: service }, lockDefaultApp: true };
    return {
      page: editor.page,
      show: (guid: string) =>
        editor.show(lines('Text'), { ...config, note: { guid, title: `Note ${guid}` } }),
      exec: (name: string, value: unknown) => editor.exec(name, value),
    };
  },
};

test.each(['Kordo', 'Dravo'] as const)('%s saves each note once, however slow the service', async name => {
  const { page, show, exec } = await editors[name]();
  const save = () => exec('createtemplate', {});
  await serveTemplates(page, markup);
  const { told, release } = await holdCreations(page);
  // The page's viewport is compared before and after saving, since a dialog must not leave it
  // changed.
  const viewport = () => page.locator('meta[name="viewport"]').getAttribute('content');
  const dialog = page.getByRole('dialog');
  await show('n1');
  const own = await viewport();
  // What draws the dialog isn't fetched for a note that needs none.
  expect(await page.evaluate('TM.getComponentManager("templatemanager")')).toBe(undefined);
  await save();
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => told).toHaveLength(1);
  expect(await viewport()).toBe(own);

  // The first creation is still held while the dialog opens again. Showing another note has to
  // close it without sending anything.
  await save();
  await dialog.waitFor();
  // A new note learns its guid when it is first saved.
  await show('');
  // The result is compared as text, so a boolean and the string "true" both pass.
  expect(String(await exec('setnoteguid', { guid: 'n2' }))).toBe('true');
  expect(await dialog.count()).toBe(0);
  await save();
  await dialog.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Creating team template…').last().waitFor();
  release();
  await page.getByText('Team template created from note').waitFor();
  // An array must match in length, too, so exactly two creations were sent. The second note's
  // title was "Note " with nothing behind the blank, and its template is called "Note".
  expect(told).toMatchObject([
    { noteGUID: 'n1', templateDescription: 'Note n1', businessAuth: 'team' },
    { noteGUID: 'n2', templateDescription: 'Note' },
  ]);
  await page.close();
});

test.each([
  ['Kordo', 'Escape'],
  ['Kordo', 'Enter'],
  ['Dravo', 'Escape'],
  ['Dravo', 'Enter'],
] as const)('in %s the writer goes on at the caret when %s has closed the dialog', async (name, key) => {
  const { page, show, exec } = await editors[name]();
  await serveTemplates(page, markup);
  await show('n1');
  // Kordo shows the shared markup, while Dravo is given a line of its own.
  const text = name === 'Kordo' ? 'Pack the tent' : 'Text';
  await page.getByText(text, { exact: true }).click();
  await page.keyboard.press('End');
  // The first letter proves that the caret stands at the end before the dialog opens. The "!" must
  // land right behind it, with no click in between.
  await page.keyboard.type('s');
  await page.getByText(`${text}s`).waitFor();
  await exec('createtemplate', {});
  await page.getByRole('dialog').getByRole('textbox').press(key);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.type('!');
  await page.getByText(`${text}s!`).waitFor();
  await page.close();
});

test.each(['Kordo', 'Dravo'] as const)(
  'in %s a slow template comes into the note that is open',
  async name => {
    const { page, show, exec } = await editors[name]();
    await serveTemplates(page);
    // The digit leads the id: 1 gives "10000000-0000-4000-8000-000000000000". Three ids make three
    // requests that can be told apart.
    const guids = [1, 0, 2].map(i => `${i}0000000-0000-4000-8000-000000000000`);
    const releases: (() => void)[] = [];
    // Each request adds its own resolver, so releases[0] frees the first that was asked,
    // releases[1] the second.
    await page.route(`${service}/third/template/content/*`, async route => {
      await new Promise<void>(resolve => releases.push(resolve));
      await route.fallback();
    });
    await show('n1');
    await exec('applytemplate', { guid: guids[0] });
    await expect.poll(() => releases).toHaveLength(1);
    await show('n2');
    // The same template is wanted again, now in the second note, while its first request is still
    // held. The count reaches only 2 after a different template is asked for below, so this call
    // shares the request that is under way.
    await exec('applytemplate', { guid: guids[0] });
    releases[0]();
    await page.getByText('Monday').waitFor();
    await page.getByRole('button', { name: 'Undo' }).last().click();
    await page.getByText('Monday').waitFor({ state: 'detached' });

    // It takes no words that were written while it was on its way.
    await exec('applytemplate', { guid: guids[1] });
    await expect.poll(() => releases).toHaveLength(2);
    await page.keyboard.type('Goes on');
    // Words came in after the command, so the answer must offer a button instead of replacing
    // them. Only pressing it puts the template in, and one undo brings the words back.
    releases[1]();
    const apply = page.getByRole('button', { name: 'Apply template' });
    await apply.waitFor();
    expect(await page.getByText('Goes on').isVisible()).toBe(true);
    await apply.click();
    await page.getByText('Goes on').waitFor({ state: 'detached' });
    await page.getByRole('button', { name: 'Undo' }).last().click();
    await page.getByText('Goes on').waitFor();

    // Nobody could undo it there.
    await exec('applytemplate', { guid: guids[2] });
    await expect.poll(() => releases).toHaveLength(3);
    // The editor is switched off while the template is on its way, so the answer has to end in the
    // message and leave the text.
    await exec('active', false);
    releases[2]();
    await page.getByText('This template is not currently available').waitFor();
    expect(await page.getByText('Goes on').isVisible()).toBe(true);
    await page.close();
  },
);

test('the page itself can drive the manager by messages, a frame inside it can’t', async () => {
  const { page } = await openNote();
  await page.evaluate(async () => {
    const setup = (id: string) =>
      JSON.stringify({ name: 'setup', opt: JSON.stringify([{ id, defaultApp: 'templatemanager' }]) });
    const frame = document.createElement('iframe');
    // Scripts are allowed but not the page's origin, so the frame counts as a stranger to the
    // page.
    frame.sandbox.add('allow-scripts');
    // A frame that is leaving names no window as the sender.
    frame.srcdoc = `<script>
      const post = () => { top.postMessage(${setup('frame')}, '*'); top.postMessage('posted', '*'); };
      onpagehide = post;
      onload = () => setTimeout(() => { post(); location = 'about:blank'; });
    </script>`;
    // The frame posts once after loading and once more on leaving for the blank page. Both must
    // have arrived before the result means anything, and the listener is in place before the frame
    // is added.
    let posts = 0;
    const posted = new Promise(resolve =>
      addEventListener('message', ({ data }) => data === 'posted' && ++posts === 2 && resolve(0)),
    );
    document.body.append(frame);
    await posted;
    const { TM } = window as unknown as { TM: { config?: object } };
    // Had a message from the frame been taken, a config would exist, the page would post nothing
    // and the id would never become "page". So the one check below covers both halves of the
    // title.
    if (!TM.config) postMessage(JSON.parse(setup('page')), '*');
  });
  await expect.poll(() => page.evaluate('TM.config?.id')).toBe('page');
  await page.close();
});
