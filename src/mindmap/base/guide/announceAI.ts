import { createGuideCard } from './guideCard';
import { aiAnnouncement } from './guideData';

const storageKey = 'aiPopover';

/** Tells a user once, beside the AI button, that the AI is there. */
export function announceAI(place: Element | null | undefined): void {
  if (!place || localStorage.getItem(storageKey) === 'true') return;
  const card = createGuideCard(aiAnnouncement, 'directivityPopupContainer popupMac', () => {
    localStorage.setItem(storageKey, 'true');
    card.remove();
  });
  place.append(card);
}
