/*
 * Turns a token chain into stored markup, into the text of the text area, or into a preview of
 * that text. For the stored form, one pass looks ahead from a mark to its closing partner, notes
 * that place, and writes the closing tag on getting there; a mark without a partner stays a plain
 * sign. The other two forms must match the text letter for letter, so they put back what the lexer
 * cut from mentions.
 */
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { Person } from '../../base/editor/CommentingState';
import { type CommentToken, noBreak, type TokenData, type TokenKind } from './CommentToken';

const tags: Partial<Record<TokenKind, string>> = {
  '`': 'code',
  Codeblock: 'pre',
  '~': 's',
  '*': 'b',
  _: 'em',
};
/**
 * Other fields of a person are not written. photoUrl becomes data-photo-url, which a dataset reads
 * back as photoUrl.
 */
const userFields = ['initial', 'username', 'title', 'email', 'name', 'photoUrl'] as const;

const standsAlone = ({ kind, prev, next }: CommentToken) => prev?.kind !== kind && next?.kind !== kind;

const editTextOf = (kind: TokenKind, { text, decorated }: TokenData) =>
  kind !== 'Mention' ? text : decorated ? `${noBreak}@${text}${noBreak}` : `@${text}`;

/** Writes a comment's tokens in each of its three forms. */
export class CommentRenderer {
  /** By kind, where the mark stands that closes the open one. */
  private closings = new Map<TokenKind, number>();

  /** The comment markup, which is stored and shown. */
  renderRichtText(first: CommentToken): string {
    // The renderer is reused, so offsets noted for an earlier text must go.
    this.closings = new Map();
    let markup = '';
    let code: TokenKind | undefined;
    let afterBlock = -1;
    for (const token of first.following()) {
      const { kind, data } = token;
      if (kind === 'Mention') markup += this.mentionToHTML_(data.text, code ? null : data.user);
      else if (!code && this.shouldMarkStart_(token)) {
        markup += this.markToHTML_(kind, 'ahead');
        if (kind === '`' || kind === 'Codeblock') code = kind;
      } else if (this.shouldMarkEnd_(token)) {
        markup += this.markToHTML_(kind, 'behind');
        if (kind === code) code = undefined;
        // A newline that starts right here writes no br, since the block already ends its line.
        if (kind === 'Codeblock') afterBlock = token.end;
      } else if (kind === '\n' && !code) markup += token.start === afterBlock ? '' : '<br>';
      else markup += this.escapeHTML(data.text);
    }
    return markup.replaceAll(noBreak, '').trim();
  }

  /** What the text area holds. */
  renderEditText(first: CommentToken): string {
    return Array.from(first.following(), ({ kind, data }) => editTextOf(kind, data)).join('');
  }

  /** What is seen of the text area: its text, letter for letter, with the mentions marked. */
  renderPreview(first: CommentToken): string {
    return Array.from(first.following(), ({ kind, data, start }) => {
      if (!data.decorated) return escapeMarkup(editTextOf(kind, data));
      // The added 1 skips the leading no-break space: a mention at 3 without a person gets 4, the
      // place of its "@".
      return noBreak + this.mentionToHTML_(data.text, data.user, data.user ? undefined : start + 1) + noBreak;
    }).join('');
  }

  escapeHTML(text: string): string {
    return text
      .replace(/&(?![lg]t;)/g, '&amp;')
      .replaceAll('<', '&lt;')
      .replaceAll('>', '&gt;');
  }

  private mentionToHTML_(text: string, user?: Person | null, tokenStart?: number): string {
    const mention = `@${this.escapeHTML(text)}`;
    if (tokenStart !== undefined)
      return `<span data-token-start="${tokenStart}"><span></span>${mention}</span>`;
    if (!user) return mention;
    const attributes = userFields
      .filter(field => user[field])
      .map(field => ` data-${field.replace('Url', '-url')}="${escapeMarkup(String(user[field]))}"`);
    return `<span${attributes.join('')}>${mention}</span>`;
  }

  private markToHTML_(kind: TokenKind, side: 'ahead' | 'behind'): string {
    if (tags[kind]) return side === 'ahead' ? `<${tags[kind]}>` : `</${tags[kind]}>`;
    console.error(`Invalid mark ${side} "${kind}"`);
    return '';
  }

  private shouldMarkStart_(token: CommentToken): boolean {
    const { kind, data, start } = token;
    // A noted closer at or behind this mark means that a pair is still open, so no second one
    // starts. In "* a *" the last star could open too, but 4 >= 4 leaves it to close.
    if (!data?.ahead || !standsAlone(token) || (this.closings.get(kind) ?? -1) >= start) return false;
    for (const later of token.following()) {
      if (later.kind === '\n' && kind !== 'Codeblock') break;
      if (later.kind !== kind || !later.data.behind) continue;
      // The first mark that can close decides: in "*a**" it touches another star, so the search
      // ends without a pair.
      if (standsAlone(later)) this.closings.set(kind, later.start);
      return standsAlone(later);
    }
    return false;
  }

  private shouldMarkEnd_({ kind, start }: CommentToken): boolean {
    return this.closings.get(kind) === start;
  }
}
