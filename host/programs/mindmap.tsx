import { commonIcons } from '../../src/common/ui/icons/commonIcons';
import type { IconSymbol } from '../../src/common/ui/icons/iconSprite';
import { textIcons } from '../../src/common/ui/icons/textIcons';
import { generateVqmlWithData, readTreeOfNote } from '../../src/mindmap/base/tree/treeStorage';
import { walkTree } from '../../src/mindmap/base/tree/walkTree';
import { mindMapIcons } from '../../src/mindmap/base/ui/mindMapIcons';
import { indentIcons } from '../../src/mindmap/outline/chrome/indentIcons';
import type { MindMapNotifications } from '../../src/mindmap/page/NotifyDelegator';
import type { MindMapCommandName, VQInterface } from '../../src/mindmap/page/VQInterface';
import { askText } from './dialogs';
import { addFiles, byHash } from './insertions';
import { hear, type Listeners, readAnswer } from './pageMessages';
import { type HostContext, type HostProgram, isMobile, type Note, type NoteResource } from './program';
import { Toolbar } from './Toolbar';
import { endTypingAhead } from './typedAhead';

type Host = HostContext<VQInterface>;
type ToolbarStatus = MindMapNotifications['toolbarStatus'];

/** The page has its own names for the clients. */
const platforms = { android: 'android', ios: 'ios', mac: 'mac', win: 'windows', web: 'zentova' } as const;

const locales = { en: 'en', zh_CN: 'zh-CN', zh_TW: 'zh_TW' } as const;

const resourceOf = ({ hash, url }: NoteResource) => ({ hash, url, guid: hash, baseUrl: url });

const isEmpty = (note: Note | undefined) => note?.vqml === '<vq-note></vq-note>';

function setup(host: Host): void {
  const { settings, note, page } = host;
  // Another page has taken its place.
  if (!page || !note) return;
  host.VQ.setup({
    theme: settings.darkmode ? 'dark' : 'light',
    rte: {
      vqml: isEmpty(note) ? '' : note.vqml,
      locale: locales[settings.locale],
      platform: platforms[settings.client],
      active: true,
      resources: Object.values(note.resources ?? {}).map(resourceOf),
    },
    note: { guid: note.guid },
    user: { serviceHost: page.location.origin, authToken: 'local' },
  });
  page.document.addEventListener('keydown', event => runShortcut(host, event), true);
  for (const type of ['copy', 'cut', 'paste'] as const)
    page.document.addEventListener(type, event => useClipboard(host, event as ClipboardEvent, type));
}

function runShortcut(host: Host, event: KeyboardEvent): void {
  if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
  const key = event.key.toLowerCase();
  const command = key === 'y' || (key === 'z' && event.shiftKey) ? 'redo' : key === 'z' && 'undo';
  // A text that is being written has steps of its own.
  if (!command || (event.target as Element).closest?.('[contenteditable="true"], textarea, input')) return;
  event.preventDefault();
  host.VQ.execCommand(command);
}

/** Nodes may come out of another map, whose pictures this one knows nothing of. */
async function addPicturesOf(host: Host, copied: string): Promise<void> {
  const known: Note['resources'] = Object.assign({}, ...(await host.notes()).map(note => note.resources));
  const pictures = Object.values(known ?? {}).filter(({ hash }) => copied.includes(hash));
  if (pictures.length) await host.saveNote({ resources: { ...byHash(pictures), ...host.note?.resources } });
}

function useClipboard(host: Host, event: ClipboardEvent, type: 'copy' | 'cut' | 'paste'): void {
  const { clipboardData } = event;
  // By the event's way: a text that was cut whole has left the page by now.
  const field = event
    .composedPath()
    .find(target => (target as Element).matches?.('textarea, input, [contenteditable="true"]'));
  if (!clipboardData || (field && type !== 'paste')) return;
  if (type === 'paste') {
    const plain = clipboardData.getData('text/plain');
    const html = clipboardData.getData('text/html');
    event.preventDefault();
    host.VQ.execCommand('paste', { html, plain, plaintext: plain });
    host.stayFor(addPicturesOf(host, html));
    return;
  }
  const answer = host.VQ.queryCommandValue('copy');
  if (!answer || answer === 'false') return;
  const { plain, html } = JSON.parse(answer);
  const isOutline = host.VQ.queryCommandValue('mode') === 'outline';
  // A picture alone has neither, and a caret in an outline no words: there is nothing to paste back.
  if (!plain && (isOutline || !html)) return;
  event.preventDefault();
  clipboardData.setData('text/plain', plain);
  clipboardData.setData('text/html', html);
  // Words on the card of a link or remark come without markup, and can only be copied: their node stays.
  if (type === 'cut' && html) host.VQ.execCommand(isOutline ? 'cut' : 'deletenode');
}

function pickImage(host: Host): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  const insert = async () => {
    const [resource] = await addFiles(host, [...(input.files ?? [])]);
    if (!resource) return;
    const picture = Object.assign(new Image(), { src: resource.url });
    const isShown = await picture.decode().then(
      () => true,
      () => false,
    );
    if (!isShown) {
      const titleText = 'This picture can’t be shown here';
      const request = { titleText, bodyText: resource.filename, cancelText: 'Close' };
      host.stayFor(host.ask('showConfirmAlert', request));
      return;
    }
    await host.saveNote({ resources: { ...host.note?.resources, [resource.hash]: resource } });
    const { naturalWidth: width, naturalHeight: height } = picture;
    host.VQ.execCommand('resources', [{ ...resourceOf(resource), width, height }]);
  };
  input.onchange = () => host.stayFor(insert());
  input.click();
}

async function editLink(host: Host): Promise<void> {
  const { url = '', type = 'link' } = JSON.parse(host.VQ.queryCommandValue('createlink') || '{}');
  const address = await askText(host.ask, url ? 'Edit the link' : 'Add a link', 'Address', url || 'https://');
  if (address) host.VQ.execCommand('createlink', { url: address, title: '', type });
  else if (address === '' && url) host.VQ.execCommand('unlink');
}

function openLink(host: Host, { type, href }: MindMapNotifications['openLink']): void {
  if (type === 'note') {
    host.openNote(String(href).replace(/^.*\//, ''));
    return;
  }
  const link = URL.parse?.(String(href), location.href);
  if (link && /^(https?|mailto|tel):$/.test(link.protocol)) window.open(link.href, '_blank', 'noopener');
}

/** The page opens a map at its full size. Each step takes a tenth off, as long as one can read it. */
function showWholeMap(host: Host): void {
  const width = host.page?.document.getElementById('tree__group')?.getBoundingClientRect().width ?? 0;
  const [smallest, tools] = isMobile(host.settings) ? [0.8, 80] : [0.5, 200];
  const room = host.page?.innerWidth - tools;
  for (let scale = 1; scale > smallest + 0.05 && scale * width > room; scale -= 0.1)
    host.VQ.execCommand('zoomout');
}

/** Who makes a map wants to write in it. The root of a new one is always the same. */
function writeInNewRoot(host: Host): void {
  if (!host.page || !isEmpty(host.note)) return;
  // All in one turn: no key comes between the text so far and what is written on.
  endTypingAhead(text => {
    host.page?.focus();
    host.VQ.execCommand('navigateto', '1');
    if (!text) return;
    host.VQ.execCommand('editnode');
    const plain = text.replace(/\s*\n\s*/g, ' ');
    host.VQ.execCommand('paste', { plain, plaintext: plain });
  });
}

const notifications: Listeners<MindMapNotifications, VQInterface> = {
  contentChanged: (_, host) => host.saveContent(),
  editorMode({ mode }, host) {
    if (mode !== 'mindmap') return;
    showWholeMap(host);
    writeInNewRoot(host);
  },
  toolbarStatus: (info, host) => host.setToolbarState(info),
  createlink: (_, host) => editLink(host),
  openNodeLink: (info, host) => openLink(host, info),
  openLink: (info, host) => openLink(host, info),
  insertImage: (_, host) => pickImage(host),
  editImage: (_, host) => pickImage(host),
  previewImage({ hash }, host) {
    const url = host.note?.resources?.[hash]?.url;
    if (url) window.open(url, '_blank', 'noopener');
  },
  /**
   * No other node shows it. The page takes the note without the picture as it takes any newer one: no undo would
   * bring it back.
   */
  async deleteImage({ resourceGuid }, host) {
    const request = { titleText: 'Delete this picture?', confirmText: 'Delete' };
    if ((await host.ask('showConfirmAlert', request)).result !== 'confirmed') return;
    const { value } = readAnswer<{ value: string }>(host.VQ.queryCommandValue('content'));
    if (!value) return;
    const tree = readTreeOfNote(value);
    for (const node of walkTree(tree)) if (node.relatedImage?.hash === resourceGuid) delete node.relatedImage;
    host.VQ.execCommand('content', { content: generateVqmlWithData(tree) });
    await host.saveContent();
  },
  exportImageFinish({ success, result }) {
    if (!success) return;
    const link = document.createElement('a');
    link.href = result;
    link.download = 'mind map.png';
    link.click();
  },
};

/** What is marked in a page. It marks the last of a burst of searches, after a while. */
const searched = new WeakMap<Window, string>();
const markDelay = 700;

/** Command, icon, name, and the field of the page's state that allows it. */
const buttons: [MindMapCommandName, IconSymbol, string, string?][] = [
  ['undo', textIcons.undo, 'Undo'],
  ['redo', textIcons.redo, 'Redo'],
  ['addchildnode', mindMapIcons.child, 'Add child node', 'canAddChild'],
  ['addsiblingnode', mindMapIcons.sibling, 'Add sibling node', 'canAddSibling'],
  ['editnode', commonIcons.pencil, 'Edit', 'canAddChild'],
  ['decreaseindent', indentIcons.decrease, 'Outdent', 'canDecreaseIndent'],
  ['increaseindent', indentIcons.increase, 'Indent', 'canIncreaseIndent'],
  ['createlinkbymenu', mindMapIcons.link, 'Link', 'canEditLink'],
  ['editnoderemark', mindMapIcons.remark, 'Remark', 'canAddChild'],
  ['opennodeiconselector', mindMapIcons.smile, 'Icon', 'canEditNodeIcon'],
  ['togglechildren', mindMapIcons.minus, 'Fold', 'canAddChild'],
  ['deletenode', commonIcons.trash, 'Delete', 'canDeleteNode'],
];

/** A phone's app draws the tools for the selected node below the map. */
function MindMapToolbar({ state, host }: { state?: ToolbarStatus; host: Host }) {
  if (!isMobile(host.settings)) return null;
  return (
    <Toolbar
      name="Node"
      buttons={buttons.map(([command, icon, name, permission]) => ({
        icon,
        name,
        disabled: permission !== undefined && !state?.[permission],
        run: () => host.VQ.execCommand(command, command === 'opennodeiconselector' ? 'true' : undefined),
      }))}
    />
  );
}

/** A note that is a mind map. */
export const mindmap: HostProgram<VQInterface, ToolbarStatus> = {
  id: 'mindmap',
  name: 'Mind map',
  showsNote: true,
  opens: ({ contentClass }) => contentClass === 'MINDMAP',
  newNote: { contentClass: 'MINDMAP', title: 'Mind map' },
  page: () => 'mindmap/index.html',
  hostObjects: { noteEditor: ['onMindmapViewLoaded', 'handlePageEvent'] },
  onCall(_, method, [name, info], host) {
    // The app answers later, never within the page's own call.
    if (method === 'onMindmapViewLoaded') setTimeout(() => setup(host));
    else if (Object.hasOwn(notifications, name))
      setTimeout(() => hear(notifications, name, JSON.parse(info), host));
  },
  hasChanges: host => host.VQ.queryCommandState('rte.changes') === true,
  titleIn: vqml => readTreeOfNote(vqml).name ?? '',
  async find(host, text, index) {
    if (searched.get(host.page) !== text) {
      searched.set(host.page, text);
      if (!text) host.VQ.execCommand('destroyhighlightbar');
      else host.VQ.execCommand('find', JSON.stringify([text]));
      await new Promise(resolve => setTimeout(resolve, markDelay));
    }
    // By then another page may have taken its place.
    const marks = [...(host.page?.document.querySelectorAll<HTMLElement>('.highlight') ?? [])];
    for (const mark of marks) mark.style.backgroundColor = '';
    if (marks[index]) marks[index].style.backgroundColor = 'var(--current-match-color)';
    marks[index]?.scrollIntoView({ block: 'center', inline: 'center' });
    return marks.length;
  },
  setDarkmode: (host, isDark) => host.VQ.execCommand('darkmode', isDark),
  actions: [
    {
      name: 'Map or outline',
      run(host) {
        const mode = host.VQ.queryCommandValue('mode') === 'outline' ? 'mindmap' : 'outline';
        host.VQ.execCommand('switchmode', mode);
      },
    },
    { name: 'Picture', run: host => host.VQ.execCommand('exportimage') },
    {
      name: 'Fold all',
      run: host => host.VQ.execCommand('togglechildren', { depth: 1, foldStatus: 'fold' }),
    },
    {
      name: 'Unfold all',
      run: host => host.VQ.execCommand('togglechildren', { depth: 1, foldStatus: 'unfold' }),
    },
  ],
  Toolbar: MindMapToolbar,
};
