import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Icon } from '../icons/Icon';
import type { IconSymbol } from '../icons/iconSprite';
import { TipTarget } from '../tooltip/TipTarget';
import classes from './popover.module.css';

export interface PopoverAction {
  id?: string;
  icon?: IconSymbol | ReactNode;
  /** Shown as a tooltip, and read out. */
  label?: string;
  /** The label stands beside the icon, which wouldn't say enough. */
  showsLabel?: boolean;
  enabled?: boolean;
  /** Gets where the pointer was, in window coordinates. */
  action?: (value: undefined, at: { x: number; y: number }) => void;
}

export interface ElementPopoverProps {
  /** The element that it floats above; without one it is hidden. */
  target: Element | null | undefined;
  actions: readonly PopoverAction[];
  className?: string;
  /** Where the element is in the window, if the browser tells something else. */
  rectOf?: (target: Element) => DOMRect;
}

const margin = 4;
const isSymbol = (icon: unknown): icon is IconSymbol =>
  typeof icon === 'object' && icon !== null && 'viewBox' in icon && 'id' in icon;

const ownRect = (target: Element) => target.getBoundingClientRect();

function placeAbove({ left, top, width }: DOMRect, popover: HTMLElement): { left: number; top: number } {
  const page = document.scrollingElement ?? document.body;
  const { offsetWidth, offsetHeight } = popover;
  const x = left + width / 2 - offsetWidth / 2 + page.scrollLeft;
  const y = top - offsetHeight - 2 + page.scrollTop;
  return {
    left: Math.max(Math.min(x, page.scrollWidth - margin - offsetWidth), margin),
    top: Math.max(Math.min(y, page.scrollHeight - margin - offsetHeight), margin),
  };
}

/** A row of icon buttons above an element of the note, which it follows when that changes its size or place. */
export function ElementPopover({ target, actions, className = '', rectOf = ownRect }: ElementPopoverProps) {
  const element = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ left: number; top: number }>();
  const follow = useEffectEvent(() => {
    if (!target?.isConnected || !element.current) return;
    const next = placeAbove(rectOf(target), element.current);
    setPlace(last => (last?.left === next.left && last.top === next.top ? last : next));
  });
  const shown = actions.filter(({ enabled }) => enabled !== false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other actions can make it wider.
  useLayoutEffect(() => {
    if (!target) {
      setPlace(undefined);
      return;
    }
    follow();
    const sizes = new ResizeObserver(() => follow());
    sizes.observe(target);
    // What grows above it moves it.
    for (let around = target.parentElement; around; around = around.parentElement) sizes.observe(around);
    // So do new lines above it, also in a note that doesn't fill its window.
    const content = new MutationObserver(() => follow());
    content.observe(document.body, { childList: true, subtree: true, characterData: true });
    window.addEventListener('resize', follow);
    return () => {
      sizes.disconnect();
      content.disconnect();
      window.removeEventListener('resize', follow);
    };
  }, [target, shown.length]);

  if (!target || shown.length === 0) return null;
  return (
    <div
      ref={element}
      role="toolbar"
      className={`${classes.popover} ${className}`}
      style={place ?? { visibility: 'hidden' }}
      onContextMenu={event => event.preventDefault()}
    >
      {shown.map((action, index) => (
        <TipTarget key={action.id ?? index} tip={action.showsLabel ? undefined : action.label}>
          <button
            type="button"
            className={classes.action}
            aria-label={action.label}
            // The note keeps its focus and selection.
            onMouseDown={event => event.preventDefault()}
            onClick={({ clientX, clientY }) => action.action?.(undefined, { x: clientX, y: clientY })}
          >
            {isSymbol(action.icon) ? <Icon icon={action.icon} /> : (action.icon as ReactNode)}
            {(!action.icon || action.showsLabel) && action.label}
          </button>
        </TipTarget>
      ))}
    </div>
  );
}
