import { Fragment, type Node } from 'prosemirror-model';
import { deepEqual } from '../../../common/data/deepEqual';
import { type CellTypeData, type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import {
  capsules,
  clamp,
  dateText,
  degreeBounds,
  isEmpty,
  isNumeric,
  isPlain,
  isSelect,
  isTyped,
  leavesIn,
  optionsIn,
  progressBounds,
  recordOf,
  textOf,
  timeIn,
  titlesIn,
  typedText,
} from './cellValues';
import { digitsOf, isAll, numberIn, ungrouped } from './figures';
import { getCellTypeRecord, roundToPrecision } from './smartTableFormats';

/** A cell on its way into another type, or into other settings of its own. */
interface Change {
  cell: Node;
  from: CellTypeInfo;
  to: CellTypeInfo;
  /** When its row was made. */
  created: number;
}

interface Outcome {
  /** The cell's blocks. */
  content: Fragment;
  /** Nothing is gone of what the cell held. */
  isWhole: boolean;
  cellValue?: string;
}

/** One paragraph in place of all that the cell holds, looking like its first. */
function line(cell: Node, inline: Fragment | string): Fragment {
  const { schema } = cell.type;
  const first = cell.firstChild?.type === schema.nodes.p ? cell.firstChild : null;
  if (typeof inline !== 'string') return Fragment.from(schema.nodes.p.create(first?.attrs, inline));
  const isSame = cell.childCount === 1 && first?.textContent === inline && !leavesIn(cell).length;
  if (isSame) return cell.content;
  const marks = first?.firstChild?.isText ? first.firstChild.marks : null;
  return line(cell, Fragment.from(inline ? schema.text(inline, marks) : null));
}

const kept = ({ cell }: Change): Outcome => ({ content: cell.content, isWhole: true });

const replaced = ({ cell, from }: Change, inline: Fragment | string = ''): Outcome => ({
  content: line(cell, inline),
  isWhole:
    (from.type === 'createTime' && isPlain(cell)) ||
    (isEmpty(cell) && !(from.type === 'date' && cell.attrs.cellValue)),
});

const written = (value: number) =>
  value.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 });

function toNumber(change: Change): Outcome {
  const { cell, from, to } = change;
  if (from.type === to.type) return kept(change);
  if (from.type !== 'text' && !isNumeric(from.type)) return replaced(change);
  const old = textOf(cell);
  const found = numberIn(old);
  const value = Number(found);
  let text = old;
  // A percent is a hundred times the number that it means.
  if (value && from.type === 'percent') text = written(roundToPrecision(value / 100));
  else if (value && to.type === 'percent')
    text = ungrouped(old).includes(`${found}%`) ? `${found}%` : written(roundToPrecision(value * 100));
  else if (value) text = digitsOf(written(value)) === digitsOf(found) ? written(value) : found;
  const isSameNumber = from.type !== 'text' && isAll(old, found) && digitsOf(text) === digitsOf(found);
  return { content: line(cell, text), isWhole: isPlain(cell) && (text === old || isSameNumber) };
}

function toLevel(change: Change, bounds: [number, number]): Outcome {
  const { cell, from, to } = change;
  // A merged cell keeps what else it holds.
  if (from.type === to.type && !isPlain(cell)) return kept(change);
  const found = isNumeric(from.type) && numberIn(textOf(cell));
  if (!found) return replaced(change, String(bounds[0]));
  const scale = from.type === 'percent' ? 100 : 1;
  const value = Number(found);
  const level = clamp(from.type === to.type ? value : Math.round(value) / scale, bounds);
  const isWhole = isPlain(cell) && isAll(textOf(cell), found) && level === value / scale;
  return { content: line(cell, String(level)), isWhole };
}

function toSelect(change: Change): Outcome {
  const { cell, from, to } = change;
  if (!isSelect(from.type)) return replaced(change);
  const picked = optionsIn(cell);
  const titles = new Set(to.data.options?.map(({ title }) => title));
  const isNarrowed = from.type === 'multipleSelect' && to.type === 'singleSelect';
  const left = (isNarrowed ? picked.slice(0, 1) : picked).filter(({ title }) => titles.has(title));
  if (left.length === picked.length) return kept(change);
  return { content: line(cell, capsules(cell.type.schema, left)), isWhole: false };
}

function toDate(change: Change): Outcome {
  const { cell, from, to, created } = change;
  if (from.type !== 'date') {
    const cellValue = from.type === 'createTime' ? String(created) : '';
    return { ...replaced(change, dateText(cellValue, to.data)), cellValue };
  }
  const text = dateText(cell.attrs.cellValue, to.data);
  // Cells that were merged keep the dates of all.
  return text && isPlain(cell) ? { content: line(cell, text), isWhole: true } : kept(change);
}

function toText(change: Change): Outcome {
  const { cell, from, created } = change;
  if (from.type === 'attachment') {
    // There has to be a line to write in.
    const blocks = cell.content.content.filter(block => !isEmpty(block));
    return { content: Fragment.from([...blocks, cell.type.schema.nodes.p.create()]), isWhole: true };
  }
  // A cell that was never seen hasn't written its text yet, and that of a date may come from another time zone.
  const isShown = from.type === 'date' ? isPlain(cell) : isEmpty(cell);
  const time = { date: cell.attrs.cellValue, createTime: created }[from.type];
  const text = time && isShown && dateText(time, from.data);
  return text ? { content: line(cell, text), isWhole: true } : kept(change);
}

function outcomeOf(change: Change): Outcome {
  const { cell, from, to, created } = change;
  if (isTyped(to.type)) return toNumber(change);
  if (isSelect(to.type)) return toSelect(change);
  if (to.type === 'degree') return toLevel(change, degreeBounds(to.data));
  if (to.type === 'progressBar') return toLevel(change, progressBounds(to.data));
  if (to.type === 'date') return toDate(change);
  if (to.type === 'createTime') {
    // Who moves a cell doesn't know when its row was made.
    const isSame = !isPlain(cell) || (!isEmpty(cell) && deepEqual(from.data, to.data));
    return from.type === to.type && isSame ? kept(change) : replaced(change, dateText(created, to.data));
  }
  if (from.type === to.type && !(to.type === 'checkBox' && isEmpty(cell))) return kept(change);
  if (to.type === 'checkBox')
    return replaced(change, Fragment.from(cell.type.schema.nodes.todo.create({ checked: false })));
  return to.type === 'member' || to.type === 'attachment' ? replaced(change) : toText(change);
}

const changeOf = (cell: Node, to: CellTypeInfo, created: number): Change => ({
  cell,
  from: { type: recordOf(cell).type, data: typeInfoOf(cell).data },
  to,
  created,
});

/** The cell as one of a type, with what it holds carried over. `created` is when its row was made. */
export function convertCell(cell: Node, typeInfo: CellTypeInfo, created = Date.now()): Node {
  const change = changeOf(cell, typeInfo, created);
  const { content, cellValue = '' } = outcomeOf(change);
  const attrs: Record<string, unknown> = { ...cell.attrs, typeInfo };
  if (change.from.type !== typeInfo.type) {
    attrs.cellValue = cellValue;
    if (typeInfo.type === 'date') attrs.updateTime = String(Date.now());
  }
  return cell.type.create(attrs, content, cell.marks);
}

/** Whether a cell loses nothing when its column gets the type. */
export const canTransformWithoutConfirm = (cell: Node, typeInfo: CellTypeInfo): boolean =>
  outcomeOf(changeOf(cell, typeInfo, Date.now())).isWhole;

/** Between select columns all options come along, also one for which the new column has no room. */
function keepsOptions(cell: Node, { type }: CellTypeInfo): boolean {
  const from = typeInfoOf(cell).type;
  return isSelect(from) && (type === from || type === 'multipleSelect');
}

/** In a column of another type a date is what one sees of it: the cell's text may be missing, or another time zone's. */
export const asSeen = (cell: Node, { type }: CellTypeInfo): Node =>
  typeInfoOf(cell).type === 'date' && type !== 'date' ? convertCell(cell, { type: 'text', data: {} }) : cell;

/** A cell as it arrives in a column when nobody is asked: where text can be typed, nothing is taken from it. */
export function carryCell(given: Node, typeInfo: CellTypeInfo): Node {
  const cell = asSeen(given, typeInfo);
  if (keepsOptions(cell, typeInfo)) return retyped(cell, typeInfo);
  const isHarmless =
    !getCellTypeRecord(typeInfo.type)?.canInput || canTransformWithoutConfirm(cell, typeInfo);
  return isHarmless ? convertCell(cell, typeInfo) : retyped(cell, typeInfo);
}

const retyped = (cell: Node, typeInfo: CellTypeInfo) =>
  cell.type.create({ ...cell.attrs, typeInfo, cellValue: '' }, cell.content);

/** A pasted cell: its text is taken as if it were typed in the column, so 12 among percents is 12. */
export function fitCell(given: Node, typeInfo: CellTypeInfo): Node {
  const { type } = typeInfo;
  const cell = asSeen(given, typeInfo);
  if (keepsOptions(cell, typeInfo)) return retyped(cell, typeInfo);
  if (typeInfoOf(cell).type === type) return convertCell(cell, typeInfo);
  const record = getCellTypeRecord(type);
  const isAttached =
    type === 'attachment' && cell.content.content.every(block => block.isAtom || isEmpty(block));
  if (!record || record.canInput || isAttached) return retyped(cell, typeInfo);
  const text = ungrouped(cell.textContent);
  const number = numberIn(text);
  const isLevel = isNumeric(type) && !!number && isAll(text, number);
  return convertCell(isLevel ? retyped(cell, typeInfo) : cell, typeInfo);
}

let usersDates: Intl.DateTimeFormat | undefined;

/** Whether text from elsewhere says the day before the month, as the user's other programs do. */
function isDayFirst({ dateFormat }: CellTypeData): boolean {
  // What the column shows may come back to it.
  if (dateFormat?.startsWith('M')) return false;
  usersDates ??= new Intl.DateTimeFormat();
  return usersDates.formatToParts().find(({ type }) => type === 'day' || type === 'month')?.type === 'day';
}

/**
 * A cell that comes from the clipboard, where its text may be all that there is of it: text that names a number, a
 * date, an option or the state of a box becomes one, and what the column can't read stays as text.
 */
export function pastedCell(given: Node, typeInfo: CellTypeInfo): Node {
  const { type, data } = typeInfo;
  const cell = asSeen(given, typeInfo);
  const text = typedText(cell);
  const isText = typeInfoOf(cell).type === 'text';
  // Spreadsheets put blanks beside amounts, and in much of Europe the currency behind them.
  const figure = ungrouped(text, isText)
    .replace(/^([¥$€]?)\s*(.*?)\s*([¥$€]?)$/, '$1$3$2')
    .replace(/\s+%$/, '%');
  if (text && isTyped(type) && figure !== cell.textContent && isAll(figure, numberIn(figure)))
    return retyped(cell, typeInfo).copy(line(cell, figure));
  const isPicked = isSelect(type) || ['date', 'member', 'checkBox', 'attachment'].includes(type);
  if (!text || !isPicked || typeInfoOf(cell).type === type) return fitCell(cell, typeInfo);
  // Dutch and Indian dates have dashes where others have slashes.
  const slashed = text.replace(/^(\d+)-(\d+)-/, '$1/$2/');
  const time = type === 'date' ? timeIn(slashed, isText && isDayFirst(data)) : null;
  const titles = isSelect(type) ? titlesIn(text, typeInfo) : [];
  const named = titles.flatMap(title => data.options?.find(option => option.title === title) ?? []);
  const kept = retyped(cell, typeInfo);
  if (named.length && named.length === titles.length)
    return kept.copy(line(cell, capsules(cell.type.schema, named)));
  if (type === 'checkBox' && /^(true|false)$/i.test(text)) {
    const box = cell.type.schema.nodes.todo.create({ checked: /true/i.test(text) });
    return kept.copy(line(cell, Fragment.from(box)));
  }
  if (!time) return kept;
  const attrs = { ...kept.attrs, cellValue: String(time), updateTime: String(Date.now()) };
  return cell.type.create(attrs, line(cell, dateText(time, data)));
}

/** Whether all that a cell holds is still there once it is put into a column of the type. */
export const arrivesWhole = (cell: Node, typeInfo: CellTypeInfo, adapt: typeof fitCell): boolean =>
  typeInfoOf(cell).type === typeInfo.type ||
  canTransformWithoutConfirm(cell, typeInfo) ||
  adapt(cell, typeInfo).content.eq(asSeen(cell, typeInfo).content);
