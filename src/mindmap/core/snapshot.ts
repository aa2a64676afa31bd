/*
 * Prepares the page for a picture taken by the host and puts it back afterwards. `startSnapshot`
 * keeps the old margin and transform in data attributes, and `endSnapshot` reads and deletes them.
 * The two must alternate: a second start would save the already shifted values over the original
 * ones.
 */
import { env } from '../base/platform';
import { element, removeById } from '../base/ui/element';
import type { TreeLayout } from './TreeLayout';
import { treeContainer } from './viewport';

const titleId = 'mindmap__snapshot-title';

/**
 * Does nothing where the page has no `VQ` object.
 */
const setActive = (isActive: boolean) => (globalThis as any).VQ?.execCommand('content.active', isActive);

/** What floats over the map has no place in its picture. */
function showControls(areShown: boolean): void {
  for (const id of ['mindmap__node-counter', 'mindmap__switch-mode--mobile']) {
    const control = document.getElementById(id);
    if (control) control.style.visibility = areShown ? '' : 'hidden';
  }
}

/** Makes the page ready for the host to take its picture: still, at the left edge, with a title. */
export function startSnapshot(layout: TreeLayout, title: string): void {
  try {
    setActive(false);
    showControls(false);
    // On Windows only the controls are hidden; margin, transform, title and scroll position stay
    // as they are.
    if (!env.isWindows()) {
      const container = treeContainer();
      const { groupContainer: group, theme } = layout;
      container.dataset.originMarginTop = container.style.marginTop;
      container.style.marginTop = '0';
      const transform = group.getAttribute('transform');
      if (transform) {
        group.dataset.originTransform = transform;
        // Sets the horizontal shift to zero and keeps the rest: "translate(120,40) scale(1)"
        // becomes "translate(0,40) scale(1)". With a single group in the pattern, "$10" means that
        // group followed by a 0.
        group.setAttribute('transform', transform.replace(/(translate\(\s*)[\d.]+(?=\s*,)/, '$10'));
      }
      removeById(titleId);
      const heading = element('div', { id: titleId }, title);
      heading.style.color = theme.SNAPSHOT.title.fontColor;
      container.before(heading);
      window.scrollTo(0, 0);
    }
  } catch (error) {
    // The host hears of the failure before the error goes on to the caller.
    layout.dispatch('snapshotReady', false);
    throw new Error(`[SNAPSHOT_START FAILED]: ${error}`);
  }
  // Waits for the running code to finish, so the host is told after this function has returned.
  setTimeout(() => layout.dispatch('snapshotReady', true));
}

export function endSnapshot({ groupContainer: group }: TreeLayout): void {
  try {
    setActive(true);
    showControls(true);
    const container = treeContainer();
    const { originMarginTop } = container.dataset;
    // Compared with undefined, because a margin that was never set inline is saved as an empty
    // string and has to be restored too.
    if (originMarginTop !== undefined) container.style.marginTop = originMarginTop;
    delete container.dataset.originMarginTop;
    const { originTransform } = group.dataset;
    if (originTransform) group.setAttribute('transform', originTransform);
    delete group.dataset.originTransform;
    removeById(titleId);
  } catch (error) {
    throw new Error(`[SNAPSHOT_FINISH FAILED]: ${error}`);
  }
}
