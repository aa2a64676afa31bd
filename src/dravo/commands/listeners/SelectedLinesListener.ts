import { isVqtable } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { deleteAcrossLines, spansLines, takesLines } from '../../base/structure/deleteAcrossLines';

/** Of a cell whose whole text is written over, WebKit deletes the line, too. */
const breaksWhenComposed = (range: Range) =>
  spansLines(range) || (closest(range.startContainer, 'td, th') !== null && takesLines(range));

/** Deletes a selection of several lines before the browser does, when it is written over or cut. */
export class SelectedLinesListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.SelectedLinesListener');
  }

  private selected(isMeant: (range: Range) => boolean): Range | null {
    const editor = this.editor!;
    const range = editor.getRange();
    return range && editor.field.contains(range.commonAncestorContainer) && isMeant(range) ? range : null;
  }

  /** What Enter does depends on the line that is left. */
  override handleKeyDown({ key, altKey }: KeyboardEvent): void {
    const lines = key === 'Enter' && !altKey && this.selected(takesLines);
    // In the place of a table that is selected as a whole comes the new line.
    if (lines && !isVqtable(lines.startContainer))
      this.editor!.undoRedo?.makeRoom(() => this.editor!.execCommand('delete', 'selection'));
  }

  override handleCompositionStart(): void {
    this.makeRoom();
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const editor = this.editor!;
    const { inputType } = event;
    // WebKit deletes before it tells that a composition starts.
    if (inputType === 'deleteByComposition' && this.selected(breaksWhenComposed)) {
      event.preventDefault();
      // Where the lines have to stay apart, the command knows what goes.
      editor.undoRedo?.makeRoom(
        () => deleteAcrossLines(editor.getRange()!) || editor.execCommand('delete', 'selection'),
      );
      editor.dispatchChange();
    }
    if (!event.cancelable || /Drag|Drop|Composition/.test(inputType)) return false;
    if (inputType.startsWith('insert')) this.makeRoom();
    // Such a keyboard selects what its backspace is going to delete; that is made again from the caret.
    if (inputType === 'deleteContentBackward' && editor.config.implicitBackspace) return false;
    if (!inputType.startsWith('delete') || !this.selected(takesLines)) return false;
    event.preventDefault();
    editor.execCommand('delete', 'selection');
    return true;
  }

  /** Not by the command: with what is written next this is one step to undo. */
  private makeRoom(): void {
    // One line the browser writes over well, and a keyboard may have selected it for a correction.
    const lines = this.selected(spansLines);
    if (!lines) return;
    const editor = this.editor!;
    editor.undoRedo?.makeRoom(() => {
      if (!deleteAcrossLines(lines)) return false;
      editor.dispatchChange();
      return true;
    });
  }
}
