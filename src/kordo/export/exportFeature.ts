import type { EditorFeature } from '../base/editor/EditorFeature';
import { presentationCommand } from './blockNote/presentationCommand';
import { printModeCommand } from './print/printModeCommand';
import { screenshotModeCommand } from './snapshot/screenshotMode';
import { snapshotCommand, snapshotFinishCommand, snapshotStartCommand } from './snapshot/snapshotCommands';
import { exportWordCommand } from './word/exportWordCommand';
import './export.css';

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
