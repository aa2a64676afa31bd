/** A line that has no letter yet may become an item, a title or text: it comes into the note with its first one. */
export const withoutBegunLine = (text: string): string => text.replace(/(?:^|\n)[^\p{L}\n]*$/u, '');

const isInCode = (text: string): boolean => (text.match(/^[ \t]*(?:```|~~~)/gm)?.length ?? 0) % 2 === 1;

/** Code, also where it has only begun, and words that have both their signs. */
const settled = /`[^`]*(?:`|$)|(?:^|[^*])(?:(\*{2,3})[^*]+\1|\*[^\s*](?:[^*]*[^\s*])?\*)(?!\*)/g;
const withoutSettled = (line: string) => line.replace(settled, part => part.replace(/\S/g, '.'));

const begunSigns = /(?:^|[^\w\\*])(\*{1,2})$/;
const begunWords = /(?:^|[^\w\\*])\*\*[^\s*][^*]*?(\s*(?:\*\s*)?)$/;

/** Words that are to be bold are so from the first on. Their signs would stand there, and stay where the answer stops. */
export function withBold(text: string): string {
  if (isInCode(text)) return text;
  const source = text.slice(text.lastIndexOf('\n') + 1);
  const hasOpenCode = source.split('`').length % 2 === 0;
  if (hasOpenCode && text.endsWith('`')) return withBold(text.slice(0, -1));
  // Bold words may have others in them.
  const line = withoutSettled(withoutSettled(source));
  const end = begunWords.exec(line)?.[1];
  if (end === undefined) return text.slice(0, text.length - (begunSigns.exec(line)?.[1].length ?? 0));
  const signs = hasOpenCode ? '`**' : '**';
  return text.slice(0, text.length - end.length) + signs + end.replace('*', '');
}
