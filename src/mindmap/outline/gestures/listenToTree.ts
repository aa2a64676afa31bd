import { ReactEditor } from 'slate-react';
import { browserChecks } from '../../../common/dom/browserChecks';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { namesOf } from '../../../common/text/mindMapMarks';
import { isInAIDialog } from '../../base/ai/promptClipboard';
import { isMobile } from '../../base/platform';
import { useFocusedEditor } from '../../base/richText/Editor';
import { isHotkey } from '../../base/richText/hotkeys';
import { lastSelected } from '../../base/richText/textOffsets';
import { writeCopiedNodes } from '../../base/tree/copiedNodes';
import { DRAG_HOTSPOT_CLASS_NAME, NODE_CLASSNAME, NODE_CONTENT_CLASSNAME } from '../constants';
import { elementOfNode, nodeElementOf, nodeInside, treeContainer } from '../nodeElements';
import { isSnapshotShown } from '../picture/snapshot';
import { batchRemoveNodes, cancelAllSelectedNodes, editNode } from '../store/actions';
import { appStore, openEditor } from '../store/appStore';
import { hasSelection } from '../store/OutlineState';
import { report } from '../store/report';
import { findNodeById } from '../tree/findNodeById';
import { NodeDragging } from './dragNode';
import { opensText } from './opensText';
import { NodeSelecting } from './selectNodes';

const { dispatch, getState } = appStore;

/** They write, delete or move the caret. */
const textKeys = /^(.|Process|Dead|Enter|Backspace|Delete|Arrow.*|Home|End)$/u;

/**
 * A press beside the rows, or a dialog that closes, leaves the focus nowhere, and the text open: who writes on does so
 * there.
 */
function goOnWriting({ key, ctrlKey, metaKey }: KeyboardEvent): void {
  const editor = openEditor();
  const isForText = !ctrlKey && !metaKey && textKeys.test(key);
  if (!editor || !isForText || getState().isStandalone || document.activeElement !== document.body) return;
  if (document.querySelector('#modalRoot [role=dialog]')) return;
  // biome-ignore lint/correctness/useHookAtTopLevel: a plain function, whatever its name says.
  useFocusedEditor(editor, lastSelected(editor));
}

function handleKeyDown(event: KeyboardEvent): void {
  goOnWriting(event);
  const isInField = (event.target as Element).closest?.('input, textarea');
  if (isInputMethodKey(event)) return;
  if (event.key === 'Escape') {
    event.preventDefault();
    dispatch(cancelAllSelectedNodes());
  } else if (isInField) return;
  // The browser would select the whole page.
  else if (isHotkey('mod+a', event)) event.preventDefault();
  else if (event.key === 'Tab') event.preventDefault();
  else if (['Backspace', 'Delete'].includes(event.key) && hasSelection(getState()))
    dispatch(batchRemoveNodes());
}

/** Selected rows are copied whole, and cut. The clipboard would keep what was copied before. */
function handleCopy(event: ClipboardEvent): void {
  const { data, isAllNodesSelected, isStandalone, selectedGroup } = getState();
  const isInField = (event.target as Element).closest?.('input, textarea');
  if (isStandalone || isInField || isInAIDialog() || !hasSelection(getState())) return;
  const isCut = event.type === 'cut';
  // The central topic stays.
  const all = isCut ? [...(data.children ?? []), ...(data._children ?? [])] : [data];
  const nodes = isAllNodesSelected ? all : [...selectedGroup].flatMap(id => findNodeById(id, data) ?? []);
  event.preventDefault();
  event.clipboardData?.setData('text/html', writeCopiedNodes(nodes));
  event.clipboardData?.setData('text/plain', namesOf(nodes).join('\n'));
  if (isCut) dispatch(batchRemoveNodes());
}

/**
 * A row that changes places keeps the focus and its caret, but Safari's engine would write the next letter before all
 * others.
 */
function holdCaret({ target }: FocusEvent): void {
  const selection = document.getSelection();
  if (!browserChecks.isWebKit || !selection?.anchorNode || !selection.focusNode) return;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  if ((target as Element).contains(focusNode))
    selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

/**
 * A press ends the word that is being composed, unless it leaves the focus where it is. The browser would scroll back
 * to that word, and the click would miss what one has pressed.
 */
function endWord({ target, defaultPrevented }: MouseEvent): void {
  const editor = openEditor();
  const isElsewhere = nodeElementOf(target as Element)?.id !== getState().editNodeId;
  if (defaultPrevented || !editor || !isElsewhere || !ReactEditor.isComposing(editor)) return;
  const { scrollX, scrollY } = window;
  ReactEditor.blur(editor);
  window.scrollTo(scrollX, scrollY);
}

/**
 * The browser draws a row that has come into the page, or isn't hovered or written in any more, with its next frame.
 * On a busy page a press may come before that, and go through the row to the node that holds it.
 */
function rowPressedThrough({ target, clientX: x, clientY: y }: PointerEvent): Element | undefined {
  if (!(target as Element).matches(`.${NODE_CLASSNAME}`)) return;
  const node = nodeInside(
    target as Element,
    ({ left, right, top, bottom }) => x >= left && x < right && y >= top && y < bottom,
  );
  return node?.querySelector(`.${NODE_CONTENT_CLASSNAME}`) ?? undefined;
}

/** Hears what concerns more than one item. Answers with how to end that. */
export function listenToTree(): () => void {
  const container = treeContainer();
  const dragging = new NodeDragging();
  const selecting = new NodeSelecting();
  const listening = new AbortController();
  const { signal } = listening;

  /** Where the mouse was pressed below all rows. */
  let lastNode: Element | undefined;
  let missedText: Element | undefined;

  const handleMouseDown = (event: PointerEvent) => {
    const target = event.target as Element;
    lastNode = undefined;
    missedText = event.button === 0 ? rowPressedThrough(event) : undefined;
    if (missedText || !event.isPrimary || target.closest('[data-outline-chrome]')) return;
    const point = target.closest(`.${DRAG_HOTSPOT_CLASS_NAME}`);
    const isInText = target.closest(`.${NODE_CONTENT_CLASSNAME}`);
    const isRight = event.button === 2;
    if (point && !isRight && nodeElementOf(point)?.id !== getState().data.id) {
      event.preventDefault();
      dragging.start(point);
    } else if (isInText && !isRight) {
      // A finger scrolls.
      if (event.pointerType !== 'touch') selecting.handleSelectStart(target, event);
    } else if (!(isRight && hasSelection(getState())) && !opensText(target) && !point) {
      dispatch(cancelAllSelectedNodes());
      report('toolbarStatus', { hidden: true });
      if (isMobile(getState().platform)) report('focusChanged', { focus: 0 });
      const last = [...(container?.querySelectorAll(`.${NODE_CLASSNAME}`) ?? [])].at(-1);
      const isBelow = last && event.clientY > last.getBoundingClientRect().bottom;
      if (isBelow && event.pointerType === 'mouse' && !isRight) lastNode = last;
    }
  };
  const handleClick = ({ target }: MouseEvent) => {
    if (lastNode && !getState().readonly) dispatch(editNode(lastNode.id));
    const text = missedText;
    missedText = undefined;
    // A finger's click comes later than its press, and may have found the row.
    if ((target as Element).matches(`.${NODE_CLASSNAME}`))
      for (const type of ['mousedown', 'click'])
        text?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
  };
  const handleMouseMove = (event: PointerEvent) => {
    // A system's menu, such as that of the Mac's Control and click, takes the release.
    if (dragging.isDragging && !event.buttons) dragging.resetDragStatus();
    if (dragging.isDragging) dragging.move(event);
    else if (selecting.isSelecting && event.buttons) selecting.handleSelect(event);
  };
  const handleMouseUp = () => {
    if (dragging.isDragging) dragging.drop();
    else selecting.handleSelectEnd();
  };

  container?.addEventListener('focusin', holdCaret, { signal });
  container?.addEventListener('pointerdown', handleMouseDown, { signal });
  container?.addEventListener('mousedown', endWord, { signal });
  container?.addEventListener('click', handleClick, { signal });
  document.addEventListener('keydown', handleKeyDown, { signal });
  for (const type of ['copy', 'cut'] as const) document.addEventListener(type, handleCopy, { signal });
  window.addEventListener('pointermove', handleMouseMove, { signal });
  window.addEventListener('pointerup', handleMouseUp, { signal });
  window.addEventListener(
    'pointercancel',
    () => {
      dragging.resetDragStatus();
      selecting.handleSelectEnd();
    },
    { signal },
  );
  return () => {
    listening.abort();
    dragging.resetDragStatus();
    selecting.handleSelectEnd();
  };
}

/**
 * While the outline can't be edited: who presses, or scrolls away from their text, has turned elsewhere, and isn't led
 * back. A little scrolling closes no text, as it wouldn't without the lock, nor does any during the host's snapshot.
 */
export function listenToReader(): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal, passive: true };
  const leave = () => dispatch(cancelAllSelectedNodes());
  let hasScrolled = false;
  const leaveOutOfSight = () => {
    const row = elementOfNode(getState().interrupted?.editNodeId ?? '')?.firstElementChild;
    if (!hasScrolled || !row || isSnapshotShown()) return;
    const { top, bottom } = row.getBoundingClientRect();
    if (bottom < 0 || top > window.innerHeight) leave();
  };
  window.addEventListener('pointerdown', leave, options);
  window.addEventListener('wheel', () => (hasScrolled = true), options);
  window.addEventListener('scroll', leaveOutOfSight, options);
  return () => listening.abort();
}
