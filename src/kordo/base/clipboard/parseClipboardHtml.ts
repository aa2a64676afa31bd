import { type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { parseFromClipboard } from '../editor/frameworkInternals';

/**
 * Reads HTML as the framework reads a paste, with the view's own hooks and parser. It gets no text:
 * paragraphs are code to the framework, and into code it pastes text alone.
 */
export function parseClipboardHtml(view: EditorView, html: string, $context: ResolvedPos): Slice {
  return parseFromClipboard(view, '', html, false, $context) ?? Slice.empty;
}
