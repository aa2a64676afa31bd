/** Takes what is typed while the code editor is still being fetched. */
export class WaitingField {
  private readonly field = document.createElement('textarea');
  private isComposing = false;

  constructor(container: HTMLElement) {
    this.field.className = 'code-waiting';
    this.field.addEventListener('compositionstart', () => {
      this.isComposing = true;
    });
    this.field.addEventListener('compositionend', () => {
      this.isComposing = false;
    });
    container.append(this.field);
    this.field.focus({ preventScroll: true });
  }

  get hasFocus(): boolean {
    return document.activeElement === this.field;
  }

  /** What was typed, once no input method is at work on it. */
  async take(): Promise<{ text: string; hadFocus: boolean }> {
    if (this.isComposing)
      await new Promise(resolve => this.field.addEventListener('compositionend', resolve, { once: true }));
    const hadFocus = this.hasFocus;
    const text = this.field.value;
    this.field.remove();
    return { text, hadFocus };
  }
}
