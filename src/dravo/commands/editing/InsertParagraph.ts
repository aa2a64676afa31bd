import { isBr, isTextNode } from '../../base/dom/nodeKinds';
import { closest, startContent } from '../../base/dom/walkNodes';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { splitTree } from '../../base/paragraphs/splitParagraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { replaceSelection } from '../../base/range/selected';
import { withPendingStyles } from '../../base/styles/pendingStyles';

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

  override execCommandInternal(_: string, { cursorPosition }: InsertOptions = {}): unknown {
    const editor = this.editor!;
    if (!editor.getRange()) return false;
    replaceSelection(editor);
    return withPendingStyles(
      editor,
      () => {
        const caret = editor.getRange()!;
        const paragraph = paragraphFor(caret.startContainer);
        if (!paragraph?.contains(caret.startContainer) || !closest(paragraph, 'vq-note'))
          return { result: false, dontApplyStyles: true };
        const next = splitTree(paragraph, caret);
        if (!isBr(paragraph.lastElementChild)) paragraph.append(document.createElement('br'));
        paragraph.after(next);
        next.normalize();
        const first = startContent(next);
        if (!isBr(first) && !(isTextNode(first) && first.data)) {
          const parent = isTextNode(first) ? first.parentElement! : (first as Element);
          parent.append(document.createElement('br'));
        }
        if (cursorPosition === 'original') editor.selectEnd(paragraph);
        else editor.selectStart(next);
        return {
          result: true,
          node: cursorPosition === 'original' ? paragraph : next,
          dontApplyStyles: true,
        };
      },
      { delayClearStyles: true },
    );
  }
}
