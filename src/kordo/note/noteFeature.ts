/*
 * Ties the names under which commands are called to the modules that carry them out, and lists the
 * plugins that go with them. The whole command table passes through inUndoSteps before it becomes
 * the feature's commands, undo and redo included. No logic of its own lives here: a command is
 * added by importing its module and giving it a key. The keys mix lower case and camel case, as in
 * plainContent beside tablecontent, so a caller has to match the spelling exactly.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { caretLocationPlugin } from './changes/caretLocationPlugin';
import { changesPlugin } from './changes/changesPlugin';
import { changesCommand } from './content/changesCommand';
import { contentCommand } from './content/contentCommand';
import { hiddenElementsPlugin } from './content/hiddenElementsPlugin';
import { locateAwarenessCommand, rteVersionCommand } from './content/realtimeCommands';
import { rteContentCommand } from './content/rteContentCommand';
import { writtenLinePlugin } from './content/writtenLinePlugin';
import { fieldHistoryPlugin } from './fieldHistoryPlugin';
import { redoCommand, undoCommand } from './historyCommands';
import {
  countCommand,
  displayCounterCommand,
  plainContentCommand,
  setNoteGuidCommand,
  statsCommand,
  tableContentCommand,
  titleCommand,
} from './information/noteInformationCommands';
import { applyTemplateCommand, createTemplateCommand } from './templates/templateCommands';

/** The note as a whole: loaded and saved, its history, what the host hears and asks of it. */
export const noteFeature: EditorFeature = {
  commands: inUndoSteps({
    content: contentCommand,
    rtecontent: rteContentCommand,
    locateawarenesspos: locateAwarenessCommand,
    rteversion: rteVersionCommand,
    changes: changesCommand,
    undo: undoCommand,
    redo: redoCommand,
    stats: statsCommand,
    count: countCommand,
    plainContent: plainContentCommand,
    title: titleCommand,
    setnoteguid: setNoteGuidCommand,
    displayCounter: displayCounterCommand,
    tablecontent: tableContentCommand,
    createtemplate: createTemplateCommand,
    applytemplate: applyTemplateCommand,
  }),
  // A function rather than a list, so that each call builds its own plugin instances instead of
  // sharing one set between editors.
  plugins: () => [
    changesPlugin(),
    caretLocationPlugin(),
    hiddenElementsPlugin(),
    writtenLinePlugin(),
    fieldHistoryPlugin(),
  ],
};
