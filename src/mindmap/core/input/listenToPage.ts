/*
 * Turns key presses, clicks, touches and window resizes on the whole document into actions on one
 * map. `listenToPage` registers the listeners and answers with one function that removes them
 * together. Keys go through `listenToKeys`, which picks an action from the selection as it is at
 * that moment; clicks that rise to the document go to `pressOutside`, which drops that selection.
 * On phones `listenToFingers` keeps the last finger distance between events to zoom by, while
 * elsewhere a resize ends editing and places the tree anew.
 */
import { localStore } from '../../../common/storage/localStore';
import { debounce } from '../../../common/timing/debounce';
import { env } from '../../base/platform';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { KEY_CODE } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';
import { pinchTo, repositionTheTree } from '../viewport';

/** At once, then at most once in half a second while the key is held. */
const throttled = (run: () => void) => debounce(run, 500, { leading: true, maxWait: 500 });

const arrows: number[] = [KEY_CODE.LEFT, KEY_CODE.UP, KEY_CODE.RIGHT, KEY_CODE.DOWN];
const known: number[] = Object.values(KEY_CODE);

/**
 * The throttled actions are made once for each layout, outside the returned listener: made anew
 * for each event, they would forget the last press and a held key would repeat unchecked.
 */
function listenToKeys(layout: TreeLayout): (event: KeyboardEvent) => void {
  const { changes, handler } = layout;
  const remove = throttled(() => {
    if (layout.clickedNodeIcon) changes.handleNodeIconDelete();
    else changes.handleNodeDelete();
  });
  const addChild = throttled(() => changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE }));
  const enter = throttled(() => layout.enterCallback());

  /** The desktop client shows an image over the map: the keys are the image's. */
  const onPreview = (event: KeyboardEvent) => {
    const isZoomIn = [107, 187].includes(event.keyCode);
    const isZoomOut = [109, 189].includes(event.keyCode);
    if (!(event.ctrlKey || event.metaKey) || !(isZoomIn || isZoomOut || [61, 173].includes(event.keyCode)))
      return;
    event.preventDefault();
    if (isZoomIn) layout.dispatch('zoomin');
    if (isZoomOut) layout.dispatch('zoomout');
  };

  return event => {
    // Listeners on `window` no longer get the key as it bubbles, but others on `document` still
    // do.
    event.stopPropagation();
    const target = event.target as HTMLElement;
    if (document.getElementById('mindmap__remarkEditor-container') || layout.configs.readonly) return;
    if (env.isZentova() && localStore.getItem('userPreviewImage')) {
      onPreview(event);
      return;
    }
    const { keyCode: key } = event;
    const { editingNode, singleNode } = layout;
    // Fields of the dialogs around the map keep their keys.
    const inField =
      target.closest?.('input, textarea, [contenteditable]') && !target.closest('#node__textarea');
    // While an input method composes, its keys belong to the unfinished text, so even Tab and
    // Escape must not act here.
    if (inField || event.isComposing) return;

    // No return here: during editing Escape also goes on to the branch that ends it, except on
    // Windows.
    if (key === KEY_CODE.ESC) layout.template.closeAllToolbarBox();
    if (key === KEY_CODE.TAB) {
      // Prevented even when no node is selected, or Tab would move the focus to another element of
      // the page.
      event.preventDefault();
      if (singleNode || editingNode) addChild();
    } else if (editingNode) {
      if (key !== KEY_CODE.ESC || env.isWindows()) return;
      handler.handleNodeClick(editingNode);
      handler.handleNodeEditEnd();
    } else if (key === KEY_CODE.DELETE || key === KEY_CODE.WINDOWS_DELETE) {
      // `remove` is called without a single node too; only the browser's own action is then left
      // alone.
      if (singleNode) event.preventDefault();
      remove();
    } else if (key === KEY_CODE.ENTER) {
      if (!singleNode || !(env.isWindows() || env.isWeb())) return;
      event.preventDefault();
      enter();
    } else if (!singleNode) return;
    else if (key === KEY_CODE.SPACE) {
      event.preventDefault();
      handler.handleNodeEditStart(singleNode);
    } else if (arrows.includes(key)) {
      event.preventDefault();
      handler.handleClickedNodeChange(key);
    } else if (key && !known.includes(key) && isCharacter(event)) {
      event.preventDefault();
      changes.typeOver(singleNode);
    }
  };
}

/**
 * A named key has a longer `key`: "a" has length 1 and passes, "F5" has length 2 and doesn't.
 * "Process" is what browsers report for a key that an input method has taken.
 */
const isCharacter = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean =>
  !(ctrlKey || metaKey || altKey || shiftKey) && (key.length === 1 || key === 'Process');

/** What belongs to the selection: a press there isn't one outside. */
const ownElements = [
  ...['mindmap__remarkEditor-container', 'mindmap__mobileRemarkModal', 'mobile__preview-container'],
  ...['mindmap__preview-container', 'node__textarea', 'AI-Modal', 'modalRoot'],
];

/** Ends editing, and forgets the selection, when the user presses anywhere else. */
function pressOutside(layout: TreeLayout, event: Event): void {
  const { handler, template, clickedNode, editingNode } = layout;
  const target = event.target as Element;
  const isInside = (id: string) => document.getElementById(id)?.contains(target);
  event.stopPropagation();
  // A click on a node of a writable map doesn't get this far, because its group stops the event in
  // `createNodeGestures`.
  if (ownElements.some(isInside) || isInside('mindmap__nodeIcon-selector')) return;
  const isBusy = ['mindmap__remarkEditor-container', 'mindmap__mobileRemarkModal'].some(id =>
    document.getElementById(id),
  );
  if (clickedNode && (isBusy || template.isIconSelectorOpen())) return;
  if (editingNode) handler.handleNodeEditEnd();
  template.closeAllToolbarBox();
  layout.currentState = 'other';
  handler.handleClearClickedNode();
  template.removeModal();
  if (!target.classList?.contains('node__link-icon')) layout.dispatch('toolbarStatus', { hidden: true });
}

/**
 * `distance` is the gap between two fingers at the last event, and 0 means that no pinch is going
 * on. That also keeps `touchmove` from dividing by zero.
 */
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
      // Measured against the last move, not the start of the pinch, and rounded to hundredths:
      // from 200 to 210 pixels gives 0.05, which takes a scale of 1 to 1.025.
      const change = Math.round(((now - distance) / distance) * 100) / 100;
      distance = now;
      // The scale is read when the frame runs, so it is the one in force then and not that of the
      // touch event.
      if (change) requestAnimationFrame(() => pinchTo(layout, layout.scale + change / 2));
    },
    touchend(event: TouchEvent) {
      if (event.touches.length < 2) distance = 0;
    },
  };
}

/** Listens for one map to everything that happens on the page. Answers with how to stop. */
export function listenToPage(layout: TreeLayout): () => void {
  const end = new AbortController();
  const { signal } = end;
  // Browsers may treat touch listeners on the document as passive, and a passive one can't prevent
  // the page's own scrolling and zooming.
  const active = { signal, passive: false };

  document.addEventListener('keydown', listenToKeys(layout), { signal });
  document.addEventListener('click', event => pressOutside(layout, event), { signal });
  document.addEventListener(
    'touchstart',
    ({ target }) => {
      if (template().isIconSelectorOpen() && !(target as Element).closest?.('#mindmap__nodeIcon-selector'))
        template().toggleNodeIconSelector(false);
    },
    { signal, passive: true },
  );
  // Reads the template anew at each touch. The listener above may use it before this line because
  // it runs only later.
  const template = () => layout.template;

  if (layout.onPhone) {
    const { touchstart, touchmove, touchend } = listenToFingers(layout);
    document.addEventListener('touchstart', touchstart, active);
    document.addEventListener('touchmove', touchmove, active);
    document.addEventListener('touchend', touchend, active);
  } else
    window.addEventListener(
      'resize',
      () => {
        layout.handler.handleNodeEditEnd();
        requestAnimationFrame(() => repositionTheTree(layout, 'render'));
      },
      { signal },
    );
  // One abort takes away each listener registered with the signal, and a second call does nothing.
  return () => end.abort();
}
