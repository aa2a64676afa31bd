/*
 * Shows the assistant's menu and lets a text input drive it with the keyboard. The groups built
 * from the popover's state are flattened into one list, so that a selection is a position counted
 * across groups; titles are found again by the id of a group's first entry. Clicks and Enter both
 * end in choose, and keys arrive through the handle that is put into the keys ref.
 */
import { type ReactNode, useImperativeHandle, useMemo } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { useStoreValue } from '../../base/store/useStoreValue';
import { mainMenuGroups } from './mainMenuEntries';
import classes from './menu.module.css';
import { type AIMenuItem, AIMenuItemType } from './menuEntries';
import { chosenEntry, moveSelection, nothingSelected } from './menuSelection';
import { NestedMenu } from './NestedMenu';
import { rightmostLeft } from './placeSubmenu';
import { useMenu } from './useMenu';

/** What the input does with keys that are the menu's. */
export interface MenuKeys {
  /** True when the menu has taken the key. */
  press(event: KeyboardEvent): boolean;
}

export interface MainMenuProps {
  keys: React.Ref<MenuKeys>;
  onMenuClick: (event: Event, entry: AIMenuItem) => void;
  onDelete: (guid: string) => void;
}

/**
 * The submenu starts 15 pixels past the entry's right edge unless rightmostLeft is smaller: an
 * entry at 10 that is 200 wide gives 225, or 180 if that is the limit.
 */
const toTheRight = (entry: HTMLElement) =>
  Math.min(entry.offsetLeft + entry.offsetWidth + 15, rightmostLeft(entry));

/** What the assistant can do, what the user has saved, and what was asked before. */
export function MainMenu({ keys, onMenuClick, onDelete }: MainMenuProps) {
  const popover = useStoreValue(state => state.aiPopover);
  const isChinese = useStoreValue(state => state.client.isChinese);
  const { mode, orderedScenarioList, presetList, historyList } = popover;
  // biome-ignore lint/correctness/useExhaustiveDependencies: of the popover's state only these count.
  const groups = useMemo(
    () => mainMenuGroups(popover, isChinese),
    [mode, orderedScenarioList, presetList, historyList, isChinese],
  );
  const entries = useMemo(() => groups.flatMap(group => group.entries), [groups]);
  const menu = useMenu(entries, toTheRight);
  const { selection } = menu;
  /** The next Enter sends what it has put into the field. */
  const choose: MainMenuProps['onMenuClick'] = (event, entry) => {
    menu.select(nothingSelected);
    onMenuClick(event, entry);
  };

  // Without a dependency list the handle is renewed at every render, so press sees the current
  // selection and entries.
  useImperativeHandle(keys, () => ({
    press(event) {
      const isArrow = event.key.startsWith('Arrow');
      // While nothing is selected (item below 0), only ArrowDown enters the menu. That is why
      // choose clears the selection: the next Enter is refused here and falls through to the
      // input.
      if (!entries.length || (selection.item < 0 && event.key !== 'ArrowDown')) return false;
      if (!isArrow && event.key !== 'Enter') return false;
      const chosen = event.key === 'Enter' ? chosenEntry(selection, entries) : undefined;
      if (chosen) choose(event, chosen as AIMenuItem);
      else menu.selectByKey(moveSelection(event.key, selection, entries));
      return true;
    },
  }));

  if (!entries.length) return null;
  // Relies on every group having at least one entry.
  const titles = new Map(groups.map(group => [group.entries[0].id, group.title]));
  const titleOf = (entry: AIMenuItem): ReactNode => {
    const title = titles.get(entry.id);
    return title && <div className={classes.title}>{title}</div>;
  };
  // Only history entries can be deleted. The guid is what follows the first hyphen of the id:
  // "x-12-a" gives "12-a".
  const asideOf = ({ id, type, text }: AIMenuItem): ReactNode =>
    type === AIMenuItemType.History && (
      <button
        type="button"
        className={classes.aside}
        aria-label={`✕ ${text}`}
        onClick={() => onDelete(id.slice(id.indexOf('-') + 1))}
      >
        <Icon icon={commonIcons.close} size={14} />
      </button>
    );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: leaving the list only closes its submenu.
    <div className={classes.mainMenu} onMouseLeave={() => menu.select(nothingSelected)}>
      <NestedMenu menu={menu} entries={entries} titleOf={titleOf} asideOf={asideOf} onMenuClick={choose} />
    </div>
  );
}
