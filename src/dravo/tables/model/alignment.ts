/*
 * Sets and reads the alignment of a table through the inline side margins of its frame, using one
 * list of margins for both directions.
 */
import { tableFor, vqTablefor } from './findTables';

export type Alignment = 'left' | 'center' | 'right';

const margins: Record<Alignment, [left: string, right: string]> = {
  left: ['', 'auto'],
  center: ['auto', 'auto'],
  right: ['auto', ''],
};

const frameOf = (element: Element) => vqTablefor(element) ?? tableFor(element);

/** The side margins say where the table stands: they are what a save keeps. */
export function setAlignment(element: Element, alignment: Alignment): void {
  const frame = frameOf(element);
  if (frame) [frame.style.marginLeft, frame.style.marginRight] = margins[alignment] ?? margins.left;
}

export function getAlignment(element: Element): Alignment | '' {
  const { marginLeft = '', marginRight = '' } = frameOf(element)?.style ?? {};
  // Only 'auto' counts: '10px' is treated like an empty margin. With neither side auto no entry
  // matches, and the answer is an empty string.
  const isAuto = [marginLeft === 'auto', marginRight === 'auto'];
  const found = Object.entries(margins).find(([, sides]) =>
    sides.every((side, at) => (side === 'auto') === isAuto[at]),
  );
  return (found?.[0] as Alignment | undefined) ?? '';
}
