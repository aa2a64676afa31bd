import { parseInert } from '../../../common/dom/inertDocument';
import type { TargetRect } from '../../../common/ui/tooltip/placeTooltip';
import type { Person } from '../../base/editor/CommentingState';
import { CommentLexer } from './CommentLexer';
import { CommentRenderer } from './CommentRenderer';
import { CommentToken, noBreak } from './CommentToken';

export type Matcher = (query: string) => Person[];

const marks: Record<string, string> = { b: '*', em: '_', s: '~', pre: '```', code: '`' };
const references: Record<string, string> = { lt: '<', gt: '>', amp: '&' };
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it cuts.
const atEdges = /^[\x08-\x13 ]+|[\x08-\x13 ]+$/g;
/** Those around a mention, which an undo may bring back, or another. */
const noBreaks = /\u00a0(?:@\S*\u00a0)?/g;

/** The person whom a mention's element tells of. */
export const personIn = ({ dataset }: HTMLElement): Person =>
  Object.fromEntries(Object.entries(dataset).map(([name, value]) => [name, value?.trim()]));

export function pageRect(target: Element | Range): TargetRect {
  const { left, top, width, height } = target.getBoundingClientRect();
  return { x: left + window.scrollX, y: top + window.scrollY, width, height };
}

/** A comment's text as tokens, kept in step with the text area in which it is written. */
export class CommentContent {
  source = '';
  private readonly renderer = new CommentRenderer();
  /** The mention that is being typed. */
  private mention: CommentToken | null = null;
  private first = new CommentToken('<SOF>', 0, 0);
  /** Whom the stored text mentions. */
  private readonly users = new Map<string, Person>();
  private selection = [-1, -1];

  constructor(
    markup = '',
    private readonly matcher?: Matcher,
  ) {
    this.parse(this.preprocess(markup));
    this.decorateMentions(null);
  }

  clear(): void {
    this.parse('');
    this.mention = null;
  }

  /** Comment markup as it would be typed. Nothing else of it is ever shown: it may come from anybody. */
  preprocess(markup: string): string {
    return markup
      .replace(/<\/pre>(?!<\/|$)/g, '$&\n')
      .replace(/<\/?(b|em|s|pre|code)>/g, (_, tag) => marks[tag])
      .replace(/<br\/?>/g, '\n')
      .replaceAll(noBreak, '')
      .replace(/<span\s[^<>]*>@([^<]*)<\/span>/g, (span, text) => {
        const element = parseInert(span).querySelector('span');
        const user = element ? personIn(element) : {};
        if (user.username) this.users.set(user.username, user).set(text, user);
        return `${noBreak}@${text}${noBreak}`;
      })
      .replace(/<[^<>]*>/g, '')
      .replace(/&(lt|gt|amp);/g, (_, name) => references[name])
      .replace(atEdges, '');
  }

  parse(source: string): void {
    if (source === this.source) return;
    this.first = this.lex(source);
    this.source = source;
    this.selection = [-1, -1];
  }

  private lex(source: string): CommentToken {
    const lexer = new CommentLexer(source);
    const first = new CommentToken('<SOF>', 0, 0);
    for (let token = first; token.kind !== '<EOF>'; token = lexer.advance(token))
      if (token.kind === 'Mention') this.resolve(token);
    return first;
  }

  private resolve({ data }: CommentToken): void {
    if (!data) return;
    const known = this.users.get(data.text);
    const found = this.matcher?.(data.text) ?? [];
    const named = found.find(({ username }) => username === data.text);
    data.suggestions = known && !found.length ? [known] : found;
    data.user = known ?? named ?? (data.text && found.length === 1 ? found[0] : null);
  }

  private tokenAt(test: (token: CommentToken) => boolean): CommentToken | null {
    return [...this.first.following()].find(test) ?? null;
  }

  /** No-break spaces only set off mentions: one that was typed or pasted parts words as any blank does. */
  private takeBlanks(area: HTMLTextAreaElement): void {
    // An undo selects what it brings back, or leaves the caret before that.
    const { value, selectionEnd: end } = area;
    let start = 0;
    while (start < end && value[start] === this.source[start]) start++;
    const written = value.slice(0, end);
    const plain = written.replace(noBreaks, (found, at) => (at >= start && found === noBreak ? ' ' : found));
    if (plain !== written) area.setRangeText(plain, 0, end, 'end');
  }

  /** While an input method composes, the text area's value is left alone. */
  applyChange(area: HTMLTextAreaElement, isComposing = false): true {
    if (!isComposing) this.takeBlanks(area);
    const { value, selectionStart: caret, selectionEnd } = area;
    this.parse(value);
    this.mention = null;
    if (caret !== selectionEnd) return true;
    const holdsCaret = ({ start, end }: CommentToken) => start < caret && caret <= end;
    this.mention = this.tokenAt(
      token => token.kind === 'Mention' && !token.data?.decorated && holdsCaret(token),
    );
    if (!this.mention)
      this.extendMention(
        this.tokenAt(token => token.kind === 'Text' && holdsCaret(token)),
        caret,
      );
    this.decorateMentions(area, !isComposing, caret, caret);
    return true;
  }

  /** A name may have a blank in it. */
  private extendMention(text: CommentToken | null, caret: number): void {
    const mention = text?.prev;
    if (!text?.data || !mention?.data?.suggestions?.length || mention.data.decorated) return;
    const name = this.source.slice(mention.start + 1, caret);
    const suggestions = this.matcher?.(name) ?? [];
    if (!suggestions.length) return;
    Object.assign(mention.data, { text: name, suggestions, user: null });
    mention.end = text.start = caret;
    text.data.text = this.source.slice(caret, text.end);
    if (!text.data.text) {
      mention.next = text.next;
      if (text.next) text.next.prev = mention;
    }
    this.mention = mention;
  }

  /** True: the text area, or the mention that is being typed, is another now. */
  applySelection(area: HTMLTextAreaElement): boolean {
    const { selectionStart: start, selectionEnd: end, selectionDirection } = area;
    if (!this.source || (start === this.selection[0] && end === this.selection[1])) return false;
    const wasTyping = this.mention !== null;
    const around = (at: number) =>
      this.tokenAt(token => Boolean(token.data?.decorated) && token.start < at && at < token.end);
    const last = around(end);
    this.selection = [around(start)?.start ?? start, last?.end ?? end];
    this.mention = last && !last.data?.user ? last : null;
    const [from, to] = this.selection;
    if (from === start && to === end) return wasTyping;
    area.setSelectionRange(from, to, selectionDirection);
    return true;
  }

  /** Beside a decorated mention the key steps into it instead, which selects all of it. */
  allowDelete(area: HTMLTextAreaElement, forward: boolean): boolean {
    const { selectionStart: caret, selectionEnd } = area;
    const isBeside = ({ data, start, end }: CommentToken) =>
      Boolean(data?.decorated) && caret === (forward ? start : end);
    if (caret !== selectionEnd || !this.tokenAt(isBeside)) return true;
    const within = caret + (forward ? 1 : -1);
    area.setSelectionRange(within, within);
    return false;
  }

  decorateMentions(area: HTMLTextAreaElement | null, decorate = true, start = -1, end = start): boolean {
    let [shift, beforeSelection] = [0, 0];
    for (const token of this.first.following()) {
      const { text, decorated, suggestions } = token.data;
      const holdsSelection = token.start <= start && end <= token.end;
      const grows = decorate && text && suggestions?.length && !decorated && !holdsSelection;
      if (grows && token.end <= start) beforeSelection += 2;
      if (grows) token.data.decorated = true;
      token.start += shift;
      shift += grows ? 2 : 0;
      token.end += shift;
    }
    this.selection = [start + beforeSelection, end + beforeSelection];
    if (!shift) return false;
    this.source = this.getEditText();
    if (area) {
      area.value = this.source;
      area.setSelectionRange(this.selection[0], this.selection[1]);
    }
    return true;
  }

  setSuggestion(area: HTMLTextAreaElement, username: string): void {
    if (!this.mention) return;
    const upToCaret = `${this.source.slice(0, this.mention.start)}@${username} `;
    area.value = upToCaret + this.source.slice(this.mention.end);
    area.focus();
    area.setSelectionRange(upToCaret.length, upToCaret.length);
    this.mention = null;
    this.parse(area.value);
    this.decorateMentions(area, true, upToCaret.length);
  }

  getSuggestions(): Person[] {
    return this.mention?.data?.suggestions ?? [];
  }

  /** `copy` is laid out as the text area is. */
  getMentionRect(copy: HTMLElement, x: number): TargetRect {
    if (!this.mention) return { x: 0, y: 0, width: 0, height: 0 };
    copy.textContent = this.getEditText();
    const range = document.createRange();
    range.setStart(copy.firstChild!, this.mention.start);
    range.setEnd(copy.firstChild!, this.mention.end);
    return { ...pageRect(range), x };
  }

  getRichText(trimBreaks = true): string {
    // A mention that has grown over a blank was only a search.
    const markup = this.renderer.renderRichtText(this.lex(this.source));
    return trimBreaks ? markup.replace(/^(?:<br>|\s)+|(?:<br>|\s)+$/g, '') : markup;
  }

  getEditText(): string {
    return this.renderer.renderEditText(this.first);
  }

  getPreview(): string {
    return this.renderer.renderPreview(this.first);
  }
}
