import { computedStyleOf, queryFirst } from '../page/dom';
import { isToCome } from '../serializer/unseen';
import { isPictureToCome } from '../utils/waitingPicture';
import { elementAround } from './shownTree';

/** Texts for those who listen often say once more what stands beside them; a formula is there only in theirs. */
function isOnlyHeard(element: Element): boolean {
  const { position, overflow } = computedStyleOf(element);
  if (position !== 'absolute' || overflow !== 'hidden' || queryFirst(element, 'math, img')) return false;
  const { width, height } = element.getBoundingClientRect();
  return width <= 1 && height <= 1;
}

/** Tells what the page hides in the root, but for what it shows as soon as the reader comes near. */
export function hiddenTest(root: Element): (element: Element) => boolean {
  return element => {
    if (element === root) return false;
    const { display, visibility, opacity, position } = computedStyleOf(element);
    if (display === 'none' || isOnlyHeard(element)) return true;
    const isTransparent = Number(opacity) === 0;
    if (!isTransparent && visibility === 'visible') return false;
    const outer = elementAround(element);
    // What is around it is to come, and it with that.
    if (!isTransparent && outer && computedStyleOf(outer).visibility === visibility)
      return /^(?:absolute|fixed)$/.test(position) && !isPictureToCome(element);
    return !isToCome(element, isTransparent);
  };
}
