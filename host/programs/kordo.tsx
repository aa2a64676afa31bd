import { aiConfig } from './aiScenarios';
import { isMobile, KordoToolbar } from './KordoToolbar';
import { exportPictures, exportWord, onSnapshotData, onSnapshotReady } from './kordoExports';
import type { HostContext, HostProgram, NoteResource } from './program';

/** What the last copy or paste of the user put on the clipboard, read while the browser still allows it. */
const clipboards = new WeakMap<Window, { type: string; value: string }[]>();

/** Each window is a writer of its own. */
function writer(): { id: string; name: string } {
  const id = sessionStorage.getItem('writer') ?? String(1 + Math.floor(Math.random() * 999));
  sessionStorage.setItem('writer', id);
  return { id, name: `Writer ${id}` };
}

/** All resources lie with the server, so each is at hand. */
export const loaded = (resources: NoteResource[]) =>
  resources.map(resource => ({ ...resource, src: resource.url, state: 'loaded', metaexist: true }));

function setup(host: HostContext): void {
  const { settings, note, page } = host;
  // Another page has taken its place.
  if (!page) return;
  const { id, name } = writer();
  const desktop = !isMobile(settings);
  host.call('initializeKordo', {
    rte: {
      active: true,
      locale: settings.locale,
      showNoteHeader: true,
      imageConfig: { path: '/resources', resize: true, preview: true },
      aiConfig,
    },
    realtime: { url: `${page.location.origin.replace('http', 'ws')}/rooms` },
    env: {
      client: settings.client,
      userDeviceID: `window ${id}`,
      margin: { note: { left: 20, right: 20, top: 12 } },
    },
    user: {
      userID: id,
      displayName: name,
      formalName: name,
      serviceHost: page.location.origin,
      shardID: 'desk',
      authToken: 'local',
    },
    darkmode: settings.darkmode,
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '2', actionNotification: '1' },
    clipboard: { intercept: true },
    templates: { url: page.location.origin },
    components: { counter: desktop },
    topMenuEnabled: desktop,
  });
  page.document.addEventListener('paste', keepClipboard, true);
  page.document.addEventListener('keydown', event => runShortcut(host, event), true);
  if (!note) return;
  host.call('setup', {
    guid: note.guid,
    contentClass: note.contentClass,
    title: note.title,
    source: '',
    vqml: note.vqml,
    editable: true,
    realtime: note.shared ? {} : undefined,
    resources: loaded(Object.values(note.resources ?? {})),
    imageConfig: { annotate: true },
    lineHeight: 'recommend',
    paragraphSpacing: 'recommend',
  });
}

/** The shortcuts of the app's menu. The page leaves them to the app. */
const shortcuts: Record<string, string> = { z: 'undo', y: 'redo', 'shift z': 'redo', b: 'bold', i: 'italic' };

export function runShortcut(host: HostContext, event: KeyboardEvent): void {
  const key = (event.shiftKey ? 'shift ' : '') + event.key.toLowerCase();
  const inNote = (event.target as Element).closest?.('vq-note');
  if (!(event.ctrlKey || event.metaKey) || event.altKey || !Object.hasOwn(shortcuts, key) || !inNote) return;
  event.preventDefault();
  host.call('execCommand', shortcuts[key]);
}

export function keepClipboard(event: ClipboardEvent): void {
  const window = (event.target as Node).ownerDocument?.defaultView;
  if (!window || !event.clipboardData) return;
  const values = ['text/html', 'text/plain']
    .map(type => ({ type, value: event.clipboardData?.getData(type) ?? '' }))
    .filter(({ value }) => value);
  clipboards.set(window, values);
}

async function save(host: HostContext): Promise<void> {
  const answer = host.call('queryCommandValue', 'content');
  const snapshot = answer && JSON.parse(answer);
  // Until the page says so, what it holds isn't this note.
  if (snapshot?.success && snapshot.value) await host.saveNote({ vqml: snapshot.value });
}

async function copy(host: HostContext, command: 'copy' | 'cut'): Promise<void> {
  const answer = host.call('execCommand', command);
  const { plain = '', html = '' } = JSON.parse(answer || '{}');
  const item = { 'text/plain': new Blob([plain], { type: 'text/plain' }) };
  await navigator.clipboard.write([
    new ClipboardItem(html ? { ...item, 'text/html': new Blob([html], { type: 'text/html' }) } : item),
  ]);
}

export function pickFile(host: HostContext, accept = ''): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = true;
  input.onchange = async () => {
    const files = await Promise.all([...(input.files ?? [])].map(file => host.addResource(file)));
    const added = Object.fromEntries(files.map(file => [file.hash, file]));
    await host.saveNote({ resources: { ...host.note?.resources, ...added } });
    const known = loaded(files);
    const tell = (news: object) =>
      host.call(
        'execCommand',
        'resources',
        known.map(file => ({ ...file, ...news })),
      );
    tell({ action: 'insert' });
    tell({ action: 'update', uploadstate: 'uploaded' });
  };
  input.click();
}

/** The loudest moment of each of `count` equal stretches of a recording. */
async function barsOf(url: string, count: number): Promise<number[]> {
  const context = new AudioContext();
  const sound = await context.decodeAudioData(await (await fetch(url)).arrayBuffer());
  context.close();
  const samples = sound.getChannelData(0);
  const stretch = samples.length / count;
  return Array.from({ length: count }, (_, i) =>
    samples
      .subarray(Math.floor(i * stretch), Math.floor((i + 1) * stretch))
      .reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0),
  );
}

/** Only what a browser opens safely; the page itself opens nothing. */
function openLink(address: unknown): void {
  const link = URL.parse?.(String(address), location.href);
  if (link && /^(https?|mailto|tel):$/.test(link.protocol)) window.open(link.href, '_blank', 'noopener');
}

const dialogs: Record<string, string> = {
  showConfirmAlert: 'resolveConfirmAlert',
  showOptionsPopup: 'resolveOptionsPopup',
  showFormDialog: 'resolveFormDialog',
  showActionNotification: 'resolveActionNotification',
};

const notifications: Record<string, (info: any, host: HostContext) => void> = {
  styleChanged: (info, host) => host.setToolbarState(info),
  snapshotReady: onSnapshotReady,
  snapshotData: onSnapshotData,
  contentChanged: (_, host) => save(host),
  titleChanged: ({ title }, host) => host.saveNote({ title }),
  copy: (_, host) => copy(host, 'copy'),
  cut: (_, host) => copy(host, 'cut'),
  pasteRequested: (_, host) => {
    const values = clipboards.get(host.page);
    if (values?.length) host.call('execCommand', 'paste', { values });
  },
  openLink: info => openLink(info.href ?? info.url),
  // The native app looks the page up; this host stays on its machine and knows only the address.
  bookmark({ type, url }, host) {
    if (type !== 'insert' && type !== 'transform') return;
    const title = URL.parse?.(url)?.hostname;
    host.call('execCommand', 'bookmark', title ? { type, url, title } : { type, error: { type: 'invalid' } });
  },
  selectResource: (info, host) => pickFile(host, info.accept),
  async openTemplate(_, host) {
    const templates = await (await fetch('/third/template/metadata/-')).json();
    const options = templates.map(({ guid, description }: any) => ({ id: guid, label: description }));
    const { selectedOptionId: guid } = await host.ask('showOptionsPopup', { options, cancelText: 'Cancel' });
    if (templates.some((template: any) => template.guid === guid))
      host.call('execCommand', 'applytemplate', { guid });
  },
  async getAudioWaveData({ hash, url, count }, host) {
    const data = await barsOf(url, count).catch(() => null);
    host.call('execCommand', 'audiowavedata', { hash, data });
  },
  // The host's answer is what folds and unfolds a block.
  attachmentStatusChanged: ({ pos, viewAsAttachment }, host) =>
    host.call('execCommand', 'attachmentstatuschanged', { pos, viewAsAttachment }),
  fullsize({ action }, host) {
    const { innerWidth: width, innerHeight: height } = host.page;
    host.call('execCommand', 'fullsize', { action, bounds: { top: 0, left: 0, width, height } });
  },
  awarenessChange: ({ userList }, host) =>
    host.call('execCommand', 'setContactMembers', {
      members: userList.map(({ userID }: any) => ({
        userId: userID,
        nickname: `Writer ${userID}`,
        avatarUrl: '',
      })),
    }),
  rteConvertFinished: ({ code }, host) => code !== 102 && host.saveNote({ shared: true }),
  requestAuth: ({ serviceName }, host) =>
    host.call('execCommand', 'authtoken', { service: serviceName, token: 'local' }),
  getFromCache: ({ href, correlationId }, host) =>
    host.call('execCommand', 'cacheddata', {
      cacheRequest: { correlationId },
      data: sessionStorage.getItem(`cache ${href}`) ?? undefined,
    }),
  saveInCache: ({ href, data }) => sessionStorage.setItem(`cache ${href}`, data),
};

export const kordo: HostProgram = {
  id: 'kordo',
  name: 'Editor',
  showsNote: true,
  page: ({ client }) => `kordo-${client}.html`,
  hostObjects: { noteEditor: ['onWebViewLoaded', 'handlePageEvent'] },
  onCall(_, method, [name, info], host) {
    // The app answers later, never within the page's own call.
    if (method === 'onWebViewLoaded') setTimeout(() => setup(host));
    else setTimeout(() => notify(name, JSON.parse(info), host));
  },
  async leave(host) {
    await save(host);
    host.call('cleanup');
  },
  share: host => host.call('execCommand', 'convertRte'),
  actions: [
    { name: 'Word document', run: exportWord },
    { name: 'Pictures', run: exportPictures },
    { name: 'Print', run: host => host.page.print() },
    {
      name: 'Save as template',
      async run(host) {
        // The service takes the note as it is saved.
        await save(host);
        host.call('execCommand', 'createtemplate', { title: host.note?.title });
      },
    },
  ],
  Toolbar: KordoToolbar,
};

async function notify(name: string, info: any, host: HostContext): Promise<void> {
  if (Object.hasOwn(dialogs, name)) {
    const answer = await host.ask(name, info);
    host.call('execCommand', dialogs[name], { correlationId: info.correlationId, ...answer });
  } else if (Object.hasOwn(notifications, name)) notifications[name](info, host);
}
