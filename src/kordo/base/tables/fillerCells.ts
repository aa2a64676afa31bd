import type { Node } from 'prosemirror-model';

/**
 * Cells that this page has filled up a short row of a shared table with: the shared document lacks them until
 * somebody uses them. What a cell writes of itself is no use of it.
 */
export const fillerCells = new WeakSet<Node>();
