/*
 * Gathers the commands and plugins that decide how a note is shown into one feature for the
 * editor. The commands come from the neighbouring modules and pass together through inUndoSteps
 * before they are registered. Each key is the name that a command is called by, and its spelling
 * follows no single pattern: setscrolltop is all lower case, scrollToCursor is not. Changing a key
 * therefore changes what callers must send, while the constants can be renamed freely.
 */
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { darkModePlugin } from './darkModePlugin';
import { editorStatePlugin } from './editorStatePlugin';
import { fullsizeCommand } from './fullsizeCommand';
import { boundsCommand, setMarginCommand, zoomScaleCommand } from './layoutCommands';
import { noteWidthPlugin } from './noteWidthPlugin';
import { changePageSettingCommand, resetSelectionCommand, toggleNavBarCommand } from './pageSettingCommands';
import {
  expandMobileContainerCommand,
  scrollIntoViewCommand,
  scrollToBottomCommand,
  scrollToCursorCommand,
  setScrollTopCommand,
} from './scrollCommands';
import {
  confirmAudioMarkCommand,
  darkModeCommand,
  diffModeCommand,
  focusHeaderCommand,
  graphCommand,
  hideSmartTableMenuCommand,
  saveLogInfoCommand,
  selectionCoordsCommand,
  unselectCommand,
} from './viewCommands';

/** How the note is shown: its width, margins, size and colours, and the part that one sees. */
export const viewFeature: EditorFeature = {
  commands: inUndoSteps({
    setmargin: setMarginCommand,
    bounds: boundsCommand,
    zoomscale: zoomScaleCommand,
    changePageSetting: changePageSettingCommand,
    toggleNavBar: toggleNavBarCommand,
    resetSelection: resetSelectionCommand,
    fullsize: fullsizeCommand,
    scrollIntoView: scrollIntoViewCommand,
    setscrolltop: setScrollTopCommand,
    scrolleditortobottom: scrollToBottomCommand,
    scrollToCursor: scrollToCursorCommand,
    expandmobilecontainer: expandMobileContainerCommand,
    darkmode: darkModeCommand,
    confirmaudiomark: confirmAudioMarkCommand,
    focusheader: focusHeaderCommand,
    graph: graphCommand,
    hidesmarttablemenu: hideSmartTableMenuCommand,
    selectioncoords: selectionCoordsCommand,
    unselect: unselectCommand,
    diffmode: diffModeCommand,
    saveLogInfo: saveLogInfoCommand,
  }),
  // A function, so that each call makes new plugins instead of sharing the same ones.
  plugins: () => [editorStatePlugin(), noteWidthPlugin(), darkModePlugin()],
};
