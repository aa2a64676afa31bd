/**
 * An error's message without what it quotes: parsers and schemas quote the text that they stumble over,
 * and that may be a note's.
 */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  return error.message.replace(/["“<{[].*$/s, '…');
}

/** Where it was thrown, too. Chromium begins its stack with the message, which is left out here. */
export function errorTrace(error: unknown): string {
  const lines = error instanceof Error ? (error.stack ?? '').split('\n') : [];
  return [errorText(error), ...lines.filter(line => /^(?:\s+at |\S*@).*:\d+:\d+\)?$/.test(line))].join('\n');
}
