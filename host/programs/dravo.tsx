/*
 * Runs the older editor for a note and gives it the same outward shape as the other editor's
 * program. The page's 'ready' call leads to start, which adds the listeners and then calls setup
 * to hand over note, settings and writer. Later calls go to hearEditor, so both editors answer
 * notifications from one table. Sharing marks the note as 'dravo' and runs setup again, because
 * the realtime switch is read from the note there.
 */
import type { SetupConfig } from '../../src/common/host/mediator/SetupConfig';
import type { DravoCommandName } from '../../src/dravo/shell/commandNames';
import type { StyleState } from '../../src/kordo/base/store/slices/toolbar/selectMenu';
import type { EditorOperations } from './editorHost';
import { FormattingToolbar } from './FormattingToolbar';
import { insertDropped, loaded } from './insertions';
import { hearEditor, keepClipboard, kordo, mayShare, runShortcut, writer } from './kordo';
import { readAnswer } from './pageMessages';
import type { HostContext, HostProgram } from './program';

/**
 * The intersection adds this page's own command names to the shared signatures, so one host fits
 * both these calls and the helpers written for EditorHost.
 */
type DravoOperations = EditorOperations & {
  setup(config: SetupConfig): unknown;
  execCommand(name: DravoCommandName, value?: unknown): unknown;
  queryCommandValue(name: DravoCommandName, argument?: unknown): unknown;
};

/** Their buttons show where they are on, and where they can't be used. */
const followed = (
  'bold italic underline strikethrough insertunorderedlist insertorderedlist inserttodo codeblock ' +
  'inserttable inserthorizontalrule justifyleft justifycenter outdent indent'
).split(' ');

/**
 * Runs once for each 'ready'. Sharing calls setup alone, since going through here again would add
 * the drop handler a second time.
 */
function start(host: HostContext<DravoOperations>): void {
  host.page?.document.addEventListener('paste', keepClipboard, true);
  host.page?.document.addEventListener('drop', event =>
    // The newer editor has marked the place.
    insertDropped(host, event, () => host.VQ.execCommand('setRangeInCurrMouse')),
  );
  host.page?.document.addEventListener('keydown', event => runShortcut(host, event), true);
  setup(host);
}

function setup(host: HostContext<DravoOperations>): void {
  const { settings, note, page } = host;
  if (!page || !note) return;
  const { id, name } = writer();
  // Replacing the first "http" keeps the security of the page: http becomes ws, and https becomes
  // wss.
  host.VQ.setup({
    preferredEditor: 'dravo',
    note: { guid: note.guid, title: note.title, contentClass: note.contentClass },
    rte: {
      vqml: note.vqml,
      locale: settings.locale,
      resources: Object.fromEntries(
        loaded(Object.values(note.resources ?? {})).map(file => [file.hash, file]),
      ),
      trackStateChanges: followed,
      trackEnabledChanges: followed,
      typebehind: { url: true, email: true, horizontalrule: true, list: true, todo: true },
    },
    env: {
      client: settings.client,
      // In a Mac's older web view the app draws attachments itself.
      isWKWebview: settings.client === 'mac',
      margin: { note: { left: 20, right: 20, top: 12 } },
    },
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
    templates: { enabled: true, url: page.location.origin },
    platform: { confirmAlert: '1', optionsPopup: '1', formDialog: '1', actionNotification: '1' },
    clipboard: { intercept: true },
    darkmode: settings.darkmode,
  });
}

/** The first page that connects hands the note to the collaboration service. */
async function share(host: HostContext<DravoOperations>): Promise<void> {
  // The content has to be saved before the note is marked as shared, and a failure of either save
  // ends the attempt with no window opened.
  if (!host.note?.shared) {
    if (!(await mayShare(host))) return;
    if (!(await host.saveContent()) || !(await host.saveNote({ shared: 'dravo' }))) return;
    setup(host);
  }
  window.open(`/#${host.note?.guid}`, '_blank', 'noopener');
}

/** The same notes in the older editor. */
export const dravo: HostProgram<DravoOperations, StyleState> = {
  id: 'dravo',
  name: 'Older editor',
  showsNote: true,
  page: ({ client }) => `dravo-${client}.html`,
  hostObjects: kordo.hostObjects,
  onCall(_, method, [name, info], host) {
    // The delay lets the page's own call return before setup calls back into it.
    if (name === 'ready') setTimeout(() => start(host));
    else if (method !== 'onWebViewLoaded') hearEditor(name, info, host);
  },
  // A note shared through the other editor carries true instead of 'dravo' and is refused here; an
  // unshared one follows the other editor's rule, which leaves out mind maps.
  opens: note => note.shared === 'dravo' || (!note.shared && kordo.opens!(note)),
  hasChanges: host => host.VQ.queryCommandValue('changes') === 'true',
  find(host, value, index) {
    // Asked for nothing, the page answers with its last matches.
    const { count = 0, items = [] } = readAnswer<{ count: number; items: object[][] }>(
      value && host.VQ.queryCommandValue('find', { value }),
    );
    // A match has a box in each of its lines.
    const selectedBoxIndex = items.slice(0, index).flat().length;
    // The index counts boxes, not matches: with matches of 1, 3 and 2 boxes, index 2 gives 1 + 3 =
    // 4, the zero-based place of the third match's first box.
    host.VQ.execCommand('accentuate', { boxes: items, selectedBoxIndex, clearFirst: true });
    return count;
  },
  setDarkmode: (host, isDark) => host.VQ.execCommand('darkmode', isDark),
  actions: [
    { name: 'Edit together in a second window', run: share },
    { name: 'Comment archive', run: host => host.VQ.execCommand('comment', { action: 'openarchive' }) },
  ],
  Toolbar: props => (
    <FormattingToolbar
      {...props}
      without={['Write with AI', 'Heading 1', 'Heading 2', 'Check list', 'Quote', 'Callout']}
    />
  ),
};
