import { flattenElement } from '../../base/dom/changeNodes';
import { pageCommands } from '../../base/host/pageCommands';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { keepingSelection } from '../../base/range/saveCursor';
import { linksInRange } from './linksInRange';

/** Leaves of the selected links their text, and tells the host which targets the note no longer has. */
export class Unlink extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('Unlink', 'unlink');
  }

  override queryCommandValue(): number {
    return linksInRange(this.editor!.getRange()).length;
  }

  override queryCommandEnabled(): boolean {
    return this.queryCommandValue() > 0;
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    const links = linksInRange(editor.getRange());
    if (!links.length) return false;
    const unlinked = new Set(links);
    const others = [...editor.field.querySelectorAll<HTMLAnchorElement>('a[href]')].filter(
      link => !unlinked.has(link),
    );
    const kept = new Set(others.map(({ href }) => href));
    const lost = new Set(links.map(({ href }) => href).filter(href => !kept.has(href)));
    for (const href of lost) pageCommands().notifyAsync('removeBiDirectionalLink', { href });
    editor.dispatchBeforeChange();
    keepingSelection(editor.getRange(), () => {
      for (const link of links) flattenElement(link);
    });
    editor.dispatchChange();
    return true;
  }
}
