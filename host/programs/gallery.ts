import type { HostContext, HostProgram } from './program';

interface TemplateNote {
  title: string;
  content: string;
}

/** The page's host object is also where it puts its own operations. */
const gallery = ({ page }: HostContext) => page.brimPattern;

/** An export file as a note of this app. */
function noteOf({ title, content }: TemplateNote) {
  const file = new DOMParser().parseFromString(content, 'text/xml');
  return { title, vqml: file.querySelector('content')?.textContent ?? '' };
}

const notifications: Record<string, (info: any, host: HostContext) => unknown> = {
  ready(_, host) {
    const { settings, page } = host;
    gallery(host).setup({
      darkmode: settings.darkmode,
      env: { client: settings.client },
      rte: { locale: settings.locale },
      user: { userID: 1, displayName: 'Writer', serviceHost: page.location.host, authToken: 'local' },
      templates: { url: page.location.origin },
      platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '2', actionNotification: '1' },
    });
  },
  // The native app opens a web view over this one; here the page goes there itself.
  openWebview(info, host) {
    gallery(host).setPageInfo(info);
    host.page.location.hash = info.hash;
  },
  closeWebview: (_, host) => host.page.history.back(),
  async applyTemplate({ template }, host) {
    const { notes = [], notebooks = [] } = template.construction;
    const all: TemplateNote[] = [...notes, ...notebooks.flatMap((book: any) => book.notes)];
    const created = await Promise.all(all.map(note => host.createNote(noteOf(note))));
    host.openNote(created[0].guid);
  },
  async applyPersonalTemplate({ content }, host) {
    host.openNote((await host.createNote({ title: '', vqml: content })).guid);
  },
  async deleteTemplateConfirmAlert(info, host) {
    host.page.TM.resolveDeleteTemplate(await host.ask('showConfirmAlert', info));
  },
  async updateTemplateFormDialog(info, host) {
    host.page.TM.resolveUpdateTemplate(await host.ask('showFormDialog', info));
  },
};

const dialogs = /^show(ConfirmAlert|OptionsPopup|FormDialog|ActionNotification)$/;

export const templateGallery: HostProgram = {
  id: 'templates',
  name: 'Templates',
  showsNote: false,
  page: () => 'brimPattern/index.html',
  hostObjects: { brimPattern: ['handlePageEvent'] },
  onCall(_object, _method, [name, text], host) {
    const { info } = JSON.parse(text);
    // The app answers later, never within the page's own call.
    setTimeout(async () => {
      const [, dialog] = dialogs.exec(name) ?? [];
      if (dialog) {
        const answer = { correlationId: info.correlationId, ...(await host.ask(name, info)) };
        gallery(host).execCommand(`resolve${dialog}`, answer);
      } else if (Object.hasOwn(notifications, name)) notifications[name](info, host);
    });
  },
};
