import { addressRuns } from '../../common/trust/addresses';
import { env } from '../base/platform';
import { isWordOpen } from '../base/richText/blocksAsShown';
import type { RichTextValue } from '../base/richText/RichTextEditor';
import { whenComposed } from '../base/richText/typing/finishComposing';
import { batchGenerateNodes } from '../base/tree/batchGenerateNodes';
import { textRecord } from '../base/tree/nodeRecords';
import type { MindMapNode, NodeRemark, RelatedImage, RelatedUrl } from '../base/tree/treeRecord';
import { locate, newNodeId } from '../base/tree/walkTree';
import { tellUser } from '../base/ui/tellUser';
import { unsavedChanges } from '../base/unsavedChanges';
import {
  type HistoryActionType,
  type LookChange,
  type NodeChange,
  HISTORY_ACTION_TYPE as TYPE,
} from './history/historyTypes';
import { changesSince, rememberTree, type TreeMemory } from './history/treeChanges';
import { i18n } from './i18n';
import { type Side, sideOf } from './layout/sides';
import { toggleChildren } from './layout/toggleChildren';
import { TREE_DIRECTION, type TreeDirection } from './layoutConstants';
import { store } from './store';
import type { TreeLayout } from './TreeLayout';
import { nameToStore, resolveTheme } from './themes/themes';
import { checkClickedNodeVisible } from './viewport';

interface Addition {
  type: typeof TYPE.ADD_CHILD_NODE | typeof TYPE.ADD_SIBLING_NODE;
  openEdit?: boolean;
  /** Each of its lines stays one. */
  text?: string;
}

const newRecord = (parent: string, text = i18n.getString('Node.newNode')): MindMapNode => ({
  name: text.replaceAll('\n', ' '),
  html: text
    .split('\n')
    .map(line => textRecord(line).html)
    .join(''),
  id: newNodeId(),
  parent,
  isFolded: false,
});

/** What users do to the document. The handler does the work; here each change is let in and recorded. */
export class NodeChanges {
  constructor(private readonly layout: TreeLayout) {}

  /** The one door to the document: shut while the map is read-only. Answers whether it was open. */
  apply(change: (before: TreeMemory) => void): boolean {
    const { layout } = this;
    if (!layout.canWrite) return false;
    const before = rememberTree(layout.data);
    unsavedChanges.follow(
      [...before.values()],
      () => layout.data,
      () => change(before),
    );
    layout.renderer.followUp();
    return true;
  }

  /** What the change does to the tree is one step. A text that is still open stores itself before, or after. */
  private record(type: HistoryActionType, payload: NodeChange | LookChange, change: () => void): void {
    const { layout } = this;
    this.apply(before => {
      change();
      const changes = changesSince(before);
      if (changes.length === 0 && !('isTreeLayout' in payload)) return;
      // A text is stored without being drawn.
      layout.endReading();
      layout.handler.history.pushState({ type, payload: { ...payload, changes } });
    });
  }

  private recordNode(type: HistoryActionType, id: string, change: () => void, writing?: object): void {
    const { editingNode, template } = this.layout;
    const { richTextEditor: editor } = store.getState();
    // A link or picture comes while the text is open: what has been written is older. Half a word is no step.
    if (!writing && editor && editingNode?.data.id === id && !isWordOpen(editor))
      template.textBox.leaveSteps();
    if (locate(this.layout.data, id)) this.record(type, { data: { id }, writing }, change);
  }

  /** Before a step that closes the text box: what was written there is a step of its own. */
  private endWriting(): boolean {
    if (!this.layout.canWrite) return false;
    this.layout.handler.handleNodeEditEnd();
    return true;
  }

  /** Before a step that leaves the text box open: were it closed, the next letter would replace its text. */
  private storeWriting(): void {
    this.layout.template.textBox.leaveSteps();
    this.layout.note.edits.write();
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

  /** Before what closes the text that is written: Safari's engine would lose the next word too. */
  afterLastWord(change: () => void): void {
    const editor = store.getState().richTextEditor ?? undefined;
    whenComposed({ editor, life: this.layout.life }, () => {
      change();
      return true;
    });
  }

  handleNodeAdd(addition: Addition): void {
    this.afterLastWord(() => this.addNode(addition));
  }

  private addNode({ type, openEdit = true, text }: Addition): void {
    const { layout } = this;
    const isSibling = type === TYPE.ADD_SIBLING_NODE;
    const source = layout.singleNode;
    const parentId = (isSibling ? source?.parent : source)?.data.id;
    if (!source || parentId === undefined || !this.endWriting()) return;
    const label = layout.nodeAmount + 1;
    const data = newRecord(parentId, text);
    this.record(type, { data }, () => {
      const sourceId = isSibling ? source.data.id : undefined;
      layout.handler.handleNodeAdd({ parentId, sourceId, openEdit, data });
      this.trackEdit(isSibling ? 'tab_with_siblingnodes' : 'tab_with_childnodes', { action: type, label });
    });
  }

  /** Puts a new node between this one and its parent. */
  handleParentNodeAdd(childId: string): void {
    this.afterLastWord(() => this.addParentNode(childId));
  }

  private addParentNode(childId: string): void {
    const { data, handler } = this.layout;
    const { parent } = locate(data, childId) ?? {};
    if (!parent || !this.endWriting()) return;
    const added = newRecord(parent.id);
    this.record(TYPE.ADD_PARENT_NODE, { data: added }, () =>
      handler.handleParentNodeAdd(childId, added, true),
    );
  }

  handleNodeDelete(): void {
    const { layout } = this;
    const id = layout.singleNode?.data.id;
    if (id === undefined || !layout.canWrite) return;
    layout.finishWriting();
    this.recordNode(TYPE.DELETE_NODE, id, () => {
      layout.handler.handleNodeDelete(id);
      this.trackEdit('tab_with_delete', {
        action: TYPE.DELETE_NODE,
        label: layout.nodeAmount,
        onPhone: 'click_delete_note',
      });
    });
  }

  /** Removes the node alone: its children go up to its parent. */
  handleCurrentNodeDelete(id: string): void {
    const { layout } = this;
    if (!layout.canWrite) return;
    layout.finishWriting();
    this.recordNode(TYPE.DELETE_CURRENT_NODE, id, () => layout.handler.handleCurrentNodeDelete(id));
  }

  handleNodeLinkChange(id: string, link: RelatedUrl | undefined): void {
    if (addressRuns(link?.url)) return;
    this.recordNode(TYPE.CHANGE_NODE_LINK, id, () => this.layout.handler.handleNodeLinkChange(id, link));
  }

  handleNodeLinkDelete(id: string): void {
    this.handleNodeLinkChange(id, undefined);
  }

  /** The host's image may come late: a text that is being written meanwhile stays open. */
  handleNodeImageChange(id: string, image: RelatedImage | undefined): void {
    this.recordNode(TYPE.CHANGE_NODE_IMAGE, id, () => this.layout.handler.handleNodeImageChange(id, image));
  }

  handleNodeImageDelete(id: string): void {
    this.handleNodeImageChange(id, undefined);
  }

  /** A node carries at most one icon. */
  handleNodeIconChange(id: string, icon: string | undefined, label: string): void {
    this.storeWriting();
    this.recordNode(TYPE.CHANGE_NODE_ICON, id, () => {
      this.layout.handler.handleNodeIconChange(id, icon ? [icon] : []);
      this.layout.track({ category: 'mindmap_editor', action: 'leftbar', label });
    });
  }

  handleNodeIconDelete(): void {
    const { singleNode, handler } = this.layout;
    if (!singleNode?.data.icons?.length) return;
    const { id } = singleNode.data;
    this.recordNode(TYPE.DELETE_NODE_ICON, id, () => handler.handleNodeIconDelete(id));
  }

  handleNodeRemarkChange(id: string, remark: NodeRemark | undefined): void {
    if (!remark && !locate(this.layout.data, id)?.record.remark) return;
    this.recordNode(TYPE.CHANGE_NODE_REMARK, id, () =>
      this.layout.handler.handleNodeRemarkChange(id, remark),
    );
  }

  /** The same for the remark editor. */
  storeRemark(id: string, remark: NodeRemark | undefined, writing: object): void {
    const store = () => this.layout.handler.set(id, { remark });
    this.recordNode(TYPE.CHANGE_NODE_REMARK, id, store, writing);
  }

  handleNodeRemarkDelete(id: string): void {
    this.handleNodeRemarkChange(id, undefined);
  }

  /** A text box that stores its text several times makes one step of it. */
  storeText(value: Partial<RichTextValue>, id: string, writing: object): void {
    const store = () => this.layout.handler.setNodeValue(value, id);
    this.recordNode(TYPE.CHANGE_NODE_VALUE, id, store, writing);
  }

  handleNodeValueUpdate(value: RichTextValue, id: string): void {
    this.recordNode(TYPE.CHANGE_NODE_VALUE, id, () => this.layout.handler.handleNodeValueUpdate(value, id));
  }

  handeNodeCollapsibleStateChange(id: string, toggleMark?: Side): void {
    const { layout } = this;
    const record = layout.getNode(id)?.data;
    if (record && !layout.canWrite) {
      layout.foldForReader(() => toggleChildren(record, layout.treeDirection, toggleMark));
      return;
    }
    this.storeWriting();
    this.recordNode(TYPE.TOGGLE_NODE_CHILDREN, id, () =>
      layout.handler.handeNodeCollapsibleStateChange(id, toggleMark),
    );
  }

  /** The node has been dropped at a place, maybe its own. */
  handleNodeDrag(
    id: string,
    { parentId, index, direction }: { parentId: string; index: number; direction?: string },
  ): void {
    const { record, parent } = locate(this.layout.data, id) ?? {};
    const isAtHome = parent?.id === parentId && parent.children?.indexOf(record!) === index;
    if (isAtHome && (!direction || sideOf(record!) === direction)) return;
    this.recordNode(TYPE.DRAG_NODE, id, () =>
      this.layout.handler.handleNodeDrag(id, parentId, index, direction),
    );
  }

  /** Hangs nodes, with all below them, below another. */
  addNodes(parent: string, children: MindMapNode[]): void {
    this.storeWriting();
    this.recordNode(TYPE.BATCH_ADD_NODES, parent, () => this.layout.handler.addBatch(parent, children));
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
    const prevTreeDirection = layout.treeDirection;
    // Choosing both sides once more shares the branches out anew.
    if (currentTreeDirection === prevTreeDirection && currentTreeDirection !== TREE_DIRECTION.BOTH) return;
    this.storeWriting();
    this.record(
      TYPE.CHANGE_TREE_DIRECTION,
      { isTreeLayout: true, prevTreeDirection, currentTreeDirection },
      () => layout.changeDirection(currentTreeDirection),
    );
    if (!layout.editingNode) return;
    layout.renderer.flush();
    checkClickedNodeVisible(layout);
  }

  changePathType(currentPathType: string): void {
    const { layout } = this;
    const prevPathType = layout.pathType;
    if (currentPathType === prevPathType) return;
    this.storeWriting();
    this.record(TYPE.CHANGE_PATH_TYPE, { isTreeLayout: true, prevPathType, currentPathType }, () =>
      layout.showLook({ pathType: currentPathType }),
    );
  }

  changeTreeTheme(id: string): void {
    const { layout } = this;
    if (layout.platform === 'web' || !layout.canWrite) return;
    this.storeWriting();
    const prevTreeTheme = layout.storedTheme;
    const label = env.isZentova() ? id : `ctxt_${id.slice(id.indexOf('_') + 1)}`;
    layout.track({ category: 'mindmap_editor', action: 'leftbar', label });
    const { name } = resolveTheme(id, layout.configs.theme, layout.platform);
    if (nameToStore(id, name) === prevTreeTheme) return;
    this.record(TYPE.CHANGE_TREE_THEME, { isTreeLayout: true, prevTreeTheme, currentTreeTheme: id }, () =>
      layout.showLook({ treeTheme: id }),
    );
  }
}
