import { EventManager } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { env, isMobile } from '../base/platform';
import type { BaseUrl, MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';
import { TreeTemplate } from './chrome/TreeTemplate';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import type { DropPlace } from './input/dragNode';
import { listenToPage } from './input/listenToPage';
import { findNode, type LayoutLink, type LayoutNode, type PositionMap } from './layout/LayoutNode';
import { resetNodeSize } from './layout/measureNode';
import { placeTree, setNodeThemeColors } from './layout/placeTree';
import { bothSides, foldStoredSides, sortSides, splitSides, storeSides } from './layout/sides';
import {
  isTreeDirection,
  NODE_PATH_TYPE,
  type RenderType,
  TREE_DIRECTION,
  type TreeDirection,
} from './layoutConstants';
import { NodeChanges } from './NodeChanges';
import { toDataUrl } from './picture/toDataUrl';
import { TreeRenderer } from './render/TreeRenderer';
import { showEditing, showSelection } from './selectionEffects';
import { TreeHandler } from './TreeHandler';
import type { TreeTheme } from './themes/TreeTheme';
import { type NamedTheme, resolveTheme } from './themes/themes';
import { createCanvas, stepScale, treeContainer, type View, zoomTo } from './viewport';

export type Selection = LayoutNode | LayoutNode[] | null;

export interface UpdateOptions {
  /** Becomes the document. */
  data?: MindMapRoot;
  /** False for redraws that leave the document as it is. */
  isContentChange?: boolean;
  isFirstRender?: boolean;
  repositionType?: RenderType;
  /** Runs once the tree is drawn. */
  callback?: () => void;
}

export interface AnalyticsEvent {
  action: string;
  label: string | number;
  category?: string;
  dimensions?: object;
}

/** One drawn mind map: the document, where its nodes stand, and what the user has picked. */
export class TreeLayout {
  data: MindMapRoot;
  readonly configs: MindMapConfigs;
  root: LayoutNode | null = null;
  nodes: LayoutNode[] = [];
  links: LayoutLink[] = [];
  allPositionMap: PositionMap = new Map();
  treeDirection!: TreeDirection;
  pathType!: string;
  treeThemeName!: string;
  theme!: TreeTheme;
  resourceBaseUrlList: BaseUrl[] = [];
  /** The picture of the tree that the page stores. */
  imageDataUrl = '';

  /** What the last right click was on, for the host's menu. */
  currentState = 'rootnode';
  isNodeFolded = false;
  /** The card under the pointer. */
  currentModal: Element | null = null;
  /** The icon that the delete key removes, rather than its node. */
  clickedNodeIcon = '';
  targetNodeForDrag: LayoutNode | null = null;
  dropPlace: DropPlace | null = null;
  /** The canvas as it was last fitted to the tree. */
  view?: View;

  readonly eventManager = new EventManager();
  readonly renderer: TreeRenderer;
  readonly handler: TreeHandler;
  readonly changes: NodeChanges;
  readonly template: TreeTemplate;
  readonly treeContainer: SVGSVGElement;
  readonly groupContainer: SVGGElement;
  readonly stopListening: () => void;

  private selection: Selection = null;
  private edited: LayoutNode | null = null;
  private zoomFactor: number;
  private count = 0;
  private isMounted = false;
  /** What the next finished drawing answers to. */
  private awaited: { isContentChange: boolean; callbacks: (() => void)[] } = {
    isContentChange: false,
    callbacks: [],
  };

  constructor({ data, configs }: { data: MindMapRoot; configs: MindMapConfigs }) {
    this.data = data;
    this.configs = configs;
    this.zoomFactor = configs.scale || 1;
    this.readSettings(data);
    this.renderer = new TreeRenderer(this);
    this.handler = new TreeHandler(this);
    this.changes = new NodeChanges(this);
    this.template = new TreeTemplate(this);
    const { canvas, group } = createCanvas(this);
    this.treeContainer = canvas;
    this.groupContainer = group;
    this.renderer.changeContainerBackgroundColor();
    this.stopListening = listenToPage(this);
    this.openData();
    this.update({ data, isFirstRender: true, repositionType: 'render', isContentChange: false });
  }

  get platform(): string {
    return this.configs.platform ?? '';
  }

  /** On a phone, everything is a little different. */
  get onPhone(): boolean {
    return isMobile(this.configs.platform);
  }

  get clickedNode(): Selection {
    return this.selection;
  }
  set clickedNode(selection: Selection) {
    this.selection = selection;
    showSelection(this);
  }

  /** The one selected node; none when there are several. */
  get singleNode(): LayoutNode | null {
    return Array.isArray(this.selection) ? null : this.selection;
  }

  get editingNode(): LayoutNode | null {
    return this.edited;
  }
  set editingNode(node: LayoutNode | null) {
    this.edited = node;
    showEditing(this);
  }

  get scale(): number {
    return this.zoomFactor;
  }
  set scale(scale: number) {
    this.zoomFactor = scale;
    this.template.showScale(scale);
  }

  get nodeAmount(): number {
    return this.count;
  }
  set nodeAmount(count: number) {
    this.count = count;
    this.template.showNodeCount(count);
  }

  dispatch(event: string, ...info: unknown[]): void {
    this.eventManager.dispatch(event, ...info);
  }

  track(event: AnalyticsEvent): void {
    this.dispatch('mindMappingAnalytics', event);
  }

  getNode(id: string | undefined): LayoutNode | null {
    return findNode(id, this.root);
  }

  /** Places the tree anew and has it drawn. */
  update({
    data,
    isContentChange = true,
    isFirstRender = false,
    repositionType = 'update',
    callback,
  }: UpdateOptions = {}): void {
    if (data && data !== this.data) {
      this.data = data;
      this.openData();
      isFirstRender = true;
    }
    if (this.treeDirection === TREE_DIRECTION.BOTH) sortSides(this.data);
    // A node that grows downwards is measured by other rules than one that grows sideways.
    const measureAll = isFirstRender || this.treeDirection === TREE_DIRECTION.ORGANIZATION;
    resetNodeSize(this.data, this.theme, measureAll, this.treeDirection);
    const placed = placeTree(this.data, this.treeDirection, node => this.shownChildren(node));
    if (this.theme.colors) setNodeThemeColors(placed.root, this.theme.colors);
    Object.assign(this, {
      root: placed.root,
      nodes: placed.nodes,
      links: placed.links,
      allPositionMap: placed.positions,
    });
    this.keepSelection();
    this.nodeAmount = [...walkTree(this.data)].length;
    if (isContentChange) this.awaited.isContentChange = true;
    if (callback) this.awaited.callbacks.push(callback);
    this.renderer.render({ repositionType }, () => this.drawn());
  }

  private drawn(): void {
    const { isContentChange, callbacks } = this.awaited;
    this.awaited = { isContentChange: false, callbacks: [] };
    for (const callback of callbacks) callback();
    if (!this.isMounted) {
      this.isMounted = true;
      this.dispatch('mounted');
      this.dispatch('triggerPopupNotify');
    }
    if (isContentChange) this.dispatch('updated');
  }

  /** Takes the map off the page. What was still to be drawn or told is forgotten. */
  remove(): void {
    this.stopListening();
    this.template.remove();
    this.eventManager.clean();
    this.renderer.taskQueue.clear();
    this.treeContainer.remove();
    treeContainer().style.marginTop = '0';
  }

  /** While a node is dragged, a placeholder stands where it would go. */
  private shownChildren(node: MindMapNode): MindMapNode[] {
    const children = node.children ?? [];
    const { dropPlace } = this;
    if (!dropPlace) return children;
    const others = children.filter(child => child !== dropPlace.dragged);
    if (node.id === dropPlace.parentId) others.splice(dropPlace.index, 0, dropPlace.placeholder);
    return others;
  }

  /** The nodes were made anew: the selection goes on with those of the same records. */
  private keepSelection(): void {
    const { selection, edited } = this;
    if (edited) this.edited = this.getNode(edited.data.id) ?? edited;
    if (Array.isArray(selection))
      this.selection = selection.flatMap(node => this.getNode(node.data.id) ?? []);
    else if (selection) this.selection = this.getNode(selection.data.id) ?? selection;
  }

  private openData(): void {
    if (this.treeDirection === TREE_DIRECTION.BOTH) foldStoredSides(this.data);
  }

  /** The document as it is stored. */
  getData(): MindMapRoot {
    const { data, treeDirection, treeThemeName } = this;
    data.treeDirection = treeDirection;
    data.pathType = this.pathType;
    // On the web the theme only mirrors the host's: the note keeps its own.
    if (this.platform !== 'web') data.treeTheme = treeThemeName === 'dark' ? 'ztv_theme0' : treeThemeName;
    delete data.treeDirectionNewClient;
    if (treeDirection === TREE_DIRECTION.BOTH) return storeSides(data);
    if (treeDirection !== TREE_DIRECTION.ORGANIZATION && treeDirection !== TREE_DIRECTION.DENDRIFORM)
      return data;
    return { ...data, treeDirection: undefined, treeDirectionNewClient: treeDirection };
  }

  changeDirection(direction: TreeDirection, origin?: 'undo' | 'redo'): void {
    const previous = this.treeDirection;
    if (direction === previous) return;
    this.editingNode = null;
    this.template.removeDesktopImageToolbar();
    this.leaveDirection(previous);
    this.treeDirection = direction;
    // Back in a layout that grows both ways, each branch finds its side again.
    const hasSides = origin && this.data.children?.every(child => child.direction);
    if (direction === TREE_DIRECTION.BOTH && !hasSides) splitSides(this.data);
    if (!origin)
      this.handler.history.pushState({
        type: HISTORY_ACTION_TYPE.CHANGE_TREE_DIRECTION,
        payload: { isTreeLayout: true, prevTreeDirection: previous, currentTreeDirection: direction },
      });
    this.update({ isFirstRender: true, repositionType: 'render' });
  }

  /** Every layout but the one that grows both ways folds the root as a whole. */
  private leaveDirection(previous: string): void {
    const { data } = this;
    if (previous === TREE_DIRECTION.BOTH) data.children = bothSides(data);
    else if (data._children?.length) data.children = data._children;
    data._children = null;
    data.isFolded = false;
  }

  changePathType(pathType: string): void {
    this.handler.history.pushState({
      type: HISTORY_ACTION_TYPE.CHANGE_PATH_TYPE,
      payload: { isTreeLayout: true, prevPathType: this.pathType, currentPathType: pathType },
    });
    this.showPathType(pathType);
  }

  showPathType(pathType: string): void {
    this.pathType = pathType;
    this.update();
  }

  changeTreeTheme(name: string): void {
    if (this.platform === 'web') return;
    const previous = this.treeThemeName;
    this.editingNode = null;
    const label = env.isZentova() ? name : `ctxt_${name.slice(name.indexOf('_') + 1)}`;
    this.track({ category: 'mindmap_editor', action: 'leftbar', label });
    this.handler.history.pushState({
      type: HISTORY_ACTION_TYPE.CHANGE_TREE_THEME,
      payload: { isTreeLayout: true, prevTreeTheme: previous, currentTreeTheme: name },
    });
    this.showTreeTheme(name);
  }

  showTreeTheme(name: string): void {
    this.showTheme(resolveTheme(name, this.configs.theme, this.platform));
  }

  showTheme({ name, theme }: NamedTheme): void {
    this.treeThemeName = name;
    this.theme = theme;
    this.renderer.changeContainerBackgroundColor();
    this.update({ isFirstRender: true });
  }

  /** Addresses of images come when the host has fetched them; the first of each stays. */
  setResourceBaseUrlList(list: BaseUrl[]): void {
    const known = this.resourceBaseUrlList;
    const isNew = ({ hash }: BaseUrl) => !known.some(entry => entry.hash === hash);
    this.resourceBaseUrlList = known.length ? [...known, ...list.filter(isNew)] : list;
    const callback = () => {
      this.imageDataUrl = toDataUrl(this) ?? '';
    };
    this.update({ callback });
  }

  /** The layout, the lines and the theme that the map was stored with. */
  private readSettings(data: MindMapRoot): void {
    const { configs, platform } = this;
    const direction = data.treeDirectionNewClient ?? data.treeDirection ?? configs.defaultTreeDirection;
    this.treeDirection = isTreeDirection(direction) ? direction : TREE_DIRECTION.RIGHT;
    this.pathType = data.pathType ?? NODE_PATH_TYPE.DEFAULT;
    const { name, theme } = resolveTheme(data.treeTheme ?? 'ztv_theme0', configs.theme, platform);
    this.treeThemeName = name;
    this.theme = theme;
  }

  /** Shows another tree in place of this one. */
  openDocument(data: MindMapRoot): void {
    this.readSettings(data);
    this.renderer.changeContainerBackgroundColor();
    this.update({ data, repositionType: 'render' });
  }

  changeReadonlyStatus(readonly: boolean): void {
    this.configs.readonly = readonly;
    this.treeContainer.classList.toggle('readonly', readonly);
  }

  /** Enter goes on writing: a new node beside the selected one. The root has none beside it. */
  enterCallback(): void {
    const { ADD_CHILD_NODE, ADD_SIBLING_NODE } = HISTORY_ACTION_TYPE;
    const type = this.singleNode?.depth === 0 ? ADD_CHILD_NODE : ADD_SIBLING_NODE;
    this.changes.handleNodeAdd({ type });
  }

  /** Asks the page for the other view. */
  changeMode(mode: string): void {
    const { module } = this.configs;
    if (mode === 'outline') {
      if (module)
        this.track({ action: 'note_editor_block', label: 'tab_with_outline', category: 'brimleaf_mindmap' });
      else if (!this.onPhone) this.track({ action: 'click_topbar_switch_outline', label: 'mode' });
    }
    if (this.onPhone) {
      this.template.toggleNodeIconSelector(false);
      this.dispatch('toolbarStatus', { hidden: true });
    }
    this.dispatch('changeMode', mode);
  }

  zoomIn(): void {
    stepScale(this, 0.1);
  }
  zoomOut(): void {
    stepScale(this, -0.1);
  }
  zoomReset(): void {
    zoomTo(this, this.configs.scale || 1);
  }
}
