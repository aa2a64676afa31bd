/*
 * Draws the frame of a submenu and places it beside its opener with Floating UI. Once the box is
 * laid out, the effect takes the open submenu's name from the store, looks in the toolbar for the
 * control with that data-submenu, and hands both to place. Without such a control the box isn't
 * positioned.
 */
import { computePosition, flip, offset, shift, size } from '@floating-ui/dom';
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { editorStore } from '../../../base/store/editorStore';
import classes from './submenu.module.css';

interface SubmenuBoxProps {
  container: RefObject<HTMLElement | null>;
  width?: number;
  className?: string;
  children: ReactNode;
}

const gap = 6;

/** Below the control that opened it, or above where there is more room, and inside the window. */
async function place(box: HTMLElement, opener: HTMLElement): Promise<void> {
  const fit = size({
    padding: gap,
    // The floor of 120 keeps the list usable in a low window: with 80px free the box may still be
    // 120px high.
    apply: ({ availableHeight }) => {
      box.style.maxHeight = `${Math.max(availableHeight, 120)}px`;
    },
  });
  // The order counts: flip and shift reckon with the gap that offset has added, and the height is
  // fitted last, for the side finally chosen.
  const middleware = [offset(gap), flip({ padding: gap, crossAxis: false }), shift({ padding: gap }), fit];
  const { x, y } = await computePosition(opener, box, { middleware });
  Object.assign(box.style, { left: `${x}px`, top: `${y}px` });
  box.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest' });
  // Opened from the keyboard, it is used from there.
  const focused = CSS.supports('selector(:focus-visible)') ? ':focus-visible' : ':focus';
  if (opener.matches(focused)) box.querySelector('button')?.focus();
}

/** The frame of every submenu of the toolbar. */
export function SubmenuBox({ container, width, className = '', children }: SubmenuBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const name = editorStore.getState().topMenu.expandedSubmenu;
    const openers = [...(container.current?.querySelectorAll<HTMLElement>(`[data-submenu="${name}"]`) ?? [])];
    // Passes over a matching control in an inert part of the toolbar.
    const opener = openers.find(element => !element.closest('[inert]'));
    if (box.current && opener) void place(box.current, opener);
  }, [container]);
  const style: CSSProperties = { width };
  return (
    <div ref={box} role="menu" className={`${classes.submenu} ${className}`} style={style}>
      {children}
    </div>
  );
}
