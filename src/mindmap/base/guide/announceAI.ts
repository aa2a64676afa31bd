import { localStore } from '../../../common/storage/localStore';
import { createGuideCard } from './guideCard';
import { aiAnnouncement } from './guideData';

const storageKey = 'aiPopover';

/** Tells a user once, beside the AI button, that the AI is there. */
export function announceAI(place: Element | null | undefined): void {
  if (!place || localStore.getItem(storageKey) === 'true') return;
  const card = createGuideCard(aiAnnouncement, 'directivityPopupContainer popupMac', () => {
    localStore.setItem(storageKey, 'true');
    card.remove();
  });
  place.append(card);
}
