import { type CSSProperties, createContext } from 'react';
import type { IconSymbol } from '../icons/iconSprite';

export interface MenuEntry {
  type: 'item' | 'submenu' | 'colorpicker' | 'divider' | 'spacer' | (string & {});
  /** A key of the program's texts. */
  label?: string;
  /** What stands in the text in the place of `{name}`. */
  replacements?: { readonly [name: string]: string };
  icon?: IconSymbol;
  /** Of an item: a boolean makes it one that is ticked or not. Of a colour picker: the current colour. */
  value?: unknown;
  /** False hides the entry. */
  enabled?: boolean;
  /** Greyed: its action can only tell that the client doesn't do this. */
  inactive?: boolean;
  /** Of an item's label: a font shows itself. */
  style?: CSSProperties;
  /** Of a colour picker: it offers to colour all that are alike, and tells its action `{ setAllHeader }`. */
  showApplyAllBtn?: boolean;
  action?(value?: unknown, extra?: unknown): void;
  items?: readonly MenuEntry[];
}

export interface MenuRecord {
  id: string;
  /** False once it has been dismissed, until it is gone from the screen. */
  enabled: boolean;
  /** Where it opens, in window coordinates. */
  xPosition: number;
  yPosition: number;
  /** Without room below that point it stands above it, rather than over it. */
  opensAbove?: boolean;
  items: readonly MenuEntry[];
  /** What was pressed to open it. */
  $triggerDom?: Element;
  /** The menu that this one is a submenu of. */
  parentMenu?: string;
  darkmodeEnabled?: boolean;
  menuClassName?: string;
  menuItemClassName?: string;
  menuItemStyle?: CSSProperties;
  /** It comes as soon as something is selected: who writes or deletes then means that, and it closes. */
  yieldsToWriting?: boolean;
  /** Hears whether an entry was chosen. */
  onClose?: (chosen?: boolean) => void;
  /** What it was opened for is no longer there. */
  isGone?: () => boolean;
}

/** Where a program keeps its menus, and its texts. */
export interface MenuHost {
  menus: { readonly [id: string]: MenuRecord };
  create: (menu: Omit<MenuRecord, 'id' | 'enabled'>) => string;
  dismiss: (id: string) => void;
  cleanup: (id: string) => void;
  translate: (label: string, replacements?: MenuEntry['replacements']) => string;
}

export const MenuHostContext = createContext<MenuHost | null>(null);

const canFocus = ({ type, enabled }: MenuEntry): boolean =>
  enabled !== false && (type === 'item' || type === 'submenu' || type === 'colorpicker');

/** The next entry that takes the focus, around both ends; none when there is no other. */
export function nextEntry(items: readonly MenuEntry[], from: number, direction: number): number | null {
  const step = direction > 0 ? 1 : -1;
  for (let i = 1; i <= items.length; i++) {
    const index = (((from + step * i) % items.length) + items.length) % items.length;
    if (canFocus(items[index])) return index;
  }
  return null;
}

/** Entries as they are drawn: no hidden ones, and no divider at the top or after another. */
export function shownEntries(items: readonly MenuEntry[]): { entry: MenuEntry; index: number }[] {
  const shown: { entry: MenuEntry; index: number }[] = [];
  items.forEach((entry, index) => {
    const isDivider = entry.type === 'divider';
    if (!isDivider && entry.type !== 'spacer' && !canFocus(entry)) return;
    if (isDivider && (entry.enabled === false || (shown.at(-1)?.entry.type ?? 'divider') === 'divider'))
      return;
    shown.push({ entry, index });
  });
  return shown;
}
