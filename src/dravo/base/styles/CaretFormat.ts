import { removeWithWrappers, wrap } from '../dom/changeNodes';
import { isSeeminglyEmpty, zeroWidthSpace } from '../dom/emptiness';
import { liftOutOf, twinOf } from '../dom/liftOutOf';
import { linkFor } from '../dom/links';
import { isBr, isInlineStyleNode, isTextNode } from '../dom/nodeKinds';
import { blockAncestor, inlineAncestors } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { normalize } from '../range/normalize';
import { equal, fromInfo, type RangePoint, selectFromInfo } from '../range/rangePoints';
import { formatTexts, type InlineStyle } from './formatTexts';

/** Copies of the elements that format the text there, the outermost first: they hold nothing yet. */
export const formattingAt = (
  node: Node,
  isMeant: (each: HTMLElement) => boolean = isInlineStyleNode,
): HTMLElement[] => inlineAncestors(node).filter(isMeant).map(twinOf);

/** The same with the comment on the text: what is composed over all of that belongs to it. */
export const formattingWithComment = (node: Node): HTMLElement[] =>
  formattingAt(node, each => isInlineStyleNode(each) || each.matches('vq-comment'));

/** Puts the node into copies of these elements. The outermost one, or the node itself. */
export function wrapInFormatting(node: Node, formatting: readonly HTMLElement[]): Node {
  return formatting.reduceRight<Node>((inner, element) => wrap(inner, twinOf(element)), node);
}

/** At a link's end the browser composes behind that link, and forgets the formatting within. */
function leaveLinkAtItsEnd(text: Text): void {
  const link = linkFor(text);
  if (!link) return;
  const rest = document.createRange();
  rest.selectNodeContents(link);
  rest.setStartAfter(text);
  if (!String(rest)) link.after(text);
}

/** What can be switched on, where nothing is. */
const plain: Partial<InlineStyle> = {
  bold: false,
  italic: false,
  underline: false,
  strikethrough: false,
  subscript: false,
  superscript: false,
  highlight: false,
};

const textInputs = ['insertText', 'insertReplacementText', 'insertFromComposition'];

/**
 * The format of the next letter, where it isn't that of the text around. It is remembered for one place, and
 * given to the letter once that has come: a command that moves or aligns the line has nothing to look after.
 */
export class CaretFormat {
  private choice: Partial<InlineStyle> = {};
  /** The elements that the letter belongs into, when it doesn't stand in them. */
  private formatting: HTMLElement[] | null = null;
  private place: RangePoint | null = null;
  private isComposing = false;
  /** What a word is composed in that has a format of its own: the browser loses a text that is moved meanwhile. */
  private holder: Text | null = null;

  constructor(private readonly editor: Editor) {}

  /** To be called after the plugins listen: some of them write a letter anew. */
  listen(): void {
    const { editor } = this;
    const { field } = editor;
    const check = () => this.forgetElsewhere();
    editor.listen(document, 'selectionchange', check);
    for (const type of ['beforeinput', 'compositionstart']) editor.listen(window, type, check, true);
    editor.listen(window, 'compositionend', () => this.endWord(), true);
    editor.listen(field, 'compositionstart', () => this.startWord());
    editor.listen(field, 'input', (event: InputEvent) => this.follow(event));
  }

  /** What was chosen for the next letter. Undefined: it gets what the text there has. */
  chosen<Name extends keyof InlineStyle>(name: Name): InlineStyle[Name] | undefined {
    if (!this.place) return undefined;
    return this.choice[name] ?? (this.formatting?.length === 0 ? plain[name] : undefined);
  }

  choose(change: Partial<InlineStyle>): void {
    this.forgetElsewhere();
    this.settle();
    // Where two exclude each other the last one counts.
    for (const name of Object.keys(change) as (keyof InlineStyle)[]) delete this.choice[name];
    Object.assign(this.choice, change);
  }

  /** The next letter goes on in the formatting that the text had elsewhere. Null: in that of the text around it. */
  goOn(formatting: HTMLElement[] | null): void {
    if (!formatting && !this.formatting) return;
    this.formatting = formatting;
    this.settle();
  }

  /** Runs an edit that takes the caret along: the choice goes with it. */
  keep<Result>(edit: () => Result): Result {
    this.forgetElsewhere();
    const isWaiting = this.place !== null;
    const result = edit();
    if (isWaiting) this.settle();
    return result;
  }

  forget(): void {
    this.choice = {};
    this.formatting = null;
    this.place = null;
  }

  /** The text has come: it gets the format, which is then forgotten. */
  write(text: Text): void {
    const { choice, formatting, place } = this;
    if (!place) return;
    this.forget();
    if (formatting) {
      const around = inlineAncestors(text.parentNode!).find(isInlineStyleNode);
      if (around) liftOutOf(around, text);
      // Its comment may hold other words, too, and still be around it.
      const comments = inlineAncestors(text).map(({ dataset }) => dataset.vqComment);
      const missing = formatting.filter(
        ({ dataset }) => !dataset.vqComment || !comments.includes(dataset.vqComment),
      );
      wrapInFormatting(text, missing);
    }
    for (const name of Object.keys(choice) as (keyof InlineStyle)[]) formatTexts([text], name, choice[name]!);
    selectFromInfo({ container: text, offset: text.length });
  }

  private settle(): void {
    const caret = this.editor.getRange();
    if (caret?.collapsed) this.place = { container: caret.startContainer, offset: caret.startOffset };
    else this.forget();
  }

  private isAt({ container, offset }: RangePoint): boolean {
    const caret = this.editor.getRange();
    // Without a selection the person is in the host's toolbar.
    if (!caret) return true;
    if (!caret.collapsed || !container.isConnected) return false;
    try {
      return equal(normalize(caret), normalize(fromInfo({ container, offset })));
    } catch {
      return false;
    }
  }

  private forgetElsewhere(): void {
    if (!this.place || this.isComposing || this.isAt(this.place)) return;
    this.forget();
    this.editor.dispatchStyleChange();
  }

  private follow({ inputType, data }: InputEvent): void {
    if (!this.place || this.isComposing) return;
    if (textInputs.includes(inputType) && data) this.writeBeforeCaret(data.length);
    else if (/^delete|^insert(?:Paragraph|LineBreak)/.test(inputType)) this.settle();
    else this.forget();
  }

  private writeBeforeCaret(length: number): void {
    const { startContainer: text, startOffset: end } = this.editor.getRange()!;
    if (!isTextNode(text)) return;
    if (end < text.length) text.splitText(end);
    this.write(end > length ? text.splitText(end - length) : text);
  }

  private startWord(): void {
    const caret = this.editor.getRange();
    if (this.place && caret?.collapsed) {
      const line = blockAncestor(caret.startContainer.firstChild ?? caret.startContainer);
      const holder = document.createTextNode(zeroWidthSpace);
      caret.insertNode(holder);
      leaveLinkAtItsEnd(holder);
      const next = holder.nextSibling;
      if (isBr(next) && line && isSeeminglyEmpty(line)) next.remove();
      this.write(holder);
      this.holder = holder;
    }
    this.isComposing = true;
  }

  /** What was chosen in the middle of a word holds from there on. A blank that came with the word is written anew. */
  private endWord(): void {
    this.isComposing = false;
    const { holder } = this;
    this.holder = null;
    if (holder?.isConnected) this.release(holder);
    const caret = this.editor.getRange();
    const text = caret?.startContainer;
    if (!caret || !isTextNode(text) || text !== this.place?.container) return;
    const start = this.place.offset;
    const length = caret.startOffset - start;
    if (length > 1 || /\S/.test(text.data.slice(start, caret.startOffset))) this.writeBeforeCaret(length);
  }

  /** A text in which a word was composed: where none has come it goes, and leaves its formatting to the next letter. */
  release(holder: Text): void {
    const at = holder.data.indexOf(zeroWidthSpace);
    if (at >= 0) holder.deleteData(at, 1);
    if (at >= 0 && this.place?.container === holder) this.place.offset -= 1;
    if (holder.length) return;
    const formatting = formattingWithComment(holder);
    const line = blockAncestor(holder)!;
    removeWithWrappers(holder);
    if (!line.firstChild) line.append(document.createElement('br'));
    this.goOn(formatting);
  }
}
