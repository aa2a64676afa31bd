/*
 * Enters edit mode, focuses the field and then, if asked, places the caret, scrolls and restores a
 * selection, in that order. The selection comes last, so it overrides what `pos` did.
 */
import { parseJson } from '../../../common/text/parseJson';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';

interface FocusOptions {
  /** Moves the caret where `pos` says. */
  force?: boolean;
  pos?: string;
  scroll?: boolean;
  /** A selection as JSON text. */
  selection?: string;
}

/** Gives the note the keyboard. */
export class Focus extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Focus', 'focus');
  }

  override execCommand(_: string, value?: FocusOptions): boolean {
    const editor = this.editor!;
    if (editor.readOnly) return false;
    // `Object(value)` makes an empty object of undefined or null, so a call without options runs
    // on the defaults.
    const { force = false, pos = 'top', scroll = false, selection } = Object(value) as FocusOptions;
    editor.enterEditMode({ range: true, focus: false });
    editor.returnToPlace();
    editor.field.focus();
    // `pos` counts only together with `force`: `{ pos: 'bottom' }` leaves the caret alone, while
    // `{ force: true }` puts it at the start.
    if (force && pos === 'top') editor.selection.placeCursorAtStart();
    if (force && pos === 'bottom') editor.selection.placeCursorAtEnd();
    if (scroll) scrollSelectionIntoView(editor);
    if (selection) editor.execCommand('selection', parseJson(selection));
    return true;
  }

  override queryCommandValue(): boolean {
    return this.editor!.isFocused();
  }
}
