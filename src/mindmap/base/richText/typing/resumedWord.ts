import { ResumedWord } from '../../../../common/dom/ResumedWord';
import type { RichTextEditor } from '../RichTextEditor';

/** Those whose word a command is ending. */
const interrupted = new WeakSet<RichTextEditor>();

/** A command draws the text anew: the keyboard may not notice, and go on with its word. */
export function interruptWord(editor: RichTextEditor, end: () => void): void {
  interrupted.add(editor);
  end();
  interrupted.delete(editor);
}

function rangeBeforeCaret(letters: string): StaticRangeInit | undefined {
  const { isCollapsed, focusNode: text, focusOffset: end } = document.getSelection()!;
  const start = end - letters.length;
  if (isCollapsed && text instanceof Text && start >= 0 && text.data.slice(start, end) === letters)
    return { startContainer: text, startOffset: start, endContainer: text, endOffset: end };
}

/** A text that others have written in meanwhile comes in an editor of its own, and the keyboard goes on there. */
const word = new ResumedWord(letters => rangeBeforeCaret(letters) !== undefined);

/** For phones' keyboards: a word that is composed on after it was interrupted stands there once. */
export function resumedWord(editor: RichTextEditor) {
  return {
    start: () => word.start(),
    /** What is selected gives way to the word that comes now. */
    update({ data }: { data: string }): void {
      const letters = word.update(data);
      const range = letters && rangeBeforeCaret(letters);
      if (range)
        document
          .getSelection()!
          .setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);
    },
    end(): void {
      if (!interrupted.has(editor)) word.end();
    },
  };
}
