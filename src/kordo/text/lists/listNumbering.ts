import type { EditorView } from 'prosemirror-view';
import type { ListKind } from '../../base/lists/lists';
import type { ListItemView } from './ListItemView';
import type { ListView } from './ListView';

/** The kind of numbering that shows the whole path: 2.1.3. */
const pathType = 'decimal-leading-zero';

export const listViews = new WeakMap<Element, ListView>();
export const itemViews = new WeakMap<Element, ListItemView>();

/** How an item is marked. */
export interface ItemPrefix {
  kind: ListKind;
  index: number;
  /** 1 to 3, by how deep the item is in lists of its own kind. */
  level: number;
  /** The path of numbers, in lists that show it. */
  displayIndex: string;
}

const checkBox: ItemPrefix = { kind: 'todolist', index: 0, level: 1, displayIndex: '' };

const parentList = (element: Element) => listViews.get(element.parentElement as Element);

const wholeNumber = (value: unknown): number | null => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return Number.isInteger(number) ? (number as number) : null;
};

/**
 * Numbers the items of a list. Only bullets and numbers of the same kind that stand directly in each other
 * count as levels.
 */
function numberList(list: ListView, outerPath: readonly number[], outerType: string | null): void {
  const { node, kind } = list;
  let depth = 0;
  for (let outer = parentList(list.dom); outer?.kind === kind; outer = parentList(outer.dom)) depth++;
  const level = (depth % 3) + 1;
  const type: string | null = kind === 'ol' ? node.attrs.type || outerType : null;
  const showsPath = type === pathType;
  const given = (value: unknown) => (kind === 'ol' ? wholeNumber(value) : null);
  let index = (given(node.attrs.start) ?? 1) - 1;
  for (let child = list.dom.firstElementChild; child; child = child.nextElementSibling) {
    const item = itemViews.get(child);
    if (item) {
      index = given(item.node.attrs.value) ?? index + 1;
      const displayIndex = showsPath && outerPath.length ? [...outerPath, index].join('.') : '';
      item.setPrefix(kind === 'todolist' ? checkBox : { kind, index, level, displayIndex });
    } else if (showsPath) {
      const inner = listViews.get(child);
      if (inner) numberList(inner, [...outerPath, index], type);
    }
  }
}

/** Numbers that show their path depend on the lists around; others only on their own list. */
function startOf(list: ListView): ListView {
  let start = list;
  for (let outer: ListView | undefined = list; outer?.kind === 'ol'; outer = parentList(outer.dom)) {
    if (outer.node.attrs.type === pathType) start = outer;
  }
  return start;
}

/**
 * The lists whose items have changed since the last drawing. Views report themselves, so that a change costs
 * what it touches, and a note's other lists are never looked at.
 */
class ListNumbering {
  private readonly changed = new Set<Element>();
  /** The levels of the lists inside these may have changed, too. */
  private readonly outer = new Set<Element>();

  /** The item came, went, or has another number of its own. */
  itemChanged(item: ListItemView): void {
    // A new item stands in its list only when the view has been drawn.
    this.changed.add(item.dom.parentElement ?? item.dom);
  }

  listChanged(list: ListView): void {
    this.changed.add(list.dom);
    this.outer.add(list.dom);
  }

  update(): void {
    if (!this.changed.size) return;
    for (const list of this.outer)
      for (const inner of list.querySelectorAll('ol, ul')) this.changed.add(inner);
    this.outer.clear();
    const lists = new Set<ListView>();
    for (const element of this.changed) {
      const list = listViews.get(element) ?? parentList(element);
      if (list?.dom.isConnected) lists.add(startOf(list));
    }
    this.changed.clear();
    for (const list of lists) numberList(list, [], null);
  }
}

const numberings = new WeakMap<EditorView, ListNumbering>();

export function numberingOf(view: EditorView): ListNumbering {
  let numbering = numberings.get(view);
  if (!numbering) {
    numbering = new ListNumbering();
    numberings.set(view, numbering);
  }
  return numbering;
}

const letters = (index: number) => {
  let text = '';
  for (let rest = index; rest > 0; rest = Math.floor((rest - 1) / 26))
    text = String.fromCharCode(97 + ((rest - 1) % 26)) + text;
  return text;
};

const romanDigits: [number, string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
];

const roman = (index: number) => {
  let rest = index;
  let text = '';
  for (const [value, digits] of romanDigits) {
    while (rest >= value) {
      text += digits;
      rest -= value;
    }
  }
  return text;
};

/** 1. at the first level, a. at the second, i. at the third. */
export function ordinal(index: number, level: number): string {
  if (index < 1 || index > 3999 || level === 1) return String(index);
  return level === 2 ? letters(index) : roman(index);
}
