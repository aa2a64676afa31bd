import { hearOfGoneWord } from '../../../common/dom/composedWord';
import { isFollowedByContent, zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isLi, isTd, isTextNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { isPhoneClient } from '../../base/editor/env';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { normalize } from '../../base/range/normalize';
import { fromInfo, placeCaretAfter, selectNodeContents, selectRange } from '../../base/range/rangePoints';

function removePlaceholders(node: Node | null): void {
  if (!isTextNode(node)) return;
  // One by one: a caret in the text keeps its place.
  for (let at = node.data.lastIndexOf(zeroWidthSpace); at >= 0; at = node.data.lastIndexOf(zeroWidthSpace))
    node.deleteData(at, 1);
}

/** The text beside a caret that stands at the edge of its own. */
function neighbourText(text: Text, field: Node, step: 'previousNode' | 'nextNode'): Text | null {
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  walker.currentNode = text;
  let found = walker[step]() as Text | null;
  while (found && !found.data) found = walker[step]() as Text | null;
  return found;
}

/** Looks after the caret around unseen characters, behind pressed pictures, and while words are composed. */
export class SelectionListener extends BasePlugin {
  /** Keeps the styles of a text whose composition has taken all of it away. */
  private wrapper: HTMLElement | null = null;

  constructor() {
    super('dravo.listeners.SelectionListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    const { field, life } = editor;
    const endWord = () => field.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true }));
    life.onEnd(hearOfGoneWord(field, endWord));
  }

  /** A word also ends after the note was locked within it. */
  override isEnabled(editor: Editor): boolean {
    return super.isEnabled(editor) || (editor === this.editor && editor.context.isComposing);
  }

  /** A caret directly in an item or a cell goes into the text there. */
  private adjustInCell(range: Range | null): Range | null {
    if (!range || !(isLi(range.startContainer) || isTd(range.startContainer))) return range;
    const inText = normalize(range);
    return inText.startContainer === range.startContainer ? range : selectRange(inText);
  }

  /** The caret goes behind what is pressed: left where it was, the next key would delete what is there. */
  override handleClick({ target, shiftKey }: MouseEvent): void {
    const picture = target as HTMLElement;
    const isTouched = isPhoneClient(this.editor!.config.client);
    // The note's own pictures are selected, and a tap on a file opens it.
    const kinds = `img:not([class]), img.vq-richlink${isTouched ? '' : ', img.vq-media-file'}`;
    if (!shiftKey && picture.isContentEditable && matches(picture, kinds)) placeCaretAfter(picture);
  }

  /** The arrow keys step over a character that nobody sees. */
  override handleKeyDown({ key }: KeyboardEvent): void {
    const current = this.editor!.getRange();
    if (!current?.collapsed) return;
    const range = this.adjustInCell(current)!;
    const { startContainer: text, startOffset: at } = range;
    const isLeft = key === 'ArrowLeft';
    if ((!isLeft && key !== 'ArrowRight') || !isTextNode(text)) return;
    const isAtEdge = at === (isLeft ? 0 : text.length);
    const target = isAtEdge
      ? neighbourText(text, this.editor!.field, isLeft ? 'previousNode' : 'nextNode')
      : text;
    if (!target) return;
    const from = isAtEdge ? (isLeft ? target.length : 0) : at;
    const offset = isLeft ? from - 1 : from + 1;
    if (target.data[isLeft ? offset : from] === zeroWidthSpace)
      selectRange(fromInfo({ container: target, offset }));
  }

  override handleBeforeInput({ inputType }: InputEvent): void {
    const range = inputType === 'deleteCompositionText' && this.editor!.getRange();
    if (!range) return;
    const { startContainer: text, startOffset, endContainer, endOffset } = range;
    if (!isTextNode(text) || text !== endContainer || startOffset !== 0 || endOffset !== text.length) return;
    if (this.wrapper?.contains(text)) return;
    this.wrapper = document.createElement('span');
    text.replaceWith(this.wrapper);
    this.wrapper.append(text, zeroWidthSpace);
  }

  override handleInput({ inputType }: InputEvent): void {
    const { wrapper } = this;
    const replaces = inputType === 'insertReplacementText' || inputType === 'insertFromComposition';
    if (wrapper && (replaces || inputType === 'insertText')) {
      wrapper.normalize();
      removePlaceholders(wrapper.firstChild);
      const written = wrapper.lastChild;
      wrapper.replaceWith(...wrapper.childNodes);
      // Moved, the text leaves the caret before itself, where the next word would go.
      if (isTextNode(written) && written.isConnected)
        selectRange(fromInfo({ container: written, offset: written.length }));
      this.wrapper = null;
    }
    if (replaces) this.keepCaret();
    if (wrapper && inputType === 'deleteCompositionText') {
      const placeholder = document.createTextNode(zeroWidthSpace);
      wrapper.append(placeholder);
      selectNodeContents(placeholder);
    }
  }

  /** After a replacement the browser may leave the caret outside the text. */
  private keepCaret(): void {
    const caret = this.editor!.getRange();
    if (!caret?.collapsed) return;
    const place = { container: caret.startContainer, offset: caret.startOffset };
    setTimeout(() => {
      const now = !this.editor?.context.isComposing && this.editor?.getRange();
      if (now && place.container.isConnected && normalize(now).startContainer !== now.startContainer)
        selectRange(fromInfo(place));
    });
  }

  override handleCompositionStart(): void {
    this.editor!.context.isComposing = true;
    this.handleTextInput();
    // Behind the break that ends a line the browser loses track of what it composes, and writes it twice.
    const caret = this.editor!.getRange();
    const before = caret?.collapsed ? caret.startContainer.childNodes[caret.startOffset - 1] : null;
    if (isBr(before) && !isFollowedByContent(before))
      selectRange(fromInfo({ container: caret!.startContainer, offset: caret!.startOffset - 1 }));
  }

  override handleCompositionEnd(): void {
    this.editor!.context.isComposing = false;
    if (this.wrapper) this.giveUp(this.wrapper);
  }

  /** No word has come: the line is what it was. */
  private giveUp(wrapper: HTMLElement): void {
    this.wrapper = null;
    wrapper.normalize();
    const text = wrapper.firstChild;
    removePlaceholders(text);
    wrapper.replaceWith(...wrapper.childNodes);
    if (isTextNode(text) && text.isConnected) this.editor!.caretFormat.release(text);
  }

  override handleTextInput(): void {
    const range = this.editor!.getRange();
    if (range?.collapsed) this.adjustInCell(range);
  }
}
