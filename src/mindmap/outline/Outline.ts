import { createElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider, type ProviderProps } from 'react-redux';
import { Editor, Transforms } from 'slate';
import { getAIServiceStatus } from '../base/ai/getAIServiceStatus';
import type { CommandTable, EditorDelegator } from '../base/EditorDelegator';
import { EventManager } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { PLATFORM, ROOT_ID } from '../base/pageConstants';
import { isDesktopClient, isMobile } from '../base/platform';
import type { BaseUrl, MindMapNode, MindMapRoot, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { pageEdition } from './chrome/pageEdition';
import { copy } from './commands/clipboard';
import { outlineCommands } from './commands/outlineCommands';
import { destroyHighlightBar } from './commands/search';
import { deleteNode } from './commands/structure';
import { SNAPSHOT_TITLE_ID, TREE_CONTAINER_ID } from './constants';
import type { Edition } from './Edition';
import { linkOf, stepThroughHistory } from './editing/nodeChanges';
import { dropText, storeText, treeWithWrittenText, writtenText } from './editing/openText';
import { i18n } from './i18n';
import {
  batchRemoveNodes,
  changeMargin,
  changeTheme,
  cleanupData,
  deleteImage,
  deleteLink,
  editImage,
  editLink,
  initialCommands,
  initialData,
  selectAllNodes,
  updateResourcesWithBase,
} from './store/actions';
import { appStore } from './store/appStore';
import { track, trackInNote } from './store/track';
import { themeFor } from './themeFor';
import { fold } from './tree/treeEdits';
import { App } from './views/App';

const { dispatch, getState } = appStore;
const toRecord = (value: any) => (typeof value === 'string' ? JSON.parse(value) : value);
const container = () => document.getElementById(TREE_CONTAINER_ID);

/**
 * Trees of earlier clients don't say which nodes are folded: it shows in where the children are. All
 * else stays as it is, so that a note nobody has written in isn't saved anew.
 */
function withFolding<Node extends MindMapNode>(node: Node): Node {
  const { isFolded, children, _children } = node;
  if (isFolded !== undefined) return node;
  if (_children?.length) return fold({ ...node, _children: _children.map(withFolding) }) as Node;
  const checked = children?.map(withFolding);
  return checked?.some((child, i) => child !== children![i]) ? { ...node, children: checked } : node;
}

function addressAsksForAI(): boolean {
  let { search } = location;
  try {
    search ||= window.parent.location.search;
  } catch {
    // A parent from elsewhere keeps its address to itself.
  }
  return new URLSearchParams(search).get('showAI') === 'true';
}

/** Shows the tree as a list of nested texts, and edits it there. */
export class Outline implements EditorDelegator {
  readonly eventManager = new EventManager();
  readonly commands: CommandTable = outlineCommands;
  protected readonly edition: Edition = pageEdition;
  private root?: Root;
  private isGone = false;

  constructor({ data, ...configs }: MindMapConfigs) {
    this.init(withFolding(data?.id ? data : { ...data, id: ROOT_ID, name: data?.name ?? '' }), configs);
  }

  async init(data: MindMapRoot, configs: MindMapConfigs): Promise<void> {
    const { locale = 'zh-CN', theme = 'light', platform = '', margin } = configs;
    await i18n.setLocale(locale);
    // The page may have gone on to another note by now.
    if (this.isGone) return;
    const helpMeWriteEnabled = await this.hasAI(configs);
    if (this.isGone) return;
    const aiConfig = { clientEnabled: false, ...configs.aiConfig, helpMeWriteEnabled };
    configs.callback?.();
    dispatch(initialCommands({ commands: this.commands }));
    const { callback: _, ...rest } = configs;
    dispatch(
      initialData({
        ...rest,
        data,
        aiConfig,
        eventManager: this.eventManager,
        platform,
        theme: theme === 'dark' ? themeFor(platform, true) : theme,
        margin: margin?.note ?? { top: 0 },
        editNodeId: data.initCreated && !configs.readonly ? data.id : '',
      }),
    );
    this.render();
    if (isMobile(platform)) window.scrollTo(0, 0);
    else this.dispatch('mindMappingAnalytics', { action: 'show_outline', label: '' });
  }

  private async hasAI({ platform, aiConfig }: MindMapConfigs): Promise<boolean> {
    if (platform === PLATFORM.ZENTOVA)
      return (await getAIServiceStatus()).showAI === '1' || addressAsksForAI();
    return isDesktopClient(platform) && Boolean(aiConfig?.helpMeWriteEnabled);
  }

  private render(): void {
    const host = container();
    if (!host) return;
    window.addEventListener('click', destroyHighlightBar);
    this.root = createRoot(host);
    this.root.render(
      createElement(
        Provider,
        { store: appStore } as ProviderProps,
        createElement(App, { edition: this.edition }),
      ),
    );
  }

  subscribe(event: string, handler: (...args: any[]) => void): () => void {
    return this.eventManager.subscribe(event, handler);
  }
  dispatch(event: string, info?: unknown): void {
    this.eventManager.dispatch(event, info);
  }

  execCommand(name: string, ...values: unknown[]): boolean {
    if (!Object.hasOwn(this.commands.execs, name)) return false;
    this.commands.execs[name](name, ...values);
    return true;
  }
  queryCommandValue(name: string): unknown {
    return Object.hasOwn(this.commands.queryValue, name) && this.commands.queryValue[name](name);
  }

  /** With the text that is being written. */
  getData(): MindMapRoot {
    return treeWithWrittenText();
  }
  getRootNodeTitle(): string {
    return this.getData().name ?? '';
  }
  update(data: MindMapRoot): void {
    dropText();
    dispatch(
      initialData({
        data: withFolding(data),
        past: [],
        future: [],
        editNodeId: '',
        selectedGroup: new Set(),
      }),
    );
  }

  canUndo(): boolean {
    return getState().past.length > 0 || writtenText() !== undefined;
  }
  canRedo(): boolean {
    return getState().future.length > 0;
  }
  undo(): void {
    stepThroughHistory('undo');
  }
  redo(): void {
    stepThroughHistory('redo');
  }

  changeMargin({ note }: { note?: { top: number } } = { note: { top: 0 } }): void {
    if (note) dispatch(changeMargin({ margin: note }));
  }

  nodeIncludeLink(): string {
    return String(Boolean(linkOf(getState().editNodeId)));
  }
  getNodeLink(id: string | undefined): string | null {
    const link = linkOf(getState().editNodeId || id || '');
    return link ? JSON.stringify(link) : null;
  }
  createLinkByMenu(): void {
    const { editNodeId } = getState();
    if (editNodeId) this.dispatch('editRelatedUrl', editNodeId);
  }

  handleNodeLinkChange(id = '', given: RelatedUrl | string): void {
    const link: RelatedUrl = toRecord(given);
    const current = linkOf(id);
    if (isMobile(getState().platform)) {
      track(current?.type === 'note' ? 'click_edit_note_link' : 'click_edit_external_link', 'mode_outline');
      // The dialog that the link comes from gives the focus back first.
      setTimeout(() => dispatch(editLink({ nodeId: getState().editNodeId || id, link })));
    } else {
      track('insert_link', this.getNodeLink(id) ? 'success_edit' : 'success_add');
      dispatch(editLink({ nodeId: id || getState().editNodeId, link }));
    }
    trackInNote('tab_with_linknotes');
  }

  unlink(id: string | undefined): void {
    const target = id || getState().editNodeId;
    if (!target) return;
    const isNote = linkOf(target)?.type === 'note';
    track(isNote ? 'click_delete_note_link' : 'click_delete_external_link', 'mode_outline');
    dispatch(deleteLink(target));
  }

  handleNodeImageChange(id = '', image: RelatedImage | string): void {
    storeText();
    dispatch(editImage({ nodeId: getState().editNodeId || id, image: toRecord(image) }));
  }
  handleNodeImageDelete(id = ''): void {
    dispatch(deleteImage(id));
  }
  setResourceBaseUrlList(given: BaseUrl[] | string): void {
    const list: BaseUrl[] = toRecord(given) ?? [];
    const known = getState().resourcesBaseUrlList.filter(
      ({ hash }) => !list.some(entry => entry.hash === hash),
    );
    dispatch(updateResourcesWithBase([...known, ...list]));
  }

  getRightClickState(): string {
    const { selectedGroup, editNodeId, data } = getState();
    if (selectedGroup.size) return JSON.stringify({ type: 'multiplenodes', status: 'normal' });
    if (!editNodeId) return JSON.stringify({ type: 'other', status: 'normal' });
    return JSON.stringify({ type: editNodeId === data.id ? 'rootNode' : 'childNode', status: 'edit' });
  }

  deleteNode(): void {
    if (getState().selectedGroup.size) dispatch(batchRemoveNodes());
    else deleteNode();
  }

  /** First the whole text of the node being written, then every node. */
  selectAllNodeContent(): void {
    const { editor, editNodeId, isAllNodesSelected } = getState();
    const selection = document.getSelection();
    if (isAllNodesSelected || !selection || !editNodeId || !editor) return;
    if (selection.toString().trim() === Editor.string(editor, []).trim()) {
      selection.removeAllRanges();
      dispatch(selectAllNodes());
    } else Transforms.select(editor, []);
  }

  handleCopy(): unknown {
    return copy();
  }
  handleCut(): void {
    if (document.queryCommandEnabled('cut')) document.execCommand('cut');
  }

  switchTheme(isDark: string): void {
    dispatch(changeTheme(themeFor(getState().platform, isDark !== 'false')));
  }

  exportImage(): string {
    return getState().imgBase64;
  }

  /** Brings the outline to the top of the page, below a title, for the host's picture of it. */
  snapshotStart({ title = '' }: { title?: string }): void {
    try {
      const host = container();
      if (host) {
        host.dataset.originMarginTop ??= host.style.marginTop;
        host.style.marginTop = `-${host.getBoundingClientRect().top}px`;
        const heading = document.getElementById(SNAPSHOT_TITLE_ID) ?? document.createElement('div');
        heading.id = SNAPSHOT_TITLE_ID;
        heading.textContent = title;
        if (!heading.isConnected) host.before(heading);
      }
    } catch (error) {
      this.dispatch('snapshotReady', false);
      throw new Error(`[SNAPSHOT_START FAILED]: ${error}`);
    }
    setTimeout(() => this.dispatch('snapshotReady', true));
  }

  snapshotFinish(): void {
    try {
      const host = container();
      if (!host) return;
      host.style.marginTop = host.dataset.originMarginTop || '0px';
      delete host.dataset.originMarginTop;
      document.getElementById(SNAPSHOT_TITLE_ID)?.remove();
    } catch (error) {
      throw new Error(`[SNAPSHOT_FINISH FAILED]: ${error}`);
    }
  }

  cleanup(): void {
    this.isGone = true;
    if (!this.root) return;
    window.removeEventListener('click', destroyHighlightBar);
    storeText();
    dropText();
    this.root.unmount();
    dispatch(cleanupData());
  }
}

(globalThis as { Outline?: typeof Outline }).Outline = Outline;

export default Outline;
