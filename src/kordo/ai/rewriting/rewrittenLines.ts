import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { longestInOrder, type Pair } from '../../base/document/alignChildren';
import { blocksAround } from '../../base/document/findNodes';
import { hasRole, type NodeRole } from '../../base/schema/nodeRoles';
import { findSmartTable } from '../../base/tables/tableFinders';
import { endOfText, sourcesOf } from './assistantSays';
import { keepMarks } from './keepMarks';
import type { Range } from './meantText';
import { isPartOf } from './oldLinesOf';
import {
  answeredLines,
  aroundOf,
  hasBox,
  isDone,
  isItem,
  isTask,
  isWhole,
  type NewLine,
  type OldLine,
  selectedLines,
} from './selectedLines';

/** The words that take the place of others in a line. */
export interface Line extends Range {
  words: Fragment;
  /** What the line becomes. */
  heading?: Node;
  /** The answer has no such line. */
  isGone?: boolean;
}

/** A block that comes beside a line. */
export interface Added {
  pos: number;
  node: Node;
}

/** What an answer changes in the selected lines. */
export interface Edits {
  lines: readonly Line[];
  added: readonly Added[];
  /** Boxes that belong to other tasks now. */
  ticks: readonly { pos: number; checked: boolean }[];
}

const isLine = (node: Node) => hasRole(node, 'line');

const isWithin = ($line: ResolvedPos, role: NodeRole) =>
  blocksAround($line).some(node => hasRole(node, role));

/** Code that an answer has between fences ends with a line break. */
const withoutLastBreak = (code: Node): Node =>
  code.textContent.endsWith('\n') ? code.cut(0, code.content.size - 1) : code;

/** Chinese paragraphs begin with blanks, which many answers leave out. */
function withFirstBlanks({ start, line, $line }: OldLine, now: Node): Node {
  const [blanks] = /^\s+(?=\S)/.exec(line.firstChild!.text ?? '') ?? [];
  if (!blanks || start > $line.pos + 1 || /^\s/.test(now.textContent)) return now;
  return now.copy(Fragment.from(line.type.schema.text(blanks)).append(now.content));
}

/** Another line of its kind; none in a table, where its place would be a row. A task that was elsewhere takes its tick along. */
function lineLike(old: OldLine, now: Node, source?: OldLine): Node | undefined {
  const { line, $line } = old;
  const { content } = withFirstBlanks(old, now);
  const { p, todo } = $line.doc.type.schema.nodes;
  const checked = !!source && isDone(source);
  const words = hasBox(line) ? content.addToStart(todo.create({ checked })) : content;
  // Its comments and markers are about itself.
  const { indent, lineHeight, textAlign } = line.attrs;
  const like = p.create(line.type === p ? { indent, lineHeight, textAlign } : null, words);
  if (isWithin($line, 'cell')) return;
  return hasRole($line.parent, 'item') ? $line.parent.type.create({ checked: checked || null }, like) : like;
}

/** The place for a block above or below a line, inside of what may hold it. */
function beside(
  { start, end, $line }: OldLine,
  node: Node,
  side: 1 | -1,
  outOf: readonly NodeRole[],
): Added | undefined {
  const { doc } = $line;
  let $out = $line;
  const canHold = () => {
    const at = $out.index() + (side > 0 ? 1 : 0);
    return !hasRole($out.parent, ...outOf) && $out.parent.canReplaceWith(at, at, node.type);
  };
  while (!canHold()) {
    if (!$out.depth) return;
    $out = doc.resolve($out.before());
  }
  const pos = side > 0 ? $out.pos + $out.nodeAfter!.nodeSize : $out.pos;
  // Other text there would have to be parted from this line.
  const [first, last] = side > 0 ? [end, pos] : [pos, start];
  return doc.textBetween(first, last).trim() ? undefined : { pos, node };
}

/** The place for what the assistant says, where other items or the rest of the line come below. */
function rightBelow({ line, $line }: OldLine, node: Node): Added | undefined {
  const at = $line.index() + 1;
  return $line.parent.canReplaceWith(at, at, node.type)
    ? { pos: $line.pos + line.nodeSize, node }
    : undefined;
}

/** A block that an answer has by itself goes on in no list beside it, nor in a quote that it has read as such. */
const outside = ({ around }: NewLine): NodeRole[] =>
  around.includes('blockquote') ? ['item', 'list', 'cell', 'box'] : ['item', 'list', 'cell'];

const isEmptyLine = (node?: Node | null) => !!node && isLine(node) && !node.childCount;

/** Whether the line above a place is a paragraph that empty lines part from others. */
function isBelowParted($pos: ResolvedPos): boolean {
  const around = [$pos.parent.maybeChild($pos.index() - 2), $pos.nodeAfter].filter(node => !!node);
  return around.length > 0 && around.every(isEmptyLine);
}

/** A block that comes on top, with an empty line below it where the paragraphs there have these. */
export function onTop(doc: Node, top: Added): Added[] {
  const $pos = doc.resolve(top.pos);
  const { p } = doc.type.schema.nodes;
  const isParted = top.node.type === p && isEmptyLine($pos.parent.maybeChild($pos.index() + 1));
  return isParted ? [top, { pos: top.pos, node: p.create() }] : [top];
}

const becomesHeading = (old: OldLine | undefined, { line }: NewLine) =>
  line.type.name === 'h' && old?.line.type !== line.type;

const isAll = <T>(all: (T | undefined)[]): all is T[] => !all.includes(undefined);

const arePlain = (lines: readonly NewLine[]) => lines.every(({ around }) => !around);

/** Which lines stand for which old ones, where each can be of its old one's kind. */
function pairLines(
  olds: readonly OldLine[],
  news: readonly NewLine[],
  sources: readonly (number | undefined)[],
): Pair[] {
  const isPlain = arePlain(news);
  const isFlat = news.every(({ around }) => !/[uo]l.*[uo]l/.test(around));
  const canPair = ([i, j]: Pair) => {
    const [old, now] = [olds[i], news[j]];
    const { line, $line } = old;
    if (now.line === line) return true;
    const path = isFlat ? aroundOf(old).replace(/( [uo]l)+(?= [uo]l li)/, '') : aroundOf(old);
    // A line of a quote may come as a plain one, and inner items as others.
    const isSame = isPlain || [path, path.replace(' blockquote', '')].includes(now.around);
    // Without an empty line between, what stands below a list comes in its last item.
    const isBelowList = now.isBelow && !path;
    const canChange = () =>
      isWhole(old) &&
      !hasBox(line) &&
      $line.parent.canReplaceWith($line.index(), $line.index() + 1, now.line.type);
    const isAlike = line.type.spec.role === now.line.type.spec.role;
    return (isSame || isBelowList) && isAlike && (!becomesHeading(old, now) || canChange());
  };
  const most = Math.max(olds.length, news.length);
  const places = [...news.keys()].filter(j => !news[j].line.isLeaf);
  const inTurn = olds.slice(0, places.length).map((_, i): Pair => [i, places[i]]);
  const repeated = sources.flatMap((old, now): Pair[] => (old === undefined ? [] : [[old, now]]));
  // Other items are items, too, be they more or fewer.
  const areItems = olds.length > 1 && olds.every(old => isItem(old) && aroundOf(old) === aroundOf(olds[0]));
  const ways = [
    // With a line more and another one less there are as many, too.
    olds.length === places.length && places.every(j => sources[j] !== undefined) ? inTurn : [],
    longestInOrder(repeated).filter((_, __, all) => 2 * all.length >= most),
    areItems ? inTurn : [],
  ];
  return ways.find(pairs => pairs.length && pairs.every(canPair)) ?? [];
}

/** The answer's lines, and which old ones they stand for. */
interface Pairing {
  olds: readonly OldLine[];
  news: readonly NewLine[];
  /** With the formats of the words that stay. */
  marked: readonly Node[];
  /** For each new line the place of the old one that it repeats. */
  sources: readonly (number | undefined)[];
  /** The old line that a new one takes the place of. */
  oldOf: ReadonlyMap<number, OldLine>;
}

/** What becomes of an old line. Nothing can be said of one that can't go. */
function editsOf(old: OldLine, now: number | undefined, all: Pairing, from: number): (Line | undefined)[] {
  const { start, end, line, $line } = old;
  if (now !== undefined) {
    const heading = becomesHeading(old, all.news[now]) ? all.news[now].line : undefined;
    return [{ start, end, words: all.marked[now].content, heading }];
  }
  if (!isWhole(old) || !isLine(line) || hasRole($line.parent, 'cell')) return [undefined];
  const gone = { start: $line.pos + 1, end, words: Fragment.empty, isGone: true };
  // The empty line that parts it from the one above goes with it.
  const above = $line.pos - 1;
  const next = $line.parent.maybeChild($line.index() + 1);
  const isParted = above > from && isEmptyLine($line.nodeBefore) && (!next || isEmptyLine(next));
  return isParted ? [{ ...gone, start: above, end: above }, gone] : [gone];
}

/** Where a new line goes that stands for no old one: beside the next one, above or below, that does. */
function placeBeside(i: number, next: number, side: 1 | -1, all: Pairing): Added | undefined {
  const { news, marked, olds, sources, oldOf } = all;
  const old = oldOf.get(next);
  if (!old) return next in news ? placeBeside(i, next - side, side, all) : undefined;
  const { line, around } = news[i];
  const isText = isLine(line) && line.type.name !== 'h';
  const isAlike = isText && (arePlain(news) || (around !== '' && around === news[next].around));
  const node = isAlike ? lineLike(old, marked[i], olds[sources[i]!]) : around ? undefined : marked[i];
  return node && beside(old, node, side, isAlike ? [] : outside(news[next]));
}

/** Whether most words of a new line were a part of the next old one. */
function isOfOld(i: number, next: number, step: 1 | -1, { news, oldOf }: Pairing): boolean {
  let at = next;
  while (at in news && !oldOf.has(at)) at += step;
  const old = oldOf.get(at);
  return !!old && isPartOf(news[i].line.textContent, old.line.textContent);
}

/** The lines that the answer has more. Nothing can be said of one that has no place. */
function addedLines(all: Pairing, doc: Node): (Added | undefined)[] {
  const { p } = doc.type.schema.nodes;
  let isOfNext = false;
  let lowest = 0;
  return all.news.flatMap(({ line }, i): (Added | undefined)[] => {
    if (all.oldOf.has(i)) {
      isOfNext = false;
      return [];
    }
    // What was a part of the next line isn't parted from that by a picture or an empty line.
    isOfNext ||= isOfOld(i, i + 1, 1, all) && !isOfOld(i, i - 1, -1, all);
    // What it adds above may stand below the list that this would go on in.
    const placeAt = (next: number, side: 1 | -1) => {
      const place = placeBeside(i, next, side, all);
      return place && place.pos >= lowest ? place : undefined;
    };
    const above = isOfNext ? placeAt(i + 1, -1) : undefined;
    const below = above ? undefined : placeAt(i - 1, 1);
    const place = above ?? below ?? placeAt(i + 1, -1);
    lowest = place?.pos ?? lowest;
    // The note may have that rule already.
    if (place && line.type.name === 'hr' && doc.nodeAt(place.pos)?.type === line.type) return [];
    if (place && !below) return onTop(doc, place);
    return place && isLine(line) && isBelowParted(doc.resolve(place.pos))
      ? [{ pos: place.pos, node: p.create() }, place]
      : [place];
  });
}

/** Boxes go along with the words of their tasks. */
function ticksOf(pairs: readonly Pair[], { olds, sources }: Pairing): Edits['ticks'] {
  return pairs.flatMap(([i, now]) => {
    const [old, source] = [olds[i], olds[sources[now]!]];
    const checked = !!source && isDone(source);
    if (!isTask(old) || isDone(old) === checked) return [];
    return { pos: hasBox(old.line) ? old.$line.pos + 1 : old.$line.before(), checked };
  });
}

/**
 * An answer that has most of the selected lines is about their words: they stay the headings, items, tasks, cells and
 * indented lines that they are, with all that stands between them. It only knows plain text, and may have guessed what they
 * are. Where it makes something else of one of them, it can't be told line by line, but for a heading.
 */
export function rewrittenLines(answer: readonly Node[], selection: Selection): Edits | undefined {
  const { doc } = selection.$from;
  const { p } = doc.type.schema.nodes;
  const olds = selectedLines(selection);
  const news = answeredLines(answer);
  // Of tasks it doesn't know which are done, but it may have been told that all are.
  const areDone = news.every(({ isDone }) => isDone);
  // Who has other lines come with boxes makes tasks of them.
  const areTasks = answer.every(({ type }) => type.name === 'todolist') && !olds.some(isTask);
  if (areDone || areTasks || olds.some(({ $line }) => findSmartTable($line))) return;
  const end = endOfText(answer, olds);
  if (end < answer.length) {
    const edits = rewrittenLines(answer.slice(0, end), selection);
    const old = olds.at(-1)!;
    const said = answer
      .slice(end)
      .map(node => beside(old, node, 1, ['item', 'list', 'cell', 'box']) ?? rightBelow(old, node));
    // What it adds to a list may stand below that item.
    if (edits && isAll(said) && edits.added.every(({ pos }) => pos <= said[0].pos))
      return { ...edits, added: [...edits.added, ...said] };
  }
  const sources = sourcesOf(olds, news);
  const pairs = pairLines(olds, news, sources);
  const last = answer.at(-1);
  const isRemark = last?.type === p && news.length === olds.length + 1 && !arePlain(news);
  if (isRemark && (!pairs.length || olds.every(isItem))) {
    // All but "Let me know if you need more." may be of their kinds, in other words or another language.
    const edits = rewrittenLines(answer.slice(0, -1), selection);
    const remark = edits && beside(olds.at(-1)!, last, 1, outside(news.at(-2)!));
    if (remark) return { ...edits, added: [...edits.added, remark] };
  }
  if (!pairs.length) return;
  const oldOf = new Map(pairs.map(([old, now]) => [now, olds[old]]));
  const newOf = new Map(pairs);

  const lines = news.map(({ line }, i) =>
    isLine(line) && !becomesHeading(oldOf.get(i), news[i])
      ? p.create(null, line.content)
      : withoutLastBreak(line),
  );
  const marked = keepMarks(lines, doc, selection.from, selection.to).map((line, i) => {
    const old = oldOf.get(i);
    return old && line.type === p ? withFirstBlanks(old, line) : line;
  });
  const all: Pairing = { olds, news, marked, sources, oldOf };
  const edits = olds.flatMap((old, i) => editsOf(old, newOf.get(i), all, selection.from));
  const added = addedLines(all, doc);
  return isAll(edits) && isAll(added) ? { lines: edits, added, ticks: ticksOf(pairs, all) } : undefined;
}
