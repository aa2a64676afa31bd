/** Why the service never confirmed what a caller waits for. */
export class TemplateSyncFailure extends Error {
  readonly code?: number;
  readonly limit?: number;

  constructor(
    readonly failureFromConnectivity: boolean,
    { code, limit }: { code?: number; limit?: number },
  ) {
    super('failure');
    this.code = code;
    this.limit = limit;
  }
}
