/**
 * An error's message without what it quotes. Parsers and schemas quote the text that they stumble over, which may
 * be a note's, and a request that failed its answer, in which a service may name the token that it refuses.
 */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  return error.message.replace(/["“<{[].*$/s, '…').replace(/^(\d{3} - ).*$/s, '$1…');
}

/** With its kind, and where it was thrown. Chromium begins its stack with the message, which is left out here. */
export function errorTrace(error: unknown): string {
  if (!(error instanceof Error)) return errorText(error);
  const frames = (error.stack ?? '').split('\n').filter(line => /^(?:\s+at |\S*@).*:\d+:\d+\)?$/.test(line));
  return [`${error.name}: ${errorText(error)}`, ...frames].join('\n');
}
