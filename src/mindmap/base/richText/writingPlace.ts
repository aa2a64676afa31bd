import { Editor } from 'slate';
import { commonPairs, sharedEnds } from '../../../common/data/commonPairs';
import type { MindMapNode } from '../tree/treeRecord';
import { blocksAsShown } from './blocksAsShown';
import { chosenMarks } from './caretFormat';
import type { Marks, RichTextEditor } from './RichTextEditor';
import { allLetters, lastSelected, type SelectedLetters, selectedOnPage } from './textOffsets';

/** Where somebody was writing, for the editor that takes the place of theirs. */
export interface WritingPlace {
  letters: string;
  selected: SelectedLetters;
  /** What they have chosen for the next letters. */
  marks: Marks | null;
  /** Their own undo or redo has made the text another since. */
  isStep?: boolean;
}

export function placeOf(editor: RichTextEditor | undefined): WritingPlace | undefined {
  const selected = editor && (selectedOnPage(editor) ?? lastSelected(editor));
  if (!selected) return;
  return { letters: allLetters(blocksAsShown(editor)), selected, marks: chosenMarks(editor) };
}

const withPlainSpaces = (text: string) => text.replace(/\s/g, ' ');

/**
 * Once the text has become another, the next letter must not replace what nobody has selected: the caret stays behind
 * the letter that it was behind, whatever has come before or after that.
 */
export function selectedIn(text: string, { letters, selected, isStep }: WritingPlace): SelectedLetters {
  const [before, after] = [letters, text].map(withPlainSpaces);
  if (before === after) return selected;
  const { focus } = selected;
  const caretAt = (offset: number): SelectedLetters => {
    // An emoji is two letters long, and stays whole.
    const place = /^[\udc00-\udfff]/.test(after.slice(offset)) ? offset - 1 : offset;
    return { anchor: place, focus: place };
  };
  if (isStep) {
    // The words that give way may share letters with those that come: one writes on behind these, not among them.
    const behind = before.length - focus;
    const [start, end] = sharedEnds(before.split(''), after.split(''), behind);
    return caretAt(end < behind && start >= focus ? focus : after.length - Math.min(end, behind));
  }
  // Where only letters before the caret have gone or come, those behind it tell the place: they may begin alike.
  const start = after.length - before.length + focus;
  const [former, present] = [before.slice(0, focus), after.slice(0, Math.max(start, 0))];
  if (after === present + before.slice(focus) && (!former || former.startsWith(present)))
    return { anchor: start, focus: start };
  const pairs = commonPairs(before.split(''), after.split(''));
  const last = pairs.findLast(([letter]) => letter < focus);
  const next = pairs.find(([letter]) => letter >= focus);
  return caretAt(last ? last[1] + 1 : (next?.[1] ?? after.length));
}

/** The same place in another text that somebody has joined this one to; else one writes on at its end. */
export function placeInHeir({ name = '' }: MindMapNode, place: WritingPlace): WritingPlace | undefined {
  const [heir, letters] = [name, place.letters].map(text => text.replace(/\s/g, ''));
  return heir.includes(letters) ? place : undefined;
}

/** The next letters get the format that was chosen for them. */
export function chooseMarks(editor: RichTextEditor, marks: Marks | null): void {
  if (!marks) return;
  const current: Marks = Editor.marks(editor) ?? {};
  for (const key of new Set([...Object.keys(marks), ...Object.keys(current)]) as Set<keyof Marks>) {
    const value = marks[key];
    if (value === current[key]) continue;
    if (value) editor.addMark(key, value);
    else editor.removeMark(key);
  }
}
