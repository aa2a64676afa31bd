/*
 * Maps command names to command modules in nine themed tables, then spreads these into one object
 * that goes through inUndoSteps and becomes the feature's commands. The tables hold no logic; the
 * modules do the work. One module may stand under several names, and then has to tell its cases
 * apart by the name or value it is called with. Object keys are case-sensitive and the names mix
 * all-lowercase with camel case, so a key's spelling is part of its contract. No key occurs in two
 * tables now; if one did, the table spread later would silently replace the earlier entry.
 */
import { inUndoSteps } from '../../base/commands/undoSteps';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import {
  convertBlockCommand,
  deleteBlockCommand,
  placeInsertBlockCommand,
  removeSummaryCommand,
  summaryCommand,
} from './blocks/blockCommands';
import { codeBlockCommand } from './blocks/codeBlockCommand';
import {
  codeBlockContentCommand,
  codeBlockSettingCommand,
  copyCodeBlockCommand,
  languageSelectCommand,
} from './blocks/codeBlockCommands';
import { addPassageCommand, updatePageNumberCommand } from './book/bookNoteCommands';
import { bookFragmentCommand, userExperienceCommand } from './book/markerQueries';
import { bookmarkCommand } from './cards/bookmarkCommand';
import { baiduMapCommand, baiduPanCommand } from './cards/cardCommands';
import {
  dateCommand,
  dateTaskInfoCommand,
  deleteDateTaskCommand,
  selectDateTaskCommand,
} from './cards/dateCommands';
import { changesCommand } from './content/changesCommand';
import { contentCommand } from './content/contentCommand';
import { locateAwarenessCommand, rteVersionCommand } from './content/realtimeCommands';
import { rteContentCommand } from './content/rteContentCommand';
import { deleteCommand } from './editing/deleteCommand';
import {
  activeCommand,
  blurCommand,
  contextMenuDomCommand,
  destroyHighlightBarCommand,
  focusCommand,
  focusedInputCommand,
} from './editing/focusCommands';
import { redoCommand, undoCommand } from './editing/historyCommands';
import {
  caretLocationCommand,
  clearSelectionCommand,
  selectAllCommand,
  selectEndCommand,
  selectionCommand,
  setRangeInMouseCommand,
} from './editing/selectionCommands';
import { clearNextInputMarksCommand } from './fonts/clearNextInputMarksCommand';
import { formatPainterCommand } from './fonts/formatPainterCommand';
import { setFontsInfoCommand, setRecentlyUsedFontsCommand } from './fonts/hostFontCommands';
import { createLinkCommand } from './links/createLinkCommand';
import { linkInfoCommand, unlinkCommand } from './links/linkCommands';
import { changeCaseCommand } from './marks/changeCaseCommand';
import { foreColourCommand, highlightCommand } from './marks/colourCommands';
import { fontNameCommand } from './marks/fontNameCommand';
import { fontSizeCommand } from './marks/fontSizeCommand';
import { removeFormatCommand } from './marks/removeFormatCommand';
import { toggleMarkCommand } from './marks/toggleMarkCommand';
import {
  attachmentStatusCommand,
  audioDurationCommand,
  audioWaveDataCommand,
  hasSelectionCommand,
  onlineVideoCommand,
  playAudioCommand,
  renameAttachmentCommand,
  uploadProgressCommand,
} from './media/mediaCommands';
import { resourcesCommand } from './media/resourcesCommand';
import {
  countCommand,
  displayCounterCommand,
  plainContentCommand,
  setNoteGuidCommand,
  statsCommand,
  tableContentCommand,
  titleCommand,
} from './noteInformation/noteInformationCommands';
import { alignCommand } from './paragraphs/alignCommand';
import { headingCommand } from './paragraphs/headingCommand';
import { headingStateCommand } from './paragraphs/headingStateCommand';
import { indentCommand } from './paragraphs/indentCommand';
import { insertLineCommand } from './paragraphs/insertLineCommand';
import { insertRuleCommand } from './paragraphs/insertRuleCommand';
import { lineHeightCommand } from './paragraphs/lineHeightCommand';
import { listCommand } from './paragraphs/listCommand';
import {
  accentuateCommand,
  findBlockCommand,
  locateResourcesCommand,
  replaceCommand,
} from './search/replaceCommands';
import { searchCommand } from './search/searchCommand';
import { applyTemplateCommand, createTemplateCommand } from './templates/templateCommands';
import { controlTodosCommand, insertTodoCommand } from './todo/todoCommands';
import { diffModeCommand } from './view/diffModeCommand';
import { injectFontCommand, setDefaultFontCommand } from './view/fontCommands';
import { fullsizeCommand } from './view/fullsizeCommand';
import {
  boundsCommand,
  screenshotModeCommand,
  setMarginCommand,
  zoomScaleCommand,
} from './view/layoutCommands';
import {
  changePageSettingCommand,
  resetSelectionCommand,
  toggleNavBarCommand,
} from './view/pageSettingCommands';
import { darkModeCommand, saveLogInfoCommand } from './view/pageSwitches';
import {
  expandMobileContainerCommand,
  scrollIntoViewCommand,
  scrollToBottomCommand,
  scrollToCursorCommand,
  setScrollTopCommand,
} from './view/scrollCommands';
import {
  confirmAudioMarkCommand,
  focusHeaderCommand,
  graphCommand,
  hideSmartTableMenuCommand,
  selectionCoordsCommand,
  unselectCommand,
} from './view/viewCommands';
import { virtualSelectionCommand } from './view/virtualSelectionCommand';

/**
 * content and rtecontent are two modules, not two names for one, so a change in how one answers
 * has to be checked against the other. locateawarenesspos and rteversion both come from the
 * realtime module.
 */
const content = {
  content: contentCommand,
  rtecontent: rteContentCommand,
  locateawarenesspos: locateAwarenessCommand,
  rteversion: rteVersionCommand,
  changes: changesCommand,
};

/**
 * The first seven names share toggleMarkCommand, and three share changeCaseCommand. The latter
 * looks its conversion up by command name: capitalize turns "heLLO" into "Hello", uppercase into
 * "HELLO". A further name for it therefore needs an entry of the same spelling in its conversions,
 * or there is no function to call on the words.
 */
const marks = {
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
};

/**
 * indentCommand compares its name with 'outdent' and takes anything else as indenting, so that key
 * can't be respelled here alone. heading takes its level from the value instead: "h2" makes a
 * second-level heading, and a value that names no level makes a plain paragraph. headingState only
 * answers queries and changes nothing. inserttodolist goes to the list command, while inserttodo
 * has a module of its own.
 */
const paragraphs = {
  heading: headingCommand,
  headingState: headingStateCommand,
  justifyleft: alignCommand,
  justifycenter: alignCommand,
  justifyright: alignCommand,
  justifyfull: alignCommand,
  lineheight: lineHeightCommand,
  insertLine: insertLineCommand,
  inserthorizontalrule: insertRuleCommand,
  indent: indentCommand,
  outdent: indentCommand,
  insertorderedlist: listCommand,
  insertunorderedlist: listCommand,
  inserttodolist: listCommand,
  inserttodo: insertTodoCommand,
  controltodos: controlTodosCommand,
};

/**
 * Some keys say little about where they lead: tovrasil runs addPassageCommand and updatepagenum
 * runs updatePageNumberCommand, both from the book note module, while bookfragment and
 * userexperience are found among the marker queries. Search for the key here first when tracing a
 * call, since the command's own name may not resemble it.
 */
const blocks = {
  codeblock: codeBlockCommand,
  codeblockSetting: codeBlockSettingCommand,
  languageselect: languageSelectCommand,
  codeblockContent: codeBlockContentCommand,
  copyCodeBlock: copyCodeBlockCommand,
  convertblock: convertBlockCommand,
  deleteblock: deleteBlockCommand,
  placeinsertblock: placeInsertBlockCommand,
  summary: summaryCommand,
  removesummary: removeSummaryCommand,
  tovrasil: addPassageCommand,
  updatepagenum: updatePageNumberCommand,
  bookfragment: bookFragmentCommand,
  userexperience: userExperienceCommand,
};

/**
 * hasselection is a query without an execCommand. It looks beyond the note, at code block tools
 * and text fields too, so its answer can differ from whether the editor state's own selection is
 * empty. undo and redo are merged with the rest and so pass through inUndoSteps like any other
 * command.
 */
const editing = {
  delete: deleteCommand,
  selectall: selectAllCommand,
  selection: selectionCommand,
  setselectionatend: selectEndCommand,
  clearselection: clearSelectionCommand,
  caretlocation: caretLocationCommand,
  setRangeInCurrMouse: setRangeInMouseCommand,
  undo: undoCommand,
  redo: redoCommand,
  focus: focusCommand,
  blur: blurCommand,
  active: activeCommand,
  focusedinput: focusedInputCommand,
  destroyhighlightbar: destroyHighlightBarCommand,
  contextmenudom: contextMenuDomCommand,
  hasselection: hasSelectionCommand,
  virtualselection: virtualSelectionCommand,
};

/**
 * injectfont and setDefaultFont come from the view's font module, whereas setFontsInfo and
 * setRecentlyUsedFonts, listed with the marks, come from the host font module; work on font
 * handling usually has to consider both places. resetSelection belongs to the page setting
 * commands here and is a different entry from clearselection in the editing table.
 */
const view = {
  setmargin: setMarginCommand,
  bounds: boundsCommand,
  screenshotmode: screenshotModeCommand,
  zoomscale: zoomScaleCommand,
  changePageSetting: changePageSettingCommand,
  toggleNavBar: toggleNavBarCommand,
  resetSelection: resetSelectionCommand,
  fullsize: fullsizeCommand,
  injectfont: injectFontCommand,
  setDefaultFont: setDefaultFontCommand,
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
};

/**
 * The two template commands travel with the note's information but live in a module of their own.
 * Spelling differs even between neighbours: plainContent has a capital in the middle, tablecontent
 * has none.
 */
const noteInformation = {
  stats: statsCommand,
  count: countCommand,
  plainContent: plainContentCommand,
  title: titleCommand,
  setnoteguid: setNoteGuidCommand,
  displayCounter: displayCounterCommand,
  tablecontent: tableContentCommand,
  createtemplate: createTemplateCommand,
  applytemplate: applyTemplateCommand,
};

/**
 * search has its own module, while replace, findBlock, accentuate and locateresources share
 * another. The searching side works on text offsets in the whole note, as noteText.ts builds them,
 * and not on document positions, so offsets must be converted through the text runs before they
 * are used on the document.
 */
const linksAndSearch = {
  createlink: createLinkCommand,
  unlink: unlinkCommand,
  linkinfo: linkInfoCommand,
  search: searchCommand,
  replace: replaceCommand,
  findBlock: findBlockCommand,
  accentuate: accentuateCommand,
  locateresources: locateResourcesCommand,
};

/**
 * These entries address their targets in different ways. playaudio and attachmentstatuschanged
 * need the document position of a node, audiowavedata, audioDuration and setResourceUploadProgress
 * need a resource hash, and onlinevideo works on the current selection. renameattachment is
 * registered but always returns false, so it never reports a change as done.
 */
const mediaAndCards = {
  resources: resourcesCommand,
  renameattachment: renameAttachmentCommand,
  setResourceUploadProgress: uploadProgressCommand,
  onlinevideo: onlineVideoCommand,
  playaudio: playAudioCommand,
  attachmentstatuschanged: attachmentStatusCommand,
  audiowavedata: audioWaveDataCommand,
  audioDuration: audioDurationCommand,
  bookmark: bookmarkCommand,
  baidumap: baiduMapCommand,
  insertBaiduPanContent: baiduPanCommand,
  date: dateCommand,
  selectdatetask: selectDateTaskCommand,
  deletedatetask: deleteDateTaskCommand,
  datetaskinfo: dateTaskInfoCommand,
};

/** The host's commands that belong to no block or panel of their own. */
export const handlersFeature: EditorFeature = {
  commands: inUndoSteps({
    ...content,
    ...marks,
    ...paragraphs,
    ...blocks,
    ...editing,
    ...view,
    ...noteInformation,
    ...linksAndSearch,
    ...mediaAndCards,
  }),
};
