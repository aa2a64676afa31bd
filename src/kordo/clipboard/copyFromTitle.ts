import { AllSelection, EditorState, Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { noteHeader } from '../base/editor/noteHeader';
import { escapeHtml } from '../base/page/domNodes';
import { editorStore } from '../base/store/editorStore';
import { clipboardMarkup } from './clipboardMarkup.carried';
import type { ClipboardPayload, CopyOptions } from './serializeSelection';

const endInNote = (view: EditorView, { endContainer, endOffset }: Range): number =>
  view.dom.contains(endContainer) ? view.posAtDOM(endContainer, endOffset) : view.state.doc.content.size;

/**
 * What the page itself has selected from above the note into it: a phone's "Select all", or Ctrl+A before one has clicked
 * anywhere, begins with the page. The note's own selection knows nothing of it.
 */
export function rangeFromTitle(view: EditorView): Range | undefined {
  const { dom, state } = view;
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const isFromAbove = range && !range.collapsed && !dom.contains(range.startContainer);
  if (!isFromAbove || !range.intersectsNode(dom)) return;
  // Three clicks on the title select up to the note's first line, and nothing of it.
  return endInNote(view, range) > Selection.atStart(state.doc).from ? range : undefined;
}

function titleIn(range: Range): string {
  const title = editorStore.getState().noteInformation.title ?? '';
  const { startContainer, startOffset } = range;
  if (!noteHeader.element || !range.intersectsNode(noteHeader.element)) return '';
  return startContainer instanceof Text && startContainer.data === title ? title.slice(startOffset) : title;
}

export function copyFromTitle(view: EditorView, range: Range, options: CopyOptions): ClipboardPayload {
  const doc = view.state.doc.cut(0, endInNote(view, range));
  const selected = EditorState.create({ doc, selection: new AllSelection(doc) });
  const payload = clipboardMarkup().serializeSelection(options, selected, view);
  const title = titleIn(range);
  if (!title) return payload;
  return {
    ...payload,
    html: options.html ? `<h1>${escapeHtml(title)}</h1>${payload.html}` : '',
    plain: options.plain ? `${title}\n${payload.plain}` : '',
  };
}
