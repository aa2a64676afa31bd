import type { Side } from '../layout/sides';
import { DRAG_PLACEHOLDER_ID, EVENTWHICH_RIGHTCLICK } from '../layoutConstants';
import type { NodeView } from '../render/NodeView';
import { clearHighlight } from '../searchHighlight';
import type { TreeLayout } from '../TreeLayout';
import { startDrag } from './dragNode';

const doubleTapTime = 250;
let tapTimer: ReturnType<typeof setTimeout> | undefined;

function tap(view: NodeView, layout: TreeLayout, event: MouseEvent): void {
  const { handler } = layout;
  if (tapTimer === undefined) {
    tapTimer = setTimeout(() => {
      tapTimer = undefined;
      handler.handleNodeClick(view.node, event);
    }, doubleTapTime);
    return;
  }
  clearTimeout(tapTimer);
  tapTimer = undefined;
  handler.handleNodeClick(view.node, event, true);
  handler.handleNodeEditStart(view.node, event);
  layout.track({ category: 'mindmap_editor', action: 'double_click_edit', label: 'mode_mindmap' });
}

/** Connects a drawn node with what users do to it. */
export function listenToNode(view: NodeView, layout: TreeLayout): void {
  const { group } = view;
  const { configs, handler, template } = layout;

  group.addEventListener('click', event => {
    if (configs.readonly) return;
    event.stopPropagation();
    if (event.defaultPrevented) return;
    if (layout.onPhone) tap(view, layout, event);
    else if (event.ctrlKey || event.metaKey) handler.handleClickMultipleNodes(view.node, event);
    else {
      template.removeDesktopImageToolbar();
      handler.handleNodeClick(view.node, event);
    }
  });

  group.addEventListener('dblclick', event => {
    const isOnImage = (event.target as Element).closest('.node__image-container');
    if (isOnImage || configs.readonly || event.defaultPrevented || layout.onPhone) return;
    layout.track({
      category: 'mindmap_editor',
      action: 'bar',
      label: 'show',
      dimensions: { event_type: 'show' },
    });
    handler.handleNodeEditStart(view.node);
  });

  group.addEventListener('mouseenter', () => {
    if (configs.readonly) return;
    if (view.id !== DRAG_PLACEHOLDER_ID) layout.targetNodeForDrag = view.node;
    layout.currentModal = null;
  });

  group.addEventListener('mouseleave', () => {
    layout.targetNodeForDrag = null;
    // The pointer may be on its way into the card that its badge has opened.
    setTimeout(() => {
      if (layout.currentModal || layout.onPhone) return;
      template.removeModal();
      template.removeRemarkModal();
    });
  });

  group.addEventListener('mousedown', event => {
    clearHighlight();
    if (configs.readonly) return;
    if (event.which !== EVENTWHICH_RIGHTCLICK) {
      if (!layout.onPhone && event.button === 0) startDrag(view, layout, event);
      return;
    }
    event.stopPropagation();
    if (Array.isArray(layout.clickedNode)) layout.currentState = 'multiplenodes';
    else handler.handleNodeClick(view.node, event);
  });
}

export function toggleNode(layout: TreeLayout, view: NodeView, side: Side | undefined, event: Event): void {
  event.stopPropagation();
  if (event.defaultPrevented) return;
  layout.template.removeMobileImageToolbar();
  layout.template.removeDesktopImageToolbar();
  layout.changes.handeNodeCollapsibleStateChange(view.id, side);
}
