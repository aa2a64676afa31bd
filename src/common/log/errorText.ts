/**
 * An error's message without what it quotes: parsers and schemas quote the text that they stumble over,
 * and that may be a note's.
 */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  return error.message.replace(/["“<{[].*$/s, '…');
}
