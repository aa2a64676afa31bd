import type { Pausable } from '../../common/collab/WebsocketProvider';
import { canWrite, noteLives } from '../base/editor/noteLives';
import { editorStore, type StoreState } from '../base/store/editorStore';

/** Menus, sheets and pickers that change the place in the note for which they were opened. */
const hasOpenMenu = ({ convertMenu, mobileContainer, tablepopup }: StoreState): boolean =>
  convertMenu.show ||
  mobileContainer.menus.state === 'on' ||
  Object.values(tablepopup.popups).some(({ enabled }) => enabled);

interface ComposedWord {
  text: string;
  place: Node | null | undefined;
}

const caretNode = () => getSelection()?.focusNode;

const plain = (text = '') => text.replaceAll('\u00a0', ' ');

/** The browser keeps quiet when a word is gone from under its input method: undone, or deleted with its line. */
function stands({ text, place }: ComposedWord): boolean {
  if (!place?.isConnected) return false;
  let line = place instanceof Element ? place : place.parentElement;
  while (line && getComputedStyle(line).display.startsWith('inline')) line = line.parentElement;
  return plain(line?.textContent ?? '').includes(plain(text));
}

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
  let word: ComposedWord | undefined;
  const onComposition = ({ type, data }: CompositionEvent) => {
    isComposing = type !== 'compositionend';
    word = isComposing ? { text: data, place: caretNode() } : undefined;
    update();
  };
  const onInput = () => {
    if (word) word.place = caretNode();
  };
  const watch = setInterval(() => {
    if (!word || stands(word)) return;
    word = undefined;
    isComposing = false;
    update();
  }, 1000);
  // The browser doesn't tell that a word has ended once nobody may write.
  const stopHearing = noteLives.onAccess(() => {
    isComposing &&= canWrite();
    update();
  });
  const events = ['compositionstart', 'compositionupdate', 'compositionend'] as const;
  for (const event of events) note?.addEventListener(event, onComposition);
  note?.addEventListener('input', onInput);
  const unsubscribe = editorStore.subscribe(() => {
    isMenuOpen = hasOpenMenu(editorStore.getState());
    update();
  });
  update();
  return () => {
    for (const event of events) note?.removeEventListener(event, onComposition);
    note?.removeEventListener('input', onInput);
    clearInterval(watch);
    stopHearing();
    unsubscribe();
  };
}
