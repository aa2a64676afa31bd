/*
 * Shows typed numbers in the format of their column, while the cell keeps the text as it was
 * typed. Creation, content changes and style changes all end in verifyAndDraw, which checks the
 * text against the type's pattern and puts either the formatted or the raw text into the layer.
 * Percent and currency replace just the pattern and the formatting. Plain text cells add nothing
 * to the behaviour they inherit.
 */
import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { platform } from '../../../base/config/platform';
import type { CellTypeData, CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { currencyTypeList } from '../cellTypes';
import { dataOf, formatNumber, numberPattern, textOf } from '../cellValues';
import { getCurrencyType } from '../smartTableFormats';
import { type CellClick, type CellContext, FocusTypeBehaviorManager } from './CellTypeBehavior';
import { showText } from './cellDisplay';

export class TextTypeBehaviorManager extends FocusTypeBehaviorManager {}

export class NumberTypeBehaviorManager extends FocusTypeBehaviorManager {
  /**
   * Digits must follow a decimal point, so "5." is refused here, though the percent and currency
   * patterns accept it. Those two in turn refuse a minus sign.
   */
  protected readonly pattern: RegExp = /^-?\d+(\.\d+)?$/;

  /**
   * Whole numbers of 16 or more digits go through BigInt, because a double is exact only up to
   * 9007199254740991: 9007199254740993 would turn into 9007199254740992. Other text is read up to
   * the first character that fits no number, and returned unchanged if nothing could be read.
   */
  protected format(text: string, { decimal }: CellTypeData): string {
    // The number of a card or a document has more digits than others keep.
    if (/^-?\d{16,}$/.test(text)) return formatNumber(BigInt(text), decimal);
    const value = Number.parseFloat(text);
    return Number.isNaN(value) ? text : formatNumber(value, decimal);
  }

  protected isValid(text: string): boolean {
    return text === '' || this.pattern.test(text);
  }

  /**
   * Text that fails the check is shown as typed, together with the tip, so the user sees what to
   * correct.
   */
  private verifyAndDraw(node: Node): void {
    const text = textOf(node);
    const isValid = this.isValid(text);
    this.verifyTip?.classList.toggle('show', !isValid);
    showText(this.viewContainer, node, isValid ? this.format(text, dataOf(node)) : text, 'number-value');
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    this.verifyAndDraw(context.node);
  }

  protected _nodeContentChange({ node }: CellContext): void {
    this.verifyAndDraw(node);
  }

  syncStyleToViewContainer({ node }: CellContext): void {
    this.verifyAndDraw(node);
  }

  onClick({ evt, node, view, getPos }: CellClick): void {
    const pos = getPos();
    const target = evt.target as Element;
    if (!view.editable || pos === undefined) return;
    if (!platform.getIsMobileClient() && target === this.viewContainer?.parentElement) return;
    const { selection, doc, tr } = view.state;
    const isHere = selection.from > pos && selection.from < pos + node.nodeSize;
    // A caret or text selection within one block of this cell is left alone, or each click would
    // throw it to the end.
    if (isHere && selection.$from.sameParent(selection.$to) && !(selection instanceof CellSelection)) return;
    // Steps back over the closing of the cell and of its last block. A cell at 10 with "42" in one
    // paragraph has size 6, so this gives 14, right behind the 2.
    const $end = doc.resolve(pos + node.nodeSize - 2);
    view.dispatch(tr.setSelection(TextSelection.near($end, -1)).setMeta('addToHistory', false));
    view.focus();
  }
}

export class PercentTypeBehaviorManager extends NumberTypeBehaviorManager {
  protected readonly pattern = /^\d+\.?\d*%?$/;

  /**
   * A typed sign isn't doubled: "12%" is read as 12 and gets one sign appended. Empty text stays
   * empty instead of showing a lone sign.
   */
  protected format(text: string, data: CellTypeData): string {
    return text && `${super.format(text, data)}%`;
  }
}

const symbols = currencyTypeList.map(({ symbol }) => symbol).join('');

export class CurrencyTypeBehaviorManager extends NumberTypeBehaviorManager {
  /**
   * The symbols stand inside a character class, where the dollar sign is an ordinary character and
   * needs no escape.
   */
  protected readonly pattern = new RegExp(`^[${symbols}]?\\d+\\.?\\d*$`);

  protected format(text: string, data: CellTypeData): string {
    // Only the number is kept, and the column's symbol is put before it. "$12" in a column with €
    // shows €, whatever symbol was typed.
    const number = numberPattern.exec(text)?.[0];
    return number ? `${getCurrencyType(data.currencyType)?.symbol ?? ''}${super.format(number, data)}` : text;
  }
}
