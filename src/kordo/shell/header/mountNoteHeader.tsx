import { createRoot, type Root } from 'react-dom/client';
import { editorConfig } from '../../base/config/editorConfig';
import { noteHeader } from '../../base/editor/noteHeader';
import { parentDocument } from '../../base/utils/domUtils';
import { NoteHeader } from './NoteHeader';

let root: Root | undefined;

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
  root ??= createRoot(placeHeader());
  root.render(isShown && <NoteHeader />);
}

noteHeader.mount = mountNoteHeader;
