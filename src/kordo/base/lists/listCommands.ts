/*
 * Builds the three list commands from one factory, which differ only in list kind and analytics
 * action. Running one looks at each selection range by itself: if it holds only items of that kind
 * they are flattened to paragraphs, otherwise its paragraphs and items are turned into that kind.
 * All ranges share one transaction, while their positions come from the document before it, so
 * each position must be mapped through the steps made so far. The query reports the kind of the
 * selection.
 */
import type { NodeType } from 'prosemirror-model';
import {
  type EditorState,
  NodeSelection,
  type Selection,
  type SelectionRange,
  type Transaction,
} from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { addAnalyticsMeta } from '../analytics/analyticsPlugin';
import type { CommandModule, CommandModules } from '../commands/commandModule';
import { decodeSummary, summaryKind } from '../schema/markerSummaryCodec';
import { mapPosThrough } from '../utils/docUtils';
import { selectionFitsParents } from '../utils/placementChecks';
import { trimSelectionRange } from '../utils/selectionUtils';
import { inList, joinAdjacentLists, type ListKind, listKinds, paragraphsAndListItems } from './listHelpers';
import { applyIndent, flattenLi } from './listItemHelpers';
import { allParPosFromRange, removeTodo, startsWithTodo } from './paragraphHelpers';

type CurrentKind = ListKind | 'none' | null;

/** Passages of a book and the thoughts on them stay lines of their own. */
const touchesMarkers = ({ ranges }: Selection): boolean =>
  ranges.some(range =>
    allParPosFromRange(range).some(
      ({ nodeAfter }) => nodeAfter?.attrs.summary && summaryKind(decodeSummary(nodeAfter.attrs.summary)),
    ),
  );

/**
 * A single paragraph outside lists makes the range 'none', and so do items of two kinds. Null
 * means that it holds neither items nor paragraphs. With an `ol` item and a plain paragraph
 * selected the answer is 'none', so the ordered list command converts the paragraph instead of
 * flattening the item.
 */
function kindOf(state: EditorState, range: SelectionRange): CurrentKind {
  const { listItems, paragraphs } = paragraphsAndListItems(state.doc, range);
  if (paragraphs.length) return 'none';
  const kinds = new Set(listItems.map(({ parent }) => parent.type.name as ListKind));
  if (kinds.size > 1) return 'none';
  return kinds.values().next().value ?? null;
}

function turnIntoItems(
  tr: Transaction,
  range: SelectionRange,
  type: NodeType,
  checked: boolean | null,
): void {
  const { listItems, paragraphs } = paragraphsAndListItems(range.$from.doc, range);
  for (const $paragraph of paragraphs) {
    let own = checked;
    // A check box in the text gives way to the item's own, and its state wins over the value given
    // to the command.
    if (type.name === 'todolist' && startsWithTodo($paragraph)) {
      own = !!$paragraph.nodeAfter?.firstChild?.attrs.checked;
      removeTodo(tr, $paragraph);
    }
    applyIndent(tr, mapPosThrough(tr, $paragraph.pos + 1), type, own);
  }
  for (const { pos } of listItems) {
    // Maps the place just inside the item and steps back, so the result still lies right before
    // the item when earlier steps changed what borders on it.
    const $li = tr.doc.resolve(tr.mapping.map(pos + 1) - 1);
    // Changes the whole list, so items beside the range change kind too, and later items of the
    // same list find the type already right.
    if ($li.parent.type !== type) tr.setNodeMarkup($li.before(), type);
    if ($li.nodeAfter?.attrs.checked !== checked) tr.setNodeAttribute($li.pos, 'checked', checked);
    joinAdjacentLists(tr, tr.doc.resolve($li.pos + 1), -1);
  }
  // The loops join upwards only, so the list below the range is still to be joined.
  joinAdjacentLists(tr, mapPosThrough(tr, range.$to.pos), 1);
}

/** Whether the selection's text can be, or already is, in lists. */
function canHoldLists({ selection, schema }: EditorState): boolean {
  const fits = listKinds.every(kind => selectionFitsParents(selection, -1, schema.nodes[kind]));
  return fits || inList(selection.$from) || inList(selection.$to);
}

function listCommand(kind: ListKind, action: string): CommandModule {
  return {
    execCommand(_name, value, state, dispatch) {
      const { selection, tr, storedMarks, schema } = state;
      if (touchesMarkers(selection) || !canHoldLists(state)) return false;
      if (selection instanceof NodeSelection && selection.node.isAtom) return false;
      // Without `dispatch` the caller only asks whether the command applies, so nothing is built.
      if (!dispatch) return true;

      // Null marks items of lists that have no check boxes.
      const checked = kind === 'todolist' ? !!value : null;
      for (const given of selection.ranges) {
        const current = kindOf(state, given);
        const range = trimSelectionRange(given);
        if (current === kind) {
          const { listItems } = paragraphsAndListItems(state.doc, range);
          // Last item first: lifting one out moves what follows it, not the items still waiting
          // before it.
          for (const { pos } of listItems.reverse())
            flattenLi(tr, tr.doc.resolve(tr.mapping.map(pos + 1) - 1));
        } else turnIntoItems(tr, range, schema.nodes[kind], checked);
      }
      if (!(selection instanceof CellSelection)) tr.scrollIntoView();
      // Steps clear a transaction's stored marks, so they are put back for the next typed text.
      dispatch(addAnalyticsMeta(tr.setStoredMarks(storedMarks), 'note-format', action));
      return true;
    },
    queryCommandValue(_name, _value, state) {
      // Ranges that disagree, such as one in `ol` and one in `ul`, give 'none'. The command's name
      // plays no part.
      const kinds = new Set(state.selection.ranges.map(range => kindOf(state, trimSelectionRange(range))));
      return kinds.size > 1 ? 'none' : [...kinds][0];
    },
  };
}

/** Turn the selection's paragraphs into list items, or back when they all are items of that kind. */
export const listCommands = {
  insertorderedlist: listCommand('ol', 'ol-list'),
  insertunorderedlist: listCommand('ul', 'ul-list'),
  inserttodolist: listCommand('todolist', 'td-list'),
} satisfies CommandModules;
