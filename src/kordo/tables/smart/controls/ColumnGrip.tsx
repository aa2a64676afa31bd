/*
 * Turns a touch drag on a column's right border into calls of the column resizer: hold and begin
 * on press, move, then finish on release.
 */
import { TableMap } from 'prosemirror-tables';
import { columnResizer } from '../../shared/columnResizing';
import { sumUntil } from '../../shared/controls/pixelRects';
import { classes } from '../../shared/controls/tableClasses';
import type { SmartTableNodeView } from '../SmartTableNodeView';

/** A finger can't hover over a border: the right one of the selected cell's column is laid out for it. */
export function ColumnGrip({ table }: { table: SmartTableNodeView }) {
  const { colWidths, headCell, headCellRect } = table.options;
  if (!headCellRect) return null;
  const resizer = columnResizer(table.view, table.kind);
  return (
    <div
      className={classes.columnGrip}
      style={{ left: sumUntil(colWidths, headCellRect.right) }}
      onPointerDown={event => {
        const pos = table.getPos();
        if (pos === undefined) return;
        // Capture keeps the moves coming when the finger slides off the narrow grip, and its loss,
        // after a release or a cancelled touch, runs hold(-1).
        event.currentTarget.setPointerCapture(event.pointerId);
        // Map offsets count from inside the table, hence pos + 1.
        resizer.hold(pos + 1 + TableMap.get(table.node).map[headCell]);
        resizer.begin(event.clientX);
      }}
      onPointerMove={event => resizer.move(event.clientX, event.currentTarget)}
      onPointerUp={event => resizer.finish(event.clientX)}
      onLostPointerCapture={() => resizer.hold(-1)}
    />
  );
}
