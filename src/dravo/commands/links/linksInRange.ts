import { closest } from '../../base/dom/walkNodes';
import { containerElement } from '../../base/range/rangePoints';

/** The links that the range touches or stands in. */
export function linksInRange(range: Range | null): HTMLAnchorElement[] {
  if (!range) return [];
  const container = containerElement(range);
  const inside = [...container.querySelectorAll<HTMLAnchorElement>('a[href]:not([href=""])')].filter(link =>
    range.intersectsNode(link),
  );
  const around = closest(container, 'a[href]:not([href=""])') as HTMLAnchorElement | null;
  return around ? [...inside, around] : inside;
}
