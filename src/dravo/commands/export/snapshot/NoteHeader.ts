/*
 * Puts a single title element in front of the note, updates it on later calls, and takes it away
 * again.
 */
import { SingleCommand } from '../../../base/plugins/SingleCommand';

interface HeaderRequest {
  title?: string;
  visible?: boolean;
}

/** Shows the note's title above the note. */
export class NoteHeader extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('NoteHeader', 'noteheader');
  }

  override execCommand(_: string, request?: HeaderRequest): boolean {
    if (!request) return false;
    // A request that leaves out "visible" removes the header, even if it has a title.
    const { title = '', visible = false } = request;
    let header = document.querySelector('vq-noteheader');
    if (!visible) {
      header?.remove();
      return true;
    }
    if (!header) {
      header = document.createElement('vq-noteheader');
      header.className = 'dravo';
      const note = document.querySelector('vq-note');
      if (note) note.before(header);
      else document.body.prepend(header);
    }
    const content = document.createElement('div');
    content.className = 'noteHeaderContent';
    // Set as text, so markup in a title is shown literally. Replacing the children below keeps
    // repeated calls from piling up titles.
    content.textContent = title;
    header.replaceChildren(content);
    return true;
  }
}
