/*
 * Draws the React controls around the cells of a plain table from the measures that its node view
 * passes in. The guide line is state held here: the insertion controls of columns and rows get
 * `show` to set it, and the content layer gets the result as `line`. The bars along columns and
 * rows are left out on mobile and in print, while the content layer and the scroll parts are
 * rendered in either case.
 */
import { CellButton, ContentLayer, useGuideLine } from '../shared/controls/ContentLayer';
import { ColumnInsertions, LineHandle, RowBar, TableButton } from '../shared/controls/lineControls';
import { ScrollAdornments } from '../shared/controls/ScrollAdornments';
import { classes } from '../shared/controls/tableClasses';
import type { TableMeasures } from '../shared/frame/TableFrame';
import type { TableNodeView } from './TableNodeView';

/** All that stands around the cells of a plain table. */
export function TableAdornments(props: TableMeasures & { table: TableNodeView }) {
  const { table, options, scroll, editable, isMobile, printMode } = props;
  // `selectedCols` and `draggableCols` are asked by the index that runs over `colWidths`, so all
  // three must count columns alike.
  const { colWidths, selectedCols, draggableCols, headCell } = options;
  const [line, show] = useGuideLine(editable);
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
            {editable && <ColumnInsertions {...props} show={show} />}
          </div>
          <RowBar {...props} show={show} />
        </>
      )}
      <ContentLayer {...props} line={line}>
        {editable && !printMode && (
          <CellButton
            {...props}
            onClick={({ clientX, clientY }) => table.handleMenuButtonClick(headCell, clientX, clientY)}
          />
        )}
      </ContentLayer>
      <ScrollAdornments table={table} scroll={scroll} printMode={printMode} />
    </>
  );
}
