/*
 * Stands between the page and one map: it builds the layout from the page's configs, then passes
 * the page's calls on to it. Start-up waits for the locale, so until then, and again after
 * cleanup, there is no layout, and calls that need one do nothing or answer with an empty value.
 * Changes to nodes go through layout.changes, which refuses them while the map is read-only and
 * records them for undo. Calls that mean the current selection first go through settled(), so that
 * pending taps and typing count.
 */
import { addressAsksForAI, getAIServiceStatus } from '../base/ai/getAIServiceStatus';
import type { CarryOver, CommandTable, EditorDelegator } from '../base/EditorDelegator';
import type { EventHandler } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { PLATFORM } from '../base/pageConstants';
import { pageObject } from '../base/pageObject';
import { catchUpSelection } from '../base/richText/typing/catchUpSelection';
import { linkOf, openTree } from '../base/tree/nodeRecords';
import type { CoreCommand } from './commands/CoreCommand';
import { queryCopy } from './commands/clipboard';
import { execs, queryValue } from './commands/coreCommands';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import { store } from './store';
import './mindMap.css';
import { env, isDesktopClient } from '../base/platform';
import type { BaseUrl, MindMapRoot, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate } from '../base/tree/walkTree';
import { i18n } from './i18n';
import { toDataUrl } from './picture/toDataUrl';
import { TreeLayout } from './TreeLayout';
import { treeContainer } from './viewport';

/**
 * The host may pass a record as an object or as JSON text. Text that isn't valid JSON throws out
 * of the calling method, before anything has been changed.
 */
const toRecord = <T>(value: T | string): T => (typeof value === 'string' ? JSON.parse(value) : value);

/** The mind map as the page drives it. */
export class MindMap implements EditorDelegator {
  /** None until the texts have loaded. */
  layout: TreeLayout | null = null;
  commands: CommandTable = { execs: {}, queryValue: {} };
  /**
   * Set by cleanup, so that an init still waiting for its texts builds no layout for a page that
   * has moved on.
   */
  private isGone = false;

  constructor(readonly configs: MindMapConfigs) {
    this.init();
  }

  /**
   * The constructor doesn't wait for this. What stands before the await has run when the
   * constructor returns; the layout and the commands come later, and configs.callback tells the
   * page that they are there.
   */
  private async init(): Promise<void> {
    const { configs } = this;
    const data = openTree(configs.data);
    configs.showAI = isDesktopClient(configs.platform)
      ? (configs.aiConfig?.helpMeWriteEnabled ?? false)
      : configs.platform === PLATFORM.ZENTOVA && addressAsksForAI();
    await i18n.setLocale(configs.locale || 'zh');
    // The page may have gone on to another note by now.
    if (this.isGone) return;
    env.setPlatform(configs.platform);
    this.commands = this.bindCommands();
    document.documentElement.dataset.theme = configs.theme === 'dark' ? 'dark' : 'light';
    this.layout = new TreeLayout({ data, configs });
    configs.callback?.();
    if (configs.platform === PLATFORM.ZENTOVA && !configs.showAI) this.askForAI(this.layout);
    if (env.isWeb()) this.layout.track({ action: 'show_mindmap', label: '' });
  }

  /** The map doesn't wait for the answer: the tool joins the others when it comes. */
  private async askForAI(layout: TreeLayout | null): Promise<void> {
    // The empty object stands in when there is no layout or no answer, so that reading showAI
    // can't throw.
    const { showAI } = (await layout?.life.inTime(getAIServiceStatus())) ?? {};
    if (showAI === '1') layout?.template.offerAI();
  }

  private bindCommands(): CommandTable {
    // Each bound command asks for the layout anew when it is called, and answers null without
    // running if there is none. It passes on one value; the name that execCommand hands over first
    // is ignored.
    const bind = (table: { readonly [name: string]: CoreCommand }) =>
      Object.fromEntries(
        Object.entries(table).map(([name, run]) => [
          name,
          (_name: string, value?: unknown) => this.settled() && run(this, value),
        ]),
      );
    return { execs: bind(execs), queryValue: bind(queryValue) };
  }

  /** The layout, for a call that may mean the selected node or text. */
  private settled(): TreeLayout | null {
    // Taps are settled before the text's selection is caught up and the layout handed out. A
    // caller that read the selected node without this could act on the one selected before.
    this.layout?.taps.settle();
    const { richTextEditor } = store.getState();
    if (richTextEditor) catchUpSelection(richTextEditor);
    return this.layout;
  }

  /** Through the page's own sender, since the host knows the page only. */
  notifyHost(name: string, info: object): void {
    pageObject()?.notifyDelegator?.notify(name, info);
  }

  /**
   * Without a layout the handler is dropped, not kept for later, so the first time to subscribe is
   * in configs.callback.
   */
  subscribe(event: string, handler: EventHandler): void {
    this.layout?.eventManager.subscribe(event, handler);
  }

  dispatch(event: string, info?: unknown): void {
    this.layout?.dispatch(event, info);
  }

  execCommand(name: string, ...values: unknown[]): unknown {
    // Asking for own names keeps inherited ones such as 'toString' from being called as commands.
    // An unknown name gives undefined here, and null in queryCommandValue.
    return Object.hasOwn(this.commands.execs, name)
      ? this.commands.execs[name](name, ...(values as never[]))
      : undefined;
  }

  queryCommandValue(name: string): unknown {
    return Object.hasOwn(this.commands.queryValue, name) ? this.commands.queryValue[name](name) : null;
  }

  /** A copy of the tree as it is stored, with the text that is being written. */
  getData(): MindMapRoot | Record<string, never> {
    const { layout } = this;
    if (!layout) return {};
    // The open text is stored first, or the copy would lack the latest words. Copying through JSON
    // keeps the caller's changes out of the tree.
    layout.note.edits.write();
    return JSON.parse(JSON.stringify(layout.getData()));
  }

  update(data: MindMapRoot, carryOver?: CarryOver): void {
    this.layout?.openDocument(openTree(data), carryOver);
  }

  getRootNodeTitle(): string {
    return this.getData().name ?? '';
  }

  canUndo(): boolean {
    return this.layout?.handler.canUndo() ?? false;
  }
  canRedo(): boolean {
    return this.layout?.handler.canRedo() ?? false;
  }
  undo(): void {
    this.layout?.handler.handleUndo();
  }
  redo(): void {
    this.layout?.handler.handleRedo();
  }

  changeMargin({ note }: { note: { top: number } }): void {
    // Kept even when there is no layout yet; the page itself is moved on phones only. A top of 48
    // gives '48px', and a missing note gives '0px'.
    this.configs.margin = { note };
    if (this.layout?.onPhone) treeContainer().style.marginTop = `${note?.top ?? 0}px`;
  }

  /** Without an id, the node that is edited or selected is meant. */
  private nodeOf(id: string | undefined) {
    // An id is looked up in the stored tree, not among the drawn nodes. An empty id counts as
    // none.
    const { layout } = this;
    // The host may answer for a node that has been folded away meanwhile.
    return layout && (id ? locate(layout.data, id)?.record : layout.singleNode?.data);
  }

  getNodeLink(id: string | undefined): string | null {
    const node = this.nodeOf(id);
    const relatedUrl = node && linkOf(node);
    return relatedUrl ? JSON.stringify(relatedUrl) : null;
  }

  handleNodeLinkChange(id: string | undefined, link: RelatedUrl | string): void {
    const current = toRecord(link);
    const node = this.nodeOf(id);
    const { layout, configs } = this;
    if (!node || !layout?.canWrite) return;
    // This is the link the node has now, read before the change replaces it. A node with a url is
    // tracked as 'success_edit', one without as 'success_add'.
    const { type, url } = node.relatedUrl ?? {};
    const category = 'mindmap_editor';
    if (configs.module)
      layout.track({
        category: 'brimleaf_mindmap',
        action: 'note_editor_block',
        label: 'tab_with_linknotes',
      });
    else {
      const action = type === 'note' ? 'click_edit_note_link' : 'click_edit_external_link';
      layout.track({ category, action, label: 'mode_mindmap' });
      layout.track({ category, action: 'insert_link', label: url ? 'success_edit' : 'success_add' });
    }
    layout.changes.handleNodeLinkChange(node.id, current);
  }

  createLinkByMenu(): void {
    // Stores nothing itself: the handler dispatches 'editRelatedUrl' with the node's id, and
    // handleNodeLinkChange is what stores a link.
    this.settled()?.handler.handleNodeLinkWantToChange();
  }

  unlink(id: string | undefined): void {
    const node = this.nodeOf(id);
    if (!node?.relatedUrl || !this.layout?.canWrite) return;
    // Chosen before the delete, since the record no longer has a link to tell the type by
    // afterwards.
    const action = node.relatedUrl.type === 'note' ? 'click_delete_note_link' : 'click_delete_external_link';
    this.layout?.track({ category: 'mindmap_editor', action, label: 'mode_mindmap' });
    this.layout?.changes.handleNodeLinkDelete(node.id);
  }

  nodeIncludeLink(): string {
    // The answer is the text 'true' or 'false', and 'false' when no single node is meant.
    return String(Boolean(this.layout?.singleNode?.data.relatedUrl));
  }

  getRightClickState(): string {
    // Without a layout both fields are undefined, which JSON leaves out, so the answer is '{}'.
    const { currentState, isNodeFolded } = this.layout ?? {};
    return JSON.stringify({ currentState, isNodeFolded });
  }

  handleNodeImageChange(id: string | undefined, image: RelatedImage | string): void {
    const current = toRecord(image);
    const node = this.nodeOf(id);
    if (!node) return;
    if (this.configs.module)
      this.layout?.track({
        category: 'brimleaf_mindmap',
        action: 'note_editor_block',
        label: 'tab_with_linknotes',
      });
    this.layout?.changes.handleNodeImageChange(node.id, current);
  }

  handleNodeImageDelete(id: string | undefined): void {
    const node = this.nodeOf(id);
    if (node) this.layout?.changes.handleNodeImageDelete(node.id);
  }

  setResourceBaseUrlList(list: BaseUrl[] | string): void {
    // The text 'null' parses to null, which becomes an empty list.
    this.layout?.setResourceBaseUrlList(toRecord(list) ?? []);
  }

  addCildNode(): void {
    // The new node opens for writing, as openEdit is true unless told otherwise. Without a single
    // selected node nothing is added.
    this.settled()?.changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE });
  }
  addSiblingNode(): void {
    // The root has no parent to hold a sibling, so nothing is added while it is selected.
    this.settled()?.changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_SIBLING_NODE });
  }
  deleteNode(): void {
    this.settled()?.changes.handleNodeDelete();
  }
  editNode(): void {
    this.settled()?.handler.handleNodeEditStart();
  }
  zoomIn(): void {
    this.layout?.zoomIn();
  }
  zoomOut(): void {
    this.layout?.zoomOut();
  }
  zoomReset(): void {
    this.layout?.zoomReset();
  }
  enterCallback(): void {
    this.settled()?.enterCallback();
  }

  switchTheme(dark: string): void {
    const { layout, configs } = this;
    // The host sends text: only 'true' means dark. The choice is kept in configs, where init reads
    // it if the layout isn't built yet.
    const isDark = dark === 'true';
    configs.theme = isDark ? 'dark' : 'light';
    document.documentElement.dataset.theme = configs.theme;
    layout?.switchTheme(isDark);
  }

  snapshotStart({ title = '' }: { title?: string }): void {
    this.layout?.snapshot.start(title);
  }
  snapshotFinish(): void {
    this.layout?.snapshot.finish();
  }

  /** A fresh picture of the tree, for the note. */
  getContentDataUrl(): string {
    const { layout } = this;
    if (!layout) return '';
    try {
      // Kept on the layout, because exportImage hands out this last picture without drawing a new
      // one. After a failure that is the empty text, not an older picture.
      layout.imageDataUrl = toDataUrl(layout) ?? '';
    } catch (error) {
      // The tree is saved without its picture rather than not at all.
      console.error('drawing the picture of the tree failed', error);
      layout.imageDataUrl = '';
    }
    return layout.imageDataUrl;
  }

  exportImage(): string {
    return this.layout?.imageDataUrl ?? '';
  }

  selectAllNodeContent(): void {
    this.layout?.template.textBox.handleSelectAllContent();
  }

  handlePaste(value?: unknown): void {
    this.execCommand('paste', value);
  }

  handleCut(): void {
    this.execCommand('cut');
  }

  handleCopy(): unknown {
    // Unlike cut and paste this skips the command table, so it settles the selection itself.
    // Without a layout it answers null.
    return this.settled() && queryCopy(this, undefined);
  }

  cleanup(): void {
    // Set first, for an init that is still waiting. The emptied tables make later commands answer
    // as unknown names do.
    this.isGone = true;
    this.layout?.remove();
    this.layout = null;
    this.commands = { execs: {}, queryValue: {} };
  }
}

export default MindMap;
