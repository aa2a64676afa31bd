import type { MindMapNode } from '../../base/tree/treeRecord';
import { appendHtml } from '../../outline/tree/appendHtml';
import { markupOf } from '../../outline/tree/nodeText';
import { cutText, lettersOf, type Text } from './cutText';

/** Several texts as one. */
export const inOne = (texts: Text[]): Text => ({
  name: texts.map(({ name }) => name).join(''),
  html:
    texts.length > 1
      ? texts.map(text => markupOf({ id: '', ...text }, false)).reduce(appendHtml)
      : texts[0].html,
});

const isWithinEmoji = (text: string, at: number) => /^[\udc00-\udfff]/.test(text.slice(at));

/** How many letters two texts begin with, and end with behind those. */
export function sharedEnds(one: string, other: string): [start: number, end: number] {
  const most = Math.min(one.length, other.length);
  let start = 0;
  while (start < most && one[start] === other[start]) start++;
  if (isWithinEmoji(one, start) || isWithinEmoji(other, start)) start--;
  let end = 0;
  while (end < most - start && one.at(-1 - end) === other.at(-1 - end)) end++;
  return [start, end];
}

/** Puts words of their text, from one letter to another, into the user's at a letter. */
function insertWords(
  own: MindMapNode,
  at: number,
  their: MindMapNode,
  from: number,
  to: number,
): MindMapNode {
  const [upToEnd] = cutText(their, to);
  const [above, added] = cutText({ ...their, ...upToEnd }, from);
  const [first, last] = cutText(own, at);
  const hasSpace = !first.name || /\s$/.test(first.name) || /\S$/.test(above.name ?? '');
  return { ...own, ...inOne([first, ...(hasSpace ? [] : [{ name: ' ', html: '<p> </p>' }]), added, last]) };
}

/**
 * The user's text with the words that another has added to the same one meanwhile, behind those of the user where both
 * write in one place. What another has replaced gives way to the user's text.
 */
export function withAddedWords(own: MindMapNode, before: MindMapNode, their: MindMapNode): Text {
  const [is, was, other] = [own, before, their].map(({ name }) => lettersOf(name));
  const place = other.indexOf(was);
  if (place >= 0) {
    const behind = place + was.length;
    const text = behind < other.length ? insertWords(own, is.length, their, behind, other.length) : own;
    return place > 0 ? insertWords(text, 0, their, 0, place) : text;
  }
  const [start, end] = sharedEnds(other, was);
  // Who has added words in two places has left what stands between them.
  const between = was.slice(start, was.length - end);
  const first = other.slice(start, other.length - end).indexOf(between);
  const [ownStart, ownEnd] = sharedEnds(is, was);
  const hasOnlyAdded = ownStart + ownEnd >= was.length;
  if (first < 0 || !(hasOnlyAdded || is.includes(between))) return own;
  const insertAt = (text: MindMapNode, before: number, from: number, to: number) => {
    const behind = was.length - before;
    const seam = behind <= ownEnd ? is.length - behind : before <= ownStart ? before : is.length - ownEnd;
    return from < to ? insertWords(text, isWithinEmoji(is, seam) ? seam - 1 : seam, their, from, to) : text;
  };
  const last = start + first;
  const text = insertAt(own, was.length - end, last + between.length, other.length - end);
  return insertAt(text, start, start, last);
}
