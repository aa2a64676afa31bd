/**
 * A line that has no letter yet may become an item, a title or text: it comes into the note with its first one. So do
 * the signs before words that may be bold.
 */
export const withoutBegun = (text: string): string => text.replace(/(?:(?:^|\n)[^\p{L}\n]*|\*{1,2})$/u, '');

const isInCode = (text: string): boolean => (text.match(/^\s*```/gm)?.length ?? 0) % 2 === 1;

const wholeParts = /`[^`]+`|\*\*(?:`[^`]+`|[^*`])+\*\*/g;
const begunBold = /(?:^|[^\w\\*])\*\*[^\s*`][^*`]*?(\*?)(\s*)$/;

/** Words that are to be bold are so from the first on. Their signs would stand there, and stay where the answer stops. */
export function withBold(text: string): string {
  const line = text.slice(text.lastIndexOf('\n') + 1);
  const [found, half, blanks] = begunBold.exec(line.replace(wholeParts, '')) ?? [];
  if (!found || isInCode(text)) return text;
  return `${text.slice(0, text.length - blanks.length - half.length)}**${blanks}`;
}

/** What the note shows of an answer that has come so far. */
export const shownSoFar = (text: string): string => withBold(withoutBegun(text));
