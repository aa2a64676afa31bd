/**
 * The lines of plain text from any system. Slides break lines by a tab that goes down, pages by a feed, others by
 * Unicode’s own signs.
 */
export const linesOf = (text: string): string[] => text.split(/\r\n?|\n\r?|[\v\f\u2028\u2029]/);
