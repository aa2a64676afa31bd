import { computedStyleOf } from '../page/dom';
import { isOnlyHeard } from '../serializer/signs';
import { isToCome } from '../serializer/unseen';
import { isPictureToCome } from '../utils/waitingPicture';
import { elementAround } from './shownTree';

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
