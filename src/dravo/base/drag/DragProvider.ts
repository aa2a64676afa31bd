import type { DragState } from './DragState';

/** What one kind of content says of itself when it is dragged. The shell hands one of each kind to the listener. */
export interface DragProvider {
  /** The node that a press would take hold of where the pointer is. */
  getHintedNode?(event: MouseEvent): Node | null;
  /** What moves when the node is taken hold of. */
  getDraggableTarget?(node: Node): HTMLElement | null;
  /** A press on it and a move start a drag, without a hint before. */
  isDraggableHandle?(node: Node): boolean;
  /** In the window; the target's own box where it is left out. */
  getHintRect?(state: DragState): Pick<DOMRect, 'top' | 'left' | 'width' | 'height'>;
  /** The structure types that the place of the drop has to allow. */
  getDragContentTypes(state: DragState): string[];
  prepareForDrag?(state: DragState): void;
  getDraggedNodes?(state: DragState): Node[];
  /** What follows the pointer, for blocks. */
  getGhostImage?(target: HTMLElement): HTMLElement | null;
}
