/*
 * Draws the controls along a table's edges, by which the table and its lines are selected, dragged
 * and added to. The components keep no state: presses and clicks go to the table's handlers, and
 * hovering over an insertion point reports a guide line through a callback. Columns and rows share
 * components and are told apart by their kind. Row controls are drawn for a window of rows only,
 * so their indexes and offsets start from where that window does.
 */
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { kordoL10n } from '../../../base/l10n/localizer';
import { isMainPress } from '../../../base/page/isMainPress';
import type { TableFrame, TableMeasures } from '../frame/TableFrame';
import type { LineKind } from '../frame/tableHandles';
import { sumUntil } from './pixelRects';
import { classes, join } from './tableClasses';
import { useRowWindow } from './useRowWindow';

type TableActions = TableFrame & {
  handleContextMenu?(kind: LineKind, index: number, at: Pick<MouseEvent, 'clientX' | 'clientY'>): void;
};

/** The line between two columns or rows that shows where a new one would go. */
export interface GuideLine {
  kind: LineKind;
  index: number;
}

const label = (key: string) => kordoL10n.t(key).trim();

/** Selects the whole table, and is what it is dragged by. */
export function TableButton({ table }: { table: TableActions }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't be dragged in every browser.
    <div
      role="button"
      tabIndex={-1}
      className={classes.tableBtn}
      draggable
      aria-label={label('Edit table')}
      onMouseDown={event => {
        // The handler is told of the press with true and of the click with false. When a drag
        // follows the press, the browser sends no click, so the press alone has to be enough for
        // that.
        if (isMainPress(event)) table.handleTableButtonClick(true);
      }}
      onClick={() => table.handleTableButtonClick(false)}
      onKeyDown={undefined}
    />
  );
}

interface LineHandleProps {
  table: TableActions;
  kind: LineKind;
  index: number;
  size: number;
  isSelected: boolean;
  /**
   * Only chooses a class; the draggable attribute is set on each handle regardless.
   */
  isDraggable: boolean;
}

/**
 * One handle for a column or a row, whose size becomes its width or its height. The handlers get
 * the index counted from 0, while the label read aloud counts from 1.
 */
export function LineHandle({ table, kind, index, size, isSelected, isDraggable }: LineHandleProps) {
  const name = kind === 'column' ? label('Edit column') : label('Edit row');
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't be dragged in every browser.
    <div
      role="button"
      tabIndex={-1}
      className={join(classes.handle, isSelected && classes.selected, isDraggable && classes.draggable)}
      style={kind === 'column' ? { width: size } : { height: size }}
      draggable
      aria-label={`${name} ${index + 1}`}
      aria-pressed={isSelected}
      onMouseDown={event => {
        if (isMainPress(event)) table.handleHandleClick(kind, true, index, event.shiftKey);
      }}
      onClick={event => table.handleHandleClick(kind, false, index, event.shiftKey)}
      onContextMenu={event => table.handleContextMenu?.(kind, index, event)}
      onKeyDown={undefined}
    />
  );
}

interface InsertionProps {
  table: TableActions;
  kind: LineKind;
  /** Before which column or row. */
  index: number;
  /**
   * Pixels from the table's start to the line, used as left for columns and as top for rows.
   */
  at: number;
  show: (line: GuideLine | null) => void;
}

function Insertion({ table, kind, index, at, show }: InsertionProps) {
  const name = kind === 'column' ? label('Insert Col At Right') : label('Insert Row At Down');
  const first = kind === 'column' ? label('Insert Col At Left') : label('Insert Row At Up');
  return (
    <button
      type="button"
      tabIndex={-1}
      className={join(classes.insertion, index === 0 && classes.first)}
      style={kind === 'column' ? { left: at } : { top: at }}
      aria-label={index ? name : first}
      onMouseEnter={() => show({ kind, index })}
      onMouseLeave={() => show(null)}
      onClick={() => {
        // Taken away before the insertion, as the guide line's index refers to the lines as they
        // are now.
        show(null);
        table.handleInsertionClick(kind, index);
      }}
    >
      <span className={classes.insertionShape}>
        <Icon icon={commonIcons.plus} size={12} />
      </span>
    </button>
  );
}

interface BarProps extends TableMeasures {
  table: TableActions;
  show: (line: GuideLine | null) => void;
}

/** The points before, between and after the columns. */
export function ColumnInsertions({ table, options: { colWidths }, scroll, show }: BarProps) {
  // Three columns give four points, the last at the full width. The negative margin moves them
  // along with the scrolled cells.
  return (
    <div className={classes.insertionsContainer}>
      <div className={classes.insertions} style={{ marginLeft: -scroll.scrollLeft }}>
        {Array.from({ length: colWidths.length + 1 }, (_, index) => (
          <Insertion
            key={String(index)}
            table={table}
            kind="column"
            index={index}
            at={sumUntil(colWidths, index)}
            show={show}
          />
        ))}
      </div>
    </div>
  );
}

/** The handles of all rows, of which only those near the window are drawn. */
export function RowBar({ table, options, rows, show, editable }: BarProps) {
  const { from, to, before } = useRowWindow(table, rows);
  const { selectedRows, draggableRows } = options;
  const shown = rows.slice(from, to);
  // Bottom of the last row passed so far, in pixels from the top of the table. The rows left out
  // above count through before, which is also the padding that keeps the drawn handles at their
  // true height.
  let edge = before;
  return (
    <div className={classes.rows}>
      <div className={classes.handles} style={{ paddingTop: before }}>
        {shown.map((height, i) => {
          // Selected and draggable rows and the handlers count from the table's first row, not
          // from the first one drawn.
          const index = from + i;
          return (
            <LineHandle
              key={index}
              table={table}
              kind="row"
              index={index}
              size={height}
              isSelected={selectedRows.has(index)}
              isDraggable={draggableRows.has(index)}
            />
          );
        })}
      </div>
      {editable && (
        <div className={classes.insertions}>
          {from === 0 && <Insertion table={table} kind="row" index={0} at={0} show={show} />}
          {shown.map((height, i) => {
            edge += height;
            return (
              <Insertion
                key={String(from + i)}
                table={table}
                kind="row"
                index={from + i + 1}
                at={edge}
                show={show}
              />
            );
          })}
        </div>
      )}
    </div>
  );
}
