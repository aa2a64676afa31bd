import type { MouseEvent } from 'react';
import { page } from '../bridge/MediaPageBridge';

/** Who listens and writes goes on in the note: what is pressed at the recording takes no keys from it. */
export function leaveKeys(event: MouseEvent<HTMLElement>): void {
  if (!(document.activeElement instanceof HTMLIFrameElement)) return;
  const { currentTarget: pressed } = event;
  if (pressed instanceof HTMLButtonElement) event.preventDefault();
  else {
    const end = pressed instanceof HTMLSelectElement ? 'change' : 'mouseup';
    document.addEventListener(end, () => page.VQ?.execCommand?.('focus'), { once: true });
  }
}
