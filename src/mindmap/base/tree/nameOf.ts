/** A node's name for the bare words of an editor: names hold no line breaks. */
export const nameOf = (plain: string): string => plain.replace(/[\r\n]+/g, ' ');
