import { localStore } from '../../common/storage/localStore';
import { svgElement } from '../base/ui/svgElement';
import { sizeOf } from './layout/measureNode';
import { type Box, boxOf, findHighestAndWidthestNode } from './layout/nodeBox';
import {
  EVENTWHICH_RIGHTCLICK,
  type RenderType,
  TREE_CONTAINER_PADDING,
  TREE_DIRECTION,
} from './layoutConstants';
import type { NodeView } from './render/NodeView';
import type { TreeLayout } from './TreeLayout';

const { HORIZONTAL, VERTICAL } = TREE_CONTAINER_PADDING;
const smallest = 0.2;
const largest = 2;

const topMargin = (layout: TreeLayout) => (layout.onPhone ? (layout.configs.margin?.note?.top ?? 0) : 0);

export function treeContainer(): HTMLElement {
  let container = document.getElementById('tree__container');
  if (!container) {
    container = document.createElement('div');
    container.id = 'tree__container';
    document.body.append(container);
  }
  return container;
}

export function createCanvas(layout: TreeLayout) {
  const container = treeContainer();
  container.style.marginTop = `${topMargin(layout)}px`;
  const group = svgElement('g', { id: 'tree__group' });
  const canvas = svgElement('svg', { class: 'mindmap__canvas' });
  canvas.classList.toggle('phone', layout.onPhone);
  // Before a node hears of the press: what it does then holds.
  canvas.addEventListener(
    'mousedown',
    ({ which }) => {
      layout.search.clearHighlight();
      layout.template.textBox.leave();
      if (which === EVENTWHICH_RIGHTCLICK)
        Object.assign(layout, { currentState: 'other', isNodeFolded: false });
    },
    true,
  );
  canvas.append(group);
  container.append(canvas);
  return { canvas, group };
}

export interface View {
  width: number;
  height: number;
  /** Where the drawing's origin stands on the canvas. */
  x: number;
  y: number;
}

/** Sizes the canvas for the tree. The tree stays where it is as long as it has room there. */
function fitCanvas(layout: TreeLayout, before?: View): View {
  const { scale, nodes, allPositionMap, treeDirection, data } = layout;
  const { clientWidth, clientHeight } = document.documentElement;
  const extents = findHighestAndWidthestNode(nodes, allPositionMap);
  const [treeWidth, treeHeight] = [extents.width * scale, extents.height * scale];
  const besides = (treeDirection === TREE_DIRECTION.ORGANIZATION ? 3 : 2) * HORIZONTAL * scale;
  const around =
    2 * VERTICAL + (treeDirection === TREE_DIRECTION.DENDRIFORM ? sizeOf(data).height + VERTICAL : 0);
  const width = Math.max(clientWidth, treeWidth + besides);
  const height = Math.max(clientHeight - topMargin(layout), treeHeight + around);
  const [left, top] = [extents.widthestX * scale, extents.highestY * scale];
  const keepsSize = before?.width === width && before.height === height;
  const hasRoom =
    keepsSize &&
    before.x + left >= besides / 2 &&
    before.y + top >= around / 2 &&
    before.x + left + treeWidth <= width - besides / 2 &&
    before.y + top + treeHeight <= height - around / 2;
  const x = hasRoom ? before.x : (width - treeWidth) / 2 - left;
  const y = hasRoom ? before.y : (height - treeHeight) / 2 - top;
  // Not by the stored size, which the map of another page may have written since.
  if (!keepsSize) {
    localStore.setItem('treeContainerMetrics', JSON.stringify({ width, height }));
    layout.treeContainer.setAttribute('width', String(width));
    layout.treeContainer.setAttribute('height', String(height));
  }
  layout.view = { width, height, x, y };
  placeDrawing(layout);
  return layout.view;
}

export function placeDrawing({ view, groupContainer, snapshot, scale }: TreeLayout): void {
  if (view)
    groupContainer.setAttribute(
      'transform',
      `translate(${snapshot.shiftedX ?? view.x},${view.y})scale(${scale})`,
    );
}

/** Where a node's box stands in the window. Old web views of Android and Windows say so in device pixels. */
export function screenRect({ container }: NodeView, { scale }: TreeLayout): Box {
  const { x, y, width, height } = container.getBoundingClientRect();
  const factor = width / (container.width.baseVal.value * scale);
  const ratio = Math.abs(factor - devicePixelRatio) < 0.05 ? devicePixelRatio : 1;
  return { x: x / ratio, y: y / ratio, width: width / ratio, height: height / ratio };
}

/** Scrolls to where reading begins: the root, with the side that it grows to. */
function scrollToTree(layout: TreeLayout, { width, x, y }: View): void {
  const { root, scale, allPositionMap, treeDirection } = layout;
  if (!root) return;
  const { clientWidth, clientHeight } = document.documentElement;
  const box = boxOf(root, allPositionMap);
  const centreX = x + (box.x + box.width / 2) * scale - clientWidth / 2;
  const centreY = y + (box.y + box.height / 2) * scale - (clientHeight - topMargin(layout)) / 2;
  const { LEFT, BOTH, ORGANIZATION, DENDRIFORM } = TREE_DIRECTION;
  const growsDown = treeDirection === ORGANIZATION || treeDirection === DENDRIFORM;
  const lefts: Partial<Record<string, number>> = {
    [BOTH]: centreX,
    [ORGANIZATION]: centreX,
    [LEFT]: width,
    [DENDRIFORM]: box.height / 2,
  };
  window.scrollTo(lefts[treeDirection] ?? 0, growsDown ? 0 : centreY);
}

/** Fits the canvas to the drawn tree; after a full drawing the view goes to the tree. */
export function repositionTheTree(layout: TreeLayout, type: RenderType = 'update'): void {
  const isFull = type === 'render' || !layout.view;
  const view = fitCanvas(layout, isFull ? undefined : layout.view);
  if ((isFull || layout.configs.showScale) && !layout.snapshot.isShown) scrollToTree(layout, view);
}

/** Where a point of the drawing stands on the canvas. */
export function onCanvas({ x, y }: { x: number; y: number }, { view, scale }: TreeLayout) {
  return { x: (view?.x ?? 0) + x * scale, y: (view?.y ?? 0) + y * scale };
}

export function zoomTo(layout: TreeLayout, scale: number): void {
  layout.dropSelection();
  fitWindow(layout, scale);
}

/** Fits the canvas to a window or a scale that has changed. */
export function fitWindow(layout: TreeLayout, scale = layout.scale): void {
  const { clientWidth, clientHeight } = document.documentElement;
  const before = layout.groupContainer.getCTM();
  const container = treeContainer().getBoundingClientRect();
  const [middleX, middleY] = [clientWidth / 2 - container.left, clientHeight / 2 - container.top];
  layout.scale = scale;
  const view = fitCanvas(layout);
  if (!before || layout.configs.showScale) {
    scrollToTree(layout, view);
    return;
  }
  // What was in the middle of the window stays there.
  const factor = scale / before.a;
  window.scrollBy(
    view.x + (middleX - before.e) * factor - middleX,
    view.y + (middleY - before.f) * factor - middleY,
  );
}

export function stepScale(layout: TreeLayout, step: number): void {
  const { scale } = layout;
  const isOpen = step > 0 ? scale < largest : scale > smallest;
  // Fingers leave any scale behind: a step from there could lead past the limits, where they move nothing any more.
  if (isOpen) zoomTo(layout, Math.min(Math.max(Math.round((scale + step) * 10) / 10, smallest), largest));
  const { module } = layout.configs;
  const direction = step > 0 ? 'in' : 'out';
  if (module)
    layout.track({
      action: 'note_editor_block',
      label: `tab_with_zoom${direction}`,
      category: 'brimleaf_mindmap',
    });
  else layout.track({ action: 'click_toolbar', label: `zoom_${direction}` });
}

/** Zooms as two fingers do: any factor within the limits. */
export function pinchTo(layout: TreeLayout, scale: number): void {
  if (scale <= smallest || scale >= largest) return;
  zoomTo(layout, Math.round(scale * 100) / 100);
  layout.template.zoomToast?.render(`${Math.round(layout.scale * 100)} %`);
}

/** Brings the selected node into the window when it lies outside. */
export function checkClickedNodeVisible(layout: TreeLayout): void {
  const { singleNode } = layout;
  const view = singleNode && layout.renderer.viewOf(singleNode.data.id);
  if (!view) return;
  const { x, y, width, height } = screenRect(view, layout);
  const box = new DOMRect(x, y, width, height);
  const { clientWidth, clientHeight } = document.documentElement;
  const isInside =
    box.top >= 0 &&
    box.left >= 0 &&
    box.top < clientHeight &&
    box.left < clientWidth &&
    (box.right <= clientWidth || box.width > clientWidth) &&
    (box.bottom <= clientHeight || box.height > clientHeight);
  if (!isInside) window.scrollBy(box.left - clientWidth / 2, box.top - clientHeight / 2);
}

/** Moves the selected node out from under what covers the window's lower part. */
export function showAbove(layout: TreeLayout, covered: number): void {
  const view = layout.singleNode && layout.renderer.viewOf(layout.singleNode.data.id);
  if (!view) return;
  const { y, height } = screenRect(view, layout);
  const hidden = y + height + 16 - (document.documentElement.clientHeight - covered);
  if (hidden > 0) window.scrollBy(0, Math.min(hidden, y - 16));
}
