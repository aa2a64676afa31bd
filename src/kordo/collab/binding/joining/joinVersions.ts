import { Fragment, type Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import { deepEqual } from '../../../../common/data/deepEqual';
import { bestInOrder, type Pair } from '../../../base/document/alignChildren';
import { hasRole } from '../../../base/schema/nodeRoles';
import { typeInfoOf } from '../../../base/tables/cellTypeInfo';
import { readHeadInfos } from '../../../base/tables/headInfos';
import {
  addedTo,
  goneFrom,
  hasLocked,
  joinedAttrs,
  joinedLine,
  lineInCell,
  loseTheSame,
  type Older,
  withMarks,
} from './joinLines';
import { formOf } from './plainBlocks';

export interface Joined {
  blocks: Node[];
  /** What takes the place of blocks that were kept. */
  changes: Map<Node, Node>;
  /** Lines that went, and those that hold their words. */
  twins: Map<Node, Node>;
  /** Whether the two have anything in common. */
  isRelated: boolean;
}

const withParts = (kept: Node, attrs: Node['attrs'], parts: readonly Node[]): Node => {
  const content = Fragment.from(parts);
  return kept.content.eq(content) && deepEqual(kept.attrs, attrs)
    ? kept
    : kept.type.create(attrs, content, kept.marks);
};

const isBlank = ({ childCount, firstChild }: Node) =>
  childCount === 1 && !!firstChild?.isTextblock && !firstChild.childCount;

interface JoinedCell {
  cell: Node;
  /** Whether the two tell that their tables are the same one: more than 0 if so, less if they contradict that. */
  likeness: number;
}

/** What two have made of one cell. Of two values of a smart table's cell only one can stand there. */
function joinedCell(kept: Node, other: Node, twins: Joined['twins'], older: Older): JoinedCell | undefined {
  const { isOutdated, setSince } = older;
  const attrs = joinedAttrs(kept, other, older);
  const made = (parts: readonly Node[], likeness: number, own = attrs) => ({
    cell: withParts(kept, own, parts),
    likeness,
  });
  const isKnown = !!(setSince?.(kept) ?? setSince?.(other));
  const values = [kept, other].map(({ attrs }) => attrs.cellValue).filter(Boolean);
  if (!isKnown && values.length > 1 && !deepEqual(values[0], values[1])) return;
  const isSame = !!kept.textContent && kept.textContent === other.textContent;
  const lines = [kept, other].flatMap(({ childCount, firstChild }) =>
    childCount === 1 && hasRole(firstChild, 'line') ? firstChild! : [],
  );
  const isOld = [kept, other, ...lines].some(isOutdated);
  const line = lines.length > 1 && lineInCell(lines[0], lines[1], older);
  const isNew = !isKnown && isBlank(kept);
  const own = isNew ? { ...other.attrs, blockId: kept.attrs.blockId } : attrs;
  if (line) {
    twins.set(lines[1], lines[0]);
    return made([line], Number(isSame || !(isOld || isNew || (!isKnown && isBlank(other)))), own);
  }
  if (isBlank(other)) return made(kept.children, 0);
  if (isBlank(kept)) return made(other.children, 0, own);
  const inner = joinBlocks(kept.children, other.children, older, [kept, other]);
  const parts = inner.blocks;
  const isLocked = hasLocked([kept], [other]) || hasLocked([other], [kept]);
  const isOneValue = typeInfoOf(kept).type !== 'text';
  if (isOneValue && parts.length > Math.max(kept.childCount, other.childCount)) return;
  if (!kept.type.validContent(Fragment.from(parts))) return;
  for (const pair of inner.twins) twins.set(...pair);
  return made(parts, inner.isRelated || isLocked ? 1 : isOld ? 0 : -1);
}

const isSameGrid = (one: Node, other: Node): boolean =>
  one.childCount === other.childCount &&
  one.children.every((row, i) => {
    const cells = other.child(i).children;
    return (
      row.childCount === cells.length &&
      row.children.every(({ attrs }, at) =>
        ['colspan', 'rowspan'].every(name => attrs[name] === cells[at].attrs[name]),
      )
    );
  });

const titlesOf = ({ attrs }: Node) => readHeadInfos(attrs.headInfos).map(({ text }) => text);

interface JoinedRow {
  row: Node;
  likeness: number;
}

function joinedRow(kept: Node, other: Node, twins: Joined['twins'], older: Older): JoinedRow | undefined {
  const cells: Node[] = [];
  let likeness = 0;
  for (const [at, cell] of kept.children.entries()) {
    const joined = joinedCell(cell, other.child(at), twins, older);
    if (!joined) return;
    cells.push(joined.cell);
    likeness += joined.likeness;
  }
  return { row: withParts(kept, joinedAttrs(kept, other, older), cells), likeness };
}

const textsIn = ({ children }: Node) => children.map(({ textContent }) => textContent).join('\0');
const spansIn = ({ children }: Node) => children.map(({ attrs }) => attrs.colspan).join();

/** Which rows of two tables are the same ones, though others have come or gone. */
function rowPairs(kept: Node, other: Node, older: Older): Pair[] {
  const { height, width } = TableMap.get(kept);
  const isEven = [kept, other].every(
    table =>
      TableMap.get(table).width === width &&
      table.children.every(({ children }) => children.every(({ attrs }) => attrs.rowspan === 1)),
  );
  if (!isEven) return [];
  // Of the older table one knows which rows are new.
  const isNew = (table: Node, row: Node) => !!older.setSince?.(table) && !older.setSince(row);
  return bestInOrder([...Array(height).keys()], [...Array(other.childCount).keys()], (i, j) => {
    const [one, another] = [kept.child(i), other.child(j)];
    if (spansIn(one) !== spansIn(another) || isNew(kept, one) || isNew(other, another)) return 0;
    if (textsIn(one) === textsIn(another)) return width + (one.textContent ? 1 : 0);
    return joinedRow(one, another, new Map(), older)?.likeness ?? 0;
  });
}

/** Tables are joined cell by cell, and stay apart if too little tells that they are the same one. */
function joinedTable(kept: Node, other: Node, twins: Joined['twins'], older: Older): Node | undefined {
  const { isOutdated, setSince } = older;
  const set = setSince?.(other) ?? setSince?.(kept);
  if ((!set || set.includes('headInfos')) && !deepEqual(titlesOf(kept), titlesOf(other))) return;
  const joinPairs = (pairs: readonly Pair[], isInPlace: boolean): Node | undefined => {
    const lines: Joined['twins'] = new Map();
    const rows: Node[] = [];
    let likeness = 0;
    let [next, nextOther] = [0, 0];
    for (const [i, j] of [...pairs, [kept.childCount, other.childCount]]) {
      const added = [kept.children.slice(next, i), other.children.slice(nextOther, j)];
      rows.push(...added.flat().filter(row => !isOutdated(row)));
      if (!set) likeness -= Math.min(...added.map(({ length }) => length)) * kept.child(0).childCount;
      [next, nextOther] = [i + 1, j + 1];
      if (i === kept.childCount) break;
      const row = joinedRow(kept.child(i), other.child(j), lines, older);
      if (!row || (isInPlace && row.likeness < 0)) return;
      rows.push(row.row);
      likeness += row.likeness;
    }
    if (likeness <= 0) return;
    if (isOutdated(kept)) return other;
    if (isOutdated(other)) return kept;
    const table = withParts(kept, joinedAttrs(kept, other, older), rows);
    if (!hasLock && loseTheSame([kept, other], table)) return;
    for (const pair of lines) twins.set(...pair);
    return table;
  };
  const hasLock = hasLocked([kept], [other]) || hasLocked([other], [kept]);
  const inPlace = kept.children.map((_, i): Pair => [i, i]);
  return (
    (isSameGrid(kept, other) && joinPairs(inPlace, true)) || joinPairs(rowPairs(kept, other, older), false)
  );
}

/** The cells of a table by rows and columns; one that spans several stands in each of them. */
function gridOf(table: Node): (Node | undefined)[][] {
  const { map, width, height } = TableMap.get(table);
  return Array.from({ length: height }, (_, row) =>
    map.slice(row * width, (row + 1) * width).map(at => (at && table.nodeAt(at)) || undefined),
  );
}

/** Which cells of two tables are the same ones, though rows or columns have come or gone. */
function cellPairs(one: Node, other: Node): [Node, Node][] {
  const grids = [one, other].map(gridOf);
  const [rows, columns] = [grids.map(grid => [...grid.keys()]), grids.map(([row]) => [...row.keys()])];
  let isRelated = false;
  const likeness = (a?: Node, b?: Node) => {
    if (!a || !b) return 0;
    if (a.textContent && a.textContent === b.textContent) {
      isRelated = true;
      return 1;
    }
    return hasLocked([a], [b]) || hasLocked([b], [a]) ? 0.1 : 0;
  };
  const sum = (numbers: number[]) => numbers.reduce((all, number) => all + number, 0.001);
  const rowPairs = bestInOrder(rows[0], rows[1], (i, j) =>
    sum(grids[0][i].map(a => Math.max(...grids[1][j].map(b => likeness(a, b))))),
  );
  const columnPairs = bestInOrder(columns[0], columns[1], (x, y) =>
    sum(rowPairs.map(([i, j]) => likeness(grids[0][i][x], grids[1][j][y]))),
  );
  if (!isRelated) return [];
  return rowPairs.flatMap(([i, j]) =>
    columnPairs.flatMap(([x, y]): [Node, Node][] => {
      const [a, b] = [grids[0][i][x], grids[1][j][y]];
      return a && b ? [[a, b]] : [];
    }),
  );
}

/** Two versions of a table stand side by side: what is locked in the other isn't in the clear in this one. */
function withLocksOf(table: Node, other: Node, older: Older): Node {
  if (!hasLocked([other], [table])) return table;
  const locked = new Map<Node, Node>();
  for (const [cell, another] of cellPairs(table, other)) {
    const now = locked.get(cell) ?? cell;
    if (isBlank(now) || !hasLocked([another], [now])) continue;
    const joined = joinedCell(now, another, new Map(), older)?.cell ?? another;
    locked.set(cell, cell.copy(joined.content));
  }
  const rows = table.children.map(row =>
    row.copy(Fragment.from(row.children.map(cell => locked.get(cell) ?? cell))),
  );
  return locked.size ? table.copy(Fragment.from(rows)) : table;
}

function joinedBlock(kept: Node, other: Node, twins: Joined['twins'], older: Older): Node | undefined {
  if (hasRole(kept, 'line') && hasRole(other, 'line')) {
    const line = kept.childCount || other.childCount ? joinedLine(kept, other, older) : kept;
    if (!line || line === kept) return line;
    return line.type.create(joinedAttrs(kept, other, older), line.content, line.marks);
  }
  if (kept.type !== other.type) return;
  if (hasRole(kept, 'table')) return joinedTable(kept, other, twins, older);
  if (!hasRole(kept, 'list', 'item', 'box')) return;
  const inner = joinBlocks(kept.children, other.children, older);
  const content = Fragment.from(inner.blocks);
  if (!inner.isRelated || !kept.type.validContent(content)) return;
  for (const pair of inner.twins) twins.set(...pair);
  return withParts(kept, joinedAttrs(kept, other, older), inner.blocks);
}

/** It may stand anywhere: only its place tells which one it is. */
const isEmptyLine = ({ isTextblock, childCount }: Node) => isTextblock && !childCount;

const linesOf = (block: Node): Node[] => (block.isTextblock ? [block] : block.children.flatMap(linesOf));

const isAlike = (one: Node, other: Node) =>
  one.isTextblock ? other.isTextblock : one.type === other.type && !hasRole(one, 'table');

/** Fewer letters beside a lock may have been added since. */
const mostBesideLock = 3;

/**
 * Whether a block may well be what another one has locked: as many lines stand there in both versions, and this one is
 * in the place of a lock. Rather a line too few can be read then than a secret too many.
 */
function isInPlaceOfLock(block: Node, [own, others]: (readonly Node[])[]): boolean {
  const other = own.length === others.length ? others[own.indexOf(block)] : undefined;
  return (
    !!other &&
    isAlike(block, other) &&
    hasLocked([other], [block]) &&
    other.textContent.trim().length <= mostBesideLock
  );
}

/**
 * What one has locked doesn't stand in the clear beside it, as the other still has it. Answers what takes the place of
 * such blocks. In a cell, where there is little else, that goes for all whose past nobody knows.
 */
function besideLocks(
  blocks: readonly Node[],
  common: ReadonlySet<Node>,
  sides: readonly (readonly Node[])[],
  older: Older,
  cells?: readonly Node[],
): Map<Node, Node | null> {
  const changes = new Map<Node, Node | null>();
  if (!sides.some((side, i) => hasLocked(side, sides[1 - i]))) return changes;
  const owners = blocks.map(block =>
    common.has(block) ? -1 : sides.findIndex(side => side.includes(block)),
  );
  for (const [at, block] of blocks.entries()) {
    const side = owners[at];
    if (side < 0 || hasLocked([block], sides[1 - side])) continue;
    const end = owners.indexOf(-1, at);
    const start = owners.lastIndexOf(-1, at) + 1;
    const [own, beside] = [side, 1 - side].map(which =>
      blocks.slice(start, end < 0 ? undefined : end).filter((_, i) => owners[start + i] === which),
    );
    if (!hasLocked(beside, sides[side])) continue;
    // A line that this side has parted may stand whole beside them.
    const first = sides[1 - side].indexOf(beside[0]);
    const around = sides[1 - side].slice(Math.max(first - 1, 0), first + beside.length + 1);
    const added = addedTo(block, around.flatMap(linesOf), older);
    if (added !== undefined) changes.set(block, added);
    else if (cells ? !older.setSince?.(cells[side]) : isInPlaceOfLock(block, [own, beside]))
      changes.set(block, null);
  }
  return changes;
}

/**
 * Whether the line behind another has the words of this one that are in that, and more. If that has none, one may be
 * corrected there. What is locked tells nothing.
 */
function isRather(line: Node, other: Node, behind: Node | undefined): boolean {
  if (!behind || hasLocked([line], [other]) || hasLocked([other], [line])) return false;
  const nothing = line.copy(Fragment.empty);
  const [all, gone, goneBehind] = [nothing, other, behind].map(now => goneFrom(line, now));
  const isMore = gone.length < all.length && goneBehind.length < gone.length;
  return isMore && goneBehind.every(word => gone.includes(word));
}

/**
 * Which of the kept blocks each of the others reads like. The same line may stand in several places: their order tells
 * which is which, or else that nobody has changed it, and only what has moved is found elsewhere.
 */
function samePlaces(
  kept: readonly Node[],
  others: readonly Node[],
  { isOutdated }: Older,
): (number | undefined)[] {
  const [forms, otherForms] = [kept, others].map(blocks =>
    blocks.map(block => (isEmptyLine(block) ? undefined : formOf(block))),
  );
  const isOld = [kept, others].map(blocks => blocks.map(isOutdated));
  const isSame = (i: number, j: number) =>
    forms[i] && forms[i] === otherForms[j] ? 1 + Number(isOld[0][i] || isOld[1][j]) / 1000 : 0;
  const inOrder = new Map(
    bestInOrder([...forms.keys()], [...otherForms.keys()], isSame).map(([i, j]) => [j, i]),
  );
  const taken = new Set(inOrder.values());
  const moved = new Map<string | undefined, number[]>();
  for (const [i, form] of forms.entries())
    if (form && !taken.has(i) && !moved.get(form)?.push(i)) moved.set(form, [i]);
  return otherForms.map((form, j) => inOrder.get(j) ?? moved.get(form)?.shift());
}

/**
 * Makes one note of two that were the same once. What both have stands once, what only one of them has stays: behind
 * what it stood behind. Of what is outdated only that stays which the other has too.
 */
export function joinBlocks(
  kept: readonly Node[],
  others: readonly Node[],
  older: Older = { isOutdated: () => false },
  cells?: readonly Node[],
): Joined {
  const { isOutdated } = older;
  const changes: Joined['changes'] = new Map();
  const twins: Joined['twins'] = new Map();
  const placeOf = samePlaces(kept, others, older);
  const taken = new Set(placeOf);
  const textsLeft = [
    kept.filter((_, i) => !taken.has(i)),
    others.filter((_, i) => placeOf[i] === undefined),
  ].map(blocks => new Set(blocks.map(({ textContent }) => textContent).filter(Boolean)));
  /** What has only been formatted is no other line, however much they have in common. */
  const areOthers = ({ textContent: text }: Node, { textContent: other }: Node) =>
    text !== other && (textsLeft[1].has(text) || textsLeft[0].has(other));
  const isRelated = others.some(
    (block, i) => placeOf[i] !== undefined && (block.textContent || block.isAtom),
  );
  /** What comes behind each of the kept blocks; the first list comes before them all. */
  const behind: Node[][] = Array.from({ length: kept.length + 1 }, () => []);
  const now = [...kept];
  let last = -1;
  let hasJoined = false;
  /** What went from either version of the two that were joined last. */
  let gone: string[][] = [];
  for (const [i, block] of others.entries()) {
    let place = placeOf[i];
    if (place !== undefined) {
      gone = [];
      const commented = withMarks(kept[place], block);
      if (commented !== kept[place]) changes.set(kept[place], commented);
      const lines = linesOf(kept[place]);
      for (const [at, line] of linesOf(block).entries()) twins.set(line, lines[at]);
    } else {
      for (let next = last + 1; place === undefined && next < kept.length && !taken.has(next); next++) {
        if (isEmptyLine(block) && !isEmptyLine(kept[next])) break;
        if (areOthers(kept[next], block)) continue;
        const inner: Joined['twins'] = new Map();
        const joined = joinedBlock(kept[next], block, inner, older);
        if (!joined) continue;
        // It takes the place of the older one as it is.
        if (joined === block) {
          last = next;
          break;
        }
        const left = [kept[next], block].map(version => goneFrom(version, joined));
        // Both have parted a line: words that stand in its first part here, and in its second there, were deleted by nobody.
        const isMoved = gone.some((words, side) => words.some(word => left[1 - side].includes(word)));
        const isAnother =
          left.every(({ length }) => length) &&
          (isRather(kept[next], block, others[i + 1]) || isRather(block, kept[next], kept[next + 1]));
        const isNext = kept.slice(last + 1, next).every(isEmptyLine);
        if (((isNext && isMoved) || isAnother) && hasRole(block, 'line', 'item')) continue;
        for (const pair of inner) twins.set(...pair);
        if (!isEmptyLine(block)) gone = left;
        place = next;
        taken.add(next);
        hasJoined ||= !isEmptyLine(block);
        // Others may be joining the same two, and know less of what was written: all must keep the same one. What is of
        // another kind now can't take the place of what it was.
        const isKept = joined.type === kept[next].type;
        const [stays, goes] = isKept ? [kept[next], block] : [block, kept[next]];
        if (joined !== stays) changes.set(stays, joined);
        if (block.isTextblock) twins.set(goes, stays);
        now[next] = stays;
      }
    }
    if (place !== undefined) last = place;
    else if (!isOutdated(block)) behind[last + 1].push(block);
  }
  const tablesIn = (blocks: readonly Node[]) => blocks.filter(block => hasRole(block, 'table'));
  for (const table of tablesIn(kept.filter((block, i) => !taken.has(i) && !isOutdated(block))))
    for (const other of behind.flatMap(tablesIn)) {
      const [one, another] = [table, other].map(block => changes.get(block) ?? block);
      const locked = [withLocksOf(one, another, older), withLocksOf(another, one, older)];
      if (locked[0] !== one) changes.set(table, locked[0]);
      if (locked[1] !== another) changes.set(other, locked[1]);
    }
  const all = [
    ...behind[0],
    ...now.flatMap((block, i) => [...(taken.has(i) || !isOutdated(block) ? [block] : []), ...behind[i + 1]]),
  ];
  const common = new Set(now.filter((_, i) => taken.has(i)));
  const locked = besideLocks(all, common, [kept, others], older, cells);
  // A table may have the locks of another by now.
  for (const [block, left] of locked)
    if (left && left !== block && !changes.has(block)) changes.set(block, left);
  const blocks = all.flatMap(block => (locked.get(block) === null ? [] : (changes.get(block) ?? block)));
  return { blocks, changes, twins, isRelated: isRelated || hasJoined };
}

/** The same for several versions, one after the other: a line that two of them have added stands once. */
export function joinAll(
  first: readonly Node[],
  versions: readonly (Older & { blocks: readonly Node[] })[],
): Omit<Joined, 'isRelated'> {
  let blocks = [...first];
  const changes: Joined['changes'] = new Map();
  const twins: Joined['twins'] = new Map();
  /** What the blocks were that have taken the place of others. */
  const sources = new Map<Node, Node>();
  for (const { blocks: others, ...older } of versions) {
    const joined = joinBlocks(blocks, others, older);
    for (const [kept, now] of joined.changes) {
      const source = sources.get(kept) ?? kept;
      changes.set(source, now);
      sources.set(now, source);
    }
    for (const pair of joined.twins) twins.set(...pair);
    blocks = joined.blocks;
  }
  return { blocks, changes, twins };
}
