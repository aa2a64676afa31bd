/** A field loses the focus with its window, too, but has it again when the person comes back and writes on. */
export const isWindowLeft = ({ target }: { target: EventTarget | null }): boolean =>
  target === document.activeElement;
