import { parseInert } from '../../common/dom/inertDocument';

/** Whether the markup is as this editor wrote it. A copy out of a callout has only half the marker of a slice. */
export const isOwnMarkup = (root: ParentNode): boolean =>
  !!root.querySelector('[data-vq-clipboard="true"]') ||
  Array.from(root.querySelectorAll('[data-pm-slice]')).some(element =>
    /^\d+ \d+ /.test(element.getAttribute('data-pm-slice')!),
  );

/** Whether its looks are a note's own: hosts and other programs may have left no more of the markers than a style. */
export const looksLikeNote = (html: string): boolean =>
  /-vq-clipboard:\s*true;/.test(html) ||
  (/data-(?:vq-clipboard|pm-slice)/.test(html) && isOwnMarkup(parseInert(html)));
