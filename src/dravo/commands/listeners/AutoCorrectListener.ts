/*
 * Typing a word character sets a flag and turns correction on; the first other key after it
 * updates the undo state and clears the flag, so a second blank does nothing. An undo turns
 * correction off on the field until a word character, the end of a composition or unregistering
 * brings it back.
 */
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { WORD_CHARACTERS } from '../../base/text/wordCharacters';

const wordCharacter = new RegExp(`[${WORD_CHARACTERS}_']`, 'u');

/** Ends an undo step with each word, and keeps the keyboard from correcting again what was undone. */
export class AutoCorrectListener extends BasePlugin {
  private isInWord = false;

  constructor() {
    super('dravo.listeners.AutoCorrectListener');
  }

  override handleKeyPress({ key }: KeyboardEvent): void {
    // Named keys such as Enter are longer than one character; without the length check their
    // letters would match.
    if (key.length === 1 && wordCharacter.test(key)) {
      this.isInWord = true;
      this.switchCorrection(true);
    } else if (this.isInWord) {
      this.editor!.undoRedo?.updateCurrentState_();
      this.isInWord = false;
    }
  }

  /** Keyboards on glass press no keys. */
  override handleCompositionEnd(): void {
    this.switchCorrection(true);
  }

  override unregisterFieldObject(): void {
    this.switchCorrection(true);
    super.unregisterFieldObject();
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (command === 'undo') this.switchCorrection(false);
  }

  private switchCorrection(on: boolean): void {
    const { field } = this.editor!;
    // A missing attribute counts as on, so a field without spellcheck is left untouched until an
    // undo.
    if (on === (field.getAttribute('spellcheck') !== 'false')) return;
    field.setAttribute('autocorrect', on ? 'on' : 'off');
    field.setAttribute('spellcheck', String(on));
  }
}
