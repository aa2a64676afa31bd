import { useEffect, useEffectEvent } from 'react';

const layers: (() => void)[] = [];

function closeTopmost(event: KeyboardEvent): void {
  if (event.key === 'Escape') layers.at(-1)?.();
}

/** Escape closes what was opened last, and the focus goes back to where it was then. */
export function useEscape(isOpen: boolean, onClose: () => void): void {
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (!isOpen) return;
    const layer = () => close();
    const opener = document.activeElement as HTMLElement | null;
    layers.push(layer);
    window.addEventListener('keydown', closeTopmost);
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      opener?.focus({ preventScroll: true });
    };
  }, [isOpen]);
}
