import { indentOf } from '../base/blocks/codeBlocks';
import { type TextChange, textDiff } from './textDiff';

/** A field would make one character of a line's two ends; offsets in it are places in the note. */
const asFieldText = (code: string) => code.replaceAll('\r', '\ufffc');

/** Stands in, unseen, for the code editor while that is being fetched: what is typed is in the note at once. */
export class WaitingField {
  private readonly field = document.createElement('textarea');
  private known = '';
  private isComposing = false;

  constructor(container: HTMLElement, code: string, onChange: (change: TextChange, caret: number) => void) {
    const { field } = this;
    field.className = 'code-waiting';
    this.show(code);
    field.addEventListener('compositionstart', () => {
      this.isComposing = true;
    });
    field.addEventListener('compositionend', () => {
      this.isComposing = false;
    });
    const tell = () => {
      const change = textDiff(this.known, field.value);
      this.known = field.value;
      if (change) onChange(change, field.selectionEnd);
    };
    // A paste by the host's command is told as a change.
    for (const type of ['input', 'change']) field.addEventListener(type, tell);
    // The browser would lead the writer out of the code, and the next letters would come nowhere.
    field.addEventListener('keydown', event => {
      if (event.key !== 'Tab' || this.isComposing) return;
      event.preventDefault();
      const { value, selectionStart: caret, selectionEnd } = field;
      // Selected lines are moved once the code editor is there. Here they would be replaced.
      if (event.shiftKey || caret !== selectionEnd) return;
      field.setRangeText(indentOf(value), caret, caret, 'end');
      tell();
    });
    container.append(field);
  }

  get hasFocus(): boolean {
    return document.activeElement === this.field;
  }

  focus(): void {
    this.field.focus({ preventScroll: true });
  }

  /** The code as the note has it. */
  show(code: string): void {
    if (asFieldText(code) === this.known) return;
    this.known = asFieldText(code);
    this.field.value = this.known;
  }

  select(anchor: number, head: number): void {
    if (!this.isComposing) this.field.setSelectionRange(Math.min(anchor, head), Math.max(anchor, head));
  }

  /** Where the writer is, once no input method is at work. */
  async leave(): Promise<{ anchor: number; head: number; hadFocus: boolean }> {
    const { field } = this;
    if (this.isComposing)
      await new Promise(resolve => field.addEventListener('compositionend', resolve, { once: true }));
    const place = { anchor: field.selectionStart, head: field.selectionEnd, hadFocus: this.hasFocus };
    field.remove();
    return place;
  }
}
