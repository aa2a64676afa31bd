import { linkFor } from '../../base/dom/links';
import { isTextNode } from '../../base/dom/nodeKinds';
import { type DragState, dragtypes, type Pointer } from '../../base/drag/DragState';
import type { Editor } from '../../base/editor/Editor';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { selectNodeContents } from '../../base/range/rangePoints';
import { copy } from '../clipboard/copy';
import { isDraggableHandle, scrollWhenNeeded, shouldPreventNativeDrag, start, updateDragHint } from './drag';
import { allProviders } from './dragProviders';
import { clear, clearHint, dropItems } from './drop';
import { updateDroppableTarget } from './dropPlace';
import { updateGhostPosition } from './ghost';
import { win } from './windowsDrag';
import './drag.css';

/** A hand that clicks moves so far. */
const tremor = 5;

/** Drives every drag: of blocks by the mouse, of what the browser carries, and of what comes from outside. */
export class DragDropListener extends BasePlugin<Partial<typeof win>> {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.DragDropListener', { win });
  }

  private get state(): DragState {
    return this.editor!.context.dragState;
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    // A press that starts a drag leaves the focus where it was.
    editor.listen(document, 'keyup', ({ key }: KeyboardEvent) => key === 'Escape' && clear(this.state, true));
    // A file or a link that nobody takes would replace the page.
    for (const name of ['dragover', 'drop'] as const)
      editor.listen(document, name, (event: DragEvent) => {
        const isWritten = (event.target as HTMLElement).isContentEditable || editor.getFormField();
        if (!isWritten || event.dataTransfer?.types.includes('Files')) event.preventDefault();
      });
  }

  override unregisterFieldObject(): void {
    if (this.editor) clear(this.state);
    super.unregisterFieldObject();
  }

  private begin(node: Node, event: MouseEvent, nativeDrag = false, dragStartedInNote = true): boolean {
    const { setDataTransfer, handleOutsideDrop } = this.client;
    const editor = this.editor!;
    return start(node, this.state, {
      event,
      editor,
      nativeDrag,
      dragStartedInNote,
      setDataTransfer,
      handleOutsideDrop,
    });
  }

  private update(pointer: Pointer): void {
    updateGhostPosition(pointer, this.state);
    updateDroppableTarget(pointer, this.state);
    scrollWhenNeeded(pointer, this.state);
  }

  private drop(event: MouseEvent): void {
    event.preventDefault();
    try {
      if (this.state.dragging && dropItems(event, this.state, this.editor!)) this.editor!.dispatchChange();
    } finally {
      clear(this.state);
    }
  }

  // Blocks, by the mouse

  override handleWindowMouseDown(event: MouseEvent): boolean {
    const { state } = this;
    const { target, clientX, clientY, button } = event;
    if (state.nativeDrag) clear(state);
    if (button !== 0 || !event.composedPath().includes(this.editor!.field)) return false;
    Object.assign(state, {
      mousedown: true,
      mousedownTarget: target,
      initialCoordinates: { clientX, clientY },
    });
    if (!state.isAboutToDrag || !state.target?.isConnected) return false;
    // The browser would select text on the way.
    event.preventDefault();
    return this.begin(state.target, event);
  }

  private hasLeftPress({ clientX, clientY }: Pointer): boolean {
    const press = this.state.initialCoordinates as Pointer;
    return Math.max(Math.abs(clientX - press.clientX), Math.abs(clientY - press.clientY)) > tremor;
  }

  override handleMouseMove(event: MouseEvent): boolean {
    const { state } = this;
    if (state.mousedown) return state.dragging;
    const [node] = allProviders().flatMap(provider => provider.getHintedNode?.(event) ?? []);
    if (!node || !updateDragHint(node, this.editor!)) clearHint(state);
    return false;
  }

  /** A drag goes on beside the note too. */
  override handleWindowMouseMove(event: MouseEvent): void {
    const { state } = this;
    if (!state.mousedown) {
      if (!event.composedPath().includes(this.editor!.field)) clearHint(state);
    } else if (!event.buttons) this.handleWindowMouseUp();
    else if (state.dragging) {
      if (state.scrolling || this.hasLeftPress(event)) this.update(event);
    } else if (!state.preventDrag && isDraggableHandle(state.mousedownTarget)) {
      if (this.hasLeftPress(event) && this.begin(state.mousedownTarget!, event)) this.update(event);
    } else if (!state.preventDrag) {
      state.preventDrag = true;
      document.body.classList.add('vq-selecting');
    }
  }

  override handleMouseUp(event: MouseEvent): void {
    const { dragging, nativeDrag, dragType, target } = this.state;
    if (!dragging || nativeDrag) return;
    const isClick = !this.hasLeftPress(event);
    this.drop(event);
    if (!isClick || dragType !== dragtypes.LIST || !target) return;
    // As a click anywhere else beside the item's words.
    this.editor!.selection.selectStart(target);
    this.editor!.enterEditMode();
  }

  /** A release in the note has dropped already. */
  override handleWindowMouseUp(): void {
    const { state } = this;
    if (state.dragging) clear(state, true);
    Object.assign(state, { mousedown: false, mousedownTarget: null, preventDrag: false });
    document.body.classList.remove('vq-selecting');
  }

  override handleSelectStart(event: Event): void {
    if (this.state.dragging && !this.state.nativeDrag) event.preventDefault();
  }

  /** What the browser carries may be on its way to another window, and back. */
  override handleBlur(): void {
    if (!this.state.nativeDrag) clear(this.state, true);
  }

  // What the browser carries

  override handleDragStart(event: DragEvent): boolean {
    const editor = this.editor!;
    const target = event.target as Node;
    if (this.state.dragging || shouldPreventNativeDrag(target, editor)) {
      event.preventDefault();
      return true;
    }
    clearHint(this.state);
    if (editor.getRange()?.collapsed !== false && linkFor(target) === target) selectNodeContents(target);
    if (!this.begin(target, event, true)) {
      // The browser takes a selection along also from the letter behind its end.
      if (isTextNode(target)) event.preventDefault();
      return false;
    }
    if (this.state.dragType === dragtypes.NATIVE) {
      // The browser's own forms have all computed styles, none of the editor's marks, and a link's address for its words.
      const { html, plain } = copy(editor, { html: true, plain: true });
      event.dataTransfer?.setData('text/html', html);
      event.dataTransfer?.setData('text/plain', plain);
    }
    return true;
  }

  override handleDragEnter(event: DragEvent): void {
    event.preventDefault();
    if (this.state.dragging) this.update(event);
  }

  override handleDragOver(event: DragEvent): void {
    if (this.state.dragging) this.update(event);
    else {
      clearHint(this.state);
      this.begin(this.editor!.field, event, true, false);
    }
  }

  /** Nobody tells of the end of a drag from outside that goes elsewhere. */
  override handleDragLeave({ relatedTarget }: DragEvent): void {
    const isGone = !this.editor!.field.contains(relatedTarget as Node | null);
    if (isGone && !this.state.dragStartedInNote) clear(this.state);
  }

  override handleDrop(event: DragEvent): void {
    if (!this.state.dragging) this.handleDragOver(event);
    this.drop(event);
  }

  override handleDragEnd(): void {
    this.handleWindowMouseUp();
  }
}
