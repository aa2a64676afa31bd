import { changeTagName, flattenElement } from '../dom/changeNodes';
import { contentSelector, isSeeminglyEmpty, zeroWidthSpace } from '../dom/emptiness';
import { twinOf } from '../dom/liftOutOf';
import { linkFor } from '../dom/links';
import { holdBlanks } from '../dom/mendBlanks';
import { isHeader, isInlineWrapper, isPhrase, isTextNode } from '../dom/nodeKinds';
import { endContent, startContent } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { withWholeCard } from '../range/withWholeCard';
import { formattingAt } from '../styles/CaretFormat';
import { emptyParagraph, giveBlocksLines } from './paragraph';

/**
 * Moves what follows the caret out of the paragraph, with a copy of each element around it. The copy
 * of the paragraph isn't in the document yet.
 */
export function splitTree(paragraph: HTMLElement, caret: Range): HTMLElement {
  holdBlanks(caret, true);
  const rest = document.createRange();
  const { startContainer, startOffset } = withWholeCard(caret);
  rest.setStart(startContainer, startOffset);
  rest.setEnd(paragraph, paragraph.childNodes.length);
  const content = rest.extractContents();
  const next = twinOf(paragraph);
  next.append(content);
  // Behind a picture and an empty text, browsers compose a word in the next line.
  for (const half of [paragraph, next]) half.normalize();
  // A link that ends or begins at the caret leaves nothing on the other side.
  for (const edge of [endContent(paragraph), startContent(next)]) {
    const link = linkFor(edge);
    if (link && isSeeminglyEmpty(link)) flattenElement(link);
  }
  return next;
}

/** Formatting that ends or begins at the caret leaves an empty element on the other side: Safari would not write there. */
export function removeEmptyEdge(half: HTMLElement, edgeOf: (node: Node) => Node): void {
  const isLeftOver = (node: Node) =>
    isInlineWrapper(node) || isPhrase(node) || (isTextNode(node) && !node.data.replace(zeroWidthSpace, ''));
  for (let edge = edgeOf(half); isLeftOver(edge); edge = edgeOf(half)) (edge as ChildNode).remove();
}

interface Halves {
  newParagraph: HTMLElement;
  oldParagraph: HTMLElement;
}

/** Breaks the paragraph at the caret into two; the caret goes to the second. */
export function splitParagraph(editor: Editor): Halves | false {
  if (!editor.selection.getSelection()) return false;
  if (!editor.selection.getSelection()!.collapsed) editor.execCommand('delete', 'selection');
  giveBlocksLines(editor.getRange());
  return editor.caretFormat.keep(() => {
    const { start, range } = editor.selection.getSelection()!;
    const oldParagraph = start.paragraph;
    if (!oldParagraph) return false;
    const formatting = formattingAt(range.startContainer);
    let newParagraph = splitTree(oldParagraph, range);
    for (const half of [newParagraph, oldParagraph])
      if (!half.textContent?.replaceAll(zeroWidthSpace, '') && !half.querySelector(contentSelector))
        emptyParagraph(half, formatting);
      else removeEmptyEdge(half, half === newParagraph ? startContent : endContent);
    oldParagraph.after(newParagraph);
    if (isHeader(newParagraph)) newParagraph = changeTagName(newParagraph, 'div');
    editor.selection.selectStart(newParagraph);
    return { newParagraph, oldParagraph };
  });
}
