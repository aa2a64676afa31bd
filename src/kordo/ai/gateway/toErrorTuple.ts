/** Settles a promise as `[null, value]` or `[error]`; an error takes the extra fields along. */
export async function toErrorTuple<Value, Failure = Error>(
  promise: Promise<Value>,
  extra?: object,
): Promise<[null, Value] | [Failure, undefined]> {
  try {
    return [null, await promise];
  } catch (error) {
    if (extra) Object.assign(error as object, extra);
    return [error as Failure, undefined];
  }
}
