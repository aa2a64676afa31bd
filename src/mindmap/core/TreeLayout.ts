import { NoteLife } from '../../common/note/NoteLife';
import { endAIWork } from '../base/ai/aiWork';
import type { CarryOver } from '../base/EditorDelegator';
import { EventManager } from '../base/events/EventManager';
import type { MindMapConfigs } from '../base/MindMapConfigs';
import { noteChanges } from '../base/noteChanges';
import { noteLives } from '../base/noteLives';
import { isMobile } from '../base/platform';
import { showWayTo } from '../base/tree/showWayTo';
import type { BaseUrl, MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { shownOrAbove, walkTree } from '../base/tree/walkTree';
import { unsavedChanges } from '../base/unsavedChanges';
import { TreeTemplate } from './chrome/TreeTemplate';
import { HISTORY_ACTION_TYPE } from './history/historyTypes';
import type { DropPlace } from './input/dragListener';
import { globalListener } from './input/globalListener';
import { Taps } from './input/Taps';
import { constructNodesAndLinks, setNodeThemeColors } from './layout/constructNodesAndLinks';
import { keepPlaces } from './layout/keepPlaces';
import { findNode, type LayoutLink, type LayoutNode, type PositionMap } from './layout/LayoutNode';
import { resetNodeSize } from './layout/measureNode';
import { bothSides, handleInitData, sortSides, splitSides, storeSides } from './layout/sides';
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
import { SearchHighlight } from './SearchHighlight';
import { Snapshot } from './Snapshot';
import { showEditing, showSelection } from './selectionEffects';
import { TreeHandler } from './TreeHandler';
import type { TreeTheme } from './themes/TreeTheme';
import { type NamedTheme, nameToStore, resolveTheme, switchScheme, TREE_THEMES } from './themes/themes';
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

const looks = ['treeDirection', 'pathType', 'treeTheme'] as const;

/** What a note keeps of how its map is drawn. */
export interface TreeLook {
  treeDirection?: TreeDirection;
  pathType?: string;
  treeTheme?: string;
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
  /** What the note says of its theme: the host's dark mode doesn't change it. */
  storedTheme!: string;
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

  /** Says whether a person may write in it, and holds what is being written. */
  readonly note = noteLives.current;
  /** The map's stay on the page, which a switch to the outline ends too. */
  readonly life = new NoteLife();
  readonly search = new SearchHighlight(this);
  readonly snapshot = new Snapshot(this);
  readonly taps = new Taps(this);
  readonly eventManager = new EventManager();
  readonly renderer: TreeRenderer;
  readonly handler: TreeHandler;
  readonly changes: NodeChanges;
  readonly template: TreeTemplate;
  readonly treeContainer: SVGSVGElement;
  readonly groupContainer: SVGGElement;

  private selection: Selection = null;
  private edited: LayoutNode | null = null;
  private zoomFactor: number;
  private count = 0;
  private isMounted = false;
  /** The document as the note holds it, while a reader has folded the one that is shown. */
  private asStored?: MindMapRoot;
  /** What the next finished drawing answers to. */
  private awaited: (() => void)[] = [];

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
    this.showAccess();
    this.life.onEnd(this.note.access.onChange(() => this.showAccess()));
    globalListener(this);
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

  get canWrite(): boolean {
    return this.note.access.canWrite;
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
    resetNodeSize(this.data, this.theme, isFirstRender);
    const placed = constructNodesAndLinks(this.data, this.treeDirection, node => this.shownChildren(node));
    if (repositionType === 'update') keepPlaces(this.allPositionMap, placed.positions);
    if (this.theme.colors) setNodeThemeColors(placed.root, this.theme.colors);
    Object.assign(this, {
      root: placed.root,
      nodes: placed.nodes,
      links: placed.links,
      allPositionMap: placed.positions,
    });
    // As the outline counts them: without the root.
    this.nodeAmount = [...walkTree(this.data)].length - 1;
    if (isContentChange) {
      noteChanges.note(this.eventManager);
      this.endReading();
    }
    if (callback) this.awaited.push(callback);
    this.renderer.render({ repositionType }, () => this.drawn());
    this.keepSelection();
  }

  private drawn(): void {
    const callbacks = this.awaited;
    this.awaited = [];
    for (const callback of callbacks) callback();
    if (!this.isMounted) {
      this.isMounted = true;
      this.dispatch('mounted');
      this.dispatch('triggerPopupNotify');
    }
    noteChanges.flush();
  }

  /** Takes the map off the page. What was still to be drawn or told is forgotten. */
  remove(): void {
    if (this.life.isOver) return;
    this.eventManager.clean();
    this.life.close();
    endAIWork();
    this.template.remove();
    this.renderer.remove();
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

  /** The nodes were made anew: the selection goes on with those of the same records, as far as they are drawn. */
  private keepSelection(): void {
    // A dragged node is away only for a while.
    if (this.dropPlace) return;
    const kept = [this.selection ?? []].flat().flatMap(node => this.getNode(node.data.id) ?? []);
    if (kept.length > 0) {
      this.selection = kept.length > 1 ? kept : kept[0];
      this.edited &&= kept[0];
    } else this.dropSelection();
  }

  /** Ends editing, and tells the host that nothing is selected. */
  dropSelection(): void {
    const { selection } = this;
    if (!selection) return;
    this.handler.handleClearClickedNode();
    this.handler.handleNodeEditEnd();
    this.dispatch('toolbarStatus', { hidden: true });
  }

  private openData(): void {
    if (this.treeDirection === TREE_DIRECTION.BOTH) handleInitData(this.data);
  }

  /** The document as it is stored. */
  getData(): MindMapRoot {
    if (this.asStored) return this.asStored;
    const { data, treeDirection } = this;
    data.treeDirection = treeDirection;
    data.pathType = this.pathType;
    // On the web the theme only mirrors the host's: the note keeps its own.
    if (this.platform !== 'web') data.treeTheme = this.storedTheme;
    delete data.treeDirectionNewClient;
    if (treeDirection === TREE_DIRECTION.BOTH) return storeSides(data);
    if (treeDirection !== TREE_DIRECTION.ORGANIZATION && treeDirection !== TREE_DIRECTION.DENDRIFORM)
      return data;
    return { ...data, treeDirection: undefined, treeDirectionNewClient: treeDirection };
  }

  /** A reader may fold to find their way, but the note stays as it is until it is next edited. */
  foldForReader(fold: () => void): boolean {
    if (this.search.isShown || this.snapshot.isShown) return false;
    this.asStored ??= structuredClone(this.getData());
    fold();
    this.update({ isContentChange: false });
    return true;
  }

  /** From the first edit on, the document is stored as it is shown. */
  endReading(): void {
    this.asStored = undefined;
  }

  /** Moves the first level over to the lists that the direction needs, and draws it. */
  changeDirection(direction: TreeDirection, share?: (root: MindMapRoot) => void): void {
    this.reOrgData(this.treeDirection, direction);
    if (share) share(this.data);
    else if (direction === TREE_DIRECTION.BOTH) splitSides(this.data);
    this.showLook({ treeDirection: direction });
  }

  /** The user wants the map in another direction, with other lines or in another theme. */
  showLook(look: TreeLook): void {
    const { treeDirection, pathType, treeTheme } = look;
    unsavedChanges.note(this.data.id, ...looks.filter(field => look[field]));
    if (treeDirection) this.treeDirection = treeDirection;
    if (pathType) this.pathType = pathType;
    if (treeTheme) {
      this.setThemeData(treeTheme);
      this.renderer.changeContainerBackgroundColor();
    }
    this.update({ repositionType: treeDirection ? 'render' : 'update' });
  }

  /** Every layout but the one that grows both ways folds the root as a whole. */
  private reOrgData(previous: string, next: string): void {
    const { data } = this;
    if (previous !== TREE_DIRECTION.BOTH && next !== TREE_DIRECTION.BOTH) return;
    if (previous === TREE_DIRECTION.BOTH) data.children = bothSides(data);
    else if (data._children?.length) data.children = [...(data.children ?? []), ...data._children];
    data._children = null;
    data.isFolded = false;
  }

  private setThemeData(id: string): void {
    const named = resolveTheme(id, this.configs.theme, this.platform);
    this.storedTheme = nameToStore(id, named.name);
    this.takeTheme(named);
  }

  private takeTheme({ name, theme }: NamedTheme): void {
    this.treeThemeName = name;
    this.theme = theme;
  }

  /** The host has turned dark or light. A picked theme keeps its colours; the controls follow. */
  switchTheme(isDark: boolean): void {
    const next = switchScheme(this.treeThemeName, isDark, this.platform);
    if (next) this.takeTheme(next);
    this.renderer.changeContainerBackgroundColor();
    this.snapshot.changeSnapshotHeaderStyle();
    this.search.changeClassByTheme(isDark);
    if (this.onPhone) this.template.removeRemarkModal();
    if (next) this.update({ isContentChange: false });
  }

  /** Addresses of images come when the host has fetched them; the first of each stays. */
  setResourceBaseUrlList(list: BaseUrl[]): void {
    const known = this.resourceBaseUrlList;
    const isNew = ({ hash }: BaseUrl) => !known.some(entry => entry.hash === hash);
    this.resourceBaseUrlList = known.length ? [...known, ...list.filter(isNew)] : list;
    const callback = () => {
      this.imageDataUrl = toDataUrl(this) ?? '';
    };
    // The note's picture of the tree gains the images. Those that the page knew before the map are no news.
    this.update({ callback, isContentChange: this.isMounted && this.note.access.isEditable });
  }

  /** The layout, the lines and the theme that the map was stored with. */
  private readSettings(data: MindMapRoot): void {
    const { configs } = this;
    const direction = data.treeDirectionNewClient ?? data.treeDirection ?? configs.defaultTreeDirection;
    this.treeDirection = isTreeDirection(direction) ? direction : TREE_DIRECTION.RIGHT;
    this.pathType = data.pathType ?? NODE_PATH_TYPE.DEFAULT;
    this.setThemeData(data.treeTheme ?? TREE_THEMES.ZTV_THEME0);
  }

  /** Before another tree comes: what was done in this one can still be undone. */
  keepSteps(carryOver: CarryOver): void {
    const { previous, next } = this.handler.history;
    for (const entry of [...previous, ...next]) entry.former ??= { tree: this.data, carryOver };
  }

  /** Shows another tree in place of this one. Nothing of the one before goes into it; who works in it goes on. */
  openDocument(data: MindMapRoot, carryOver?: CarryOver): void {
    const { template, editingNode, treeDirection, nodes } = this;
    const { remarkEditorModal: remark } = template;
    const inRemark = remark?.place;
    const isOther = !carryOver && data.name !== this.data.name;
    const isNew = isOther || (Boolean(data.initCreated) && !this.data.initCreated);
    this.taps.forget();
    if (!isNew) for (const node of [this.singleNode, remark?.node]) showWayTo(data, node?.data.id);
    const heir = editingNode && shownOrAbove(editingNode.data.id, this.data, data);
    const staysOpen = !isNew && template.textBox.isIn(data);
    if (!staysOpen) template.textBox.interrupt();
    const remarkStaysOpen = !isNew && remark?.isIn(data);
    if (!remarkStaysOpen) remark?.closeRemarkEditor(false);
    template.closeOverlays();
    // A new document begins afresh.
    if (isNew) {
      // What was still to be selected in the one before.
      this.renderer.flush();
      this.dropSelection();
      template.textBox.leave();
      endAIWork();
    }
    this.search.end();
    this.dropPlace = null;
    if (carryOver && !isNew) this.keepSteps(carryOver);
    else this.handler.history.clear();
    this.readSettings(data);
    this.renderer.changeContainerBackgroundColor();
    // Who works far from the root doesn't lose sight of it. In another map there is nothing to stay at.
    const shown = new Set(nodes.flatMap(({ depth, data: { id } }) => (depth > 0 ? [id] : [])));
    const isSameMap =
      treeDirection === this.treeDirection && [...walkTree(data)].some(({ id }) => shown.has(id));
    this.update({ data, repositionType: isSameMap ? 'update' : 'render' });
    if (remarkStaysOpen || isNew) return;
    const annotated = this.getNode(remark?.node.data.id);
    if (annotated) template.openRemarkEditor(annotated, inRemark);
    else if (heir && !staysOpen) template.textBox.goOnIn(heir);
  }

  /** What the host says. */
  changeReadonlyStatus(readonly: boolean): void {
    this.note.access.setByHost(!readonly);
    // A search may have locked the map before, and then the answer is none but the old one.
    this.showAccess();
  }

  /** Closes all that has been opened over the map. What is being written is stored. */
  finishWriting(): void {
    this.note.edits.close();
    this.template.closeOverlays();
  }

  /** Shows whether the map can be edited. */
  showAccess(): void {
    const { isEditable } = this.note.access;
    if (!this.canWrite) this.template.closeOverlays();
    if (!isEditable) {
      this.taps.forget();
      this.dropSelection();
    }
    this.treeContainer.classList.toggle('readonly', !this.canWrite);
    this.template.showBars(!isEditable);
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
    this.search.end();
    if (mode === 'outline') {
      // The next letters of somebody who is still typing would take the place of the node's text.
      this.dropSelection();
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
    this.changes.afterLastWord(() => stepScale(this, 0.1));
  }
  zoomOut(): void {
    this.changes.afterLastWord(() => stepScale(this, -0.1));
  }
  zoomReset(): void {
    this.changes.afterLastWord(() => zoomTo(this, this.configs.scale || 1));
  }
}
