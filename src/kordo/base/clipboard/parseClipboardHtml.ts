import { type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { parseFromClipboard } from '../editor/frameworkInternals';
import { openEmptyElements } from '../vqml/staging/stageNote';

/**
 * Reads HTML as the framework reads a paste, with the view's own hooks and parser. It gets no text:
 * paragraphs are code to the framework, and into code it pastes text alone.
 */
export function parseClipboardHtml(view: EditorView, html: string, $context: ResolvedPos): Slice {
  // Left open, an empty element of a note's markup would swallow all that follows.
  const whole = openEmptyElements(html, /^vq-/i);
  return parseFromClipboard(view, '', whole, false, $context) ?? Slice.empty;
}
