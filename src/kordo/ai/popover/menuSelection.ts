import type { AIMenuItem } from './menuEntries';

/** The places of the selected entries in the list and in its open submenu; -1 for none. */
export interface MenuSelection {
  item: number;
  sub: number;
}

export const nothingSelected: MenuSelection = { item: -1, sub: -1 };

const around = (index: number, length: number) => (index + length) % length;

/** Where a key leads in a menu. Any key selects the first entry when none is. */
export function moveSelection(
  key: string,
  { item, sub }: MenuSelection,
  menu: readonly AIMenuItem[],
): MenuSelection {
  if (item < 0) return menu.length ? { item: 0, sub: -1 } : nothingSelected;
  const submenu = menu[item]?.submenus;
  const step = key === 'ArrowUp' ? -1 : key === 'ArrowDown' ? 1 : 0;
  if (step && submenu && sub >= 0) return { item, sub: around(sub + step, submenu.length) };
  if (step) return { item: around(item + step, menu.length), sub: -1 };
  if (submenu && key === 'ArrowLeft') return { item, sub: -1 };
  if (submenu && key === 'ArrowRight') return { item, sub: 0 };
  return { item, sub };
}

/** What Enter chooses: an option goes with the scenario that it belongs to. */
export function chosenEntry(
  { item, sub }: MenuSelection,
  menu: readonly AIMenuItem[],
): Partial<AIMenuItem> | undefined {
  const entry = menu[item];
  if (!entry?.submenus) return entry ?? {};
  return sub >= 0 ? { ...entry, other: { ...entry.submenus[sub].other } } : undefined;
}
