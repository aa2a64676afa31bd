/*
 * Runs the paste command: it normalizes the request, finds where the text is going and inserts it
 * there. Title fields and text inputs inside the note get plain text; the note itself gets a slice
 * made from code text, HTML or markdown. Every slice goes through `insertSlice`, where plugins may
 * change it or take it over before the selection is replaced. The markdown module is kept once
 * loaded, so only a paste that comes before that has to finish later.
 */
import { Fragment, Slice } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { handlePaste as pasteCells } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import { EventAction, EventCategory, track } from '../../base/analytics/analyticsTracker';
import { parseClipboardHtml } from '../../base/clipboard/parseClipboardHtml';
import type { PasteOptions } from '../../base/clipboard/pasteOptions';
import type { CommandCall, CommandModule, Dispatch } from '../../base/commands/commandModule';
import { focusedTitleField } from '../../base/editor/noteHeader';
import { ResourceManager } from '../../base/resources/ResourceManager';
import { anchorChildNode } from '../../base/utils/domUtils';
import { findTextInput, insertIntoTextInput, isInsideTextInput } from '../../base/utils/inputHelpers';
import { dropUnknownImages, repairWindowsPaste } from './pastedHtml';
import { normalizePasteRequest, type PasteRequest } from './pasteRequest';
import { selectAfterPaste } from './selectAfterPaste';

type MarkdownModule = typeof import('./markdown/markdownSlice');
let markdown: MarkdownModule | undefined;

/** The markdown parser is no part of the page's first script. */
export async function loadMarkdown(): Promise<MarkdownModule> {
  // `paste` reads the kept module without waiting; the assignment here is what lets later markdown
  // pastes run at once.
  markdown ??= await import('./markdown/markdownSlice');
  return markdown;
}

type PasteHook = (
  view: EditorView,
  event: null,
  slice: Slice,
  extra: null,
  dispatch: Dispatch,
) => boolean | undefined;

/** The caret goes after the text that was inserted, and not to the text that follows. */
function selectInsertionEnd(tr: Transaction): void {
  let end = 0;
  // Only the last step's map is read, since its new positions are those of the final document.
  // Three characters put in at 5 give a range that ends at 8, and the caret is sought backwards
  // from there.
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => {
    end ||= newTo;
  });
  tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
}

/** Lets every plugin adapt the content, or take the paste over; otherwise it replaces the selection. */
function insertSlice(view: EditorView, pasted: Slice, options: PasteOptions, dispatch: Dispatch): void {
  let slice = pasted;
  // The callback returns nothing, so `someProp` goes on to every hook, each getting the slice the
  // one before it made. A truthy return would stop the round.
  view.someProp('transformPastedSlice', hook => {
    slice = hook(slice, view, options);
  });
  if (!slice.size) return;
  // Here the result is returned: the first plugin that answers true ends the round and owns the
  // paste. The hooks get null for the event and `dispatch` as an additional argument.
  const taken = view.someProp('handlePaste', hook =>
    (hook as unknown as PasteHook)(view, null, slice, null, dispatch),
  );
  // Cells go into cells, one by one, where no table plugin has said otherwise.
  if (taken || pasteCells(view, null as never, slice)) return;
  const { tr } = view.state;
  // One closed node is inserted whole, without taking on the marks around it; anything else is
  // fitted into the place by its open sides.
  const single =
    !slice.openStart && !slice.openEnd && slice.content.childCount === 1 && slice.content.firstChild;
  if (single) tr.replaceSelectionWith(single, false);
  else tr.replaceSelection(slice);
  // `selectAfterPaste` goes first; the fallback is left out for a single node, where
  // `replaceSelectionWith` has already set the selection.
  if (!selectAfterPaste(tr, slice) && !single) selectInsertionEnd(tr);
  tr.setMeta('paste', true).setMeta('naturalizePasting', !options.retainStyle);
  dispatch(tr.scrollIntoView());
  // The key that asked the host took the focus away.
  if (!view.hasFocus()) view.focus();
}

function paste({ value: request, state, dispatch, view }: CommandCall<PasteRequest>): boolean {
  // Without `dispatch` this is a query for whether the command is available, and nothing may
  // change.
  if (!dispatch) return view.editable;
  const options = normalizePasteRequest(request);
  if (!options.pasteValue) return false;
  const plain = options.values.find(({ type }) => type === 'text/plain')?.value;

  const title = focusedTitleField();
  if (title) return insertIntoTextInput(title, plain ?? parseInert(options.pasteValue).textContent) ?? false;
  const anchor = anchorChildNode(getSelection());
  if (view.dom.contains(anchor) && isInsideTextInput(anchor))
    return insertIntoTextInput(findTextInput(anchor), plain ?? options.pasteValue) ?? false;
  // The check stands after the text inputs, so these take a paste even when the note is not
  // editable.
  if (!view.editable) return false;

  const { $from } = state.selection;
  const action = options.matchStyle
    ? EventAction.PasteMatch
    : options.retainStyle
      ? EventAction.PasteRetain
      : EventAction.PasteNormal;
  track(EventCategory.NotePaste, action);

  // An empty plain text falls through to the other branches, as a text node cannot be empty. Line
  // ends become "\n": "a\r\nb\rc" turns into three lines.
  if ($from.parent.type.name === 'codeblock' && plain) {
    const code = state.schema.text(plain.replace(/\r\n?/g, '\n'));
    insertSlice(view, new Slice(Fragment.from(code), 0, 0), options, dispatch);
  } else if (options.type === 'text/html') {
    // The rules tell images from files by their records.
    ResourceManager.setResourceList(options.resources);
    const html = repairWindowsPaste(view, dropUnknownImages(options.pasteValue, options.resources));
    insertSlice(view, parseClipboardHtml(view, html, $from), options, dispatch);
  } else if (markdown) {
    insertSlice(view, markdown.markdownSlice(options.pasteValue, view, $from), options, dispatch);
  } else {
    // The command has already returned true when the module arrives. The view may be gone by then
    // and the selection moved, so both are looked at anew instead of using `$from`.
    void loadMarkdown().then(({ markdownSlice }) => {
      if (view.isDestroyed) return;
      const { selection } = view.state;
      insertSlice(view, markdownSlice(options.pasteValue, view, selection.$from), options, dispatch);
    });
  }
  return true;
}

export const pasteCommand: CommandModule<PasteRequest> = { execCommand: paste };
