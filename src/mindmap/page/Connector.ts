/*
 * Stands between a loaded core and the host. For each core, setup subscribes a table of handlers
 * that note on the page which node is concerned and send the host a notification, some of them
 * only after checking the address involved. Switching modes takes two steps: changeMode records
 * the wish and ends the editing, and switchCore, a turn later, tells the host, takes the tree,
 * closes the old core and shows the tree in the new mode.
 */
import { addressRuns, sourceRuns } from '../../common/trust/addresses';
import type { EditorDelegator } from '../base/EditorDelegator';
import type { EventHandler } from '../base/events/EventManager';
import type { NodeClickPos } from '../base/NodeClickPos';
import { noteLives } from '../base/noteLives';
import { getHashMap } from '../base/tree/treeImages';
import type { MindMapRoot, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { CLIENT_NOTIFY } from './clientNotify';
import type { MindMapPage } from './MindMapPage';
import type { NotifyDelegator } from './NotifyDelegator';

interface AnalyticsEvent {
  action: string;
  label: string;
  category?: string;
  dimensions?: object;
}

/** Turns what happens in the loaded core into notifications, and changes one core for the other. */
export class Connector {
  readonly notifyDelegator: NotifyDelegator;
  readonly invoker: MindMapPage;
  /** The mode that was asked for last, while the switch waits for its turn. */
  private wantedMode?: string;

  constructor({ notifyDelegator, invoker }: { notifyDelegator: NotifyDelegator; invoker: MindMapPage }) {
    this.notifyDelegator = notifyDelegator;
    this.invoker = invoker;
  }

  setup({ editorDelegator: core }: { editorDelegator: EditorDelegator }): void {
    // A new core makes an earlier wish void: a switch that still waits finds no mode and does
    // nothing.
    this.wantedMode = undefined;
    // What a core says while its note ends would be taken for news of the next one.
    for (const [event, handler] of Object.entries(this.handlers(core)))
      core.subscribe(event, noteLives.current.guard(handler));
  }

  tellChange(core: Pick<EditorDelegator, 'getData'>): void {
    const { notifyDelegator, invoker } = this;
    notifyDelegator.notify(CLIENT_NOTIFY.CONTENT_CHANGED, {
      module: 'content',
      isEmpty: false,
      version: '1.0.0',
    });
    // Keeps the whole tree as text, taken afresh from the core on each change.
    invoker.currentData = JSON.stringify(core.getData());
  }

  private handlers(core: EditorDelegator): Record<string, EventHandler> {
    const page = this.invoker;
    const notify = (name: string, info?: object) => this.notifyDelegator.notify(name, info);
    // Passes on whatever the event carries, while signal below drops it and sends the bare name.
    const relay = (name: string) => (info?: object) => notify(name, info);
    const signal = (name: string) => () => notify(name);
    // The node is noted before anything is sent, so that a host that answers at once already finds
    // the right one. Several names go out in the order given.
    const askFor =
      (...names: string[]) =>
      (id: string) => {
        page.editNodeId = id;
        for (const name of names) notify(name);
      };
    const askForPicture = (name: string) => (id: string) => {
      // Kept apart from editNodeId, which clicks on other nodes overwrite while the picture is
      // being chosen.
      page.pictureNodeId = id;
      askFor(name)(id);
    };

    return {
      updated: () => this.tellChange(core),
      mounted() {
        notify(CLIENT_NOTIFY.CONTENT_LOADED, { module: 'content', version: '1.0.0' });
        // The mode is read when the event comes, not when the table is built.
        notify('editorMode', { mode: page.mode });
      },
      requestScreenfullChange: signal('requestScreenfullChange'),
      generatedShareImage: signal('generatedShareImage'),
      editRelatedUrl: askFor(CLIENT_NOTIFY.CREATE_LINK, CLIENT_NOTIFY.EDIT_RELATED_URL),
      linkClicked({ data: { id, relatedUrl } }: { data: { id: string; relatedUrl: RelatedUrl } }) {
        page.editNodeId = id;
        const { type, url } = relatedUrl;
        // The node is noted even if the address is held back; the host then just hears nothing of
        // the link.
        if (!addressRuns(url)) notify(CLIENT_NOTIFY.OPEN_NODE_LINK, { type, href: url, url });
      },
      // The right side runs only when sourceRuns says no, so such an address ends here without a
      // notification.
      openLink: ({ data }: { data?: { href?: string } }) =>
        sourceRuns(data?.href) || notify(CLIENT_NOTIFY.OEPN_LINK, data),
      editedNodeChanged(id: string) {
        page.editNodeId = id;
      },
      editImage: askForPicture(CLIENT_NOTIFY.EDIT_IMAGE),
      insertImage: askForPicture(CLIENT_NOTIFY.INSERT_IMAGE),
      previewImage: ({ data: { url = '', hash = '' } }: { data: RelatedImage }) =>
        sourceRuns(url) || notify(CLIENT_NOTIFY.PREVIEW_IMAGE, { url, hash }),
      zoomout: signal(CLIENT_NOTIFY.ZOOMOUT),
      zoomin: signal(CLIENT_NOTIFY.ZOOMIN),
      deleteImage({ data: { id, hash } }: { data: { id: string; hash: string } }) {
        page.editNodeId = id;
        // False for a hash the page has no resource for. Asking for an own property keeps a hash
        // from matching an inherited name.
        const resource = Object.hasOwn(page.resourcesMap, hash) && page.resourcesMap[hash];
        // The note's resource may go only with the last node that shows it. The page knows none of a picture
        // that somebody else has put in since.
        if (!resource || getHashMap(core.getData() as MindMapRoot)[hash] > 1) core.handleNodeImageDelete(id);
        else notify(CLIENT_NOTIFY.DELETE_IMAGE, { resourceGuid: resource.guid });
      },
      firstSave: ({ name }: { name: string }) => notify(CLIENT_NOTIFY.TITLE_CHANGED, { title: name }),
      // Editing comes before the id: with an id alone the type is node, and with neither it is
      // blank. A click on blank space also clears the noted node, as id is then undefined.
      nodeClicked({ id, editing = false, pos }: { id?: string; editing?: boolean; pos?: NodeClickPos } = {}) {
        page.editNodeId = id;
        notify(CLIENT_NOTIFY.MINDMAP_CLICK, { type: editing ? 'edit' : id ? 'node' : 'blank' });
        // Clicks reported without a position, as the outline's link badge does, end with the
        // general notification.
        if (!pos) return;
        notify(CLIENT_NOTIFY.NODE_CLICKED, pos);
        notify(CLIENT_NOTIFY.NODE_CLICK, pos);
      },
      nodeIconClicked({
        data: { id, icon = '', pos = {} },
      }: {
        data: { id: string; icon?: string; pos?: object };
      }) {
        page.editNodeId = id;
        notify(CLIENT_NOTIFY.NODE_ICON_CLICKED, { icon, pos });
      },
      richTextStatus: relay(CLIENT_NOTIFY.RICHTEXT_STATUS),
      changeMode: (mode: string) => this.changeMode(mode),
      toolbarStatus(status: { relatedUrl?: RelatedUrl }) {
        // Takes the link out of a copy, so the rest of the status still reaches the host when the
        // address is held back.
        const { relatedUrl, ...others } = status;
        notify(CLIENT_NOTIFY.TOOLBAR_STATUS, addressRuns(relatedUrl?.url) ? others : status);
      },
      focusChanged: relay(CLIENT_NOTIFY.FOCUS_CHANGED),
      nodeChanged: (id: string) => notify(CLIENT_NOTIFY.NODE_CHANGED, { id }),
      snapshotReady: (success: boolean) => notify(CLIENT_NOTIFY.SNAPSHOT_READY, { success }),
      triggerPopupNotify: signal(CLIENT_NOTIFY.TRIGGER_POPUP_NOTIFY),
      updatePopupStatus: relay(CLIENT_NOTIFY.UPDATE_POPUP_STATUS),
      nodeRemarkEditing: relay(CLIENT_NOTIFY.NODE_REMARK_EDITING),
      mindMappingAnalytics({ action, label, dimensions = {}, category }: AnalyticsEvent) {
        // Without a configuration the platform counts as no phone.
        const onPhone = ['ios', 'android'].includes(page.configs?.platform ?? '');
        // A category sent with the event wins. Otherwise phones get one by the current mode, and
        // other platforms an empty one.
        const usual = page.mode === 'mindmap' ? 'mindmap_editor' : 'mindmap_outline';
        notify(CLIENT_NOTIFY.ANALYTICS, {
          action,
          label,
          category: category || (onPhone ? usual : ''),
          dimensions,
        });
      },
      // The name is taken out of the details, so the host gets it as the notification's name and
      // not a second time among them.
      notify: ({ name = '', ...info }: { name?: string }) => notify(name, info),
    };
  }

  private changeMode(mode: string): void {
    const page = this.invoker;
    // A mode without a module of its own is ignored.
    if (!Object.hasOwn(page.modules, mode)) return;
    const isWaiting = this.wantedMode !== undefined;
    // Asked only when nothing waits. During a wait, a wish for the present mode must get through,
    // since it calls off the switch: in mode A, asking for B and then for A leaves A as the wish,
    // and switchCore does nothing.
    if (!isWaiting && page.mode === mode) return;
    this.wantedMode = mode;
    // The turn already planned reads the latest wish, so a second one isn't needed.
    if (isWaiting) return;
    // Comes after the wish is noted, so that a request made during this command counts as a later
    // wish.
    page.execCommand('cancelediting');
    // The text that was being edited is in the tree only after this turn.
    noteLives.current.setTimeout(() => this.switchCore());
  }

  private switchCore(): void {
    const { invoker: page, wantedMode: mode } = this;
    // Cleared before the host is told, so that a mode it asks for in its answer starts a switch of
    // its own.
    this.wantedMode = undefined;
    // Without a tree there is nothing to show, so the host isn't told of a switch either.
    if (!mode || mode === page.mode || !page.getTree()) return;
    // Remembered before the notification: afterwards, current may already belong to another note,
    // and isOver could no longer tell that this one has ended.
    const life = noteLives.current;
    this.notifyDelegator.notify(CLIENT_NOTIFY.MODE_CHANGED, { mode });
    // The host may answer with another note at once, or with a newer tree.
    const tree = life.isOver ? undefined : page.takeTree();
    if (!tree) return;
    // The old core closes while the page still has its mode, and the new mode is set before the
    // tree is shown in it.
    page.closeCore();
    page.mode = mode;
    page.showTree({ ...tree, mode }, mode);
  }
}
