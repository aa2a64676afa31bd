/** Not a date, a file or bytes, which a host in the page hands over as they are: each is one value. */
export const isPlainObject = (value: unknown): value is Record<string, unknown> =>
  Object.prototype.toString.call(value) === '[object Object]';
