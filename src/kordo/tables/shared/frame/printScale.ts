interface PrintedTable {
  dom: HTMLElement;
  /** The box that scrolls on a screen. */
  container: HTMLElement;
  table: HTMLElement;
}

/** What the margins leave of a sheet, in pixels: more than a phone has, and less than a wide window. */
const paperWidth = 680;

/** Nothing scrolls on paper or in a picture: the table is as small as the page, and takes no more room. */
export function fitToPaper({ dom, container, table }: PrintedTable, isOn: boolean): void {
  container.classList.toggle('printModeContainer', isOn);
  const whole = table.offsetWidth;
  const scaleTo = (width: number) => (isOn && width < whole ? String(width / whole) : '');
  dom.style.setProperty('zoom', scaleTo(container.clientWidth));
  dom.style.setProperty('--paper-zoom', scaleTo(paperWidth));
}
