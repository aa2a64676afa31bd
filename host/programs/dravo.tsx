import { FormattingToolbar } from './FormattingToolbar';
import { loaded } from './insertions';
import { keepClipboard, kordo, runShortcut, writer } from './kordo';
import type { HostContext, HostProgram } from './program';

function start(host: HostContext): void {
  host.page?.document.addEventListener('paste', keepClipboard, true);
  host.page?.document.addEventListener('keydown', event => runShortcut(host, event), true);
  setup(host);
}

function setup(host: HostContext): void {
  const { settings, note, page } = host;
  if (!page || !note) return;
  const { id, name } = writer();
  host.call('setup', {
    preferredEditor: 'dravo',
    note: { guid: note.guid, title: note.title, contentClass: note.contentClass },
    rte: {
      vqml: note.vqml,
      locale: settings.locale,
      resources: Object.fromEntries(
        loaded(Object.values(note.resources ?? {})).map(file => [file.hash, file]),
      ),
      trackStateChanges: ['insertorderedlist', 'insertunorderedlist'],
      typebehind: { url: true, email: true, horizontalrule: true, list: true, todo: true },
    },
    env: { client: settings.client, margin: { note: { left: 20, right: 20, top: 12 } } },
    realtime: {
      enabled: Boolean(note.shared),
      commenting: true,
      url: `${page.location.origin.replace('http', 'ws')}/rooms`,
    },
    user: {
      userID: id,
      displayName: name,
      serviceHost: page.location.origin,
      shardID: 'desk',
      authToken: 'local',
    },
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '1', actionNotification: '1' },
    clipboard: { intercept: true },
    darkmode: settings.darkmode,
  });
}

/** The first page that connects hands the note to the collaboration service. */
async function share(host: HostContext): Promise<void> {
  if (!host.note?.shared) {
    if (!(await host.saveContent()) || !(await host.saveNote({ shared: 'dravo' }))) return;
    setup(host);
  }
  window.open(`/#${host.note?.guid}`, '_blank', 'noopener');
}

/** The same notes in the older editor. */
export const dravo: HostProgram = {
  id: 'dravo',
  name: 'Older editor',
  showsNote: true,
  page: ({ client }) => `dravo-${client}.html`,
  hostObjects: kordo.hostObjects,
  onCall(object, method, args, host) {
    if (args[0] === 'ready') setTimeout(() => start(host));
    else if (method !== 'onWebViewLoaded') kordo.onCall(object, method, args, host);
  },
  opens: note => note.shared === 'dravo' || (!note.shared && kordo.opens!(note)),
  hasChanges: host => host.call('queryCommandValue', 'changes') === 'true',
  find(host, value, index) {
    const { count, items = [] } = JSON.parse(host.call('queryCommandValue', 'find', { value }) || '{}');
    host.call('execCommand', 'accentuate', { boxes: items, selectedBoxIndex: index, clearFirst: true });
    return count;
  },
  actions: [
    { name: 'Edit together in a second window', run: share },
    { name: 'Comment archive', run: host => host.call('execCommand', 'comment', { action: 'openarchive' }) },
  ],
  Toolbar: props => (
    <FormattingToolbar
      {...props}
      without={['Write with AI', 'Heading 1', 'Heading 2', 'Check list', 'Quote', 'Callout']}
    />
  ),
};
