import { pictureRun } from '../../../../common/word/pictureRun';
import { property } from '../../../../common/word/properties';
import type { ExportAttributes } from './ExportNode';

export function notePictureRun(
  relationship: string,
  number: number,
  { url, filename: name = '' }: ExportAttributes,
): string {
  const shown = url ? document.querySelector(`vq-note img[data-url="${CSS.escape(url)}"]`) : null;
  return pictureRun({ relationship, number, name, shown });
}

/** Where the picture stands in its line. */
export const pictureAlignment = ({ imgAlign, textAlign }: ExportAttributes) =>
  (imgAlign || textAlign) && property('jc', { val: imgAlign || textAlign });
