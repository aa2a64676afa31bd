const mark = '[、，）,.)]';
const patterns = (...sources: string[]) => sources.map(source => new RegExp(`^\\W?${source}`));

/** How numbered headings begin, by their level. */
export const HeadingPatterns: { readonly [level: number]: readonly RegExp[] } = {
  1: patterns(`[一二三四五六七八九十]{1,2}${mark}`, `[A-Z]${mark}`),
  2: patterns(`\\d{1,2}${mark}`, `[a-z]${mark}`, '\\d{1,2}\\.\\d{1,2}'),
  3: patterns('\\d{1,2}\\.\\d{1,2}\\.\\d{1,2}'),
};

/** The level of the heading that the text begins like, or 0. */
export const numberedLevel = (text: string): number =>
  [3, 2, 1].find(level => HeadingPatterns[level].some(pattern => pattern.test(text))) ?? 0;
