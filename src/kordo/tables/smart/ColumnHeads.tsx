/*
 * Draws one head for each entry of `colWidths` and hands presses, clicks, menus and type changes
 * to the table's node view. Widths and highlights come from the view's `options`, titles and looks
 * from `headInfos`, and the type icon from the document node. All are read by the same column
 * index, so they must agree in order and length. Apart from dark mode nothing is subscribed to
 * here: a change in the view shows at the next render.
 */
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { isMainPress } from '../../base/page/isMainPress';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import { classes, join } from '../shared/controls/tableClasses';
import { typeOfColumn } from '../shared/tableStructure';
import { columnLetters } from './columnLetters';
import { headLooks } from './headLooks';
import type { HeadEdit } from './SmartTableAdornments';
import type { SmartTableNodeView } from './SmartTableNodeView';
import { SmartTableTypeIcon } from './SmartTableTypeIcon';
import { desktopMenus } from './smartInterface';

interface Props {
  table: SmartTableNodeView;
  /**
   * Becomes a negative left margin: 120 moves the heads 120 pixels to the left.
   */
  scrollLeft: number;
  /**
   * Shared by the row and each head; the type button's top follows from it, as (34 - 24) / 2 = 5
   * for 34.
   */
  height: number;
  edit: HeadEdit | null;
  onEdit: (column: number) => void;
}

/**
 * Defined outside the component, so that the hook gets the same function at each render.
 */
const isDarkmode = () => storeSelectors.isDarkmodeEnabled();

/** The letter, title and type of each column. A head is its column's handle as well. */
export function ColumnHeads({ table, scrollLeft, height, edit, onEdit }: Props) {
  const { options, headInfos, node } = table;
  const { colWidths, selectedCols, activedCols, draggableCols } = options;
  const isDark = useStoreValue(isDarkmode);
  const hasControls = table.editable && !node.attrs.printMode;
  // Without it a double click edits nothing and no menu opens, while dragging and the type button
  // need only `hasControls`.
  const hasMouse = hasControls && !platform.getIsMobileClient();
  // Looked up in the present node at each render. Without an edit it is undefined, which equals no
  // index, not even 0.
  const edited = edit?.column.in(table.node);
  const typeLabel = kordoL10n.t('Tablepopup:data type title');
  return (
    <div className={join(classes.columns, classes.heads)} style={{ height }}>
      <div className={classes.handlesContainer}>
        <div className={classes.handles} style={{ marginLeft: -scrollLeft }}>
          {colWidths.map((width, column) => {
            const isEdited = edited === column;
            // The edited column shows the head held by the edit, in text and looks, in place of
            // that in `headInfos`.
            const head = edit && isEdited ? edit.head : headInfos[column];
            const looks = headLooks(head, isDark);
            return (
              // biome-ignore lint/a11y/useSemanticElements: a button can't be dragged in every browser.
              <div
                key={String(column)}
                role="button"
                tabIndex={-1}
                data-column={column}
                className={join(
                  classes.handle,
                  (isEdited || selectedCols.has(column)) && classes.selected,
                  activedCols.has(column) && classes.actived,
                  draggableCols.has(column) && classes.draggable,
                )}
                style={{ ...looks.cell, width, height }}
                draggable={hasControls}
                aria-label={head.text}
                onMouseDown={event => {
                  // The second argument tells the press (true) from the click that follows it
                  // (false).
                  if (isMainPress(event)) table.handleHandleClick('column', true, column, event.shiftKey);
                }}
                onClick={event => table.handleHandleClick('column', false, column, event.shiftKey)}
                onDoubleClick={() => hasMouse && onEdit(column)}
                onContextMenu={event => {
                  // The browser's own menu is held back even where none of ours opens.
                  event.preventDefault();
                  if (hasMouse)
                    desktopMenus.use(({ headItems }) =>
                      table.handleContextMenu('column', column, event, headItems(table, column, onEdit)),
                    );
                }}
                onKeyDown={undefined}
              >
                <span className={classes.handleNumber}>{columnLetters(column)}</span>
                <span className={classes.handleText}>
                  <span style={looks.title}>{head.text}</span>
                </span>
                {hasControls && activedCols.has(column) && (
                  <button
                    type="button"
                    tabIndex={-1}
                    className={classes.typeBtn}
                    style={{ left: width - 27, top: (height - 24) / 2 }}
                    title={typeLabel}
                    aria-label={typeLabel}
                    onMouseDown={event => event.stopPropagation()}
                    onDoubleClick={event => event.stopPropagation()}
                    onClick={event => {
                      // The button lies inside the head, whose click handler would otherwise run
                      // too; its press and double click are stopped likewise.
                      event.stopPropagation();
                      table.handleTypeBtnClick(column, event.nativeEvent, head.text);
                    }}
                  >
                    <SmartTableTypeIcon icon={typeOfColumn(node, column).type} width={16} height={16} />
                  </button>
                )}
              </div>
            );
          })}
        </div>
      </div>
    </div>
  );
}
