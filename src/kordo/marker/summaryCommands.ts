/*
 * Reads or removes the top-level blocks that have a marker kind. Their texts are joined with
 * nothing in between, and all of them are deleted in one transaction.
 */
import type { CommandModule } from '../base/commands/commandModule';
import { markerKind } from '../base/schema/markerGroupFinder';

/** The texts of all passages that the reader marked, and the notes on them. */
export const summaryCommand: CommandModule = {
  queryCommandValue: ({ state: { doc } }) =>
    doc.children
      .filter(node => markerKind(node))
      .map(node => node.textContent)
      .join(''),
};

export const removeSummaryCommand: CommandModule = {
  execCommand({ state: { doc, tr }, dispatch }) {
    const found: { from: number; to: number }[] = [];
    doc.forEach((node, pos) => {
      // Collected last first, so that deleting one block doesn't shift the positions of those
      // still to go.
      if (markerKind(node)) found.unshift({ from: pos, to: pos + node.nodeSize });
    });
    if (dispatch) {
      for (const { from, to } of found) tr.delete(from, to);
      dispatch(tr.scrollIntoView());
    }
    return true;
  },
  queryCommandEnabled: () => false,
};
