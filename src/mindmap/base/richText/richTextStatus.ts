/*
 * Works out what the formatting buttons show for the current selection. Marks chosen for the next
 * letters come first; without them, the selected texts decide. Colour and alignment are then
 * looked up in a copy of the selected part.
 */
import { Editor } from 'slate';
import { ALIGN_TYPES } from '../pageConstants';
import { chosenMarks } from './caretFormat';
import type { RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';
import { rgbToHex } from './rgbToHex';
import { isBlockActive, isMarkActive } from './richTextCommands';

/** What the host's formatting buttons show. */
export interface RichTextStatus {
  /**
   * Also 'left' where neighbouring paragraphs differ, such as a centred one beside one without
   * alignment.
   */
  textAlignment: string;
  isTextBold: boolean;
  isTextItalic: boolean;
  isTextStrikethrough: boolean;
  isTextUnderline: boolean;
  textColor: string;
}

/** A block or a text. */
type Part = Partial<RichTextBlock & RichTextLeaf>;

/** The node that speaks for all: the first that has the property, unless its neighbours differ. */
function findFirstAttrNode(
  nodes: readonly Part[] | undefined,
  key: 'text' | 'align' = 'text',
): Part | undefined {
  let found: Part | undefined;
  for (const node of nodes ?? []) {
    if (!node[key]) {
      found = findFirstAttrNode(node.children, key);
      // The first hit further down ends the search; the nodes after it aren't asked.
      if (found) return found;
    } else found = nodes?.every(other => other[key] === node[key]) ? nodes[0] : undefined;
  }
  return found;
}

export function getRichtextStatus(editor: RichTextEditor): RichTextStatus {
  // Once there are chosen marks, they speak alone: one that is missing from them shows as off,
  // even inside bold text.
  const pending = chosenMarks(editor) as Record<string, unknown> | null;
  const has = (mark: string) => (pending ? Boolean(pending[mark]) : isMarkActive(editor, mark));
  const fragment = editor.selection ? Editor.fragment(editor, editor.selection) : [];
  // Without chosen marks, a colour is looked up only if every selected text that isn't empty has
  // one.
  const colour = pending ? pending.color : has('color') && findFirstAttrNode(fragment)?.color;
  const aligned = ALIGN_TYPES.some(value => isBlockActive(editor, value, 'align'));
  return {
    textAlignment: (aligned && findFirstAttrNode(fragment, 'align')?.align) || 'left',
    isTextBold: has('bold'),
    isTextItalic: has('italic'),
    isTextStrikethrough: has('strikethrough'),
    isTextUnderline: has('underline'),
    textColor: colour ? rgbToHex(String(colour)) : '',
  };
}
