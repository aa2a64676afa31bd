/*
 * Places a guide card beside the anchor and keeps it there when the window is resized. Confirming
 * stores a mark that stops later cards, while the returned function takes the card away without
 * storing it, so it can come back.
 */
import type { NoteLife } from '../../../common/note/NoteLife';
import { localStore } from '../../../common/storage/localStore';
import { element } from '../ui/element';
import { createGuideCard } from './guideCard';
import { aiAnnouncement } from './guideData';

const storageKey = 'aiPopover';

/** Tells a user once, beside the AI button, that the AI is there. Answers with how to take it away. */
export function announceAI(anchor: Element | null, life: NoteLife): () => void {
  // Made before the checks below, so modalRoot exists even when no card is shown.
  const root =
    document.getElementById('modalRoot') ?? document.body.appendChild(element('div', { id: 'modalRoot' }));
  if (!anchor || localStore.getItem(storageKey) === 'true') return () => {};
  const card = createGuideCard(aiAnnouncement, 'aiPopover', () => {
    localStore.setItem(storageKey, 'true');
    close();
  });
  const place = () => {
    // An anchor with top 100, height 30 and right 200 puts the card at top 50px, left 220px.
    const { top, right, height } = anchor.getBoundingClientRect();
    Object.assign(card.style, { top: `${top - height - 20}px`, left: `${right + 20}px` });
  };
  const stopFollowing = life.listen(window, 'resize', place);
  const close = () => {
    stopFollowing();
    card.remove();
  };
  place();
  root.append(card);
  return close;
}
