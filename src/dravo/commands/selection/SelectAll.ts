import { closest } from '../../base/dom/walkNodes';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectNodeContents } from '../../base/range/rangePoints';

/** Selects the note, or the text of the box that has the caret: the next letter would replace the whole note. */
export class SelectAll extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('SelectAll', 'selectall');
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    const panel = closest(editor.getRange()?.commonAncestorContainer, 'vq-search');
    const box = editor.getFormField() ?? panel?.querySelector<HTMLInputElement>('input[type="text"]');
    if (box) box.select();
    else selectNodeContents(editor.field);
    return !box;
  }
}
