import { noteLives } from '../noteLives';

/** What the page does around a view's own setup: `stand` is for when the view has its tree. */
export function beginNote(isEditable = true): { stand: () => void } {
  const life = noteLives.begin();
  life.access.setByHost(isEditable);
  return { stand: () => life.stand() };
}
