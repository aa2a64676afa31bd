import { type CSSProperties, useEffect, useState } from 'react';
import { deepEqual } from '../../../../common/data/deepEqual';
import { shownPart } from '../../../../common/dom/shownPart';
import { parentWindow } from '../../page/domNodes';

/** How far the part that is seen is from the window's edges. */
function shownEdges(): { top: number; bottom: number } | undefined {
  const part = shownPart();
  return part && { top: part.top, bottom: window.innerHeight - part.bottom };
}

/** In a frame that is higher than the window, what stands beside the text keeps to the part that is seen. */
export function useShownEdges(): ReturnType<typeof shownEdges> {
  const [edges, setEdges] = useState(shownEdges);
  useEffect(() => {
    const stop = new AbortController();
    const follow = () =>
      setEdges(before => {
        const now = shownEdges();
        return deepEqual(before, now) ? before : now;
      });
    for (const type of ['scroll', 'resize'])
      parentWindow()?.addEventListener(type, follow, { capture: true, signal: stop.signal });
    return () => stop.abort();
  }, []);
  return edges;
}

/** Where a panel that stands over the page or beside the text begins and ends: below the toolbar. */
export function usePanelEdges(): { top: string; bottom: number } {
  const { top = 0, bottom = 0 } = useShownEdges() ?? {};
  return { top: `max(${document.body.style.paddingTop || '0px'}, ${top}px)`, bottom };
}

/** The place of a layer that holds a sheet; undefined where that is the whole window. */
export function useShownPart(): CSSProperties | undefined {
  const edges = useShownEdges();
  // What is transformed holds the fixed elements in it.
  return (
    edges && {
      ...{ position: 'fixed', inset: `${edges.top}px 0 ${edges.bottom}px` },
      ...{ zIndex: 'var(--layer-dialog)', transform: 'translateZ(0)' },
    }
  );
}
