import { AllSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/** Selects all of a note that can only be read: the framework shows its selection there only where the page's own is. */
export function selectForReader(view: EditorView): void {
  const { activeElement } = document;
  // Code that has the focus would keep the page's selection.
  if (activeElement !== view.dom && view.dom.contains(activeElement)) (activeElement as HTMLElement).blur();
  getSelection()?.collapse(view.dom, 0);
  view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)));
  // Done again, it changes nothing in the note, and the page's own selection is to come back.
  view.focus();
}
