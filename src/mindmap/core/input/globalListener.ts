import { isFoldedAway } from '../../../common/dom/isFoldedAway';
import type { TreeLayout } from '../TreeLayout';
import { checkClickedNodeVisible, fitWindow, pinchTo, repositionTheTree, treeContainer } from '../viewport';
import { listenToKeys } from './listenToKeys';

/** What belongs to the selection: a press there isn't one outside. */
const ownElements = [
  ...['mindmap__remarkEditor-container', 'mindmap__mobileRemarkModal', 'mobile__preview-container'],
  ...['mindmap__preview-container', 'node__textarea', 'AI-Modal', 'modalRoot', 'mindmap__nodeIcon-selector'],
];

/** By the event's way, since what was clicked may have left the page by now. */
const isOwn = (event: Event): boolean =>
  event.composedPath().some(target => target instanceof Element && ownElements.includes(target.id));

/** Ends editing, and forgets the selection, when the user presses anywhere else. */
function pressOutside(layout: TreeLayout, event: Event): void {
  const { handler, template, clickedNode } = layout;
  event.stopPropagation();
  const isBusy = template.remarkEditorModal || document.getElementById('mindmap__mobileRemarkModal');
  if (isOwn(event) || (clickedNode && (isBusy || template.isIconSelectorOpen()))) return;
  layout.taps.forget();
  handler.handleNodeEditEnd();
  template.textBox.leave();
  template.closeAllToolbarBox();
  layout.currentState = 'other';
  handler.handleClearClickedNode();
  template.removeModal();
  layout.dispatch('toolbarStatus', { hidden: true });
}

const tapSlop = 10;

/** Not every web view makes a click of a tap on the bare drawing; where one does, the tap counts once. */
function listenOutside(layout: TreeLayout): void {
  const { life, template } = layout;
  let start: Touch | undefined;
  let skipsClick = false;
  // A drag that selects text may end beside the box.
  const onPress = (event: Event) => {
    skipsClick = isOwn(event);
    // On its node, too, a press means the text.
    if (template.textBox.hasInterruptedRemark) template.textBox.leave();
  };
  life.listen(document, 'pointerdown', onPress, true);
  life.listen(document, 'click', event => {
    if (!skipsClick) pressOutside(layout, event);
    skipsClick = false;
  });
  life.listen(
    document,
    'touchstart',
    ({ touches, target }) => {
      start = touches.length === 1 ? touches[0] : undefined;
      if (!(target as Element).closest?.('#mindmap__nodeIcon-selector'))
        template.toggleNodeIconSelector(false);
    },
    { passive: true },
  );
  life.listen(document, 'touchend', event => {
    const [end] = event.changedTouches;
    const target = event.target as Element;
    const isTap =
      start && end && Math.hypot(end.clientX - start.clientX, end.clientY - start.clientY) < tapSlop;
    if (!isTap || !treeContainer().contains(target) || target.closest('.node')) return;
    layout.search.clearHighlight();
    pressOutside(layout, event);
    skipsClick = true;
  });
}

const wholePercent = (scale: number) => Math.round(scale * 100);

function listenToFingers(layout: TreeLayout) {
  let distance = 0;
  const distanceOf = ({ touches: [a, b] }: TouchEvent) =>
    Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY);
  return {
    touchstart(event: TouchEvent) {
      if (event.touches.length < 2) return;
      if (event.cancelable) event.preventDefault();
      distance = distanceOf(event);
    },
    touchmove(event: TouchEvent) {
      if (!distance || event.touches.length !== 2) return;
      if (event.cancelable) event.preventDefault();
      const now = distanceOf(event);
      const change = Math.round(((now - distance) / distance) * 100) / 100;
      // Of slow fingers, each event tells too little to be a step: they add up.
      if (wholePercent(layout.scale + change / 2) === wholePercent(layout.scale)) return;
      distance = now;
      layout.life.requestFrame(() => pinchTo(layout, layout.scale + change / 2));
    },
    touchend(event: TouchEvent) {
      if (event.touches.length < 2) distance = 0;
    },
  };
}

/** Listens to everything that happens on the page, as long as the map is on it. */
export function globalListener(layout: TreeLayout): void {
  const { life, template } = layout;
  listenToKeys(layout);
  listenOutside(layout);
  if (!layout.onPhone) {
    life.listen(window, 'resize', () =>
      life.requestFrame(() => {
        // A text that is being written stays open, and the map where it is.
        repositionTheTree(layout, layout.editingNode ? 'update' : 'render');
        if (layout.editingNode) checkClickedNodeVisible(layout);
        template.followDrawing();
      }),
    );
    return;
  }
  let { clientWidth } = document.documentElement;
  let isUnseen = isFoldedAway();
  life.listen(window, 'resize', () => {
    // A keyboard leaves the width as it is: only a phone that is turned has another.
    if (clientWidth === document.documentElement.clientWidth) return;
    ({ clientWidth } = document.documentElement);
    life.requestFrame(() => {
      if (isUnseen) repositionTheTree(layout, 'render');
      else fitWindow(layout);
      isUnseen = false;
      if (layout.editingNode) checkClickedNodeVisible(layout);
      template.followDrawing();
    });
  });
  const active = { passive: false };
  const { touchstart, touchmove, touchend } = listenToFingers(layout);
  life.listen(document, 'touchstart', touchstart, active);
  life.listen(document, 'touchmove', touchmove, active);
  life.listen(document, 'touchend', touchend, active);
  const stopScroll = (event: TouchEvent) => {
    if (template.isIconSelectorOpen() && event.cancelable) event.preventDefault();
  };
  life.listen(treeContainer(), 'touchstart', stopScroll, active);
}
