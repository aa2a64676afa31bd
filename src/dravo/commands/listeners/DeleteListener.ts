import { unflattenElement } from '../../base/dom/changeNodes';
import { isEmpty } from '../../base/dom/emptiness';
import { holdBlanks } from '../../base/dom/mendBlanks';
import { isBr, isDiv, isTextNode } from '../../base/dom/nodeKinds';
import { itemFor, listFor } from '../../base/lists/listQueries';
import { createParagraph, emptyParagraph, paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { selectedTexts } from '../../base/range/nodesIn';
import { normalize } from '../../base/range/normalize';
import { liveRange } from '../../base/range/rangePoints';
import { formattingAt, formattingWithComment } from '../../base/styles/CaretFormat';
import { keepTopSpace } from '../code/createCodeBlock';

/** Brings the Backspace key to the command, and mends what the browser's own deletion leaves. */
export class DeleteListener extends BasePlugin {
  /** What formats the text that is being deleted: what is written in its place goes on in it. */
  private formatting: HTMLElement[] = [];
  private deleted: Node | null = null;
  private deletedFrom: Node | null = null;
  private line: HTMLElement | null = null;
  /** The browser removes the note's only block with the first line in it, whatever follows there. */
  private onlyBlock: Element | null = null;
  /** What a card of the newer editor hides before its address goes with the letter on either side, too. */
  private hidden: [Element, card: Element][] = [];
  private isWordDeleted = false;
  private pressedKey = '';

  constructor() {
    super('dravo.listeners.DeleteListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    this.pressedKey = event.key;
    if (event.key !== 'Backspace') return false;
    const editor = this.editor!;
    const isDone =
      editor.lentSelection.staysFor(event) || editor.execCommand('delete', undefined, { native: true }, true);
    if (isDone) event.preventDefault();
    return isDone;
  }

  override handleKeyUp(): void {
    this.pressedKey = '';
  }

  /** A Mac deletes by Control and H or D, too, and browsers by a menu or by voice: the rules hold for all of them. */
  private isDoneByCommand(event: InputEvent): boolean {
    const { inputType, cancelable, isComposing } = event;
    const editor = this.editor!;
    const [, direction] = /^deleteContent(Backward|Forward)$/.exec(inputType) ?? [];
    if (!direction || !cancelable || isComposing || editor.config.implicitBackspace) return false;
    if (['Backspace', 'Delete'].includes(this.pressedKey)) return false;
    // An iPhone writes a Korean syllable anew for each of its letters: a command would be a step of its own to undo.
    const [range] = event.getTargetRanges();
    if (range && /^\p{Script=Hangul}$/u.test(String(liveRange(range)))) return false;
    return editor.execCommand('delete', undefined, { native: true, forward: direction === 'Forward' }, true);
  }

  private rememberFormatting(range: Range | null): void {
    const { field } = this.editor!;
    this.onlyBlock = field.childNodes.length === 1 ? field.firstElementChild : null;
    this.line = paragraphFor(range?.endContainer);
    const hidden = this.line?.querySelectorAll('a > var') ?? [];
    this.hidden = Array.from(hidden, each => [each, each.parentElement!]);
    const from = range && (selectedTexts(range)[0] ?? normalize(range).startContainer);
    this.deleted = from ?? null;
    this.deletedFrom = isTextNode(from) ? from.parentNode : this.deleted;
    this.formatting = from ? formattingAt(from) : [];
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command === 'delete') this.rememberFormatting(this.editor!.getRange());
  }

  override handleBeforeInput(event: InputEvent): boolean {
    if (this.isDoneByCommand(event)) {
      event.preventDefault();
      return true;
    }
    // A phone's keyboard deletes the word that it composes as if it wrote nothing in its place.
    this.isWordDeleted = event.inputType === 'insertCompositionText' && event.data === '';
    if (this.isWordDeleted) this.rememberFormatting(this.editor!.getRange());
    if (!event.inputType?.startsWith('delete')) return false;
    const [range] = event.getTargetRanges();
    if (range) holdBlanks(range);
    this.rememberFormatting((range && liveRange(range)) ?? this.editor!.getRange());
    // WebKit deletes what a word will be composed over.
    if (event.inputType === 'deleteByComposition' && this.deletedFrom)
      this.formatting = formattingWithComment(this.deletedFrom);
    return false;
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    const editor = this.editor!;
    const first = editor.field.firstElementChild;
    if (command !== 'delete' && command !== 'undo') return;
    const range = editor.getRange();
    const isOutside = range?.collapsed && range.startContainer === editor.field && range.startOffset === 0;
    if (isOutside && first) editor.selection.selectStart(first);
  }

  override handleInput({ inputType = '' }: InputEvent): void {
    if (inputType.startsWith('delete') && inputType !== 'deleteCompositionText') this.repair();
  }

  override handleCompositionEnd(): void {
    if (!this.isWordDeleted) return;
    this.isWordDeleted = false;
    this.repair();
  }

  private repair(): void {
    const editor = this.editor!;
    const { field } = editor;
    if (isBr(field.firstChild) && (isEmpty(field) || this.onlyBlock?.isConnected === false)) {
      // With its last letter the note may lose its only line.
      if (isEmpty(field)) field.replaceChildren(createParagraph());
      else {
        this.onlyBlock!.replaceChildren(...field.childNodes);
        field.append(this.onlyBlock!);
      }
      editor.selection.selectStart(field);
    }
    for (const [each, card] of this.hidden.reverse())
      if (!each.isConnected && card.isConnected && card.textContent) card.prepend(each);
    // With a line's only word WebKit deletes the blank beside it, and goes on in the next line.
    if (this.line?.isConnected && !this.line.firstChild) {
      emptyParagraph(this.line);
      editor.selection.selectStart(this.line);
    }
    const caret = editor.getRange();
    if (!caret || !editor.field.contains(caret.startContainer)) return;
    keepTopSpace(editor.field);
    const item = itemFor(caret.startContainer);
    if (item?.firstChild && !isDiv(item.firstChild)) {
      const { startContainer, startOffset } = caret;
      unflattenElement(item);
      if (startContainer !== item) editor.selection.select(startContainer, startOffset);
      else editor.selection.selectStart(item);
    }
    const paragraph = caret.collapsed && paragraphFor(editor.getRange()?.startContainer);
    // The caret may have gone into the formatted text beside a plain letter.
    const isElsewhere =
      this.deleted?.isConnected === false && caret.startContainer.parentNode !== this.deletedFrom;
    if (paragraph && isEmpty(paragraph)) {
      emptyParagraph(paragraph, this.formatting);
      editor.selection.selectStart(paragraph);
      editor.caretFormat.goOn(null);
    } else editor.caretFormat.goOn(isElsewhere ? this.formatting : null);
    for (const empty of listFor(editor.getRange()?.startContainer)?.querySelectorAll('li:empty') ?? [])
      empty.remove();
  }
}
