/** Readings that a page sets above its words stand behind them in a note. Browsers copy them without brackets. */
export function bracketReadings(root: ParentNode): void {
  for (const reading of root.querySelectorAll('ruby rt'))
    if (!reading.closest('ruby')!.querySelector('rp'))
      reading.replaceWith(...(reading.textContent ? ['(', ...reading.childNodes, ')'] : []));
}
