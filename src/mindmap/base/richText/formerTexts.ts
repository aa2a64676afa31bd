import { createEditor, Node, Operation, Range, Transforms } from 'slate';
import type { RichTextEditor, RichTextValue } from './RichTextEditor';

type Change = RichTextEditor['history']['undos'][number];

const takesLetters = (operation: Operation): boolean =>
  operation.type === 'remove_text' ||
  (operation.type === 'remove_node' && Node.string(operation.node) !== '');

/** A cut, say, or a letter that has replaced a whole selection. */
const takesSelection = ({ selectionBefore, operations }: Change): boolean =>
  Boolean(selectionBefore && Range.isExpanded(selectionBefore)) && operations.some(takesLetters);

/**
 * The text as it stood each time before selected words went, the oldest first. Were all that is written one step of
 * the tree, no undo or redo would bring back words that had come and gone in it.
 */
export function formerTexts(editor: RichTextEditor): RichTextValue[] {
  const { undos } = editor.history;
  // The tree has the text from before the first change.
  const first = undos.findIndex((change, i) => i > 0 && takesSelection(change));
  if (first < 0) return [];
  const former = createEditor();
  former.children = structuredClone(editor.children);
  const texts: RichTextValue[] = [];
  for (const change of undos.slice(first).reverse()) {
    for (const operation of [...change.operations].reverse())
      Transforms.transform(former, Operation.inverse(operation));
    if (takesSelection(change)) texts.unshift(editor.serializing(former));
  }
  return texts;
}
