import { isSeeminglyEmpty } from '../base/dom/emptiness';
import { getLeadingTodo, isTodo } from '../base/dom/getLeadingTodo';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { nodesIn } from '../base/range/nodesIn';
import { normalize } from '../base/range/normalize';

/**
 * Who selects the words of a line means the box before them, too. A selection that begins at a line's end has none of
 * its words.
 */
export function selectedTodos(range: Range): Set<HTMLElement> {
  const words = normalize(range).cloneRange();
  const line = paragraphFor(words.startContainer);
  if (line) words.setEnd(line, line.childNodes.length);
  const leading = line && !isSeeminglyEmpty(words.cloneContents()) ? getLeadingTodo(line) : null;
  return new Set([leading, ...nodesIn(range)].filter(isTodo));
}
