/*
 * Drives the newer editor's page and holds the answers to what either editor's page tells. The
 * page's load call leads to setup, which initializes the editor, adds listeners and then loads the
 * note; later calls pass through hearEditor, which either asks the user and returns the answer as
 * a command, or looks up a handler in the notifications table. Handlers reply through
 * host.VQ.execCommand and store through the host's save methods. Pasting takes two steps: the
 * browser event fills a map kept by window, and the page's later request reads it.
 */
import type { CommandName } from '../../src/kordo/base/commands/commandNames';
import type { KordoNotifications } from '../../src/kordo/base/host/KordoNotifications';
import type { StyleState } from '../../src/kordo/base/store/slices/toolbar/styleState';
import type { KordoOperations } from '../../src/kordo/shell/entry/KordoOperations';
import { aiConfig } from './aiScenarios';
import { type Box, showCurrentMatch } from './currentMatch';
import type { EditorHost, EditorOperations } from './editorHost';
import { FormattingToolbar } from './FormattingToolbar';
import {
  addMissingResources,
  askAI,
  editLink,
  insertDropped,
  insertFiles,
  loaded,
  paste,
  pickFile,
} from './insertions';
import { exportPictures, exportWord, onSnapshotData, onSnapshotReady, printNote } from './kordoExports';
import { dialogOf, hear, type Listeners, readAnswer } from './pageMessages';
import { type HostContext, type HostProgram, isMobile } from './program';
import { endTypingAhead } from './typedAhead';

/** What the last copy or paste of the user put on the clipboard, read while the browser still allows it. */
const clipboards = new WeakMap<Window, { values: { type: string; value: string }[]; files: File[] }>();

/** The window that the note stands in: the page of a recording frames it. */
const noteWindow = (page: Window & { MP?: { iframe(): HTMLIFrameElement | undefined } }): Window =>
  page.MP?.iframe()?.contentWindow ?? page;

/**
 * Bounds both the numbers that writers draw and the list of members, so that each drawn number has
 * a name in that list.
 */
const mostWriters = 999;
const nameOf = (id: string | number) => `Writer ${id}`;

/** Each window is a writer of its own. */
export function writer(): { id: string; name: string } {
  // Session storage keeps the number when the window reloads. The draw runs from 1 to 999: a
  // random value of 0 gives 1, and 0.9995 gives 1 + 998 = 999.
  const id = sessionStorage.getItem('writer') ?? String(1 + Math.floor(Math.random() * mostWriters));
  sessionStorage.setItem('writer', id);
  return { id, name: nameOf(id) };
}

/**
 * The editor is initialized even when no note is open; only the second call, which loads the note,
 * needs one.
 */
function setup(host: HostContext<KordoOperations>): void {
  const { settings, note, page } = host;
  // Another page has taken its place.
  if (!page) return;
  const { id, name } = writer();
  // The page's own top menu is on exactly where the Toolbar below draws nothing, so a client gets
  // one bar and not two.
  const desktop = !isMobile(settings);
  host.VQ.initializeKordo({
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
  // Listeners go on the document that holds the note, which may be a framed one. The paste handler
  // files its values under that window, and pasteRequested looks them up by the same one.
  const { document } = noteWindow(page);
  document.addEventListener('paste', keepClipboard, true);
  document.addEventListener('drop', event => insertDropped(host, event));
  document.addEventListener('keydown', event => runShortcut(host, event), true);
  if (!note) return;
  host.VQ.setup({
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
const shortcuts: Record<string, CommandName> = {
  z: 'undo',
  y: 'redo',
  'shift z': 'redo',
  b: 'bold',
  i: 'italic',
  u: 'underline',
};

/**
 * Ctrl or Cmd with Shift and Z arrives as "Z", becomes "shift z" and means redo; with Shift and B
 * there is no entry, so the event goes on untouched. Alt rules a shortcut out, as AltGr can report
 * itself as Ctrl with Alt. The default action is stopped only once a command is sure to run.
 */
export function runShortcut(host: EditorHost, event: KeyboardEvent): void {
  const key = (event.shiftKey ? 'shift ' : '') + event.key.toLowerCase();
  const inNote = (event.target as Element).closest?.('vq-note');
  // Object.hasOwn keeps a key from matching something that the table merely inherits.
  if (!(event.ctrlKey || event.metaKey) || event.altKey || !Object.hasOwn(shortcuts, key) || !inNote) return;
  event.preventDefault();
  host.VQ.execCommand(shortcuts[key]);
}

/**
 * Clipboard data can be read only while the event runs, so the strings and the file list are
 * copied out here and not when the page asks. Empty types are dropped, which lets pasteRequested
 * tell by the presence of plain text what kind of copy it was.
 */
export function keepClipboard(event: ClipboardEvent): void {
  const window = (event.target as Node).ownerDocument?.defaultView;
  if (!window || !event.clipboardData) return;
  const values = ['text/html', 'text/plain']
    .map(type => ({ type, value: event.clipboardData?.getData(type) ?? '' }))
    .filter(({ value }) => value);
  // Each paste replaces the one before it in the same window; the weak key lets the entry go with
  // its window.
  clipboards.set(window, { values, files: [...event.clipboardData.files] });
}

/**
 * The command's return value carries the text, so a cut has already been carried out in the page
 * when the clipboard is written.
 */
async function copy(host: EditorHost, command: 'copy' | 'cut'): Promise<void> {
  const answer = host.VQ.execCommand(command);
  const { plain = '', html = '' } = readAnswer<{ plain: string; html: string }>(answer);
  // Who presses the keys twice, or with nothing selected, still has what was cut before.
  if (!plain && !html) return;
  const item = { 'text/plain': new Blob([plain], { type: 'text/plain' }) };
  // Both forms go into a single item, so the program that receives them can pick; without markup
  // only the plain text is offered.
  await navigator.clipboard.write([
    new ClipboardItem(html ? { ...item, 'text/html': new Blob([html], { type: 'text/html' }) } : item),
  ]);
}

/** The loudest moment of each of `count` equal stretches of a recording. */
async function barsOf(url: string, count: number): Promise<number[]> {
  // Only the first channel is measured. A fetch or decoding that fails rejects, and
  // getAudioWaveData turns that into null.
  const context = new AudioContext();
  const sound = await context.decodeAudioData(await (await fetch(url)).arrayBuffer());
  context.close();
  const samples = sound.getChannelData(0);
  // The stretch may be a fraction, and rounding both ends down leaves neither gap nor overlap: 10
  // samples in 4 bars give 2.5, so the limits are 0, 2, 5, 7 and 10. With fewer samples than bars,
  // some stretches are empty and count as 0.
  const stretch = samples.length / count;
  return Array.from({ length: count }, (_, i) =>
    samples
      .subarray(Math.floor(i * stretch), Math.floor((i + 1) * stretch))
      .reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0),
  );
}

/** Only what a browser opens safely; the page itself opens nothing. */
function openLink(address: unknown): void {
  // Relative addresses, such as those of resources, are resolved against the app's own location.
  // What can't be parsed, or has another scheme such as javascript, opens nothing; the same goes
  // for a browser without URL.parse.
  const link = URL.parse?.(String(address), location.href);
  if (link && /^(https?|mailto|tel):$/.test(link.protocol)) window.open(link.href, '_blank', 'noopener');
}

/** Who makes a note wants to write in it. */
function focusEmptyNote(host: EditorHost): void {
  // The markup is compared as a whole, so a note that holds even one blank block doesn't count as
  // empty.
  if (!host.page || host.note?.vqml !== '<vq-note></vq-note>') return;
  endTypingAhead(value => {
    // Focus comes first, to the window and then to the editor, so that the text handed over has a
    // place to be pasted.
    host.page?.focus();
    host.VQ.execCommand('focus');
    if (value) host.VQ.execCommand('paste', { values: [{ type: 'text/plain', value }] });
  });
}

/** Only the latest version may move to the collaboration service: a window that has an older one reads anew. */
export async function mayShare(host: EditorHost): Promise<boolean> {
  // A check that fails counts as not being the latest. The note is then opened again, and the
  // false answer makes the caller stop.
  const isLatest = await host.isLatest().catch(() => false);
  if (!isLatest && host.note) host.openNote(host.note.guid);
  return isLatest;
}

/** The note first moves to the collaboration service. */
async function share(host: EditorHost): Promise<void> {
  // An unshared note takes a detour: convertRte makes the page convert it, rteConvertFinished
  // saves it as shared and calls this again, and only then does the window open.
  if (host.note?.shared) window.open(`/#${host.note.guid}`, '_blank', 'noopener');
  else if (await mayShare(host)) host.VQ.execCommand('convertRte');
}

/** Comments also name those who have left; only who is here can be called. */
function nameWriters(host: EditorHost, here: readonly { userID?: string | number }[] = []): void {
  // Ids come as strings or numbers; Number makes "7" and 7 the same writer.
  const present = new Set(here.map(({ userID }) => Number(userID)));
  const members = Array.from({ length: mostWriters }, (_, i) => i + 1).map(userId => ({
    userId,
    nickname: nameOf(userId),
    avatarUrl: '',
    supportAt: present.has(userId),
  }));
  host.VQ.execCommand('setContactMembers', { members });
}

/**
 * An entry is its own id, so callers compare the answer with the very words they passed. A dialog
 * closed without a choice matches none of them, and nothing happens.
 */
async function choose(host: EditorHost, titleText: string, entries: readonly string[]) {
  const options = entries.map(id => ({ id, label: id }));
  return (await host.ask('showOptionsPopup', { titleText, options })).selectedOptionId;
}

/**
 * Handlers for the events of both editors' pages. They are typed for the operations that the two
 * share, so a command here must not rely on one editor's setup.
 */
const notifications: Listeners<KordoNotifications, EditorOperations> = {
  styleChanged: (info, host) => host.setToolbarState(info),
  snapshotReady: onSnapshotReady,
  snapshotData: onSnapshotData,
  contentChanged: (_, host) => host.saveContent(),
  // Both this and contentLoaded try to focus, since each may be the moment at which an empty note
  // stands ready.
  setupDone(_, host) {
    focusEmptyNote(host);
    if (host.note?.shared) nameWriters(host);
  },
  contentLoaded: (_, host) => focusEmptyNote(host),
  createlink: (_, host) => isMobile(host.settings) && editLink(host),
  // Any other status is passed over and leaves the last known connection state as it was.
  rteWebsocketStatus: ({ status }, host) =>
    /^(dis)?connected$/.test(status) && host.setConnected(status === 'connected'),
  realtimeConnectStateChanged: ({ connected }, host) => host.setConnected(connected),
  copy: (_, host) => copy(host, 'copy'),
  cut: (_, host) => copy(host, 'cut'),
  pasteRequested: (_, host) => {
    const { values = [], files = [] } = clipboards.get(noteWindow(host.page)) ?? {};
    // Office programs add a picture of the text that they copy.
    if (files.length && !values.some(({ type }) => type === 'text/plain'))
      host.stayFor(insertFiles(host, files));
    else if (values.length) paste(host, values);
  },
  openLink: info => openLink(info.href ?? info.url),
  previewResource: ({ url }) => openLink(url),
  // A phone's app draws the menus of what is tapped.
  async linkMenu({ href }, host) {
    const chosen = await choose(host, href, ['Open', 'Edit', 'Remove']);
    if (chosen === 'Open') openLink(href);
    else if (chosen === 'Edit') await editLink(host, href);
    else if (chosen === 'Remove') host.VQ.execCommand('unlink');
  },
  async attachementMenu({ hash = '', filename = '', pos }, host) {
    const chosen = await choose(host, filename, ['Open', 'Delete']);
    if (chosen === 'Open') openLink(host.note?.resources?.[hash]?.url);
    else if (chosen === 'Delete') host.VQ.execCommand('deleteblock', { pos });
  },
  async showCodeblockMenu({ pos, hotLanguages }, host) {
    const language = await choose(host, 'Language', hotLanguages);
    if (language) host.VQ.execCommand('languageselect', { pos, language });
  },
  // The native app looks the page up; this host stays on its machine and knows only the address.
  bookmark({ type, url }, host) {
    // Other types get no answer. An address that doesn't parse has no host name to serve as a
    // title, and is answered with an error instead.
    if (type !== 'insert' && type !== 'transform') return;
    const title = URL.parse?.(url)?.hostname;
    host.VQ.execCommand('bookmark', title ? { type, url, title } : { type, error: { type: 'invalid' } });
  },
  selectResource: (info, host) => pickFile(host, info.accept),
  // What a phone's page offers for an empty note, and leaves to the app.
  insertVideo: (_, host) => pickFile(host, 'video/*'),
  startrecordaudio: (_, host) => pickFile(host, 'audio/*'),
  aiWriteButtonClick: (_, host) => askAI(host),
  aiMoreButtonClick: (_, host) => askAI(host),
  // The hash makes addMissingResources send that file again even if the note already has a record
  // of it; resourcesChanged names none, and so sends only what the note lacks.
  fetchResourceState: ({ hash }, host) => addMissingResources(host, hash),
  resourcesChanged: (_, host) => addMissingResources(host),
  // The note holds no names.
  rename({ hash, newname }, host) {
    // The new name is stored under the same hash beside the note's other files; a hash that the
    // note doesn't know saves nothing.
    const { resources = {} } = host.note ?? {};
    const renamed = { ...resources[hash], filename: newname };
    if (resources[hash]) void host.saveNote({ resources: { ...resources, [hash]: renamed } });
  },
  async openTemplate(_, host) {
    const templates: { guid: string; description: string }[] = await (
      await fetch('/third/template/metadata/-')
    ).json();
    const options = templates.map(({ guid, description }) => ({ id: guid, label: description }));
    const { selectedOptionId: guid } = await host.ask('showOptionsPopup', { options, cancelText: 'Cancel' });
    // A cancelled dialog yields no known guid, so this check also covers the user who changes
    // their mind.
    if (templates.some(template => template.guid === guid)) host.VQ.execCommand('applytemplate', { guid });
  },
  // The page gets an answer even for a recording that can't be read: null in place of the bars.
  async getAudioWaveData({ hash, url, count }, host) {
    const data = await barsOf(url, count).catch(() => null);
    host.VQ.execCommand('audiowavedata', { hash, data });
  },
  // The host's answer is what folds and unfolds a block.
  attachmentStatusChanged: ({ pos, viewAsAttachment }, host) =>
    host.VQ.execCommand('attachmentstatuschanged', { pos, viewAsAttachment }),
  fullsize({ action }, host) {
    const { innerWidth: width, innerHeight: height } = host.page;
    host.VQ.execCommand('fullsize', { action, bounds: { top: 0, left: 0, width, height } });
  },
  awarenessChange: ({ userList }, host) => nameWriters(host, userList),
  // With code 102 the note stays as it is. Otherwise it must be stored as shared before share runs
  // again, or share would ask for another conversion.
  async rteConvertFinished({ code }, host) {
    if (code !== 102 && (await host.saveNote({ shared: true }))) share(host);
  },
  requestAuth: ({ serviceName }, host) =>
    host.VQ.execCommand('authtoken', { service: serviceName, token: 'local' }),
  // The prefix keeps these entries apart from the writer's number in the same storage. A missing
  // entry is given as undefined, not null.
  getFromCache: ({ href, correlationId }, host) =>
    host.VQ.execCommand('cacheddata', {
      cacheRequest: { correlationId },
      data: sessionStorage.getItem(`cache ${href}`) ?? undefined,
    }),
  saveInCache: ({ href, data }) => sessionStorage.setItem(`cache ${href}`, data),
};

export const kordo: HostProgram<KordoOperations, StyleState> = {
  id: 'kordo',
  name: 'Editor',
  showsNote: true,
  page: ({ client }) => `kordo-${client}.html`,
  hostObjects: { noteEditor: ['onWebViewLoaded', 'handlePageEvent'] },
  onCall(_, method, [name, info], host) {
    // A tab that closes runs no more timers.
    if (name === 'titleChanged') void host.saveNote({ title: JSON.parse(info).title });
    // The app answers later, never within the page's own call.
    else if (method === 'onWebViewLoaded') setTimeout(() => setup(host));
    else hearEditor(name, info, host);
  },
  opens: ({ contentClass, shared }) => contentClass !== 'MINDMAP' && shared !== 'dravo',
  // The strict comparison makes an answer without the field count as no changes.
  hasChanges: host =>
    readAnswer<{ contentChanged: boolean }>(host.VQ.queryCommandValue('changes')).contentChanged === true,
  // All matches are marked first, then the one at the index is set off. An index past the end
  // passes an empty list, which takes away the former mark and scrolls nowhere.
  find(host, value, index) {
    const { count = 0, items = [] } = readAnswer<{ count: number; items: Box[][] }>(
      host.VQ.queryCommandValue('search', { value }),
    );
    host.VQ.execCommand('accentuate', value);
    showCurrentMatch(host.page, items[index] ?? []);
    return count;
  },
  setDarkmode: (host, isDark) => host.VQ.execCommand('darkmode', isDark),
  showTitle(host, title) {
    // One that is being written stays: the app hears of it in a moment.
    const { document } = host.page;
    const isWritten = document.hasFocus() && document.activeElement?.matches('input, textarea');
    // The title is replaced only while the page still shows the one that the host's note holds; a
    // different one on the page is left alone.
    if (!isWritten && host.VQ.queryCommandValue('title') === host.note?.title)
      host.VQ.execCommand('title', title);
  },
  actions: [
    { name: 'Edit together in a second window', run: share },
    { name: 'Word document', run: exportWord },
    { name: 'Pictures', run: exportPictures },
    { name: 'Print', run: printNote },
    {
      name: 'Save as template',
      async run(host) {
        // The service takes the note as it is saved.
        const saving = kordo.hasChanges?.(host) ? host.saveContent() : host.saveNote({});
        // Whichever save was chosen must succeed, or no template is asked for.
        if (await saving) host.VQ.execCommand('createtemplate', { title: host.note?.title });
      },
    },
  ],
  // Desktop clients have the page's own bar at the top.
  Toolbar: props => isMobile(props.host.settings) && <FormattingToolbar {...props} />,
};

/**
 * Also serves the older editor's program. Parsing happens inside the timer, so the page's call
 * returns before any handler runs.
 */
export function hearEditor(name: string, text: string, host: EditorHost): void {
  setTimeout(async () => {
    const info = JSON.parse(text);
    const dialog = dialogOf(name);
    if (!dialog) return hear(notifications, name, info, host);
    const answer = await host.ask(dialog.request, info);
    // The id of the question goes back with the answer, so that the page can tell which of its
    // dialogs was meant.
    host.VQ.execCommand(dialog.resolve, { correlationId: info.correlationId, ...answer });
  });
}
