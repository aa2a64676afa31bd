/** Holds what floats over the note, and is no part of it. */
export function getContainer(): HTMLElement {
  const found = document.querySelector<HTMLElement>('vq-tools');
  if (found) return found;
  const container = document.createElement('vq-tools');
  container.id = 'vq-tools';
  return document.body.appendChild(container);
}
