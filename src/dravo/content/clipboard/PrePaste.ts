import { isEmpty } from '../../base/dom/emptiness';
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Moves the caret off the very start of a text, where some hosts can't paste. */
export class PrePaste extends SingleCommand {
  constructor() {
    super('PrePaste', 'prepaste');
  }

  override execCommand(): boolean {
    // Around a text box nothing can be put, and its caret is not the document's.
    if (this.editor!.getFormField()) return true;
    const selection = document.getSelection();
    const anchor = selection?.anchorNode;
    if (!selection || !anchor) return false;
    if (isEmpty(anchor)) {
      if (anchor instanceof Element) anchor.textContent = ' ';
    } else if (selection.anchorOffset <= 1) {
      try {
        selection.collapse(anchor, 1);
      } catch {
        return false;
      }
    }
    return true;
  }

  override queryCommandValue(): boolean {
    return true;
  }
}
