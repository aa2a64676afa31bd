import { isInputMethodKey } from '../../../common/dom/inputMethod';
import type { Untie } from '../../../common/note/NoteLife';

/** Escape closes what has been opened beside a text, and nothing else: who writes there goes on. */
export function closeByEscape(close: () => void): Untie {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isInputMethodKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
    close();
  };
  window.addEventListener('keydown', onKey, true);
  return () => window.removeEventListener('keydown', onKey, true);
}
