import { unflattenElement } from '../../base/dom/changeNodes';
import { isEmpty } from '../../base/dom/emptiness';
import { holdBlanks } from '../../base/dom/mendBlanks';
import { isDiv } from '../../base/dom/nodeKinds';
import { itemFor, listFor } from '../../base/lists/listQueries';
import { emptyParagraph, paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { normalize } from '../../base/range/normalize';
import { formattingAt } from '../../base/styles/CaretFormat';
import { keepTopSpace } from '../code/createCodeBlock';

/** Brings the Backspace key to the command, and mends what the browser's own deletion leaves. */
export class DeleteListener extends BasePlugin {
  /** What formats the text that is being deleted: an emptied line keeps it for what is written next. */
  private formatting: HTMLElement[] = [];

  constructor() {
    super('dravo.listeners.DeleteListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Backspace') return false;
    const isDone = this.editor!.execCommand('delete', undefined, { native: true }, true);
    if (isDone) event.preventDefault();
    return isDone;
  }

  private rememberFormatting(): void {
    const range = normalize(this.editor!.getRange());
    this.formatting = range ? formattingAt(range.startContainer) : [];
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (command === 'delete') this.rememberFormatting();
  }

  override handleBeforeInput(event: InputEvent): void {
    if (!event.inputType?.startsWith('delete')) return;
    this.rememberFormatting();
    for (const range of event.getTargetRanges()) holdBlanks(range);
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    const editor = this.editor!;
    const first = editor.field.firstElementChild;
    if (command !== 'delete' && command !== 'undo') return;
    const range = editor.getRange();
    const isOutside = range?.collapsed && range.startContainer === editor.field && range.startOffset === 0;
    if (isOutside && first) editor.selectStart(first);
  }

  override handleInput({ inputType = '' }: InputEvent): void {
    if (inputType.startsWith('delete') && inputType !== 'deleteCompositionText') this.repair();
  }

  private repair(): void {
    const editor = this.editor!;
    const caret = editor.getRange();
    if (!caret || !editor.field.contains(caret.startContainer)) return;
    keepTopSpace(editor.field);
    const item = itemFor(caret.startContainer);
    if (item?.firstChild && !isDiv(item.firstChild)) {
      const { startContainer, startOffset } = caret;
      unflattenElement(item);
      if (startContainer !== item) editor.select(startContainer, startOffset);
      else editor.selectStart(item);
    }
    const paragraph = caret.collapsed && paragraphFor(editor.getRange()?.startContainer);
    if (paragraph && isEmpty(paragraph)) {
      emptyParagraph(paragraph, this.formatting);
      editor.selectStart(paragraph);
    }
    for (const empty of listFor(editor.getRange()?.startContainer)?.querySelectorAll('li:empty') ?? [])
      empty.remove();
  }
}
