/*
 * Gives the note's desktop markup; executing without a `dispatch` just answers true and writes
 * nothing.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { blockNote } from './blockNote.carried';

export const presentationCommand: CommandModule = {
  execCommand: ({ dispatch, view }) => !dispatch || blockNote().toBlockNoteDocument(view),
  queryCommandValue: ({ view }) => blockNote().toBlockNoteDocument(view),
};
