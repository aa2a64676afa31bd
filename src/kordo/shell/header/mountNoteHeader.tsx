import { editorConfig } from '../../base/config/editorConfig';
import { noteHeader } from '../../base/editor/noteHeader';
import { editorStore, type StoreState } from '../../base/store/editorStore';
import { watchLayout } from '../../base/store/watchStore';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';
import { sidePaddings } from '../editor/notePadding';
import { titlePlace } from '../parentPage';
import './titleRow.css';

const NoteHeader = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './NoteHeader')).NoteHeader,
);

let root: LazyRoot | undefined;

let isRowShown = false;

const rowValues = ({ noteInformation: note, editorInfo }: StoreState) => {
  const { paddingLeft, paddingRight, marginRight } = sidePaddings(editorInfo);
  return [note.title, note.titleFontSize, paddingLeft, Number(paddingRight) + Number(marginRight)] as const;
};

/** Until the row is drawn the style sheet shows the title in its place, so that the note doesn't move then. */
function standIn(): void {
  const header = noteHeader.element;
  const [title, fontSize, left, right] = rowValues(editorStore.getState());
  if (!header) return;
  if (isRowShown && typeof title === 'string' && !header.firstChild) {
    header.dataset.title = title;
    header.style.setProperty('--title-size', `${fontSize}px`);
    header.style.setProperty('--title-margin', `0 ${right}px 0 ${left}px`);
  } else delete header.dataset.title;
}

function placeHeader(): HTMLElement {
  const header = document.createElement('vq-noteheader');
  const container = titlePlace();
  const below = document.querySelector('vq-tags') ?? document.getElementById('vq-note');
  // An earlier page in this frame may have left its own.
  if (container) container.replaceChildren(header);
  else document.body.insertBefore(header, below ?? document.body.firstElementChild);
  noteHeader.element = header;
  watchLayout(rowValues, standIn);
  return header;
}

/** Puts the title row above the note. The element stays, empty where the host shows the title itself. */
export function mountNoteHeader(isShown = editorConfig.getConfig().showNoteHeader === true): void {
  root ??= new LazyRoot(placeHeader());
  isRowShown = isShown;
  standIn();
  root.render(isShown && <NoteHeader />);
}

noteHeader.mount = mountNoteHeader;
