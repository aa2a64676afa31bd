import type { Node } from 'prosemirror-model';
import { platform } from '../../../base/config/platform';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import { getLogger } from '../../../base/log/logging';
import { showCellDateSheet } from '../cellSheets';
import type { CellTypeData, CellTypeInfo } from '../cellTypes';
import { formatTimestamp, rowCreateTime } from '../smartTableFormats';
import {
  type CellClick,
  type CellContext,
  CellTypeBehavior,
  type CellUpdate,
  dataOf,
  type TypeChange,
} from './CellTypeBehavior';
import { publishCell } from './cellAwareness';
import { showText } from './cellDisplay';
import type { WriteKind } from './cellWrites';
import { belowCell } from './selectBehavior';

const log = getLogger('tables');
const usualFormat = 'YYYY年MM月DD日';

const showsTime = ({ showTime }: CellTypeData) => showTime ?? true;

export function dateText(value: unknown, data: CellTypeData): string {
  if (value === '' || value === 0 || value === '0' || value === null || value === undefined) return '';
  try {
    const { formattedDate, timeString } = formatTimestamp(String(value), data.dateFormat ?? usualFormat);
    return showsTime(data) ? `${formattedDate} ${timeString}` : formattedDate;
  } catch (error) {
    log.warn('a date cell without a date', error);
    return '';
  }
}

/** Cells whose text follows from a point in time. */
abstract class TimeBehavior extends CellTypeBehavior {
  protected abstract valueOf(context: Pick<CellContext, 'node' | 'view' | 'getPos'>): unknown;

  protected draw(node: Node, text: string): void {
    showText(this.viewContainer, node, text, 'date-value');
  }

  protected align(context: CellContext, text: string, kind: WriteKind = 'silent'): void {
    if (context.node.textContent !== text) this._asyncReplaceCellContent({ ...context, content: text, kind });
  }

  protected refresh(context: CellContext, data = dataOf(context.node), kind?: WriteKind): void {
    const text = dateText(this.valueOf(context), data);
    this.draw(context.node, text);
    if (text) this.align(context, text, kind);
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    this.refresh(context, context.typeInfo.data);
  }

  afterTypeConfigChange(change: TypeChange): void {
    this.refresh(change, change.newTypeInfo.data, 'follow-up');
  }

  syncStyleToViewContainer(context: CellContext): void {
    this.draw(context.node, dateText(this.valueOf(context), dataOf(context.node)));
  }

  protected replaceAll(change: TypeChange, text: string): void {
    const { p } = change.view.state.schema.nodes;
    const { node, view } = change;
    if (node.textContent === text && node.childCount === 1 && node.firstChild!.type === p) return;
    this._asyncReplaceBlocks({
      ...change,
      content: p.create(null, text ? view.state.schema.text(text) : null),
    });
  }
}

export class DateTypeBehaviorManager extends TimeBehavior {
  protected valueOf({ node }: Pick<CellContext, 'node'>): unknown {
    return node.attrs.cellValue;
  }

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const { oldTypeInfo, newTypeInfo, node } = change;
    const cellValue = oldTypeInfo.type === 'createTime' ? String(rowCreateTime(change)) : '';
    this._asyncSetNodeMarkup({ ...change, attrs: { cellValue, updateTime: String(Date.now()) } });
    const text = dateText(cellValue, newTypeInfo.data);
    this.draw(node, text);
    if (node.textContent !== text || node.childCount > 1 || node.firstChild!.childCount > 1 || !text)
      this.replaceAll(change, text);
  }

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const current = view.state.doc.nodeAt(pos) ?? node;
    const data = dataOf(current);
    const stored = Number.parseInt(String(current.attrs.cellValue), 10) || undefined;
    const write = (time: number) => {
      const attrs = { cellValue: String(time), updateTime: String(Date.now()) };
      this._asyncSetNodeMarkup({ view, getPos, attrs, kind: 'undoable' });
      this.draw(current, dateText(time, data));
    };
    if (platform.getIsMobileClient())
      showCellDateSheet(view, getPos, { timeStamp: stored ?? Date.now(), showTime: data.showTime }, write);
    else {
      const place = belowCell(view, pos);
      popupHelpers.createTimePicker({
        clientX: place?.xPosition,
        clientY: place?.yPosition,
        $triggerDom: place?.$triggerDom,
        needSetTime: data.showTime === true,
        timestamp: stored,
        onClose: write,
      });
    }
    view.dispatch(publishCell(view.state.tr.setMeta('addToHistory', false), pos));
  }

  protected _cellValueChange(update: CellUpdate): void {
    const { node } = update;
    const text = dateText(node.attrs.cellValue, dataOf(node));
    this.draw(node, text);
    this.align(update, text, 'follow-up');
  }

  isEmpty({ attrs }: Node): boolean {
    return attrs.cellValue === '' || attrs.cellValue === null;
  }

  canTransformWithoutConfirm(node: Node, { type }: CellTypeInfo): boolean {
    return this.isEmpty(node) || type === 'text';
  }
}

/** Shows when the row was made. */
export class CreateTimeTypeBehaviorManager extends TimeBehavior {
  protected valueOf(context: Pick<CellContext, 'view' | 'getPos'>): unknown {
    return rowCreateTime(context);
  }

  afterTransformType(change: TypeChange): void {
    super.afterTransformType(change);
    const text = dateText(this.valueOf(change), change.newTypeInfo.data);
    this.draw(change.node, text);
    this.replaceAll(change, text);
  }

  canTransformWithoutConfirm(): boolean {
    return true;
  }
}
