import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { cleanupMenu } from '../../base/galleryActions';
import { type GalleryMenu, useGalleryState } from '../../base/galleryState';
import { classNames } from '../controls/classNames';
import { useEscape } from '../controls/useEscape';
import classes from './layers.module.css';

const edge = 4;

/** From the anchor on where there is room, else up to it. */
const place = (start: number, size: number, room: number) =>
  start + size + edge > room ? Math.max(start - size, edge) : start;

function ContextMenu({ id, items, enabled, anchorElement }: GalleryMenu) {
  const element = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState({ left: -999, top: -999 });
  const [active, setActive] = useState(0);
  useEscape(true, () => cleanupMenu(id));
  useLayoutEffect(() => {
    const { offsetWidth, offsetHeight } = element.current!;
    const { left = 0, top = 0 } = anchorElement?.getBoundingClientRect() ?? {};
    setPosition({ left: place(left, offsetWidth, innerWidth), top: place(top, offsetHeight, innerHeight) });
  }, [anchorElement]);
  useEffect(() => {
    element.current?.querySelectorAll('button')[active]?.focus({ preventScroll: true });
  }, [active]);
  useEffect(() => {
    const close = () => cleanupMenu(id);
    // Its anchor moves when the page scrolls.
    const types = ['click', 'wheel', 'touchmove'];
    const timer = setTimeout(() => {
      for (const type of types) document.body.addEventListener(type, close, true);
    });
    return () => {
      clearTimeout(timer);
      for (const type of types) document.body.removeEventListener(type, close, true);
    };
  }, [id]);

  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1, Tab: event.shiftKey ? -1 : 1 }[event.key];
    if (step) setActive((active + step + items.length) % items.length);
    else if (event.key === 'Enter' || event.key === ' ') {
      items[active].action(event);
      cleanupMenu(id);
    } else return;
    event.preventDefault();
  };
  return (
    <div
      ref={element}
      role="menu"
      className={classNames(classes.menu, enabled && classes.active)}
      style={position}
      onKeyDown={onKeyDown}
    >
      {items.map((item, index) => (
        <button
          key={item.id}
          type="button"
          role="menuitem"
          className={classNames(index === active && classes.active)}
          onMouseEnter={() => setActive(index)}
          onMouseDown={event => {
            event.stopPropagation();
            if (event.button === 0) item.action(event);
          }}
        >
          {item.label}
        </button>
      ))}
    </div>
  );
}

export function ContextMenus() {
  const menus = useGalleryState(({ menu }) => menu.menus);
  return Object.values(menus).map(menu => <ContextMenu key={menu.id} {...menu} />);
}
