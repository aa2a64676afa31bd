import {
  chainCommands,
  createParagraphNear,
  deleteSelection,
  liftEmptyBlock,
  newlineInCode,
  splitBlock,
} from 'prosemirror-commands';
import { type Command, EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { getLogger } from '../../../common/log/loggers';
import { isHeld } from '../../base/commands/throttledKey';
import { removeSelected } from '../../base/document/deleteText';
import { caretIn, isAtEnd, isInOneTextblock, startsWithLine } from '../../base/document/places';
import { pullNextTextblockIntoCaret } from '../../base/lists/lists';
import { paragraphFor } from '../../base/lists/paragraphs';
import { focusNoteTitle } from '../../base/page/focusNoteTitle';
import { hasRole } from '../../base/schema/nodeRoles';
import { splitParagraphAtCaret } from './splitParagraphAtCaret';

/** Paragraphs keep their blanks like code, but a line of theirs ends with them. */
const newlineInCodeBlock: Command = (state, dispatch) =>
  state.selection.$head.parent.type.name === 'codeblock' && newlineInCode(state, dispatch);

const lineAfterBlock: Command = (state, dispatch) => {
  const { $from, $to } = state.selection;
  if ($from.parent.inlineContent || $to.parent.inlineContent) return false;
  try {
    const type = $from.parent.contentMatchAt($to.indexAfter()).defaultType;
    if (!type?.isTextblock) return false;
    const tr = state.tr.insert($to.pos, type.create());
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, $to.pos + 1)).scrollIntoView());
    return true;
  } catch (error) {
    getLogger('keymap').warn('No line fits behind the selected block:', (error as Error).name);
    return createParagraphNear(state, dispatch);
  }
};

/**
 * Selected text goes as it does for a letter that is typed over it, and the line that is left is split as at a caret.
 * The framework would leave the start of a selected line in the list where the selection ends.
 */
const splitAcrossBlocks: Command = ({ selection, tr }, dispatch) => {
  const { $from, $to } = selection;
  const isText = [$from, $to].every(({ parent }) => parent.isTextblock && !parent.type.spec.isolating);
  if (!(selection instanceof TextSelection) || !isText || $from.sameParent($to)) return false;
  removeSelected(tr);
  const left = EditorState.create({ doc: tr.doc, selection: tr.selection });
  const split = ({ steps, storedMarks }: Transaction) => {
    for (const step of steps) tr.step(step);
    const next = tr.selection.$from;
    // Plain text that stood below a marked passage doesn't come into it.
    const summary = $to.parent.attrs.summary ?? null;
    if (next.parent.type.name === 'p' && next.parent.attrs.summary !== summary)
      tr.setNodeAttribute(next.before(), 'summary', summary);
    dispatch?.(tr.setStoredMarks(storedMarks).scrollIntoView());
  };
  return splitParagraphAtCaret(undefined, left, dispatch && split, true);
};

const newBlock = chainCommands(
  newlineInCodeBlock,
  lineAfterBlock,
  liftEmptyBlock,
  splitAcrossBlocks,
  splitBlock,
  deleteSelection,
);

/** A paragraph that Enter leads to is aligned like the one it came from. */
const enter: Command = (state, dispatch, view) => {
  const textAlign = paragraphFor(state.selection.$from)?.node.attrs.textAlign;
  const aligned = (tr: Transaction) => {
    const next = tr.selectionSet || tr.docChanged ? paragraphFor(tr.selection.$from) : null;
    if (next && next.node.attrs.textAlign !== textAlign)
      tr.setNodeAttribute(next.pos, 'textAlign', textAlign);
    dispatch?.(tr);
  };
  return newBlock(state, dispatch && textAlign ? aligned : dispatch, view);
};

/** From a selected block it leads to that block's buttons. From text it would lead out of the note, and the next letters too. */
const tab: Command = ({ selection, tr }, dispatch) => {
  if (!isInOneTextblock(selection)) return !(selection instanceof NodeSelection);
  dispatch?.(tr.insertText('    ').scrollIntoView());
  return true;
};

const selectLine: Command = ({ selection, tr, doc }, dispatch) => {
  const { $from, $to } = selection;
  const first = $from.parent.firstChild;
  if (!$from.sameParent($to) || !first?.isInline || (!first.isText && !first.isAtom)) return false;
  const [start, end] = [$from.start(), $from.end()];
  if (selection.from === start && selection.to === end) return false;
  dispatch?.(tr.setSelection(TextSelection.create(doc, start, end)));
  return true;
};

/** At the very start of the note Backspace also goes up into the title. Held down, it would go on deleting there. */
const toTitle: Command = ({ selection, tr }, dispatch, view) => {
  const $caret = caretIn(selection);
  if (!$caret || $caret.pos > 1 || !dispatch || !view || isHeld()) return false;
  dispatch(tr);
  // At once: the next letter may follow right behind the key, which would otherwise delete in the title.
  return focusNoteTitle(view, true);
};

/** What follows a quote or callout comes to its last line, or is selected; the framework would do nothing. */
const pullIntoContainer: Command = ({ selection, tr, doc }, dispatch) => {
  const $caret = caretIn(selection);
  if (!$caret || $caret.depth < 2 || !isAtEnd($caret)) return false;
  const isLast = $caret.indexAfter(-1) === $caret.node(-1).childCount;
  if (!isLast || !hasRole($caret.node(-1), 'box')) return false;
  const $end = doc.resolve($caret.after(-1));
  const next = $end.nodeAfter;
  if (startsWithLine(next)) pullNextTextblockIntoCaret(tr, $caret, $end);
  else if (next && NodeSelection.isSelectable(next)) tr.setSelection(NodeSelection.create(doc, $end.pos));
  else return false;
  dispatch?.(tr.scrollIntoView());
  return true;
};

export const baseEditKeymap = (): Record<string, Command> => ({
  Enter: enter,
  'Shift-Enter': splitAcrossBlocks,
  Tab: tab,
  'Mod-a': selectLine,
  Backspace: toTitle,
  Delete: pullIntoContainer,
});
