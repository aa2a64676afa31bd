import { createEditor, Node, Operation, Range, Transforms } from 'slate';
import type { RichTextEditor, RichTextValue } from './RichTextEditor';

type Change = RichTextEditor['history']['undos'][number];

/** How many letters more there are after it. */
function lettersOf(operation: Operation): number {
  if (operation.type === 'insert_text') return operation.text.length;
  if (operation.type === 'remove_text') return -operation.text.length;
  if (operation.type === 'insert_node') return Node.string(operation.node).length;
  return operation.type === 'remove_node' ? -Node.string(operation.node).length : 0;
}

/** A cut, say, a letter that has replaced a whole selection, or a word that went letter by letter. */
function takesWords({ selectionBefore, operations }: Change): boolean {
  const letters = operations.map(lettersOf);
  if (selectionBefore && Range.isExpanded(selectionBefore)) return letters.some(count => count < 0);
  // Fewer are a slip of the finger.
  return letters.reduce((sum, count) => sum + count, 0) < -3;
}

/** The tree has the text from before the first change. */
const firstLoss = (editor: RichTextEditor): number =>
  editor.history.undos.findIndex((change, i) => i > 0 && takesWords(change));

export const hasFormerTexts = (editor: RichTextEditor | null | undefined): boolean =>
  Boolean(editor) && firstLoss(editor!) > 0;

/**
 * The text as it stood each time before words went, the oldest first. Were all that is written one step of the tree,
 * no undo or redo would bring back words that had come and gone in it.
 */
export function formerTexts(editor: RichTextEditor): RichTextValue[] {
  const first = firstLoss(editor);
  if (first < 0) return [];
  const former = createEditor();
  former.children = structuredClone(editor.children);
  const texts: RichTextValue[] = [];
  for (const change of editor.history.undos.slice(first).reverse()) {
    for (const operation of [...change.operations].reverse())
      Transforms.transform(former, Operation.inverse(operation));
    if (takesWords(change)) texts.unshift(editor.serializing(former));
  }
  return texts;
}
