import type { MouseEvent } from 'react';
import { analyticsHelper } from '../../analytics/analyticsTracker';
import { getEditorInstance } from '../../editor/editorInstance';
import { showContextMenu } from '../../store/actions';
import { dispatchToStore } from '../../store/editorStore';
import { spareBlock } from '../../views/blockActions';
import type { HoverMenuItem } from './HoverMenu';

/** An item, or what the condition in front of it came to. */
export type OfferedItem = HoverMenuItem | false | null | undefined;

export const shownItems = (items: readonly OfferedItem[]): HoverMenuItem[] =>
  items.filter((item): item is HoverMenuItem => Boolean(item));

/** Items are numbered by their place among all that the menu can offer. */
export const numbered = (items: readonly OfferedItem[]): HoverMenuItem[] =>
  shownItems(items.map((item, index) => item && { ...item, id: String(index + 1) }));

export function cancel(event: Pick<Event, 'preventDefault' | 'stopPropagation'>): void {
  event.preventDefault();
  event.stopPropagation();
}

/** For blocks with a menu of their own at a right click: the press leaves the selection alone. */
export function cancelRightPress(event: MouseEvent): void {
  if (event.button === 2) cancel(event);
}

/** Who saves a file by its menu, or annotates it, and writes on doesn't ask for it to be replaced. */
export function spareChosenBlock(): void {
  const view = getEditorInstance()?.view;
  if (view) spareBlock(view);
}

export function openContextMenu(event: MouseEvent, items: readonly OfferedItem[]): void {
  cancel(event);
  spareChosenBlock();
  const menus = numbered(items).map(({ id = '', tip = '', disabled, action, eventLabel }) => ({
    id,
    text: tip,
    inactive: disabled,
    action() {
      action?.();
      if (eventLabel) analyticsHelper(eventLabel, 'rightclick');
    },
  }));
  dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
}
