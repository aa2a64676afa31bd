/*
 * Keeps one selection for a menu and its submenu, whether keys or the pointer move it. A new
 * selection renders first; layout effects then measure the submenu, place it, and scroll if a key
 * was used.
 */
import { type MouseEvent, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { entryElement } from './MenuEntries';
import type { AIMenuItem } from './menuEntries';
import { type MenuSelection, nothingSelected } from './menuSelection';
import { type SubmenuPlace, scrollToSelection, submenuTop } from './placeSubmenu';

/** The selection of a menu with one level of submenus, the pointer's part in it, and the submenu's place. */
export function useMenu(entries: readonly AIMenuItem[], leftOf: (entry: HTMLElement) => number) {
  const [selection, select] = useState<MenuSelection>(nothingSelected);
  const [place, setPlace] = useState<SubmenuPlace>();
  const list = useRef<HTMLDivElement>(null);
  const sublist = useRef<HTMLDivElement>(null);
  const pointer = useRef<{ x: number; y: number }>(undefined);
  const submenu = entries[selection.item]?.submenus;

  // Needs the submenu in the page to know its height, so until a place is set the style keeps it
  // hidden.
  const placeSubmenu = useCallback(() => {
    const entry = entryElement(list.current, selection.item);
    if (!entry || !sublist.current || !list.current) return;
    const { offsetHeight } = sublist.current;
    setPlace({ top: submenuTop(entry, list.current, offsetHeight), left: leftOf(entry) });
  }, [selection.item, leftOf]);

  useLayoutEffect(() => {
    if (submenu) placeSubmenu();
    else setPlace(undefined);
  }, [submenu, placeSubmenu]);

  const { item, sub } = selection;
  const byKey = useRef(false);
  useLayoutEffect(() => {
    const current = sub >= 0 ? sublist.current : list.current;
    const entry = entryElement(current, sub >= 0 ? sub : item);
    // The pointer selects what it sees.
    if (byKey.current && current && entry) scrollToSelection(current, entry);
    byKey.current = false;
  }, [item, sub]);

  /** Entries that slide under a resting pointer aren't meant. */
  const point = ({ clientX, clientY }: MouseEvent, next: MenuSelection) => {
    // The first event only records where the pointer is. Later ones select only if the coordinates
    // differ, so scrolling by key doesn't hand the selection to the pointer.
    const { x, y } = pointer.current ?? {};
    pointer.current = { x: clientX, y: clientY };
    const isNew = next.item !== item || next.sub !== sub;
    if (isNew && x !== undefined && (x !== clientX || y !== clientY)) select(next);
  };

  return {
    selection,
    submenu,
    list,
    sublist,
    select,
    // The mark is set before the selection, for the layout effect to read after the render.
    selectByKey(next: MenuSelection) {
      byKey.current = true;
      select(next);
    },
    point,
    placeSubmenu,
    submenuStyle: place ?? ({ visibility: 'hidden' } as const),
  };
}
