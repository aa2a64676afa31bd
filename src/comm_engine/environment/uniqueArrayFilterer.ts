/** Filters a list down to the first occurrence of each value. */
export const uniqueArrayFilterer = <T>(value: T, index: number, list: T[]): boolean =>
  list.indexOf(value) === index;
