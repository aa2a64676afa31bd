/*
 * Opens the given blocks in an editor view with undo history and makes a VqmlParser for the test
 * schema its clipboard parser, so the view parses pasted HTML with that.
 */
import { history } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { openNote, schema } from '../../base/testing/noteView';
import { VqmlParser } from '../../base/vqml/vqmlParser';

/** For tests: a note that answers can be written into. */
export function openAnswerNote(blocks: readonly Node[], features: readonly EditorFeature[] = []): EditorView {
  const view = openNote(features, blocks, [history()]);
  view.setProps({ clipboardParser: VqmlParser.fromSchema(schema) });
  return view;
}
