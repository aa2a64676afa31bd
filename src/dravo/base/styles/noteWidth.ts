import { isFoldedAway } from '../../../common/dom/isFoldedAway';

/** As wide as a note is in a window of ordinary size. */
const usualWidth = 800;

/** The room for content in a note's line, in pixels. */
export function getNoteWidth(field: Element | null = document.querySelector('vq-note')): number {
  if (!field) return document.documentElement.clientWidth;
  const { paddingLeft, paddingRight } = getComputedStyle(field);
  // A web view that isn't on screen yet may have no size: what goes by the width, as columns do, is stored.
  const whole = isFoldedAway() ? Math.min(screen.width, usualWidth) : field.clientWidth;
  return Math.floor(whole - (Number.parseFloat(paddingLeft) || 0) - (Number.parseFloat(paddingRight) || 0));
}
