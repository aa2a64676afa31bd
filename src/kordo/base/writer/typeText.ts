import type { EditorView } from 'prosemirror-view';

/** As a key of a real keyboard writes. */
export function typeText(view: EditorView, text: string): void {
  const { from, to } = view.state.selection;
  const write = () => view.state.tr.insertText(text).scrollIntoView();
  if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, write)))
    view.dispatch(write());
}
