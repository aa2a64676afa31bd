/*
 * Draws a callout's colour button and the popup of swatches that opens by hover or click.
 * CalloutColorMenu owns the open state and reports it through changeHoverMenuIsShow, while
 * ColorSelectPopup measures itself once shown and corrects its place. A swatch only runs the
 * action it was given; the new selectedId comes back from the parent.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { windowTop } from '../base/geometry/domGeometry';
import type { CalloutColor } from './calloutColors';
import classes from './calloutMenu.module.css';

interface ColorSelectPopupProps {
  show?: boolean;
  className?: string;
  children: ReactNode;
}

/** Stands above its anchor, or below it where there is no room, and never outside the page. */
export function ColorSelectPopup({ show = true, className = '', children }: ColorSelectPopupProps) {
  const element = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ below: boolean; shift: number }>();
  // A layout effect runs before the browser paints, so the popup is not seen jumping from the
  // place where it is measured.
  useLayoutEffect(() => {
    if (!show) {
      // Forgetting the place makes the next opening measure again from above the anchor with no
      // shift.
      setPlace(undefined);
      return;
    }
    const { top, left, right } = element.current!.getBoundingClientRect();
    const { clientWidth } = document.documentElement;
    // With a page 1000 wide, a left edge at -12 gives a shift of 12, and a right edge at 1010
    // gives -10; a popup that fits gets 0.
    setPlace({
      below: top < Math.max(30, windowTop()),
      shift: Math.max(0, -left) + Math.min(0, clientWidth - right),
    });
  }, [show]);
  if (!show) return null;
  const { below = false, shift = 0 } = place ?? {};
  return (
    <div
      ref={element}
      className={`${classes.popup} ${below ? classes.below : ''} ${className}`}
      style={{ transform: `translateX(calc(-50% + ${shift}px))`, opacity: place ? 1 : 0 }}
    >
      {children}
    </div>
  );
}

interface CalloutColorMenuProps {
  selectedId: string;
  subMenu: readonly (CalloutColor & { action: () => void })[];
  label: string;
  changeHoverMenuIsShow: (isShown: boolean) => void;
  enterCallout: boolean;
}

/** The colour button of a callout's menu, with all colours under the pointer. */
export function CalloutColorMenu({
  selectedId,
  subMenu,
  label,
  changeHoverMenuIsShow,
  enterCallout,
}: CalloutColorMenuProps) {
  const [isOpen, setOpen] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // A close still waiting must not run once the menu is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => {
    if (!enterCallout) setOpen(false);
  }, [enterCallout]);

  const open = () => {
    // Coming back within the 400 ms cancels the close.
    clearTimeout(timer.current);
    setOpen(true);
    changeHoverMenuIsShow(true);
  };
  const closeSoon = () => {
    timer.current = setTimeout(() => {
      setOpen(false);
      changeHoverMenuIsShow(false);
    }, 400);
  };
  // An unknown id falls back to the first colour, so subMenu must not be empty.
  const current = subMenu.find(({ id }) => id === selectedId) ?? subMenu[0];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside opens the colours by key.
    <div className={classes.menu} onMouseEnter={open} onMouseLeave={closeSoon}>
      <button
        type="button"
        className={classes.current}
        style={{ background: current.color }}
        aria-label={label}
        aria-expanded={isOpen}
        onClick={event => {
          event.stopPropagation();
          open();
        }}
      />
      <ColorSelectPopup show={isOpen}>
        {subMenu.map(({ id, color, action }) => (
          <button
            key={id}
            type="button"
            className={`${classes.swatch} ${id === selectedId ? classes.selected : ''}`}
            style={{ background: color, borderColor: color }}
            aria-label={color}
            aria-pressed={id === selectedId}
            onClick={event => {
              event.stopPropagation();
              action();
            }}
          />
        ))}
      </ColorSelectPopup>
    </div>
  );
}
