import { addressRuns } from '../../common/trust/addresses';
import { env } from '../base/platform';
import type { RichTextValue } from '../base/richText/RichTextEditor';
import { batchGenerateNodes } from '../base/tree/batchGenerateNodes';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate } from '../base/tree/walkTree';
import { tellUser } from '../base/ui/tellUser';
import { type HistoryEntry, HISTORY_ACTION_TYPE as TYPE } from './history/historyTypes';
import { bothSides, type Side } from './layout/sides';
import { toggleChildren } from './layout/toggleChildren';
import { TREE_DIRECTION, type TreeDirection } from './layoutConstants';
import { newRecord } from './nodeRecords';
import type { TreeLayout } from './TreeLayout';

/** What users do to the document. The handler does the work; here each change is let in and recorded. */
export class NodeChanges {
  constructor(private readonly layout: TreeLayout) {}

  /** The one door to the document: shut while the map is read-only. Answers whether it was open. */
  apply(change: () => HistoryEntry | undefined): boolean {
    const { layout } = this;
    if (layout.isReadonly) return false;
    const entry = change();
    if (entry) layout.handler.history.pushState(entry);
    layout.renderer.followUp();
    return true;
  }

  private applyTo(
    id: string,
    change: (record: MindMapNode, parent?: MindMapNode) => HistoryEntry | undefined,
  ): void {
    const place = locate(this.layout.data, id);
    if (place) this.apply(() => change(place.record, place.parent));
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
    name,
  }: {
    type: typeof TYPE.ADD_CHILD_NODE | typeof TYPE.ADD_SIBLING_NODE;
    openEdit?: boolean;
    name?: string;
  }): void {
    const { layout } = this;
    const isSibling = type === TYPE.ADD_SIBLING_NODE;
    const source = layout.singleNode;
    const parentId = (isSibling ? source?.parent : source)?.data.id;
    if (!source || parentId === undefined) return;
    this.apply(() => {
      const label = layout.nodeAmount + 1;
      const sourceId = isSibling ? source.data.id : undefined;
      const data = newRecord(parentId, name);
      layout.handler.handleNodeEditEnd();
      layout.handler.handleNodeAdd({ parentId, sourceId, openEdit, data });
      this.trackEdit(isSibling ? 'tab_with_siblingnodes' : 'tab_with_childnodes', { action: type, label });
      return { type, payload: { data: structuredClone(data), sourceId } };
    });
  }

  /** Puts a new node between this one and its parent. */
  handleParentNodeAdd(childId: string): void {
    const { handler } = this.layout;
    this.applyTo(childId, (_child, parent) => {
      if (!parent) return;
      handler.handleNodeEditEnd();
      const data = newRecord(parent.id);
      handler.handleParentNodeAdd(childId, { ...data }, true);
      return { type: TYPE.ADD_PARENT_NODE, payload: { data, childId } };
    });
  }

  handleNodeDelete(): void {
    const { layout } = this;
    if (!layout.singleNode) return;
    this.applyTo(layout.singleNode.data.id, (record, parent) => {
      layout.finishWriting();
      const index = layout.handler.handleNodeDelete(record.id);
      this.trackEdit('tab_with_delete', {
        action: TYPE.DELETE_NODE,
        label: layout.nodeAmount,
        onPhone: 'click_delete_note',
      });
      if (!parent || index === undefined) return;
      return { type: TYPE.DELETE_NODE, payload: { data: record, parentId: parent.id, index } };
    });
  }

  /** Removes the node alone: its children go up to its parent. */
  handleCurrentNodeDelete(id: string): void {
    const { handler } = this.layout;
    this.applyTo(id, (record, parent) => {
      this.layout.finishWriting();
      const data = structuredClone(record);
      const index = handler.handleCurrentNodeDelete(id);
      if (!parent || index === undefined) return;
      return { type: TYPE.DELETE_CURRENT_NODE, payload: { data, parentId: parent.id, index } };
    });
  }

  handleNodeLinkChange(id: string, currentRelatedUrl: RelatedUrl | undefined): void {
    if (addressRuns(currentRelatedUrl?.url)) return;
    this.applyTo(id, ({ relatedUrl: previousRelatedUrl }) => {
      this.layout.handler.handleNodeLinkChange(id, currentRelatedUrl);
      return {
        type: TYPE.CHANGE_NODE_LINK,
        payload: { data: { id }, previousRelatedUrl, currentRelatedUrl },
      };
    });
  }

  handleNodeLinkDelete(id: string): void {
    this.handleNodeLinkChange(id, undefined);
  }

  handleNodeImageChange(id: string, currentRelatedImage: RelatedImage | undefined): void {
    const { handler } = this.layout;
    this.applyTo(id, ({ relatedImage: previousRelatedImage }) => {
      handler.handleNodeEditEnd();
      handler.handleNodeImageChange(id, currentRelatedImage);
      return {
        type: TYPE.CHANGE_NODE_IMAGE,
        payload: { data: { id }, previousRelatedImage, currentRelatedImage },
      };
    });
  }

  handleNodeImageDelete(id: string): void {
    this.handleNodeImageChange(id, undefined);
  }

  /** A node carries at most one icon. */
  handleNodeIconChange(id: string, icon: string | undefined, label: string): void {
    this.applyTo(id, ({ icons: previousIcons }) => {
      const currentIcons = icon ? [icon] : [];
      this.layout.handler.handleNodeIconChange(id, currentIcons);
      this.layout.track({ category: 'mindmap_editor', action: 'leftbar', label });
      return { type: TYPE.CHANGE_NODE_ICON, payload: { data: { id }, previousIcons, currentIcons } };
    });
  }

  handleNodeIconDelete(): void {
    const { singleNode, handler } = this.layout;
    if (!singleNode) return;
    this.applyTo(singleNode.data.id, ({ id, icons: previousIcons }) => {
      if (!previousIcons?.length) return;
      handler.handleNodeIconDelete(id);
      return { type: TYPE.DELETE_NODE_ICON, payload: { data: { id }, previousIcons } };
    });
  }

  handleNodeRemarkChange(id: string, currentRemark: NodeRemark | undefined): void {
    this.applyTo(id, ({ remark: previousRemark }) => {
      if (!previousRemark && !currentRemark) return;
      this.layout.handler.handleNodeRemarkChange(id, currentRemark);
      return { type: TYPE.CHANGE_NODE_REMARK, payload: { data: { id }, previousRemark, currentRemark } };
    });
  }

  handleNodeRemarkDelete(id: string): void {
    this.handleNodeRemarkChange(id, undefined);
  }

  /** Without a value, the text was only looked at: the record keeps its markup as it was stored. */
  handleNodeValueUpdate(value: RichTextValue | undefined, id: string): void {
    this.applyTo(id, ({ name, html }) => {
      const previousName = { plain: name, html };
      if (value) this.layout.handler.handleNodeValueUpdate(value, id);
      return {
        type: TYPE.CHANGE_NODE_VALUE,
        payload: { data: { id }, previousName, currentName: value ?? previousName },
      };
    });
  }

  handeNodeCollapsibleStateChange(id: string, toggleMark?: Side): void {
    const { layout } = this;
    const record = layout.getNode(id)?.data;
    if (record && layout.isReadonly) {
      layout.foldForReader(() => toggleChildren(record, layout.treeDirection, toggleMark));
      return;
    }
    this.applyTo(id, () => {
      layout.handler.handeNodeCollapsibleStateChange(id, toggleMark);
      return { type: TYPE.TOGGLE_NODE_CHILDREN, payload: { data: { id }, toggleMark } };
    });
  }

  /** The node has been dropped at a place, maybe its own. */
  handleNodeDrag(
    id: string,
    { parentId, index, direction }: { parentId: string; index: number; direction?: string },
  ): void {
    this.applyTo(id, (record, parent) => {
      const previousIndex = parent?.children?.indexOf(record) ?? 0;
      const previousDirection = record.direction;
      if (!parent || (parent.id === parentId && previousIndex === index && previousDirection === direction))
        return;
      this.layout.handler.handleNodeDrag(id, parentId, index, direction);
      const previous = { previousParentId: parent.id, previousIndex, previousDirection };
      const current = { currentParentId: parentId, currentIndex: index, currentDirection: direction };
      return { type: TYPE.DRAG_NODE, payload: { data: { id }, ...previous, ...current } };
    });
  }

  /** Hangs nodes, with all below them, below another. */
  addNodes(parent: string, children: MindMapNode[]): void {
    this.applyTo(parent, () => {
      this.layout.handler.handleNodeEditEnd();
      this.layout.handler.addBatch(parent, structuredClone(children));
      return { type: TYPE.BATCH_ADD_NODES, payload: { data: { parent, children } } };
    });
  }

  /** Makes nodes of the AI's answer, below the node that the user picked. */
  handleBatchNodesUpdate(html: string, source: 'toolbar' | 'leftbar'): void {
    const { layout } = this;
    if (!html) return;
    const parentId = layout.singleNode?.data.id;
    if (parentId === undefined) {
      tellUser(layout, '请选中插入的节点位置');
      return;
    }
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    const [children] = batchGenerateNodes({ node: body, parentId });
    if (children.length > 0) this.addNodes(parentId, children);
    else tellUser(layout, source === 'toolbar' ? '这个问题难到我啦，换一个试试' : '没有答案，无法插入节点');
  }

  changeDirection(currentTreeDirection: TreeDirection): void {
    const { layout } = this;
    this.apply(() => {
      const prevTreeDirection = layout.treeDirection;
      // Choosing both sides once more shares the branches out anew.
      if (currentTreeDirection === prevTreeDirection && currentTreeDirection !== TREE_DIRECTION.BOTH) return;
      const prevSides = new Map(bothSides(layout.data).map(({ id, direction }) => [id, direction]));
      layout.handler.handleNodeEditEnd();
      layout.showDirection(currentTreeDirection);
      return {
        type: TYPE.CHANGE_TREE_DIRECTION,
        payload: { isTreeLayout: true, prevTreeDirection, currentTreeDirection, prevSides },
      };
    });
  }

  changePathType(currentPathType: string): void {
    const { layout } = this;
    this.apply(() => {
      const prevPathType = layout.pathType;
      layout.showPathType(currentPathType);
      return { type: TYPE.CHANGE_PATH_TYPE, payload: { isTreeLayout: true, prevPathType, currentPathType } };
    });
  }

  changeTreeTheme(id: string): void {
    const { layout } = this;
    if (layout.platform === 'web') return;
    this.apply(() => {
      const prevTreeTheme = layout.storedTheme;
      const label = env.isZentova() ? id : `ctxt_${id.slice(id.indexOf('_') + 1)}`;
      layout.handler.handleNodeEditEnd();
      layout.track({ category: 'mindmap_editor', action: 'leftbar', label });
      layout.handleChangeTreeTheme(id);
      return {
        type: TYPE.CHANGE_TREE_THEME,
        payload: { isTreeLayout: true, prevTreeTheme, currentTreeTheme: id },
      };
    });
  }
}
