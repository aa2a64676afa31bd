const pagePart = Math.random().toString(36).slice(2, 8);
let count = 0;

/** A text that no other call on this page returns. */
export function uniqueKey(): string {
  count += 1;
  return `${pagePart}-${count.toString(36)}`;
}
