/** The name without one leading prefix under which the host may send it. */
export function normalizeCommandName(name: string): string {
  // Some ninety names are looked up whenever the caret moves.
  return name.includes('.') ? name.replace(/^(?:rte|content|richlinks)\./, '') : name;
}
