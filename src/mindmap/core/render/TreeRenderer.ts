import { hexToRgb } from '../../base/richText/rgbToHex';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { badges as nodeBadges } from '../badges';
import { createBadgeGestures } from '../input/badgeGestures';
import { createImageGestures } from '../input/imageGestures';
import { createNodeGestures, toggleNode } from '../input/nodeGestures';
import { sizeOf } from '../layout/measureNode';
import type { RenderType } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import { colourControls, uncolourControls } from '../themes/colourControls';
import { onCanvas, repositionTheTree } from '../viewport';
import { NodeView } from './NodeView';
import { type BadgeGestures, updateNodeBadge, updateNodeIcon } from './nodeBadges';
import { createTaskQueue, type RenderTask, TASK_PRIORITY, TASK_TYPE } from './renderTasks';
import { updateNodeChildrenToggleIcon } from './updateNodeChildrenToggleIcon';
import { updateNodeContent, updateNodeDragSection, updateNodeGroup } from './updateNodeContent';
import { type ImageGestures, updateNodeImage } from './updateNodeImage';
import { type DrawnPath, updateNodePath } from './updateNodePath';

/** Folded ones too. */
function countDescendants(node: MindMapNode, counts: Map<MindMapNode, number>): number {
  let count = 0;
  for (const list of [node.children, node._children])
    for (const child of list ?? []) count += 1 + countDescendants(child, counts);
  counts.set(node, count);
  return count;
}

function sourcesOf({ node }: NodeView, layout: TreeLayout, descendants: number | undefined): unknown[] {
  const { data, depth } = node;
  const { html, name, icons, relatedUrl, relatedImage, remark, children, _children } = data;
  const { theme, treeDirection, allPositionMap, resourceBaseUrlList, platform } = layout;
  // The root folds by sides, and an image without address is asked for each time.
  const isAlwaysNew = depth === 0 || (relatedImage && platform === 'zentova');
  return [
    ...[html, name, icons, relatedUrl, relatedImage, remark, sizeOf(data), depth, descendants],
    ...[Boolean(children?.length), Boolean(_children?.length), allPositionMap.get(data.id)?.direction],
    ...[theme, treeDirection, resourceBaseUrlList, isAlwaysNew && {}],
  ];
}

/**
 * Draws what the layout has placed: once the event that changed it is over, so that a burst of changes
 * costs one drawing. Whoever wants to do something with a drawn node queues a task behind it.
 */
export class TreeRenderer {
  readonly taskQueue = createTaskQueue();
  private readonly views = new Map<string, NodeView>();
  private readonly paths = new Map<string, DrawnPath>();
  /** The views that don't show their node as it is, each with what they are to be drawn from. */
  private stale = new Map<NodeView, readonly unknown[]>();
  private marked: ReadonlySet<string> = new Set();
  private isWaiting = false;
  private badges?: BadgeGestures;
  private images?: ImageGestures;
  private listenToNode?: (view: NodeView) => void;

  constructor(private readonly layout: TreeLayout) {}

  viewOf(id: string): NodeView | undefined {
    return this.views.get(id);
  }

  render({ repositionType }: { repositionType: RenderType }, drawn: () => void): void {
    const { layout, taskQueue } = this;
    const { FISRT, SECOND, THIRD, FOURTH } = TASK_PRIORITY;
    // The layout's other parts don't exist before the first drawing.
    this.badges ??= createBadgeGestures(layout);
    this.images ??= createImageGestures(layout);
    this.listenToNode ??= createNodeGestures(layout, this.badges);
    const { badges, images } = this;
    const forEach = (draw: (view: NodeView) => void) => () => {
      for (const view of this.stale.keys()) draw(view);
    };
    const tasks: RenderTask[] = [
      { type: TASK_TYPE.SET_NODE, priority: FISRT, needToDo: () => this.setNode() },
      // The canvas changes with the places of the nodes, so nothing jumps in between.
      {
        type: TASK_TYPE.UPDATE_NODE_GROUP,
        priority: SECOND,
        needToDo: () => this.placeNodes(repositionType),
      },
      {
        type: TASK_TYPE.UPDATE_NODE_CONTNT,
        priority: THIRD,
        needToDo: forEach(view => updateNodeContent(view, layout)),
      },
      {
        type: TASK_TYPE.UPDATE_NODE_PATH,
        priority: THIRD,
        needToDo: () => updateNodePath(layout, this.paths),
      },
      {
        type: TASK_TYPE.UPDATE_NODE_DRAG_SECTION,
        priority: THIRD,
        needToDo: forEach(view => updateNodeDragSection(view, layout)),
      },
      {
        type: TASK_TYPE.UPDATE_NODE_CHILDREN_TOGGLE_ICON,
        priority: FOURTH,
        needToDo: forEach(view =>
          updateNodeChildrenToggleIcon(view, layout, (...toggled) => toggleNode(layout, ...toggled)),
        ),
      },
      {
        type: TASK_TYPE.UPDATE_NODE_ICON,
        priority: FOURTH,
        needToDo: forEach(view => updateNodeIcon(view, layout, badges)),
      },
      ...nodeBadges.map(badge => ({
        type: badge.task,
        priority: FOURTH,
        needToDo: forEach(view => updateNodeBadge(view, layout, badges, badge)),
      })),
      {
        type: TASK_TYPE.UPDATE_NODE_IMAGE,
        priority: FOURTH,
        needToDo: forEach(view => updateNodeImage(view, layout, images)),
      },
      {
        type: TASK_TYPE.REPOSITION,
        priority: FOURTH,
        needToDo: () => {
          layout.template.followDrawing();
          layout.search.setNodeContentTextWidth();
        },
      },
      {
        type: TASK_TYPE.AFTER_RENDER,
        priority: TASK_PRIORITY.IDLE,
        needToDo: () => {
          for (const [view, sources] of this.stale) view.drawnFrom = sources;
          this.stale.clear();
          drawn();
        },
      },
    ];
    for (const task of tasks) taskQueue.enqueue(task);
    this.wait();
  }

  private wait(): void {
    if (this.isWaiting) return;
    this.isWaiting = true;
    // In one go: between the steps, the user would see half a change.
    this.layout.life.setTimeout(() => {
      this.isWaiting = false;
      while (!this.taskQueue.isEmpty()) this.taskQueue.dequeue()?.needToDo?.();
    });
  }

  /** Draws now what is waiting to be drawn. The host still hears of it after the event. */
  flush(): void {
    const { taskQueue } = this;
    while ((taskQueue.peek()?.priority ?? TASK_PRIORITY.IDLE) < TASK_PRIORITY.IDLE)
      taskQueue.dequeue()?.needToDo?.();
  }

  /** A change that moves the selection is drawn at once: the next key is meant for the new node. */
  followUp(): void {
    if (this.taskQueue.getItems().some(({ priority }) => priority === TASK_PRIORITY.LOWEST)) this.flush();
  }

  /** Gives every shown node its view, and takes away those that are gone. */
  private setNode(): void {
    const { layout, views } = this;
    const gone = new Set(views.keys());
    for (const node of layout.nodes) {
      const { id } = node.data;
      gone.delete(id);
      const known = views.get(id);
      if (known) known.node = node;
      else {
        const view = new NodeView(node);
        views.set(id, view);
        this.listenToNode?.(view);
        layout.groupContainer.append(view.group);
      }
    }
    for (const id of gone) {
      views.get(id)?.group.remove();
      views.delete(id);
    }
    const counts = new Map<MindMapNode, number>();
    countDescendants(layout.data, counts);
    this.stale.clear();
    for (const view of views.values()) {
      const sources = sourcesOf(view, layout, counts.get(view.node.data));
      if (sources.some((source, i) => source !== view.drawnFrom[i])) this.stale.set(view, sources);
    }
  }

  /** Places the nodes and the canvas at once. The selected node, or else the root, stays where the user sees it. */
  private placeNodes(repositionType: RenderType): void {
    const { layout, views } = this;
    const held = views.get((layout.singleNode ?? layout.root)?.data.id ?? '');
    const before = held?.place && layout.view && onCanvas(held.place, layout);
    for (const view of views.values()) updateNodeGroup(view, layout);
    repositionTheTree(layout, repositionType);
    this.markSelected();
    if (repositionType === 'render' || layout.configs.showScale || !before || !held?.place) return;
    const after = onCanvas(held.place, layout);
    if (after.x !== before.x || after.y !== before.y) window.scrollBy(after.x - before.x, after.y - before.y);
  }

  markSelected(): void {
    const { clickedNode, editingNode } = this.layout;
    const selected = new Set([clickedNode ?? []].flat().map(({ data }) => data.id));
    for (const id of new Set([...this.marked, ...selected])) {
      const group = this.views.get(id)?.group;
      group?.classList.toggle('node--active', selected.has(id));
      group?.classList.toggle('node--edited', id === editingNode?.data.id);
    }
    this.marked = selected;
  }

  changeContainerBackgroundColor(): void {
    const { theme, treeContainer } = this.layout;
    const { backgroundColor } = theme.CONTAINER;
    const { borderColor, borderWidth } = theme.SELECTED;
    const { r, g, b } = hexToRgb(borderColor);
    document.body.style.backgroundColor = backgroundColor;
    treeContainer.style.cssText = `background-color:${backgroundColor};--frame:${borderColor};--frame-width:${borderWidth};--hover-frame:rgba(${r},${g},${b},0.4)`;
    colourControls(this.layout);
  }

  remove(): void {
    this.taskQueue.clear();
    this.layout.treeContainer.remove();
    document.body.style.backgroundColor = '';
    uncolourControls();
  }
}
