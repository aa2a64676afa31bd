import { type LineBox, lineBoxes } from '../../../common/dom/lineBoxes';
import { inWindow } from '../../base/dom/zoom';

/** The boxes that the range's lines cover in the window, one for text that runs through several elements. */
export const getBoundingBoxesFromRange = (range: Range): LineBox[] =>
  lineBoxes(Array.from(range.getClientRects(), inWindow));
