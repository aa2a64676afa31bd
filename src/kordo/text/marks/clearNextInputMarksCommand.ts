import type { CommandModule } from '../../base/commands/commandModule';
import { isLineHeightMark } from '../../base/document/lineHeightMarks';
import { marksInEffect } from './marksInEffect';

/** What is typed next is plain, but for the paragraph's line height. */
export const clearNextInputMarksCommand: CommandModule = {
  execCommand({ state, dispatch }) {
    if (!state.selection.empty) return false;
    dispatch?.(state.tr.setStoredMarks(marksInEffect(state).filter(isLineHeightMark)));
    return true;
  },
};
