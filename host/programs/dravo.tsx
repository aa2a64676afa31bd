import { FormattingToolbar } from './FormattingToolbar';
import { loaded } from './insertions';
import { keepClipboard, kordo, runShortcut } from './kordo';
import type { HostContext, HostProgram } from './program';

function setup(host: HostContext): void {
  const { settings, note, page } = host;
  if (!page || !note) return;
  page.document.addEventListener('paste', keepClipboard, true);
  page.document.addEventListener('keydown', event => runShortcut(host, event), true);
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
    user: { userID: '1', displayName: 'Writer', serviceHost: page.location.origin, authToken: 'local' },
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '1', actionNotification: '1' },
    clipboard: { intercept: true },
    darkmode: settings.darkmode,
  });
}

/** The same notes in the older editor. */
export const dravo: HostProgram = {
  id: 'dravo',
  name: 'Older editor',
  showsNote: true,
  page: ({ client }) => `dravo-${client}.html`,
  hostObjects: kordo.hostObjects,
  onCall(object, method, args, host) {
    if (args[0] === 'ready') setTimeout(() => setup(host));
    else if (method !== 'onWebViewLoaded') kordo.onCall(object, method, args, host);
  },
  // The rooms of this app hold notes in the form of the other editor.
  opens: note => !note.shared && kordo.opens!(note),
  hasChanges: host => host.call('queryCommandValue', 'changes') === 'true',
  find(host, value, index) {
    const { count, items = [] } = JSON.parse(host.call('queryCommandValue', 'find', { value }) || '{}');
    host.call('execCommand', 'accentuate', { boxes: items, selectedBoxIndex: index, clearFirst: true });
    return count;
  },
  Toolbar: props => (
    <FormattingToolbar
      {...props}
      without={['Write with AI', 'Heading 1', 'Heading 2', 'Check list', 'Quote', 'Callout']}
    />
  ),
};
