/** The name without one leading prefix under which the host may send it. */
export function normalizeCommandName(name: string): string {
  return name.replace(/^(?:rte|content|richlinks)\./, '');
}
