import { flushSync } from 'react-dom';
import { Editor, Path, Range, Transforms } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import { sharedEnds } from '../../../../common/data/commonPairs';
import { blockTags } from '../blocks';
import { isWordOpen } from '../blocksAsShown';
import type { RichTextEditor } from '../RichTextEditor';
import { allLetters, pointAt } from '../textOffsets';
import { insertLetters } from './insertLetters';

/** The browser writes lines of its own beside those that the editor has drawn. */
const block = [...Object.values(blockTags), 'div'].join();

/** What a part of the page shows of the text, with a new line as one letter. */
function lettersOf(part: DocumentFragment): string {
  for (const hint of part.querySelectorAll('[data-slate-placeholder]')) hint.remove();
  const lines: string[] = [];
  let last: Element | null | undefined;
  for (const nodes = document.createTreeWalker(part); nodes.nextNode(); ) {
    const node = nodes.currentNode;
    if (node.hasChildNodes()) continue;
    const line = (node instanceof Element ? node : node.parentElement)?.closest(block);
    if (line !== last || !lines.length) lines.push('');
    last = line;
    lines[lines.length - 1] +=
      node.nodeName === 'BR' ? '\n' : (node.nodeValue ?? '').replaceAll('\ufeff', '');
  }
  // A line break that ends a line is drawn twice.
  return lines.map(line => line.replace(/\n$/, '')).join('\n');
}

function takeBack(changes: MutationRecord[]): void {
  for (const { target, oldValue, addedNodes, removedNodes, nextSibling } of changes.reverse()) {
    if (oldValue !== null) target.nodeValue = oldValue;
    for (const node of addedNodes) target.removeChild(node);
    for (const node of removedNodes) target.insertBefore(node, nextSibling);
  }
}

/** Keeps what has changed on the page in this very turn. */
export function watchPage(editor: RichTextEditor): MutationObserver {
  const changes = new MutationObserver(() => {});
  const kinds = { childList: true, characterData: true, characterDataOldValue: true, subtree: true };
  changes.observe(ReactEditor.toDOMNode(editor, editor), kinds);
  return changes;
}

/**
 * What an extension of the browser writes comes without having been announced. The editor wouldn't learn of it: the next
 * key would bring the old words back, and only these would be saved. So the page gets its old words back at once, and
 * the editor writes the new ones. Where only letters of one text have changed, the page can stay as it is.
 */
export function takeInUntold(editor: RichTextEditor, changes: MutationObserver): void {
  // Until an edit is drawn, it is the page that is behind.
  if (IS_NODE_MAP_DIRTY.get(editor) || isWordOpen(editor)) return;
  const shown = document.createRange();
  shown.selectNodeContents(ReactEditor.toDOMNode(editor, editor));
  const [before, now] = [allLetters(editor.children), lettersOf(shown.cloneContents())];
  if (now === before) return;
  const { focusNode, focusOffset } = document.getSelection()!;
  if (focusNode) shown.setStart(focusNode, focusOffset);
  const caret = now.length - lettersOf(shown.cloneContents()).length;
  const [start, atEnd] = sharedEnds(before.split(''), now.split(''));
  const text = now.slice(start, now.length - atEnd);
  const old = { anchor: pointAt(editor, start), focus: pointAt(editor, before.length - atEnd) };
  const records = changes.takeRecords();
  const leaf = ReactEditor.toDOMNode(editor, Editor.node(editor, old.focus.path)[0]);
  const isWithinLeaf =
    !text.includes('\n') &&
    Path.equals(old.anchor.path, old.focus.path) &&
    records.every(({ type, target }) => type === 'characterData' && leaf.contains(target));
  // An extension may hold on to a text of the page for the next word that it corrects there.
  if (!isWithinLeaf) takeBack(records);
  flushSync(() => {
    if (text.includes('\n')) {
      editor.select(old);
      // Behind several lines, one break counts as one too many.
      insertLetters(editor, text === '\n' ? text : `${text}\n`);
    } else
      Editor.withoutNormalizing(editor, () => {
        // The old letters go last, and keep their format until then.
        Transforms.insertText(editor, text, { at: old.focus });
        if (Range.isExpanded(old)) Transforms.delete(editor, { at: old });
      });
    editor.select(pointAt(editor, caret));
    editor.onChange();
  });
  // What the editor has drawn stays.
  changes.takeRecords();
}
