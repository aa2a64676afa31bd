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
function place(box: HTMLElement, opener: HTMLElement): void {
  const anchor = opener.getBoundingClientRect();
  const origin = (box.offsetParent ?? document.body).getBoundingClientRect();
  const { clientWidth, clientHeight } = box.ownerDocument.documentElement;
  const below = clientHeight - anchor.bottom - gap;
  const above = anchor.top - gap;
  const opensUp = box.scrollHeight > below && above > below;
  box.style.maxHeight = `${Math.max(opensUp ? above : below, 120) - gap}px`;
  const left = anchor.left + anchor.width / 2 - box.offsetWidth / 2;
  const inside = Math.max(gap, Math.min(left, clientWidth - box.offsetWidth - gap));
  const top = opensUp ? anchor.top - gap - box.offsetHeight : anchor.bottom + gap;
  Object.assign(box.style, { left: `${inside - origin.left}px`, top: `${top - origin.top}px` });
}

/** The frame of every submenu of the toolbar. */
export function SubmenuBox({ container, width, className = '', children }: SubmenuBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const name = editorStore.getState().topMenu.expandedSubmenu;
    const openers = [...(container.current?.querySelectorAll<HTMLElement>(`[data-submenu="${name}"]`) ?? [])];
    const opener = openers.find(element => !element.closest('[inert]'));
    if (!box.current || !opener) return;
    place(box.current, opener);
    box.current.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest' });
    // Opened from the keyboard, it is used from there.
    if (opener.matches(':focus-visible')) box.current.querySelector('button')?.focus();
  }, [container]);
  const style: CSSProperties = { width };
  return (
    <div ref={box} role="menu" className={`${classes.submenu} ${className}`} style={style}>
      {children}
    </div>
  );
}
