/*
 * Decides whether the assistant can be offered for the selection, and opens it. The checks run
 * from the switches to the view, the selection and a possible wait, and come before the first
 * dispatch, so a refusal leaves the selection as it was. After them the line at the caret is
 * selected, and the popover opens where the page draws it. The popover's state in the store also
 * keeps it from being opened twice on a desktop or pad.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { AllSelection, type EditorState, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { inCodeblock } from '../../base/blocks/codeBlocks';
import type { CommandModule, Dispatch } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { hasRole } from '../../base/schema/nodeRoles';
import { editorStore } from '../../base/store/editorStore';
import { isInSmartTable, isInTable } from '../../base/tables/tableFinders';
import { lendSelection } from '../../base/writer/lendSelection';
import { mustWait, openAIPopover } from '../context/aiContext';
import { aiConfig } from '../context/scenarios';
import { isAIEnabled } from './isAIEnabled';

/** Only there the page draws the assistant itself; on a phone the host does. */
const drawsPopover = () =>
  platform.getIsPad() || !platform.getIsMobile() || editorConfig.getConfig().mode === 'pagewell';

/**
 * At depth 0, where an `AllSelection` can begin, there is no node above to ask.
 */
const isInTextCell = ($pos: ResolvedPos) =>
  $pos.depth > 0 && $pos.node($pos.depth - 1).attrs.typeInfo?.type === 'text';

/** Whether the assistant can work on what is selected. */
function canOpenAI({ selection }: EditorState): boolean {
  const { $from, $to, empty } = selection;
  const isShown = editorStore.getState().aiPopover.show;
  if (isShown && (platform.getIsDesktop() || platform.getIsPad())) return false;
  if (!(selection instanceof TextSelection || selection instanceof AllSelection)) return false;
  if (isInSmartTable($from) || isInSmartTable($to)) return isInTextCell($from);
  if (isInTable($from) || isInTable($to)) return true;
  if ([$from, $to].some($pos => inCodeblock($pos) || $pos.parent.attrs.summary)) return false;
  const isPhone =
    !platform.getIsIPad() && !platform.getIsDesktop() && editorConfig.getConfig().mode !== 'pagewell';
  // On a phone whatever got this far will do. Elsewhere a bare caret must be in a top-level block:
  // a paragraph of the note has depth 1, one in a list item depth 3.
  return isPhone || !empty || $from.depth === 1;
}

/** Who closes the assistant without an answer writes on in the line. */
function selectLine(state: EditorState, dispatch: Dispatch, view: EditorView): void {
  const { $from, empty } = state.selection;
  const { parent } = $from;
  // A selection that exists is kept, and a line without text has nothing to select.
  if (!empty || !hasRole(parent, 'line') || !parent.textContent) return;
  lendSelection(view);
  dispatch(state.tr.setSelection(TextSelection.create(state.doc, $from.start(), $from.end())));
}

/** Offers the assistant for the selection, or for the line at the caret. */
export function offerAI(state: EditorState, dispatch: Dispatch | undefined, view: EditorView): boolean {
  // Only a real call asks this, since the question itself can send the host a message.
  if (dispatch && !isAIEnabled()) return false;
  // A note that can't be edited has no use for an answer.
  if (!view.editable || !canOpenAI(state)) return false;
  if (!dispatch) return true;
  // Asked before the line is selected, so that having to wait does not move the caret.
  if (drawsPopover() && mustWait(view)) return false;
  selectLine(state, dispatch, view);
  // Runs in a later turn, when the note may have been closed or the selection given up, so both
  // are checked again on the view and not on `state`.
  noteLives.current.setTimeout(() => {
    if (!view.isDestroyed && !view.state.selection.empty)
      getEditorInstance()?.execCommand('virtualselection', true);
  });
  if (drawsPopover()) openAIPopover();
  return true;
}

export const aiCommand: CommandModule = {
  execCommand: ({ state, dispatch, view }) => offerAI(state, dispatch, view),
  queryCommandValue() {
    // While the assistant is off both numbers are 0, whatever the store still holds.
    if (!aiConfig().helpMeWriteEnabled) return { limit: 0, counter: 0 };
    const { limit, counter } = editorStore.getState().aiPopover;
    return { limit, counter };
  },
};
