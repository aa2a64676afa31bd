import type { ResolvedPos } from 'prosemirror-model';
import { Slice } from 'prosemirror-model';
import * as prosemirrorView from 'prosemirror-view';

type Parse = (
  view: prosemirrorView.EditorView,
  text: string,
  html: string,
  plainText: boolean,
  $context: ResolvedPos,
) => Slice | null;

/** The framework exports its clipboard reader, but leaves it out of its types. */
const { __parseFromClipboard: parse } = prosemirrorView as unknown as { __parseFromClipboard: Parse };

/**
 * Reads HTML as the framework reads a paste, with the view's own hooks and parser. It gets no text:
 * paragraphs are code to the framework, and into code it pastes text alone.
 */
export function parseClipboardHtml(
  view: prosemirrorView.EditorView,
  html: string,
  $context: ResolvedPos,
): Slice {
  return parse(view, '', html, false, $context) ?? Slice.empty;
}
