/*
 * Lays the controls of a smart table over it: frames for other users in the heads, insertion
 * points, the row bar, the cell button, the operate buttons and the head panel. Head height and
 * the open edit come from the parent, and changes go back through setHeight and setEdit or to the
 * node view. On mobile the column insertions and the height line give way to a grip for touch, and
 * the row bar isn't editable.
 */
import { TableMap } from 'prosemirror-tables';
import { AwarenessCursor } from '../../../base/widgets/awareness/AwarenessCursor';
import { CellButton, ContentLayer, useGuideLine } from '../../shared/controls/ContentLayer';
import { ColumnInsertions, RowBar, TableButton } from '../../shared/controls/lineControls';
import { sumUntil } from '../../shared/controls/pixelRects';
import { ScrollAdornments } from '../../shared/controls/ScrollAdornments';
import { classes, join } from '../../shared/controls/tableClasses';
import { columnResizer } from '../../shared/frame/columnResizing';
import type { TableMeasures } from '../../shared/frame/TableFrame';
import { HeadOperatePanel } from '../desktop/HeadOperatePanel';
import type { HeadEdit } from '../SmartTableAdornments';
import type { SmartTableNodeView } from '../SmartTableNodeView';
import { HeightLine } from './HeightLine';
import { OperateButtons } from './OperateButtons';

/** A finger can't hover over a border: the right one of the selected cell's column is laid out for it. */
function ColumnGrip({ table }: { table: SmartTableNodeView }) {
  const { colWidths, headCell, headCellRect } = table.options;
  if (!headCellRect) return null;
  const resizer = columnResizer(table.view, table.kind);
  return (
    <div
      className={classes.columnGrip}
      style={{ left: sumUntil(colWidths, headCellRect.right) }}
      onPointerDown={event => {
        const pos = table.getPos();
        // Without a position the table is no longer in the document, and there is no cell to
        // resize.
        if (pos === undefined) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        // headCell is an index into the table map, whose entry is an offset from the table's
        // content; pos + 1 makes it a document position.
        resizer.hold(pos + 1 + TableMap.get(table.node).map[headCell]);
        resizer.begin(event.clientX);
      }}
      onPointerMove={event => resizer.move(event.clientX, event.currentTarget)}
      onPointerUp={event => resizer.finish(event.clientX)}
      onLostPointerCapture={() => resizer.hold(-1)}
    />
  );
}

interface Props extends TableMeasures {
  table: SmartTableNodeView;
  /** Of the heads. */
  height: number;
  /**
   * Null ends a drag's preview height.
   */
  setHeight: (height: number | null) => void;
  /**
   * Null while no head is being edited; otherwise the draft that the panel shows.
   */
  edit: HeadEdit | null;
  setEdit: (edit: HeadEdit | null) => void;
}

/** What a smart table is changed by, and where others are in it. */
export function SmartTableControls(props: Props) {
  const { table, options, scroll, editable, isMobile, printMode, height, setHeight, edit, setEdit } = props;
  const { colWidths, activedCols, headRectAwareness } = options;
  // Hovering controls call show, and the content layer draws the resulting line across the table.
  const [line, show] = useGuideLine(editable);
  // Other users' frames, the content layer and an open head panel don't depend on this, so they
  // remain in print mode and for readers.
  const hasControls = editable && !printMode;
  return (
    <>
      {headRectAwareness.map(({ user, localAwarenessInfo }, i) => {
        // Every entry must carry a rect here. Its right is exclusive: with widths 100, 80 and 120,
        // left 1 and right 2 give a start of 100 and a width of 80.
        const { left, right } = localAwarenessInfo!.detail!.rect!;
        const start = sumUntil(colWidths, left);
        return (
          <div
            key={user?.userDeviceID ?? user?.id ?? i}
            className={classes.awarenessContainer}
            style={{
              left: start - scroll.scrollLeft,
              width: sumUntil(colWidths, right) - start,
              top: 0,
              height,
            }}
          >
            <AwarenessCursor user={user} />
          </div>
        );
      })}
      {hasControls && (
        <div className={join(classes.columns, classes.headControls)} style={{ height }}>
          <TableButton table={table} />
          {!isMobile && <ColumnInsertions {...props} show={show} />}
          {!isMobile && (
            <HeightLine height={height} setHeight={setHeight} save={to => table.handleHandleMouseUp(to)} />
          )}
        </div>
      )}
      <div
        className={classes.contentInnerContainer}
        style={{ top: height, bottom: table.node.attrs.showCount ? 40 : 0 }}
      >
        {hasControls && <RowBar {...props} show={show} editable={!isMobile} />}
        <ContentLayer {...props} line={line}>
          {hasControls && isMobile && <ColumnGrip table={table} />}
          {hasControls && activedCols.size === 1 && (
            <CellButton {...props} onClick={event => table.handleMenuButtonClick(event.nativeEvent)} />
          )}
        </ContentLayer>
        <ScrollAdornments table={table} scroll={scroll} printMode={printMode} />
      </div>
      {hasControls && <OperateButtons table={table} />}
      {edit && <HeadOperatePanel table={table} edit={edit} setEdit={setEdit} />}
    </>
  );
}
