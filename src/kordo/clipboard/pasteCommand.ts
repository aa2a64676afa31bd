/*
 * Runs the paste command, which fills a focused title or text field with text, and the note itself
 * with a ProseMirror slice. The request is normalized first; then the caret's block and the kind
 * of value decide which reader makes the slice. Plugins adapt that slice in turn, and unless a
 * transaction from putCutBack takes its place, it replaces the selection. Blocks left out on the
 * way follow in a transaction of their own.
 */
import type { Slice } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { handlePaste as pasteCells } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { EventAction, EventCategory } from '../../common/analytics/vocabulary';
import { parseInert } from '../../common/dom/inertDocument';
import { track } from '../base/analytics/analyticsTracker';
import type { PasteOptions } from '../base/clipboard/pasteOptions';
import type { CommandCall, CommandModule, Dispatch } from '../base/commands/commandModule';
import { focusedTitleField } from '../base/editor/noteHeader';
import { anchorChildNode } from '../base/page/domNodes';
import { findTextInput, insertIntoTextInput, isInsideTextInput } from '../base/page/textFields';
import { blocksLeftOut, insertBelow } from './blocksLeftOut';
import { putCutBack } from './lastCut';
import { markdown } from './markdown/markdown.carried';
import { readOutsideHtml } from './pastedHtml';
import { normalizePasteRequest, type PasteRequest } from './pasteRequest';
import { selectAfterPaste } from './selectAfterPaste';
import { textSlice } from './textSlice';

/** The caret goes after the text that was inserted, and not to the text that follows. */
function selectInsertionEnd(tr: Transaction): void {
  let end = 0;
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => {
    // Only the first range that ends above 0 counts. Three letters put in at 5 give the range 5 to
    // 8, so the caret goes to 8.
    end ||= newTo;
  });
  tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
}

/** Lets every plugin adapt the content, or take the paste over; otherwise it replaces the selection. */
function insertSlice(view: EditorView, pasted: Slice, options: PasteOptions, dispatch: Dispatch): void {
  let slice = pasted;
  // The hook's callback has a body and returns nothing: someProp stops at the first truthy answer,
  // so returning the slice would leave out the plugins after it.
  view.someProp('transformPastedSlice', hook => {
    slice = hook(slice, view, options);
  });
  const putBack = !options.matchStyle && putCutBack(view.state, options.pasteValue ?? '');
  if (putBack) dispatch(putBack);
  else {
    // Compared before anything is dispatched, while the selection is still the one that the
    // content was meant for.
    const leftOut = blocksLeftOut(pasted, slice, view.state.selection.$from);
    if (slice.size) replaceSelection(view, slice, options, dispatch);
    // view.state is read anew, because the dispatch above may have changed the document.
    if (leftOut.length) dispatch(insertBelow(view.state, leftOut, options));
  }
  // The key that asked the host took the focus away.
  if (!view.hasFocus() && !isInsideTextInput(document.activeElement)) view.focus();
}

function replaceSelection(view: EditorView, slice: Slice, options: PasteOptions, dispatch: Dispatch): void {
  // The page never sees the event of a paste.
  const event = null as never;
  // Cells go into cells, one by one, where no table plugin has said otherwise.
  if (view.someProp('handlePaste', hook => hook(view, event, slice)) || pasteCells(view, event, slice))
    return;
  const { tr } = view.state;
  const single =
    !slice.openStart && !slice.openEnd && slice.content.childCount === 1 && slice.content.firstChild;
  // False keeps the node from taking on the marks around it.
  if (single) tr.replaceSelectionWith(single, false);
  else tr.replaceSelection(slice);
  // selectAfterPaste gives no selection when the slice ends in bare text. A single node then keeps
  // the selection that replaceSelectionWith has set.
  if (!selectAfterPaste(tr, slice) && !single) selectInsertionEnd(tr);
  tr.setMeta('paste', true).setMeta('naturalizePasting', !options.retainStyle);
  dispatch(tr.scrollIntoView());
}

function paste({ value: request, state, dispatch, view }: CommandCall<PasteRequest>): boolean {
  // Without dispatch the call only asks whether pasting is possible.
  if (!dispatch) return view.editable;
  const options = normalizePasteRequest(request);
  if (!options.pasteValue) return false;
  const plain = options.values.find(({ type }) => type === 'text/plain')?.value;

  // Both kinds of field come before the check for an editable note, so they can take text while
  // the note is read-only.
  const title = focusedTitleField();
  if (title) return insertIntoTextInput(title, plain ?? parseInert(options.pasteValue).textContent) ?? false;
  const anchor = anchorChildNode(getSelection());
  if (view.dom.contains(anchor) && isInsideTextInput(anchor))
    return insertIntoTextInput(findTextInput(anchor), plain ?? options.pasteValue) ?? false;
  if (!view.editable) return false;

  const { $from } = state.selection;
  const action = options.matchStyle
    ? EventAction.PasteMatch
    : options.retainStyle
      ? EventAction.PasteRetain
      : EventAction.PasteNormal;
  track(EventCategory.NotePaste, action);

  let slice: Slice;
  // Code takes the plain variant even when HTML came along; without one, the value goes through
  // the readers below.
  if ($from.parent.type.name === 'codeblock' && plain) slice = textSlice(plain, $from);
  else if (options.type === 'text/html') slice = readOutsideHtml(view, options.pasteValue, $from, options);
  else if (options.matchStyle) slice = textSlice(options.pasteValue, $from);
  else slice = markdown().markdownSlice(options.pasteValue, view, $from);
  insertSlice(view, slice, options, dispatch);
  return true;
}

export const pasteCommand: CommandModule<PasteRequest> = { execCommand: paste };
