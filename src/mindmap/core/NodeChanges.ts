import type { RichTextValue } from '../base/richText/RichTextEditor';
import { batchGenerateNodes } from '../base/tree/batchGenerateNodes';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate } from '../base/tree/walkTree';
import { tellUser } from '../base/ui/tellUser';
import { HISTORY_ACTION_TYPE, type HistoryActionType } from './history/historyTypes';
import type { LayoutNode } from './layout/LayoutNode';
import { measureNodes } from './layout/measureNode';
import type { Side } from './layout/sides';
import { TASK_PRIORITY, TASK_TYPE } from './render/renderTasks';
import type { TreeLayout } from './TreeLayout';

/** The operations that users can take back: the handler does the work, and each is recorded here. */
export class NodeChanges {
  constructor(private readonly layout: TreeLayout) {}

  private record(type: HistoryActionType, payload: object): void {
    this.layout.handler.history.pushState({ type, payload });
  }

  private recordOf(id: string): MindMapNode | undefined {
    return locate(this.layout.data, id)?.record;
  }

  /** Says what was done, in the words that the host counts by. */
  private trackEdit(
    inBlock: string,
    event: { action: string; label: string | number; onPhone?: string },
  ): void {
    const { layout } = this;
    if (layout.configs.module)
      layout.track({ category: 'brimleaf_mindmap', action: 'note_editor_block', label: inBlock });
    else if (layout.onPhone)
      layout.track({
        category: 'mindmap_editor',
        action: event.onPhone ?? event.action,
        label: 'mode_mindmap',
      });
    else layout.track({ action: event.action, label: event.label });
  }

  handleNodeAdd({
    type,
    openEdit = true,
    data = {},
  }: {
    type: typeof HISTORY_ACTION_TYPE.ADD_CHILD_NODE | typeof HISTORY_ACTION_TYPE.ADD_SIBLING_NODE;
    openEdit?: boolean;
    data?: Partial<MindMapNode>;
  }): void {
    const { layout } = this;
    const isSibling = type === HISTORY_ACTION_TYPE.ADD_SIBLING_NODE;
    const source = Array.isArray(layout.clickedNode) ? null : (layout.clickedNode ?? layout.editingNode);
    if (!source || layout.configs.readonly || (isSibling && source.depth === 0)) return;
    const amount = layout.nodeAmount;
    layout.editingNode = null;
    const added = layout.handler.handleNodeAdd({
      parentId: isSibling ? source.data.parent : source.data.id,
      sourceId: isSibling ? source.data.id : undefined,
      openEdit,
      data,
    });
    if (!added) return;
    this.record(type, { data: structuredClone(added), sourceId: isSibling ? source.data.id : undefined });
    this.trackEdit(isSibling ? 'tab_with_siblingnodes' : 'tab_with_childnodes', {
      action: type,
      label: amount + 1,
    });
  }

  handleNodeDelete(): void {
    const { layout } = this;
    const node = layout.singleNode;
    if (!node || layout.configs.readonly) return;
    const index = layout.handler.handleNodeDelete(node.data.id);
    if (index !== undefined) this.record(HISTORY_ACTION_TYPE.DELETE_NODE, { data: node.data, index });
    this.trackEdit('tab_with_delete', {
      action: HISTORY_ACTION_TYPE.DELETE_NODE,
      label: layout.nodeAmount,
      onPhone: 'click_delete_note',
    });
  }

  handleNodeLinkChange(id: string, current: RelatedUrl | undefined): void {
    const record = this.recordOf(id);
    if (!record) return;
    const previous = record.relatedUrl;
    this.layout.handler.handleNodeLinkChange(id, current);
    this.layout.template.placeTextareaSoon();
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_LINK, { id, previous, current });
  }

  /** A picture that comes while a text is being written only ends the writing. */
  handleNodeImageChange(id: string, current: RelatedImage): void {
    if (this.layout.editingNode) this.layout.handler.handleNodeEditEnd();
    else this.setImage(id, current);
  }

  handleNodeImageDelete(id: string): void {
    this.setImage(id, undefined);
  }

  private setImage(id: string, current: RelatedImage | undefined): void {
    const record = this.recordOf(id);
    if (!record) return;
    const previous = record.relatedImage;
    this.layout.handler.handleNodeImageChange(id, current);
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_IMAGE, { id, previous, current });
  }

  /** A node carries at most one icon. */
  handleNodeIconChange(id: string, icon: string | undefined, label: string): void {
    const record = this.recordOf(id);
    if (!record) return;
    const previous = record.icons;
    const current = icon ? [icon] : [];
    this.layout.handler.handleNodeIconChange(id, current);
    this.layout.template.placeTextareaSoon();
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_ICON, { id, previous, current });
    this.layout.track({ category: 'mindmap_editor', action: 'leftbar', label });
  }

  handleNodeIconDelete(): void {
    const node = this.layout.singleNode;
    const previous = node?.data.icons;
    if (!node || !previous?.length) return;
    this.layout.handler.handleNodeIconChange(node.data.id, undefined);
    this.record(HISTORY_ACTION_TYPE.DELETE_NODE_ICON, { id: node.data.id, previous });
  }

  handleNodeRemarkChange(id: string, current: NodeRemark | undefined): void {
    const record = this.recordOf(id);
    if (!record) return;
    const previous = record.remark;
    this.layout.handler.handleNodeRemarkChange(id, current);
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_REMARK, { id, previous, current });
  }

  handleNodeValueUpdate(currentName: RichTextValue, id: string): void {
    const record = this.recordOf(id);
    if (!record) return;
    const previousName = { plain: record.name ?? '', html: record.html ?? '' };
    this.layout.handler.handleNodeValueUpdate(currentName, id);
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_VALUE, { id, previousName, currentName });
  }

  /** Typing on a selected node writes a new text in place of the old one. */
  typeOver(node: LayoutNode): void {
    const { layout } = this;
    const { data } = node;
    const previousName = { plain: data.name ?? '', html: data.html ?? '' };
    Object.assign(data, { name: '', html: '' });
    measureNodes([node], layout.theme, layout.treeDirection);
    this.record(HISTORY_ACTION_TYPE.CHANGE_NODE_VALUE, {
      id: data.id,
      previousName,
      currentName: { plain: '', html: '' },
      isTypedOver: true,
    });
    layout.renderer.taskQueue.enqueue({
      type: TASK_TYPE.AFTER_NODE_CONTENT_CHANGED,
      priority: TASK_PRIORITY.LOWEST,
      needToDo: () => layout.handler.handleNodeEditStart(),
    });
    layout.update();
  }

  handeNodeCollapsibleStateChange(id: string, side?: Side): void {
    this.layout.handler.handeNodeCollapsibleStateChange(id, side);
    this.record(HISTORY_ACTION_TYPE.TOGGLE_NODE_CHILDREN, { id, side });
  }

  /** The node has been dropped at a new place. */
  handleNodeDrag(id: string, current: { parentId: string; index: number; direction?: string }): void {
    const from = locate(this.layout.data, id);
    if (!from?.parent) return;
    const { record, parent } = from;
    const previous = {
      parentId: parent.id,
      index: parent.children?.indexOf(record) ?? 0,
      direction: record.direction,
    };
    const isSame = (['parentId', 'index', 'direction'] as const).every(key => previous[key] === current[key]);
    if (isSame) {
      this.layout.update({ isContentChange: false });
      return;
    }
    this.layout.handler.handleNodeDrag(id, current.parentId, current.index, current.direction);
    this.record(HISTORY_ACTION_TYPE.DRAG_NODE, { id, previous, current });
  }

  /** Makes nodes of the AI's answer, below the node that the user picked. */
  handleBatchNodesUpdate(html: string, source: 'toolbar' | 'leftbar'): void {
    const { layout } = this;
    if (!html) return;
    const target = layout.singleNode ?? layout.editingNode;
    if (!target) {
      tellUser(layout, '请选中插入的节点位置');
      return;
    }
    const parent = target.data.id;
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    const [children] = batchGenerateNodes({ node: body, parentId: parent });
    if (children.length === 0) {
      tellUser(layout, source === 'toolbar' ? '这个问题难到我啦，换一个试试' : '没有答案，无法插入节点');
      return;
    }
    layout.handler.addBatch(parent, children);
    this.record(HISTORY_ACTION_TYPE.BATCH_ADD_NODES, { parent, children: structuredClone(children) });
  }
}
