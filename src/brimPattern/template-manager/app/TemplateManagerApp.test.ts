/*
 * Runs the template manager behind its mediator in a browser page, with fakes for the service, the
 * host and the editor's command object. A test sets the service's answers first and then calls
 * `start`, because setting up already creates the store. `start` returns the mediator with two
 * growing records, one of host notifications and one of requests to the command object. Much of
 * the work is asynchronous, so the tests poll these records or the page before the next step, and
 * call `cleanup` to end the note before the next test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../components/views';
import { refusal, serveTemplates } from '../testing/templateService';
import { setActiveApp } from './managerStore';
import { TemplateManagerApp } from './TemplateManagerApp';
import { TemplateMediator } from './TemplateMediator';

const globals = globalThis as Record<string, any>;
let users = 0;

async function start({ capabilities = {}, user = {}, templates = {}, client = 'web' } = {}) {
  const sent: { name: string; info: any }[] = [];
  const asked: any[] = [];
  globals.noteEditor = {
    handlePageEvent: (name: string, info: string) => sent.push({ name, info: JSON.parse(info) }),
  };
  globals.VQ = {
    // A capability that the test doesn't list is answered with null, as by a host that doesn't
    // have it.
    query: async (_name: string, capability: string) =>
      (capabilities as Record<string, string>)[capability] ?? null,
    // Requests are only recorded, so a callback inside one waits until the test itself calls it.
    run: (_name: string, request: any) => asked.push(request),
    queryCommandValue: () => 'true',
    execCommand: vi.fn(() => true),
  };
  const TM = new TemplateMediator({
    name: 'TM',
    readyNotification: 'templatemanager.ready',
    apps: { templatemanager: { getApp: async () => new TemplateManagerApp(), bundled: true } },
    filterLogObject: (_, value) => value,
    record: { activeApp: setActiveApp, user() {}, teamEdition() {}, enabledApp() {} },
  });
  await TM.init();
  TM.setup({
    defaultApp: 'templatemanager',
    templates: { enabled: true, url: 'https://service', ...templates },
    env: { client },
    rte: { locale: 'en' },
    user: { userID: `app user ${Date.now()} ${users++}`, ...user },
    note: { guid: 'note', title: 'Journey' },
  });
  const named = (name: string) => sent.filter(entry => entry.name === name).map(({ info }) => info);
  return { TM, named, asked };
}

afterEach(() => {
  for (const name of ['noteEditor', 'VQ']) delete globals[name];
  vi.unstubAllGlobals();
});

test('the manager’s own dialog takes a title, and gives the selection back', async () => {
  const requests = serveTemplates([]);
  const { TM, named } = await start();
  const restoreRange = vi.fn();
  TM.run('template-dialog', { type: 'create', title: 'First' });
  const field = page.getByRole('textbox');
  await expect.element(field).toHaveValue('First');
  // Comes while the first dialog is still open and takes its place; having no title, it falls back
  // to the note's, `Journey`.
  TM.run('template-dialog', { type: 'create', access: 'business', restoreRange });
  await expect.element(field).toHaveValue('Journey');
  await field.fill('   ');
  await expect.element(page.getByRole('button', { name: 'Save' })).toBeDisabled();
  // The blanks around the title are there to be trimmed: the service is told `Camping`.
  await field.fill(' Camping ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Template created from note')).toBeVisible();
  expect(restoreRange).toHaveBeenCalledOnce();
  expect(requests.find(({ method }) => method === 'POST')?.told).toMatchObject({
    templateDescription: 'Camping',
    access: 'business',
  });
  // `toMatchObject` also compares the length of an array, so this proves that exactly one event
  // was sent.
  await expect
    .poll(() => named('analytics'))
    .toMatchObject([{ category: 's_Templates', action: 'success_template_converted' }]);
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect
    .poll(() => requests.find(({ method }) => method === 'DELETE')?.told)
    .toMatchObject({ undo: true });
  await expect.element(page.getByText('Template removed')).toBeVisible();
  await expect.poll(() => named('analytics').at(-1)).toMatchObject({ action: 'undo_template' });
  TM.cleanup();
});

test('a refused template tells a team its limit', async () => {
  // Code 101 picks the limit message and 50 fills in its number; the business ID makes the user a
  // team member, which picks the team's event.
  serveTemplates([], { 'POST ': () => refusal(101, 50) });
  const { TM, named, asked } = await start({
    capabilities: { actionNotification: '1' },
    user: { businessID: 3 },
  });
  TM.run('template-create', { title: 'Plan', access: 'private' });
  // The last request is the one to look at, since a toast about the creation in progress may come
  // before the refusal.
  await expect.poll(() => asked.at(-1)?.payload.messageText).toContain('up to 50 templates');
  await expect.poll(() => named('analytics')).toMatchObject([{ action: 'reach_team_template_limit' }]);
  TM.cleanup();
});

test('inside the gallery the host renames, deletes and applies', async () => {
  const element = document.createElement('div');
  element.id = 'vq-templatemanager';
  document.body.append(element);
  const service = [
    { guid: 'a', description: 'One', created_ts: new Date().toISOString(), content_class: 'x' },
  ];
  const requests = serveTemplates(service);
  // With these capabilities the dialogs go to the host as notifications, and its answers come back
  // through the mediator's `resolve…` methods.
  const { TM, named } = await start({
    capabilities: { formDialog: '2', confirmAlert: '1' },
    templates: { embedded: true, id: 'vq-templatemanager' },
  });
  const host = TM as unknown as Record<string, (answer: any) => void>;
  // The gallery's search field was in use before the list was there.
  host.updateTemplateFilter('nothing');
  await page.getByRole('button', { name: 'Clear search' }).click();
  expect(named('clearSearchField')).toHaveLength(1);
  await expect.element(page.getByText('One', { exact: true })).toBeVisible();

  TM.run('template-dialog', { type: 'update', guid: 'a', title: 'One' });
  await expect.poll(() => named('updateTemplate')).toMatchObject([{ titleIcon: 'template' }]);
  // A title of blanks saves nothing: of the two answers only the second leads to a PUT, as the
  // count below shows.
  host.resolveUpdateTemplate({ values: { title: { value: '  ' } } });
  // Hosts have words of their own for a form that was saved.
  host.resolveUpdateTemplate({ result: 'ok', values: { title: { value: 'Two' } } });
  await expect.element(page.getByText('Two', { exact: true })).toBeVisible();
  await expect.poll(() => requests.filter(({ method }) => method === 'PUT')).toHaveLength(1);
  // Its content takes a while, and the user tries again.
  (page.getByRole('button', { name: 'Two' }).element() as HTMLElement).click();
  // The click has already started applying this template, so the command joins that run and the
  // host gets one `applyTemplate`, not two.
  TM.run('template-apply', { template: { guid: 'a' } });
  await expect
    .poll(() => named('applyTemplate'))
    .toMatchObject([{ content: '<vq-note>a?version=2</vq-note>', source: 'x' }]);

  // Of the 45 letters the question shows 40 and an ellipsis.
  TM.run('template-dialog', { type: 'delete', guid: 'a', title: 'A'.repeat(45) });
  await expect.poll(() => named('deleteTemplate')[0]?.bodyText).toContain(`“${'A'.repeat(40)}…”`);
  host.resolveDeleteTemplate({ result: 'confirmed' });
  await expect.element(page.getByText(/haven't created any/)).toBeVisible();
  // The service hears of it later, and the next test would be told.
  await expect.element(page.getByText('Template deleted')).toBeVisible();
  // One event for renaming and one for deleting; applying inside the gallery sends none.
  await expect.poll(() => named('analytics')).toHaveLength(2);
  TM.cleanup();
  expect(document.querySelector('.templatemanager')).toBe(null);
  element.remove();
});

// A refusal is told as a failure, while a service that can't be reached counts as success for the
// user, who gets the usual message.
test.each([
  ['refuses', () => refusal(0), ['The template couldn’t be changed.', 'The template couldn’t be changed.']],
  ['can’t be reached', () => new Response('', { status: 502 }), ['Template updated', 'Template deleted']],
])('a change is told as it went: the service %s', async (_, answer, messages) => {
  serveTemplates([{ guid: 'a', description: 'One' }], { 'PUT ': answer, 'DELETE ': answer });
  const { TM, asked, named } = await start({ capabilities: { actionNotification: '1' } });
  await TM.query('template-list', {});
  TM.run('template-update', { template: { guid: 'a', description: 'Two' } });
  await expect.poll(() => asked).toHaveLength(1);
  TM.run('template-remove', { guid: 'a' });
  await expect.poll(() => asked).toHaveLength(2);
  expect(asked.map(({ payload }) => payload.messageText)).toEqual(messages);
  // `Template updated` starts with `Template` and so expects two events; the refusal starts with
  // `The template` and expects none.
  await expect.poll(() => named('analytics')).toHaveLength(messages[0].startsWith('Template') ? 2 : 0);
  TM.cleanup();
});

test('a list that can’t be fetched is not taken for an empty one', async () => {
  serveTemplates([], { 'GET metadata': () => ({ error: 'busy' }) });
  const { TM } = await start({ templates: { embedded: true } });
  const retry = page.getByRole('button', { name: 'Try again' });
  await expect.element(retry).toBeVisible();
  serveTemplates([{ guid: 'late', description: 'Found' }]);
  await retry.click();
  await expect.element(page.getByRole('button', { name: 'Found' })).toBeVisible();
  TM.cleanup();
});

test('what isn’t a note never takes the note’s place, nor the template’s', async () => {
  // A login page in place of the content: it comes as an ordinary answer, so only a look at the
  // text can tell.
  serveTemplates([{ guid: 'a' }], { 'GET content/a': () => '<html>Please log in</html>' });
  const { TM, asked } = await start({ capabilities: { actionNotification: '1' } });
  TM.run('template-apply', { template: { guid: 'a' } });
  await expect.poll(() => asked.at(-1)?.payload.messageText).toBe('This template is not currently available');
  expect(globals.VQ.execCommand).not.toHaveBeenCalled();
  // The same template is tried again, to show that neither the bad content nor the failed attempt
  // stands in its way.
  serveTemplates([{ guid: 'a' }]);
  TM.run('template-apply', { template: { guid: 'a' } });
  await expect.poll(() => asked.at(-1)?.payload.messageText).toBe('Note created from template');
  TM.cleanup();
});

test('a native form that is answered for a note that has gone saves nothing', async () => {
  serveTemplates([]);
  const { TM, asked } = await start({ capabilities: { formDialog: '1' } });
  const create = vi.spyOn(TM.registry.templatemanager as TemplateManagerApp, 'createTemplate');
  TM.run('template-dialog', { type: 'create' });
  await expect.poll(() => asked).toHaveLength(1);
  // Setting up another note ends the life of the first, so the form's callback, held back in
  // `asked`, is answered too late.
  TM.setup({ ...TM.config, note: { guid: 'next' } });
  asked[0].callback({ result: 'submitted', values: { title: { value: 'Late' } } });
  expect(create).not.toHaveBeenCalled();
  TM.cleanup();
});

test('the gallery’s groups stand beside its templates, or above them in a narrow window', async () => {
  const metadata = [{ label: 'Work', type: 'Category', new: true }];
  serveTemplates([]);
  localStorage.setItem('lastActiveTemplateListType', 'community-templates');
  await page.viewport(740, 600);
  const { TM } = await start({ templates: { embedded: true } });
  // Waits for the sync with the empty service to be over before templates are put in by hand.
  await expect.poll(() => TM.templateStore?.hasSynced).toBe(true);
  for (const item of [
    { guid: 'a', description: 'Plan', metadata },
    { guid: 'b', description: 'Diary' },
  ])
    await TM.templateStore!.localStore.setItem(item.guid, {
      id: '',
      public: true,
      item: { ...item, public: true },
    });
  // Writing to `localStore` directly tells nobody, so the list has to be told of the change here.
  TM.templateStore!.trigger('change');
  await expect.element(page.getByRole('heading', { name: 'Categories' })).toBeVisible();
  // One pixel decides: at 740 the groups have a heading of their own, at 739 they are buttons.
  await page.viewport(739, 600);
  await expect.element(page.getByRole('button', { name: 'All', exact: true })).toBeVisible();
  await page.getByRole('button', { name: /Work\s*New/ }).click();
  await expect.element(page.getByText('Diary')).not.toBeInTheDocument();
  expect(document.querySelector('.hiddenScrollbar .templatemanager.mobile.web')?.textContent).toContain(
    'Plan',
  );
  TM.cleanup();
  localStorage.clear();
});

/**
 * What can happen between asking for a template's content and getting it. Opening the same note
 * again starts a new life too, so even that drops the template.
 */
const meanwhile: Record<string, (TM: TemplateMediator) => unknown> = {
  'another note is open': TM => TM.setup({ ...TM.config, note: { guid: 'next' } }),
  'the same note is open again': TM => TM.setup(TM.config!),
  'the note is read-only': () => {
    globals.VQ.queryCommandValue = () => 'false';
  },
  'the note is closed': TM => TM.cleanup(),
};
test.each(Object.entries(meanwhile))('a template that comes once %s goes nowhere', async (_, change) => {
  let answer: ((content: string) => void) | undefined;
  serveTemplates([{ guid: 'a' }], {
    'GET content/a': () =>
      new Promise(resolve => {
        answer = content => resolve(new Response(content));
      }),
  });
  const { TM } = await start({ capabilities: { actionNotification: '1' } });
  // Called on the app itself, since `run` returns at once and would hide the result.
  const applied = (TM.registry.templatemanager as TemplateManagerApp).applyTemplate('a');
  // `answer` is set only when the request arrives, so the change below surely falls into the wait
  // for the content.
  await expect.poll(() => answer).toBeTruthy();
  change(TM);
  answer!('<vq-note>a</vq-note>');
  expect(await applied).toBe(false);
  expect(globals.VQ.execCommand).not.toHaveBeenCalled();
  TM.cleanup();
});
