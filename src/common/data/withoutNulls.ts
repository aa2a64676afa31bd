import { isPlainObject } from './isPlainObject';

/** Hosts write null for what they leave out, however deep it stands. */
export function withoutNulls<Value>(value: Value): Value;
export function withoutNulls(value: unknown): unknown {
  if (Array.isArray(value)) return value.filter(each => each !== null).map(each => withoutNulls(each));
  if (!isPlainObject(value)) return value ?? undefined;
  const members = Object.entries(value).filter(([, member]) => member !== null);
  return Object.fromEntries(members.map(([name, member]) => [name, withoutNulls(member)]));
}
