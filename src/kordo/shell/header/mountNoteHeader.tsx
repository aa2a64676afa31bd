import { editorConfig } from '../../base/config/editorConfig';
import { noteHeader } from '../../base/editor/noteHeader';
import { parentDocument } from '../../base/page/domUtils';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';

const NoteHeader = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './NoteHeader')).NoteHeader,
);

let root: LazyRoot | undefined;

function placeHeader(): HTMLElement {
  const header = document.createElement('vq-noteheader');
  const container = (parentDocument() ?? document).getElementById('note-header-container');
  const below = document.querySelector('vq-tags') ?? document.getElementById('vq-note');
  if (container) container.append(header);
  else document.body.insertBefore(header, below ?? document.body.firstElementChild);
  noteHeader.element = header;
  return header;
}

/** Puts the title row above the note. The element stays, empty where the host shows the title itself. */
export function mountNoteHeader(isShown = editorConfig.getConfig().showNoteHeader === true): void {
  root ??= new LazyRoot(placeHeader());
  root.render(isShown && <NoteHeader />);
}

noteHeader.mount = mountNoteHeader;
