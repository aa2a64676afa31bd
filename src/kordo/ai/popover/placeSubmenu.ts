const assumedHeight = 210;
const gap = 4;

export interface SubmenuPlace {
  top: number;
  left: number;
}

/** Beside its entry, centred on it, and inside the height of the list. */
export function submenuTop(entry: HTMLElement, list: HTMLElement, submenuHeight: number): number {
  const height = submenuHeight || assumedHeight;
  let top = entry.offsetTop - list.scrollTop + entry.offsetHeight / 2 - height / 2;
  if (top + height > list.clientHeight) top = list.clientHeight - height + gap;
  return top < 0 ? gap : top;
}

const submenuWidth = 150;

/** As far to the right as the window has room for a submenu. */
export const rightmostLeft = (entry: HTMLElement): number =>
  entry.offsetLeft + window.innerWidth - entry.getBoundingClientRect().left - submenuWidth;

/** To the right of the entry, or to its left where the window ends, or over its end where neither has room. */
export function submenuLeft(entry: HTMLElement): number {
  const left = entry.offsetLeft + entry.offsetWidth;
  const before = entry.getBoundingClientRect().left;
  if (left + submenuWidth <= window.innerWidth - before) return left;
  return before < submenuWidth ? Math.min(left, rightmostLeft(entry)) : entry.offsetLeft - submenuWidth;
}

/** Keeps the selected entry near the middle of its list, a step at a time. */
export function scrollToSelection(list: HTMLElement, entry: HTMLElement): void {
  const distance = entry.offsetTop + entry.offsetHeight - (list.scrollTop + list.clientHeight / 2);
  list.scrollTop += Math.sign(distance) * entry.offsetHeight;
}
