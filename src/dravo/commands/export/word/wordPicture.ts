import { pictureRun } from '../../../../common/word/pictureRun';
import { property } from '../../../../common/word/properties';
import type { ExportAttributes } from './ExportNode';
import { room } from './wordFrame';

export function notePictureRun(
  relationship: string,
  number: number,
  { shown, filename: name = '' }: ExportAttributes,
): string {
  return pictureRun({ relationship, number, name, shown: shown ?? null, room });
}

/** Where the picture stands in its line. */
export const pictureAlignment = ({ imgAlign, textAlign }: ExportAttributes) =>
  (imgAlign || textAlign) && property('jc', { val: imgAlign || textAlign });
