import { ROOT_ID } from '../base/pageConstants';
import type { RichTextValue } from '../base/richText/RichTextEditor';
import { getRichtextStatus } from '../base/richText/richTextStatus';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate, newNodeId } from '../base/tree/walkTree';
import { History } from './history/History';
import { HISTORY_ACTION_TYPE, type HistoryEntry } from './history/historyTypes';
import { redoChange, undoChange } from './history/undoRedo';
import { i18n } from './i18n';
import { findSiblingNode } from './layout/findSiblingNode';
import type { LayoutNode } from './layout/LayoutNode';
import { measureNodes } from './layout/measureNode';
import { type Side, sideOf, sideState, toggleSide } from './layout/sides';
import { toggleChildren } from './layout/toggleChildren';
import { KEY_CODE, TREE_DIRECTION } from './layoutConstants';
import { TASK_PRIORITY, TASK_TYPE } from './render/renderTasks';
import { store } from './store';
import type { TreeLayout } from './TreeLayout';
import { checkClickedNodeVisible } from './viewport';

const { LEFT, RIGHT, BOTH } = TREE_DIRECTION;

export interface AddNodeOptions {
  /** The node that becomes the parent. */
  parentId: string | undefined;
  /** A sibling stands right behind it. */
  sourceId?: string;
  /** Where a sibling stood before. */
  index?: number;
  openEdit?: boolean;
  data?: Partial<MindMapNode>;
}

/** What users do to the selection and the tree. Nothing here is recorded: undo and redo come this way too. */
export class TreeHandler {
  readonly history = new History<HistoryEntry>({
    limit: 100,
    onStateChange: history => this.layout.template.showHistory(history),
    // Typing on a selected node clears its text: that and the new text are one step.
    merge(newest, entry) {
      const canMerge =
        newest?.payload.isTypedOver === true &&
        entry.type === HISTORY_ACTION_TYPE.CHANGE_NODE_VALUE &&
        newest.payload.id === entry.payload.id;
      const { previousName } = canMerge ? newest.payload : entry.payload;
      return { canMerge, mergeState: { ...entry, payload: { ...entry.payload, previousName } } };
    },
  });

  constructor(private readonly layout: TreeLayout) {}

  handleNodeClick(node: LayoutNode, event?: Event, withoutPlace = false, force = false): void {
    const { layout } = this;
    const { id, _children } = node.data;
    layout.currentState = node.depth === 0 ? 'rootnode' : 'childnode';
    layout.isNodeFolded = Boolean(_children?.length);
    if (event?.defaultPrevented && !force) return;
    event?.stopPropagation();
    if (layout.editingNode) layout.editingNode = null;
    layout.clickedNode = layout.getNode(id) ?? node;
    this.sendToolbarStatus(node, false);
    // A new map hears of clicks only after its first edit.
    if (layout.data.initCreated) return;
    if (withoutPlace) {
      layout.dispatch('nodeClicked', { id });
      return;
    }
    const place = layout.renderer.viewOf(id)?.container.getBoundingClientRect();
    if (!place) return;
    const { x, y, width, height } = place;
    layout.dispatch('nodeClicked', { id, pos: { canCut: node.depth > 0, x, y, width, height } });
  }

  private sendToolbarStatus({ depth, data }: LayoutNode, canEditRichText: boolean): void {
    const isRoot = depth === 0;
    this.layout.dispatch('toolbarStatus', {
      hidden: false,
      canAddChild: true,
      canAddSibling: !isRoot,
      canDeleteNode: !isRoot,
      canEditLink: true,
      undo: this.history.canBack(),
      redo: this.history.canForward(),
      relatedUrl: data.relatedUrl,
      canEditRichText,
      canEditNodeIcon: true,
      canInsertImage: !this.layout.configs.isMindmapInBrimLeaf,
    });
  }

  handleClickMultipleNodes(node: LayoutNode, event: Event): void {
    event.stopPropagation();
    const { layout } = this;
    if (layout.editingNode) layout.editingNode = null;
    const selected = [layout.clickedNode ?? []].flat();
    const others = selected.filter(({ data }) => data.id !== node.data.id);
    const nodes = others.length < selected.length ? others : [...selected, node];
    layout.clickedNode = nodes.length > 1 ? nodes : (nodes[0] ?? null);
  }

  handleClearClickedNode(): void {
    if (!this.layout.clickedNode) return;
    this.layout.clickedNode = null;
    this.layout.dispatch('nodeClicked', {});
  }

  /** Moves the selection with the arrow keys: towards the root, away from it, or to a sibling. */
  handleClickedNodeChange(key: number): void {
    const { layout } = this;
    const node = layout.singleNode;
    if (!node) return;
    const next = this.nodeTowards(node, key);
    if (next) this.handleNodeClick(next);
    checkClickedNodeVisible(layout);
  }

  private nodeTowards(node: LayoutNode, key: number): LayoutNode | null | undefined {
    const { treeDirection, allPositionMap } = this.layout;
    if (key === KEY_CODE.UP) return findSiblingNode('previous', node, treeDirection);
    if (key === KEY_CODE.DOWN) return findSiblingNode('next', node, treeDirection);
    const side: Side = key === KEY_CODE.LEFT ? LEFT : RIGHT;
    const children = node.children ?? [];
    if (node.depth === 0 && treeDirection === BOTH) return this.findLeftNodes(side, children)[0];
    const placed = allPositionMap.get(node.data.id)?.direction === LEFT ? LEFT : RIGHT;
    return placed === side ? children[0] : node.parent;
  }

  /** Those of the root's nodes that stand on that side. */
  findLeftNodes(side: Side, nodes: LayoutNode[]): LayoutNode[] {
    return nodes.filter(({ data }) => sideOf(data) === side);
  }

  private measure(id: string): void {
    const { layout } = this;
    const place = locate(layout.data, id);
    if (place) measureNodes([{ data: place.record, depth: place.depth }], layout.theme, layout.treeDirection);
  }

  /** Selects the node once it is drawn. */
  private selectAfterDrawing(
    id: string | undefined,
    type: (typeof TASK_TYPE)[keyof typeof TASK_TYPE],
    then?: (node: LayoutNode) => void,
  ): void {
    this.layout.renderer.taskQueue.enqueue({
      type,
      priority: TASK_PRIORITY.LOWEST,
      needToDo: () => {
        const node = this.layout.getNode(id);
        if (!node) return;
        this.handleNodeClick(node, undefined, type === TASK_TYPE.AFTER_NODE_ADDED);
        checkClickedNodeVisible(this.layout);
        then?.(node);
      },
    });
  }

  private unfold(record: MindMapNode): void {
    const { treeDirection } = this.layout;
    if (!record._children?.length) return;
    if (record.id !== ROOT_ID || treeDirection !== BOTH) toggleChildren(record, treeDirection);
    else if (!sideState(record, RIGHT).isShow) toggleSide(record, RIGHT);
  }

  handleNodeAdd({ parentId, sourceId, index, openEdit, data }: AddNodeOptions): MindMapNode | undefined {
    const { layout } = this;
    const target = locate(layout.data, parentId);
    if (!target) return;
    const { record: parent } = target;
    this.unfold(parent);
    const name = i18n.getString('Node.newNode');
    const record: MindMapNode = {
      name,
      html: `<p>${name}</p>`,
      id: newNodeId(),
      parent: parent.id,
      isFolded: false,
      ...data,
      size: undefined,
    };
    parent.children ??= [];
    const source = parent.children.findIndex(({ id }) => id === sourceId);
    const isFirstLevel = target.depth === 0;
    if (source >= 0 && isFirstLevel && !record.direction && parent.children[source].direction)
      record.direction = parent.children[source].direction;
    parent.children.splice(index ?? (source >= 0 ? source + 1 : parent.children.length), 0, record);
    this.selectAfterDrawing(record.id, TASK_TYPE.AFTER_NODE_ADDED, node => {
      if (openEdit) this.handleNodeEditStart(node);
    });
    layout.update();
    return record;
  }

  /** Answers with where the node stood among its siblings; the root stays. */
  handleNodeDelete(id: string): number | undefined {
    const { layout } = this;
    const { parent } = locate(layout.data, id) ?? {};
    if (!parent) return;
    const siblings = [parent.children, parent._children].find(list => list?.some(node => node.id === id))!;
    const index = siblings.findIndex(node => node.id === id);
    siblings.splice(index, 1);
    const next = siblings === parent.children ? siblings[Math.max(index - 1, 0)] : undefined;
    layout.clickedNode = null;
    this.selectAfterDrawing((next ?? parent).id, TASK_TYPE.AFTER_NODE_DELETED);
    layout.update();
    return index;
  }

  handleNodeEditStart(node = this.layout.singleNode, event?: Event): void {
    const { layout } = this;
    event?.stopPropagation();
    if (!node || layout.configs.readonly) return;
    if (layout.editingNode) this.handleNodeEditEnd();
    layout.editingNode = node;
    layout.dispatch('nodeClicked', { id: node.data.id, editing: true });
    layout.dispatch('focusChanged', { focus: 1 });
    this.sendToolbarStatus(node, true);
    if (layout.onPhone) setTimeout(() => this.sendRichTextStatus(), 100);
  }

  sendRichTextStatus(): void {
    const { richTextEditor } = store.getState();
    if (richTextEditor) this.layout.dispatch('richTextStatus', getRichtextStatus(richTextEditor));
  }

  handleNodeEditEnd(): void {
    if (this.layout.editingNode) this.layout.editingNode = null;
  }

  /** A new map's first text gives its note the title. */
  tellFirstSave(): void {
    const { layout } = this;
    if (!layout.data.initCreated) return;
    delete layout.data.initCreated;
    layout.dispatch('firstSave', layout.data);
  }

  handleNodeValueUpdate({ plain = '', html = '' }: Partial<RichTextValue>, id: string): void {
    this.change(id, { name: plain.replace(/\n+|\r+/g, ' '), html });
  }

  /** Sets fields of a node, measures it again and redraws. */
  private change(id: string, fields: Partial<MindMapNode>, callback?: () => void): void {
    const record = locate(this.layout.data, id)?.record;
    if (!record) return;
    for (const [name, value] of Object.entries(fields))
      if (value === undefined) delete record[name as keyof MindMapNode];
      else Object.assign(record, { [name]: value });
    this.measure(id);
    this.layout.update({ callback });
  }

  private changeAndSelect(id: string, fields: Partial<MindMapNode>): void {
    this.change(id, fields, () => {
      const node = this.layout.getNode(id);
      // A text that is being written stays open.
      if (node && !this.layout.editingNode) this.handleNodeClick(node);
    });
  }

  handleNodeLinkChange(id: string, relatedUrl: RelatedUrl | undefined): void {
    if (!relatedUrl) this.layout.template.removeModal();
    this.changeAndSelect(id, { relatedUrl });
  }

  handleNodeRemarkChange(id: string, remark: NodeRemark | undefined): void {
    if (!remark) this.layout.template.removeRemarkModal();
    this.changeAndSelect(id, { remark });
  }

  handleNodeImageChange(id: string, relatedImage: RelatedImage | undefined): void {
    this.change(id, { relatedImage });
  }

  handleNodeIconChange(id: string, icons: string[] | undefined): void {
    this.layout.clickedNodeIcon = '';
    this.change(id, { icons });
  }

  handeNodeCollapsibleStateChange(id: string, side?: Side): void {
    const record = locate(this.layout.data, id)?.record;
    if (!record) return;
    toggleChildren(record, this.layout.treeDirection, side);
    this.layout.update();
  }

  handleNodeDrag(id: string, parentId: string, index: number, direction?: string): void {
    const { layout } = this;
    const from = locate(layout.data, id);
    const to = locate(layout.data, parentId)?.record;
    if (!from?.parent || !to) return;
    const { record, parent } = from;
    for (const list of [parent.children, parent._children])
      if (list?.includes(record)) list.splice(list.indexOf(record), 1);
    this.unfold(to);
    to.children ??= [];
    to.children.splice(index, 0, record);
    record.parent = parentId;
    if (direction) record.direction = direction;
    else delete record.direction;
    layout.update({
      isFirstRender: true,
      callback: () => {
        const node = layout.getNode(id);
        if (node) this.handleNodeClick(node);
        checkClickedNodeVisible(layout);
      },
    });
  }

  handleNodeInsertImage(): void {
    const { layout } = this;
    if (!layout.singleNode) return;
    const { id } = layout.singleNode.data;
    layout.editingNode = null;
    layout.dispatch('insertImage', id);
    layout.track({ action: 'click_toolbar', label: 'add_image' });
  }

  handleNodeLinkWantToChange(): void {
    const { layout } = this;
    if (!layout.singleNode) return;
    const { id } = layout.singleNode.data;
    layout.editingNode = null;
    layout.dispatch('editRelatedUrl', id);
    layout.track({ action: 'click_toolbar', label: 'add_link' });
  }

  /** Hangs nodes below another. */
  addBatch(parentId: string, nodes: MindMapNode[]): void {
    const parent = locate(this.layout.data, parentId)?.record;
    if (!parent) return;
    this.unfold(parent);
    parent.children = [...(parent.children ?? []), ...nodes];
    this.handleNodeEditEnd();
    this.layout.update();
  }

  handleBatchRemoveNodes(parentId: string, nodes: MindMapNode[]): void {
    const parent = locate(this.layout.data, parentId)?.record;
    if (!parent) return;
    const ids = new Set(nodes.map(({ id }) => id));
    const others = (list: MindMapNode[] | null | undefined) => list?.filter(({ id }) => !ids.has(id));
    parent.children = others(parent.children);
    parent._children = others(parent._children);
    this.layout.update();
  }

  /** A text that is being written is a step of its own: it is stored first, and so the first to be undone. */
  handleUndo(): void {
    this.handleNodeEditEnd();
    const entry = this.history.back();
    if (entry) undoChange(this.layout, entry);
  }

  handleRedo(): void {
    this.handleNodeEditEnd();
    const entry = this.history.forward();
    if (entry) redoChange(this.layout, entry);
  }
}
