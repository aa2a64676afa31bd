/** Old web views lack `Object.hasOwn`, and in somebody else's page we fill nothing in. */
export const hasOwn = (record: object, key: string): boolean =>
  Object.getOwnPropertyDescriptor(record, key) !== undefined;
