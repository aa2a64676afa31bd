import { splitParagraph } from '../../base/paragraphs/splitParagraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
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

  override handleKeyDown(event: KeyboardEvent): boolean {
    return event.key === 'Enter' && !event.isComposing && this.breakLine(event);
  }

  override handleBeforeInput(event: InputEvent): boolean {
    const editor = this.editor!;
    const { inputType } = event;
    if (lineBreaks.includes(inputType)) return this.breakLine(event);
    if (inputType.startsWith('insert')) this.clearAcrossEdge();
    if (
      !/^delete(?!Composition|ByComposition)/.test(inputType) ||
      !editor.field.querySelector('.vq-crypt-revealed')
    )
      return false;
    editor.dispatchBeforeChange();
    const isDone = deleteAtSectionEdge(editor, inputType.endsWith('Forward'));
    if (isDone) editor.dispatchChange();
    // A word or a line may reach further than the caret tells.
    const leaves = ({ startContainer, endContainer }: StaticRange) =>
      revealedSectionFor(startContainer) !== revealedSectionFor(endContainer);
    if (!isDone && !event.getTargetRanges().some(leaves)) return false;
    event.preventDefault();
    return true;
  }

  override handleCompositionStart(): void {
    this.clearAcrossEdge();
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command !== 'insertparagraph') return;
    this.clearAcrossEdge();
    giveSectionLines(this.editor!);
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
    const section = revealedSectionFor(editor.getRange()?.startContainer);
    if (!section?.isContentEditable) return false;
    event.preventDefault();
    editor.dispatchBeforeChange();
    editor.execCommand('delete', 'selection');
    giveSectionLines(editor);
    splitParagraph(editor);
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
  }
}
