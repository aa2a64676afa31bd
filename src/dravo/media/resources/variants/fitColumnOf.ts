import { tdFor, vqTablefor } from '../../../tables/model/findTables';
import { colIndex } from '../../../tables/model/matrix';

/** Fits the column that holds the slug, where one does. */
export function fitColumnOf(
  slug: HTMLElement,
  fitColumn: (frame: Element, column: number) => boolean,
): boolean {
  const [cell, frame] = [tdFor(slug), vqTablefor(slug)];
  return cell !== null && frame !== null && fitColumn(frame, colIndex(cell));
}
