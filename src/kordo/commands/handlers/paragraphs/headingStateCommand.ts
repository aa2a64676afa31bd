/*
 * Answers with the open note's guid and its folded block ids, read anew at each query, or with
 * false when the configured mode is history.
 */
import type { CommandModule } from '../../../base/commands/commandModule';
import { editorConfig } from '../../../base/config/editorConfig';
import { editorStore } from '../../../base/store/editorStore';
import { foldedBlockIds } from '../../../base/utils/foldedBlocks';

export const headingStateCommand: CommandModule = {
  queryCommandValue: ({ state }) =>
    editorConfig.getConfig()?.mode !== 'history' && {
      noteGuid: editorStore.getState().noteInformation.guid,
      folded: foldedBlockIds(state),
    },
};
