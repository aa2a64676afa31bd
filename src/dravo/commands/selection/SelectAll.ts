import { closest } from '../../base/dom/walkNodes';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectNodeContents } from '../../base/range/rangePoints';

/** Selects the note, or the text of the search box while that has the caret. */
export class SelectAll extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('SelectAll', 'selectall');
  }

  override execCommand(): boolean {
    const panel = closest(this.editor!.getRange()?.commonAncestorContainer, 'vq-search');
    if (panel) panel.querySelector<HTMLInputElement>('input[type="text"]')?.select();
    else selectNodeContents(this.editor!.field);
    return !panel;
  }
}
