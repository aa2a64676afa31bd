/*
 * Commands for whole blocks: delete or convert the one at a position, collect or remove the marked
 * passages, and place an insert block. Without `dispatch` they run as a trial and change nothing.
 * Deleting, converting and placing work through the view, so there `dispatch` merely tells a real
 * run from a trial; removing the passages dispatches its own transaction.
 */
import type { CommandModule } from '../../../base/commands/commandModule';
import { markerKind } from '../../../base/schema/markerGroupFinder';
import { blockActions } from '../../tools/convertMenu/blockActions';
import { blockTypeOf } from '../../tools/convertMenu/blockTypeOf';
import { canPlaceInsertBlock, placeInsertBlock } from '../../tools/insertMenu/placeInsertBlock';
import { nodeAt } from './nodeAt';

export const deleteBlockCommand: CommandModule<{ pos: number }> = {
  execCommand({ value, state: { doc }, dispatch, view }) {
    const node = nodeAt(doc, value?.pos);
    if (!value || !node) return false;
    if (dispatch) blockActions(view, node, node.type.name, value.pos).del();
    return true;
  },
};

export const convertBlockCommand: CommandModule<{ pos: number; blockType: string }> = {
  execCommand({ value, state: { doc }, dispatch, view }) {
    // A trial answers true without looking at the position, so a real run can still return false.
    if (!dispatch) return true;
    const node = nodeAt(doc, value?.pos);
    if (!value || !node) return false;
    const type = blockTypeOf(node);
    blockActions(view, node, type, value.pos).convert(value.blockType);
    // Documents are immutable, so a different object means that the conversion changed something.
    return view.state.doc !== doc;
  },
};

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
      // Collected last first, so that a deletion doesn't shift the ranges still to come. With 0–5
      // and 9–12, the later goes first and 0–5 stays valid.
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

export const placeInsertBlockCommand: CommandModule<{ scrollIntoView?: boolean; focus?: boolean }> = {
  execCommand({ value, state, dispatch, view }) {
    if (!dispatch) return canPlaceInsertBlock(state);
    const placed = placeInsertBlock(view, value?.scrollIntoView);
    // The view gets the focus even when nothing could be placed.
    if (value?.focus) view.focus();
    return placed;
  },
};
