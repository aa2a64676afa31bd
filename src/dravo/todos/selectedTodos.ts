import { paragraphFor } from '../base/paragraphs/paragraph';
import { nodesIn } from '../base/range/nodesIn';
import { normalize } from '../base/range/normalize';
import { getLeadingTodo } from './getLeadingTodo';
import { isTodo } from './todo';

/** Who selects the words of a line means the box before them, too. */
export function selectedTodos(range: Range): Set<HTMLElement> {
  const line = paragraphFor(normalize(range).startContainer);
  return new Set([line && getLeadingTodo(line), ...nodesIn(range)].filter(isTodo));
}
