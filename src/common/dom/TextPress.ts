import type { NoteLife } from '../note/NoteLife';

/** A second press within this time belongs to the first. */
const doublePress = 400;

/**
 * What moves the text waits for the end of a press on it: a word that is pressed twice would select another one, and so
 * would a hand that shakes.
 */
export class TextPress {
  private until = 0;

  constructor(life: NoteLife, text: HTMLElement) {
    const onRelease = () => {
      this.until = Date.now() + doublePress;
    };
    const onPress = () => {
      this.until = Number.POSITIVE_INFINITY;
      // A Mac's context menu keeps the release to itself.
      for (const type of ['pointerup', 'pointercancel', 'contextmenu'])
        window.addEventListener(type, onRelease, { once: true, capture: true });
    };
    life.listen(text, 'pointerdown', onPress, true);
  }

  get lasts(): boolean {
    return Date.now() < this.until;
  }
}
