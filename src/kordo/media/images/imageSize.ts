import type { Box } from '../../base/geometry/domGeometry';

/** Height of a picture in a cell of a smart table. */
const cellHeight = 36;
/** The frame that the stored width leaves out. */
export const frameAllowance = 4;
const smallestWidth = 50;

export interface PictureSize {
  naturalWidth: number;
  naturalHeight: number;
}

export interface PicturePlace {
  noteWidth: number;
  isInTable: boolean;
  isInSmartTable: boolean;
}

/** A stored measure: null when there is none, or a share of the page it came from; NaN for a text like "auto". */
const measure = (value: unknown) =>
  value === null || value === undefined || String(value).endsWith('%')
    ? null
    : Number.parseInt(String(value), 10);

/** The width of the picture and of the box around it, as style values. */
export function pictureWidths(
  storedWidth: unknown,
  size: PictureSize | undefined,
  { noteWidth, isInTable, isInSmartTable }: PicturePlace,
): { box?: number | 'auto'; picture?: number | 'auto' } {
  const width = measure(storedWidth);
  const inCell = size ? (cellHeight / size.naturalHeight) * size.naturalWidth : cellHeight;
  if (width === null) {
    if (isInSmartTable) return { box: inCell, picture: inCell };
    if (isInTable) return { box: 'auto', picture: 'auto' };
    if (!size) return {};
    const fitting = Math.min(size.naturalWidth, noteWidth);
    return { box: fitting, picture: Math.trunc(fitting) };
  }
  if (Number.isNaN(width)) return {};
  const framed = width + frameAllowance;
  return { box: Math.min(framed, isInSmartTable ? inCell : noteWidth), picture: framed };
}

export const heightAttribute = (storedHeight: unknown): number | undefined => {
  const height = measure(storedHeight);
  return height === null || Number.isNaN(height) ? undefined : height + frameAllowance;
};

export type Corner = 'top left' | 'top right' | 'bottom left' | 'bottom right';

/** The width that the pointer asks for while it drags a corner; the picture keeps its proportions. */
function askedWidth(corner: Corner, frame: Box, pointer: { x: number; y: number }, ratio: number): number {
  const height = corner.startsWith('top') ? frame.bottom - pointer.y + 4 : pointer.y - frame.top - 4;
  const width = corner.endsWith('left') ? frame.right - pointer.x + 4 : pointer.x - frame.left - 4;
  return Math.max(width, ratio * height, smallestWidth);
}

/** No picture grows beyond its own size or the note. */
export function draggedWidth(
  corner: Corner,
  frame: Box,
  pointer: { x: number; y: number },
  { naturalWidth, naturalHeight }: PictureSize,
  noteWidth: number,
): number {
  const asked = askedWidth(corner, frame, pointer, naturalWidth / naturalHeight);
  return Math.min(asked, naturalWidth, noteWidth - frameAllowance);
}
