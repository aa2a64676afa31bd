import { flushSync } from 'react-dom';
import { createEditor, Editor, Range, Text, Transforms } from 'slate';
import { IS_ANDROID } from 'slate-dom';
import { HistoryEditor } from 'slate-history';
import { ReactEditor } from 'slate-react';
import { blocksAsShown, isWordOpen } from './blocksAsShown';
import type { Marks, RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';
import { allLetters, offsetOf, pointAt, selectedOnPage } from './textOffsets';
import { catchUpSelection } from './typing/catchUpSelection';

type Blocks = (RichTextBlock | RichTextLeaf)[];

/** What was chosen for the letters that come between these two texts. Null takes a mark away. */
interface Choice {
  marks: { [Key in keyof Marks]?: Marks[Key] | null };
  before: string;
  behind: string;
  timer?: ReturnType<typeof setTimeout>;
}

/** The last one holds for the next letters. Those of an unfinished word wait for theirs until it is over. */
const choices = new WeakMap<RichTextEditor, readonly Choice[]>();
const lastChoice = (editor: RichTextEditor): Choice | undefined => choices.get(editor)?.at(-1);

/** Long enough for a keyboard that begins the next word right behind the last one. */
const rest = 60;

/** The marks chosen for the next letters, where they aren't those of the text around. */
export const chosenMarks = (editor: RichTextEditor): Marks | null =>
  editor.marks ?? (lastChoice(editor) ? Editor.marks(editor) : null);

/** The offsets of the letters that have come since the choice. */
function written({ before, behind }: Choice, blocks: Blocks): { start: number; end: number } | undefined {
  const letters = allLetters(blocks);
  const end = letters.length - behind.length;
  if (end > before.length && letters.startsWith(before) && letters.endsWith(behind))
    return { start: before.length, end };
}

function format(editor: RichTextEditor, chosen: readonly Choice[]): void {
  for (const choice of chosen) {
    const { start, end } = written(choice, editor.children)!;
    const at = { anchor: pointAt(editor, start), focus: pointAt(editor, end) };
    Transforms.setNodes(editor, choice.marks as Partial<RichTextLeaf>, {
      at,
      match: Text.isText,
      split: true,
    });
  }
}

/** The choices whose letters have come. */
const dueIn = (editor: RichTextEditor, blocks: Blocks): Choice[] =>
  (choices.get(editor) ?? []).filter(choice => written(choice, blocks));

/** Blocks for a save, whose latest letters may still have to get their format. */
export function withChosenFormat(editor: RichTextEditor, blocks: Blocks): Blocks {
  const due = dueIn(editor, blocks);
  if (due.length === 0) return blocks;
  const copy = createEditor() as RichTextEditor;
  copy.children = blocks as RichTextEditor['children'];
  format(copy, due);
  return copy.children;
}

/** Gives what was written since the choice its format, unless a word is still being composed. */
export function settleFormat(editor: RichTextEditor): void {
  const last = lastChoice(editor);
  if (!last || !editor.selection || !ReactEditor.isMounted(editor) || isWordOpen(editor)) return;
  const due = dueIn(editor, editor.children);
  if (due.length === 0) return;
  // A caret that has just been put elsewhere would be looked for in the texts as they were.
  catchUpSelection(editor);
  if (due.includes(last)) choices.delete(editor);
  else choices.set(editor, [last]);
  const [anchor, focus] = [editor.selection.anchor, editor.selection.focus].map(point =>
    offsetOf(editor, point),
  );
  flushSync(() => {
    HistoryEditor.withMerging(editor, () => {
      format(editor, due);
      // What comes next goes on in the same format.
      Transforms.select(editor, { anchor: pointAt(editor, anchor), focus: pointAt(editor, focus) });
    });
    editor.onChange();
  });
}

/** Once the writing rests. */
export function settleSoon(editor: RichTextEditor): void {
  const choice = lastChoice(editor);
  if (!choice) return;
  clearTimeout(choice.timer);
  choice.timer = setTimeout(() => {
    follow(editor);
    settleFormat(editor);
  }, rest);
}

/** A choice counts for the place where it was made. A word before it may be corrected meanwhile. */
function follow(editor: RichTextEditor): void {
  const choice = lastChoice(editor);
  const { selection } = editor;
  if (!choice || !selection || isWordOpen(editor) || written(choice, editor.children)) return;
  const letters = allLetters(editor.children);
  const place = letters.length - choice.behind.length;
  if (
    letters.endsWith(choice.behind) &&
    Range.isCollapsed(selection) &&
    offsetOf(editor, selection.anchor) === place
  )
    choice.before = letters.slice(0, place);
  else choices.set(editor, dueIn(editor, editor.children));
}

/**
 * Elsewhere the editor keeps a place in the page for letters of another format. Android's keyboards compose
 * right in the page, often over letters before that place, and would lose or double them as it is drawn and
 * taken away: there the choice is remembered, and what was written gets it when the word is over.
 */
export function withCaretFormat(editor: RichTextEditor): RichTextEditor {
  if (!IS_ANDROID) return editor;
  const { addMark, removeMark, getMarks, onChange } = editor;

  const choose = (key: string, value: unknown): boolean => {
    if (!editor.selection || Range.isExpanded(editor.selection)) return false;
    settleFormat(editor);
    const isOpen = isWordOpen(editor);
    const blocks = blocksAsShown(editor);
    const letters = allLetters(blocks);
    const onPage = isOpen ? selectedOnPage(editor) : undefined;
    const place = onPage?.focus ?? offsetOf(editor, editor.selection.anchor);
    const marks = { ...lastChoice(editor)?.marks, [key]: value };
    const choice = { marks, before: letters.slice(0, place), behind: letters.slice(place) };
    choices.set(editor, [...dueIn(editor, blocks), choice]);
    // Drawn anew, the word would end.
    if (!isOpen) editor.onChange();
    return true;
  };
  editor.addMark = (key, value) => {
    if (!choose(key, value)) addMark(key, value);
  };
  editor.removeMark = key => {
    if (!choose(key, null)) removeMark(key);
  };
  editor.getMarks = () => {
    const marks = { ...getMarks(), ...lastChoice(editor)?.marks };
    return Object.fromEntries(Object.entries(marks).filter(([, value]) => value !== null));
  };
  editor.onChange = options => {
    follow(editor);
    settleSoon(editor);
    onChange(options);
  };
  return editor;
}
