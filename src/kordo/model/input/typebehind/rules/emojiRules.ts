/*
 * Turns typed smileys and names between colons into emojis. Each rule matches the text before the
 * caret and yields the typed part with its emoji; both share one `process`, which puts the emoji
 * in its place. Smileys come from a table turned round at load, while the names are fetched once a
 * colon is typed. Until they are there, the name rule finds nothing.
 */
import { type EditorState, Plugin } from 'prosemirror-state';
import { trackMarkdownUsage } from '../../../../base/analytics/markdownUsage';
import { getLogger } from '../../../../base/log/logging';
import type { MatchResult, Trigger, TypebehindRule } from '../TypebehindRule';
import { deleteWithin } from './typedText';

const log = getLogger('typebehind');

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

/**
 * Turns the table round, from alias to emoji. An alias listed twice is logged, and the later entry
 * wins.
 */
function byAlias(table: { readonly [emoji: string]: readonly string[] }): ReadonlyMap<string, string> {
  const found = new Map<string, string>();
  for (const [emoji, aliases] of Object.entries(table)) {
    for (const alias of aliases) {
      if (found.has(alias)) log.warn(`pattern collision for alias: ${alias}`);
      found.set(alias, emoji);
    }
  }
  return found;
}

const smileyOf = byAlias(smileys);

let emojis: { readonly [alias: string]: string } = {};
/**
 * Set before the import starts, so further colons do not ask again; a failed import resets it, and
 * the next colon tries once more.
 */
let areAsked = false;

async function loadEmojis(): Promise<void> {
  if (areAsked) return;
  areAsked = true;
  try {
    emojis = (await import('markdown-it-emoji/lib/data/full.mjs')).default;
  } catch {
    areAsked = false;
  }
}

/** There are almost two thousand names: they come when the first colon is typed. */
export const emojiNamesPlugin = () =>
  new Plugin({
    props: {
      handleTextInput(_view, _from, _to, text) {
        if (text.includes(':')) loadEmojis();
        // False lets the colon be typed as usual.
        return false;
      },
    },
  });

function replaceByEmoji(
  { tr, schema, doc }: EditorState,
  start: number,
  end: number,
  trigger: Trigger,
  emoji: string,
) {
  trackMarkdownUsage('emoji', 'input');
  deleteWithin(tr, end, end, trigger);
  // `doc` is the document from before the transaction's steps, so `end` can still be resolved in
  // it for the marks.
  return tr.replaceWith(start, end, schema.text(emoji, doc.resolve(end).marks()));
}

const smiley: TypebehindRule = {
  name: 'smiley',
  match(_state, text): MatchResult | null {
    // The whole run since the last space must be a smiley: "hi :)" matches, "hi:)" does not.
    const [alias] = /\S+$/.exec(text) ?? [];
    const emoji = alias && smileyOf.get(alias);
    return emoji ? [alias, emoji] : null;
  },
  process(state, dispatch, [, emoji], start, end, trigger) {
    dispatch(replaceByEmoji(state, start, end, trigger, emoji));
  },
};

const emoji: TypebehindRule = {
  name: 'emoji',
  match(_state, text): MatchResult | null {
    const [typed, alias] = /:([^\s:]+):$/.exec(text) ?? [];
    const name = alias?.toLowerCase();
    // An own-property check keeps names such as "constructor" from matching what objects inherit.
    // ":Smile:" is looked up as "smile".
    return name && Object.hasOwn(emojis, name) ? [typed, emojis[name]] : null;
  },
  process: smiley.process,
};

/** Emojis, by punctuation and by name. */
export const emojiRules = [smiley, emoji];
