import { type ReactNode, useEffect, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import { AwarenessCursor } from '../../base/widgets/awareness/AwarenessCursor';
import { cellRectToPixels, sumUntil } from '../shared/controls/pixelRects';
import { ScrollAdornments, type ScrollFigures } from '../shared/controls/ScrollAdornments';
import { classes, join } from '../shared/controls/tableClasses';
import { useRowWindow } from '../shared/controls/useRowWindow';
import type { LineKind, TableFrame, TableOptions } from '../shared/TableFrame';

export type TableActions = Pick<
  TableFrame,
  | 'handleInsertionClick'
  | 'handleHandleClick'
  | 'handleTableButtonClick'
  | 'handleScrollDelta'
  | 'handleScrollTarget'
  | 'container'
  | 'contentDOM'
>;

export interface SharedAdornmentProps {
  table: TableActions;
  options: TableOptions;
  /** Heights. */
  rows: readonly number[];
  scroll: ScrollFigures;
  editable: boolean;
  isMobile: boolean;
  printMode: boolean;
}

/** The line between two columns or rows that shows where a new one would go. */
export interface GuideLine {
  kind: LineKind;
  index: number;
}

const label = (key: string) => kordoL10n.t(key).trim();

/** Selects the whole table, and is what it is dragged by. */
export function TableButton({ table, children }: { table: TableActions; children?: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't be dragged in every browser.
    <div
      role="button"
      tabIndex={-1}
      className={classes.tableBtn}
      draggable
      aria-label={label('Edit table')}
      onMouseDown={() => table.handleTableButtonClick(true)}
      onClick={() => table.handleTableButtonClick(false)}
      onKeyDown={undefined}
    >
      {children}
    </div>
  );
}

interface LineHandleProps {
  table: TableActions;
  kind: LineKind;
  index: number;
  size: number;
  isSelected: boolean;
  isDraggable: boolean;
}

function LineHandle({ table, kind, index, size, isSelected, isDraggable }: LineHandleProps) {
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
        if (event.button === 0) table.handleHandleClick(kind, true, index, event.shiftKey);
      }}
      onClick={event => table.handleHandleClick(kind, false, index, event.shiftKey)}
      onKeyDown={undefined}
    />
  );
}

interface InsertionProps {
  table: TableActions;
  kind: LineKind;
  /** Before which column or row. */
  index: number;
  at: number;
  show: (line: GuideLine | null) => void;
}

export function Insertion({ table, kind, index, at, show }: InsertionProps) {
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

/** The handles of all rows, of which only those near the window are drawn. */
export function RowBar({
  table,
  options,
  rows,
  show,
  editable,
  handle,
}: SharedAdornmentProps & {
  show: (line: GuideLine | null) => void;
  handle?: (index: number, height: number) => ReactNode;
}) {
  const { from, to, before } = useRowWindow(table.contentDOM, rows);
  const { selectedRows, draggableRows } = options;
  const shown = rows.slice(from, to);
  let edge = before;
  return (
    <div className={classes.rows}>
      <div className={classes.handles} style={{ paddingTop: before }}>
        {shown.map((height, i) => {
          const index = from + i;
          if (handle) return handle(index, height);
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

/** The lines over the cells, the button of the selected cell, and where others are. */
export function ContentLayer({
  options,
  rows,
  scroll,
  line,
  children,
}: Pick<SharedAdornmentProps, 'options' | 'rows' | 'scroll'> & {
  line: GuideLine | null;
  children?: ReactNode;
}) {
  const { colWidths, totalWidth, resizingColumn, cellRectAwareness } = options;
  const shown: GuideLine | null =
    resizingColumn === undefined ? line : { kind: 'column', index: resizingColumn + 1 };
  const height = sumUntil(rows, rows.length) + 1;
  return (
    <div className={classes.contentContainer} style={{ height }}>
      <div data-cells="" style={{ width: totalWidth, height, left: -scroll.scrollLeft }}>
        {shown?.kind === 'row' && (
          <div
            className={join(classes.rowline, classes.active)}
            style={{ top: sumUntil(rows, shown.index) }}
          />
        )}
        {shown?.kind === 'column' && (
          <div
            className={join(classes.colline, classes.active)}
            style={{ left: sumUntil(colWidths, shown.index) }}
          />
        )}
        {cellRectAwareness.map(({ user, localAwarenessInfo }, i) => (
          <div
            key={user?.userDeviceID ?? user?.id ?? i}
            className={classes.awarenessContainer}
            style={cellRectToPixels(rows, colWidths, localAwarenessInfo!.detail.rect)}
          >
            <AwarenessCursor user={user} />
          </div>
        ))}
        {children}
      </div>
    </div>
  );
}

/** Hides the guide line when what it belongs to is gone. */
export function useGuideLine(editable: boolean): [GuideLine | null, (line: GuideLine | null) => void] {
  const [line, setLine] = useState<GuideLine | null>(null);
  useEffect(() => {
    if (!editable) setLine(null);
  }, [editable]);
  return [editable ? line : null, setLine];
}

interface Props extends SharedAdornmentProps {
  table: TableActions & { handleMenuButtonClick(headCell: number, x: number, y: number): void };
}

/** All that stands around the cells of a plain table. */
export function TableAdornments(props: Props) {
  const { table, options, rows, scroll, editable, isMobile, printMode } = props;
  const { colWidths, selectedCols, draggableCols, headCell, headCellRect } = options;
  const [line, show] = useGuideLine(editable);
  let edge = 0;
  return (
    <>
      {!isMobile && !printMode && (
        <>
          <TableButton table={table} />
          <div className={classes.columns}>
            <div className={classes.handlesContainer}>
              <div className={classes.handles} style={{ marginLeft: -scroll.scrollLeft }}>
                {colWidths.map((width, index) => (
                  <LineHandle
                    key={String(index)}
                    table={table}
                    kind="column"
                    index={index}
                    size={width}
                    isSelected={selectedCols.has(index)}
                    isDraggable={draggableCols.has(index)}
                  />
                ))}
              </div>
            </div>
            {editable && (
              <div className={classes.insertionsContainer}>
                <div className={classes.insertions} style={{ marginLeft: -scroll.scrollLeft }}>
                  <Insertion table={table} kind="column" index={0} at={0} show={show} />
                  {colWidths.map((width, index) => {
                    edge += width;
                    return (
                      <Insertion
                        key={String(index)}
                        table={table}
                        kind="column"
                        index={index + 1}
                        at={edge}
                        show={show}
                      />
                    );
                  })}
                </div>
              </div>
            )}
          </div>
          <RowBar {...props} show={show} />
        </>
      )}
      <ContentLayer options={options} rows={rows} scroll={scroll} line={line}>
        {editable && headCellRect && !printMode && (
          <button
            type="button"
            className={classes.cellBtn}
            style={{
              left: sumUntil(colWidths, headCellRect.right) - 23,
              top: sumUntil(rows, headCellRect.top) + 5,
            }}
            aria-label={label('Edit cell')}
            aria-haspopup="menu"
            onClick={({ clientX, clientY }) => table.handleMenuButtonClick(headCell, clientX, clientY)}
          >
            <Icon icon={commonIcons.chevronDown} size={14} />
          </button>
        )}
      </ContentLayer>
      <ScrollAdornments table={table} scroll={scroll} printMode={printMode} />
    </>
  );
}
