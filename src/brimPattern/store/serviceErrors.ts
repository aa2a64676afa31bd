/** The device is offline: the request never left. */
export class TemplateOfflineError extends Error {
  readonly fast = true;

  constructor() {
    super('Connection is offline');
  }
}

/** The service understood the request and refuses it: asking again won't help. */
export class TemplateServiceError extends Error {
  readonly persistent = true;

  constructor(
    readonly code: number,
    readonly limit: number | undefined,
    message: string,
  ) {
    super(message);
  }
}

/** The service's refusal, if the answer is one: it may come with any status. */
export function refusalIn(answer: unknown): TemplateServiceError | undefined {
  const { err, code, limit } = Object(answer);
  return err ? new TemplateServiceError(code, limit, err) : undefined;
}

/** What an answer outside 200 to 299 means. */
export function responseError(status: number, text: string): Error {
  try {
    const refusal = refusalIn(JSON.parse(text));
    if (refusal) return refusal;
  } catch {
    // No word of the service itself.
  }
  return new Error(`${status} - ${text}`);
}
