import { pictureRun } from '../../../../common/word/pictureRun';
import { property } from '../../../../common/word/properties';
import type { ExportAttributes } from './ExportNode';
import { room } from './wordFrame';

/** The width that somebody gave it, where the page hasn't drawn it yet. One in percent isn't known then. */
function chosenSize(image: HTMLImageElement) {
  const width = Number(image.getAttribute('width')) || 0;
  return { width, height: (width * image.naturalHeight) / image.naturalWidth || 0 };
}

export function notePictureRun(
  relationship: string,
  number: number,
  { shown, filename: name = '' }: ExportAttributes,
): string {
  const stored = shown instanceof HTMLImageElement ? chosenSize(shown) : undefined;
  return pictureRun({ relationship, number, name, shown: shown ?? null, stored, room });
}

/** Where the picture stands in its line. */
export const pictureAlignment = ({ imgAlign, textAlign }: ExportAttributes) =>
  (imgAlign || textAlign) && property('jc', { val: imgAlign || textAlign });
