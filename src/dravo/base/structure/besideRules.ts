import { isBlockNode, isBlockObject, isHr, isTextNode, isWhitespaceNode } from '../dom/nodeKinds';
import { closest } from '../dom/walkNodes';
import { isLine } from './deleteAcrossLines';

/** The first block that follows the point, or the last before it, however deep either stands; within one cell. */
export function blockBeside(node: Node, offset: number, forward: boolean): HTMLElement | null {
  const step = forward ? 'nextSibling' : 'previousSibling';
  const inward = forward ? 'firstChild' : 'lastChild';
  const shown = (from: Node | null) => {
    let at = from;
    while (isWhitespaceNode(at)) at = at[step];
    return at;
  };
  let found = shown(node.childNodes[forward ? offset : offset - 1] ?? null);
  for (let at = node as Element; !found && !at.matches('vq-note, td, th'); at = at.parentElement!)
    found = shown(at[step]);
  while (found && !isLine(found) && !isBlockObject(found)) found = shown(found[inward]);
  return found as HTMLElement | null;
}

/** The browser lets the caret stand before and after a rule, where it is in no line and hardly shows. */
export function isBesideRule({ collapsed, startContainer: node, startOffset: at }: Range): boolean {
  if (!collapsed || isTextNode(node) || !closest(node, 'vq-note')) return false;
  const beside = [node.childNodes[at - 1], node.childNodes[at]];
  return beside.some(isHr) && beside.every(each => !each || isBlockNode(each) || isWhitespaceNode(each));
}
