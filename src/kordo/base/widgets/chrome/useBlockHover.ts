import { useEffect, useState } from 'react';

/** Whether the pointer is over a block: its handles and menus are only made when it comes. */
export function useBlockHover(element: HTMLElement): boolean {
  const [isHovered, setHovered] = useState(false);
  useEffect(() => {
    const enter = () => setHovered(true);
    const leave = () => setHovered(false);
    element.addEventListener('mouseenter', enter);
    element.addEventListener('mouseleave', leave);
    return () => {
      element.removeEventListener('mouseenter', enter);
      element.removeEventListener('mouseleave', leave);
    };
  }, [element]);
  return isHovered;
}
