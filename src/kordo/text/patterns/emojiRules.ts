/*
 * Replaces typed smileys and names between colons by emojis. Both rules find the symbol while
 * matching and pass it on in the match result, so one process serves both.
 */
import { type EditorState, Plugin } from 'prosemirror-state';
import { emojiNamed, loadEmojis, smileyAliasToSymbol } from '../../../common/text/emoticons';
import { trackMarkdownUsage } from '../../base/analytics/markdownUsage';
import type { MatchResult, Trigger, TypebehindRule } from '../../base/text/TypebehindRule';
import { deleteWithin } from '../../base/text/typedText';

/** There are almost two thousand names: they come when the first colon is typed. */
export const emojiNamesPlugin = () =>
  new Plugin({
    props: {
      // Returning false leaves the typing itself to the editor; the handler only starts the
      // loading.
      handleTextInput(_view, _from, _to, text) {
        if (text.includes(':')) loadEmojis();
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
  // What the trigger added lies behind the end, so removing it first leaves start and end valid.
  deleteWithin(tr, end, end, trigger);
  // The emoji takes over the marks at the end of the typed text.
  return tr.replaceWith(start, end, schema.text(emoji, doc.resolve(end).marks()));
}

const smiley: TypebehindRule = {
  name: 'smiley',
  match(_state, text): MatchResult | null {
    // Everything since the last blank must be the smiley, not just its tail.
    const [alias] = /\S+$/.exec(text) ?? [];
    const emoji = alias && smileyAliasToSymbol.get(alias);
    return emoji ? [alias, emoji] : null;
  },
  process(state, dispatch, [, emoji], start, end, trigger) {
    dispatch(replaceByEmoji(state, start, end, trigger, emoji));
  },
};

const emoji: TypebehindRule = {
  name: 'emoji',
  // Letters may stand right before a name. Only digits are refused there, so ":100:" still works
  // behind a blank.
  match(_state, text): MatchResult | null {
    // "Psalm 119:100:" is a place, and so is "a.c:100:".
    const [typed, alias] = /(?!\b:\d+:$):([^\s:]+):$/.exec(text) ?? [];
    const symbol = alias && emojiNamed(alias);
    return typed && symbol ? [typed, symbol] : null;
  },
  process: smiley.process,
};

/** Emojis, by punctuation and by name. */
export const emojiRules = [smiley, emoji];
