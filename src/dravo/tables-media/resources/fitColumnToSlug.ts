import { fitColumnContent, fitColumnIfNeeded } from '../tables/model/columnWidths';
import { tdFor, vqTablefor } from '../tables/model/findTables';
import { colIndex } from '../tables/model/matrix';
import { variant } from './variants/variant';

/** On some clients a table's column makes room for a file in one of its cells. */
export function fitColumnToSlug(slug: HTMLElement): boolean {
  const cell = tdFor(slug);
  const frame = vqTablefor(slug);
  const { fitsColumn } = variant();
  if (!cell || !frame || !fitsColumn) return false;
  return (fitsColumn === 'always' ? fitColumnContent : fitColumnIfNeeded)(frame, colIndex(cell));
}
