/*
 * Draws a menu entry as a button and, if it has a submenu, opens that in a popover whose entries
 * are drawn by the same component. Closing travels upwards: a submenu's entries get `closeAll`,
 * which shuts their own menu and then calls the parent's. Hover, click and ArrowRight open through
 * `setShown`, which also cancels a pending delayed close. `isByKey` remembers whether the keyboard
 * did it, since only then does the focus move into the submenu.
 */
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { ToolPopover } from './ToolPopover';
import classes from './toolbox.module.css';

/** One entry of a block's menu. */
export interface ToolMenuEntry {
  key: string;
  component: ReactNode;
  /** Its name where `component` has no text. */
  label?: string;
  className?: string;
  /** Gets what closes the menu that the entry stands in. */
  action?: (closeParent: () => void) => void;
  submenu?: readonly ToolMenuEntry[];
  /**
   * Has an effect only together with `submenu`; it also places the submenu at the side instead of
   * below.
   */
  openOnHover?: boolean;
  disabled?: boolean;
  checked?: boolean;
  /** Shown as it is, without an entry around it. */
  isBare?: boolean;
}

interface ToolMenuItemProps {
  entry: ToolMenuEntry;
  /**
   * Missing on an entry outside a menu, whose action then gets the entry's own `close`.
   */
  closeParent?: () => void;
  onOpenChange?: (isOpen: boolean) => void;
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  // React events bubble through portals to the parent component, so an outer menu would move the
  // focus as well.
  event.stopPropagation();
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not(:disabled)')];
  const at = entries.indexOf(document.activeElement as HTMLElement);
  // Wraps at both ends. With 3 entries, down from 2 gives 3 % 3 = 0, the first; up from 0 gives
  // -1, which `at` reads as the last.
  entries.at((at + step) % entries.length)?.focus();
}

export function ToolMenuItem({ entry, closeParent, onOpenChange }: ToolMenuItemProps) {
  const { component, label, className = '', action, submenu, openOnHover, disabled, checked } = entry;
  const button = useRef<HTMLButtonElement>(null);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setOpen] = useState(false);
  const isByKey = useRef(false);
  /** The pointer leaves the keys where one writes. */
  const takeKeys = (menu: HTMLElement | null) => {
    if (isByKey.current) menu?.querySelector('button')?.focus({ preventScroll: true });
    // This ref callback is new on each render and so runs again; a flag left standing would pull
    // the focus back to the first entry.
    isByKey.current = false;
  };
  const setShown = (shown: boolean) => {
    // A close that is still pending would shut the submenu the pointer has just come back to.
    clearTimeout(leaving.current);
    setOpen(shown);
    onOpenChange?.(shown);
  };
  const close = () => setShown(false);
  const closeAll = () => {
    close();
    closeParent?.();
  };
  // The way to the submenu may lead past its edge.
  const closeSoon = () => {
    leaving.current = setTimeout(close, 150);
  };
  const hover = !!openOnHover && !!submenu;
  // Stands after the hooks, which React needs called in the same order on each render.
  if (entry.isBare) return component;
  return (
    <>
      <button
        ref={button}
        type="button"
        role={closeParent ? 'menuitem' : undefined}
        disabled={disabled}
        aria-label={label}
        aria-haspopup={submenu ? 'menu' : undefined}
        aria-expanded={submenu ? isOpen : undefined}
        aria-current={checked || undefined}
        className={`${classes.menuItem} ${className} ${isOpen ? 'open' : ''}`}
        onMouseDown={event => event.preventDefault()}
        onMouseEnter={hover ? () => setShown(true) : undefined}
        onMouseLeave={hover ? closeSoon : undefined}
        onKeyDown={event => {
          if (!submenu || event.key !== 'ArrowRight') return;
          event.preventDefault();
          isByKey.current = true;
          setShown(true);
        }}
        onClick={({ detail }) => {
          // `detail` counts mouse clicks and is 0 when Enter or Space pressed the button.
          isByKey.current = !detail;
          action?.(closeParent ?? close);
          // With hover the pointer has already opened the submenu, and a toggling click would shut
          // it again.
          if (submenu) setShown(hover ? true : !isOpen);
        }}
      >
        {component}
        {hover && <Icon icon={commonIcons.chevronRight} size={14} />}
        {checked && <Icon icon={commonIcons.check} size={16} className={classes.tick} />}
      </button>
      {isOpen && submenu && button.current && (
        <ToolPopover
          anchor={button.current}
          label={label ?? button.current.textContent ?? ''}
          placement={hover ? 'right-start' : 'bottom-end'}
          onClose={close}
        >
          <div
            ref={takeKeys}
            role="menu"
            tabIndex={-1}
            className={classes.subMenuBox}
            onMouseEnter={() => clearTimeout(leaving.current)}
            onMouseLeave={hover ? closeSoon : undefined}
            onKeyDown={event => {
              if (event.key === 'ArrowLeft') {
                event.preventDefault();
                // Only this level closes; an outer menu would otherwise take the same key for
                // itself.
                event.stopPropagation();
                close();
                button.current?.focus();
              } else moveFocus(event);
            }}
          >
            {submenu.map(inner => (
              <ToolMenuItem key={inner.key} entry={inner} closeParent={closeAll} />
            ))}
          </div>
        </ToolPopover>
      )}
    </>
  );
}
