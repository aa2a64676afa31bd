/*
 * Draws a grid of six by six buttons and reports the clicked size to the caller's action. Hover
 * and focus set the same state, which lights the cells up to that point and fills the caption
 * beneath.
 */
import { useState } from 'react';
import { kordoL10n } from '../../../base/l10n/localizer';
import classes from './submenu.module.css';

const side = [0, 1, 2, 3, 4, 5];

export function TableSizeGrid({ action }: { action: (rows: number, columns: number) => void }) {
  // Zero rows means that nothing has been pointed at yet: no cell is lit and the caption asks for
  // a size.
  const [[rows, columns], highlight] = useState([0, 0]);
  const caption = (height: number, width: number) =>
    `${kordoL10n.t('Table insert')}${height}x${width}${kordoL10n.t('Table name')}`;
  return (
    <div className={classes.grid}>
      {side.flatMap(row =>
        side.map(column => (
          <button
            key={`${row} ${column}`}
            type="button"
            tabIndex={-1}
            aria-label={caption(row + 1, column + 1)}
            className={`${classes.cell} ${row < rows && column < columns ? classes.highlighted : ''}`}
            onMouseEnter={() => highlight([row + 1, column + 1])}
            onFocus={() => highlight([row + 1, column + 1])}
            onClick={event => {
              event.stopPropagation();
              // Indexes start at 0 and sizes at 1, so row 1, column 2 gives a table of 2x3.
              action(row + 1, column + 1);
            }}
          />
        )),
      )}
      <p>{rows ? caption(rows, columns) : kordoL10n.t('Choose Table Size')}</p>
    </div>
  );
}
