import { useEffect, useRef } from 'react';
import { currentRange, selectRange } from '../../base/range/rangePoints';

interface Lender {
  element: HTMLElement;
  range?: Range;
}

/** Takes the keyboard for the rows' panels. Once none is open, one writes on where one was, unless one is elsewhere. */
export function useLentFocus(isOpen: boolean): () => void {
  const lender = useRef<Lender | null>(null);
  useEffect(() => {
    if (isOpen) return;
    const { element, range } = lender.current ?? {};
    lender.current = null;
    if (!element?.isConnected || document.activeElement !== document.body) return;
    if (range && element.contains(range.commonAncestorContainer)) selectRange(range);
    element.focus({ preventScroll: true });
  }, [isOpen]);
  return () => {
    const element = document.activeElement;
    // From one panel to the next it is still the text's.
    if (lender.current || !(element instanceof HTMLElement) || element === document.body) return;
    lender.current = { element, range: currentRange()?.cloneRange() };
    element.blur();
  };
}
