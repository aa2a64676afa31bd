/**
 * An error's message without what it quotes. Parsers and schemas quote the text that they stumble over, which may
 * be a note's, and a request that failed its answer, in which a service may name the token that it refuses.
 */
export function errorText(error: unknown): string {
  if (!(error instanceof Error)) return typeof error;
  return error.message.replace(/["“<{[].*$/s, '…').replace(/^(\d{3} - ).*$/s, '$1…');
}

/** Chromium begins its stack with the message, which may have lines of its own and is left out here. */
const framesOf = ({ message, stack = '' }: Error) =>
  stack
    .replace(message, '')
    .split('\n')
    .filter(line => /^(?:\s+at |\S*@).*:\d+:\d+\)?$/.test(line));

/** With its kind, and where it was thrown. */
export function errorTrace(error: unknown): string {
  if (!(error instanceof Error)) return errorText(error);
  return [`${error.name}: ${errorText(error)}`, ...framesOf(error)].join('\n');
}

/** Only its kind, and where it was thrown: for errors whose whole message may be a note's text. */
export const errorPlace = (error: unknown): string =>
  error instanceof Error ? [error.name, ...framesOf(error)].join('\n') : typeof error;
