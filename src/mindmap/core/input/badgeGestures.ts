/*
 * Turns hovers, taps and clicks on the link, remark and icon badges of nodes into cards, frames
 * and messages to the host. On a desktop, hovering a badge opens a card and frames the badge; the
 * card goes once the pointer has left both card and node. On phones, a tap on a remark opens its
 * card instead. The handlers share one `framed` view in the closure, and `layout.currentModal`
 * tells whether the pointer is on a card. Cards are looked up in the page by node id when needed,
 * so one that is already gone does no harm.
 */
import { linkOf } from '../../base/tree/nodeRecords';
import { setAttributes, svgElement } from '../../base/ui/svgElement';
import type { ModalCallbacks, ModalOptions } from '../chrome/HoverModal';
import type { NodeView } from '../render/NodeView';
import type { BadgeGestures } from '../render/nodeBadges';
import type { TreeLayout } from '../TreeLayout';

const frameKind = 'hover frame';

/**
 * Comparing the id in code spares it the escaping that a selector would need. Gives undefined when
 * the node has no card open.
 */
const cardOf = ({ id }: NodeView) =>
  [...document.querySelectorAll<HTMLElement>('.mindmap__card')].find(card => card.dataset.id === id);

/** On the node, on its card, or on the way between them. */
function isNear(view: NodeView, card: Element, { clientX: x, clientY: y }: MouseEvent): boolean {
  const [a, b] = [view.dragSection.getBoundingClientRect(), card.getBoundingClientRect()];
  // The test takes the rectangle around both boxes. With a node at x 100–200, y 50–80 and a card
  // at x 150–400, y 90–190, a pointer at (300, 60) is on neither, yet counts as near, as it lies
  // within 100–400 and 50–190.
  const isBetween = (at: number, ...edges: number[]) => at >= Math.min(...edges) && at <= Math.max(...edges);
  return isBetween(x, a.left, a.right, b.left, b.right) && isBetween(y, a.top, a.bottom, b.top, b.bottom);
}

/** Opens the cards of links and remarks, and tells the host of taps. */
export function createBadgeGestures(layout: TreeLayout): BadgeGestures {
  const { handler, template, life } = layout;
  // Stays set after `removeFrame`, so a value here doesn't mean that a frame is showing.
  let framed: NodeView | undefined;

  const frame = (view: NodeView, badge: SVGElement, className: string) => {
    // Has to run before `framed` changes, since the old frame is reached only through the view
    // stored there.
    removeFrame();
    framed = view;
    const drawn = view.part(frameKind, () =>
      svgElement('rect', { class: className, fill: 'none', rx: 4, 'pointer-events': 'none' }),
    )!;
    // `getBBox` measures in the SVG's user units, as the rect's attributes do; screen pixels would
    // go wrong as soon as the map is zoomed.
    const box = (badge as SVGGraphicsElement).getBBox();
    setAttributes(drawn, {
      x: box.x,
      y: box.y,
      width: box.width,
      height: box.height,
      stroke: layout.theme.TEXTAREA.borderColor,
    });
  };
  const removeFrame = () => framed?.part(frameKind, undefined);

  /** A card stays while the pointer is on it, or back on its node. */
  const leaving = (view: NodeView, delay: number): Partial<ModalCallbacks> => ({
    onMouseEnter: modal => {
      layout.currentModal = modal;
    },
    onMouseLeave: () => {
      layout.currentModal = null;
      // The check waits so that the pointer can arrive elsewhere first: entering a card sets
      // `currentModal` again, and being back on the node shows in `targetNodeForDrag`. Either
      // keeps the card.
      life.setTimeout(() => {
        if (!layout.currentModal && layout.targetNodeForDrag?.data.id !== view.id) cardOf(view)?.remove();
      }, delay);
    },
  });

  // A set `dropPlace` means that a node is being dragged, and no card should open under it on the
  // way.
  const canHover = () => !layout.onPhone && layout.canWrite && !layout.dropPlace;
  const select = (view: NodeView, event?: Event) => handler.handleNodeClick(view.node, event, false, true);
  const trackLink = (label: string, dimensions?: object) =>
    layout.track({ category: 'mindmap_editor', action: 'insert_link', label, dimensions });

  // `options` are spread last, so a caller's callbacks replace the defaults given here. A node
  // without a remark gets neither card nor frame.
  const showRemark = (view: NodeView, badge: SVGElement, options: Partial<ModalOptions>) => {
    const { remark, id } = view.node.data;
    if (!remark) return;
    template.generateRemarkModal({
      id,
      content: remark.htmlContent ?? '',
      onOk() {
        removeFrame();
        template.openRemarkEditor(view.node);
      },
      onCancel() {
        removeFrame();
        select(view);
        layout.changes.handleNodeRemarkDelete(id);
      },
      ...options,
    });
    frame(view, badge, 'node--remarked-hover');
  };

  const over: BadgeGestures['over'] = {
    relatedUrl(view, badge) {
      const { relatedUrl, id } = view.node.data;
      if (!canHover() || !relatedUrl) return;
      template.removeRemarkModal();
      template.generateModal({
        id,
        content: relatedUrl.title || relatedUrl.url || '',
        ...leaving(view, 0),
        onOk() {
          select(view);
          layout.dispatch('editRelatedUrl', id);
          trackLink('edit', { event_type: 'click' });
        },
        onCancel() {
          removeFrame();
          select(view);
          layout.changes.handleNodeLinkDelete(id);
          trackLink('delete');
        },
      });
      frame(view, badge, 'node--linked-hover');
    },

    remark(view, badge) {
      if (!canHover()) return;
      template.removeModal();
      showRemark(view, badge, leaving(view, 100));
    },
  };

  const click: BadgeGestures['click'] = {
    relatedUrl(view, badge) {
      const { id, relatedUrl } = view.node.data;
      if (!relatedUrl) return;
      if (layout.onPhone) {
        const { x, y, width, height } = badge.getBoundingClientRect();
        // Written onto the node's own `relatedUrl`, in viewport pixels, so the `linkClicked` data
        // below carries it as well. A read-only map leaves the record untouched.
        if (layout.canWrite) relatedUrl.pos = { x, y, width, height };
        layout.track({
          category: 'mindmap_editor',
          action: relatedUrl.type === 'note' ? 'click_note_link' : 'click_external_link',
          label: 'mode_mindmap',
        });
      }
      if (layout.canWrite) select(view);
      if (linkOf(view.node.data)) layout.dispatch('linkClicked', { data: { id, relatedUrl } });
    },

    remark(view, badge, event) {
      // On a desktop, hovering has already shown the card, so a click adds nothing.
      if (!layout.onPhone) return;
      if (layout.canWrite) handler.handleNodeClick(view.node, event, true, true);
      layout.dispatch('toolbarStatus', { hidden: true });
      showRemark(view, badge, {
        readOnly: !layout.canWrite,
        onClose() {
          template.removeRemarkModal();
          removeFrame();
          handler.showToolbarAgain();
        },
      });
    },
  };

  return {
    over,
    click,
    badgeOut: removeFrame,

    nodeOut(view, event) {
      const card = layout.onPhone ? undefined : cardOf(view);
      if (!card) return;
      const follow = (move: MouseEvent) => {
        // A card that something else has removed also ends the following; otherwise the listener
        // would stay on the document.
        if (card.isConnected && isNear(view, card, move)) return;
        stopFollowing();
        card.remove();
      };
      const stopFollowing = life.listen(document, 'mousemove', follow);
      // Judges the leaving event itself at once, for a pointer that has jumped far off. This can't
      // move above the listener, because `follow` may already call `stopFollowing`.
      follow(event);
    },

    iconClick(view, icon, badge, event) {
      handler.handleNodeEditEnd();
      // Comes before the check for writing, so that in a read-only map, too, the click doesn't
      // bubble up to the document, where it would count as a press outside.
      event.stopPropagation();
      if (!layout.canWrite) return;
      handler.handleNodeClick(view.node, event, true);
      layout.clickedNodeIcon = icon;
      badge.classList.add('node__custom-icon-hover');
      const { x, y, width, height } = badge.getBoundingClientRect();
      layout.dispatch('nodeIconClicked', {
        data: { id: view.id, icon, pos: { x, y, width, height } },
      });
    },

    iconOut() {
      layout.clickedNodeIcon = '';
      for (const picked of layout.groupContainer.querySelectorAll('.node__custom-icon-hover'))
        picked.classList.remove('node__custom-icon-hover');
    },
  };
}
