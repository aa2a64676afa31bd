import type { Node } from 'prosemirror-model';

/** A block that gets the handle at its left edge when the pointer comes. */
export interface HandledBlock {
  readonly dom: HTMLElement;
  readonly contentDOM?: HTMLElement | null;
  readonly node: Node;
  readonly getPos: () => number | undefined;
  /** Whether the handle can drag the block; it does when absent. */
  readonly isDraggable?: () => boolean;
}

/** The views of such blocks, by their outer element. */
export const handledBlocks = new WeakMap<Element, HandledBlock>();

export const blockHandleClass = 'block-hover-button-warp';

export const isInBlockHandle = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(`.${blockHandleClass}`) !== null;

/** The handle's own events, but drags, are no business of the editing view. */
export const stopsHandleEvent = (event: Event): boolean =>
  isInBlockHandle(event.target) && !event.type.startsWith('drag');
