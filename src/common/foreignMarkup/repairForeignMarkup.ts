import { bracketReadings } from './bracketReadings';
import { dropIdleNumbers } from './dropIdleNumbers';
import { partPhrases } from './partPhrases';
import { widenSheetColumns } from './widenSheetColumns';

/** What comes from pages and other programs, and would say something else in any of the editors than it did there. */
export function repairForeignMarkup(root: ParentNode): void {
  dropIdleNumbers(root);
  bracketReadings(root);
  partPhrases(root);
  widenSheetColumns(root);
}
