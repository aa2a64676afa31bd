import { rangeFromPoint } from '../base/geometry/domGeometry';

/** Of long code only the pieces on screen are laid out. */
const linesInPiece = 200;

/** Where pieces of so many lines start and end. */
function piecesOf(code: string): { from: number; to: number; lines: number }[] {
  const pieces = [];
  let from = 0;
  let lines = 1;
  for (let at = code.indexOf('\n'); at >= 0; at = code.indexOf('\n', at + 1)) {
    if (lines === linesInPiece) {
      pieces.push({ from, to: at + 1, lines });
      from = at + 1;
      lines = 0;
    }
    lines++;
  }
  pieces.push({ from, to: code.length, lines });
  return pieces;
}

/** The code as plain text, as high as the editor that takes its place when the block comes on screen. */
export class PlainCode {
  readonly dom = document.createElement('div');
  private shown?: string;

  constructor() {
    this.dom.className = 'code-plain';
  }

  update(code: string, { lineWrap, showLine }: { lineWrap: boolean; showLine: boolean }): void {
    this.dom.classList.toggle('wraps', lineWrap);
    this.dom.classList.toggle('numbered', showLine);
    if (code === this.shown) return;
    this.shown = code;
    let number = 1;
    const pieces = piecesOf(code).map(({ from, to, lines }) => {
      const piece = document.createElement('div');
      piece.className = 'code-plain-piece';
      piece.style.setProperty('--lines', String(lines));
      const text = document.createElement('pre');
      const part = code.slice(from, to);
      // A last line without text would get no height.
      text.textContent = to === code.length && /(?:^|\n)$/.test(part) ? `${part}\n` : part;
      const numbers = Array.from({ length: lines }, () => number++).join('\n');
      piece.append(text);
      piece.dataset.numbers = numbers;
      return piece;
    });
    this.dom.replaceChildren(...pieces);
  }

  /** In the way of the code editor: where an offset is in the page. */
  domAtPos(offset: number): { node: Node; offset: number } {
    let rest = offset;
    let text: Node = this.dom;
    for (const pre of this.dom.querySelectorAll('pre')) {
      text = pre.firstChild ?? pre;
      const { length } = pre.textContent ?? '';
      if (rest <= length) break;
      rest -= length;
    }
    return { node: text, offset: Math.min(rest, text.textContent?.length ?? 0) };
  }

  /** The offset under a point of the window; the code's end below it. */
  offsetAt(x: number, y: number): number {
    const { length } = this.shown ?? '';
    const range = rangeFromPoint(x, y);
    if (!range || !this.dom.contains(range.startContainer)) return length;
    const inText = range.startContainer instanceof Text ? range.startOffset : 0;
    return Math.min(this.posAtDOM(range.startContainer) + inText, length);
  }

  /** The offset at which a text of the page starts. */
  posAtDOM(node: Node): number {
    let pos = 0;
    for (const pre of this.dom.querySelectorAll('pre')) {
      if (pre.contains(node)) break;
      pos += pre.textContent?.length ?? 0;
    }
    return pos;
  }
}
