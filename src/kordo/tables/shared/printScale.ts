interface PrintedTable {
  dom: HTMLElement;
  /** The box that scrolls on a screen. */
  container: HTMLElement;
  table: HTMLElement;
}

/** Nothing scrolls on paper: the table is as small as the page, and takes no more room. */
export function fitToPaper({ dom, container, table }: PrintedTable, isOn: boolean): void {
  container.classList.toggle('printModeContainer', isOn);
  const scale = container.clientWidth / table.offsetWidth;
  dom.style.setProperty('zoom', isOn && scale < 1 ? String(scale) : '');
}
