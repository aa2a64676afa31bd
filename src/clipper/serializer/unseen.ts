import { textContent } from '../page/dom';
import type { StyleMap } from './cascade';

/** Whether the declarations leave a place, but nothing to be seen in it. */
export const isUnseen = (map: StyleMap): boolean =>
  /^(?:hidden|collapse)/.test(map.get('visibility')?.value ?? '') || Number(map.get('opacity')?.value) === 0;

export const lengthOf = (element: Element) => textContent(element)?.length ?? 0;

/**
 * Menus and hints that wait for the pointer have no words in the clip: not every note knows how to hide them.
 * What holds most of the clip is only about to be seen.
 */
export function hidesTexts(element: Element, map: StyleMap, isWithinHidden: boolean, whole: number): boolean {
  if (isUnseen(map)) return lengthOf(element) * 2 < whole;
  return isWithinHidden && !map.get('visibility')?.value.startsWith('visible');
}
