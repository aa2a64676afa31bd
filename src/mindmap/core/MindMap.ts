import { getAIServiceStatus } from '../base/ai/getAIServiceStatus';
import type { CommandTable, EditorDelegator } from '../base/EditorDelegator';
import type { EventHandler } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { PLATFORM, ROOT_ID } from '../base/pageConstants';
import { decodeHTMLEntities } from '../base/tree/decodeHTMLEntities';
import { queryCopy } from './commands/clipboard';
import { execs, queryValue } from './commands/coreCommands';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import './mindMap.css';
import { env, isDesktopClient } from '../base/platform';
import type { BaseUrl, MindMapRoot, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';
import { i18n } from './i18n';
import { toDataUrl } from './picture/toDataUrl';
import { endSnapshot, startSnapshot } from './snapshot';
import { TreeLayout } from './TreeLayout';
import { switchScheme } from './themes/themes';
import { treeContainer } from './viewport';

const toRecord = <T>(value: T | string): T => (typeof value === 'string' ? JSON.parse(value) : value);

/** The query of the page that frames this one, as far as it may be read. */
function parentQuery(): string {
  try {
    return window.parent.location.search;
  } catch {
    return '';
  }
}

/** The mind map as the page drives it. */
export class MindMap implements EditorDelegator {
  /** None until the texts have loaded. */
  layout: TreeLayout | null = null;
  commands: CommandTable = { execs: {}, queryValue: {} };
  private isGone = false;

  constructor(readonly configs: MindMapConfigs) {
    this.init();
  }

  private async init(): Promise<void> {
    const { configs } = this;
    const data: MindMapRoot = structuredClone(configs.data ?? { id: ROOT_ID, name: '' });
    if (!data.id) Object.assign(data, { id: ROOT_ID, name: data.name ?? '' });
    [configs.showAI] = await Promise.all([this.showsAI(), i18n.setLocale(configs.locale || 'zh')]);
    // The page may have gone on to another note by now.
    if (this.isGone) return;
    env.setPlatform(configs.platform);
    this.commands = this.bindCommands();
    for (const node of walkTree(data)) node.name = decodeHTMLEntities(node.name ?? '');
    document.documentElement.dataset.theme = configs.theme === 'dark' ? 'dark' : 'light';
    this.layout = new TreeLayout({ data, configs });
    configs.callback?.();
    if (env.isWeb()) this.layout.track({ action: 'show_mindmap', label: '' });
  }

  private async showsAI(): Promise<boolean> {
    const { platform, aiConfig } = this.configs;
    if (isDesktopClient(platform)) return aiConfig?.helpMeWriteEnabled ?? false;
    if (platform !== PLATFORM.ZENTOVA) return false;
    if ((await getAIServiceStatus()).showAI === '1') return true;
    const query = window.location.search || (window.parent !== window && parentQuery()) || '';
    return new URLSearchParams(query).get('showAI') === 'true';
  }

  private bindCommands(): CommandTable {
    const bind = <Command extends (core: MindMap, value: any, ...more: any[]) => unknown>(table: {
      readonly [name: string]: Command;
    }) =>
      Object.fromEntries(
        Object.entries(table).map(([name, run]) => [
          name,
          (_name: string, value?: unknown, ...more: unknown[]) => run(this, value, ...more),
        ]),
      );
    return { execs: bind(execs), queryValue: bind(queryValue) };
  }

  /** Through the page's own sender, since the host knows the page only. */
  notifyHost(name: string, info: object): void {
    (globalThis as any).VQ?.notifyDelegator?.notify(name, info);
  }

  subscribe(event: string, handler: EventHandler): void {
    this.layout?.eventManager.subscribe(event, handler);
  }

  dispatch(event: string, info?: unknown): void {
    this.layout?.dispatch(event, info);
  }

  execCommand(name: string, ...values: unknown[]): unknown {
    return Object.hasOwn(this.commands.execs, name) ? this.commands.execs[name](name, ...values) : undefined;
  }

  queryCommandValue(name: string): unknown {
    return Object.hasOwn(this.commands.queryValue, name) ? this.commands.queryValue[name](name) : null;
  }

  /** A copy of the tree as it is stored, with the text that is being written. */
  getData(): MindMapRoot | Record<string, never> {
    const { layout } = this;
    if (!layout) return {};
    const data: MindMapRoot = JSON.parse(
      JSON.stringify(layout.getData(), (key, value) => (key === 'size' ? undefined : value)),
    );
    const written = layout.template.textBox.pending();
    if (written)
      for (const node of walkTree(data))
        if (node.id === written.id)
          Object.assign(node, { name: written.plain.replace(/[\n\r]+/g, ' '), html: written.html });
    return data;
  }

  update(data: MindMapRoot): void {
    const { layout } = this;
    if (!layout) return;
    layout.editingNode = null;
    layout.clickedNode = null;
    layout.openDocument(data);
  }

  getRootNodeTitle(): string {
    return this.layout?.data.name ?? '';
  }

  canUndo(): boolean {
    return this.layout?.handler.history.canBack() ?? false;
  }
  canRedo(): boolean {
    return this.layout?.handler.history.canForward() ?? false;
  }
  undo(): void {
    this.layout?.handler.handleUndo();
  }
  redo(): void {
    this.layout?.handler.handleRedo();
  }

  changeMargin({ note }: { note: { top: number } }): void {
    this.configs.margin = { note };
    if (this.layout?.onPhone) treeContainer().style.marginTop = `${note?.top ?? 0}px`;
  }

  /** Without an id, the node that is edited or selected is meant. */
  private nodeOf(id: string | undefined) {
    const { layout } = this;
    return layout && (id ? layout.getNode(id) : (layout.editingNode ?? layout.singleNode));
  }

  getNodeLink(id: string | undefined): string | null {
    const { relatedUrl } = this.nodeOf(id)?.data ?? {};
    return relatedUrl ? JSON.stringify(relatedUrl) : null;
  }

  handleNodeLinkChange(id: string | undefined, link: RelatedUrl | string): void {
    const current = toRecord(link);
    const node = this.nodeOf(id);
    const { layout, configs } = this;
    if (!node || !layout) return;
    const { type, url } = node.data.relatedUrl ?? {};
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
    layout.changes.handleNodeLinkChange(node.data.id, current);
  }

  createLinkByMenu(): void {
    this.layout?.handler.handleNodeLinkWantToChange();
  }

  unlink(id: string | undefined): void {
    const node = this.nodeOf(id);
    if (!node?.data.relatedUrl) return;
    const action =
      node.data.relatedUrl.type === 'note' ? 'click_delete_note_link' : 'click_delete_external_link';
    this.layout?.track({ category: 'mindmap_editor', action, label: 'mode_mindmap' });
    this.layout?.changes.handleNodeLinkChange(node.data.id, undefined);
  }

  nodeIncludeLink(): string {
    return String(Boolean(this.layout?.singleNode?.data.relatedUrl));
  }

  getRightClickState(): string {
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
    this.layout?.changes.handleNodeImageChange(node.data.id, current);
  }

  handleNodeImageDelete(id: string | undefined): void {
    const node = this.nodeOf(id);
    if (node) this.layout?.changes.handleNodeImageDelete(node.data.id);
  }

  setResourceBaseUrlList(list: BaseUrl[] | string): void {
    this.layout?.setResourceBaseUrlList(toRecord(list));
  }

  addCildNode(): void {
    this.layout?.changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE });
  }
  addSiblingNode(): void {
    this.layout?.changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_SIBLING_NODE });
  }
  deleteNode(): void {
    this.layout?.changes.handleNodeDelete();
  }
  editNode(): void {
    this.layout?.handler.handleNodeEditStart();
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
    this.layout?.enterCallback();
  }

  switchTheme(dark: string): void {
    const { layout, configs } = this;
    const isDark = dark === 'true';
    configs.theme = isDark ? 'dark' : 'light';
    document.documentElement.dataset.theme = configs.theme;
    const next = layout && switchScheme(layout.treeThemeName, isDark, layout.platform);
    if (next) layout.showTheme(next);
  }

  snapshotStart({ title = '' }: { title?: string }): void {
    if (this.layout) startSnapshot(this.layout, title);
  }
  snapshotFinish(): void {
    if (this.layout) endSnapshot(this.layout);
  }

  /** A fresh picture of the tree, for the note. */
  getContentDataUrl(): string {
    const { layout } = this;
    if (!layout) return '';
    layout.imageDataUrl = toDataUrl(layout) ?? '';
    return layout.imageDataUrl;
  }

  exportImage(): string {
    return this.layout?.imageDataUrl ?? '';
  }

  handleCopy(): unknown {
    return this.layout && queryCopy(this, undefined);
  }

  cleanup(): void {
    this.isGone = true;
    this.layout?.remove();
  }
}

export default MindMap;
