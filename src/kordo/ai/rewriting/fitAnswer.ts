import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { partsCells } from '../../base/document/deleteText';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { innermostList, isList } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { endOfText, opensAnswer, sourcesOf } from './assistantSays';
import { countLines } from './keepMarks';
import { unreadIn } from './keepUnread';
import { endsAbove, wholeBlocks } from './meantText';
import { isPartOf } from './oldLinesOf';
import {
  answeredLines,
  isDone,
  isTask,
  kindOf,
  type OldLine,
  selectedLines,
  startOfWords,
} from './selectedLines';

/** What an answer becomes in place of selected lines: the assistant knows nothing of their kinds. */

const isLine = (node: Node) => hasRole(node, 'line');

/** They part scenes, and markdown reads them as a rule. */
const areStars = ({ textContent }: Node) => /^\s*([*_-])(?:\s*\1){2,}\s*$/.test(textContent);

/** Code that an answer repeats stays as it is: read as plain text, it would come back as lines without their indent. So do stars. */
export function withCode(answer: readonly Node[], { $from, from, to }: Selection): readonly Node[] {
  const textOf = (nodes: readonly Node[]) =>
    nodes
      .flatMap(({ textContent }) => textContent.split('\n'))
      .map(line => line.replace(/\s+/g, ' ').trim())
      .filter(Boolean);
  let nodes = answer;
  $from.doc.nodesBetween(from, to, code => {
    const rule = isLine(code) && areStars(code) ? nodes.findIndex(({ type }) => type.name === 'hr') : -1;
    if (rule >= 0) nodes = nodes.map((node, i) => (i === rule ? code : node));
    if (!hasRole(code, 'code')) return !code.isTextblock;
    const text = textOf([code]);
    // It comes as a block of code, or as a line for each of its own.
    for (const size of text.length ? [1, text.length] : []) {
      const at = nodes.findIndex((_, i) => textOf(nodes.slice(i, i + size)).join('\n') === text.join('\n'));
      if (at < 0) continue;
      // As a block it has the indents that the assistant means.
      const said = nodes[at].textContent.trimEnd();
      const own =
        size === 1 && said.includes('\n') ? code.copy(Fragment.from(code.type.schema.text(said))) : code;
      nodes = [...nodes.slice(0, at), own, ...nodes.slice(at + size)];
      break;
    }
    return false;
  });
  return nodes;
}

/**
 * "1. Bees", "- Hi!" and "> Hi!" may be lines of the note's own, which come back as items with all that stands below them,
 * and as quotes.
 */
export function withMarkers(
  answer: readonly Node[],
  { $from, from, to }: Selection,
): readonly Node[] | undefined {
  const markers = new Map<string, string>();
  $from.doc.nodesBetween(from, to, node => {
    if (node.type.name === 'blockquote' || isList(node)) markers.set(node.type.name, '');
    const [marker, number, quote] =
      (isLine(node) && /^(?:(\d+)[.)]|[-*+]|(>))\s+/.exec(node.textContent)) || [];
    const name = number ? 'ol' : quote ? 'blockquote' : 'ul';
    if (marker && !markers.has(name)) markers.set(name, marker);
  });
  if (!answer.some(({ type }) => markers.get(type.name))) return;
  return answer.flatMap(list => {
    const marker = markers.get(list.type.name);
    if (!marker) return list;
    let number = Number(list.attrs.start) || 1;
    return list.children.flatMap(item => {
      const [line, ...others] = hasRole(item, 'item') ? item.children : [item];
      if (isList(item)) return item;
      const start = line.type.schema.text(marker.replace(/\d+/, String(number++)));
      return [line.copy(Fragment.from(start).append(line.content)), ...others];
    });
  });
}

/** The lines at both ends go on in those that are selected, and so do the items of a list in one of its kind. */
export function opened(nodes: readonly Node[], selection: Selection): Slice {
  const { $from, $to } = selection;
  const open = (node: Node, $side: ResolvedPos) =>
    (node.isTextblock && isLine(node)) || (isList(node) && node.type === innermostList($side)?.type);
  // The lines above and below a table aren't meant where the selection only comes to their edge.
  const isBelow = !$from.sameParent($to) && isAtEnd($from) && !isAtStart($from);
  const { content, openStart, openEnd } = Slice.maxOpen(Fragment.from(nodes));
  const [first] = nodes;
  const isOther = isLine(first) && isLine($from.parent) && first.type !== $from.parent.type;
  // What sums up a heading and the lines below it is none.
  const isSummary = isAtStart($from) && countLines(nodes) < countLines(selection.content().content.content);
  // Lines that stand for several items, or for a list and what is below that, would all go into the first item.
  const leavesList = isAtStart($from) && !!innermostList($from) && !$from.sameParent($to) && nodes.length > 1;
  // Nor does what stands for a table and the lines below it go into its first cell, or a title into the quote below that.
  const isAbove = partsCells($from, $to) || nodes.slice(1).some(({ type }) => type === $from.node(-1)?.type);
  const leaves = (isAbove && !!wholeBlocks(selection)) || (leavesList && isLine(first));
  const goesOn = !isBelow && !(isOther && isSummary) && !leaves && open(first, $from);
  return new Slice(
    content,
    goesOn ? openStart : 0,
    !endsAbove(selection) && open(nodes.at(-1)!, $to) ? openEnd : 0,
  );
}

/** In whatever groups an answer puts the tasks, which it may have read as bullets, they stay such and keep their ticks. */
export function withTasks(answer: readonly Node[], selection: Selection): readonly Node[] {
  const olds = selectedLines(selection);
  if (!olds.some(isTask)) return answer;
  const news = answeredLines(answer);
  const sources = sourcesOf(olds, news);
  const oldOf = ({ firstChild }: Node) =>
    olds[sources[news.findIndex(({ line }) => line === firstChild)] ?? -1];
  const take = (node: Node): Node[] => {
    if (!hasRole(node, 'list')) return [node];
    const { todolist } = node.type.schema.nodes;
    const typeOf = (old: OldLine) => (kindOf(node) === 'ul' && isTask(old) ? todolist : node.type);
    // New ones are like those beside them.
    const first = node.children.map(oldOf).find(old => old);
    let type = first ? typeOf(first) : node.type;
    const lists: Node[] = [];
    for (const child of node.children) {
      const old = oldOf(child);
      if (old) type = typeOf(old);
      const checked = type === todolist ? !!child.attrs.checked || (!!old && isDone(old)) : null;
      const blocks = hasRole(child, 'item')
        ? [child.type.create({ ...child.attrs, checked }, child.content)]
        : take(child);
      const last = lists.at(-1)?.type === type ? lists.pop()!.content : Fragment.empty;
      lists.push(type.create(node.attrs, last.append(Fragment.from(blocks))));
    }
    return lists;
  };
  return answer.flatMap(take);
}

const isHeading = ({ line }: { line: Node }) => line.type.name === 'h';

/** Pictures, files and the like stay between the lines that an answer has made anew, above the headings of these. */
export function withUnread(answer: readonly Node[], selection: Selection): readonly Node[] {
  const { $from, to } = selection;
  const unread = unreadIn($from.doc, selection, Fragment.from(answer));
  if (!unread.length || $from.sharedDepth(to)) return answer;
  const olds = selectedLines(selection);
  const news = answer.flatMap((node, at) => answeredLines([node]).map(line => ({ ...line, at })));
  const sources = sourcesOf(olds, news);
  const placeOf = (old: number) => news[sources.indexOf(old)]?.at ?? -1;
  const blocks: Node[][] = answer.map(() => []);
  $from.doc.forEach((node, pos) => {
    if (!unread.includes(node)) return;
    const above = olds.findLastIndex(({ end }) => end <= pos);
    const isBelowHeading = above >= 0 && isHeading(olds[above]);
    // Where it has other words for both lines beside them, their share of the titles or of the other lines tells.
    const like = olds.filter(old => isHeading(old) === isBelowHeading);
    const others = news.filter(now => isHeading(now) === isBelowHeading);
    const share = ((like.indexOf(olds[above]) + 1) / like.length) * others.length;
    const guess = others[Math.max(Math.floor(share), 1) - 1];
    let place = above < 0 ? 0 : Math.max(placeOf(above) + 1, placeOf(above + 1)) || (guess?.at ?? -1) + 1;
    while (!isBelowHeading && answer[place - 1]?.type.name === 'h') place--;
    if (place || above < 0) blocks[place]?.push(node);
  });
  return answer.flatMap((node, i) => [...blocks[i], node]);
}

const endsInColon = ({ textContent }: Node) => /[:：]\s*$/.test(textContent);
const isTitle = (line?: Node) => !!line && (line.type.name === 'h' || endsInColon(line));
const isBold = ({ children }: Node) =>
  children.every(({ marks }) => marks.some(({ type }) => type.name === 'bold'));

/**
 * Where an answer says "Here is the list:" first, or has a title more than the selected lines: that stands above these.
 * There is no place for it amid a line or a list.
 */
export function placeOfTitle(answer: readonly Node[], selection: Selection): number | undefined {
  const [first, next] = answer;
  const olds = selectedLines(selection);
  const [old] = olds;
  if (!next || !old || !isLine(first) || !first.childCount) return;
  const count = countLines(answer.slice(0, endOfText(answer, olds)));
  const [isFirst, isNext] = [first, next].map(node => isPartOf(node.textContent, old.line.textContent));
  const isMore = count === olds.length + 1 && (first.type.name === 'h' || isBold(first));
  const endsSo = first.type.name === 'p' && endsInColon(first) && !first.firstChild!.marks.length;
  // The lines may begin so themselves, and a letter with "Dear Ann:" in another language.
  const isOwn =
    isFirst ||
    (count <= olds.length && endsInColon(old.line)) ||
    (count === olds.length && !isTask(old) && !isTitle(next));
  const speaks = endsInColon(first) && opensAnswer(first) && !isOwn;
  const isSaid = speaks || (endsSo && (count !== olds.length || isNext));
  // In another language only their number tells.
  const hasOneMore = answeredLines(answer).filter(isHeading).length === olds.filter(isHeading).length + 1;
  const isOther = !isFirst && isTitle(next) && (isSaid || hasOneMore);
  const isRepeated = !speaks && (isFirst || isTitle(old.line) || isBold(old.line)) && !isNext && !isOther;
  const isAmidLine = old.start > startOfWords(old.line, old.$line.pos);
  if (!(isMore || isSaid) || isRepeated || (isAmidLine && !speaks)) return;
  let $above = old.$line;
  // Nor is it in the first cell of a table that is selected with others.
  const isOutside = () => hasRole($above.parent, 'item', 'list', 'box') || selection.to > $above.end();
  while (!$above.parentOffset && isOutside()) $above = $above.doc.resolve($above.before());
  const canHold = $above.parent.canReplaceWith($above.index(), $above.index(), first.type);
  if (canHold && !hasRole($above.parent, 'item')) return $above.pos;
  return speaks ? old.$line.pos : undefined;
}
