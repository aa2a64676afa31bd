/** Clipped pages close each line break, and an HTML parser takes the end tag for another one. */
export const withoutBreakEnds = (markup: string): string => markup.replace(/(<br\b[^>]*>)<\/br>/gi, '$1');
