/*
 * Connects each drawn node's group with the mouse and touch actions that select, edit and drag it.
 * `createNodeGestures` binds the layout once and returns a function to call for each view; a
 * second call for the same view would double its listeners. The handlers share their state through
 * the layout, such as the node under the pointer that a drag may drop on.
 */
import { env } from '../../base/platform';
import type { Side } from '../layout/sides';
import { DRAG_PLACEHOLDER_ID, EVENTWHICH_RIGHTCLICK } from '../layoutConstants';
import type { NodeView } from '../render/NodeView';
import type { BadgeGestures } from '../render/nodeBadges';
import type { TreeLayout } from '../TreeLayout';
import { dragListener } from './dragListener';

/** Answers with how to connect a drawn node with what users do to it. */
export function createNodeGestures(layout: TreeLayout, badges: BadgeGestures): (view: NodeView) => void {
  const { handler, life } = layout;

  /** The click that closes a text moves the map: the second of a double click still means the same node. */
  const followSecondClick = (group: Element) => {
    // Added during the first click, after its capture phase has passed `window`, so it first sees
    // the next click. If that one has `detail` 2, it waits for the double click and hands it to
    // the original node, wherever the pointer now is. Any other click just ends the waiting.
    const follow = (event: MouseEvent) => {
      const isSecond = event.detail === 2;
      if (isSecond) event.stopPropagation();
      // The double click itself is still to come.
      if (isSecond && event.type === 'click') return;
      // Removed before the dispatch, since the new event passes `window` in its capture phase too
      // and would come back here.
      for (const stop of listeners) stop();
      if (isSecond) group.dispatchEvent(new MouseEvent('dblclick'));
    };
    const listeners = (['click', 'dblclick'] as const).map(type => life.listen(window, type, follow, true));
  };

  return view => {
    const { group } = view;

    group.addEventListener('click', event => {
      if (!layout.canWrite) return;
      event.stopPropagation();
      // Checked after the propagation is stopped: a click that a control has handled must still
      // not count as one outside the node.
      if (event.defaultPrevented) return;
      if (layout.onPhone) layout.taps.tap(view, event);
      else if (event.ctrlKey || event.metaKey) handler.handleClickMultipleNodes(view.node, event);
      else {
        if (layout.editingNode) followSecondClick(group);
        handler.handleNodeClick(view.node, event);
      }
    });

    group.addEventListener('dblclick', event => {
      const isOnControl = (event.target as Element).closest(
        '.node__image-container, .node__circle-group, .node__link-icon',
      );
      if (isOnControl || !layout.canWrite || event.defaultPrevented || layout.onPhone) return;
      layout.track({
        category: 'mindmap_editor',
        action: 'bar',
        label: 'show',
        dimensions: { event_type: 'show' },
      });
      handler.handleNodeEditStart(view.node);
    });

    group.addEventListener('mouseenter', () => {
      if (!layout.canWrite) return;
      // The placeholder stands for the dragged node's future place, so it can't itself be the
      // target.
      if (view.id !== DRAG_PLACEHOLDER_ID) layout.targetNodeForDrag = view.node;
      layout.currentModal = null;
    });

    group.addEventListener('mouseleave', event => {
      layout.targetNodeForDrag = null;
      badges.nodeOut(view, event);
    });

    group.addEventListener('mousedown', event => {
      if (!layout.canWrite) return;
      // On a Mac, Ctrl with the main button counts as a right click.
      const isRight = event.which === EVENTWHICH_RIGHTCLICK || (env.isMac() && event.ctrlKey);
      if (!isRight) {
        if (!layout.onPhone && event.button === 0) dragListener(view, layout, event);
        return;
      }
      event.stopPropagation();
      // With several nodes selected, a right click keeps them; otherwise it first selects the node
      // under the pointer.
      if (Array.isArray(layout.clickedNode)) layout.currentState = 'multiplenodes';
      else handler.handleNodeClick(view.node, event);
    });
  };
}

/**
 * The event is stopped even if it was already handled, so no ancestor takes it for a click of its
 * own; only then does the check decide whether to fold.
 */
export function toggleNode(layout: TreeLayout, view: NodeView, side: Side | undefined, event: Event): void {
  event.stopPropagation();
  if (event.defaultPrevented) return;
  layout.changes.handeNodeCollapsibleStateChange(view.id, side);
}
