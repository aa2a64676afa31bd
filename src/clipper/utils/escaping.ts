const references: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
};
const characters = Object.fromEntries(Object.entries(references).map(([mark, name]) => [name, mark]));

export const escapeXML = (text: string): string => text.replace(/[&<>"']/g, mark => references[mark]);

/** One pass: what was escaped twice stays escaped once. */
export const unescapeXML = (text: string): string =>
  text.replace(/&(?:amp|lt|gt|quot|apos);/g, name => characters[name]);

const punctuation =
  /[-_\u2013\u2014\u00b7()[\]{}\u300a\u300b\uff08\uff09\u3010\u3011\u300c\u300d\u00bb.!:;"',?\u3002\u3001\uff01\uff0c\uff1a\u2026\u201c\u201d@#$%^&*+=`~/\\|><\u25cf]/g;

export const removePunctuation = (text: string): string => text.replace(punctuation, ' ');

/** Leaves tab and line feed, which lay out preformatted text. */
export const removeControlCharacters = <T extends string | null | undefined>(text: T): T =>
  (text ? text.replace(/[^\P{Cc}\t\n\u007f]|[\ufff0-\uffff]/gu, '') : text) as T;
