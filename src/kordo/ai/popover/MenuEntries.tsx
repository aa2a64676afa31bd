/*
 * Draws one list of menu entries, either the main list or a submenu. It keeps no state of its own:
 * the selected index comes in as a prop, and pointing and choosing are reported with the index of
 * the entry. The same index is written to data-entry, by which entryElement finds the button in
 * the DOM again.
 */
import type { MouseEvent, ReactNode, RefObject } from 'react';
import { ThinScrollArea } from '../../../common/ui/controls/ThinScrollArea';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import classes from './menu.module.css';
import type { AIMenuItem } from './menuEntries';

/** A drawing of the page, or what the host names: a picture, or a drawing that it has put into the page. */
function ScenarioIcon({ icon, size = 18 }: { icon: IconSymbol | string; size?: number }) {
  if (typeof icon !== 'string') return <Icon icon={icon} size={size} />;
  if (icon.startsWith('data:image')) return <img src={icon} width={size} height={size} alt="" />;
  // Any other string is taken as the id of a symbol and drawn in a 24 by 24 view box, whatever the
  // size.
  return <Icon icon={{ id: icon, viewBox: '0 0 24 24' }} size={size} />;
}

/**
 * Maximum height of a submenu; the main list gets 256 instead.
 */
export const submenuHighest = 204;

export interface MenuEntriesProps {
  entries: readonly AIMenuItem[];
  /**
   * An index into entries; -1 matches none, so nothing is highlighted.
   */
  selected: number;
  list: RefObject<HTMLDivElement | null>;
  isSubmenu?: boolean;
  style?: React.CSSProperties;
  /** The pointer moves over an entry. */
  onPoint: (event: MouseEvent, index: number) => void;
  onChoose: (event: MouseEvent, index: number) => void;
  onScroll?: () => void;
  /** What stands above an entry, and beside it. */
  titleOf?: (entry: AIMenuItem) => ReactNode;
  /**
   * Rendered next to the entry's button, not inside it, because buttons can't be nested; a click
   * on it therefore doesn't choose the entry.
   */
  asideOf?: (entry: AIMenuItem) => ReactNode;
}

export function MenuEntries({
  entries,
  selected,
  list,
  isSubmenu,
  style,
  onPoint,
  onChoose,
  onScroll,
  titleOf,
  asideOf,
}: MenuEntriesProps) {
  return (
    <ThinScrollArea
      autoHeight
      autoHeightMax={isSubmenu ? submenuHighest : 256}
      ref={list}
      role="menu"
      tabIndex={-1}
      className={`${classes.list} ${isSubmenu ? classes.submenu : ''}`}
      style={style}
      onScroll={onScroll}
      // The editor and the input keep their focus.
      onMouseDown={event => event.preventDefault()}
    >
      {entries.map((entry, index) => (
        <div key={entry.id} className={classes.row}>
          {titleOf?.(entry)}
          <button
            type="button"
            role="menuitem"
            tabIndex={-1}
            data-entry={index}
            aria-haspopup={entry.submenus ? 'menu' : undefined}
            aria-expanded={entry.submenus ? index === selected : undefined}
            className={`${classes.entry} ${index === selected ? classes.selected : ''}`}
            onMouseMove={event => onPoint(event, index)}
            onClick={event => onChoose(event, index)}
          >
            {entry.icon && <ScenarioIcon icon={entry.icon} />}
            <span className={classes.text}>{entry.text}</span>
            {entry.submenus && <Icon icon={commonIcons.chevronRight} size={16} />}
          </button>
          {asideOf?.(entry)}
        </div>
      ))}
    </ThinScrollArea>
  );
}

/**
 * Both lists count from 0, so pass the element of the list that is meant. Null if that isn't
 * mounted or has no such index, such as -1.
 */
export const entryElement = (list: HTMLElement | null, index: number): HTMLElement | null =>
  list?.querySelector(`[data-entry="${index}"]`) ?? null;
