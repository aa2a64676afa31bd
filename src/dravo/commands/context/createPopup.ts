/*
 * Builds the popup, inserts it right after the panel and shows it by a class until the time is up
 * or someone presses it. A press scrolls the window to the panel.
 */
import { type ContextCard, decoded } from './createCard';
import { keepFocus, part } from './elements';

const shownClass = 'vq-context-popup-visible';
const shownFor = 5500;

interface PopupTexts {
  header?: string;
  footer?: string;
}

/** Points once at the cards below the window; pressed, it leads there. */
export function createPopup(
  panel: HTMLElement,
  card: ContextCard,
  { header, footer }: PopupTexts,
): HTMLElement {
  const popup = part(
    'vq-context-popup',
    part(
      'vq-context-popup-wrapper',
      part('vq-context-popup-header', header ?? 'FIX HEADER'),
      part(`vq-context-popup-body ${card.kind ?? ''}`, decoded(card.title || 'Untitled')),
      part('vq-context-popup-footer', footer ?? 'FIX FOOTER', part('vq-context-popup-down-arrow')),
    ),
  );
  const hide = () => {
    popup.classList.remove(shownClass);
    popup.style.pointerEvents = 'none';
  };
  const timer = setTimeout(() => {
    hide();
    setTimeout(() => popup.remove(), 250);
  }, shownFor);
  // From here the release hides it, so the countdown can't remove the popup under a held pointer.
  popup.addEventListener('pointerdown', () => clearTimeout(timer));
  popup.addEventListener('pointerup', () => {
    // Viewport offset plus scroll position gives the place in the page: 400 + 1000 - 15 scrolls to
    // 1385.
    window.scrollTo({ top: panel.getBoundingClientRect().top + window.scrollY - 15, behavior: 'smooth' });
    hide();
  });
  keepFocus(popup);
  panel.after(popup);
  // Added in a later task than the insertion, so a CSS transition can start from the hidden state.
  setTimeout(() => popup.classList.add(shownClass), 1);
  return popup;
}
