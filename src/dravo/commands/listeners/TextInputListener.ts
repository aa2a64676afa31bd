import { BasePlugin } from '../../base/plugins/BasePlugin';

/** What a keyboard on glass writes where another would press a key. */
const separators: Record<string, string> = { insertParagraph: '\n', insertLineBreak: '\n' };

/** Lets the plugins see the keys of keyboards that only tell what they write. */
export class TextInputListener extends BasePlugin {
  /** The key was told by its name: all have seen it. */
  private isNamed = false;

  constructor() {
    super('dravo.listeners.TextInputListener');
  }

  override handleKeyDown({ key, keyCode }: KeyboardEvent): void {
    this.isNamed = key !== 'Unidentified' && key !== 'Process' && keyCode !== 229;
  }

  override handleBeforeInput(event: InputEvent): void {
    const isNamed = this.isNamed;
    this.isNamed = false;
    const character = separators[event.inputType] ?? (event.inputType === 'insertText' ? event.data : null);
    if (isNamed || !event.cancelable || (character !== ' ' && character !== '\n')) return;
    const isTaken =
      this.editor!.emitKeyboardEvent('keydown', character) ||
      this.editor!.emitKeyboardEvent('keypress', character);
    this.isNamed = false;
    if (isTaken) event.preventDefault();
  }

  /** The hits of an open search are those of the text as it is now. */
  override handleTextInput(): void {
    if (document.querySelector('vq-search')) setTimeout(() => this.editor?.execCommand('search'));
  }
}
