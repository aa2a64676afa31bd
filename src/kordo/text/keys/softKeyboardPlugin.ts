import { NodeSelection, Plugin, type Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { inputMethodKey } from '../../../common/dom/inputMethod';
import { pressedAt } from '../../base/commands/throttledKey';
import { platform } from '../../base/config/platform';
import { besideBox, isAtEnd, isAtStart, isInOneTextblock, leavesLine } from '../../base/document/places';
import {
  forgetPendingEnter,
  takeInDelayedText,
  takeInMovedCaret,
} from '../../base/editor/frameworkInternals';
import { startLate } from '../../base/views/startLate';
import { elementAt } from './caretSteps';
import { backspace, del, enter, type Key, pressKey } from './pressKey';

function keyFor({ inputType }: InputEvent, selection: Selection): Key | undefined {
  if (inputType === 'insertParagraph') return enter;
  if (inputType === 'insertLineBreak') return { ...enter, shiftKey: true };
  if (/^delete(Content|.*Backward)$/.test(inputType))
    return leavesLine(selection, isAtStart) ? backspace : undefined;
  if (/^delete.*Forward$/.test(inputType)) return leavesLine(selection, isAtEnd) ? del : undefined;
}

/**
 * Android's web view does nothing with a Backspace over a selected block before which the note has no line. Where
 * nobody can write, as in a table's column of files, it does nothing with a letter either.
 */
function mayBeLost(view: EditorView): boolean {
  const { selection } = view.state;
  if (!platform.getIsAndroid() || !view.editable || view.composing) return false;
  if (!(selection instanceof NodeSelection && selection.node.isBlock)) return false;
  return (view.domAtPos(selection.from).node as HTMLElement).isContentEditable;
}

/**
 * Safari's engine goes on typing in the text in which it wrote last, even after that was drawn anew: Enter does nothing
 * then, and a word isn't composed. It has moved the caret to the element around that text. A caret that is set frees it.
 */
function leaveRemovedText(view: EditorView): void {
  if (!browserChecks.isWebKit || view.composing || !view.hasFocus()) return;
  const selection = document.getSelection()!;
  const { anchorNode, anchorOffset, isCollapsed } = selection;
  if (!isCollapsed || !(anchorNode instanceof Element) || !view.dom.contains(anchorNode)) return;
  // The place can still count what has just been taken out.
  selection.collapse(anchorNode, Math.min(anchorOffset, anchorNode.childNodes.length));
}

/**
 * The web view deletes all before the caret, and Safari's engine a line's first word, too, together with a task's box and
 * what only decorates the line's start. Safari's then writes the rest of the line anew, and chips would be left there as
 * mere text.
 */
function deleteLineStart(view: EditorView, event: InputEvent): boolean {
  const { selection } = view.state;
  if (!(browserChecks.isWebKit ? /^delete/ : /^delete.*LineBackward/).test(event.inputType)) return false;
  // For a composed word room is made beside a task's box.
  if (event.inputType === 'deleteByComposition' && besideBox(selection) !== selection) return false;
  const [range] = event.getTargetRanges();
  if (!range || range.startContainer instanceof Text) return false;
  const { doc, tr } = view.state;
  const start = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  if (start >= to || !doc.resolve(start).sameParent(doc.resolve(to))) return false;
  event.preventDefault();
  // A task whose words go keeps its box.
  const { from } = besideBox(TextSelection.create(doc, start, to));
  view.dispatch(tr.delete(from, to).scrollIntoView());
  return true;
}

/**
 * The web view takes a chip or a locked text for a part of the word beside it, and would delete both. Where only blanks
 * or signs stand between the caret and the line's edge, Safari's engine also takes the nearest word of the next line.
 */
function deleteWord(view: EditorView, event: InputEvent): boolean {
  const { doc, tr, selection } = view.state;
  const [, direction] = /^deleteWord(.)/.exec(event.inputType) ?? [];
  const [range] = direction && selection.empty ? event.getTargetRanges() : [];
  if (!range) return false;
  const { $head, head } = selection;
  const [start, end] = [$head.start(), $head.end()];
  const from = view.posAtDOM(range.startContainer, range.startOffset);
  const to = view.posAtDOM(range.endContainer, range.endOffset);
  let edge: number | undefined;
  doc.nodesBetween(Math.max(from, start), Math.min(to, end), ({ isInline, isText, nodeSize }, pos) => {
    if (!isInline || isText) return;
    if (direction === 'F' && pos > head) edge ??= pos;
    if (direction === 'B' && pos + nodeSize < head) edge = pos + nodeSize;
  });
  if (from < start) edge ??= start;
  if (to > end) edge ??= end;
  // At the line's very edge, two lines are joined.
  if (edge === undefined || edge === head) return false;
  event.preventDefault();
  view.dispatch(tr.delete(Math.min(head, edge), Math.max(head, edge)).scrollIntoView());
  return true;
}

/**
 * Keyboards on the screen don't say which key was pressed, but what the web view is about to do. Between
 * blocks it would move elements that aren't text, and text would be lost: our keys do it instead.
 */
export function softKeyboardPlugin(): Plugin {
  /** A key without a name was pressed, and nothing has come of it yet. Whatever writes is told of. */
  let isUnanswered = false;
  let keyTime: number | undefined;
  let deletedAt = Number.NEGATIVE_INFINITY;
  let isHeld = false;

  /** A Backspace that is held down comes as many presses, faster than anybody taps. */
  function noteDeletion(time: number): void {
    isHeld = time - deletedAt < 100;
    deletedAt = time;
  }

  function press(view: EditorView, key: Key): void {
    forgetPendingEnter(view);
    pressedAt(keyTime, () => pressKey(view, key), isHeld && key === backspace);
    keyTime = undefined;
  }

  return new Plugin({
    view(view) {
      // No press comes before the first text.
      const end = startLate(async () => {
        const { keepWriter } = await import(/* webpackChunkName: 'components' */ './keepWriter');
        return () => keepWriter(view);
      });
      return { update: leaveRemovedText, destroy: end };
    },
    props: {
      handleDOMEvents: {
        keydown(view, event) {
          isUnanswered = event.keyCode === inputMethodKey && mayBeLost(view);
          keyTime = event.timeStamp;
          return false;
        },
        // On phones the framework leaves Enter to the web view, and then keeps it from that over blocks and several lines.
        // In a table's cell whose value is picked, where nobody can write, nothing would come of it.
        keypress(view, event) {
          const { selection } = view.state;
          const isWritten =
            isInOneTextblock(selection) && (elementAt(view, selection.from) as HTMLElement).isContentEditable;
          if (event.charCode !== enter.keyCode || !view.editable || isWritten) return false;
          event.preventDefault();
          press(view, { ...enter, shiftKey: event.shiftKey });
          return true;
        },
        keyup(view, event) {
          if (isUnanswered && mayBeLost(view)) {
            noteDeletion(keyTime ?? event.timeStamp);
            press(view, backspace);
          }
          isUnanswered = false;
          return false;
        },
        compositionstart() {
          isUnanswered = false;
          return false;
        },
        beforeinput(view, event) {
          isUnanswered = false;
          if (!view.editable) return false;
          if (/^delete.*Backward$/.test((event as InputEvent).inputType))
            noteDeletion(keyTime ?? event.timeStamp);
          // On a busy phone the key comes before the news of what the last one deleted, and of where a tap has put the caret.
          if (!view.composing) {
            takeInDelayedText(view);
            takeInMovedCaret(view);
          }
          const key = keyFor(event as InputEvent, view.state.selection);
          // A new line ends a composition; whatever else happens within one is the input method's.
          if (view.composing && key?.key !== 'Enter') return false;
          if (!key)
            return deleteWord(view, event as InputEvent) || deleteLineStart(view, event as InputEvent);
          event.preventDefault();
          press(view, key);
          return true;
        },
      },
    },
  });
}
