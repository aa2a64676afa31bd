/*
 * Draws what lies over a table's cells, placed by sums of the measured column widths and row
 * heights. The layer is shifted as a whole by the scroll position, so what is inside it can use
 * the table's own coordinates. The button for the selected cells is a component of its own that
 * uses the same sums, and a hook keeps the guide line that the layer gets as a prop.
 */
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { kordoL10n } from '../../../base/l10n/localizer';
import { AwarenessCursor } from '../../../base/widgets/awareness/AwarenessCursor';
import type { TableMeasures } from '../frame/TableFrame';
import type { GuideLine } from './lineControls';
import { cellRectToPixels, sumUntil } from './pixelRects';
import { classes, join } from './tableClasses';

/** Opens the menu of the selected cells. It stands on the one with the selection's head. */
export function CellButton({
  options,
  rows,
  onClick,
}: TableMeasures & { onClick: (event: MouseEvent) => void }) {
  // The rect counts lines between columns: with widths 100 and 120 and right at 2, the button's
  // left is 220 - 23 = 197.
  const { colWidths, headCellRect } = options;
  if (!headCellRect) return null;
  return (
    <button
      type="button"
      className={classes.cellBtn}
      style={{
        left: sumUntil(colWidths, headCellRect.right) - 23,
        top: sumUntil(rows, headCellRect.top) + 5,
      }}
      aria-label={kordoL10n.t('Edit cell')}
      aria-haspopup="menu"
      onClick={onClick}
    >
      <Icon icon={commonIcons.chevronDown} size={14} />
    </button>
  );
}

/** The lines over the cells, the button of the selected cell, and where others are. */
export function ContentLayer({
  options,
  rows,
  scroll,
  line,
  children,
}: TableMeasures & {
  line: GuideLine | null;
  children?: ReactNode;
}) {
  const { colWidths, totalWidth, resizingColumn, cellRectAwareness } = options;
  const shown: GuideLine | null =
    resizingColumn === undefined ? line : { kind: 'column', index: resizingColumn + 1 };
  // The extra pixel leaves room for a line below the last row, whose top equals the sum of all
  // rows.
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
            style={cellRectToPixels(rows, colWidths, localAwarenessInfo!.detail!.rect!)}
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
  // Returning null here hides the line in the very render that turns editing off. The effect then
  // clears the state, so that the old line doesn't come back when editing is turned on again.
  return [editable ? line : null, setLine];
}
