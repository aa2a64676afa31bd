import { type EditorState, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { clipboardPatience } from '../../../common/host/clipboardPatience';
import { type KeptRange, keepRange } from '../document/keptRanges';
import { noteLives } from '../editor/noteLives';
import { isComposing } from '../views/isComposing';

let asked: { place: KeptRange; text: string; forFile: boolean; end(): void } | undefined;

const textOf = ({ doc }: EditorState, { from, to }: Pick<KeptRange, 'from' | 'to'>) =>
  doc.textBetween(from, to, '\n', '*');

/** In the note's text, or in code, which has an editor of its own. */
const isWriting = (view: EditorView) => view.hasFocus() || !!document.activeElement?.closest('.cm-editor');

/** The host was asked to paste, or for a file. Until it answers one may write on; a press chooses another place. */
export function expectPaste(view: EditorView, forFile = false): void {
  asked?.end();
  const { selection } = view.state;
  if (!(selection instanceof TextSelection)) return;
  const life = noteLives.current;
  const place = keepRange(view, selection.from, selection.to);
  const end = () => {
    asked = undefined;
    place.drop();
    for (const untie of ties) untie();
  };
  const ties = [life.listen(window, 'pointerdown', end, true), life.setTimeout(end, clipboardPatience)];
  asked = { place, text: textOf(view.state, selection), forFile, end };
}

/** Puts in what the host brings where it was asked for. Who has written on meanwhile goes on there. */
export function pasteWhereAsked<T>(view: EditorView, paste: () => T, isFile: boolean): T {
  // Who chooses no file after all can paste by the app's own menu, which asks for no place.
  if (asked?.forFile && !isFile) return paste();
  const { place, text } = asked ?? {};
  asked?.end();
  const { selection, tr, doc } = view.state;
  const isThere = !place || place.isGone || (place.from === selection.from && place.to === selection.to);
  if (isThere || !selection.empty || !isWriting(view) || isComposing(view)) return paste();
  const writer = keepRange(view, selection.from);
  // It takes the place of what was selected, but not of what has been written over that.
  const to = textOf(view.state, place) === text ? place.to : place.from;
  view.dispatch(tr.setSelection(TextSelection.create(doc, place.from, to)));
  try {
    return paste();
  } finally {
    writer.drop();
    const { state } = view;
    if (!writer.isGone)
      view.dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(writer.from))).scrollIntoView());
  }
}
