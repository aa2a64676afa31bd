/*
 * Offers deleting, converting and inserting blocks as editor commands. The first two find their
 * block by position with toldBlock and leave the work to blockActions. A call without dispatch
 * only asks whether the command can run, and changes nothing.
 */
import type { CommandModule } from '../base/commands/commandModule';
import { toldBlock } from '../base/document/toldBlocks';
import { blockActions } from './convertMenu/blockActions';
import { blockTypeOf } from './convertMenu/blockTypeOf';
import { canPlaceInsertBlock, placeInsertBlock } from './insertMenu/placeInsertBlock';

export const deleteBlockCommand: CommandModule<{ pos: number }> = {
  execCommand({ value, state: { doc }, dispatch, view }) {
    const block = toldBlock(doc, value?.pos);
    if (!block) return false;
    if (dispatch) blockActions(view, block.node, block.node.type.name, block.pos).del();
    return true;
  },
};

export const convertBlockCommand: CommandModule<{ pos: number; blockType: string }> = {
  execCommand({ value, state: { doc }, dispatch, view }) {
    // The question is answered with yes before position and kind are looked at; only a real run
    // finds out that a conversion is refused.
    if (!dispatch) return true;
    const block = toldBlock(doc, value?.pos);
    if (!value || !block) return false;
    const type = blockTypeOf(block.node);
    blockActions(view, block.node, type, block.pos).convert(value.blockType);
    // Documents are immutable, so a different object means that something was converted. Code made
    // into code keeps its document, and answers false.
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
