import type { Pausable } from '../../common/collab/WebsocketProvider';
import { hearOfGoneWord } from '../../common/dom/composedWord';
import { canWrite, noteLives } from '../base/editor/noteLives';
import { editorStore, type StoreState } from '../base/store/editorStore';

/** Menus, sheets and pickers that change the place in the note for which they were opened. */
const hasOpenMenu = ({ convertMenu, mobileContainer, tablepopup }: StoreState): boolean =>
  convertMenu.show ||
  mobileContainer.menus.state === 'on' ||
  Object.values(tablepopup.popups).some(({ enabled }) => enabled);

/**
 * Pauses traffic while an input method composes, and while a menu is open that belongs to a place in the
 * note: what others write meanwhile would move the place. Returns what ends this.
 */
export function installSuspension(traffic: Pausable): () => void {
  const note = document.querySelector<HTMLElement>('vq-note');
  let isComposing = false;
  let isMenuOpen = hasOpenMenu(editorStore.getState());
  let isPaused = false;
  const update = () => {
    const pauses = isComposing || isMenuOpen;
    if (pauses === isPaused) return;
    isPaused = pauses;
    if (pauses) traffic.suspend();
    else traffic.resume();
  };
  const onComposition = ({ type }: Event) => {
    isComposing = type !== 'compositionend';
    update();
  };
  const stopWatching =
    note &&
    hearOfGoneWord(note, () => {
      isComposing = false;
      update();
    });
  // The browser doesn't tell that a word has ended once nobody may write.
  const stopHearing = noteLives.onAccess(() => {
    isComposing &&= canWrite();
    update();
  });
  const events = ['compositionstart', 'compositionupdate', 'compositionend'] as const;
  for (const event of events) note?.addEventListener(event, onComposition);
  const unsubscribe = editorStore.subscribe(() => {
    isMenuOpen = hasOpenMenu(editorStore.getState());
    update();
  });
  update();
  return () => {
    for (const event of events) note?.removeEventListener(event, onComposition);
    stopWatching?.();
    stopHearing();
    unsubscribe();
  };
}
