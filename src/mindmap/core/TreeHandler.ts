import type { NodeClickPos } from '../base/NodeClickPos';
import type { RichTextValue } from '../base/richText/RichTextEditor';
import { getRichtextStatus } from '../base/richText/richTextStatus';
import { hasFormerTexts } from '../base/richText/typing/formerTexts';
import { nameOf } from '../base/tree/nameOf';
import { linkOf } from '../base/tree/nodeRecords';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate, type Place } from '../base/tree/walkTree';
import { History } from './history/History';
import type { HistoryEntry } from './history/historyTypes';
import { applyEntry, countWritten, joinEntries } from './history/undoRedo';
import { findSiblingNode } from './layout/findSiblingNode';
import type { LayoutNode } from './layout/LayoutNode';
import { type Side, sideOf } from './layout/sides';
import { toggleChildren, unfold } from './layout/toggleChildren';
import { KEY_CODE, TREE_DIRECTION } from './layoutConstants';
import { type RenderTask, TASK_PRIORITY, TASK_TYPE } from './render/renderTasks';
import { store } from './store';
import type { TreeLayout } from './TreeLayout';
import { checkClickedNodeVisible, screenRect } from './viewport';

const { LEFT, RIGHT, BOTH } = TREE_DIRECTION;

export interface AddNodeOptions {
  /** The node that becomes the parent. */
  parentId: string | undefined;
  /** A sibling stands right behind it. */
  sourceId?: string;
  openEdit?: boolean;
  /** Enters the tree as it is. */
  data: MindMapNode;
}

/** The list of the parent that holds the node. */
const listWith = (record: MindMapNode, parent: MindMapNode): MindMapNode[] =>
  (parent.children?.includes(record) ? parent.children : parent._children) ?? [];

/** What users do to the selection and the tree. Nothing here is recorded: undo and redo come this way too. */
export class TreeHandler {
  readonly history = new History<HistoryEntry>({
    limit: 100,
    onStateChange: () => this.layout.template.showTools(),
    merge(newest, entry) {
      const joined = joinEntries(newest, entry);
      return { canMerge: Boolean(joined), mergeState: joined ?? entry };
    },
    // A text that is again what it was when its box was opened leaves no step behind.
    diff: (newest, entry) => joinEntries(newest, entry)?.payload.changes.length !== 0,
  });

  constructor(private readonly layout: TreeLayout) {}

  handleNodeClick(node: LayoutNode, event?: Event, withoutPlace = false, force = false): void {
    const { layout } = this;
    const { id, _children } = node.data;
    layout.currentState = node.depth === 0 ? 'rootnode' : 'childnode';
    layout.isNodeFolded = Boolean(_children?.length);
    if (event?.defaultPrevented && !force) return;
    event?.stopPropagation();
    this.handleNodeEditEnd();
    layout.clickedNode = layout.getNode(id);
    // The host would offer its edits.
    if (!layout.clickedNode || !layout.canWrite) return;
    this.sendToolbarStatus(node, false);
    // A new map hears of clicks only after its first edit.
    if (layout.data.initCreated) return;
    if (withoutPlace) {
      layout.dispatch('nodeClicked', { id });
      return;
    }
    layout.renderer.flush();
    const view = layout.renderer.viewOf(id);
    if (!view) return;
    // Every host but Android's takes the rectangle as its web view measures it.
    const { x, y, width, height } =
      layout.platform === 'android' ? screenRect(view, layout) : view.container.getBoundingClientRect();
    const pos: NodeClickPos = { canCut: node.depth > 0, x, y, width, height };
    layout.dispatch('nodeClicked', { id, pos });
  }

  /** What the host's tools can do with the node. */
  sendToolbarStatus({ depth, data }: LayoutNode, canEditRichText: boolean): void {
    const isRoot = depth === 0;
    this.layout.dispatch('toolbarStatus', {
      hidden: false,
      canAddChild: true,
      canAddSibling: !isRoot,
      canDeleteNode: !isRoot,
      canEditLink: true,
      undo: this.canUndo(),
      redo: this.history.canForward(),
      relatedUrl: linkOf(data),
      canEditRichText,
      canEditNodeIcon: true,
      canInsertImage: !this.layout.configs.isMindmapInBrimLeaf,
    });
  }

  /** The host's tools had made room for a sheet. */
  showToolbarAgain(): void {
    const { singleNode, canWrite } = this.layout;
    if (singleNode && canWrite) this.sendToolbarStatus(singleNode, false);
  }

  handleClickMultipleNodes(node: LayoutNode, event: Event): void {
    event.stopPropagation();
    const { layout } = this;
    this.handleNodeEditEnd();
    const selected = [layout.clickedNode ?? []].flat();
    const others = selected.filter(({ data }) => data.id !== node.data.id);
    const nodes = others.length < selected.length ? others : [...selected, node];
    layout.clickedNode = nodes.length > 1 ? nodes : (nodes[0] ?? null);
    // The host's next link or image isn't for the node that was selected before.
    layout.dispatch('editedNodeChanged', layout.singleNode?.data.id);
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

  /** Acts on the node once it is drawn. */
  private afterDrawing(id: string, type: RenderTask['type'], act: (node: LayoutNode) => void): void {
    this.layout.renderer.taskQueue.enqueue({
      type,
      priority: TASK_PRIORITY.LOWEST,
      needToDo: () => {
        const node = this.layout.getNode(id);
        if (node) act(node);
      },
    });
  }

  private selectAfterDrawing(id: string, type: RenderTask['type']): void {
    this.afterDrawing(id, type, node => {
      this.handleNodeClick(node);
      checkClickedNodeVisible(this.layout);
    });
  }

  private selectAdded(id: string, openEdit: boolean | undefined): void {
    this.afterDrawing(id, TASK_TYPE.AFTER_NODE_ADDED, node => {
      this.handleClearClickedNode();
      this.handleNodeClick(node, undefined, true);
      checkClickedNodeVisible(this.layout);
      if (openEdit) this.handleNodeEditStart(node);
    });
  }

  /** Selects a node that an undo or redo has brought, changed, or taken from this place. */
  selectStepped(id: string, from: (Place & { index: number }) | undefined): void {
    if (!locate(this.layout.data, id)) {
      const next = from?.parent?.children?.[Math.max(from.index - 1, 0)] ?? from?.parent;
      if (next) this.selectAfterDrawing(next.id, TASK_TYPE.AFTER_NODE_DELETED);
    } else if (from) this.selectAfterDrawing(id, TASK_TYPE.AFTER_NODE_CONTENT_CHANGED);
    else this.selectAdded(id, false);
  }

  handleNodeAdd({ parentId, sourceId, openEdit, data: record }: AddNodeOptions): void {
    const { layout } = this;
    const target = locate(layout.data, parentId);
    if (!target) return;
    const { record: parent } = target;
    const source = [...(parent.children ?? []), ...(parent._children ?? [])].find(
      ({ id }) => id === sourceId,
    );
    if (target.depth === 0 && source?.direction) record.direction ??= source.direction;
    const siblings = unfold(parent, layout.treeDirection, sideOf(record));
    siblings.splice(source ? siblings.indexOf(source) + 1 : siblings.length, 0, record);
    this.selectAdded(record.id, openEdit);
    layout.update();
  }

  handleParentNodeAdd(childId: string, added: MindMapNode, openEdit = false): void {
    const { record, parent } = locate(this.layout.data, childId) ?? {};
    if (!record || !parent) return;
    const siblings = listWith(record, parent);
    const { direction } = record;
    siblings[siblings.indexOf(record)] = Object.assign(added, { children: [record], direction });
    record.parent = added.id;
    // Only the first level has sides.
    delete record.direction;
    this.selectAdded(added.id, openEdit);
    this.layout.update();
  }

  /** The node's children come last among its siblings. */
  handleCurrentNodeDelete(id: string): void {
    const { record, parent } = locate(this.layout.data, id) ?? {};
    if (!record || !parent) return;
    const siblings = listWith(record, parent);
    const lifted = [...(record.children ?? []), ...(record._children ?? [])];
    for (const node of lifted) Object.assign(node, { parent: parent.id, direction: record.direction });
    siblings.splice(siblings.indexOf(record), 1);
    siblings.push(...lifted);
    this.layout.update();
  }

  /** The root stays. */
  handleNodeDelete(id: string): void {
    const { layout } = this;
    const { record, parent } = locate(layout.data, id) ?? {};
    if (!record || !parent) return;
    const siblings = listWith(record, parent);
    const index = siblings.indexOf(record);
    siblings.splice(index, 1);
    const next = siblings === parent.children ? siblings[Math.max(index - 1, 0)] : undefined;
    layout.clickedNode = null;
    this.selectAfterDrawing((next ?? parent).id, TASK_TYPE.AFTER_NODE_DELETED);
    layout.update();
  }

  /** When this returns, the text box has the focus and all its text is selected. */
  handleNodeEditStart(node = this.layout.singleNode, event?: Event): void {
    const { layout } = this;
    event?.stopPropagation();
    if (!node || !layout.canWrite || layout.template.remarkEditorModal) return;
    const { id } = node.data;
    // Opened anew, all that was written would be selected, and the next letter would replace it.
    if (layout.editingNode?.data.id === id) {
      layout.template.textBox.focus();
      return;
    }
    this.handleNodeEditEnd();
    layout.renderer.flush();
    const drawn = layout.getNode(id);
    if (!drawn) return;
    layout.clickedNode = drawn;
    checkClickedNodeVisible(layout);
    layout.editingNode = drawn;
    layout.dispatch('nodeClicked', { id, editing: true });
    layout.dispatch('focusChanged', { focus: 1 });
    this.sendToolbarStatus(drawn, true);
    if (layout.onPhone) layout.life.setTimeout(() => this.sendRichTextStatus(), 100);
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
    layout.update();
  }

  /** Without drawing it: the box that the text is written in covers the node. */
  setNodeValue({ plain = '', html }: Partial<RichTextValue>, id: string): void {
    this.set(id, { name: nameOf(plain), html });
  }

  handleNodeValueUpdate(value: Partial<RichTextValue>, id: string): void {
    this.setNodeValue(value, id);
    this.layout.update();
  }

  private change(id: string, fields: Partial<MindMapNode>): void {
    this.set(id, fields);
    this.layout.update();
  }

  /** Draws nothing. */
  set(id: string, fields: Partial<MindMapNode>): void {
    const record = locate(this.layout.data, id)?.record;
    if (!record) return;
    for (const [name, value] of Object.entries(fields))
      if (value === undefined) delete record[name as keyof MindMapNode];
      else Object.assign(record, { [name]: value });
  }

  private changeAndSelect(id: string, fields: Partial<MindMapNode>, type: RenderTask['type']): void {
    // A text that is being written stays open.
    if (!this.layout.editingNode) this.selectAfterDrawing(id, type);
    this.change(id, fields);
  }

  handleNodeLinkChange(id: string, relatedUrl: RelatedUrl | undefined): void {
    this.layout.template.removeModal();
    this.changeAndSelect(id, { relatedUrl }, TASK_TYPE.AFTER_NODE_CONTENT_CHANGED);
  }

  handleNodeRemarkChange(id: string, remark: NodeRemark | undefined): void {
    this.set(id, { remark });
    this.showRemark(id, true);
  }

  /** Draws what the remark editor has stored. */
  showRemark(id: string, isContentChange = false): void {
    const { layout } = this;
    layout.template.removeRemarkModal();
    if (!layout.editingNode) this.selectAfterDrawing(id, TASK_TYPE.AFTER_NODE_REMARK_CHANGED);
    layout.update({ isContentChange });
  }

  handleNodeImageChange(id: string, relatedImage: RelatedImage | undefined): void {
    this.change(id, { relatedImage });
  }

  handleNodeIconChange(id: string, icons: string[] | undefined): void {
    this.layout.clickedNodeIcon = '';
    this.change(id, { icons });
  }

  handleNodeIconDelete(id: string): void {
    this.changeAndSelect(id, { icons: undefined }, TASK_TYPE.AFTER_NODE_ICON_CHANGED);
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
    // A branch that hung below itself would be lost to the tree.
    if (!from?.parent || !to || locate(from.record, parentId)) return;
    const { record, parent } = from;
    const siblings = listWith(record, parent);
    siblings.splice(siblings.indexOf(record), 1);
    unfold(to, layout.treeDirection, direction === LEFT ? LEFT : RIGHT).splice(index, 0, record);
    record.parent = parentId;
    if (direction) record.direction = direction;
    else delete record.direction;
    this.selectAfterDrawing(id, TASK_TYPE.AFTER_NODE_CONTENT_CHANGED);
    layout.update();
  }

  /** The host asks for a picture or link. Were the text closed, the next letter after that would replace it. */
  private leaveToHost(): void {
    if (this.layout.onPhone) this.handleNodeEditEnd();
    else this.layout.note.edits.write();
  }

  handleNodeInsertImage(): void {
    const { layout } = this;
    if (!layout.singleNode || !layout.canWrite) return;
    const { id } = layout.singleNode.data;
    this.leaveToHost();
    layout.dispatch('insertImage', id);
    layout.track({ action: 'click_toolbar', label: 'add_image' });
  }

  handleNodeLinkWantToChange(): void {
    const { layout } = this;
    if (!layout.singleNode || !layout.canWrite) return;
    const { id } = layout.singleNode.data;
    this.leaveToHost();
    layout.dispatch('editRelatedUrl', id);
    layout.track({ action: 'click_toolbar', label: 'add_link' });
  }

  /** Hangs nodes below another. */
  addBatch(parentId: string, nodes: MindMapNode[]): void {
    const parent = locate(this.layout.data, parentId)?.record;
    if (!parent) return;
    unfold(parent, this.layout.treeDirection, RIGHT).push(...nodes);
    this.layout.update();
  }

  handleUndo(): void {
    this.layout.changes.afterLastWord(() => this.step('undo'));
  }

  handleRedo(): void {
    this.step('redo');
  }

  canUndo(): boolean {
    return this.history.canBack() || hasFormerTexts(store.getState().richTextEditor);
  }

  canRedo(): boolean {
    return this.history.canForward() || Boolean(store.getState().richTextEditor?.history.redos.length);
  }

  private step(way: 'undo' | 'redo'): void {
    const { layout, history } = this;
    const { richTextEditor: editor } = store.getState();
    const { undos = [], redos = [] } = editor?.history ?? {};
    const isInText = redos.length > 0 && (way === 'redo' || undos.length > 0);
    // Behind the remark editor the map stays as it is. Who steps back in a text by keys goes on there.
    if (layout.template.remarkEditorModal || isInText) {
      editor?.[way]();
      return;
    }
    // What has been written may leave nothing to redo: the text stays open.
    layout.note.edits.write();
    if (way === 'redo' && !history.canForward()) return;
    layout.changes.apply(() => {
      const { steps } = layout.template.textBox;
      const isTakenBack = redos.length > 0;
      // The text's own history ends with its box: what it could have redone, the map's can.
      while (editor?.history.redos.length) editor.redo();
      // What has been written is a step of its own, and so the first to be undone.
      this.handleNodeEditEnd();
      layout.template.textBox.followStep();
      // The text had taken back all of its steps. Each change by somebody else has begun a new one.
      const undone = isTakenBack ? countWritten(history.previous, steps) : 0;
      for (let i = 0; i <= undone; i += 1) {
        const entry = way === 'undo' ? history.back() : history.forward();
        if (entry) applyEntry(layout, entry, way);
      }
    });
  }
}
