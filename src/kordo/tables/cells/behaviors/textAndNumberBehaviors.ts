import type { Node } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { platform } from '../../../base/config/platform';
import type { CellTypeData, CellTypeInfo } from '../cellTypes';
import { currencyTypeList } from '../cellTypes';
import { countDecimals, getCurrencyType, roundToPrecision } from '../smartTableFormats';
import {
  type CellClick,
  type CellContext,
  type CellUpdate,
  dataOf,
  FocusTypeBehaviorManager,
  type TypeChange,
} from './CellTypeBehavior';
import { showText } from './cellDisplay';

/** The first number in a text. */
export const numberPattern = /-?\d+\.?\d*/;

const numericTypes = ['number', 'percent', 'currency'];
const withNumbers = [...numericTypes, 'text', 'degree', 'progressBar'];

export class TextTypeBehaviorManager extends FocusTypeBehaviorManager {
  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { oldTypeInfo, node, view } = change;
    if (oldTypeInfo.type !== 'attachment') return;
    const kept: Node[] = [];
    node.forEach(block => {
      block.descendants(inner => {
        if (['file', 'image', 'img'].includes(inner.type.name)) kept.push(inner);
      });
      if (['file', 'image', 'img'].includes(block.type.name)) kept.push(block);
    });
    const { p } = view.state.schema.nodes;
    const blocks = kept.map(item => (item.isInline ? p.create(null, item) : item));
    this._asyncReplaceBlocks({ ...change, content: [...blocks, p.create()] });
  }

  canTransformWithoutConfirm(node: Node, { type }: CellTypeInfo): boolean {
    return this.isEmpty(node) || numericTypes.includes(type);
  }
}

const formats = new Map<number, Intl.NumberFormat>();

/** With commas between groups of three digits. */
export function formatNumber(value: number, decimal: CellTypeData['decimal']): string {
  const chosen = Number.parseInt(decimal ?? '', 10);
  const digits = Math.min(Number.isNaN(chosen) ? countDecimals(value) : chosen, 20);
  let format = formats.get(digits);
  if (!format) {
    format = new Intl.NumberFormat('en-US', { minimumFractionDigits: digits, maximumFractionDigits: digits });
    formats.set(digits, format);
  }
  return format.format(value);
}

export class NumberTypeBehaviorManager extends FocusTypeBehaviorManager {
  protected readonly pattern: RegExp = /^-?\d+(\.\d+)?$/;

  protected format(text: string, { decimal }: CellTypeData): string {
    const value = Number.parseFloat(text);
    return Number.isNaN(value) ? text : formatNumber(value, decimal);
  }

  protected isValid(text: string): boolean {
    return text === '' || this.pattern.test(text);
  }

  protected draw(node: Node, text: string, data = dataOf(node)): void {
    showText(this.viewContainer, node, this.isValid(text) ? this.format(text, data) : text, 'number-value');
  }

  protected verifyAndDraw(node: Node, text: string, data?: CellTypeData): void {
    this.verifyTip?.classList.toggle('show', !this.isValid(text));
    this.draw(node, text, data);
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    this.verifyAndDraw(context.node, context.node.textContent, context.typeInfo.data);
  }

  protected _nodeContentChange({ node }: CellUpdate): void {
    this.verifyAndDraw(node, node.textContent);
  }

  afterTypeConfigChange({ node, newTypeInfo }: TypeChange): void {
    if (node.textContent) this.verifyAndDraw(node, node.textContent, newTypeInfo.data);
  }

  syncStyleToViewContainer({ node }: CellContext): void {
    this.draw(node, node.textContent);
  }

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { oldTypeInfo, newTypeInfo, node } = change;
    let text = '';
    if (withNumbers.includes(oldTypeInfo.type) && node.textContent) {
      text = convertedNumber(node.textContent, oldTypeInfo.type, newTypeInfo.type);
      if (text !== node.textContent || node.childCount > 1)
        this._asyncReplaceCellContent({ ...change, content: text });
    } else if (!this.isEmpty(node)) this._asyncEmptyCellContent(change);
    this.verifyAndDraw(node, text, newTypeInfo.data);
  }

  onClick({ evt, node, view, getPos }: CellClick): void {
    const pos = getPos();
    const target = evt.target as Element;
    if (!view.editable || pos === undefined) return;
    if (!platform.getIsMobileClient() && target === this.viewContainer?.parentElement) return;
    const { selection, doc, tr } = view.state;
    const isHere = selection.from > pos && selection.from < pos + node.nodeSize;
    if (isHere && selection.$from.sameParent(selection.$to) && !(selection instanceof CellSelection)) return;
    const $end = doc.resolve(pos + node.nodeSize - 2);
    view.dispatch(tr.setSelection(TextSelection.near($end, -1)).setMeta('addToHistory', false));
    view.focus();
  }

  canTransformWithoutConfirm(node: Node, { type }: CellTypeInfo): boolean {
    return this.isEmpty(node) || withNumbers.includes(type);
  }
}

/** The number in a cell as the new type writes it; a percent is a hundred times the number that it means. */
export function convertedNumber(text: string, from: string, to: string): string {
  const value = Number.parseFloat(numberPattern.exec(text)?.[0] ?? '');
  if (!value) return text;
  const scale = from === 'percent' ? (to === 'percent' ? 1 : 0.01) : to === 'percent' ? 100 : 1;
  return String(roundToPrecision(scale === 0.01 ? value / 100 : value * scale));
}

export class PercentTypeBehaviorManager extends NumberTypeBehaviorManager {
  protected readonly pattern = /^\d+\.?\d*%?$/;

  protected format(text: string, data: CellTypeData): string {
    return text && `${super.format(text, data)}%`;
  }
}

const symbols = currencyTypeList.map(({ symbol }) => symbol).join('');

export class CurrencyTypeBehaviorManager extends NumberTypeBehaviorManager {
  protected readonly pattern = new RegExp(`^[${symbols}]?\\d+\\.?\\d*$`);

  protected format(text: string, data: CellTypeData): string {
    const number = numberPattern.exec(text)?.[0];
    return number ? `${getCurrencyType(data.currencyType)?.symbol ?? ''}${super.format(number, data)}` : text;
  }
}
