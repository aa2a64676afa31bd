import { zeroWidthSpace } from '../../base/dom/emptiness';
import {
  isBlockNode,
  isImageLikeElement,
  isInlineWrapper,
  isTextNode,
  matches,
} from '../../base/dom/nodeKinds';
import { EventType } from '../../base/field/eventTypes';
import { pageCommands } from '../../base/host/pageCommands';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { createFromPoints, selectNodeContents, selectRange } from '../../base/range/rangePoints';
import { updateCounter } from '../../base/store/actions';
import { dispatch, store } from '../../base/store/pageStore';
import { renderedText } from '../information/renderedText';

/** Whether the selection only crosses from one block to the next. */
function holdsNothing(range: Range): boolean {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  // Nearly every selection is told by its ends; only the others are looked through.
  if (isTextNode(startContainer) && startOffset < startContainer.length) return false;
  if (isTextNode(endContainer) && endOffset > 0) return false;
  const content = range.cloneContents();
  return !content.textContent && !content.querySelector('img, hr, vq-media, vq-table, table');
}

/** Looks after the note as a whole: clicks into it, its last line, and the count of its characters. */
export class NoteListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** Lines are being selected by the keyboard, from edge to edge. */
  private isSelectingLines = false;

  constructor() {
    super('dravo.listeners.NoteListener');
  }

  override handleKeyDown({ key, shiftKey }: KeyboardEvent): void {
    this.isSelectingLines = shiftKey && key.startsWith('Arrow') && !this.isSelectingLines;
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    const wasSelectingLines = this.isSelectingLines;
    this.isSelectingLines = false;
    if (!range || !editor.field.contains(range.commonAncestorContainer)) return;
    const { startContainer, endContainer, collapsed } = range;
    if (!collapsed) {
      // Only a selection that leaves its node can be empty.
      if (wasSelectingLines || startContainer === endContainer || !editor.multirange.isEmpty()) return;
      if (!holdsNothing(range)) return;
      const start = range.cloneRange();
      start.collapse(true);
      selectRange(start);
    } else if (isInlineWrapper(startContainer) && !startContainer.firstChild) {
      startContainer.textContent = zeroWidthSpace;
      selectNodeContents(startContainer);
    }
  }

  override handleClick({ target, clientX, clientY }: MouseEvent): void {
    const editor = this.editor!;
    if (editor.readOnly) {
      editor.dispatchEvent(EventType.ACTION_DENIED, { reason: { readOnly: true } });
      return;
    }
    const restores = !editor.config.stayInEditMode || !editor.field.contains(target as Node);
    // Without a caret of its own, a click has none to restore.
    if (restores) editor.saveRange(createFromPoints(clientX, clientY) ?? undefined);
    editor.enterEditMode({ range: restores || undefined, focus: restores });
  }

  override handleDelayedChange(): void {
    const { field, context } = this.editor!;
    const last = field.lastElementChild;
    if (!last) return;
    if (store.getState().components.counter.show && !context.isComposing)
      dispatch(updateCounter(renderedText(field).replaceAll('\n', '').length));
    const endsInBlock = [...last.childNodes].some(
      node => isBlockNode(node) || (isImageLikeElement(node) && !matches(node, '.vq-todo')),
    );
    if (endsInBlock) field.append(createParagraph());
  }

  override handleDoubleClick(): void {
    pageCommands().notifyAsync('doubleClicked', { name: 'content' });
  }

  override handleWindowResize(): void {
    pageCommands().notifyAsync('refind');
  }
}
