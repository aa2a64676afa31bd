import { setMetadata } from '../base/styles/metadata';

export const threadAttribute = 'data-vq-comment';

/** What stands around commented text while a note is edited. */
export function createMarker(threadId: string): HTMLElement {
  const marker = document.createElement('vq-comment');
  setMetadata(marker, threadAttribute, threadId);
  return marker;
}
