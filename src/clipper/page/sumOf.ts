/** A sum without `reduce`: old libraries give all arrays of a page another one, which answers the array itself. */
export function sumOf<T>(items: Iterable<T>, read: (item: T) => number): number {
  let sum = 0;
  for (const item of items) sum += read(item);
  return sum;
}
