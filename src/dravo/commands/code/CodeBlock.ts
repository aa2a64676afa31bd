/*
 * Toggles code blocks at the selection. When the range stands in or touches elements of class
 * vq-code, running the command unwraps them into their own lines; otherwise it takes the plain
 * text of the selection, clears a place in the note and puts a new block there, one div for each
 * line. The value query and the execution share one search for blocks, so what counts as active is
 * also what gets unwrapped, except in the quick query, which looks only outward from the
 * container.
 */
import { isEmpty, isSeeminglyEmpty } from '../../base/dom/emptiness';
import { keepLayout } from '../../base/dom/mendBlanks';
import { isCodeBlock, isImg, isVqnote } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { insertParagraphAfter, paragraphFor } from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { nodesIn } from '../../base/range/nodesIn';
import { containerElement } from '../../base/range/rangePoints';
import { keepingSelection } from '../../base/range/saveCursor';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import { createCodeBlock } from './createCodeBlock';

/** Makes code of what is selected, or an empty code block; a code block it turns into paragraphs. */
export class CodeBlock extends SingleCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('CodeBlock', 'codeblock');
  }

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    // Without a range the command still counts as enabled, though running it then returns false
    // and changes nothing.
    if (!range) return true;
    // Only the text of the selection becomes code: cards, task lists and pictures from the web would be lost.
    const losesObjects = () => !this.selectedBlocks(range).length && nodesIn(range).some(isImg);
    return itemAllowedInRange('CMD_CODE', range) && (range.collapsed || !losesObjects());
  }

  override queryCommandValue(_?: string, options?: { quickAndDirty?: boolean } | null): boolean {
    const range = this.editor!.getRange();
    return Boolean(range && this.selectedBlocks(range, options?.quickAndDirty).length);
  }

  /**
   * A block around the range's container wins alone; otherwise those inside the container count
   * that the range touches. With containerOnly that second search is skipped, so a selection that
   * begins in a paragraph and ends in code gives an empty list.
   */
  private selectedBlocks(range: Range, containerOnly = false): HTMLElement[] {
    const container = containerElement(range);
    const around = closest(container, '.vq-code');
    if (around) return [around];
    if (containerOnly) return [];
    return [...container.querySelectorAll<HTMLElement>('.vq-code')].filter(block =>
      range.intersectsNode(block),
    );
  }

  override execCommandInternal(): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range) return false;
    const blocks = this.selectedBlocks(range);
    if (blocks.length) {
      keepingSelection(range, () => {
        for (const block of blocks) {
          keepLayout(block);
          // The spread copies the live child list before the nodes move out.
          block.replaceWith(...block.childNodes);
        }
      });
      return true;
    }
    // The text has to be read before makeRoom changes the note and the caret. A collapsed range
    // gives an empty string and so an empty block that keeps the caret.
    const code = range.collapsed ? '' : ((editor.queryCommandValue('cut') as { plain: string }).plain ?? '');
    const block = createCodeBlock();
    this.makeRoom().replaceWith(block);
    // There would be no way to write below it.
    if (!block.nextElementSibling) insertParagraphAfter(block);
    editor.selection.selectStart(block);
    if (code) {
      // An empty line gets a br so that it keeps its height: 'a\n\nb' gives three divs, the middle
      // one with only a br.
      const lines = code.split('\n').map(text => {
        const line = document.createElement('div');
        line.append(text || document.createElement('br'));
        return line;
      });
      block.replaceChildren(...lines);
      // What is written next is no code any more.
      editor.selection.selectStart(block.nextElementSibling!);
    }
    return true;
  }

  /** An empty paragraph at the caret, with one above it and one below. */
  private makeRoom(): HTMLElement {
    // The check runs anew after each break. In abcdef with the caret after abc, the first break
    // leaves the caret in abc, which is not empty, so a second one follows and puts the caret in a
    // new empty paragraph between abc and def. An empty first paragraph of the note also counts as
    // needing breaks, since nothing stands above it.
    const editor = this.editor!;
    const paragraphAtCaret = () => paragraphFor(editor.getRange()!.startContainer);
    const needsBreak = () => {
      const paragraph = paragraphAtCaret();
      return (
        !paragraph || !isEmpty(paragraph) || (isVqnote(paragraph.parentNode) && !paragraph.previousSibling)
      );
    };
    if (needsBreak()) editor.execCommand('insertparagraph', { cursorPosition: 'original' });
    if (needsBreak()) editor.execCommand('insertparagraph', { cursorPosition: 'new' });
    const room = paragraphAtCaret() ?? editor.field.appendChild(document.createElement('div'));
    // A paragraph that still has content is kept: the caller replaces what it gets here, so it
    // gets a fresh one.
    if (!isSeeminglyEmpty(room)) return insertParagraphAfter(room);
    return isCodeBlock(room.parentElement) ? room.parentElement : room;
  }
}
