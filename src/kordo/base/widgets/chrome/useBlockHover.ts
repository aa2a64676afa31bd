import { useEffect, useState } from 'react';

/** Whether the pointer is over a block, or holds it: its handles and menus are only made when it comes. */
export function useBlockHover(element: HTMLElement): boolean {
  const [isHovered, setHovered] = useState(false);
  const [isHeld, setHeld] = useState(false);
  useEffect(() => {
    const enter = () => setHovered(true);
    const leave = () => setHovered(false);
    // Who pulls a handle quickly is past the block before the browser begins to drag.
    const hold = () => {
      const end = new AbortController();
      const letGo = () => {
        end.abort();
        setHeld(false);
      };
      for (const name of ['mouseup', 'dragend'])
        document.addEventListener(name, letGo, { capture: true, signal: end.signal });
      setHeld(true);
    };
    element.addEventListener('mouseenter', enter);
    element.addEventListener('mouseleave', leave);
    element.addEventListener('mousedown', hold, true);
    return () => {
      element.removeEventListener('mouseenter', enter);
      element.removeEventListener('mouseleave', leave);
      element.removeEventListener('mousedown', hold, true);
    };
  }, [element]);
  return isHovered || isHeld;
}
