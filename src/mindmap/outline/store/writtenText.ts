import type { RichTextValue } from '../../base/richText/RichTextEditor';
import { formerTexts } from '../../base/richText/typing/formerTexts';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { withText } from '../tree/nodeText';
import { changeNode } from '../tree/treeEdits';
import { type OutlineState, treeOfNote } from './OutlineState';

/** What has been written since the tree last heard of it. */
export function writtenText({ text }: OutlineState): RichTextValue | undefined {
  const written = text?.editor.serializing();
  return written?.html === text?.stored ? undefined : written;
}

/** The same as the tree takes it in, each text a step: no undo or redo loses words that have come and gone meanwhile. */
export function writtenSteps({ text }: OutlineState): RichTextValue[] {
  const texts = text ? [...formerTexts(text.editor), text.editor.serializing()] : [];
  return texts.filter(({ html }, i) => html !== (i ? texts[i - 1].html : text?.stored));
}

/** The note's tree as it would be if writing ended now. */
export function treeWithWrittenText(state: OutlineState): MindMapRoot {
  const text = writtenText(state);
  if (!text) return treeOfNote(state);
  const { initCreated: _new, ...tree } = state.data;
  return changeNode(tree, state.editNodeId, node => withText(node, text, state.isStandalone));
}
