/*
 * Moves a line with a check box to another place in the note by dragging the box. Pressing the
 * button on a box records the line, and the window's mouse moves then start the drag, move the
 * ghost and look for a target. Releasing the button drops the line after the last target found.
 * All of this shares one drag object, and every way out, such as Escape, blur or release, goes
 * through the same cleanup.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { isList, matches } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { createParagraph, paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { itemAllowed } from '../../base/structure/structureRules';
import { getDraggableTarget, getGhostImage, getHintRect } from './todoDrag';
import './todoDrag.css';

interface Drag {
  line: HTMLElement;
  start: { x: number; y: number };
  /** Once the pointer has moved: before that it is a click. */
  ghost?: HTMLElement;
  dropLine?: HTMLElement;
  /**
   * The last block that was accepted as a target; unset as long as none was, and then a release
   * moves nothing.
   */
  dropTarget?: HTMLElement;
}

/**
 * Measured in a straight line from the press: a move by 3 and 2 pixels is about 3.6 and still a
 * click, one by 3 and 3 is about 4.2 and starts the drag.
 */
const threshold = 4;
/** So far below a block the pointer still means the place after it. */
const reach = 25;
const { classList: pageClasses } = document.documentElement;

function insertAfter(target: HTMLElement, line: HTMLElement): void {
  if (target.localName !== 'li') {
    target.after(line);
    return;
  }
  const item = document.createElement('li');
  item.append(line);
  // A nested list stands as a sibling after its item here, so the place right below the item is
  // the top of that list.
  const { nextElementSibling: nested } = target;
  if (isList(nested)) nested.prepend(item);
  else target.after(item);
}

/** A line with a check box is dragged by the box, to the place after another block. */
export class TodoDragListener extends BasePlugin {
  private drag: Drag | null = null;

  constructor() {
    super('dravo.listeners.TodoDragListener');
  }

  private draggable(node: Node | null): HTMLElement | null {
    const editor = this.editor!;
    // Without a range there is no selected text in the way, so it counts as collapsed.
    const isCollapsed = editor.getRange()?.collapsed ?? true;
    const isMovable = !editor.readOnly && isCollapsed && editor.context.layoutManager.todo;
    return isMovable ? getDraggableTarget(node) : null;
  }

  override handleMouseMove({ target }: MouseEvent): boolean {
    if (this.drag) return true;
    const isHinted = Boolean(this.draggable(target as Node));
    pageClasses.toggle('vq-dragdrop-willdrag', isHinted);
    return false;
  }

  override handleMouseDown(event: MouseEvent): void {
    const line = event.button === 0 ? this.draggable(event.target as Node) : null;
    if (!line) return;
    // The browser would select text on the way.
    event.preventDefault();
    this.drag = { line, start: { x: event.clientX, y: event.clientY } };
  }

  override handleWindowMouseMove({ clientX, clientY, buttons }: MouseEvent): void {
    const { drag } = this;
    if (!drag) return;
    // The button went up outside the window.
    if (!buttons) {
      this.end();
      return;
    }
    if (!drag.ghost) {
      if (Math.hypot(clientX - drag.start.x, clientY - drag.start.y) < threshold) return;
      this.begin(drag);
    }
    const ghost = drag.ghost!;
    // The pointer's position is relative to the window and the ghost's to the page, so the scroll
    // offset is added.
    ghost.style.left = `${clientX + window.scrollX - 20}px`;
    ghost.style.top = `${clientY + window.scrollY - 10}px`;
    this.findPlace(drag, clientX, clientY);
  }

  override handleWindowMouseUp(): void {
    const { drag } = this;
    if (!drag) return;
    if (drag.ghost) {
      // The release is no click on what lies under it.
      const swallow = (event: Event) => event.stopPropagation();
      window.addEventListener('click', swallow, { capture: true, once: true });
      // If no click follows the release, the listener has to go again, or it would swallow the
      // next real click.
      setTimeout(() => window.removeEventListener('click', swallow, true));
      this.drop(drag);
    }
    this.end();
  }

  override handleKeyDown({ key }: KeyboardEvent): boolean {
    if (key !== 'Escape' || !this.drag) return false;
    this.end();
    return true;
  }

  override handleBlur(): void {
    this.end();
  }

  override unregisterFieldObject(): void {
    this.end();
    super.unregisterFieldObject();
  }

  private begin(drag: Drag): void {
    const tools = document.querySelector('vq-tools') ?? document.body;
    drag.ghost = document.createElement('div');
    drag.ghost.className = 'vq-dragdrop-ghost';
    drag.ghost.style.width = `${getHintRect(drag.line).width}px`;
    drag.ghost.append(getGhostImage(drag.line));
    drag.dropLine = document.createElement('div');
    drag.dropLine.className = 'vq-drop-line';
    tools.append(drag.ghost, drag.dropLine);
    pageClasses.add('vq-dragdrop-dragging');
  }

  private findPlace(drag: Drag, x: number, y: number): void {
    const { field } = this.editor!;
    const above = document.elementFromPoint(x, y - reach);
    // Each early return keeps the previous target and its drop line, so moving over an unsuitable
    // spot doesn't cancel the last good place.
    if (!above || above === field || !field.contains(above)) return;
    const block = closest(above, 'li') ?? paragraphFor(above);
    // A line can't go after itself, into itself, or after a block that it is part of.
    if (!block || block === drag.line || drag.line.contains(block) || block.contains(drag.line)) return;
    if (block.matches('vq-note, td, th, ul, ol')) return;
    const { left, bottom, width } = block.getBoundingClientRect();
    // The block has to end above the pointer. With its bottom at 100, a pointer at 110 probes at
    // 85 and finds it; at 90 the pointer is still beside the block, and the block is refused.
    if (bottom > y || !itemAllowed('TODO', block)) return;
    drag.dropTarget = block;
    Object.assign(drag.dropLine!.style, {
      display: 'block',
      left: `${left + window.scrollX}px`,
      top: `${bottom + window.scrollY - 1}px`,
      width: `${width}px`,
    });
  }

  private drop({ line, dropTarget }: Drag): void {
    const editor = this.editor!;
    // The note may have changed during the drag, so both nodes must still be in the document. The
    // test comes before the change is announced, so that a drop without effect announces none.
    if (!dropTarget?.isConnected || !line.isConnected || editor.readOnly) return;
    editor.dispatchBeforeChange();
    // Read before the move, after which the line has another parent. A cell or list item that is
    // left empty then gets a new paragraph.
    const source = line.parentElement!;
    insertAfter(dropTarget, line);
    if (!source.firstChild && matches(source, 'td, th, li')) source.append(createParagraph());
    // An empty line was room for what came.
    if (dropTarget.localName !== 'li' && isEmpty(dropTarget)) dropTarget.remove();
    editor.dispatchChange();
  }

  private end(): void {
    // May run without a drag, as on blur or when the field is unregistered; then it just clears
    // the page classes.
    this.drag?.ghost?.remove();
    this.drag?.dropLine?.remove();
    this.drag = null;
    pageClasses.remove('vq-dragdrop-dragging', 'vq-dragdrop-willdrag');
  }
}
