/*
 * Supplies the node views for lists and items, and lets the mouse drag an item by a handle. Moving
 * the mouse stores the item under it in the drag state, from which the decorations draw the
 * handle. Pressing the handle selects the item, perhaps with the list below it, and marks the
 * drag; the drag image reads both. Releasing the button or ending the drag clears the mark. The
 * plugin also ticks check list items and has the lists renumbered after the view updates.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { canWrite } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isLi, liFor } from '../../base/lists/listItems';
import { isList } from '../../base/lists/lists';
import { isMainPress } from '../../base/page/isMainPress';
import { editorStore } from '../../base/store/editorStore';
import { leaveBlock } from '../../base/writer/leaveSelection';
import { spareSelection } from '../../base/writer/lendSelection';
import { ListItemView } from './ListItemView';
import { ListView } from './ListView';
import { listDragImage } from './listDragImage';
import {
  applyListDragState,
  initListDragState,
  listDragKey,
  setListDragSelection,
  setListItemPos,
} from './listDragState';
import { itemViews, numberingOf } from './listNumbering';
import { fitSliceIntoItem } from './listPaste';

const isWidget = (element: Element | null) => !!element?.matches('.ProseMirror-widget, .p-widget');

/** The first text, or to-do, that is drawn inside a list item; widgets before it don't count. */
function firstLineNode(start: globalThis.Node | null): globalThis.Node | null {
  // The walk goes down through first children and sideways past widgets, but doesn't climb back
  // up. A branch that ends without text therefore gives null.
  let node = start;
  while (node && node.nodeType !== globalThis.Node.TEXT_NODE && node.nodeName !== 'VQ-TODO') {
    node = node instanceof Element && isWidget(node) ? node.nextSibling : node.firstChild;
  }
  return node;
}

/** How far below a list item's top the middle of its first line lies: its handle stands there. */
function firstLineCenterOffset({ node }: { node: globalThis.Node; offset: number }): number {
  const first = node.firstChild;
  const content = first?.lastChild;
  if (!(first instanceof Element) || !(content instanceof Element)) return 15;
  if (!content.textContent?.replace(/[\r\n]/g, '')) return first.clientHeight / 2;
  const line = firstLineNode(content);
  if (line?.nodeType !== globalThis.Node.TEXT_NODE || !line.nodeValue) return 10;
  const range = document.createRange();
  // One character is measured, because a range over the whole text would span all its wrapped
  // lines and put the middle too low.
  range.setStart(line, 0);
  range.setEnd(line, 1);
  const character = range.getBoundingClientRect();
  const seen = first.getBoundingClientRect();
  // A zoomed note is measured larger than it is laid out.
  const zoom = seen.height / (first as HTMLElement).offsetHeight || 1;
  // Both rectangles are in zoomed pixels, while `style.top` is in layout pixels. With a zoom of 2,
  // a character that starts 10 below the top and is 40 high gives (10 + 20) / 2 = 15.
  return (character.top - seen.top + character.height / 2) / zoom;
}

/**
 * A press usually lands on the icon inside the handle, so the ancestors are searched too.
 */
const onHandle = (target: EventTarget | null): HTMLElement | null =>
  target instanceof HTMLElement ? target.closest<HTMLElement>('.list-drag-handle') : null;

const sixDots = `data:image/svg+xml;base64,${btoa(
  '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="12" fill="#99999e">' +
    [2, 6, 10].map(y => `<circle cx="4" cy="${y}" r="1"/><circle cx="8" cy="${y}" r="1"/>`).join('') +
    '</svg>',
)}`;

function handleElement(view: EditorView, itemPos: number): HTMLElement {
  const handle = document.createElement('div');
  handle.className = 'list-drag-handle';
  handle.draggable = true;
  const icon = document.createElement('img');
  icon.src = sixDots;
  // Images can be dragged by default; the browser would then drag the icon in place of the handle.
  icon.draggable = false;
  icon.alt = '';
  handle.append(icon);
  const item = view.nodeDOM(itemPos);
  if (item?.parentNode) {
    const offset = Array.prototype.indexOf.call(item.parentNode.childNodes, item);
    // Half of the icon's height of 12 is taken off, so that its middle meets the line's: a centre
    // at 15 gives a top of 9.
    handle.style.top = `${firstLineCenterOffset({ node: item, offset }) - 6}px`;
  }
  return handle;
}

/** Covers the items that move together. */
function overlayElement(view: EditorView, listPos: number, { from, to }: { from: number; to: number }) {
  const overlay = document.createElement('div');
  overlay.className = 'list-parent-child-dragSelection';
  const list = view.nodeDOM(listPos);
  if (!(list instanceof HTMLElement)) return overlay;
  const rects: DOMRect[] = [];
  view.state.doc.nodesBetween(from, to, (node, pos) => {
    const item = isLi(node) && view.nodeDOM(pos);
    if (item instanceof HTMLElement) rects.push(item.getBoundingClientRect());
    return !node.isTextblock;
  });
  const around = list.getBoundingClientRect();
  // The sides are distances inward from the list's own box, not page coordinates: with the list's
  // top at 100 and the highest item's at 120, `top` is 20px. The left side reaches 22 pixels
  // further out than the items.
  overlay.style.top = `${Math.min(...rects.map(({ top }) => top)) - around.top}px`;
  overlay.style.right = `${around.right - Math.max(...rects.map(({ right }) => right))}px`;
  overlay.style.bottom = `${around.bottom - Math.max(...rects.map(({ bottom }) => bottom))}px`;
  overlay.style.left = `${Math.min(...rects.map(({ left }) => left)) - around.left - 22}px`;
  return overlay;
}

function decorations(state: EditorState): DecorationSet | null {
  const drag = listDragKey.getState(state);
  // The stored position can be resolved in this document because the drag state drops it on every
  // document change.
  if (!drag || drag.listItemPos === null || platform.getIsMobile() || !canWrite()) return null;
  const { doc, selection } = state;
  const item = liFor(doc.resolve(drag.listItemPos), true);
  if (!item) return null;
  const { pos } = item;
  // The handle is placed inside the item, before its content, which is what lets `takeItem` find
  // the item again from the handle's element. The key holds the position, so the same element is
  // kept while the mouse stays on one item, and a new one is made and measured for another.
  const found = [
    Decoration.widget(pos + 1, view => handleElement(view, pos), {
      key: `list-drag-handle-${pos}`,
      side: -1,
      ignoreSelection: true,
      stopEvent: () => false,
    }),
  ];
  if (drag.listDragSelection === 'parent-child') {
    // The position before an item lies directly in its list, so `before()` gives the place in
    // front of that list, and one further is its inside, where the overlay goes.
    const listPos = doc.resolve(pos).before();
    const { from, to } = selection;
    found.push(
      Decoration.widget(listPos + 1, view => overlayElement(view, listPos, { from, to }), {
        key: 'list-parent-child-dragSelection',
        side: -1,
        ignoreSelection: true,
      }),
    );
    doc.nodesBetween(from, to, (node, at) => {
      if (isLi(node)) found.push(Decoration.node(at, at + node.nodeSize, { class: 'selected' }));
      return !node.isTextblock;
    });
  }
  return DecorationSet.create(doc, found);
}

/** Whether the selection leaves the item to the pointer. */
function allowsHandle({ selection }: EditorState, $item: ResolvedPos): boolean {
  const { $anchor, $head, from, to, empty } = selection;
  if (empty) return true;
  // A selection that runs across the list's beginning refuses the handle: with the list at 10, one
  // from 5 to 20 does. Otherwise both ends must be in the same item. Two ends outside any list
  // also compare equal, as undefined, and allow it.
  const listPos = $item.depth ? $item.before() : $item.pos;
  if (listPos > from && listPos < to) return false;
  return liFor($anchor)?.pos === liFor($head)?.pos;
}

/** The item on the line under the mouse, also when the mouse is beside the text. */
function itemUnderMouse(view: EditorView, { clientX, clientY, target }: MouseEvent): number | null {
  const paddingLeft = Number(editorStore.getState().editorInfo.paddingLeft) || 0;
  let under = target instanceof Element ? target : null;
  // Beside the text the mouse meets no item, so the page is probed at the same height but further
  // right: just inside the left padding, or 10 pixels on when the target is the note or a table
  // cell.
  if (clientX <= paddingLeft) under = document.elementFromPoint(paddingLeft + 1, clientY);
  else if (under && ['VQ-NOTE', 'TD'].includes(under.nodeName))
    under = document.elementFromPoint(clientX + 10, clientY);
  const element = under?.closest('li');
  // Probing by point can meet a list item elsewhere on the page, so the element must lie within
  // this editor.
  const pos = element && view.dom.contains(element) ? itemViews.get(element)?.getPos() : undefined;
  return pos !== undefined && allowsHandle(view.state, view.state.doc.resolve(pos)) ? pos : null;
}

function onMouseMove(view: EditorView, event: MouseEvent): false {
  const state = listDragKey.getState(view.state);
  // A pressed button means that text is being selected.
  if (!view.editable || platform.getIsMobile() || state?.listDragSelection || event.buttons) return false;
  // The handle stays while the mouse is on it; looking for an item from there could take it away
  // before it is pressed.
  if (onHandle(event.target)) return false;
  const pos = itemUnderMouse(view, event);
  // Mouse moves come in great numbers, so a transaction is made only when the item differs.
  if (pos !== state?.listItemPos) view.dispatch(setListItemPos(view.state.tr, pos));
  return false;
}

const keepFormatBar = { ignoreSelectionChange: true };

/** Takes the item, and the list below it unless Alt is held. */
function takeItem(view: EditorView, handle: HTMLElement, alone: boolean): void {
  const { tr, doc } = view.state;
  const item = liFor(doc.resolve(view.posAtDOM(handle, 0)), true);
  if (!item) return;
  // The place right behind the item is where a nested list would begin. An item at 10 of size 8
  // ends at 18; with a list of size 20 below it, the selection runs from 10 to 38.
  const end = item.pos + item.node.nodeSize;
  const below: Node | null = doc.resolve(end).nodeAfter;
  const withBelow = !alone && isList(below);
  tr.setSelection(
    withBelow
      ? new TextSelection(doc.resolve(item.pos), doc.resolve(end + below.nodeSize))
      : NodeSelection.create(doc, item.pos),
  );
  // The mark must travel in the same transaction as the selection: a new selection without it
  // would reset the drag state and lose the item's position.
  setListDragSelection(tr, withBelow ? 'parent-child' : 'single');
  view.dispatch(tr.setMeta(pluginKeys.selectMenu, keepFormatBar));
}

/** Ends a press that became no drag: the item's text stays selected. */
function release(view: EditorView): void {
  const { tr, selection, doc } = view.state;
  const wasDragging = !!listDragKey.getState(view.state)?.listDragSelection;
  const onItem = selection instanceof NodeSelection && isLi(selection.node);
  // This runs on every mouse release in the editor, so ordinary clicks and text selections must
  // pass through untouched.
  if (!wasDragging && !onItem) return;
  if (wasDragging) setListDragSelection(tr, null);
  if (onItem || wasDragging) {
    const { from, to } = selection;
    // The selection lies around whole nodes here; `between` moves its ends to the nearest places
    // where text can stand.
    tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to)));
    tr.setMeta(pluginKeys.selectMenu, keepFormatBar);
  }
  view.dispatch(tr);
}

/** On phones a press that hides the keyboard is offered twice. */
const toggled = new WeakSet<Event>();

/** The mark at the left of a check list's item. */
function toggleItem(view: EditorView, event: MouseEvent): boolean {
  // The second offer is reported as handled without ticking, since another toggle would undo the
  // first.
  if (toggled.has(event)) return true;
  const part = event.target instanceof Element ? event.target.closest<HTMLElement>('.list-left-part') : null;
  if (part?.dataset.type !== 'todolist' || !view.editable) return false;
  event.preventDefault();
  toggled.add(event);
  spareSelection(view);
  // The position is taken from the element after the mark, which leads into the item's content;
  // the mark itself serves when nothing follows it.
  const item = liFor(view.state.doc.resolve(view.posAtDOM(part.nextElementSibling ?? part, 0)));
  if (item) view.dispatch(view.state.tr.setNodeAttribute(item.pos, 'checked', !item.node.attrs.checked));
  return true;
}

/** List views, and the handle by which the mouse drags an item. */
export const listDragPlugin = () =>
  new Plugin({
    key: listDragKey,
    state: { init: initListDragState, apply: applyListDragState },
    view: view => {
      const numbering = numberingOf(view);
      // The first drawing has already created the node views, which reported themselves, so their
      // numbers are set at once. Later updates come after the views are redrawn, when new items
      // stand in their lists.
      numbering.update();
      return { update: () => numbering.update() };
    },
    props: {
      nodeViews: {
        ol: (node, view) => new ListView(node, view, 'ol'),
        ul: (node, view) => new ListView(node, view, 'ul'),
        todolist: (node, view) => new ListView(node, view, 'todolist'),
        li: (node, view, getPos) => new ListItemView(node, view, getPos),
      },
      decorations: state => decorations(state),
      handleDOMEvents: {
        mousemove: onMouseMove,
        mousedown(view, event) {
          const handle = view.editable && onHandle(event.target);
          if (!handle) return isMainPress(event) && toggleItem(view, event);
          takeItem(view, handle, event.altKey);
          // The browser drags; the framework would begin to select text.
          return true;
        },
        mouseup(view) {
          release(view);
          return false;
        },
        dragend(view) {
          // An item that was taken up and stayed where it was isn't replaced by what is written next.
          if (listDragKey.getState(view.state)?.listDragSelection)
            view.dispatch(leaveBlock(setListDragSelection(view.state.tr, null)));
          return false;
        },
      },
      transformPastedSlice: (slice, view) => fitSliceIntoItem(slice, view),
      getDragImage: listDragImage,
    },
  });
