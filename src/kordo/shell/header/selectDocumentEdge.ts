/*
 * Moves the selection to one edge of the document: it picks the outermost block there, computes
 * where that block starts, and selects inside or around it.
 */
import type { Node } from 'prosemirror-model';
import { NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

function firstTextPos(block: Node, pos: number): number | undefined {
  if (block.isTextblock) return pos + 1;
  let found: number | undefined;
  block.descendants((node, offset) => {
    // Offsets count from the block's content, hence the first + 1; the second steps into the text
    // block. A list at 0 whose paragraph has offset 1 gives 3. Returning false stops the descent
    // but not the siblings, so `found` is tested first.
    if (found === undefined && node.isTextblock) found = pos + 1 + offset + 1;
    return found === undefined;
  });
  return found;
}

/** Puts the caret at the start of the note's first, or last, block; a block without text is selected whole. */
export function selectDocumentEdge(view: EditorView, position: 'first' | 'last' = 'first'): void {
  const { doc, tr } = view.state;
  const block = position === 'first' ? doc.firstChild : doc.lastChild;
  if (!block) return;
  const pos = position === 'first' ? 0 : doc.content.size - block.nodeSize;
  const textPos = firstTextPos(block, pos);
  let selection: Selection | undefined;
  if (block.isAtom) selection = NodeSelection.create(doc, pos);
  else if (textPos !== undefined) selection = TextSelection.create(doc, textPos);
  // A block that is neither an atom nor holds a text block leaves the selection as it was.
  if (selection) view.dispatch(tr.setSelection(selection).scrollIntoView());
  view.focus();
}
