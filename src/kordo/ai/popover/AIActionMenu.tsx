/*
 * Opens a menu beside an anchor element and closes it on Escape or on a click elsewhere. While an
 * anchor is given, the inner component is mounted: it measures itself, takes its place, and
 * listens to keys and clicks on the whole document. Keys and pointer share one selection, kept by
 * the menu hook, and a chosen entry goes to the caller, who decides whether the menu closes.
 */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { shownBottom } from '../../../common/dom/shownPart';
import classes from './menu.module.css';
import type { AIMenuItem } from './menuEntries';
import { chosenEntry, moveSelection, nothingSelected } from './menuSelection';
import { NestedMenu } from './NestedMenu';
import { submenuLeft } from './placeSubmenu';
import { useMenu } from './useMenu';

export interface AIActionMenuProps {
  anchorEl: HTMLElement | null;
  menuList: readonly AIMenuItem[];
  /** With Enter nothing may be selected: then the entry is empty. */
  onMenuClick: (event: Event, entry: Partial<AIMenuItem>) => void;
  onClose: () => void;
}

const roomBelow = 150;
const margin = 8;
const usedKeys = ['Enter', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Escape'];

/** A menu at a button, with one level of submenus. */
export function AIActionMenu(props: AIActionMenuProps) {
  return props.anchorEl && <OpenMenu {...props} anchorEl={props.anchorEl} />;
}

function OpenMenu({
  anchorEl,
  menuList,
  onMenuClick,
  onClose,
}: AIActionMenuProps & { anchorEl: HTMLElement }) {
  const menu = useMenu(menuList, submenuLeft);
  const { selection } = menu;
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();

  // Runs before the browser paints, while the menu is still hidden but already has a size to
  // measure. With the anchor at 900, a menu 200 wide and a window of 1000, the overflow is 900 +
  // 200 + 8 - 1000 = 108, so the menu moves 108 to the left. With 150 or less below the anchor it
  // goes above it.
  useLayoutEffect(() => {
    const { offsetLeft, offsetTop, offsetHeight } = anchorEl;
    const fits = shownBottom() - anchorEl.getBoundingClientRect().bottom > roomBelow;
    const overflow =
      anchorEl.getBoundingClientRect().left + (box.current?.offsetWidth ?? 0) + margin - window.innerWidth;
    setPlace({
      left: offsetLeft - Math.max(0, overflow),
      top: offsetTop + (fits ? offsetHeight : -(box.current?.offsetHeight ?? 0)),
    });
  }, [anchorEl]);

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // An empty list leaves every key alone, Escape included, and so do keys that belong to an
    // input method.
    if (!menuList.length || isInputMethodKey(event)) return;
    if (usedKeys.includes(event.key)) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (event.key === 'Escape') {
      onClose();
      return;
    }
    const chosen = event.key === 'Enter' ? chosenEntry(selection, menuList) : undefined;
    if (chosen) onMenuClick(event, chosen);
    else menu.selectByKey(moveSelection(event.key, selection, menuList));
  });
  // A click on the anchor does not count as outside, which leaves its effect to the anchor's own
  // handler.
  const onPress = useEffectEvent(({ target }: MouseEvent) => {
    if (!box.current?.contains(target as Node) && !anchorEl.contains(target as Node)) onClose();
  });

  // The listeners are added once, and the effect events let them see the latest props and
  // selection. They use the capture phase, so the menu gets a key before the focused element does
  // and can keep it from there.
  useEffect(() => {
    const key = (event: KeyboardEvent) => onKey(event);
    const press = (event: MouseEvent) => onPress(event);
    document.addEventListener('keydown', key, true);
    document.addEventListener('click', press, true);
    return () => {
      document.removeEventListener('keydown', key, true);
      document.removeEventListener('click', press, true);
    };
  }, []);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: leaving the list only closes its submenu.
    <div
      ref={box}
      className={classes.menu}
      style={place ?? { visibility: 'hidden' }}
      onMouseLeave={() => menu.select(nothingSelected)}
    >
      <NestedMenu menu={menu} entries={menuList} onMenuClick={onMenuClick} />
    </div>
  );
}
