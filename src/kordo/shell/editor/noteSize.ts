import type { EditorView } from 'prosemirror-view';
import { debounce } from '../../../common/timing/debounce';
import { NOTE_WIDTH_CHANGE, noteWidthEmitter, storeNoteLayout } from '../../base/geometry/noteLayout';
import { putOffLayout } from '../../base/geometry/pendingLayout';
import { HostNotifier } from '../../base/host/hostNotifier';
import { hideSelectMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { applyNotePadding } from './notePadding';

interface SizedEditor {
  readonly view: EditorView;
  noteWidth: number;
  fullWidth: number;
  width?: number | null;
  height?: number | null;
}

/** Fits the note's column into the page and tells all who measure by it. */
export function layOutNote(editor: SizedEditor): void {
  const { noteWidth, fullWidth } = storeNoteLayout();
  // At once: those who are told measure the page.
  applyNotePadding(editorStore.getState().editorInfo);
  tellWidths(editor, noteWidth, fullWidth);
}

function tellWidths(editor: SizedEditor, noteWidth: number, fullWidth: number): void {
  editor.noteWidth = noteWidth;
  editor.fullWidth = fullWidth;
  editor.view.someProp('handleResize', handle => handle(editor.view, noteWidth, fullWidth));
  noteWidthEmitter.trigger(NOTE_WIDTH_CHANGE);
}

/** On phones style sheets alone lay the note out; pictures and tables still go by its width. */
export function followColumnWidth(editor: SizedEditor): void {
  const note = document.getElementById('vq-note');
  const tell = ([{ contentRect }]: readonly ResizeObserverEntry[]) => {
    const width = Math.floor(contentRect.width);
    if (width !== editor.noteWidth) tellWidths(editor, width, width);
  };
  if (note) new ResizeObserver(tell).observe(note);
}

export function handleEditorResize(editor: SizedEditor, entries: readonly ResizeObserverEntry[]): void {
  dispatchToStore(hideSelectMenu());
  const { width = null, height = null } = entries[0]?.contentRect ?? {};
  if (height !== null && height !== editor.height) {
    editor.height = height;
    HostNotifier.send('editorSizeChanged');
  }
  if (width === null || width === editor.width) return;
  editor.width = width;
  HostNotifier.send('editorSizeChanged');
  layOutNote(editor);
}

/** Follows the note element's size for the page's life. */
export function observeNoteSize(editor: SizedEditor): void {
  const resize = debounce((entries: ResizeObserverEntry[]) => handleEditorResize(editor, entries), 100, {
    leading: true,
    maxWait: 150,
  });
  // Its first size is told only with the first frame.
  putOffLayout(() => {
    if (!editor.width) layOutNote(editor);
  });
  const note = document.getElementById('vq-note');
  if (note) new ResizeObserver(entries => requestAnimationFrame(() => resize(entries))).observe(note);
}
