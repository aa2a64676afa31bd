/** The code as plain text, as high as the editor that takes its place when the block comes on screen. */
export class PlainCode {
  readonly dom = document.createElement('div');
  private readonly numbers = document.createElement('div');
  private readonly text = document.createElement('pre');
  private shown?: string;

  constructor() {
    this.dom.className = 'code-plain';
    this.numbers.className = 'code-plain-numbers';
    this.numbers.setAttribute('aria-hidden', 'true');
    this.dom.append(this.numbers, this.text);
  }

  update(code: string, { lineWrap, showLine }: { lineWrap: boolean; showLine: boolean }): void {
    this.dom.classList.toggle('wraps', lineWrap);
    this.numbers.hidden = !showLine;
    if (code === this.shown) return;
    this.shown = code;
    const lines = code.split('\n').length;
    // A last line without text would get no height.
    this.text.textContent = /(?:^|\n)$/.test(code) ? `${code}\n` : code;
    this.numbers.textContent = Array.from({ length: lines }, (_, index) => index + 1).join('\n');
    this.dom.style.setProperty('--lines', String(lines));
  }

  /** In the way of the code editor: where an offset is in the page. */
  domAtPos(offset: number): { node: Node; offset: number } {
    return { node: this.text.firstChild ?? this.text, offset };
  }

  posAtDOM(): number {
    return 0;
  }
}
