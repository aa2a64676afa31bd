import { getLogger } from '../log/loggers';

/** What people type with punctuation. */
const smileys = {
  '🙂': [':)', ':-)', '=)'],
  '😃': [':D', ':-D', '=D'],
  '😆': ['xD', 'XD', 'x-)', 'X-)'],
  '😉': [';)', ';-)'],
  '😇': ['O:)', 'o:)', 'O:-)', 'o:-)'],
  '😎': ['8-)', 'B-)'],
  '😛': [':P', ':-P', ':p', ':-p'],
  '😗': [':*', ':-*'],
  '😐': [':|', ':-|'],
  '😕': [':/', ':-/'],
  '😮': [':o', ':-o', ':O', ':-O'],
  '🙁': [':(', ':-('],
  '😢': [":'(", ":'-("],
  '😂': [":')", ":'-)"],
  '😠': ['>:(', '>:-('],
  '😈': ['>:)', '>:-)'],
  '❤️': ['<3'],
  '💔': ['</3'],
};

function byAlias(table: { readonly [emoji: string]: readonly string[] }): ReadonlyMap<string, string> {
  const found = new Map<string, string>();
  for (const [emoji, aliases] of Object.entries(table)) {
    for (const alias of aliases) {
      if (found.has(alias)) getLogger('typebehind').warn(`pattern collision for alias: ${alias}`);
      found.set(alias, emoji);
    }
  }
  return found;
}

/** The emoji that stands for a smiley, by how it is typed. */
export const smileyAliasToSymbol = byAlias(smileys);

let emojis: { readonly [alias: string]: string } = {};
let areAsked = false;

/** There are almost two thousand names: they come when somebody may type one. */
export async function loadEmojis(): Promise<void> {
  if (areAsked) return;
  areAsked = true;
  try {
    emojis = (await import('markdown-it-emoji/lib/data/full.mjs')).default;
  } catch {
    areAsked = false;
  }
}

/** The emoji of that name, once the names are there. */
export function emojiNamed(alias: string): string | undefined {
  const name = alias.toLowerCase();
  return Object.hasOwn(emojis, name) ? emojis[name] : undefined;
}
