import { closest, computedStyleOf, documentOf, matches } from '../page/dom';
import { isHeard } from './unseen';

/** The box that an item of a list of tasks begins with, as a sign: those of forms say nothing in a clip. */
export function taskBox(element: Element): string {
  if (!matches(element, 'li input[type=checkbox i]')) return '';
  const { display, opacity, visibility } = computedStyleOf(element);
  // What folds an answer away is a box out of sight.
  if (display === 'none' || visibility !== 'visible' || Number(opacity) === 0 || isHeard(element)) return '';
  const before = documentOf(element).createRange();
  before.setStart(closest(element, 'li')!, 0);
  before.setEndBefore(element);
  if (String(before).trim()) return '';
  return (element as HTMLInputElement).checked ? '☑ ' : '☐ ';
}
