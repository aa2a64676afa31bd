import { flushSync } from 'react-dom';
import { Editor, Text } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import { sharedEnds } from '../../../common/data/commonPairs';
import { isWordOpen } from './blocksAsShown';
import { rangeOnPage } from './catchUpSelection';
import type { RichTextEditor, RichTextLeaf } from './RichTextEditor';

/** The letters that the page shows for a text. Undefined where it can't say: what ends in a line break is drawn with two. */
function lettersOnPage(editor: RichTextEditor, leaf: RichTextLeaf): string | undefined {
  if (leaf.text.endsWith('\n')) return;
  const shown = ReactEditor.toDOMNode(editor, leaf);
  if (!shown.isConnected) return;
  // Where a format was chosen for the next letters, the text is drawn in two pieces.
  const pieces = shown.querySelectorAll('[data-slate-string]');
  return Array.from(pieces, piece => piece.textContent).join('') || undefined;
}

/**
 * What an extension of the browser writes comes without having been announced. The editor wouldn't learn of it: the next
 * key would bring the old words back, and only these would be saved.
 */
export function takeInUntold(editor: RichTextEditor): void {
  // Until an edit is drawn, it is the page that is behind.
  if (IS_NODE_MAP_DIRTY.get(editor) || isWordOpen(editor)) return;
  const texts = [...Editor.nodes(editor, { at: [], match: Text.isText })];
  const changed = texts.flatMap(([leaf, path]) => {
    const now = lettersOnPage(editor, leaf);
    return now === undefined || now === leaf.text ? [] : [{ path, before: leaf.text, now }];
  });
  if (!changed.length) return;
  const place = rangeOnPage(editor);
  flushSync(() => {
    Editor.withoutNormalizing(editor, () => {
      for (const { path, before, now } of changed) {
        const [start, atEnd] = sharedEnds(before.split(''), now.split(''));
        const end = before.length - atEnd;
        const [old, text] = [before.slice(start, end), now.slice(start, now.length - atEnd)];
        if (text) editor.apply({ type: 'insert_text', path, offset: end, text });
        if (old) editor.apply({ type: 'remove_text', path, offset: start, text: old });
      }
    });
    if (place) editor.select(place);
    editor.onChange();
  });
}
