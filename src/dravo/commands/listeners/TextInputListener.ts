import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { isTextNode } from '../../base/dom/nodeKinds';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { refreshSearch } from '../search/refreshSearch';

type Separator = ' ' | '\n';

const separatorAtEnd = (text: string | null) => /[ \n]$/.exec(text ?? '')?.[0] as Separator | undefined;

/** What the input writes, where that is text or a new line. */
function writtenBy({ inputType, data }: InputEvent): string | null {
  if (inputType === 'insertParagraph' || inputType === 'insertLineBreak') return '\n';
  return inputType === 'insertText' ? data : null;
}

/**
 * Keyboards on glass press no keys: they only tell what they write, on Android often a word and what ends it
 * at once. This lets the plugins see the space and the line break as keys, since links and lists form on those.
 */
export class TextInputListener extends BasePlugin {
  /** The key was told by its name: all have seen it. */
  private isNamed = false;
  /** The browser is about to write a space that no plugin has seen. */
  private isSpaceComing = false;

  constructor() {
    super('dravo.listeners.TextInputListener');
  }

  private get writesWords(): boolean {
    return this.editor?.config.client === 'android';
  }

  override handleKeyDown({ key }: KeyboardEvent): void {
    this.isNamed = key !== 'Unidentified' && key !== 'Process';
  }

  override handleInputMethodKey(): void {
    this.isNamed = false;
  }

  override handleKeyUp(): void {
    this.isNamed = false;
  }

  override handleBeforeInput(event: InputEvent): void {
    const { isNamed } = this;
    this.isNamed = false;
    this.isSpaceComing = false;
    const text = writtenBy(event) ?? '';
    const separator = separatorAtEnd(text);
    if (isNamed || !separator) return;
    if (event.cancelable && text === separator) {
      const { startContainer, startOffset } = this.editor!.getRange() ?? {};
      const isTaken = this.press(separator);
      const now = this.editor!.getRange();
      const hasMoved = now?.startContainer !== startContainer || now?.startOffset !== startOffset;
      if (isTaken || hasMoved) event.preventDefault();
      // The browser would count the caret on from where it stood before a plugin changed the text.
      if (!isTaken && hasMoved) this.write(separator);
    } else if (this.writesWords && separator === ' ') this.isSpaceComing = true;
    else if (this.writesWords && event.cancelable) {
      event.preventDefault();
      runBrowserCommand('insertText', text.slice(0, -1));
      this.type(separator);
    }
  }

  override handleInput({ inputType }: InputEvent): void {
    if (!this.isSpaceComing || inputType !== 'insertText') return;
    this.isSpaceComing = false;
    this.typeAgain(' ');
  }

  /** Not before: a running composition breaks when its text is touched, and its spaces may not stay. */
  override handleCompositionEnd({ data }: CompositionEvent): void {
    const separator = separatorAtEnd(data);
    if (separator && this.writesWords) this.typeAgain(separator);
  }

  override handleTextInput(): void {
    refreshSearch(this.editor!);
  }

  /** Takes back the separator that stands before the caret, and types it as a key. */
  private typeAgain(separator: Separator): void {
    const caret = this.editor!.getRange();
    if (!caret?.collapsed) return;
    const { startContainer: text, startOffset: at } = caret;
    if (separator === '\n' && at === 0) runBrowserCommand('delete');
    else if (isTextNode(text) && /\s/.test(text.data[at - 1] ?? '')) text.deleteData(at - 1, 1);
    else return;
    this.type(separator);
  }

  private type(separator: Separator): void {
    if (!this.press(separator)) this.write(separator);
  }

  private write(separator: Separator): void {
    if (separator === ' ') runBrowserCommand('insertText', separator);
    else runBrowserCommand('insertParagraph');
    this.editor!.plugins.emitKeyboardEvent('keyup', separator);
  }

  /** True: a plugin has done what the key does. */
  private press(separator: Separator): boolean {
    const editor = this.editor!;
    const isTaken =
      editor.plugins.emitKeyboardEvent('keydown', separator) ||
      editor.plugins.emitKeyboardEvent('keypress', separator);
    this.isNamed = false;
    return isTaken;
  }
}
