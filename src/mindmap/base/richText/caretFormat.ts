import { flushSync } from 'react-dom';
import { createEditor, Editor, Range, Text, Transforms } from 'slate';
import { IS_ANDROID } from 'slate-dom';
import { HistoryEditor } from 'slate-history';
import { ReactEditor } from 'slate-react';
import type { Marks, RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';
import { allLetters, offsetOf, pointAt } from './textOffsets';

type Blocks = (RichTextBlock | RichTextLeaf)[];

/** What was chosen for the letters that come between these two texts. Null takes a mark away. */
interface Choice {
  marks: { [Key in keyof Marks]?: Marks[Key] | null };
  before: string;
  behind: string;
  timer?: ReturnType<typeof setTimeout>;
}

const choices = new WeakMap<RichTextEditor, Choice>();

/** Long enough for a keyboard that begins the next word right behind the last one. */
const rest = 60;

const isWordOpen = (editor: RichTextEditor): boolean =>
  ReactEditor.isComposing(editor) || Boolean(ReactEditor.androidPendingDiffs(editor)?.length);

/** The marks chosen for the next letters, where they aren't those of the text around. */
export const chosenMarks = (editor: RichTextEditor): Marks | null =>
  editor.marks ?? (choices.has(editor) ? Editor.marks(editor) : null);

/** The offsets of the letters that have come since the choice. */
function written({ before, behind }: Choice, blocks: Blocks): { start: number; end: number } | undefined {
  const letters = allLetters(blocks);
  const end = letters.length - behind.length;
  if (end > before.length && letters.startsWith(before) && letters.endsWith(behind))
    return { start: before.length, end };
}

function format(
  editor: RichTextEditor,
  { marks }: Choice,
  { start, end }: { start: number; end: number },
): void {
  const at = { anchor: pointAt(editor, start), focus: pointAt(editor, end) };
  Transforms.setNodes(editor, marks as Partial<RichTextLeaf>, { at, match: Text.isText, split: true });
}

/** Blocks for a save, whose latest letters may still have to get their format. */
export function withChosenFormat(editor: RichTextEditor, blocks: Blocks): Blocks {
  const choice = choices.get(editor);
  const range = choice && written(choice, blocks);
  if (!range) return blocks;
  const copy = createEditor() as RichTextEditor;
  copy.children = blocks as RichTextEditor['children'];
  format(copy, choice, range);
  return copy.children;
}

/** Gives what was written since the choice its format, unless a word is still being composed. */
export function settleFormat(editor: RichTextEditor): void {
  const choice = choices.get(editor);
  if (!choice || !editor.selection || !ReactEditor.isMounted(editor) || isWordOpen(editor)) return;
  const range = written(choice, editor.children);
  if (!range) return;
  choices.delete(editor);
  const [anchor, focus] = [editor.selection.anchor, editor.selection.focus].map(point =>
    offsetOf(editor, point),
  );
  flushSync(() => {
    HistoryEditor.withMerging(editor, () => {
      format(editor, choice, range);
      // What comes next goes on in the same format.
      Transforms.select(editor, { anchor: pointAt(editor, anchor), focus: pointAt(editor, focus) });
    });
    editor.onChange();
  });
}

/** Once the writing rests. */
export function settleSoon(editor: RichTextEditor): void {
  const choice = choices.get(editor);
  if (!choice) return;
  clearTimeout(choice.timer);
  choice.timer = setTimeout(() => settleFormat(editor), rest);
}

/** A choice counts for the place where it was made. A word before it may be corrected meanwhile. */
function follow(editor: RichTextEditor): void {
  const choice = choices.get(editor);
  const { selection } = editor;
  if (!choice || !selection || written(choice, editor.children)) return;
  const letters = allLetters(editor.children);
  const place = letters.length - choice.behind.length;
  if (
    letters.endsWith(choice.behind) &&
    Range.isCollapsed(selection) &&
    offsetOf(editor, selection.anchor) === place
  )
    choice.before = letters.slice(0, place);
  else choices.delete(editor);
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
    const letters = allLetters(editor.children);
    const place = offsetOf(editor, editor.selection.anchor);
    const marks = { ...choices.get(editor)?.marks, [key]: value };
    choices.set(editor, { marks, before: letters.slice(0, place), behind: letters.slice(place) });
    editor.onChange();
    return true;
  };
  editor.addMark = (key, value) => {
    if (!choose(key, value)) addMark(key, value);
  };
  editor.removeMark = key => {
    if (!choose(key, null)) removeMark(key);
  };
  editor.getMarks = () => {
    const marks = { ...getMarks(), ...choices.get(editor)?.marks };
    return Object.fromEntries(Object.entries(marks).filter(([, value]) => value !== null));
  };
  editor.onChange = options => {
    if (!isWordOpen(editor)) follow(editor);
    settleSoon(editor);
    onChange(options);
  };
  return editor;
}
