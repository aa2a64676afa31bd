/*
 * Turns the menus in the gallery's state into the records that `MenuContainer` draws, and hands
 * its dismissals back to the state. A button's place is measured once, at the conversion, and
 * isn't followed afterwards; that is why open menus are dismissed as soon as the user scrolls.
 */
import { useEffect, useMemo } from 'react';
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import { cleanupMenu, dismissMenu } from '../../gallery/galleryActions';
import { type GalleryMenu, useGalleryState } from '../../gallery/galleryState';

function asRecord({ id, enabled, items, anchorElement }: GalleryMenu) {
  // Measured from the window's corner; a menu without an anchor lands at 0, 0.
  const { left = 0, top = 0 } = anchorElement?.getBoundingClientRect() ?? {};
  return {
    ...{ id, enabled, xPosition: left, yPosition: top, opensAbove: true },
    items: items.map(({ label, action }) => ({ type: 'item', label, action: () => action() })),
  };
}

/** The ways to use a template, next to the button that lists them. */
export function ContextMenus() {
  const menus = useGalleryState(({ menu }) => menu.menus);
  // Converted only when the menus change, so other renders don't measure the buttons again.
  const records = useMemo(
    () => Object.fromEntries(Object.values(menus).map(menu => [menu.id, asRecord(menu)])),
    [menus],
  );
  useEffect(() => {
    const open = Object.values(menus).filter(({ enabled }) => enabled);
    if (open.length === 0) return;
    const close = () => {
      for (const { id } of open) dismissMenu(id);
    };
    // The button moves when the page scrolls.
    const listening = new AbortController();
    // Passive, as `close` never cancels the scrolling and the browser needn't wait for it. The one
    // signal removes both listeners.
    for (const type of ['wheel', 'touchmove'])
      window.addEventListener(type, close, { passive: true, signal: listening.signal });
    return () => listening.abort();
  }, [menus]);
  return (
    <MenuContainer
      menus={records}
      create={() => ''}
      dismiss={dismissMenu}
      cleanup={cleanupMenu}
      translate={label => label}
    />
  );
}
