/** How the writers of plain text number their headings, the deepest level first: "1.2.3", "(a)", "一、". */
const patterns: readonly [level: number, pattern: RegExp][] = [
  [3, /^\W?\d{1,2}\.\d{1,2}\.\d{1,2}/],
  [2, /^\W?\d{1,2}[、，）,.)]/],
  [2, /^\W?[a-z][、，）,.)]/],
  [2, /^\W?\d{1,2}\.\d{1,2}/],
  [1, /^\W?[一二三四五六七八九十]{1,2}[、，）,.)]/],
  [1, /^\W?[A-Z][、，）,.)]/],
];

/** The heading level that a paragraph's number stands for; nothing for running text. */
export function numberedHeadingLevel(text: string): number | undefined {
  return patterns.find(([, pattern]) => pattern.test(text.trim()))?.[0];
}
