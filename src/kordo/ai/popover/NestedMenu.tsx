/*
 * Joins a main list and its submenu, both driven by the one menu object that the caller got from
 * useMenu. Pointing in the main list resets sub to -1, while pointing in the submenu keeps the
 * item, so that its parent stays selected. Scrolling either list places the submenu anew.
 */
import { MenuEntries, type MenuEntriesProps } from './MenuEntries';
import type { AIMenuItem } from './menuEntries';
import type { useMenu } from './useMenu';

interface NestedMenuProps extends Pick<MenuEntriesProps, 'entries' | 'titleOf' | 'asideOf'> {
  menu: ReturnType<typeof useMenu>;
  onMenuClick: (event: Event, entry: AIMenuItem) => void;
}

/** A list of entries, and the submenu of the selected one beside it. */
export function NestedMenu({ menu, onMenuClick, ...list }: NestedMenuProps) {
  const { selection, submenu } = menu;
  return (
    <>
      <MenuEntries
        {...list}
        selected={selection.item}
        list={menu.list}
        onScroll={menu.placeSubmenu}
        onPoint={(event, item) => menu.point(event, { item, sub: -1 })}
        onChoose={(event, item) => {
          // An entry with a submenu is only selected by a click, never passed to onMenuClick; its
          // children are what can be chosen.
          if (list.entries[item].submenus) menu.select({ item, sub: -1 });
          else onMenuClick(event.nativeEvent, list.entries[item]);
        }}
      />
      {submenu && (
        <MenuEntries
          isSubmenu
          entries={submenu}
          selected={selection.sub}
          list={menu.sublist}
          style={menu.submenuStyle}
          onScroll={menu.placeSubmenu}
          onPoint={(event, sub) => menu.point(event, { item: selection.item, sub })}
          onChoose={(event, sub) => onMenuClick(event.nativeEvent, submenu[sub])}
        />
      )}
    </>
  );
}
