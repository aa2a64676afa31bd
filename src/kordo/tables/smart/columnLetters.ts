/** The heading of a table column: A to Z, then AA, BB … ZZ, then AAA. */
export function columnLetters(index: number): string {
  return String.fromCharCode(65 + (index % 26)).repeat(Math.floor(index / 26) + 1);
}
