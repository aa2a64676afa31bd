import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { changeComposed, showSelection } from '../../base/editor/frameworkInternals';
import { commonEnds } from '../../base/text/commonEnds';

/** Writes a composed word into the note, if what it replaces stands in several texts of the page. */
function writeFirst(view: EditorView, word: string): void {
  // The web view has just selected what it is about to replace.
  const selection = document.getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  if (!word || !range || range.startContainer === range.endContainer) return;
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  const { doc, tr } = view.state;
  const text = doc.textBetween(from, to, '\n', '\ufffc');
  // Chips and several lines are left to the web view.
  if (text === word || text !== String(range)) return;
  const [head, tail] = commonEnds(text, word);
  const [start, end] = [from + head, to - tail];
  // The last letter of a link stays in it.
  if (start < end) tr.setStoredMarks(doc.nodeAt(start)!.marks);
  tr.insertText(word.slice(head, word.length - tail), start, end);
  // Undo brings the caret back, not a selected word.
  showSelection(view);
  changeComposed(view, tr.scrollIntoView());
  const first = view.domAtPos(from, 1);
  const last = view.domAtPos(from + word.length, -1);
  selection!.setBaseAndExtent(first.node, first.offset, last.node, last.offset);
}

/**
 * Phones' keyboards compose a word anew that they correct. Where it has several formats, the web view would give some of
 * its letters another one than the note. They would be drawn anew, and the web view no longer know where the word begins:
 * with the next letter, what stands before it would go, or the word come twice. So the note has the word first, and the
 * web view finds it as it is to be.
 */
export const composedOverFormatsPlugin = (): Plugin =>
  new Plugin({
    props: {
      handleDOMEvents: {
        compositionupdate(view, { data }) {
          if (view.editable && !browserChecks.isWebKit) writeFirst(view, data);
        },
      },
    },
  });
