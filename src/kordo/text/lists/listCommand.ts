import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, SelectionRange, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { editSelection } from '../../base/commands/editInPieces';
import { mapPosFromStep } from '../../base/document/findNodes';
import { selectionFitsParents } from '../../base/document/placementChecks';
import { trimSelectionRange } from '../../base/document/selectionRanges';
import { applyIndent, flattenLi } from '../../base/lists/listItems';
import {
  inList,
  isListKind,
  joinAdjacentLists,
  joinListsAt,
  type ListKind,
  listKinds,
  paragraphsAndListItems,
} from '../../base/lists/lists';
import { selectionInMarkers } from '../../base/schema/markerGroupFinder';
import { hasRole } from '../../base/schema/nodeRoles';
import { pickedCellAround } from '../../base/tables/cellTypeInfo';

const kinds: { readonly [command: string]: { kind: ListKind; action: string } } = {
  insertorderedlist: { kind: 'ol', action: 'ol-list' },
  insertunorderedlist: { kind: 'ul', action: 'ul-list' },
  inserttodolist: { kind: 'todolist', action: 'td-list' },
};

/** The kind of list that holds all of the range's text; "none" for text outside lists or in several kinds. */
function kindOf(doc: Node, range: SelectionRange): string | null {
  const { $from, $to } = trimSelectionRange(range);
  let kind: string | null = null;
  const add = (found: string) => {
    kind = kind === null || kind === found ? found : 'none';
  };
  doc.nodesBetween($from.pos, Math.max($to.pos, $from.pos + 1), (node, _pos, parent) => {
    if (kind === 'none') return false;
    if (node.type.name === 'li') add(parent?.type.name ?? 'none');
    else if (hasRole(node, 'line')) add('none');
    return node.type.name !== 'li' && !node.isTextblock;
  });
  return kind;
}

/** Without cells whose value is picked: a line of theirs stays one, and only stops being an item. */
const rangesForLists = ({ doc, selection }: EditorState): readonly SelectionRange[] =>
  selection.ranges.filter(range => !pickedCellAround(range.$from) || isListKind(kindOf(doc, range) ?? ''));

const canBecomeList = ({ selection, schema }: EditorState) =>
  listKinds.every(kind => selectionFitsParents(selection, -1, schema.nodes[kind])) ||
  inList(selection.$from) ||
  inList(selection.$to);

/**
 * The item's own sign takes the place of the box that its line began with. Beside a bullet it would be stored as
 * a check list's. Answers whether it was ticked.
 */
function takeBox(tr: Transaction, line: number): boolean | null {
  const box = tr.doc.nodeAt(line + 1);
  if (box?.type.name !== 'todo') return null;
  tr.delete(line + 1, line + 2);
  return !!box.attrs.checked;
}

function paragraphToItem(tr: Transaction, $paragraph: ResolvedPos, kind: ListKind, value: unknown): void {
  // A line of a quote, say, can't become an item, and stays as it is.
  const index = $paragraph.index();
  if (pickedCellAround($paragraph)) return;
  if (!$paragraph.parent.canReplaceWith(index, index + 1, tr.doc.type.schema.nodes[kind])) return;
  const wasTicked = kind === 'ol' ? null : takeBox(tr, $paragraph.pos);
  const checked = kind === 'todolist' ? (wasTicked ?? !!value) : null;
  applyIndent(tr, tr.doc.resolve($paragraph.pos + 1), tr.doc.type.schema.nodes[kind], checked);
}

function changeKind(tr: Transaction, $now: ResolvedPos, kind: ListKind, isTicked: boolean): void {
  const { pos } = $now;
  if ($now.parent.type.name !== kind) {
    tr.setNodeMarkup($now.before(), tr.doc.type.schema.nodes[kind]);
    // The items that aren't selected change with it, and have no box any more.
    if (kind !== 'todolist')
      $now.parent.forEach(({ attrs }, offset) => {
        if (attrs.checked) tr.setNodeAttribute($now.start() + offset, 'checked', null);
      });
  }
  const wasTicked = kind === 'ol' ? null : takeBox(tr, pos + 1);
  const checked = kind === 'todolist' ? (wasTicked ?? isTicked) : null;
  if ($now.nodeAfter?.attrs.checked !== checked) tr.setNodeAttribute(pos, 'checked', checked);
  joinListsAt(tr, tr.doc.resolve(pos).after());
  joinAdjacentLists(tr, tr.doc.resolve($now.before()), -1);
}

/** Items hold plain lines: a heading becomes one first, in its place. */
function headingsToLines(tr: Transaction, { $from, $to }: SelectionRange): SelectionRange {
  const { h, p } = tr.doc.type.schema.nodes;
  $from.doc.nodesBetween($from.pos, $to.pos, ({ type }, pos) => {
    if (type === h) tr.setNodeMarkup(pos, p);
  });
  return new SelectionRange(tr.doc.resolve($from.pos), tr.doc.resolve($to.pos));
}

function changeLists(tr: Transaction, selected: SelectionRange, kind: ListKind | null, value: unknown): void {
  const start = tr.steps.length;
  const range = kind ? headingsToLines(tr, selected) : selected;
  const { listItems, paragraphs } = paragraphsAndListItems(tr.doc, trimSelectionRange(range));
  const now = ({ pos }: ResolvedPos) => mapPosFromStep(tr, start, pos);
  if (!kind) {
    for (const $item of listItems.reverse()) flattenLi(tr, now($item));
    return;
  }
  for (const $paragraph of paragraphs) paragraphToItem(tr, now($paragraph), kind, value);
  for (const $item of listItems) {
    const wasTicked = $item.parent.type.name === 'todolist' && !!$item.nodeAfter?.attrs.checked;
    changeKind(tr, now($item), kind, wasTicked || !!value);
  }
  joinAdjacentLists(tr, now(range.$to), 1);
}

/** The three list commands: makes a list of the selected text, changes its kind, or ends it. */
export const listCommand: CommandModule = {
  execCommand({ name, value, state, dispatch }) {
    const { selection, tr, storedMarks } = state;
    const { kind, action } = kinds[name];
    if (selectionInMarkers(selection) || !canBecomeList(state)) return false;
    if (selection instanceof NodeSelection && selection.node.isAtom) return false;
    const ranges = rangesForLists(state);
    if (!ranges.length) return false;
    if (!dispatch) return true;
    const ends = ranges.every(range => kindOf(state.doc, range) === kind);
    editSelection(tr, (piece, range) => changeLists(piece, range, ends ? null : kind, value), {
      joinsLists: true,
    });
    if (!(selection instanceof CellSelection)) tr.scrollIntoView();
    dispatch(addAnalyticsMeta(tr.setStoredMarks(storedMarks), 'note-format', action));
    return true;
  },
  queryCommandValue({ state }) {
    const found = new Set(rangesForLists(state).map(range => kindOf(state.doc, range)));
    found.delete(null);
    return found.size > 1 ? 'none' : ([...found][0] ?? null);
  },
};
