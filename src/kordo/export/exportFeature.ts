/*
 * Gathers the export commands under the names by which they are called. Those for Word and for the
 * desktop markup are built here: both compute their result from the current state or view, and
 * give it for execution as well as for a query.
 */
import type { CommandCall, CommandModule } from '../base/commands/commandModule';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { blockNote } from './blockNote/blockNote.carried';
import { printModeCommand } from './print/printModeCommand';
import { screenshotModeCommand } from './snapshot/screenshotMode';
import { snapshotCommand, snapshotFinishCommand, snapshotStartCommand } from './snapshot/snapshotCommands';
import { word } from './word/word.carried';
import './export.css';

const asWord = ({ state: { doc }, view }: Pick<CommandCall, 'state' | 'view'>) =>
  word().wordExport(doc, pos => view.nodeDOM(pos));

const exportWordCommand: CommandModule = {
  // Without `dispatch` the call only asks whether the command can run, so the answer is true and
  // no document is built.
  execCommand: context => !context.dispatch || asWord(context),
  queryCommandValue: asWord,
};

const presentationCommand: CommandModule = {
  execCommand: ({ dispatch, view }) => !dispatch || blockNote().toBlockNoteDocument(view),
  queryCommandValue: ({ view }) => blockNote().toBlockNoteDocument(view),
};

/** The note in other forms: printed, as pictures, for other programs. */
export const exportFeature: EditorFeature = {
  commands: {
    exportWord: exportWordCommand,
    screenshotmode: screenshotModeCommand,
    presentation: presentationCommand,
    printmode: printModeCommand,
    snapshot: snapshotCommand,
    snapshotFinish: snapshotFinishCommand,
    snapshotStart: snapshotStartCommand,
  },
};
