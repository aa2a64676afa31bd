import { parseInert } from '../../../common/dom/inertDocument';
import { isEmpty } from '../../base/dom/emptiness';
import { isA, isBlockNode, isCodeBlock, isInlineStyleNode } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest } from '../../base/dom/walkNodes';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { splitTree } from '../../base/paragraphs/splitParagraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { selectRange } from '../../base/range/rangePoints';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';
import {
  getContent,
  MIME,
  type NormalizedPasteOptions,
  normalizeOptions,
  type PasteOptions,
} from './pasteOptions';

/** Without looks of its own, text takes those around it. */
const isUnstyled = (content: ParentNode) =>
  ![...content.querySelectorAll('*')].some(
    element => isInlineStyleNode(element) || element.matches('[style], h1, h2, h3, h4, h5, h6'),
  );

function pasteOutside(box: Element | null, { values }: NormalizedPasteOptions): boolean {
  const textOf = (wanted: string) => values.find(({ type }) => type === wanted)?.value;
  const html = textOf(MIME.TEXT_HTML)?.replace(/<br\s*\/?>/gi, '\n') ?? '';
  const text = textOf(MIME.TEXT_PLAIN) ?? parseInert(html).textContent ?? '';
  return Boolean(box && text) && document.execCommand('insertText', false, text.replaceAll('\u00a0', ' '));
}

/** Puts content from the clipboard into the note. */
export class Paste extends BasePlugin {
  constructor() {
    super('dravo.commands.Paste');
  }

  override isSupportedCommand(name: string): boolean {
    return name === 'paste' || name === 'pasteplain';
  }

  override queryCommandValue(): boolean {
    return true;
  }

  /** The host has answered: the selection is the one from when it was asked. */
  override handleBeforeExecCommand({ command }: CommandEvent): void {
    const { context } = this.editor!;
    const { prepasteRange } = context;
    if (
      command !== 'paste' ||
      !prepasteRange ||
      prepasteRange.collapsed ||
      !this.editor!.getRange()?.collapsed
    )
      return;
    context.prepasteRange = undefined;
    selectRange(prepasteRange);
  }

  override execCommand(_: string, given: PasteOptions): boolean {
    const editor = this.editor!;
    if (!editor.getRange()) editor.placeCursorAtEnd();
    const options = normalizeOptions(given, editor.context);
    const range = editor.getRange();
    if (!options.pasteValue || !range) return false;
    if (!editor.field.contains(range.commonAncestorContainer))
      return pasteOutside(editor.getFormField(), options);
    const clipboardFormat = editor.context.format;
    if (!range.collapsed) editor.execCommand('delete', 'selection');
    editor.context.format = clipboardFormat;
    editor.dispatchBeforeChange();
    const content = editor.importContents(options.pasteValue);
    const pasted = this.insert(content, options);
    if (!pasted) return false;
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    scrollSelectionIntoView(editor);
    editor.dispatchEvent('domupdate', { range: pasted, paste: true });
    return true;
  }

  private insert(content: DocumentFragment, { matchStyle, fromDrag }: NormalizedPasteOptions): Range | null {
    const caret = this.editor!.getRange()!;
    const holder = document.createElement('div');
    holder.append(content);
    const isCode = isCodeBlock(closest(caret.startContainer, '.vq-code'));
    if (matchStyle || isCode) holder.innerHTML = getContent(plainText(holder));
    const around = holder.firstElementChild;
    // What came in one piece was wrapped for its way through the filters.
    if (
      holder.childNodes.length === 1 &&
      around &&
      !around.attributes.length &&
      [...around.childNodes].some(isBlockNode)
    )
      around.replaceWith(...around.childNodes);
    const lines = [...holder.childNodes];
    if (!lines.length) return null;
    const takesLooks = matchStyle || (!fromDrag && isUnstyled(holder));
    const [only] = lines;
    const isInline = lines.every(line => !isBlockNode(line));
    const isOneLine = lines.length === 1 && (only as Element).matches?.('div:not([class])');
    if (isInline || isOneLine) return this.insertInline(isOneLine ? [...only.childNodes] : lines, takesLooks);
    return this.insertBlocks(lines as HTMLElement[]);
  }

  private insertInline(nodes: Node[], takesLooks: boolean): Range {
    const caret = this.editor!.getRange()!;
    const link = closest(caret.startContainer, 'a[href]');
    // Text of its own looks doesn't stand within another's, unless that is a link.
    const pasted = document.createDocumentFragment();
    pasted.append(...nodes);
    if (link) for (const inner of pasted.querySelectorAll('a')) inner.replaceWith(...inner.childNodes);
    const wrapper = takesLooks || link ? null : closest(caret.startContainer, 'span, b, i, u, font, strike');
    if (wrapper && !isA(wrapper.parentElement)) {
      const next = splitTree(wrapper, caret);
      wrapper.after(next);
      caret.setStartAfter(wrapper);
      caret.collapse(true);
      for (const half of [wrapper, next]) if (!half.textContent && !half.querySelector('img')) half.remove();
    }
    const paragraph = paragraphFor(caret.startContainer);
    if (paragraph && isEmpty(paragraph)) paragraph.querySelector('br')?.remove();
    const [first, last] = [pasted.firstChild!, pasted.lastChild!];
    caret.insertNode(pasted);
    return this.selectAfter(first, last);
  }

  /** The first line joins the text before the caret, the last the text after it. */
  private insertBlocks(lines: HTMLElement[]): Range {
    const caret = this.editor!.getRange()!;
    const paragraph = paragraphFor(caret.startContainer)!;
    const rest = splitTree(paragraph, caret);
    paragraph.after(...lines, rest);
    const [first, last] = [lines[0], lines.at(-1)!];
    const isPlain = (line: Element) => line.matches?.('div:not([class])');
    if (!isEmpty(rest) && isPlain(last)) {
      const end = last.lastChild;
      last.append(...rest.childNodes);
      rest.remove();
      if (!isEmpty(paragraph) && isPlain(first) && first !== last) this.join(paragraph, first);
      else if (isEmpty(paragraph)) paragraph.remove();
      return this.selectAfter(first.isConnected ? first : paragraph, end ?? last);
    }
    if (isEmpty(rest)) rest.remove();
    if (isEmpty(paragraph)) paragraph.remove();
    else if (isPlain(first) && first !== last) this.join(paragraph, first);
    return this.selectAfter(first.isConnected ? first : paragraph, last);
  }

  private join(paragraph: HTMLElement, line: HTMLElement): void {
    paragraph.append(...line.childNodes);
    line.remove();
  }

  private selectAfter(first: Node, last: Node): Range {
    const pasted = document.createRange();
    pasted.setStartBefore(first);
    pasted.setEndAfter(last);
    if (isBlockNode(last)) this.editor!.selectEnd(last);
    else {
      const caret = pasted.cloneRange();
      caret.collapse(false);
      selectRange(caret);
    }
    return pasted;
  }
}
