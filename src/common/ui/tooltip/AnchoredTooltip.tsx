/*
 * Draws a tooltip through a portal and places it in two passes. The first render is hidden but
 * laid out, so that a layout effect can measure it and hand its size, the target and the window to
 * `placeTooltip`. The result goes into state, and the second render shows it before the browser
 * paints.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { deepEqual } from '../../data/deepEqual';
import { placeTooltip, type TargetRect } from './placeTooltip';
import classes from './tooltip.module.css';

export interface AnchoredTooltipProps {
  /** The target, in page coordinates. */
  rect: TargetRect;
  /** Beside the target instead of above or below it. */
  horizontal?: boolean;
  hideArrow?: boolean;
  className?: string;
  /** Where it is drawn; an element of its own on the page's body when absent. */
  container?: Element | null;
  children?: ReactNode;
}

function useOwnContainer(given: Element | null | undefined): Element {
  const [own] = useState(() => (given ? null : document.createElement('div')));
  // This effect has to stand before the one that measures, as effects run in the order of their
  // hooks: outside the document the tooltip would measure 0 by 0.
  useLayoutEffect(() => {
    if (!own) return;
    document.body.append(own);
    return () => own.remove();
  }, [own]);
  return given ?? own!;
}

/** Keeps a value's identity for as long as its content stays the same. */
function useStable<T>(value: T): T {
  // Callers may build an equal rectangle on every render; the old object is returned then, and the
  // placing effect doesn't run again. Changed content is returned at once, and kept afterwards.
  const [kept, keep] = useState(value);
  const same = deepEqual(kept, value);
  useEffect(() => {
    if (!same) keep(value);
  }, [same, value]);
  return same ? kept : value;
}

export function AnchoredTooltip({
  horizontal = false,
  hideArrow,
  className = '',
  ...props
}: AnchoredTooltipProps) {
  const container = useOwnContainer(props.container);
  const rect = useStable(props.rect);
  const element = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<ReturnType<typeof placeTooltip>>();

  useLayoutEffect(() => {
    const { offsetWidth, offsetHeight, offsetParent, ownerDocument } = element.current!;
    const { innerWidth, innerHeight, scrollX, scrollY } = ownerDocument.defaultView ?? window;
    const view = { width: innerWidth, height: innerHeight, scrollX, scrollY };
    const onPage = placeTooltip(rect, { width: offsetWidth, height: offsetHeight }, view, horizontal);
    // A given container may be placed itself.
    const origin =
      offsetParent && offsetParent !== ownerDocument.body && offsetParent.getBoundingClientRect();
    // From page coordinates to those of the positioned parent: with its left edge at 100 in the
    // window and a page scrolled by 50, the origin is 150, and a tooltip due at 400 gets a left of
    // 250.
    const [x, y] = origin ? [origin.left + scrollX, origin.top + scrollY] : [0, 0];
    setPlace({ ...onPage, left: onPage.left - x, top: onPage.top - y });
  }, [rect, horizontal]);

  const arrow = [
    classes.arrowBase,
    horizontal ? classes.arrowHorizon : classes.arrow,
    place?.flipped && classes.flipped,
  ];
  return createPortal(
    <div
      ref={element}
      role="tooltip"
      className={`${classes.tooltip} ${className}`}
      style={place ? { left: place.left, top: place.top } : { visibility: 'hidden' }}
    >
      {!hideArrow && <div className={arrow.filter(Boolean).join(' ')} style={place?.arrow} />}
      {props.children}
    </div>,
    container,
  );
}
