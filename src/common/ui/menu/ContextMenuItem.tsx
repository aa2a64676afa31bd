/*
 * Draws a menu entry as a button and runs or opens it by key, click or hovering.
 * `useFocusedEntry`, which the colour picker uses too, moves the page's focus to the focused entry
 * and puts its handler where the menu looks for it. Keys and clicks meet in `activate`, while a
 * pointer that rests on a submenu's entry opens it by a timer.
 */
import { type CSSProperties, type RefObject, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { commonIcons } from '../icons/commonIcons';
import { Icon } from '../icons/Icon';
import type { EntryKeys } from './ContextMenu';
import classes from './menu.module.css';
import { type MenuEntry, MenuHostContext } from './menuTypes';

export interface EntryProps {
  entry: MenuEntry;
  isFocused: boolean;
  /** The focused entry puts its handler here. */
  keys: RefObject<EntryKeys | undefined>;
  /** The pointer moves over it. */
  pointAt: () => void;
  choose: (value?: unknown, extra?: unknown) => void;
}

interface ItemProps extends EntryProps {
  className?: string;
  style?: CSSProperties;
  focus: () => void;
  /** Its submenu is open. */
  isOpen: boolean;
  open: (entry: Element) => void;
}

/** The focused entry answers the menu's keys and has the page's focus. */
export function useFocusedEntry(
  { isFocused, keys }: Pick<EntryProps, 'isFocused' | 'keys'>,
  element: RefObject<HTMLElement | null>,
  handler: EntryKeys,
): void {
  // The handler registered below stays the same while the entry is focused, yet calls the one from
  // the latest render.
  const onKey = useEffectEvent(handler);
  useEffect(() => {
    if (!isFocused) return;
    element.current?.focus({ preventScroll: true });
    element.current?.scrollIntoView({ block: 'nearest' });
    const own: EntryKeys = event => onKey(event);
    keys.current = own;
    return () => {
      // Another entry may have registered meanwhile, so an entry takes away only its own handler.
      if (keys.current === own) keys.current = undefined;
    };
  }, [isFocused, keys, element]);
}

export function ContextMenuItem({
  entry,
  isFocused,
  keys,
  pointAt,
  focus,
  choose,
  isOpen,
  open,
  className = '',
  style,
}: ItemProps) {
  const { translate } = useContext(MenuHostContext)!;
  const element = useRef<HTMLButtonElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hasSubmenu = entry.type === 'submenu';
  // False still makes a tickable entry, with an empty place for the tick; only a value that isn't
  // a boolean gives a plain one.
  const isTicked = typeof entry.value === 'boolean' ? entry.value : undefined;
  const activate = () => {
    // A hover timer that is still running would otherwise open the submenu a second time after the
    // click or key.
    clearTimeout(timer.current);
    if (hasSubmenu) {
      if (!isOpen) open(element.current!);
    } else choose();
  };
  useFocusedEntry({ isFocused, keys }, element, event => {
    // Any other key returns false and is left to the menu, including the right arrow on an entry
    // without a submenu.
    const isActivation =
      event.key === 'Enter' || event.key === ' ' || (event.key === 'ArrowRight' && hasSubmenu);
    if (isActivation) activate();
    return isActivation;
  });
  useEffect(() => () => clearTimeout(timer.current), []);

  return (
    <button
      ref={element}
      type="button"
      tabIndex={-1}
      {...(isTicked === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemcheckbox', 'aria-checked': isTicked })}
      aria-disabled={entry.inactive}
      aria-haspopup={hasSubmenu ? 'menu' : undefined}
      aria-expanded={hasSubmenu ? isOpen : undefined}
      className={`${classes.item} ${isFocused ? classes.focused : ''} ${className}`}
      style={style}
      // A menu that a key opens may come up under a pointer that rests, and its keys are for what they have chosen.
      onMouseMove={() => {
        pointAt();
        clearTimeout(timer.current);
        // Each move restarts the 200 ms, so crossing the entry quickly opens nothing.
        if (hasSubmenu && !isOpen) timer.current = setTimeout(() => open(element.current!), 200);
      }}
      onMouseLeave={() => clearTimeout(timer.current)}
      onClick={() => {
        // The focus comes first, because moving it closes the submenu of the entry that had it
        // before.
        focus();
        activate();
      }}
    >
      {isTicked !== undefined && (
        <span className={classes.tick}>{isTicked && <Icon icon={commonIcons.check} size={16} />}</span>
      )}
      {entry.icon && <Icon icon={entry.icon} size={18} />}
      <span className={classes.label} style={entry.style}>
        {entry.label && translate(entry.label, entry.replacements)}
      </span>
      {hasSubmenu && <Icon icon={commonIcons.chevronRight} size={14} />}
    </button>
  );
}
