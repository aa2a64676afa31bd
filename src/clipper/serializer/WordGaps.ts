import { closest, computedStyleOf, contains, documentOf, isElement, nodeValue, outerNode } from '../page/dom';
import { isHeard } from './unseen';

/**
 * Prices, stars, labels and what parts a path stand by themselves, too. Marks belong to the words before them, and brackets to
 * what they hold. A colon between numbers is none of a label.
 */
const endsInWord = /(?:[\p{L}\p{M}\p{N}\p{S}%·•›»/.,;!?)]|\S:)$/u;
const beginsWithWord = /^(?:[\p{L}\p{N}\p{S}@#·•›»/(]|[-–−]\p{N})/u;

const runsLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/;

function placeOf(text: Node, start: number, end: number): DOMRect {
  const range = documentOf(text).createRange();
  range.setStart(text, start);
  range.setEnd(text, end);
  return range.getBoundingClientRect();
}

/**
 * Whether the page has put something around the one text that keeps the other out of its lines. What it has replaced
 * meanwhile has no looks, and goes on as a line.
 */
function hasOwnLines(text: Node, other: Node): boolean {
  for (let outer = outerNode(text); outer && !contains(outer, other); outer = outerNode(outer))
    if (isElement(outer) && !/^(?:|none|inline|contents|ruby.*)$/.test(computedStyleOf(outer).display))
      return true;
  return false;
}

/** Whether the page shows two texts apart that no blank parts, by a margin or in columns. */
function standApart(first: Node, second: Node): boolean {
  const outer = outerNode(second);
  if (!isElement(outer)) return false;
  const { whiteSpace, fontSize, letterSpacing, verticalAlign } = computedStyleOf(outer);
  const keepsBlanks = /^(?:pre|break-spaces)/.test(whiteSpace);
  if (keepsBlanks && closest(outer, 'pre, code')) return false;
  const text = nodeValue(first) ?? '';
  const around = outerNode(first);
  // These have a sign's place, not one of their own.
  if ([around, outer].some(each => isElement(each) && isHeard(each))) return true;
  // A large first letter belongs to its word.
  if (text.length === 1 && isElement(around) && computedStyleOf(around).cssFloat !== 'none') return false;
  const next = nodeValue(second) ?? '';
  // Where the writing turns, the next letter stands at the far end of its word.
  const turns = runsLeft.test(text.slice(-1)) !== runsLeft.test(next[0]);
  const lengthOf = (word: RegExp, of: string) => (turns ? (word.exec(of)?.[0].length ?? 1) : 1);
  const a = placeOf(first, text.length - lengthOf(/\S+$/, text), text.length);
  const b = placeOf(second, 0, lengthOf(/^\S+/, next));
  const isOneLine = Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > Math.min(a.height, b.height) / 2;
  if (!isOneLine) return !keepsBlanks && (hasOwnLines(first, second) || hasOwnLines(second, first));
  // Shops write a price's cents small, and no point before them. A power is small, too.
  const isCents = /\p{N}$/u.test(text) && /^\p{N}/u.test(next) && b.height < a.height * 0.8;
  if (isCents && !/^su[bp]/.test(verticalAlign) && !closest(outer, 'sub, sup')) return true;
  const least = Math.max(3, Number.parseFloat(fontSize) * 0.2) + (Number.parseFloat(letterSpacing) || 0);
  return Math.max(b.left - a.right, a.left - b.right) > least;
}

/**
 * Pages part words by style alone, as in `<b>Rooms</b><i>3</i>`, and a note has no such styles: there they
 * need a blank.
 */
export class WordGaps {
  #last?: Node;

  /** The blank that goes before a text. */
  before(text: Node): string {
    const last = this.#last;
    const value = nodeValue(text) ?? '';
    if (value) this.#last = endsInWord.test(value) ? text : undefined;
    return last && beginsWithWord.test(value) && standApart(last, text) ? ' ' : '';
  }

  /** Something else has been written between the texts. */
  forget(): void {
    this.#last = undefined;
  }
}
