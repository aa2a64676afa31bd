import { autoUpdate, flip, offset, type Placement, shift, size, useFloating } from '@floating-ui/react';
import {
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
} from 'react';
import { fieldInUse } from '../../dom/fieldInUse';
import { isInputMethodKey } from '../../dom/inputMethod';
import { shownPart } from '../../dom/shownPart';
import type { NoteLives } from '../../note/NoteLives';
import type { OpenEdit } from '../../note/OpenEdits';
import { useOpenEdit } from '../../note/useNote';
import classes from './popover.module.css';

interface PanelNote extends Partial<OpenEdit> {
  lives: NoteLives;
}

export interface FloatingPanelProps {
  /** Its name for screen readers. */
  label: string;
  /** What it stands beside, in window coordinates. */
  anchor: () => DOMRect;
  /** The element that scrolls with the anchor. */
  context?: Element;
  placement?: Placement;
  className?: string;
  /** Selects what opens and closes the panel itself: a press on it is not one outside. */
  toggle?: string;
  /** Hears of Escape, and of a press outside, which it may keep from the page. */
  onClose: (press?: MouseEvent) => void;
  /** Hears of Escape instead, where closing saves. */
  onEscape?: () => void;
  /** What is done in it concerns the open note: it goes with that note, and when nobody may write there. */
  note?: PanelNote;
  children?: ReactNode;
}

/** Where a panel may stand. */
const whatIsSeen = () => ({ padding: 8, rootBoundary: shownPart() ?? ('viewport' as const) });

/** The panels on the page, the one that opened last at the end: Escape closes them one by one. */
const openPanels: object[] = [];

/**
 * Whether a press leaves the focus where one is writing: on a button beside the panel's field, or in a panel that has
 * only tools for the text.
 */
const leavesFocus = (panel: Element, pressed: Element | null) =>
  !!pressed && (panel.contains(fieldInUse()) || !!pressed.closest('[role=toolbar]'));

/**
 * Tab goes round in it: beyond its last control keys would go to some button of the page, or into the note's title. Safari
 * leaves buttons out, and would go there from the last field.
 */
function goRound(event: ReactKeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Tab' || event.defaultPrevented || isInputMethodKey(event.nativeEvent)) return;
  const all = event.currentTarget.querySelectorAll<HTMLElement>(':enabled, [tabindex]');
  const controls = [...all].filter(control => control.tabIndex >= 0 && control.getClientRects().length);
  if (event.shiftKey) controls.reverse();
  const at = controls.indexOf(event.target as HTMLElement);
  const next = controls[at + 1];
  // In a field the browser selects the text, too.
  if (at < 0 || next?.matches('input, textarea')) return;
  event.preventDefault();
  (next ?? controls[0]).focus();
}

/** A panel beside something on the page, that follows it and stays inside the window. */
export function FloatingPanel({
  label,
  anchor,
  context,
  placement = 'bottom-start',
  className = '',
  toggle,
  onClose,
  onEscape = onClose,
  note,
  children,
}: FloatingPanelProps) {
  const { refs, floatingStyles, update, isPositioned } = useFloating({
    placement,
    middleware: [
      offset(8),
      flip(whatIsSeen),
      // A submenu that has no room on either side lies over its menu.
      shift(() => ({ ...whatIsSeen(), crossAxis: placement.startsWith('right') })),
      size(() => ({
        ...whatIsSeen(),
        apply: ({ availableHeight, elements }) => {
          elements.floating.style.maxHeight = `${Math.max(availableHeight, 160)}px`;
        },
      })),
    ],
    whileElementsMounted: autoUpdate,
  });
  const measure = useEffectEvent(anchor);
  const close = useEffectEvent(onClose);
  const cancel = useEffectEvent(onEscape);
  useOpenEdit(note?.lives, { write: note?.write, close: note?.close ?? onClose });

  useLayoutEffect(() => {
    refs.setPositionReference({ getBoundingClientRect: () => measure(), contextElement: context });
    update();
  }, [refs, update, context]);

  // Out of the window's frame and into the page's: the place is another one if the page's parts are offset.
  useLayoutEffect(() => {
    if (isPositioned) update();
  }, [isPositioned, update]);

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // Escape also ends a composition, which is the field's own business.
      if (event.key !== 'Escape' || isInputMethodKey(event) || openPanels.at(-1) !== onKey) return;
      event.preventDefault();
      event.stopPropagation();
      cancel();
    };
    const onPress = (event: MouseEvent) => {
      const panel = refs.floating.current;
      const pressed = event.target instanceof Element ? event.target : null;
      if (panel?.contains(pressed)) {
        if (leavesFocus(panel, pressed!.closest('button'))) event.preventDefault();
      } else if (!toggle || !pressed?.closest(toggle)) close(event);
    };
    openPanels.push(onKey);
    document.addEventListener('keydown', onKey, true);
    document.addEventListener('mousedown', onPress, true);
    return () => {
      openPanels.splice(openPanels.indexOf(onKey), 1);
      document.removeEventListener('keydown', onKey, true);
      document.removeEventListener('mousedown', onPress, true);
    };
  }, [refs, toggle]);

  return (
    <div
      ref={refs.setFloating}
      role="dialog"
      aria-label={label}
      className={`${classes.panel} ${className}`}
      onKeyDown={goRound}
      // Where it lies before it has its place must not count: a field in it takes the focus at once, and a
      // browser would scroll the page there.
      style={isPositioned ? floatingStyles : { ...floatingStyles, position: 'fixed', opacity: 0 }}
    >
      {children}
    </div>
  );
}
