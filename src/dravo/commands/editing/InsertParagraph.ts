import { flattenElement } from '../../base/dom/changeNodes';
import { isBr, isInlineObject, isTextNode } from '../../base/dom/nodeKinds';
import { closest, endContent, startContent } from '../../base/dom/walkNodes';
import { giveBlocksLines, hasVisibleContent, paragraphFor } from '../../base/paragraphs/paragraph';
import { removeEmptyEdge, splitTree } from '../../base/paragraphs/splitParagraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { replaceSelection } from '../../base/range/selected';

interface InsertOptions {
  /** Where the caret goes: to the end of the first half, or to the start of the second. */
  cursorPosition?: 'original' | 'new';
}

/** Breaks the paragraph at the caret; both halves stay what they were. */
export class InsertParagraph extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertParagraph', 'insertparagraph');
  }

  override execCommandInternal(_: string, options?: InsertOptions | null): unknown {
    const { cursorPosition } = options ?? {};
    const editor = this.editor!;
    if (!editor.getRange()) return false;
    replaceSelection(editor);
    giveBlocksLines(editor.getRange());
    return editor.caretFormat.keep(() => {
      const caret = editor.getRange()!;
      const paragraph = paragraphFor(caret.startContainer);
      if (!paragraph?.contains(caret.startContainer) || !closest(paragraph, 'vq-note')) return false;
      const next = splitTree(paragraph, caret);
      removeEmptyEdge(paragraph, endContent);
      // On an empty line the formatting waits for what comes there, and a comment doesn't.
      if (hasVisibleContent(next)) removeEmptyEdge(next, startContent);
      else for (const marker of next.querySelectorAll('vq-comment')) flattenElement(marker);
      if (!isBr(paragraph.lastElementChild)) paragraph.append(document.createElement('br'));
      paragraph.after(next);
      next.normalize();
      const first = startContent(next);
      if (!isInlineObject(first) && !(isTextNode(first) && first.data)) {
        const parent = isTextNode(first) ? first.parentElement! : (first as Element);
        parent.append(document.createElement('br'));
      }
      if (cursorPosition === 'original') editor.selection.selectEnd(paragraph);
      else editor.selection.selectStart(next);
      return true;
    });
  }
}
