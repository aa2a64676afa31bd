import { parseInert } from '../../common/dom/inertDocument';

/** Programs that are built on the same framework mark a slice, too. In this editor no line has breaks or inputs in it. */
const isOfAnother = (root: ParentNode): boolean =>
  !!root.querySelector('li input') ||
  Array.from(root.querySelectorAll('p br')).some(br => br.previousSibling && br.nextSibling);

/** Whether the markup is as this editor wrote it. A copy out of a callout has only half the marker of a slice. */
export const isOwnMarkup = (root: ParentNode): boolean =>
  !!root.querySelector('[data-vq-clipboard="true"]') ||
  (Array.from(root.querySelectorAll('[data-pm-slice]')).some(element =>
    /^\d+ \d+ /.test(element.getAttribute('data-pm-slice')!),
  ) &&
    !isOfAnother(root));

/** Whether its looks are a note's own: hosts and other programs may have left no more of the markers than a style. */
export const looksLikeNote = (html: string): boolean =>
  /-vq-clipboard:\s*true;/.test(html) ||
  (/data-(?:vq-clipboard|pm-slice)/.test(html) && isOwnMarkup(parseInert(html)));
