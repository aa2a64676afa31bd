import { fromInfo } from './rangePoints';

function textAround(field: Node, { startContainer, startOffset }: Range): [before: number, behind: number] {
  const before = document.createRange();
  before.selectNodeContents(field);
  const behind = before.cloneRange();
  before.setEnd(startContainer, startOffset);
  behind.setStart(startContainer, startOffset);
  return [String(before).length, String(behind).length];
}

function caretAt(field: Node, offset: number): Range | null {
  const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
  let left = offset;
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (left <= text.length) return fromInfo({ container: text, offset: left });
    left -= text.length;
  }
  return null;
}

/** A caret that outlives whatever is written on its other side: `before` or `behind` it the text stays. */
export function keepCaret(field: Node, caret: Range, side: 'before' | 'behind'): () => Range | null {
  const live = caret.cloneRange();
  const part = side === 'before' ? 0 : 1;
  const length = textAround(field, live)[part];
  return () => {
    // The browser moves it where it writes a blank anew, and a command where it parts a line.
    if (field.contains(live.startContainer) && textAround(field, live)[part] === length) return live;
    return caretAt(field, part ? String(field.textContent).length - length : length);
  };
}
