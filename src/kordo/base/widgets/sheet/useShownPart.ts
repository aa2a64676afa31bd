import { type CSSProperties, useEffect, useState } from 'react';
import { shownPart } from '../../../../common/dom/shownPart';
import { parentWindow } from '../../page/domNodes';

/** In a frame that is higher than the window, a sheet stands in the part that is seen. */
function insetOfShownPart(): string {
  const part = shownPart();
  return part ? `${part.top}px 0 ${window.innerHeight - part.bottom}px` : '';
}

/** The place of a layer that holds a sheet; undefined where that is the whole window. */
export function useShownPart(): CSSProperties | undefined {
  const [inset, setInset] = useState(insetOfShownPart);
  useEffect(() => {
    const stop = new AbortController();
    for (const type of ['scroll', 'resize'])
      parentWindow()?.addEventListener(type, () => setInset(insetOfShownPart()), {
        capture: true,
        signal: stop.signal,
      });
    return () => stop.abort();
  }, []);
  // What is transformed holds the fixed elements in it.
  return inset
    ? { position: 'fixed', inset, zIndex: 'var(--layer-dialog)', transform: 'translateZ(0)' }
    : undefined;
}
