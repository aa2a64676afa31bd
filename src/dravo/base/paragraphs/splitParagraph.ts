import { changeTagName, flattenElement } from '../dom/changeNodes';
import { contentSelector, isEmpty, isSeeminglyEmpty, zeroWidthSpace } from '../dom/emptiness';
import { twinOf } from '../dom/liftOutOf';
import { linkFor } from '../dom/links';
import { isElementNode, isHeader, isInlineWrapper, isTextNode } from '../dom/nodeKinds';
import { endContent, startContent } from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { getCustomProperties } from '../styles/nodeStyle';
import { withPendingStyles } from '../styles/pendingStyles';
import { emptyParagraph } from './paragraph';

/**
 * Moves what follows the caret out of the paragraph, with a copy of each element around it. The copy
 * of the paragraph isn't in the document yet.
 */
export function splitTree(paragraph: HTMLElement, caret: Range): HTMLElement {
  const rest = document.createRange();
  rest.setStart(caret.startContainer, caret.startOffset);
  rest.setEnd(paragraph, paragraph.childNodes.length);
  const content = rest.extractContents();
  const next = twinOf(paragraph);
  next.append(content);
  // A link that ends or begins at the caret leaves nothing on the other side.
  for (const edge of [endContent(paragraph), startContent(next)]) {
    const link = linkFor(edge);
    if (link && isSeeminglyEmpty(link)) flattenElement(link);
  }
  // At the start of a line a plain blank doesn't show, and the browser drops it as soon as one writes there.
  const first = startContent(next);
  if (isTextNode(first) && first.data.startsWith(' ')) first.replaceData(0, 1, '\u00a0');
  return next;
}

function keepPlaceholderStyles(paragraph: HTMLElement, editor: Editor): void {
  const [only, ...others] = paragraph.children;
  const { pendingStyles } = editor.context.style;
  if (only && !others.length && isInlineWrapper(only) && isEmpty(only) && pendingStyles)
    pendingStyles.value.customProperties = getCustomProperties(only);
  for (const child of [...paragraph.childNodes])
    if (
      isElementNode(child) &&
      isInlineWrapper(child) &&
      !child.textContent &&
      !child.querySelector(`br, ${contentSelector}`)
    )
      child.remove();
}

interface Halves {
  newParagraph: HTMLElement;
  oldParagraph: HTMLElement;
}

/** Breaks the paragraph at the caret into two; the caret goes to the second. */
export function splitParagraph(editor: Editor): Halves | false {
  if (!editor.getSelection()) return false;
  if (!editor.getSelection()!.collapsed) editor.execCommand('delete');
  return withPendingStyles(editor, () => {
    const { start, range } = editor.getSelection()!;
    const oldParagraph = start.paragraph;
    if (!oldParagraph) return { result: false, dontApplyStyles: true };
    let newParagraph = splitTree(oldParagraph, range);
    if (newParagraph.textContent === zeroWidthSpace) newParagraph.textContent = '';
    keepPlaceholderStyles(newParagraph, editor);
    for (const half of [newParagraph, oldParagraph])
      if (!half.textContent?.replaceAll(zeroWidthSpace, '') && !half.querySelector(contentSelector))
        emptyParagraph(half, editor);
    oldParagraph.after(newParagraph);
    if (isHeader(newParagraph)) newParagraph = changeTagName(newParagraph, 'div');
    editor.selectStart(newParagraph);
    return { result: { newParagraph, oldParagraph }, dontApplyStyles: true };
  }) as Halves | false;
}
