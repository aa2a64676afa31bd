import type { GalleryNotifications, GalleryOperations } from '../../src/brimPattern/base/hostBridge';
import type { TemplateNoteRef } from '../../src/brimPattern/store/catalogue/catalogueTypes';
import type { TemplateMediator } from '../../src/brimPattern/template-manager/app/TemplateMediator';
import { localStore } from '../../src/common/storage/localStore';
import { dialogOf, hear, type Listeners } from './pageMessages';
import type { HostContext, HostProgram } from './program';

/** The page's host object is also where it puts its own operations. */
const gallery = ({ page }: HostContext) => (page as Window & { brimPattern: GalleryOperations }).brimPattern;
const manager = ({ page }: HostContext) => (page as Window & { TM: TemplateMediator }).TM;

/** An export file as a note of this app. */
async function noteOf({ title, content = '' }: TemplateNoteRef, host: HostContext) {
  const file = new DOMParser().parseFromString(content, 'text/xml');
  const resources = await Promise.all(
    [...file.querySelectorAll('resource')].map(resource => {
      const [data, type, name] = ['data', 'mime', 'file-name'].map(
        part => resource.querySelector(part)?.textContent ?? '',
      );
      const bytes = Uint8Array.from(atob(data), character => character.charCodeAt(0));
      return host.addResource(new File([bytes], name, { type }));
    }),
  );
  return {
    title,
    vqml: file.querySelector('content')?.textContent ?? '',
    resources: Object.fromEntries(resources.map(resource => [resource.hash, resource])),
  };
}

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
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '2', actionNotification: '1' },
  });
}

function goHome(host: HostContext, nux = false): void {
  host.page.location.hash = '#/';
  setUp(host, nux);
}

const notifications: Listeners<GalleryNotifications> = {
  ready: (_, host) => setUp(host),
  closeTemplate: (_, host) => goHome(host),
  baiduDocUrl: ({ url }) => window.open(url, '_blank', 'noopener'),
  // The native app opens a web view over this one; here the page goes there itself.
  openWebview(info, host) {
    gallery(host).setPageInfo(info);
    host.page.location.hash = info.hash;
  },
  closeWebview: (_, host) => host.page.history.back(),
  async applyTemplate({ template }, host) {
    const { notes = [], notebooks = [] } = template?.construction ?? {};
    const all = [...notes, ...notebooks.flatMap(book => book.notes ?? [])];
    const created = await Promise.all(all.map(async note => host.createNote(await noteOf(note, host))));
    host.openNote(created[0].guid);
  },
  async applyPersonalTemplate({ content }, host) {
    host.openNote((await host.createNote({ title: '', vqml: content })).guid);
  },
  async deleteTemplateConfirmAlert(info, host) {
    manager(host).resolveDeleteTemplate?.(await host.ask('showConfirmAlert', info));
  },
  async updateTemplateFormDialog(info, host) {
    manager(host).resolveUpdateTemplate?.(await host.ask('showFormDialog', info));
  },
};

export const templateGallery: HostProgram = {
  id: 'templates',
  name: 'Templates',
  showsNote: false,
  page: () => 'brimPattern/index.html',
  actions: [{ name: 'As a new user', run: host => goHome(host, true) }],
  hostObjects: { brimPattern: ['handlePageEvent'] },
  onCall(_object, _method, [name, text], host) {
    const { info } = JSON.parse(text);
    // The app answers later, never within the page's own call.
    setTimeout(async () => {
      const dialog = dialogOf(name);
      if (dialog) {
        const answer = { correlationId: info.correlationId, ...(await host.ask(dialog.request, info)) };
        gallery(host).execCommand(dialog.resolve, answer);
      } else hear(notifications, name, info, host);
    });
  },
};
