/*
 * Shows suggestions in a portal at the end of the body, placed below or above a given box, between
 * an optional header and footer. The keys are caught on the document, so the highlight moves while
 * the keyboard stays in a text box. Those listeners are tied once and read the latest props and
 * highlight through a ref. Choosing and closing are only reported: the menu stays until its parent
 * stops rendering it.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { Avatar } from '../../base/components/Avatar';
import type { Box, Suggestion } from '../../base/tasks/TasksState';
import { TaskIcon } from './TaskIcon';
import classes from './tasks.module.css';

interface SuggestionMenuProps {
  items: Suggestion[];
  /** What it belongs to, in the window. */
  rect: Box;
  header?: ReactNode;
  footer?: ReactNode;
  autoFocus?: boolean;
  onSelect(item: Suggestion): void;
  onClose(): void;
}

const listHeight = 196;
const margin = 4;

/**
 * Room for a full list is asked for, however short the present one is. In a window 800 high, a box
 * ending at 520 leaves 274, which is at least 200, so the menu goes below; one ending at 620
 * leaves 174, so it goes above, 10 over the box.
 */
function place(rect: Box, menu: HTMLElement) {
  const bottom = rect.y + rect.height;
  const fitsBelow = window.innerHeight - bottom - 6 >= listHeight + margin;
  return {
    left: Math.round(Math.min(rect.x, window.innerWidth - menu.offsetWidth - margin)),
    top: Math.round(fitsBelow ? bottom : rect.y - menu.offsetHeight - 10),
  };
}

/**
 * The target can be the document, which has no matches method.
 */
const isTextBox = (target: EventTarget | null) => (target as Element | null)?.matches?.('input, textarea');

/** People to choose from, with the keys while a text is typed above them. */
export function SuggestionMenu(props: SuggestionMenuProps) {
  const { items, rect, header, footer, autoFocus } = props;
  // Made by an initializer, so the same div serves for the whole life of the menu.
  const [container] = useState(() => document.createElement('div'));
  const [position, setPosition] = useState({ left: 0, top: 0 });
  const [highlighted, setHighlighted] = useState(0);
  const menu = useRef<HTMLDivElement>(null);
  const current = useRef({ ...props, highlighted });
  // Results may shrink under the highlight: 4 with two items left becomes 1, and with none 0.
  const at = Math.min(highlighted, Math.max(items.length - 1, 0));
  current.current = { ...props, highlighted: at };

  // Must stand before the placing effect: effects run in order, and a menu outside the document
  // measures 0.
  useLayoutEffect(() => {
    document.body.append(container);
    return () => container.remove();
  }, [container]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: above its target, it stands on its lower edge
  useLayoutEffect(() => setPosition(place(rect, menu.current!)), [rect, items.length]);

  useEffect(() => {
    if (autoFocus) (menu.current!.querySelector<HTMLElement>('input') ?? menu.current!).focus();
  }, [autoFocus]);

  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (isInputMethodKey(event)) return;
      const { highlighted: chosen, ...now } = current.current;
      const move = (step: number) =>
        setHighlighted(Math.max(0, Math.min(chosen + step, now.items.length - 1)));
      const keys: Record<string, () => void> = {
        Escape: now.onClose,
        // With no items Enter chooses nothing, yet it is still kept from the text box.
        Enter: () => now.items[chosen] && now.onSelect(now.items[chosen]),
        ArrowUp: () => move(-1),
        ArrowDown: () => move(1),
        Tab: () => move(event.shiftKey ? -1 : 1),
      };
      // Other keys pass on, so typing in the box works as usual.
      if (!Object.hasOwn(keys, event.key)) return;
      event.preventDefault();
      // Stopped while still capturing, so neither the box nor the document's bubbling listeners,
      // such as the overlay's, see the key.
      event.stopPropagation();
      keys[event.key]();
    };
    const pressOutside = ({ target }: MouseEvent) => {
      if (!menu.current?.contains(target as Node)) current.current.onClose();
    };
    // Capturing lets these run before the handlers of the element itself, even if those stop the
    // event.
    document.addEventListener('keydown', press, true);
    document.addEventListener('mousedown', pressOutside, true);
    return () => {
      document.removeEventListener('keydown', press, true);
      document.removeEventListener('mousedown', pressOutside, true);
    };
  }, []);

  return createPortal(
    <div
      ref={menu}
      className={classes.menu}
      style={position}
      tabIndex={-1}
      role="dialog"
      onMouseDown={event => {
        // React passes events of a portal on to its parents in the component tree, which would
        // take the press for one of their own.
        event.stopPropagation();
        // Pressing an item must not take the keyboard from the box; the box itself needs the
        // default to set its caret.
        if (!isTextBox(event.target)) event.preventDefault();
      }}
    >
      {header}
      {items.length > 0 && (
        <div className={classes.items} role="listbox">
          {items.map((item, index) => (
            <button
              type="button"
              role="option"
              aria-selected={index === at}
              key={item.id}
              className={classes.item}
              onClick={() => props.onSelect(item)}
            >
              {item.photoUrl ? <Avatar photoUrl={item.photoUrl} /> : <TaskIcon shape="person" />}
              <span>
                {item.title}
                {item.subtitle && <small>{item.subtitle}</small>}
              </span>
            </button>
          ))}
        </div>
      )}
      {footer}
    </div>,
    container,
  );
}
