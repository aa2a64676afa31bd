import {
  isBlockNode,
  isHr,
  isImageLikeElement,
  isInlineStyleNode,
  isTextNode,
  isWhitespaceNode,
  matches,
} from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { EventType } from '../../base/field/eventTypes';
import { pageCommands } from '../../base/host/pageCommands';
import { createParagraph, isParagraph, prevParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { createFromPoints, selectRange } from '../../base/range/rangePoints';
import { updateCounter } from '../../base/store/actions';
import { dispatch, store } from '../../base/store/pageStore';
import { formattingAt } from '../../base/styles/CaretFormat';
import { characterCount } from '../information/renderedText';

const shownChildren = (node: Node) =>
  [...node.childNodes].filter(child => !isTextNode(child) || child.length);

/** Nothing but one element within the other, and at most a line break in the innermost. */
function isBareEdge(node: Node): boolean {
  const [only, ...others] = shownChildren(node);
  return (
    !only ||
    (!others.length && !isTextNode(only) && !isImageLikeElement(only) && !isHr(only) && isBareEdge(only))
  );
}

/** Whether the selection only leaves one element and enters the next. */
function crossesOneBoundary(range: Range): boolean {
  const { startContainer, startOffset, endContainer, endOffset, commonAncestorContainer } = range;
  // Nearly every selection is told by its ends; only the others are looked through.
  if (isTextNode(startContainer) && startOffset < startContainer.length) return false;
  if (isTextNode(endContainer) && endOffset > 0) return false;
  if (startContainer === commonAncestorContainer || endContainer === commonAncestorContainer) return false;
  const edges = shownChildren(range.cloneContents()).filter(node => !isWhitespaceNode(node));
  return edges.length === 2 && edges.every(edge => !isTextNode(edge) && isBareEdge(edge));
}

/**
 * A triple click, and a selection that is drawn on from it, ends right before the next block: a key would then take a table
 * or a rule with the lines.
 */
function keepInLines(range: Range | null): void {
  if (!range) return;
  const { endContainer, endOffset } = range;
  const next = endContainer.childNodes[endOffset];
  if (!next || (endOffset > 0 && isParagraph(endContainer))) return;
  const last = prevParagraph(next);
  if (!last || closest(last, 'td, th, vq-adornments') || !range.intersectsNode(last)) return;
  const kept = range.cloneRange();
  kept.setEnd(last, last.childNodes.length);
  selectRange(kept);
}

/** Looks after the note as a whole: clicks into it, its last line, and the count of its characters. */
export class NoteListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** Lines are being selected from edge to edge, by the keyboard or the mouse: for a moment there may be nothing. */
  private isSelecting = false;
  /** From a triple click on. */
  private isDrawingLines = false;

  constructor() {
    super('dravo.listeners.NoteListener');
  }

  override handleKeyDown({ key, shiftKey }: KeyboardEvent): void {
    if (key.startsWith('Arrow')) this.isSelecting = shiftKey;
  }

  override handleWindowMouseDown({ detail }: MouseEvent): void {
    this.isSelecting = true;
    this.isDrawingLines = detail >= 3;
  }

  /** Of the click that follows, a link's own listener lets nobody else hear. */
  override handleWindowMouseUp(): void {
    this.isSelecting = false;
    const { editor } = this;
    if (!this.isDrawingLines) this.handleNativeSelectionChange();
    else {
      if (!editor!.readOnly) keepInLines(editor!.getRange());
      // Until now, tables haven't followed the selection.
      document.dispatchEvent(new Event('selectionchange'));
    }
  }

  override handleNativeSelectionChange(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range || !editor.field.contains(range.commonAncestorContainer)) return;
    const { startContainer, endContainer, collapsed } = range;
    if (!collapsed) {
      // Only a selection that leaves its node can be empty.
      if (this.isSelecting || startContainer === endContainer || !editor.multirange.isEmpty()) return;
      if (!crossesOneBoundary(range)) return;
      const start = range.cloneRange();
      start.collapse(true);
      selectRange(start);
    } else if (isInlineStyleNode(startContainer) && !startContainer.firstChild)
      editor.caretFormat.goOn(formattingAt(startContainer));
  }

  override handleClick({ target, clientX, clientY }: MouseEvent): void {
    const editor = this.editor!;
    if (editor.readOnly) {
      editor.dispatchEvent(EventType.ACTION_DENIED, { reason: { readOnly: true } });
      return;
    }
    const focus = !editor.config.stayInEditMode || !editor.field.contains(target as Node);
    // What was dragged over stays selected; on iOS a tap into what can't be edited moves no selection.
    const selected = editor.getRange();
    const isDragged =
      selected?.collapsed === false && editor.field.contains(selected.commonAncestorContainer);
    const keeps = isDragged && editor.config.client !== 'ios';
    const range = focus && !keeps ? createFromPoints(clientX, clientY) : null;
    editor.enterEditMode({ range, focus });
  }

  override handleDelayedChange(): void {
    const { field, context } = this.editor!;
    const last = field.lastElementChild;
    if (!last) return;
    if (store.getState().components.counter.show && !context.isComposing)
      dispatch(updateCounter(characterCount(field)));
    const endsInBlock = [...last.childNodes].some(
      node => isBlockNode(node) || (isImageLikeElement(node) && !matches(node, '.vq-todo')),
    );
    if (!endsInBlock) return;
    const { realtime, undoRedo } = this.editor!;
    const addLine = () => field.append(createParagraph());
    // As a step of a shared note's history, the line would come again after each undo.
    if (realtime) {
      if (!realtime.changedByOthers) realtime.change('lasting', addLine);
    } else if (undoRedo) undoRedo.tidyUp(addLine);
    else addLine();
  }

  override handleDoubleClick(): void {
    pageCommands().notifyAsync('doubleClicked', { name: 'content' });
  }

  override handleWindowResize(): void {
    pageCommands().notifyAsync('refind');
  }
}
