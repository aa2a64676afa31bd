import { isBlockNode } from '../dom/nodeKinds';
import { windowRect } from '../dom/zoom';

/** The first line that reaches below the window's top. Its block is found without a look at each one before it. */
function firstShown(parent: Element): Element | null {
  const blocks = parent.children;
  let [from, to] = [0, blocks.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (windowRect(blocks[middle]).bottom > 0) to = middle;
    else from = middle + 1;
  }
  const found = blocks[from];
  if (!found) return null;
  // The rows of a table stand behind its columns.
  const lines = found instanceof HTMLTableElement ? found.tBodies[0] : found;
  return (isBlockNode(lines?.firstElementChild) && firstShown(lines)) || found;
}

/** What somebody reads stays where it is while all lines change their height. */
export class ReadingPlace {
  private line: Element | null = null;
  private top = 0;
  /** How much of the line the window's top hides. */
  private hidden = 0;

  constructor(private readonly field: HTMLElement) {}

  /** Of what one has just pressed, if that is in sight, or else of the first line. */
  note(pressed?: Element | null): void {
    const box = pressed && windowRect(pressed);
    const isShown = box && box.bottom > 0 && box.top < window.innerHeight;
    this.line = isShown ? pressed : window.scrollY > 0 ? firstShown(this.field) : null;
    if (!this.line) return;
    const { top, height } = windowRect(this.line);
    this.top = Math.max(top, 0);
    this.hidden = height > 0 ? Math.max(-top, 0) / height : 0;
  }

  restore(): void {
    if (!this.line?.isConnected) return;
    const { top, height } = windowRect(this.line);
    window.scrollBy(0, top + this.hidden * height - this.top);
  }
}
