/** What `withTimeout` rejects with. */
export interface TimeoutFailure {
  status: false;
  error: { timeout: true; errorMsg: string };
}

/** As `promise`, unless that takes longer. */
export function withTimeout<Value>(milliseconds: number, promise: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const failure: TimeoutFailure = {
      status: false,
      error: { timeout: true, errorMsg: '应用模板超时，请稍候再试' },
    };
    const timer = setTimeout(() => reject(failure), milliseconds);
    // Either outcome clears the timer, so a settled promise leaves none waiting. Past the limit
    // the late result is ignored, though the work behind it goes on.
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
