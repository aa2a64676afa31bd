import { commonIcons } from '../../src/common/ui/icons/commonIcons';
import type { IconSymbol } from '../../src/common/ui/icons/iconSprite';
import { textIcons } from '../../src/common/ui/icons/textIcons';
import { mindMapIcons } from '../../src/mindmap/base/ui/mindMapIcons';
import { indentIcons } from '../../src/mindmap/outline/chrome/indentIcons';
import { type HostContext, type HostProgram, isMobile, type NoteResource } from './program';
import { Toolbar } from './Toolbar';

/** The page has its own names for the clients. */
const platforms = { android: 'android', ios: 'ios', mac: 'mac', win: 'windows', web: 'zentova' } as const;

const locales = { en: 'en', zh_CN: 'zh-CN', zh_TW: 'zh_TW' } as const;

const resourceOf = ({ hash, url }: NoteResource) => ({ hash, url, guid: hash, baseUrl: url });

function setup(host: HostContext): void {
  const { settings, note, page } = host;
  if (!note) return;
  host.call('setup', {
    theme: settings.darkmode ? 'dark' : 'light',
    rte: {
      vqml: note.vqml === '<vq-note></vq-note>' ? '' : note.vqml,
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

function runShortcut(host: HostContext, event: KeyboardEvent): void {
  if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
  const key = event.key.toLowerCase();
  const command = key === 'y' || (key === 'z' && event.shiftKey) ? 'redo' : key === 'z' && 'undo';
  // A text that is being written has steps of its own.
  if (!command || (event.target as Element).closest?.('[contenteditable="true"], textarea, input')) return;
  event.preventDefault();
  host.call('execCommand', command);
}

function useClipboard(host: HostContext, event: ClipboardEvent, type: 'copy' | 'cut' | 'paste'): void {
  const { clipboardData } = event;
  const field = (event.target as Element).closest?.('textarea, input, [contenteditable="true"]');
  if (!clipboardData || (field && type !== 'paste')) return;
  if (type === 'paste') {
    const plain = clipboardData.getData('text/plain');
    event.preventDefault();
    host.call('execCommand', 'paste', { html: clipboardData.getData('text/html'), plain, plaintext: plain });
    return;
  }
  const answer = host.call('queryCommandValue', 'copy');
  if (!answer || answer === 'false') return;
  const { plain, html } = JSON.parse(answer);
  event.preventDefault();
  clipboardData.setData('text/plain', plain);
  clipboardData.setData('text/html', html);
  if (type === 'cut') host.call('execCommand', 'deletenode');
}

function pickImage(host: HostContext): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  input.onchange = async () => {
    const [file] = input.files ?? [];
    if (!file) return;
    const resource = await host.addResource(file);
    await host.saveNote({ resources: { ...host.note?.resources, [resource.hash]: resource } });
    const { width, height } = await createImageBitmap(file);
    host.call('execCommand', 'resources', [{ ...resourceOf(resource), width, height }]);
  };
  input.click();
}

function editLink(host: HostContext): void {
  const { url = '', type = 'link' } = JSON.parse(host.call('queryCommandValue', 'createlink') || '{}');
  const address = prompt('Address of the link', url || 'https://');
  if (address) host.call('execCommand', 'createlink', { url: address, title: '', type });
  else if (address === '' && url) host.call('execCommand', 'unlink');
}

function openLink(host: HostContext, { type, href }: { type?: string; href?: string }): void {
  if (type === 'note') {
    host.openNote(String(href).replace(/^.*\//, ''));
    return;
  }
  const link = URL.parse?.(String(href), location.href);
  if (link && /^(https?|mailto|tel):$/.test(link.protocol)) window.open(link.href, '_blank', 'noopener');
}

/** The page opens a map at its full size. Each step takes a tenth off; below a half nobody could read it. */
function showWholeMap(host: HostContext): void {
  const { document, innerWidth } = host.page;
  const reaches = [...document.querySelectorAll('.node__content-text')].map(text => {
    const { left, right } = text.getBoundingClientRect();
    return Math.max(innerWidth / 2 - left, right - innerWidth / 2);
  });
  const room = innerWidth / 2 - (isMobile(host.settings) ? 0 : 80);
  for (let scale = 1; scale > 0.55 && scale * Math.max(...reaches) > room; scale -= 0.1)
    host.call('execCommand', 'zoomout');
}

const notifications: Record<string, (info: any, host: HostContext) => unknown> = {
  contentChanged: (_, host) => host.saveContent(),
  editorMode: ({ mode }, host) => mode === 'mindmap' && showWholeMap(host),
  titleChanged: ({ title }, host) => host.saveNote({ title }),
  toolbarStatus: (info, host) => host.setToolbarState(info),
  createlink: (_, host) => editLink(host),
  openNodeLink: (info, host) => openLink(host, info),
  openLink: (info, host) => openLink(host, info),
  insertImage: (_, host) => pickImage(host),
  editImage: (_, host) => pickImage(host),
  exportImageFinish({ success, result }) {
    if (!success) return;
    const link = document.createElement('a');
    link.href = result;
    link.download = 'mind map.png';
    link.click();
  },
};

/** Command, icon, name, and the field of the page's state that allows it. */
const buttons: [string, IconSymbol, string, string?][] = [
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
function MindMapToolbar({ state, host }: { state: Record<string, boolean> | undefined; host: HostContext }) {
  if (!isMobile(host.settings)) return null;
  return (
    <Toolbar
      name="Node"
      buttons={buttons.map(([command, icon, name, permission]) => ({
        icon,
        name,
        disabled: permission !== undefined && !state?.[permission],
        run: () => host.call('execCommand', command, command === 'opennodeiconselector' ? 'true' : undefined),
      }))}
    />
  );
}

/** A note that is a mind map. */
export const mindmap: HostProgram = {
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
      setTimeout(() => notifications[name](JSON.parse(info), host));
  },
  hasChanges: host => host.call('queryCommandState', 'rte.changes') === true,
  find(host, text) {
    if (text) host.call('execCommand', 'find', JSON.stringify([text]));
    else host.call('execCommand', 'destroyhighlightbar');
    return undefined;
  },
  actions: [
    {
      name: 'Map or outline',
      run(host) {
        const mode = host.call('queryCommandValue', 'mode') === 'outline' ? 'mindmap' : 'outline';
        host.call('execCommand', 'switchmode', mode);
      },
    },
    { name: 'Picture', run: host => host.call('execCommand', 'exportimage') },
    {
      name: 'Fold all',
      run: host => host.call('execCommand', 'togglechildren', { depth: 1, foldStatus: 'fold' }),
    },
    {
      name: 'Unfold all',
      run: host => host.call('execCommand', 'togglechildren', { depth: 1, foldStatus: 'unfold' }),
    },
  ],
  Toolbar: MindMapToolbar,
};
