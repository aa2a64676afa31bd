import type { CommandModule } from '../base/commands/commandModule';
import { nodeAt } from '../base/document/findNodes';
import { blockActions } from './convertMenu/blockActions';
import { blockTypeOf } from './convertMenu/blockTypeOf';
import { canPlaceInsertBlock, placeInsertBlock } from './insertMenu/placeInsertBlock';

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
    if (!dispatch) return true;
    const node = nodeAt(doc, value?.pos);
    if (!value || !node) return false;
    const type = blockTypeOf(node);
    blockActions(view, node, type, value.pos).convert(value.blockType);
    return view.state.doc !== doc;
  },
};

export const placeInsertBlockCommand: CommandModule<{ scrollIntoView?: boolean; focus?: boolean }> = {
  execCommand({ value, state, dispatch, view }) {
    if (!dispatch) return canPlaceInsertBlock(state);
    const placed = placeInsertBlock(view, value?.scrollIntoView);
    if (value?.focus) view.focus();
    return placed;
  },
};
