import { ReactEditor } from 'slate-react';
import type { EventManager } from '../../events/EventManager';
import { noteChanges } from '../../noteChanges';
import { isAheadOfEditor } from '../blocksAsShown';
import type { RichTextEditor } from '../RichTextEditor';

/** Hears of each change of the text, also while a word is being composed. The editor must be on the page. */
export function hearWriting(editor: RichTextEditor, hear: () => void): void {
  const { onChange } = editor;
  editor.onChange = options => {
    onChange(options);
    if (editor.operations.some(({ type }) => type !== 'set_selection')) hear();
  };
  ReactEditor.toDOMNode(editor, editor).addEventListener('input', () => isAheadOfEditor(editor) && hear());
}

/** The host hears at once that there is something to save, and then whenever the writing rests. */
export function tellWriting(editor: RichTextEditor, events: EventManager): void {
  let isTold = false;
  hearWriting(editor, () => {
    noteChanges.note(events);
    if (!isTold) noteChanges.flush();
    isTold = true;
  });
}
