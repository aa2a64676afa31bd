/*
 * Answers a query with the note's guid and the ids of its folded blocks, or with `false` while the
 * configured mode is 'history'.
 */
import { foldedBlockIds } from '../../base/blocks/foldedBlocks';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { editorStore } from '../../base/store/editorStore';

export const headingStateCommand: CommandModule = {
  queryCommandValue: ({ state }) =>
    editorConfig.getConfig()?.mode !== 'history' && {
      noteGuid: editorStore.getState().noteInformation.guid,
      folded: foldedBlockIds(state),
    },
};
