import type { RangePoint } from '../range/rangePoints';
import { rewriteText } from './changeText';
import { isBlockNode, isBr, isTextNode, matches } from './nodeKinds';
import { closest, getNodeLeaves, getNodeLength, textsIn } from './walkNodes';

/** The nearest thing beside the mark in its line. */
function neighbour(mark: Node, step: 'previousSibling' | 'nextSibling'): Node | null {
  for (let at: Node | null = mark; at && !isBlockNode(at); at = at.parentNode)
    for (let next = at[step]; next; next = next[step]) {
      if (isBlockNode(next)) return null;
      const leaves = next.firstChild ? getNodeLeaves(next) : [next];
      const shown = leaves.filter(leaf => (isTextNode(leaf) ? leaf.data : matches(leaf, 'img, br, embed')));
      const found = step === 'nextSibling' ? shown[0] : shown.at(-1);
      if (found) return isBr(found) ? null : found;
    }
  return null;
}

/** A blank shows only between two other things: elsewhere it has to be a no-break space, and only there. */
export function mendBlanks(seam: Node): void {
  const [before, after] = [neighbour(seam, 'previousSibling'), neighbour(seam, 'nextSibling')];
  const left = isTextNode(before) ? before.data : before && '\ufffc';
  const right = isTextNode(after) ? after.data : after && '\ufffc';
  const isApart = Boolean(left && right) && !(left!.endsWith(' ') && right!.startsWith(' '));
  if (isTextNode(before) && !after && before.data.endsWith(' '))
    before.replaceData(before.length - 1, 1, '\u00a0');
  else if (isTextNode(before) && /\S\u00a0$/.test(before.data) && /^\S/.test(right ?? ''))
    before.replaceData(before.length - 1, 1, ' ');
  if (isTextNode(after) && !isApart && after.data.startsWith(' ')) after.replaceData(0, 1, '\u00a0');
  else if (isTextNode(after) && /^\u00a0\S/.test(after.data) && /\S$/.test(left ?? ''))
    after.replaceData(0, 1, ' ');
}

/** The text that shows next to the point in its line, and the place of the letter there; or an object. */
function beside({ container, offset }: RangePoint, isForward: boolean): [node: Node, at: number] | null {
  if (isTextNode(container) && offset !== (isForward ? container.length : 0))
    return [container, isForward ? offset : offset - 1];
  const next = neighbour(container, isForward ? 'nextSibling' : 'previousSibling');
  return next && [next, isForward ? 0 : getNodeLength(next) - 1];
}

/** Makes the no-break blank before the place a plain one, if it stands between two words or objects. */
export function loosenBlank(place: RangePoint): void {
  const [text, at = 0] = beside(place, false) ?? [];
  if (!isTextNode(text) || text.data[at] !== '\u00a0') return;
  const isShown = (isForward: boolean) => {
    const [node, index = 0] = beside({ container: text, offset: at + Number(isForward) }, isForward) ?? [];
    return isTextNode(node) ? /[^\s\u200b]/.test(node.data[index]) : Boolean(node);
  };
  if (!isShown(false) || !isShown(true)) return;
  // In this order a caret behind it stays there.
  text.insertData(at, ' ');
  text.deleteData(at + 1, 1);
}

/** The same at both ends of a written text, and for the blank behind it. */
export function loosenAround(container: Text, start: number, end: number): void {
  for (const offset of [start, end]) loosenBlank({ container, offset });
  // A blank at an edge of its text becomes a no-break one also when the word before it changes.
  const [text, at = 0] = (end + 1 >= container.length && beside({ container, offset: end }, true)) || [];
  if (isTextNode(text)) loosenBlank({ container: text, offset: at + 1 });
}

/** In code, and in what was pasted from a code editor or a word processor, blanks and line feeds show as they are. */
export const showsBlanks = (element: Element): boolean =>
  /^(?:pre|break-spaces)/.test(getComputedStyle(element).whiteSpace);

/** For what leaves code: its blanks, tabs and line feeds show there, and would collapse elsewhere. */
export function keepLayout(code: Node): void {
  for (const text of textsIn(code))
    for (let at = text.data.lastIndexOf('\n'); at >= 0; at = text.data.lastIndexOf('\n')) {
      text.splitText(at + 1).before(document.createElement('br'));
      text.deleteData(at, 1);
    }
  for (const text of textsIn(code)) {
    const collapsing = neighbour(text, 'previousSibling') ? / (?= )/g : /^ | (?= )/g;
    rewriteText(text, text.data.replaceAll('\t', '    ').replace(collapsing, '\u00a0'));
  }
}

function hold(point: [node: Node, at: number] | null): void {
  const [node, at] = point ?? [];
  if (!isTextNode(node) || node.data[at!] !== ' ' || closest(node, '.vq-code')) return;
  // In this order a selection that begins or ends there stays where it is.
  node.insertData(at!, '\u00a0');
  node.deleteData(at! + 1, 1);
}

/**
 * Before the range is deleted, or its line broken there: a blank that would then stand at an edge of its line, or
 * behind another, has to be a no-break space, or the browser drops it.
 */
export function holdBlanks(range: AbstractRange, breaksLine = false): void {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const before = beside({ container: startContainer, offset: startOffset }, false);
  const after = beside({ container: endContainer, offset: endOffset }, true);
  const [text, at = 0] = before ?? [];
  if (breaksLine || !before || (isTextNode(text) && text.data[at] === ' ')) hold(after);
  if (breaksLine || !after) hold(before);
}
