/*
 * Gathers the commands and plugins for the look of letters into one feature. Several names share a
 * module, which tells them apart by the name in the call, as `toggleMarkCommand` does to find its
 * mark. The whole table goes through `inUndoSteps` before the editor gets it.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { foreColourCommand, highlightCommand } from './colourCommands';
import { injectFontCommand, setDefaultFontCommand } from './fontCommands';
import { fontNameCommand } from './fontNameCommand';
import { fontSizeCommand } from './fontSizeCommand';
import { formatAfterWordPlugin } from './formatAfterWordPlugin';
import { formatPainterCommand } from './formatPainterCommand';
import { formatPainterPlugin } from './formatPainterPlugin';
import { setFontsInfoCommand, setRecentlyUsedFontsCommand } from './hostFontCommands';
import { letterCase } from './letterCase.carried';
import { clearNextInputMarksCommand, removeFormatCommand } from './removeFormatCommand';
import { toggleMarkCommand } from './toggleMarkCommand';

/**
 * The module is looked up through `letterCase()` at each call, not when the table is built. Only
 * `execCommand` is passed on, so a query under these three names finds no `queryCommandValue`
 * here.
 */
const changeCaseCommand: CommandModule = {
  execCommand: call => letterCase().changeCaseCommand.execCommand?.(call),
};

/** What letters look like. */
export const marksFeature: EditorFeature = {
  commands: inUndoSteps({
    bold: toggleMarkCommand,
    italic: toggleMarkCommand,
    underline: toggleMarkCommand,
    strikethrough: toggleMarkCommand,
    subscript: toggleMarkCommand,
    superscript: toggleMarkCommand,
    code: toggleMarkCommand,
    fontname: fontNameCommand,
    fontsize: fontSizeCommand,
    forecolor: foreColourCommand,
    highlight: highlightCommand,
    capitalize: changeCaseCommand,
    lowercase: changeCaseCommand,
    uppercase: changeCaseCommand,
    removeformat: removeFormatCommand,
    clearnextinputmarks: clearNextInputMarksCommand,
    formatpainter: formatPainterCommand,
    setFontsInfo: setFontsInfoCommand,
    setRecentlyUsedFonts: setRecentlyUsedFontsCommand,
    injectfont: injectFontCommand,
    setDefaultFont: setDefaultFontCommand,
  }),
  // Plugins are made anew on each call, since `formatAfterWordPlugin` keeps its composition in
  // local variables that two editors must not share.
  plugins: () => [formatPainterPlugin(), formatAfterWordPlugin()],
};
