/*
 * Watches the pointer on the whole document and remembers the tipped element under it. After a
 * short rest that element becomes the `anchor`, which renders the tooltip; a layout effect then
 * measures the tooltip and places it before the browser paints.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import classes from '../../../common/ui/tooltip/tooltip.module.css';

const delay = 200;

/** Shows the `data-tip` of whatever the mouse rests on, below it. */
export function TooltipLayer() {
  const element = useRef<HTMLDivElement>(null);
  const [anchor, setAnchor] = useState<HTMLElement>();
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    let pointed: HTMLElement | null = null;
    const follow = ({ type, target, pointerType }: PointerEvent) => {
      // A press, leaving the page, or a pointer other than a mouse gives null below, which hides
      // the tooltip.
      const isResting = type === 'pointerover' && pointerType === 'mouse';
      const found = isResting ? (target as Element).closest<HTMLElement>('[data-tip]') : null;
      // Moving between the children of one tipped element neither restarts the delay nor hides the
      // tip.
      if (found === pointed) return;
      pointed = found;
      clearTimeout(timer);
      setAnchor(undefined);
      if (found) timer = setTimeout(() => setAnchor(found), delay);
    };
    const types = ['pointerover', 'pointerdown', 'pointerleave'] as const;
    for (const type of types) document.documentElement.addEventListener(type, follow);
    return () => {
      clearTimeout(timer);
      for (const type of types) document.documentElement.removeEventListener(type, follow);
    };
  }, []);
  // The tooltip's width is known only once it is rendered, so it can't be placed during the
  // render.
  useLayoutEffect(() => {
    if (!anchor || !element.current) return;
    const { left, width, bottom } = anchor.getBoundingClientRect();
    const { offsetWidth, style } = element.current;
    const centred = left + (width - offsetWidth) / 2;
    // Stays 4 pixels inside the window. An anchor at 10, 20 wide, with a tooltip of 100 gives 10 +
    // (20 - 100) / 2 = -30, so 4 is used. If the tooltip is too wide for both margins, the left
    // one wins.
    style.left = `${Math.max(4, Math.min(centred, innerWidth - offsetWidth - 4))}px`;
    style.top = `${bottom + 6}px`;
  }, [anchor]);

  // The anchor may have left the document during the delay.
  if (!anchor?.isConnected) return null;
  return (
    <div ref={element} role="tooltip" className={`rc-tooltip ${classes.tooltip}`}>
      {anchor.dataset.tip}
    </div>
  );
}
