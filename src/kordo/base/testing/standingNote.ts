import { noteLives } from '../editor/noteLives';

/** As after a setup: the note stands, and a person may write in it. */
export function standingNote(): void {
  const life = noteLives.begin();
  life.access.setByHost(true);
  life.stand();
}
