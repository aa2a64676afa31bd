import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { longestInOrder, type Pair } from '../../base/document/alignChildren';
import { hasRole, type NodeRole } from '../../base/schema/nodeRoles';
import { findSmartTable } from '../../base/tables/tableFinders';
import { countLines, keepMarks } from './keepMarks';
import { unreadIn } from './keepUnread';
import type { Range } from './meantText';
import { isPartOf, oldLinesOf } from './oldLinesOf';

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

interface OldLine extends Range {
  line: Node;
  $line: ResolvedPos;
}

interface NewLine {
  line: Node;
  around: string;
  isDone: boolean;
  /** It stands in an item, below the line of that. */
  isBelow: boolean;
}

const isLine = (node: Node) => hasRole(node, 'line');

const isWithin = ($line: ResolvedPos, role: NodeRole) =>
  Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1)).some(node => hasRole(node, role));

export const hasBox = ({ firstChild }: Node): boolean => firstChild?.type.name === 'todo';

/** In an answer, a task is an item with bullets. */
const kindOf = (list?: Node | null) => (list?.type.name === 'todolist' ? 'ul' : (list?.type.name ?? ''));

/** The lines of which words are selected: the assistant has read these. */
function selectedLines({ $from, from, to }: Selection): OldLine[] {
  const { doc } = $from;
  const lines: OldLine[] = [];
  doc.nodesBetween(from, to, (line, pos) => {
    if (!line.isTextblock) return;
    const start = Math.max(from, pos + (hasBox(line) ? 2 : 1));
    const end = Math.min(to, pos + 1 + line.content.size);
    if (start < end && doc.textBetween(start, end, '', ' ').trim())
      lines.push({ start, end, line, $line: doc.resolve(pos) });
  });
  return lines;
}

/** What is around a line; a cell has its place in that, and the first row of an answer's table is always its head. */
const partOf = (node: Node, index: number): string =>
  hasRole(node, 'row', 'cell') ? ` ${node.type.name.replace('th', 'td')}${index}` : ` ${kindOf(node)}`;

function linesOf(answer: readonly Node[], around = '', isDone = false): NewLine[] {
  return answer.flatMap((node, i) => {
    if (node.isTextblock && !node.childCount) return [];
    const isBelow = i > 0 && around.endsWith(' li');
    if (node.isTextblock || node.isLeaf) return { line: node, around, isDone: isDone && !isBelow, isBelow };
    return linesOf(node.children, around + partOf(node, i), isDone || !!node.attrs.checked);
  });
}

/** The assistant knows nothing of callouts. */
const aroundOf = ({ line, $line }: OldLine) =>
  Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1))
    .map((node, i) => (node.type.name === 'callout' ? '' : partOf(node, $line.index(i))))
    .join('') + (hasBox(line) ? ' ul li' : '');

const texts = (lines: readonly { line: Node }[]) => lines.map(({ line }) => line.textContent);

/** Code that an answer has between fences ends with a line break. */
const withoutLastBreak = (code: Node): Node =>
  code.textContent.endsWith('\n') ? code.cut(0, code.content.size - 1) : code;

const isItem = ({ line, $line }: OldLine) => hasBox(line) || hasRole($line.parent, 'item');
const isTask = ({ line, $line }: OldLine) =>
  hasBox(line) || ($line.depth > 1 && $line.node(-1).type.name === 'todolist');
const isDone = ({ line, $line }: OldLine): boolean =>
  !!(hasBox(line) ? line.firstChild : $line.parent)?.attrs.checked;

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

/** The place for a block above or below a line, by itself or beside others of its kind. */
function beside(
  { start, end, $line }: OldLine,
  node: Node,
  isAlike: boolean,
  side: 1 | -1,
): Added | undefined {
  const { doc } = $line;
  let $out = $line;
  const canHold = () => {
    const at = $out.index() + (side > 0 ? 1 : 0);
    const isPlace = isAlike || !hasRole($out.parent, 'item', 'list', 'cell');
    return isPlace && $out.parent.canReplaceWith(at, at, node.type);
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

const isWhole = ({ start, end, line, $line }: OldLine) =>
  start <= $line.pos + (hasBox(line) ? 2 : 1) && end === $line.pos + line.nodeSize - 1;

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
  const inTurn = olds.slice(0, news.length).map((_, i): Pair => [i, i]);
  const repeated = sources.flatMap((old, now): Pair[] => (old === undefined ? [] : [[old, now]]));
  // Other items are items, too, be they more or fewer.
  const areItems = olds.length > 1 && olds.every(old => isItem(old) && aroundOf(old) === aroundOf(olds[0]));
  const ways = [
    // With a line more and another one less there are as many, too.
    olds.length === news.length && !sources.includes(undefined) ? inTurn : [],
    longestInOrder(repeated).filter((_, __, all) => 2 * all.length >= most),
    areItems ? inTurn : [],
  ];
  return ways.find(pairs => pairs.length && pairs.every(canPair)) ?? [];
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
  const news = linesOf(answer);
  // Of tasks it doesn't know which are done, but it may have been told that all are.
  const areDone = news.every(({ isDone }) => isDone);
  // Who has other lines come with boxes makes tasks of them.
  const areTasks = answer.every(({ type }) => type.name === 'todolist') && !olds.some(isTask);
  if (areDone || areTasks || olds.some(({ $line }) => findSmartTable($line))) return;
  const sources = oldLinesOf(texts(olds), texts(news));
  const pairs = pairLines(olds, news, sources);
  if (!pairs.length) {
    // All but "Let me know if you need more." may be of their kinds, in other words or another language.
    const last = answer.at(-1);
    if (last?.type !== p || news.length !== olds.length + 1 || arePlain(news)) return;
    const edits = rewrittenLines(answer.slice(0, -1), selection);
    const remark = edits && beside(olds.at(-1)!, last, false, 1);
    return remark && { ...edits, added: [...edits.added, remark] };
  }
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
  const edits = olds.flatMap((old, i): (Line | undefined)[] => {
    const { start, end, line, $line } = old;
    const now = newOf.get(i);
    if (now !== undefined) {
      const heading = becomesHeading(old, news[now]) ? news[now].line : undefined;
      return [{ start, end, words: marked[now].content, heading }];
    }
    if (!isWhole(old) || !isLine(line) || hasRole($line.parent, 'cell')) return [undefined];
    const gone = { start: $line.pos + 1, end, words: Fragment.empty, isGone: true };
    // The empty line that parts it from the one above goes with it.
    const above = $line.pos - 1;
    const next = $line.parent.maybeChild($line.index() + 1);
    const isParted = above > selection.from && isEmptyLine($line.nodeBefore) && (!next || isEmptyLine(next));
    return isParted ? [{ ...gone, start: above, end: above }, gone] : [gone];
  });
  const isOf = (i: number, next: number, step: 1 | -1): boolean => {
    const old = oldOf.get(next);
    if (!old) return next in news && isOf(i, next + step, step);
    return isPartOf(news[i].line.textContent, old.line.textContent);
  };
  let isOfNext = false;
  const added = news.flatMap(({ line, around }, i): (Added | undefined)[] => {
    if (oldOf.has(i)) {
      isOfNext = false;
      return [];
    }
    const placeAt = (next: number, side: 1 | -1): Added | undefined => {
      const old = oldOf.get(next);
      if (!old) return next in news ? placeAt(next - side, side) : undefined;
      const isText = isLine(line) && line.type.name !== 'h';
      const isAlike = isText && (arePlain(news) || (around !== '' && around === news[next].around));
      const node = isAlike ? lineLike(old, marked[i], olds[sources[i]!]) : around ? undefined : marked[i];
      return node && beside(old, node, isAlike, side);
    };
    // What was a part of the next line isn't parted from that by a picture or an empty line.
    isOfNext ||= isOf(i, i + 1, 1) && !isOf(i, i - 1, -1);
    const above = isOfNext ? placeAt(i + 1, -1) : undefined;
    const below = above ? undefined : placeAt(i - 1, 1);
    const place = above ?? below ?? placeAt(i + 1, -1);
    // The note may have that rule already.
    if (place && line.type.name === 'hr' && doc.nodeAt(place.pos)?.type === line.type) return [];
    if (place && !below) return onTop(doc, place);
    return place && isLine(line) && isBelowParted(doc.resolve(place.pos))
      ? [{ pos: place.pos, node: p.create() }, place]
      : [place];
  });
  const ticks = pairs.flatMap(([i, now]) => {
    const [old, source] = [olds[i], olds[sources[now]!]];
    const checked = !!source && isDone(source);
    if (!isTask(old) || isDone(old) === checked) return [];
    return { pos: hasBox(old.line) ? old.$line.pos + 1 : old.$line.before(), checked };
  });
  const isAll = <T>(all: (T | undefined)[]): all is T[] => !all.includes(undefined);
  return isAll(edits) && isAll(added) ? { lines: edits, added, ticks } : undefined;
}

/** In whatever groups an answer puts the tasks, which it may have read as bullets, they stay such and keep their ticks. */
export function withTasks(answer: readonly Node[], selection: Selection): readonly Node[] {
  const olds = selectedLines(selection);
  if (!olds.some(isTask)) return answer;
  const news = linesOf(answer);
  const sources = oldLinesOf(texts(olds), texts(news));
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

/** Pictures, files and the like stay between the lines that an answer has made anew, above the headings of these. */
export function withUnread(answer: readonly Node[], selection: Selection): readonly Node[] {
  const { $from, to } = selection;
  const unread = unreadIn($from.doc, selection, Fragment.from(answer));
  if (!unread.length || $from.sharedDepth(to)) return answer;
  const olds = selectedLines(selection);
  const news = answer.flatMap((node, at) => linesOf([node]).map(({ line }) => ({ line, at })));
  const sources = oldLinesOf(texts(olds), texts(news));
  const placeOf = (old: number) => news[sources.indexOf(old)]?.at ?? -1;
  const blocks: Node[][] = answer.map(() => []);
  $from.doc.forEach((node, pos) => {
    if (!unread.includes(node)) return;
    const above = olds.findLastIndex(({ end }) => end <= pos);
    const isTitle = ({ line }: { line: Node }) => line.type.name === 'h';
    const isBelowTitle = above >= 0 && isTitle(olds[above]);
    // Where it has other words for both lines beside them, their share of the titles or of the other lines tells.
    const like = olds.filter(old => isTitle(old) === isBelowTitle);
    const others = news.filter(now => isTitle(now) === isBelowTitle);
    const share = ((like.indexOf(olds[above]) + 1) / like.length) * others.length;
    const guess = others[Math.max(Math.floor(share), 1) - 1];
    let place = above < 0 ? 0 : Math.max(placeOf(above) + 1, placeOf(above + 1)) || (guess?.at ?? -1) + 1;
    while (!isBelowTitle && answer[place - 1]?.type.name === 'h') place--;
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
  const isMore = countLines(answer) === olds.length + 1 && (first.type.name === 'h' || isBold(first));
  const isSaid = first.type.name === 'p' && endsInColon(first) && !first.firstChild!.marks.length;
  const isNext = isSaid ? isTitle(next) : isPartOf(next.textContent, old.line.textContent);
  const isRepeated = isTitle(old.line) && !isNext;
  if (!(isMore || isSaid) || isRepeated || old.start > old.$line.pos + (hasBox(old.line) ? 2 : 1)) return;
  let $above = old.$line;
  // Nor is it in the first cell of a table that is selected with others.
  const isOutside = () => hasRole($above.parent, 'item', 'list', 'box') || selection.to > $above.end();
  while (!$above.parentOffset && isOutside()) $above = $above.doc.resolve($above.before());
  const canHold = $above.parent.canReplaceWith($above.index(), $above.index(), first.type);
  return canHold && !hasRole($above.parent, 'item') ? $above.pos : undefined;
}
