import { isHr } from '../../base/dom/nodeKinds';
import { index } from '../../base/dom/walkNodes';
import { windowRect } from '../../base/dom/zoom';
import { takeEvent } from '../../base/field/takeEvent';
import { rowEdgeOf } from '../../base/input/rowEdgeOf';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { placeCaretAfter } from '../../base/range/rangePoints';
import { blockBeside, isBesideRule } from '../../base/structure/besideRules';
import { isLine } from '../../base/structure/deleteAcrossLines';

const isBack = (key: string) => key === 'ArrowLeft' || key === 'ArrowUp';

/** Takes a caret that stands beside a rule into a line: one that is there, or a new one for what is written. */
export class RuleListener extends BasePlugin {
  private arrow: string | null = null;

  constructor() {
    super('dravo.listeners.RuleListener');
  }

  private get caret(): Range | null {
    const range = this.editor!.getRange();
    return range && isBesideRule(range) ? range : null;
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    this.followArrow();
    if (event.key.startsWith('Arrow')) this.arrow = event.key;
    // From beside a rule, the browser would select on to an end of the note.
    const isBeside = document.getSelection()!.focusNode === this.editor!.field;
    return event.shiftKey && isBeside && rowEdgeOf(event) !== undefined && takeEvent(event);
  }

  override handleInputMethodKey(): void {
    this.followArrow();
  }

  /** A quick key comes before the page hears where the arrow has led: the caret has a rule's two sides to pass. */
  private followArrow(): void {
    for (let side = 0; this.arrow && side < 2; side++) this.handleNativeSelectionChange();
    this.arrow = null;
  }

  override handleMouseDown(): void {
    this.arrow = null;
  }

  /** The browser finds no place below a rule that ends the note. */
  override handleClick({ clientY }: MouseEvent): void {
    const editor = this.editor!;
    const last = editor.field.lastChild;
    if (isHr(last) && editor.getRange()?.collapsed && clientY > windowRect(last).bottom)
      placeCaretAfter(last);
  }

  override handleNativeSelectionChange(): void {
    const { caret, arrow } = this;
    if (!caret) return;
    const [above, below] = [false, true].map(forward =>
      blockBeside(caret.startContainer, caret.startOffset, forward),
    );
    if (!arrow) {
      if (isLine(below)) this.editor!.selection.selectStart(below);
      else if (isLine(above)) this.editor!.selection.selectEnd(above);
      return;
    }
    const forward = !isBack(arrow);
    const [behind, ahead] = forward ? [above, below] : [below, above];
    const beyond = (rule: Node) => blockBeside(rule.parentNode!, index(rule) + Number(forward), forward);
    // Between two rules, and at the note's ends, the caret stays: there is no other way to write there.
    const isPassing = ahead && (isHr(ahead) ? isLine(behind) && beyond(ahead) : true);
    const unit = /Up|Down/.test(arrow) ? 'line' : 'character';
    if (isPassing) document.getSelection()!.modify('move', forward ? 'forward' : 'backward', unit);
  }

  override handleBeforeInput(event: InputEvent): void {
    const isOpened = event.inputType.startsWith('insert') && this.openLine();
    if (isOpened && ['insertParagraph', 'insertLineBreak'].includes(event.inputType)) event.preventDefault();
  }

  override handleCompositionStart(): void {
    this.openLine();
  }

  override handleBeforeExecCommand({ command }: CommandEvent): void {
    if (/^(?:insert|paste|indent|codeblock)/.test(command)) this.openLine();
  }

  private openLine(): boolean {
    const { caret } = this;
    if (!caret) return false;
    this.editor!.dispatchBeforeChange();
    const line = createParagraph();
    caret.insertNode(line);
    this.editor!.selection.selectStart(line);
    this.editor!.dispatchChange();
    return true;
  }
}
