import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';

const wordCharacter = /[\p{L}\p{N}_']/u;

/** Ends an undo step with each word, and keeps the keyboard from correcting again what was undone. */
export class AutoCorrectListener extends BasePlugin {
  private isInWord = false;
  private correctsWords = true;

  constructor() {
    super('dravo.listeners.AutoCorrectListener');
  }

  override handleKeyPress({ key }: KeyboardEvent): void {
    if (key.length === 1 && wordCharacter.test(key)) {
      this.isInWord = true;
      this.switchCorrection(true);
    } else if (this.isInWord) {
      this.editor!.undoRedo?.updateCurrentState_();
      this.isInWord = false;
    }
  }

  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (command === 'undo') this.switchCorrection(false);
  }

  private switchCorrection(on: boolean): void {
    if (on === this.correctsWords) return;
    this.correctsWords = on;
    this.editor!.field.setAttribute('autocorrect', on ? 'on' : 'off');
    this.editor!.field.setAttribute('spellcheck', String(on));
  }
}
