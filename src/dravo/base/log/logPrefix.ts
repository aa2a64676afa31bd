/** What stands before every line of the page's logs. */
export const logPrefix = (seconds: number, loggerName: string, loud?: string): string =>
  ` [${`${seconds}s`.padStart(8)}]${loud ? `[${loud}]` : ''} [${loggerName}]`;
