/*
 * Turns what a host or a browser gives for pasting into blocks that fit the place of the
 * selection, and puts them there. The command first asks whether the content was last taken from
 * this note, and may then put it back instead of inserting it. Otherwise contentFor makes plain
 * lines or filtered markup, fitContent cuts that to the place, and the selection is deleted once
 * blocks have come out. A selection outside the note goes to a form field as text. The options are
 * changed on the way, so the order of the steps counts.
 */
import { parseInert } from '../../../common/dom/inertDocument';
import { typeInField } from '../../../common/dom/typeInField';
import { isHeader, isInlineStyleNode } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { format } from '../../base/editor/format';
import { parseSafely } from '../../base/editor/parseSafely';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';
import { replaceSelection, selectedCells } from '../../base/range/selected';
import { handlePaste } from '../drag/drop';
import { inPartialTypebehind } from '../typebehind/tryReplacements';
import { fitContent, plainLines, takesOnlyText, textFor } from './fitContent';
import { behindComment, paste, pastePoint, spareBox } from './insertContent';
import {
  amendPasteMediaHtml,
  getValueType,
  MIME,
  type NormalizedPasteOptions,
  normalizeOptions,
  type PasteOptions,
} from './pasteOptions';

/** Without looks of its own, text takes those around it. */
function adjustOptionsFromContent(options: NormalizedPasteOptions, blocks: HTMLElement[]): void {
  // One such element is enough: with a bold word in the third of three blocks, the whole paste
  // counts as styled. The block itself is tested too, since querySelectorAll gives only what is
  // inside it.
  const isStyled = (element: Element) =>
    isInlineStyleNode(element) || isHeader(element) || element.hasAttribute('style');
  options.unstyled =
    !options.fromDrag && !blocks.some(block => [block, ...block.querySelectorAll('*')].some(isStyled));
}

function pasteOutside(
  box: HTMLInputElement | HTMLTextAreaElement | null,
  options: NormalizedPasteOptions,
): boolean {
  // A break has no text content, so it becomes a line feed before parsing. Otherwise a, break, b
  // would arrive in a text area as "ab".
  const html = getValueType(options, MIME.TEXT_HTML).replace(/<br\s*\/?>/gi, '\n');
  const text = getValueType(options, MIME.TEXT_PLAIN) || (parseInert(html).textContent ?? '');
  return !!box && !!text && typeInField(box, text.replaceAll('\u00a0', ' '));
}

/** On a phone such sizes would add to the one that the user chose for all text. */
function removeEmSizes(content: ParentNode): void {
  for (const element of content.querySelectorAll<HTMLElement>('[style*="font-size"]')) {
    // This takes "1.2em" and "2rem" alike, and leaves "12px".
    if (element.style.fontSize.includes('em')) element.style.removeProperty('font-size');
    // An empty attribute would still make the element count as styled in adjustOptionsFromContent.
    if (!element.getAttribute('style')) element.removeAttribute('style');
  }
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

  override execCommand(_: string, given: PasteOptions): boolean {
    const editor = this.editor!;
    const { context } = editor;
    if (!editor.getFormField() && !editor.getRange()?.intersectsNode(editor.field))
      editor.returnToPlaceOrEnd();
    let options = normalizeOptions(given, context);
    const html = !options.matchStyle && !options.fromDrag && getValueType(options, MIME.TEXT_HTML);
    const own = html && context.copyPaste.taken?.formOf(html);
    // putBack can succeed only where the selection is as the copy or cut left it, or in an empty
    // note. Failing that, the content goes on to be inserted.
    if (own && context.copyPaste.taken?.putBack()) {
      scrollSelectionIntoView(editor);
      return true;
    }
    // The browser has taken it, and written the page's looks into it.
    if (own && context.copyPaste.externalContent) options = normalizeOptions(own, context);
    const range = editor.getRange();
    if (!options.pasteValue || !range) return false;
    const [cell] = selectedCells(editor);
    if (!cell && !editor.field.contains(range.commonAncestorContainer))
      return pasteOutside(editor.getFormField(), options);
    context.pastingInPartialTypebehind = !cell && inPartialTypebehind(range);
    options.matchStyle ||= context.pastingInPartialTypebehind;
    // Nothing is deleted before it is known that something comes.
    const place = cell ?? pastePoint(range).startContainer;
    if (closest(place, '.vq-crypt[contenteditable="false"]')) return false;
    const blocks = fitContent(this.contentFor(place, options), place);
    if (!blocks.length) return false;
    adjustOptionsFromContent(options, blocks);
    editor.dispatchBeforeChange();
    if (!cell && !editor.lentSelection.isLent) spareBox(range, blocks);
    // This and the next answer are needed after replaceSelection, which alters the range and may
    // take the place itself out of the note.
    const isForText = takesOnlyText(place);
    const isReplacing = cell !== undefined || !range.collapsed;
    if (!replaceSelection(editor)) return false;
    // The selection has ended in code, and nothing is left of the line that the content was made for.
    const code = !isForText && closest(editor.getRange()!.startContainer, '.vq-code');
    if (code) editor.selection.selectStart(code.parentNode!.insertBefore(createParagraph(), code));
    const caret = pastePoint(editor.getRange()!);
    const target = isReplacing ? caret : behindComment(caret);
    const pasted = paste(blocks, target, options.matchStyle || options.unstyled);
    handlePaste(editor);
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    scrollSelectionIntoView(editor);
    editor.dispatchEvent('domupdate', { range: pasted, paste: true });
    return true;
  }

  private contentFor(place: Node, options: NormalizedPasteOptions): DocumentFragment {
    const isTextOnly = takesOnlyText(place);
    if (isTextOnly || options.matchStyle) {
      // Not through the filters: they would tell the host of files and tasks that never arrive.
      const source = parseSafely(options.pasteValue, format.CLIPBOARD);
      const holdsSection = source.querySelector('.vq-crypt, vq-crypt') !== null;
      // In code the plain flavour wins over the text of the markup, so tabs stay as written. If it
      // is empty, textFor serves.
      const asWritten = !holdsSection && closest(place, '.vq-code') && getValueType(options, MIME.TEXT_PLAIN);
      // As plain lines an encrypted section would lose its form. With matchStyle it therefore goes
      // on to the filters below, unless the place takes nothing but text.
      if (isTextOnly || !holdsSection) return plainLines(asWritten || textFor(source, place), place);
    }
    const editor = this.editor!;
    const markup = editor.config.client === 'mac' ? amendPasteMediaHtml(options) : options.pasteValue;
    const content = editor.plugins.importContents(markup, format.CLIPBOARD);
    if (/iphone|android/i.test(navigator.userAgent)) removeEmSizes(content);
    return content;
  }
}
