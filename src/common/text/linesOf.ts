/** The lines of plain text from any system. Slides break lines by a tab that goes down, and pages by a feed. */
export const linesOf = (text: string): string[] => text.split(/\r\n?|\n\r?|[\v\f]/);
