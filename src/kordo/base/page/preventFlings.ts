import { browserChecks } from '../../../common/dom/browserChecks';

/**
 * For what follows the finger. Where only its style keeps it from scrolling, Chromium takes a tap within a second after
 * a flick for one that stops the scrolling, and no click comes.
 */
export function preventFlings(element: HTMLElement | null): () => void {
  const prevent = (event: Event) => event.preventDefault();
  // Apple's web views may drop a tap of which the first small movement is prevented.
  if (!browserChecks.isWebKit) element?.addEventListener('touchmove', prevent, { passive: false });
  return () => element?.removeEventListener('touchmove', prevent);
}
