import type { NodeViewConstructor } from 'prosemirror-view';
import type { ComponentType } from 'react';
import { BaseNodeView, type NodeViewProps } from './BaseNodeView';

const controls =
  'button:not([data-attachment-menu]), input, video, object, .nestedSelectable, .audio-wave, .audio-marks';

/** A part of a block that has its own use for presses and keys: to the note they mean nothing. */
export function isBlockControl(target: EventTarget | null): boolean {
  const element = target instanceof Text ? target.parentElement : target;
  if (!(element instanceof Element) || element.closest('[vq-hover-menu]')) return false;
  return element.closest(controls) !== null;
}

/** Something may be dropped on a control, or a button be pressed for a menu, as on the rest of the block. */
const isForBlock = ({ type, button, target }: MouseEvent) =>
  ['dragenter', 'dragover', 'drop'].includes(type) ||
  (button === 2 && !!(target as Element).closest('button'));

export const mediaNodeView =
  (component: ComponentType<NodeViewProps>, domAttrs: Record<string, string> = {}): NodeViewConstructor =>
  (node, view, getPos, decorations) =>
    new BaseNodeView({
      node,
      view,
      getPos,
      decorations,
      component,
      domAttrs: { contenteditable: 'false', spellcheck: 'false', ...domAttrs },
      stopEvent: event => !isForBlock(event as MouseEvent) && isBlockControl(event.target),
      ignoreMutation: ({ type, target }) => type !== 'selection' || isBlockControl(target),
    });
