/*
 * Draws a button under each column with its chosen figure, and offers the column's figures in a
 * menu, or in a sheet on a phone. The figures come from the node view, which caches them per node,
 * and a choice goes back through it into the stored heads. A negative left margin makes the row
 * follow the table's sideways scrolling.
 */
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import type { CountType } from '../../base/tables/headInfos';
import { classes, join } from '../shared/controls/tableClasses';
import { KeptColumn } from '../shared/KeptColumn';
import type { SmartTableNodeView } from './SmartTableNodeView';
import { desktopMenus, phoneSheets } from './smartInterface';

/** One figure that can stand under a column. */
export interface StatisticsEntry {
  label: string;
  replacements: { NUM: string };
  value: boolean;
  action: () => void;
}

/** A figure under each column; a click offers the others. */
export function StatisticsLine({ table, scrollLeft }: { table: SmartTableNodeView; scrollLeft: number }) {
  const { headInfos, options } = table;
  // Empty while the statistics are hidden, and then no button is drawn.
  const colCalculate = table.getColCalculate();

  const handleCountTypeClick = (button: Element, column: number) => {
    // Columns may be inserted or removed while the menu is open, so the choice looks up the index
    // anew. For a column that is gone it is negative, and isGone reports that.
    const kept = new KeptColumn(table.node, column);
    const entries = Object.entries(colCalculate[column]).map(([key, value]) => ({
      label: key,
      replacements: { NUM: String(value) },
      value: key === headInfos[column].countType,
      action: () => table.setCountDisplayType(kept.in(table.node), key as CountType),
    }));
    const isGone = () => table.isGone || kept.in(table.node) < 0;
    if (platform.getIsMobileClient()) phoneSheets.use(sheets => sheets.showStatisticsSheet(entries, isGone));
    else desktopMenus.use(menus => menus.showStatisticsMenu(button, entries, isGone));
  };

  return (
    <div className={classes.calculateContainer}>
      <div
        className={join(classes.calculateContainerInner, 'calculateContainerInner')}
        style={{ width: options.totalWidth, marginLeft: -scrollLeft }}
      >
        {colCalculate.map((statistics, column) => {
          const { countType } = headInfos[column];
          // The stored choice may not be among the figures this column offers; the plain count
          // stands in for it then.
          const shown = countType in statistics ? countType : 'count';
          return (
            <button
              key={String(column)}
              type="button"
              tabIndex={-1}
              className={classes.calculate}
              style={{ width: options.colWidths[column] }}
              disabled={!table.editable}
              onClick={event => handleCountTypeClick(event.currentTarget, column)}
            >
              {kordoL10n.t(shown, { NUM: statistics[shown] })}
            </button>
          );
        })}
      </div>
    </div>
  );
}
