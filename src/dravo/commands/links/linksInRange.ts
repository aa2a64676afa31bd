/*
 * Collects links in two ways, among the nodes of the range and upwards from its container, so a
 * caret within a link finds it too.
 */
import { matches, newerCard } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { nodesIn } from '../../base/range/nodesIn';
import { containerElement } from '../../base/range/rangePoints';

const link = `a[href]:not([href=""]):not(${newerCard})`;

/** The links that the range touches or stands in. */
export function linksInRange(range: Range | null): HTMLAnchorElement[] {
  if (!range) return [];
  const container = containerElement(range);
  const inside = nodesIn(range).filter(node => matches(node, link)) as HTMLAnchorElement[];
  const around = closest(container, link) as HTMLAnchorElement | null;
  // The surrounding link comes last, after those found inside the range.
  return around ? [...inside, around] : inside;
}
