/*
 * Inserts an hr at the caret once the selected content has been replaced. Three cases decide its
 * place: below the outermost div when the paragraph is nested in divs, instead of an empty block,
 * or between the halves of a paragraph split at the caret. Whenever it succeeds, the caret ends at
 * the start of the block after the rule; without a caret, a paragraph or a split the result is
 * false.
 */
import { isEmptyContent } from '../../base/dom/emptiness';
import { isDiv, isNoteSection } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { createParagraph, insertParagraphAfter, paragraphFor } from '../../base/paragraphs/paragraph';
import { splitParagraph } from '../../base/paragraphs/splitParagraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { replaceSelection } from '../../base/range/selected';
import { itemAllowedInRange } from '../../base/structure/structureRules';

/** Puts a rule in the place of an empty paragraph, or between the halves of one with text. */
function insertHrAtRange(editor: Editor): boolean {
  const caret = replaceSelection(editor);
  if (!caret) return false;
  const rule = document.createElement('hr');
  let block = paragraphFor(caret.startContainer);
  if (!block) return false;
  // A rule within a block of lines would part it: it goes below.
  if (isDiv(block.parentElement)) {
    while (isDiv(block.parentElement)) block = block.parentElement;
    const next = block.nextElementSibling ?? insertParagraphAfter(block);
    // An empty div without a div at its start is reused: it falls through to the empty case below
    // and gives way to the rule. Any other neighbour stays, and the rule goes before it.
    if (!isDiv(next) || !isEmptyContent(next) || next.firstElementChild?.matches('div')) {
      block.after(rule);
      editor.selection.selectStart(next);
      return true;
    }
    block = next;
  }
  if (isEmptyContent(block)) {
    if (isNoteSection(block)) {
      // A note section must stay in the note, so it gets a paragraph inside and that one is
      // replaced.
      block.replaceChildren(createParagraph());
      block = block.firstChild as HTMLElement;
    }
    // The block for the caret is found or made before the swap, because a block taken out of the
    // tree has no siblings.
    const next = block.nextElementSibling ?? insertParagraphAfter(block);
    block.replaceWith(rule);
    editor.selection.selectStart(next);
    return true;
  }
  const halves = splitParagraph(editor);
  if (!halves) return false;
  halves.oldParagraph.after(rule);
  editor.selection.selectStart(halves.newParagraph);
  return true;
}

export class InsertHorizontalRule extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertHorizontalRule', 'inserthorizontalrule');
  }

  override queryCommandEnabled(_: string, options?: { quickAndDirty?: boolean } | null): boolean {
    const range = this.editor!.getRange();
    return !range || itemAllowedInRange('CMD_HR', range, options?.quickAndDirty);
  }

  override execCommandInternal(): boolean {
    return insertHrAtRange(this.editor!);
  }
}
