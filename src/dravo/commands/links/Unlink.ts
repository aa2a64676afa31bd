/*
 * Finds the links in the selection, or in selected table cells, and replaces them by their
 * content. The same search serves the count, the enabled state and the execution, so the command
 * is enabled just when it has something to do. Targets are compared and reported first, while the
 * anchors still exist, and the change follows between the two change events with the selection
 * kept.
 */
import { dissolveLink } from '../../base/dom/links';
import { pageCommands } from '../../base/host/pageCommands';
import { fillContainer } from '../../base/plugins/EditorMultiRange';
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

  /** Also those of selected cells: the browser's own range is parked beside them. */
  private selectedLinks(): HTMLAnchorElement[] {
    const { multirange } = this.editor!;
    if (multirange.isEmpty() || multirange.isVisiting()) return linksInRange(this.editor!.getRange());
    return multirange.getTextRanges().flatMap(range => linksInRange(fillContainer(range)));
  }

  override queryCommandValue(): number {
    return this.selectedLinks().length;
  }

  override queryCommandEnabled(): boolean {
    return this.queryCommandValue() > 0;
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    const links = this.selectedLinks();
    if (!links.length) return false;
    const unlinked = new Set(links);
    const others = [...editor.field.querySelectorAll<HTMLAnchorElement>('a[href]')].filter(
      link => !unlinked.has(link),
    );
    // A target is lost only if no other link in the note shares it: with two links to one address
    // and one of them selected, nothing is reported. Sets make repeated targets count once.
    const kept = new Set(others.map(({ href }) => href));
    const lost = new Set(links.map(({ href }) => href).filter(href => !kept.has(href)));
    for (const href of lost) pageCommands().notifyAsync('removeBiDirectionalLink', { href });
    editor.dispatchBeforeChange();
    keepingSelection(editor.getRange(), () => {
      for (const link of links) dissolveLink(link);
    });
    editor.dispatchChange();
    return true;
  }
}
