import { platform } from '../../../base/config/platform';
import { formatDateMarkupText } from '../../../base/dates/formatDateMarkupText';
import { popupHelpers } from '../../../base/editor/popupHelpers';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { dataOf, dateText, isPlain, textOf, timeIn } from '../cellValues';
import { rowCreateTime } from '../smartTableFormats';
import { type CellClick, type CellContext, CellTypeBehavior } from './CellTypeBehavior';
import { publishCell } from './cellAwareness';
import { showText } from './cellDisplay';
import { belowCell, isOnCellEdge, withCellSheets } from './cellPickers';
import { replaceText, textFragment, writeSoon } from './cellWrites';

/** Cells whose text follows from a point in time. */
abstract class TimeBehavior extends CellTypeBehavior {
  protected abstract timeOf(context: CellContext): unknown;

  protected shownText(context: CellContext): string {
    return dateText(this.timeOf(context), dataOf(context.node));
  }

  create(context: CellContext & { typeInfo: CellTypeInfo }): void {
    super.create(context);
    const text = this.shownText(context);
    if (text && textOf(context.node) !== text && isPlain(context.node))
      this._asyncReplaceCellContent({ ...context, content: text, kind: 'silent' });
  }

  syncStyleToViewContainer(context: CellContext): void {
    // Text that names no date was pasted, and mustn't be hidden.
    const text = this.shownText(context) || textOf(context.node);
    showText(this.viewContainer, context.node, text, 'date-value');
  }
}

export class DateTypeBehaviorManager extends TimeBehavior {
  protected timeOf({ node }: CellContext): unknown {
    return node.attrs.cellValue;
  }

  /** Cells that were merged keep the dates of all. */
  protected shownText(context: CellContext): string {
    const lines = context.node.content.content.filter(({ textContent }) => textContent);
    return lines.length > 1 ? textOf(context.node) : super.shownText(context);
  }

  onClick(click: CellClick): void {
    click.evt.stopPropagation();
    if (!isOnCellEdge(click)) this.onEnter(click);
  }

  onEnter({ node, view, getPos }: Omit<CellContext, 'decos'>): void {
    const pos = getPos();
    if (!view.editable || pos === undefined) return;
    const { showTime } = dataOf(node);
    const isDated = dateText(node.attrs.cellValue, {}) !== '';
    // The older editor leaves only the text of a date that was corrected there.
    const stored = isDated
      ? Number.parseInt(String(node.attrs.cellValue), 10)
      : (timeIn(textOf(node)) ?? undefined);
    // Value and text go together, to collaborators and into the history.
    const write = (time: number) =>
      writeSoon(view, {
        kind: 'undoable',
        getPos,
        apply(tr, at, cell) {
          const { cellValue } = cell.attrs;
          const told = (value: number | string) =>
            formatDateMarkupText(value, (dataOf(cell).showTime ?? true) ? 'datetime' : 'date');
          // Who confirms what the cell says already leaves it as it is.
          if (cellValue && told(cellValue) === told(time)) return;
          replaceText(tr, at, cell, textFragment(view.state, dateText(time, dataOf(cell))));
          tr.setNodeAttribute(at, 'cellValue', String(time));
          tr.setNodeAttribute(at, 'updateTime', String(Date.now()));
        },
      });
    if (platform.getIsMobileClient()) {
      // In the evening, a day alone would be the next one for colleagues further east.
      const now = showTime === false ? new Date().setHours(12, 0, 0, 0) : Date.now();
      const value = { timeStamp: stored ?? now, showTime };
      withCellSheets(sheets => sheets.showCellDateSheet(view, getPos, value, write));
    } else {
      const place = belowCell(view, pos);
      popupHelpers.createTimePicker({
        clientX: place?.xPosition,
        clientY: place?.yPosition,
        $triggerDom: place?.$triggerDom,
        needSetTime: showTime === true,
        timestamp: stored,
        onClose: write,
        isGone: () => getPos() === undefined,
      });
    }
    view.dispatch(publishCell(view.state.tr.setMeta('addToHistory', false), pos));
  }

  protected _cellValueChange(update: CellContext): void {
    this.syncStyleToViewContainer(update);
  }

  protected _nodeContentChange(update: CellContext): void {
    this.syncStyleToViewContainer(update);
  }
}

/** Shows when the row was made. */
export class CreateTimeTypeBehaviorManager extends TimeBehavior {
  protected timeOf({ view, getPos }: CellContext): unknown {
    const pos = getPos();
    const { doc } = view.state;
    return pos === undefined || pos > doc.content.size ? Date.now() : rowCreateTime(doc.resolve(pos).parent);
  }
}
