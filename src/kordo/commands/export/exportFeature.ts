import type { EditorFeature } from '../../base/editor/feature';
import {
  aiRefreshCustomConfigCommand,
  aiRequestCommand,
  aiStopCommand,
  aiWriteResultCommand,
} from './ai/aiCommands';
import { diffModeCommand } from './ai/diffModeCommand';
import { presentationCommand } from './blockNote/presentationCommand';
import { printModeCommand } from './print/printModeCommand';
import { locateAwarenessCommand, rteVersionCommand } from './print/realtimeCommands';
import {
  confirmAudioMarkCommand,
  focusHeaderCommand,
  graphCommand,
  hideSmartTableMenuCommand,
  selectionCoordsCommand,
  unselectCommand,
} from './print/viewCommands';
import { snapshotCommand, snapshotFinishCommand, snapshotStartCommand } from './snapshot/snapshotCommands';
import { exportWordCommand } from './word/exportWordCommand';
import './export.css';

/** The note in other forms: printed, as pictures, for other programs, for comparison. */
export const exportFeature: EditorFeature = {
  commands: {
    aiRefreshCustomConfig: aiRefreshCustomConfigCommand,
    aiRequest: aiRequestCommand,
    aiStop: aiStopCommand,
    aiWriteResult: aiWriteResultCommand,
    confirmaudiomark: confirmAudioMarkCommand,
    diffmode: diffModeCommand,
    exportWord: exportWordCommand,
    focusheader: focusHeaderCommand,
    graph: graphCommand,
    hidesmarttablemenu: hideSmartTableMenuCommand,
    locateawarenesspos: locateAwarenessCommand,
    presentation: presentationCommand,
    printmode: printModeCommand,
    rteversion: rteVersionCommand,
    selectioncoords: selectionCoordsCommand,
    snapshot: snapshotCommand,
    snapshotFinish: snapshotFinishCommand,
    snapshotStart: snapshotStartCommand,
    unselect: unselectCommand,
  },
};
