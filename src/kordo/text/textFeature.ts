/*
 * Assembles the text part of the editor as one object: a box, a table of commands, node views and
 * a factory for plugins. The commands pass through inUndoSteps, except insertEmptyBlockToTop,
 * which stands outside that wrapper. Several keys share one module, as the three list keys share
 * listCommand, so such a module is told by name what to do. insertTodoCommand calls listCommand
 * directly with the name inserttodolist, past this table, so that name has to stay the same in
 * both places.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { headingCommand, headingStateCommand } from './headings/headingCommand';
import { headingPlugin, topHeadingPlugin } from './headings/headingPlugin';
import { revealPlugin } from './headings/revealPlugin';
import { framedCaretPlugin } from './layout/framedCaretPlugin';
import { layoutPlugin } from './layout/layoutPlugin';
import { macZoomFixPlugin } from './layout/macZoomFixPlugin';
import { pressedPlacePlugin } from './layout/pressedPlacePlugin';
import { listCommand } from './lists/listCommand';
import { listDragPlugin } from './lists/listDragPlugin';
import { listKindPlugin } from './lists/listKindPlugin';
import { listNumbersPlugin } from './lists/listNumbersPlugin';
import { alignCommand } from './paragraphs/alignCommand';
import { blockHandlePlugin } from './paragraphs/blockHandlePlugin';
import { contentFixPlugin } from './paragraphs/contentFixPlugin';
import { indentCommand } from './paragraphs/indentCommand';
import { insertEmptyBlockToTop } from './paragraphs/insertEmptyBlockToTop';
import { insertLineCommand } from './paragraphs/insertLineCommand';
import { lineHeightCommand } from './paragraphs/lineHeightCommand';
import { lineHeightPastePlugin } from './paragraphs/lineHeightPaste';
import { ParagraphView } from './paragraphs/ParagraphView';
import { placeholderPlugin } from './paragraphs/placeholderPlugin';
import { selectionStylingPlugin } from './paragraphs/selectionStylingPlugin';
import { quoteBox } from './quotes/quoteBox';
import { insertRuleCommand } from './rules/insertRuleCommand';
import { ruleNodeView, unsupportedNodeView } from './rules/ruleViews';
import { sectionBreakPlugin } from './rules/sectionBreakPlugin';
import { controlTodosCommand, insertTodoCommand } from './todo/todoCommands';
import { todoPlugin } from './todo/todoPlugin';
import './text.css';

/** Running text: paragraphs, lists, headings, quotes. */
export const textFeature: EditorFeature = {
  boxes: [quoteBox],
  commands: {
    insertEmptyBlockToTop,
    ...inUndoSteps({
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
    }),
  },
  nodeViews: {
    // ProseMirror calls a node view entry as a plain function, so the class needs this arrow to be
    // constructed. getPos is passed on as a function because the paragraph's position shifts
    // whenever something before it changes.
    p: (node, view, getPos) => new ParagraphView(node, view, getPos),
    hr: ruleNodeView,
    fallback: unsupportedNodeView,
  },
  plugins: () => [
    todoPlugin(),
    headingPlugin(),
    revealPlugin(),
    topHeadingPlugin(),
    listDragPlugin(),
    listKindPlugin(),
    listNumbersPlugin(),
    sectionBreakPlugin(),
    blockHandlePlugin(),
    placeholderPlugin(),
    contentFixPlugin(),
    layoutPlugin(),
    framedCaretPlugin(),
    pressedPlacePlugin(),
    macZoomFixPlugin(),
    selectionStylingPlugin(),
    lineHeightPastePlugin(),
  ],
};
