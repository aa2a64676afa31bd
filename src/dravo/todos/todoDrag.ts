/*
 * Lets a whole line be dragged by its check box: the hint marks the box, while the node that moves
 * is the block around it.
 */
import { isTodo } from '../base/dom/getLeadingTodo';
import { inlineRect } from '../base/dom/inlineRect';
import { isBlockNode, matches } from '../base/dom/nodeKinds';
import { getAncestor } from '../base/dom/walkNodes';
import type { DragProvider } from '../base/drag/DragProvider';
import { allTodos } from './todo';

/** A check box is the handle of its whole line. */
export const todoDrag: DragProvider = {
  getHintedNode: ({ target }) => (isTodo(target as Node) ? (target as Node) : null),

  getDraggableTarget(node) {
    const block = isTodo(node) ? getAncestor(node, isBlockNode, true) : null;
    // A box whose block is not a `div` gives null, so it offers nothing to drag.
    return matches(block, 'div') ? block : null;
  },

  getDragContentTypes: () => ['TODO'],

  getDraggedNodes: ({ target }) => [target!],

  getHintRect: ({ target }) => inlineRect(target!),

  /** The line's text, without formatting. */
  getGhostImage(line) {
    const ghost = document.createElement('div');
    ghost.className = 'vq-dragdrop-todoitem-ghost';
    // The shallow clone keeps the box's attributes, so the ghost shows the same checked state.
    ghost.append(allTodos(line)[0].cloneNode(), line.textContent ?? '');
    return ghost;
  },
};
