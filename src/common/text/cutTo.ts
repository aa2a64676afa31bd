/** The beginning of a text. Half a character, as of an emoji, can't be shown or stored. */
export const cutTo = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(/[\ud800-\udbff]$/, '') : text;
