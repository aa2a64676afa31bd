/*
 * Turns dragover events on the editor into a document position, then into a rectangle, and shows
 * that as a bar. Plugins may move or veto the position, or supply a rectangle of their own,
 * through handleDropCursor. During a drag the bar is shown and hidden through setCursor, which
 * acts only when the position or the hover key has changed; update redraws directly after an edit.
 * The position is also sent under dropCursorKey in a transaction's meta. One shared timer takes
 * the bar away when events stop coming. The owner must call destroy, which unhooks the listeners.
 */
import type { Node } from 'prosemirror-model';
import { PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { dropPointAt } from '../../base/clipboard/dropPointAt';
import { dragOf } from '../../base/editor/frameworkInternals';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { DropCursorRect } from '../../base/editor/viewHooks';
import { rectInWindow, rectScale, windowCoords } from '../../base/geometry/domGeometry';
import { hasRole } from '../../base/schema/nodeRoles';
import classes from './dragGhost.module.css';
import { dragDropKey, idle, setDragState } from './dragState';

export interface DropCursorState {
  cursorPos: number | null;
}

export const dropCursorKey = new PluginKey<DropCursorState>('dropcursor');

const log = getLogger('dropcursor');
const thickness = 2;

/** They take nothing that is dragged in from outside. */
const refuses = (node: Node) => hasRole(node, 'box', 'code', 'list', 'item');

const isFoldedHeading = (node: Node | null) => node?.type.name === 'h' && node.attrs.opened === 0;

/** A number, or a text that ends with one. */
const numberIn = (target: number | string) =>
  typeof target === 'number' ? target : Number(/-?\d+$/.exec(target)?.[0] ?? Number.NaN);

/** Draws the bar that shows where the drop will land. */
export class DropCursorView {
  private element: HTMLElement | null = null;
  private cursorPos: number | null = null;
  private getRect: (() => DropCursorRect) | undefined;
  /** What the pointer was over, and where it stood: the bar is drawn anew when that changes. */
  private hovered = '';
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * One table serves both adding and removing: removeEventListener needs the very function objects
   * that were added.
   */
  private readonly listeners: { [type: string]: (event: DragEvent) => void } = {
    dragover: event => this.dragover(event),
    dragend: () => this.scheduleRemoval(20),
    drop: event => this.drop(event),
    dragleave: event => this.dragleave(event),
  };

  constructor(private readonly view: EditorView) {
    for (const [type, listener] of Object.entries(this.listeners))
      view.dom.addEventListener(type, listener as EventListener);
  }

  destroy(): void {
    for (const [type, listener] of Object.entries(this.listeners))
      this.view.dom.removeEventListener(type, listener as EventListener);
    clearTimeout(this.timer);
    this.element?.remove();
  }

  /**
   * The position isn't mapped through the edit. One beyond the new end would make resolve throw,
   * so the bar goes; one still inside is redrawn at the same number.
   */
  update(view: EditorView, before: EditorView['state']): void {
    const wasDragging = dragDropKey.getState(before)?.dragging;
    if (wasDragging && !dragDropKey.getState(view.state)?.dragging) this.setCursor(null);
    else if (this.cursorPos !== null && before.doc !== view.state.doc) {
      // A plugin's rectangle was of the document before.
      if (this.getRect || this.cursorPos > view.state.doc.content.size) this.setCursor(null);
      else this.draw();
    }
  }

  private dragover(event: DragEvent): void {
    const { view } = this;
    if (!view.editable) return;
    const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
    if (!at) return;
    const drag = dragOf(view);
    const { doc } = view.state;
    let candidate: number | null = at.pos;
    if (drag?.preventingDrop) candidate = null;
    else if (drag?.slice) candidate = dropPointAt(view, event, at.pos, drag.processedSlice ?? drag.slice);
    else {
      // Without a slice the content comes from outside: if the node at the pointer or an ancestor
      // of it refuses, the bar goes and the plugins aren't asked.
      const $pos = doc.resolve(at.pos);
      for (let depth = $pos.depth; depth > 0; depth--) {
        if (!refuses($pos.node(depth))) continue;
        this.setCursor(null);
        setDragState(view, { dragging: true, dropping: false, preventingDrop: true });
        return;
      }
    }
    const answer = view.someProp('handleDropCursor', ask =>
      ask(view, candidate, event.clientX, event.clientY, thickness),
    );
    const target = answer ? answer.target : candidate;
    // -1 leaves bar, rectangle and timer as they are, while null below takes the bar away.
    if (target === -1) return;
    this.getRect = answer?.getRect;
    if (target === null || target === undefined) {
      this.setCursor(null);
      this.record(null);
      return;
    }
    // A text target counts by its trailing digits, so "before 12" becomes 12.
    const pos = numberIn(target);
    const element = event.target as Element;
    const { left, top } = element.getBoundingClientRect();
    // With the element's place in the key, scrolling under a still pointer redraws the bar even at
    // the same position.
    this.setCursor(pos, `${element.nodeName} ${left} ${top}`);
    this.record(pos);
    // Restarted by each dragover that gets here, so the bar outlives the last one by five seconds
    // at most.
    this.scheduleRemoval(5000);
  }

  private drop({ clientX, clientY, defaultPrevented, dataTransfer }: DragEvent): void {
    const { view } = this;
    const tr = view.state.tr.setMeta(dropCursorKey, { pos: null });
    // The host brings files here. What was moved within the note has arrived, and the next file belongs to the caret.
    if (!defaultPrevented || dataTransfer?.types.includes('Files'))
      tr.setMeta(pluginKeys.caretLocation, { coords: { x: clientX, y: clientY } });
    view.dispatch(tr);
    this.scheduleRemoval(20);
  }

  private dragleave({ target, relatedTarget }: DragEvent): void {
    const { view } = this;
    // A drag without a slice may have left for good, with no dragend to come here; if it goes on,
    // the next dragover sets the state again.
    if (!dragOf(view)?.slice) setDragState(view, idle);
    const isStillInside = target !== view.dom && view.dom.contains(relatedTarget as globalThis.Node | null);
    if (!isStillInside) this.setCursor(null);
  }

  private record(pos: number | null): void {
    const { state } = this.view;
    if (dropCursorKey.getState(state)?.cursorPos === pos) return;
    this.view.dispatch(state.tr.setMeta(dropCursorKey, { pos }));
  }

  /**
   * Replaces a removal already pending, so the 20 ms after a drop cut short the 5000 of the last
   * dragover.
   */
  private scheduleRemoval(milliseconds: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.setCursor(null), milliseconds);
  }

  private setCursor(pos: number | null, hovered = ''): void {
    if (pos === this.cursorPos && hovered === this.hovered) return;
    this.cursorPos = pos;
    this.hovered = hovered;
    if (pos === null) {
      this.element?.remove();
      this.element = null;
    } else this.draw();
  }

  /** Between blocks the bar lies halfway; a folded heading keeps it at its own edge. */
  private blockRect(pos: number): DropCursorRect | null {
    const $pos = this.view.state.doc.resolve(pos);
    const { nodeBefore: before, nodeAfter: after } = $pos;
    const shown = (node: Node | null, at: number) => {
      const element = node && this.view.nodeDOM(at);
      return element instanceof HTMLElement && !element.classList.contains('hiddenBlock') ? element : null;
    };
    // The block before wins over the one after. A hidden block counts as absent, so the bar falls
    // back to the top edge of the next.
    const above = before && shown(before, pos - before.nodeSize);
    const block = above ?? shown(after, pos);
    if (!block) {
      log.warn('拖拽光标位置计算错误！---');
      return null;
    }
    const box = rectInWindow(block);
    let line = above ? box.bottom : box.top;
    // With a block ending at 100 and the next starting at 110 the line is 105, and the bar runs
    // from 104 to 106.
    if (before && after && !isFoldedHeading(before)) {
      const next = this.view.nodeDOM(pos);
      const top = next instanceof Element ? rectInWindow(next).top : 0;
      if (top) line = (line + top) / 2;
    }
    return { left: box.left, right: box.right, top: line - thickness / 2, bottom: line + thickness / 2 };
  }

  private caretRect(pos: number): DropCursorRect {
    const { left, top, bottom } = windowCoords(this.view, pos);
    return { left: left - thickness / 2, right: left + thickness / 2, top, bottom };
  }

  private draw(): void {
    const pos = this.cursorPos!;
    const isBetweenBlocks = !this.view.state.doc.resolve(pos).parent.inlineContent;
    // A plugin's rectangle comes first, then the gap between blocks; the caret serves for inline
    // content and when no visible block was found.
    const rect = this.getRect?.() ?? (isBetweenBlocks ? this.blockRect(pos) : null) ?? this.caretRect(pos);
    const parent = rect.parent ?? (this.view.dom.offsetParent as HTMLElement | null) ?? document.body;
    if (this.element?.parentElement !== parent) {
      this.element?.remove();
      this.element = parent.appendChild(document.createElement('div'));
    }
    this.element.className = `${classes.dropCursor} ${rect.class ?? ''}`.trim();

    // With a static body, offsets count from the page's origin, so the scroll is added back: a
    // rectangle at 40 in a window scrolled by 300 gets a top of 340.
    const isPage = parent === document.body && getComputedStyle(parent).position === 'static';
    const box = parent.getBoundingClientRect();
    const [x, y] = isPage
      ? [-window.scrollX, -window.scrollY]
      : [box.left - parent.scrollLeft, box.top - parent.scrollTop];
    // A rectangle reaching past the right edge is cut there, and one that starts beyond it gets
    // width 0 instead of a negative one.
    const rightEdge = isPage ? document.documentElement.clientWidth : box.right;
    // A place's own element lies in the note, and is zoomed with it.
    const scale = rect.parent ? rectScale(this.view) : 1;
    Object.assign(this.element.style, {
      left: `${(rect.left - x) / scale}px`,
      top: `${(rect.top - y) / scale}px`,
      width: `${Math.max(0, Math.min(rect.right, rightEdge) - rect.left) / scale}px`,
      height: `${(rect.bottom - rect.top) / scale}px`,
    });
  }
}
