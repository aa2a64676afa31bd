/*
 * Draws one open menu and handles its keys, pointer, focus and closing. A layout effect measures
 * the element, places it and picks the first entry; the entry then takes the page's focus and
 * lends its key handler through `entryKeys`. Keys arrive at one listener on the body, which passes
 * shortcuts on to what had the focus before, or offers the key to the focused entry and then moves
 * between entries. A submenu is a further record that the host creates, and the parent knows it
 * only by id. Closing goes through `host.dismiss`, which should turn `enabled` off; the record is
 * cleaned up once the fading has ended.
 */
import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { writesText } from '../../dom/writesText';
import { lockPageScroll } from '../lockPageScroll';
import { ContextMenuItem } from './ContextMenuItem';
import { MenuColorPicker } from './MenuColorPicker';
import classes from './menu.module.css';
import { MenuHostContext, type MenuRecord, nextEntry, shownEntries } from './menuTypes';
import { type MenuPlace, placeMenu } from './placeMenu';

/** What an entry makes of a key while it has the focus; false leaves the key to the menu. */
export type EntryKeys = (event: KeyboardEvent) => boolean;

export function ContextMenu({ menu }: { menu: MenuRecord }) {
  const { id, enabled, items, parentMenu } = menu;
  const host = useContext(MenuHostContext)!;
  const element = useRef<HTMLDivElement>(null);
  const entryKeys = useRef<EntryKeys>(undefined);
  const focusedBefore = useRef<HTMLElement>(null);
  const crossing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [place, setPlace] = useState<MenuPlace>();
  const [focusedItem, setFocusedItem] = useState<number | null>(null);
  const [activeSubmenu, setActiveSubmenu] = useState<string | null>(null);

  // A submenu can dismiss itself, which leaves its id in `activeSubmenu`, so the host's record has
  // the last word.
  const hasOpenSubmenu = () => activeSubmenu !== null && host.menus[activeSubmenu]?.enabled === true;
  const closeSubmenu = () => {
    if (hasOpenSubmenu()) host.dismiss(activeSubmenu!);
    setActiveSubmenu(null);
  };
  const close = (chosen?: boolean) => {
    closeSubmenu();
    host.dismiss(id);
    menu.onClose?.(chosen);
  };
  const focusEntry = (index: number | null) => {
    clearTimeout(crossing.current);
    // Coming back to the focused entry has just cancelled the pending change, so its submenu stays
    // open.
    if (index === null || index === focusedItem) return;
    closeSubmenu();
    setFocusedItem(index);
  };
  /** On its way to the open submenu the pointer crosses other entries: one that it rests on closes that. */
  const pointAt = (index: number) => {
    if (!hasOpenSubmenu()) return focusEntry(index);
    clearTimeout(crossing.current);
    // Every further move starts the 150 ms again, so only an entry on which the pointer comes to
    // rest takes the focus.
    crossing.current = setTimeout(() => focusEntry(index), 150);
  };
  const choose = (index: number, ...values: [value?: unknown, extra?: unknown]) => {
    // A key both chooses by itself and clicks the button that has the focus.
    if (!enabled) return;
    items[index].action?.(...values);
    close(true);
    // The parent is dismissed directly, so its `onClose` isn't told; that of this menu is.
    if (parentMenu) host.dismiss(parentMenu);
  };
  const openSubmenu = (index: number, entry: Element) => {
    closeSubmenu();
    const { right, top } = entry.getBoundingClientRect();
    const { darkmodeEnabled } = menu;
    const opened = host.create({
      xPosition: right,
      yPosition: top - 10,
      items: items[index].items ?? [],
      parentMenu: id,
      darkmodeEnabled,
    });
    setActiveSubmenu(opened);
  };

  /** A shortcut is meant for what the menu stands on: copy the cells that were just selected, say. */
  const passOn = (event: KeyboardEvent) => {
    const below = focusedBefore.current;
    // The copy sent below bubbles to the body and comes back to this listener. Its target lies in
    // `below`, and without this check it would be passed on again without end.
    if (!below || below.contains(event.target as Node)) return;
    // A modifier on its own does nothing yet: the menu stays until the key that goes with it.
    if (['Control', 'Meta', 'Shift'].includes(event.key)) return;
    // The focus moves before the key's default action, so that the browser cuts or types in the
    // right element.
    below.focus({ preventScroll: true });
    close();
    event.stopImmediatePropagation();
    // A made event has no default action of its own, so the original keeps its one, unless a
    // listener of the page prevented the copy.
    if (!below.dispatchEvent(new KeyboardEvent('keydown', event))) event.preventDefault();
  };
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const isShortcut = (event.ctrlKey || event.metaKey) && !event.altKey;
    if (!parentMenu && (isShortcut || (menu.yieldsToWriting && !hasOpenSubmenu() && writesText(event)))) {
      passOn(event);
      return;
    }
    // The keys of an open menu never reach the page.
    if (!parentMenu) event.preventDefault();
    // The submenu has its own listener on the body and answers the key itself.
    if (hasOpenSubmenu()) return;
    const isHandled = handleKey(event);
    if (!isHandled) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  });
  const handleKey = (event: KeyboardEvent): boolean => {
    // In a submenu the left arrow goes back to the parent, except on a colour picker, which needs
    // it to move between swatches.
    if (
      event.key === 'Escape' ||
      (parentMenu && event.key === 'ArrowLeft' && items[focusedItem ?? -1]?.type !== 'colorpicker')
    ) {
      close();
      return true;
    }
    if (entryKeys.current?.(event)) return true;
    const isBack = event.key === 'ArrowUp' || (event.key === 'Tab' && event.shiftKey);
    if (!isBack && event.key !== 'ArrowDown' && event.key !== 'Tab') return false;
    // Without a focused entry the search starts just outside the list: forward from -1 tries index
    // 0 first, and back from 0 tries the last one.
    focusEntry(nextEntry(items, focusedItem ?? (isBack ? 0 : -1), isBack ? -1 : 1));
    return true;
  };
  const onPress = useEffectEvent((event: Event) => {
    // All menus share one container, so a press in a submenu doesn't count as elsewhere for its
    // parent.
    if (!(event.target as Element).closest('.menucontainer')) close();
  });
  /** The app can open a form beside the menu: what is typed is meant for that. */
  const onFocus = useEffectEvent((event: FocusEvent) => {
    if ((event.target as Element).matches('input, textarea')) onPress(event);
  });
  const onResize = useEffectEvent((width: number, height: number) => {
    // A phone's keyboard goes when the menu takes the focus: the window is only taller then.
    if (window.innerWidth !== width || window.innerHeight < height) close();
  });
  const cleanup = useEffectEvent(() => host.cleanup(id));

  // It runs before the browser paints, so the menu isn't seen at its provisional corner. The
  // effect also depends on the identity of `items`: a new array puts the focus back on the first
  // entry.
  useLayoutEffect(() => {
    const { offsetWidth, offsetHeight } = element.current!;
    const { innerWidth, innerHeight, scrollX, scrollY } = window;
    const measured = { width: offsetWidth, height: offsetHeight };
    const view = { width: innerWidth, height: innerHeight };
    const at = placeMenu({ x: menu.xPosition, y: menu.yPosition }, measured, view, menu.opensAbove);
    // `placeMenu` works in window coordinates, and the scroll offsets turn its result into page
    // coordinates.
    setPlace({ ...at, left: at.left + scrollX, top: at.top + scrollY });
    setFocusedItem(nextEntry(items, -1, 1));
  }, [menu.xPosition, menu.yPosition, menu.opensAbove, items]);

  useEffect(() => {
    if (!enabled) {
      const fading = element.current!.getAnimations().map(({ finished }) => finished);
      // A cancelled animation rejects its `finished` promise, hence allSettled; with no animation
      // the list is empty and the cleanup follows at once.
      Promise.allSettled(fading).then(() => cleanup());
      return;
    }
    // No entry has taken the focus yet, as that waits for the state set in the layout effect, so
    // this is still the element outside or, for a submenu, the parent's entry.
    const before = document.activeElement as HTMLElement | null;
    focusedBefore.current = before;
    // Only a menu without a parent locks the page; its submenus live under that lock.
    const unlock = parentMenu ? undefined : lockPageScroll();
    const { body } = document;
    const { innerWidth, innerHeight } = window;
    const followWindow = () => onResize(innerWidth, innerHeight);
    body.addEventListener('keydown', onKey);
    body.addEventListener('mousedown', onPress);
    body.addEventListener('focusin', onFocus);
    window.addEventListener('resize', followWindow);
    // This runs when the menu is dismissed as well as when it is unmounted, so a fading menu no
    // longer hears keys or holds the page.
    return () => {
      clearTimeout(crossing.current);
      body.removeEventListener('keydown', onKey);
      body.removeEventListener('mousedown', onPress);
      body.removeEventListener('focusin', onFocus);
      window.removeEventListener('resize', followWindow);
      unlock?.();
      // Whoever had the focus gets it back, unless it has gone elsewhere meanwhile.
      if (document.activeElement?.closest('.menucontainer') || document.activeElement === body)
        before?.focus({ preventScroll: true });
    };
  }, [enabled, parentMenu]);

  return (
    <div
      ref={element}
      role="menu"
      aria-hidden={!enabled}
      tabIndex={-1}
      className={`${classes.menu} ${enabled ? (place ? classes.active : classes.intro) : ''} ${menu.menuClassName ?? ''}`}
      style={place ?? { left: 0, top: 0 }}
      onContextMenu={event => event.preventDefault()}
      onMouseLeave={() => clearTimeout(crossing.current)}
    >
      {shownEntries(items).map(({ entry, index }) => {
        if (entry.type === 'divider') return <hr key={index} className={classes.divider} />;
        if (entry.type === 'spacer')
          return (
            <p key={index} className={classes.spacer}>
              {entry.label && host.translate(entry.label)}
            </p>
          );
        const shared = {
          entry,
          isFocused: enabled && focusedItem === index,
          keys: entryKeys,
          pointAt: () => pointAt(index),
          choose: (value?: unknown, ...extra: [unknown?]) => choose(index, value, ...extra),
        };
        if (entry.type === 'colorpicker')
          return <MenuColorPicker key={index} {...shared} isDark={menu.darkmodeEnabled === true} />;
        return (
          <ContextMenuItem
            key={index}
            {...shared}
            className={menu.menuItemClassName}
            style={menu.menuItemStyle}
            focus={() => focusEntry(index)}
            isOpen={focusedItem === index && hasOpenSubmenu()}
            open={target => openSubmenu(index, target)}
          />
        );
      })}
    </div>
  );
}
