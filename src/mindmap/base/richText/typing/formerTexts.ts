import { createEditor, Node, Operation, Range, Transforms } from 'slate';
import { isPaste } from '../clipboardText';
import type { RichTextEditor, RichTextValue } from '../RichTextEditor';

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

/** A paste, or a format that written words were given: neither goes with the words around it. */
function standsAlone(change: Change): boolean {
  const types = change.operations.map(({ type }) => type);
  return isPaste(change) || (types.includes('set_node') && !types.includes('insert_text'));
}

/** Whether the text before a change is to be a step of the tree. That before the first change is one already. */
const beginsStep = (change: Change, i: number, changes: readonly Change[]): boolean =>
  i > 0 && (takesWords(change) || standsAlone(change) || standsAlone(changes[i - 1]));

export const hasFormerTexts = (editor: RichTextEditor | null | undefined): boolean =>
  Boolean(editor?.history.undos.some(beginsStep));

/**
 * The text as it stood each time before words went or came by a paste, or a format was given, the oldest first. Were
 * all that is written one step of the tree, no undo or redo would bring back words that had come and gone in it, and
 * who takes back a format would lose the words.
 */
export function formerTexts(editor: RichTextEditor): RichTextValue[] {
  const { undos } = editor.history;
  const first = undos.findIndex(beginsStep);
  if (first < 0) return [];
  const former = createEditor();
  former.children = structuredClone(editor.children);
  const texts: RichTextValue[] = [];
  for (let i = undos.length - 1; i >= first; i--) {
    for (const operation of [...undos[i].operations].reverse())
      Transforms.transform(former, Operation.inverse(operation));
    if (beginsStep(undos[i], i, undos)) texts.unshift(editor.serializing(former));
  }
  return texts;
}
