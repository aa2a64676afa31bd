/*
 * Shows three buttons for a smart table, which toggle its statistics line, switch its width and
 * open its menu. The buttons hold no state: labels come from the node's attributes at each render,
 * and clicks go to the table's node view.
 */
import type { MouseEvent } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { defineIcon, type IconSymbol } from '../../../../common/ui/icons/iconSprite';
import { kordoL10n } from '../../../base/l10n/localizer';
import { classes } from '../../shared/controls/tableClasses';
import type { SmartTableNodeView } from '../SmartTableNodeView';
import { smartTableIcons } from '../smartTableIcons';

const fitIcon = defineIcon('table-fit', '<path d="M4 5v14M20 5v14M7 12h10M10 9l-3 3 3 3M14 9l3 3-3 3"/>');

/**
 * The label serves as tooltip and accessible name, since the button shows just an icon; tabIndex
 * -1 keeps it out of the tab order.
 */
const button = (label: string, icon: IconSymbol, onClick: (event: MouseEvent) => void) => (
  <button
    type="button"
    tabIndex={-1}
    className={classes.tableOperateBtn}
    title={label}
    aria-label={label}
    onClick={onClick}
  >
    <Icon icon={icon} size={16} />
  </button>
);

/** The statistics line, the width, and the menu of the whole table. */
export function OperateButtons({ table }: { table: SmartTableNodeView }) {
  // Labels name what a click will do, not the present state. Any fitwindow other than true, a
  // missing one included, offers the window width.
  const { showCount, fitwindow } = table.node.attrs;
  const t = (key: string) => kordoL10n.t(key);
  return (
    <div className={classes.tableOperateContainer}>
      <div className={classes.tableOperateBtns}>
        {button(t(showCount ? 'Hide' : 'Show') + t('Statistics Line'), smartTableIcons.count, () =>
          table.handleStatisticsButtonClick(),
        )}
        {button(t(fitwindow === true ? 'Set To Note Width' : 'Set To Window Width'), fitIcon, () =>
          table.handleFitButtonClick(),
        )}
        {button(t('More'), commonIcons.more, ({ clientX, clientY }) =>
          table.handleTableMoreButtonClick(clientX, clientY),
        )}
      </div>
    </div>
  );
}
