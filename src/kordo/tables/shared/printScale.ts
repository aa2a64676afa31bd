interface PrintedTable {
  dom: HTMLElement;
  /** The box that scrolls on a screen. */
  container: HTMLElement;
  table: HTMLElement;
}

/**
 * Nothing scrolls on paper: the table is made as small as the page, and its margin takes up what it gives.
 * `origin` is the edge that stays in place.
 */
export function fitToPaper(
  { dom, container, table }: PrintedTable,
  origin: 'top' | 'bottom',
  isOn: boolean,
): void {
  container.classList.toggle('printModeContainer', isOn);
  const scale = isOn ? Math.min(1, container.clientWidth / table.offsetWidth) : 1;
  const margin = origin === 'top' ? 'marginBottom' : 'marginTop';
  const own = origin === 'top' ? 0 : Number.parseFloat(getComputedStyle(dom).marginTop) || 0;
  dom.style[margin] = isOn ? `${dom.clientHeight * (scale - 1) + own * scale}px` : '';
  dom.style.transform = isOn ? `scale(${scale})` : '';
  dom.style.transformOrigin = isOn ? `left ${origin}` : '';
}
