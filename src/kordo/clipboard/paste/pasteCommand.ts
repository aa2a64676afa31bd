/*
 * Turns a paste request into content for the place that has the focus. The request is first
 * brought into one shape. A text field in use then takes plain text and ends the command;
 * otherwise a slice is read to suit the caret and the request's type, and `insertSlice` puts it
 * into the note.
 */
import type { Slice } from 'prosemirror-model';
import { EventAction, EventCategory } from '../../../common/analytics/vocabulary';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { track } from '../../base/analytics/analyticsTracker';
import type { CommandCall, CommandModule } from '../../base/commands/commandModule';
import { inOneUndoStep } from '../../base/commands/undoSteps';
import { focusedTitleField } from '../../base/editor/noteHeader';
import { insertIntoTextInput } from '../../base/page/textFields';
import { renderedText } from '../clipboardText';
import { markdown } from '../markdown/markdown.carried';
import { textSlice } from '../textSlice';
import { readOutsideHtml } from './pastedHtml';
import { normalizePasteRequest, type PasteRequest } from './pasteRequest';
import { pasting } from './pasting.carried';

function paste({ value: request, state, dispatch, view }: CommandCall<PasteRequest>): boolean {
  // Without `dispatch` the call only asks whether the command is available, so nothing is read or
  // inserted.
  if (!dispatch) return view.editable;
  const options = normalizePasteRequest(request);
  if (!options.pasteValue) return false;
  // An offered plain value wins. A request that is a bare HTML string brings none, so its text is
  // rendered here.
  const plain = () =>
    options.values.find(({ type }) => type === 'text/plain')?.value ??
    (options.type === 'text/html' ? renderedText(options.pasteValue) : options.pasteValue);

  const field = focusedTitleField() ?? fieldInUse();
  // A slider and a switch take no text.
  if (field && !field.matches('[type=range], [type=checkbox]')) {
    const text = plain();
    return !!text && !!insertIntoTextInput(field, text);
  }
  // Asked after the fields, which can take text while the note itself is read-only.
  if (!view.editable) return false;

  const action = options.matchStyle
    ? EventAction.PasteMatch
    : options.retainStyle
      ? EventAction.PasteRetain
      : EventAction.PasteNormal;
  track(EventCategory.NotePaste, action);

  const { endsBeforeLine, insertSlice } = pasting();
  // In place of whole lines it goes on with the line below.
  const $at = endsBeforeLine(state.selection) ? state.selection.$to : state.selection.$from;
  let slice: Slice;
  // The order matters: in code even HTML arrives as text, and HTML with `matchStyle` still goes to
  // the HTML reader, which gets that option. Markdown is what remains.
  if ($at.parent.type.name === 'codeblock') slice = textSlice(plain(), $at);
  else if (options.type === 'text/html') slice = readOutsideHtml(view, options.pasteValue, $at, options);
  else if (options.matchStyle) slice = textSlice(options.pasteValue, $at);
  else slice = markdown().markdownSlice(options.pasteValue, view, $at);
  inOneUndoStep(view, () => insertSlice(view, slice, options));
  return true;
}

export const pasteCommand: CommandModule<PasteRequest> = { execCommand: paste };
