/*
 * Steps in before the browser edits at or across the border of a revealed section. Line breaks
 * from keys and from input events meet in one routine, which splits the line itself, while other
 * insertions first have a selection that crosses the border deleted. Deletions go to the section
 * helpers and are cancelled if they would still reach over the border. A handler that returns
 * false without cancelling the event leaves the edit to the browser.
 */
import { splitParagraph } from '../../base/paragraphs/splitParagraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { normalize } from '../../base/range/normalize';
import { liveRange } from '../../base/range/rangePoints';
import {
  crossesSectionEdge,
  deleteAtSectionEdge,
  giveSectionLines,
  revealedSectionFor,
} from '../../base/structure/sectionEdges';

const lineBreaks = ['insertParagraph', 'insertLineBreak'];

/** Keeps all that is written in a revealed section within it, and the section one. */
export class CryptEdgeListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.CryptEdgeListener');
  }

  /**
   * Shift+Enter comes here too, as only the key is compared. Breaks that arrive without this key
   * are caught by `handleBeforeInput`.
   */
  override handleKeyDown(event: KeyboardEvent): boolean {
    return event.key === 'Enter' && this.breakLine(event);
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const editor = this.editor!;
    const { inputType } = event;
    if (lineBreaks.includes(inputType)) return this.breakLine(event);
    // A running composition selects its own text.
    if (inputType.startsWith('insert') && !event.isComposing) this.clearAcrossEdge();
    // Deletions that belong to a composition are left alone, and without a revealed section there
    // is no border to guard.
    if (
      !/^delete(?!Composition|ByComposition)/.test(inputType) ||
      !editor.field.querySelector('.vq-crypt-revealed')
    )
      return false;
    editor.dispatchBeforeChange();
    const isDone = deleteAtSectionEdge(editor, inputType.endsWith('Forward'));
    if (isDone) editor.dispatchChange();
    // A word or a line may reach further than the caret tells.
    const sections = [...editor.field.querySelectorAll('.vq-crypt-revealed')];
    // True for a range that touches a section without lying wholly inside it, such as a word
    // deletion that starts behind the section and reaches into it.
    const leaves = (range: StaticRange) => {
      const reached = liveRange(range);
      return sections.some(
        each => reached?.intersectsNode(each) && !each.contains(reached.commonAncestorContainer),
      );
    };
    // With a mere caret, a deletion that would leave or enter a section is cancelled and nothing
    // is deleted. A real selection is left to the browser unless the helper has dealt with it.
    if (!isDone && !(editor.getRange()?.collapsed && event.getTargetRanges().some(leaves))) return false;
    event.preventDefault();
    return true;
  }

  /**
   * Input events during a composition skip this clearing, so it has to happen before the
   * composition begins.
   */
  override handleCompositionStart(): void {
    this.clearAcrossEdge();
  }

  /**
   * Only prepares the place; the command itself still runs afterwards and makes the paragraph.
   */
  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command !== 'insertparagraph') return;
    const editor = this.editor!;
    this.clearAcrossEdge();
    if (revealedSectionFor(editor.getRange()?.startContainer)) editor.execCommand('delete', 'selection');
    giveSectionLines(editor);
  }

  /** The browser would delete such a selection itself before it writes. */
  private clearAcrossEdge(): void {
    const editor = this.editor!;
    const range = editor.getRange();
    if (range && crossesSectionEdge(range, editor.field)) editor.execCommand('delete', 'selection');
  }

  private breakLine(event: Event): boolean {
    const editor = this.editor!;
    this.clearAcrossEdge();
    // Read after the clearing, since that deletion may have moved the range.
    const range = normalize(editor.getRange());
    if (!range || !revealedSectionFor(range.startContainer)?.isContentEditable) return false;
    event.preventDefault();
    editor.dispatchBeforeChange();
    // The selection goes before the split, so that the line is divided at a caret.
    editor.execCommand('delete', 'selection');
    giveSectionLines(editor);
    splitParagraph(editor);
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
  }
}
