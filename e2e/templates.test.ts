/*
 * Exercises saving a note as a template and applying one, inside an editor page whose template
 * requests are answered by the host's service module. Each test opens its own note with a fresh
 * service instance, then runs editor commands and checks the messages and the content that follow.
 * Dialogs and messages appear in the page by default; with platform settings passed in, they go to
 * the host as notifications, which a test then answers itself.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createTemplateService } from '../host/server/templateService.mjs';
import { EditorPage, launch } from './editorPage';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const markup = '<vq-note><div>Pack the tent</div></vq-note>';

async function openNote(platform = {}) {
  const editor = await EditorPage.open(browser);
  const answer = createTemplateService(async () => ({ vqml: markup }));
  // The route is in place before the editor learns the service's address, so its requests cannot
  // slip past.
  await editor.page.route('https://templates.example/third/template/**', async route => {
    const request = route.request();
    // Drops the empty part before the first slash and the segments "third" and "template"; what
    // remains is decoded for the service.
    const path = new URL(request.url()).pathname.split('/').slice(3).map(decodeURIComponent);
    const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' };
    const methods = { 'Access-Control-Allow-Methods': '*' };
    const isAsking = request.method() === 'OPTIONS';
    // A preflight gets an empty string rather than null, so it is answered with 200 and not 404.
    const body = isAsking ? '' : await answer(request.method(), path, Buffer.from(request.postData() ?? ''));
    await route.fulfill({
      status: body === null ? 404 : 200,
      headers: { ...headers, ...methods },
      body: body ?? '',
    });
  });
  await editor.initialize({
    platform,
    templates: { url: 'https://templates.example' },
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
  // The new name replaces the suggested "Journey", and the list is searched for it below.
  await dialog.getByRole('textbox').fill('Camping');
  await dialog.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Template created from note').waitFor();
  expect(await dialog.count()).toBe(0);

  const list = await page.evaluate(() => (window as any).TM.query('template-list', {}));
  const { guid } = list.find(({ description }: any) => description === 'Camping');
  // A second note with other text and its own guid replaces the first, so "Pack the tent" can come
  // back only through the template.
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
  await editor.page.getByText('This template is not currently available').waitFor();
  // Checked after the message has appeared, when the failed attempt is over.
  expect(await editor.content()).toContain('Pack the tent');
  await editor.page.close();
});

test('a host that has dialogs of its own shows them', async () => {
  const editor = await openNote({ formDialog: '2', actionNotification: '1' });
  await editor.call('execCommand', 'createtemplate', { title: 'Journey' });
  await expect.poll(() => editor.notifications('showFormDialog')).toHaveLength(1);
  const [{ correlationId, formElements }] = await editor.notifications('showFormDialog');
  expect(formElements[0]).toMatchObject({ id: 'title', initialValue: 'Journey' });
  // The correlationId from the notification ties this answer to the dialog that asked; the
  // submitted value is keyed by the form element's id, "title".
  await editor.call('execCommand', 'resolveFormDialog', {
    correlationId,
    result: 'submitted',
    values: { title: { value: 'Camping' } },
  });
  const toasts = async () =>
    (await editor.notifications('showActionNotification')).map(({ messageText }) => messageText);
  // Comparing the full list checks the order too, and that no message is sent twice.
  await expect.poll(toasts).toEqual(['Creating template…', 'Template created from note']);
  await editor.page.close();
});
