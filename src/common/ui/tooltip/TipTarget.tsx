import { type HTMLAttributes, type ReactNode, useEffect, useRef, useState } from 'react';
import { AnchoredTooltip } from './AnchoredTooltip';
import type { TargetRect } from './placeTooltip';

export interface TipTargetProps extends HTMLAttributes<HTMLSpanElement> {
  children?: ReactNode;
  /** The tooltip's text; without it there is none. */
  tip?: string;
  horizontal?: boolean;
  hideArrow?: boolean;
  tipClassName?: string;
  container?: Element | null;
  /** Nothing shows while it is set, though the pointer rests on the target. */
  quiet?: boolean;
  /** How long the pointer has to rest, in milliseconds. */
  delay?: number;
}

function pageRect(element: Element): TargetRect {
  const { left, top, width, height } = element.getBoundingClientRect();
  const { scrollX, scrollY } = element.ownerDocument.defaultView ?? window;
  return { x: left + scrollX, y: top + scrollY, width, height };
}

/** Shows a tooltip when the pointer rests on what it holds. */
export function TipTarget({
  children,
  tip,
  horizontal,
  hideArrow,
  tipClassName,
  container,
  quiet,
  delay = 400,
  ...attributes
}: TipTargetProps) {
  const [rect, setRect] = useState<TargetRect | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hide = () => {
    clearTimeout(timer.current);
    timer.current = undefined;
    setRect(null);
  };
  useEffect(() => () => clearTimeout(timer.current), []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what it holds is the control.
    // biome-ignore lint/a11y/useKeyWithClickEvents: a click only ends the tooltip.
    <span
      {...attributes}
      onMouseEnter={event => {
        attributes.onMouseEnter?.(event);
        const target = event.currentTarget;
        if (tip && timer.current === undefined)
          timer.current = setTimeout(() => setRect(pageRect(target)), delay);
      }}
      onMouseLeave={event => {
        attributes.onMouseLeave?.(event);
        hide();
      }}
      onClick={event => {
        attributes.onClick?.(event);
        hide();
      }}
    >
      {children}
      {tip && rect && !quiet && (
        <AnchoredTooltip
          rect={rect}
          horizontal={horizontal}
          hideArrow={hideArrow}
          className={tipClassName}
          container={container}
        >
          {tip}
        </AnchoredTooltip>
      )}
    </span>
  );
}
