import { endsSelecting } from '../../../common/dom/isStill';
import { dissolveLink } from '../../base/dom/links';
import { holdBlanks } from '../../base/dom/mendBlanks';
import { closest, endContent, getNodeLength, inlineAncestors, startContent } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { giveBlocksLines, paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { firstSelectedElement } from '../../base/range/firstSelectedElement';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { withWholeCard } from '../../base/range/withWholeCard';
import { deleteAcrossLines } from '../../base/structure/deleteAcrossLines';
import { typeBehind } from '../../base/styles/typeBehind';

/** The link, or what ends with it: a comment on the link is none on what comes behind. */
function endingWith(link: HTMLElement): HTMLElement {
  const isComment = (each: HTMLElement) =>
    each.matches('vq-comment') && endContent(each) === endContent(link);
  return inlineAncestors(link).find(isComment) ?? link;
}

/** Tells of clicks on links, and lets a link end where its text ends. */
export class LinkListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.LinkListener');
  }

  private press?: MouseEvent;
  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    // Before a table's cell, say, takes it.
    const keep = (event: MouseEvent) => {
      this.press = event;
    };
    editor.listen(editor.field, 'mousedown', keep, true);
  }

  /** The host opens the link: followed here, it would take the note off the page. */
  override handleClick(event: MouseEvent): boolean {
    const links = ':is(a, area)[href]:not([href=""])';
    const link = closest(event.target as Node, links) as HTMLAnchorElement | null;
    if (!link || !this.editor!.field.contains(link)) return false;
    event.preventDefault();
    if (endsSelecting(this.press, event)) return true;
    const { left, top } = link.getBoundingClientRect();
    this.editor!.dispatchEvent(EventType.LINK_CLICK, {
      target: link,
      data: {
        href: link.href,
        module: 'link',
        left: left + window.scrollX,
        top: top + window.scrollY,
        width: link.offsetWidth,
        height: link.offsetHeight,
      },
    });
    return true;
  }

  /** The link whose text ends at the caret. */
  private linkBeforeCaret(): HTMLElement | null {
    const range = this.editor!.getRange();
    if (!range?.collapsed) return null;
    const { startContainer, startOffset } = range;
    const link = closest(startContainer, 'a[href]:not([href=""])');
    if (!link?.textContent || endContent(link) !== endContent(startContainer)) return null;
    return startOffset === getNodeLength(startContainer) ? link : null;
  }

  /** A new line after a link has the link's looks, and is none. */
  override handleKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Enter' || event.shiftKey || !this.editor!.inEditMode()) return false;
    const link = this.linkBeforeCaret();
    const around = link && paragraphFor(link);
    if (!around || endContent(around) !== endContent(link) || around.matches('li, li > *')) return false;
    const editor = this.editor!;
    event.preventDefault();
    editor.dispatchBeforeChange();
    giveBlocksLines(editor.getRange());
    const block = paragraphFor(link)!;
    const text = this.styledLike(link);
    text.append(document.createElement('br'));
    let content = text;
    for (let at = link.parentElement!; at !== block; at = at.parentElement!) {
      const around = at.cloneNode(false) as HTMLElement;
      around.append(content);
      content = around;
    }
    const line = block.cloneNode(false) as HTMLElement;
    line.removeAttribute('id');
    line.append(content);
    block.after(line);
    selectRange(fromInfo({ container: text, offset: 0 }));
    editor.dispatchChange();
    return true;
  }

  /** What is written over a link, or over its end, is none: else its first letter would be one, and the others not. */
  private releaseSelected(): void {
    const selected = this.editor!.getRange();
    const link = closest(firstSelectedElement(selected), 'a[href]:not([href=""])');
    if (!selected || selected.collapsed || !link?.contains(selected.endContainer)) return;
    const range = selected.cloneRange();
    if (!link.contains(range.startContainer)) range.setStart(startContent(link), 0);
    const rest = document.createRange();
    rest.selectNodeContents(link);
    rest.setStart(range.endContainer, range.endOffset);
    if (String(rest)) return;
    const whole = withWholeCard(range);
    if (whole !== range) whole.setEndAfter(link);
    if (whole !== range || String(range) !== link.textContent) {
      this.editor!.undoRedo?.makeRoom(() => {
        if (deleteAcrossLines(range)) return true;
        holdBlanks(whole);
        whole.deleteContents();
        return true;
      });
      return;
    }
    this.editor!.dispatchBeforeChange();
    const [first, last] = [startContent(link), endContent(link)];
    dissolveLink(link);
    this.editor!.selection.select(first, 0, last, getNodeLength(last));
  }

  override handleCompositionStart(): void {
    this.releaseSelected();
  }

  /** What is written at a link's end stands after it. An input method needs its text where it began. */
  override handleBeforeInput(event: InputEvent): void {
    if (event.inputType === 'insertText') this.releaseSelected();
    const link = event.inputType === 'insertText' && event.data && this.linkBeforeCaret();
    if (!link) return;
    typeBehind(this.editor!, endingWith(link), event, text => {
      const styled = this.styledLike(link);
      styled.append(text);
      return styled;
    });
  }

  private styledLike(link: HTMLElement): HTMLElement {
    const text = document.createElement('span');
    const style = link.getAttribute('style');
    if (style) text.setAttribute('style', style);
    return text;
  }
}
