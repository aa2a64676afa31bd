import type { GalleryNotifications, GalleryOperations } from '../../src/brimPattern/gallery/hostBridge';
import type { TemplateNoteRef } from '../../src/brimPattern/store/catalogue/catalogueTypes';
import { inFlight } from '../../src/brimPattern/store/inFlight';
import { parseVqex } from '../../src/brimPattern/store/vqex/parseVqex';
import type { TemplateMediator } from '../../src/brimPattern/template-manager/app/TemplateMediator';
import { localStore } from '../../src/common/storage/localStore';
import { reasonOf } from '../app/NoteSaver';
import { byHash, resourcesOf } from './insertions';
import { dialogOf, hear, type Listeners } from './pageMessages';
import type { HostContext, HostProgram } from './program';

/** The page's host object is also where it puts its own operations. */
const gallery = ({ page }: HostContext) => (page as Window & { brimPattern: GalleryOperations }).brimPattern;
const manager = ({ page }: HostContext) => (page as Window & { TM: TemplateMediator }).TM;

/** An export file as a note of this app. */
async function noteOf({ title, content = '' }: TemplateNoteRef, host: HostContext) {
  const { vqml, resources } = parseVqex(content);
  const added = Object.values(resources).map(async ({ url, mime: type, filename = '' }) =>
    host.addResource(new File([await (await fetch(url)).blob()], filename, { type })),
  );
  return { title, vqml, resources: byHash(await Promise.all(added)) };
}

/** A card's menu tells of no address: there it is that of the template's text. */
async function share(address: string, host: HostContext): Promise<void> {
  const hasCopied = await navigator.clipboard.writeText(address).then(
    () => true,
    () => false,
  );
  const titleText = hasCopied ? 'The address has been copied' : 'The address couldn’t be copied';
  await host.ask('showConfirmAlert', { titleText, bodyText: address, cancelText: 'Close' });
}

/** The page waits until one comes back to it, as from the note that was made: a template that failed can be tried again. */
async function orSay(host: HostContext, make: () => Promise<void>): Promise<void> {
  try {
    await make();
  } catch (error) {
    const titleText = 'The template couldn’t be applied';
    await host.ask('showConfirmAlert', { titleText, bodyText: `${reasonOf(error)}.`, cancelText: 'Close' });
    host.page.dispatchEvent(new Event('focus'));
  }
}

/** The notes that are being made of a template: a double click applies it twice. */
const coming = new Map<string, Promise<void>>();

/** With `nux` the gallery greets a new user. */
function setUp(host: HostContext, nux = false): void {
  const { darkmode, client, locale } = host.settings;
  const { origin } = host.page.location;
  // An Android app would serve the editor under the service's address; here it lies beside the gallery.
  localStore.setItem('DEBUG_WJ_PATH', '..');
  gallery(host).setup({
    darkmode,
    env: { client },
    rte: { locale },
    user: { userID: 1, displayName: 'Writer', accountType: 'basic', serviceHost: origin, authToken: 'local' },
    templates: { url: origin, staticSite: `${origin}/third/advanced-template`, nux },
    // Short messages are the page's own: here they would be dialogs that wait for an answer.
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '2' },
  });
}

function goHome(host: HostContext, nux = false): void {
  host.page.location.hash = '#/';
  setUp(host, nux);
}

const notifications: Listeners<GalleryNotifications> = {
  ready(_, host) {
    // Another page has taken its place.
    if (!host.page) return;
    setUp(host);
    // "Back" leads to a view, and so to what that was opened for.
    host.page.addEventListener('popstate', ({ state }) => state && gallery(host).setPageInfo(state));
  },
  closeTemplate: (_, host) => goHome(host),
  baiduDocUrl: ({ url }) => window.open(url, '_blank', 'noopener'),
  // The native app opens a web view over this one; here the page goes there itself.
  openWebview(info, host) {
    gallery(host).setPageInfo(info);
    host.page.location.hash = info.hash;
    host.page.history.replaceState(info, '');
  },
  closeWebview: (_, host) => host.page.history.back(),
  shareTemplate: ({ url, templateId }, host) =>
    share(url ?? `${host.page.location.origin}/third/template/content/${templateId}`, host),
  applyTemplate: ({ template }, host) =>
    orSay(host, async () => {
      const { notes = [], notebooks = [] } = template?.construction ?? {};
      const all = [...notes, ...notebooks.flatMap(book => book.notes ?? [])];
      const created = await Promise.all(all.map(async note => host.createNote(await noteOf(note, host))));
      if (created.length > 0) host.openNote(created[0].guid);
    }),
  applyPersonalTemplate: ({ content: vqml }, host) =>
    inFlight(coming, vqml, () =>
      orSay(host, async () => {
        const resources = await resourcesOf(vqml, host);
        await host.openNote((await host.createNote({ title: '', vqml, resources })).guid);
      }),
    ),
  async deleteTemplateConfirmAlert(info, host) {
    manager(host).resolveDeleteTemplate?.(await host.ask('showConfirmAlert', info));
  },
  async updateTemplateFormDialog(info, host) {
    const answer = await host.ask('showFormDialog', info);
    if (answer.result === 'submitted') manager(host).resolveUpdateTemplate?.(answer);
  },
};

export const templateGallery: HostProgram = {
  id: 'templates',
  name: 'Templates',
  showsNote: false,
  page: () => 'brimPattern/index.html',
  actions: [
    // The native app has it in the bar above each web view that it opens.
    { name: 'Back', run: host => /^#\/\w/.test(host.page.location.hash) && host.page.history.back() },
    { name: 'As a new user', run: host => goHome(host, true) },
  ],
  hostObjects: { brimPattern: ['handlePageEvent'] },
  onCall(_object, _method, [name, text], host) {
    const { info } = JSON.parse(text);
    // The app answers later, never within the page's own call.
    setTimeout(async () => {
      const dialog = dialogOf(name);
      if (dialog) {
        const answer = await host.ask(dialog.request, info);
        // The page takes the chosen entry for the result.
        const result = answer.selectedOptionId ?? answer.result;
        gallery(host).execCommand(dialog.resolve, { ...answer, result, correlationId: info.correlationId });
      } else hear(notifications, name, info, host);
    });
  },
};
