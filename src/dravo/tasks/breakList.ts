/*
 * Splits the ids of one placeholder at a task that leaves the list, opens a paragraph in the gap
 * and puts the caret there in edit mode.
 */
import { createElement } from '../base/dom/createElement';
import type { Editor } from '../base/editor/Editor';
import { createParagraph } from '../base/paragraphs/paragraph';
import { createPlaceholder, idsOf, normalizeDOMPlacement, setIds } from './placeholder';

/** Puts an empty line with the caret in the task's place: above the list, below it, or between its halves. */
export function breakList(editor: Editor, placeholder: HTMLElement, id: string): void {
  const ids = idsOf(placeholder);
  // With ids a, b, c and id b, above is [a] and below is [c]. The id must be one of the
  // placeholder's.
  const [above, below] = [ids.slice(0, ids.indexOf(id)), ids.slice(ids.indexOf(id) + 1)];
  normalizeDOMPlacement(placeholder);
  const block = placeholder.parentElement!;
  const line = createParagraph();
  const br = line.firstChild!;
  if (above.length) {
    setIds(placeholder, above);
    block.after(line);
    if (below.length)
      line.after(createElement('div', {}, createPlaceholder(editor.context.tasks.nonce++, below)));
  } else if (below.length) {
    setIds(placeholder, below);
    block.before(line);
  } else placeholder.replaceWith(br);
  // With no other task left, only the br was moved, so its parent is the old block.
  editor.selection.selectStart(br.parentNode!);
  editor.enterEditMode();
}
