import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { editSelection } from '../../base/commands/editInPieces';
import { findDescendants, findInRange } from '../../base/document/findNodes';
import { isLineHeightMark } from '../../base/document/lineHeightMarks';
import { pickedCellAround } from '../../base/tables/cellTypeInfo';
import { listCommand } from '../lists/listCommand';
import { marksInEffect } from '../marks/marksInEffect';

const isTodo = (node: Node | null | undefined) => node?.type.name === 'todo';
const isParagraph = (node: Node) => node.type.name === 'p';

const atCaret = ({ selection }: EditorState) => selection instanceof TextSelection && selection.empty;

/** An item of a check list has its box: a second one would be gone with the next save. */
const isCheckList = (node: Node | null) => node?.type.name === 'todolist';
const inCheckListItem = ($line: ResolvedPos) => $line.depth > 1 && isCheckList($line.node(-1));

/** Stored, a box that begins a bulleted item makes its whole list a check list, which it therefore becomes at once. */
const beginsBullet = ($line: ResolvedPos) =>
  $line.depth > 1 && $line.node(-1).type.name === 'ul' && $line.index() === 0;

/** Selected cells are ranges of their own. */
const findSelected = ({ ranges }: Selection, matches: (node: Node) => boolean) =>
  ranges.flatMap(range => findInRange(range, matches));

function selectsBullets(state: EditorState): boolean {
  const { doc, selection } = state;
  const { $from, $to } = selection.ranges[0];
  if (atCaret(state))
    return $from.depth > 2 && $from.parentOffset === 0 && beginsBullet(doc.resolve($from.before()));
  let [hasLines, areBullets] = [false, true];
  doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
    if (areBullets && isParagraph(node)) {
      hasLines = true;
      areBullets = beginsBullet(doc.resolve(pos));
    }
    return areBullets;
  });
  return hasLines && areBullets;
}

function takesTodo(state: EditorState): boolean {
  const { doc, selection } = state;
  const { $from, $to } = selection.ranges[0];
  // Code is text only, and a caret beside a picture is in no line.
  if (atCaret(state))
    return (
      $from.parent.isTextblock &&
      $from.parent.type.name !== 'codeblock' &&
      !inCheckListItem(doc.resolve($from.before()))
    );
  let found = false;
  doc.nodesBetween($from.pos, $to.pos, (node, _pos, parent) => {
    found ||= isParagraph(node);
    return !found && !(node.type.name === 'li' && isCheckList(parent));
  });
  return found;
}

/** `inserttodo`: a check box at the caret, or one at the start of every selected paragraph. */
export const insertTodoCommand: CommandModule = {
  execCommand({ value, state, dispatch, view }) {
    const { selection, schema, tr } = state;
    const isPicked = value !== 'toggle' && selection.ranges.every(({ $from }) => pickedCellAround($from));
    if (isPicked || !takesTodo(state)) return false;
    if (value !== 'toggle' && selectsBullets(state))
      return listCommand.execCommand?.({ name: 'inserttodolist', state, dispatch, view });
    if (!dispatch) return true;
    const { $to } = selection;
    const stored = state.storedMarks ?? ($to.parentOffset ? marksInEffect(state) : []);
    const todo = schema.nodes.todo.create(null, null, stored.filter(isLineHeightMark));

    if (value === 'toggle') {
      for (const { pos, nodeAfter } of findSelected(selection, isParagraph)) {
        const first = nodeAfter?.firstChild;
        if (isTodo(first)) tr.setNodeAttribute(pos + 1, 'checked', !first?.attrs.checked);
      }
    } else if (atCaret(state)) tr.replaceSelectionWith(todo, true);
    else {
      editSelection(tr, (piece, part) => {
        for (const $line of findInRange(part, isParagraph).reverse()) {
          const { pos, nodeAfter } = $line;
          if (pickedCellAround($line)) continue;
          if (isTodo(nodeAfter?.firstChild)) piece.delete(pos + 1, pos + 2);
          else if (nodeAfter?.childCount && !inCheckListItem($line) && !beginsBullet($line))
            piece.insert(pos + 1, todo);
        }
      });
    }
    dispatch(tr.ensureMarks(stored).scrollIntoView());
    return true;
  },
  queryCommandValue: ({ state: { selection } }) =>
    selection instanceof NodeSelection && isTodo(selection.node),
};

/** `controltodos`: checks, clears or flips the selected check boxes; at a caret those of the whole note. */
export const controlTodosCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    if (!dispatch) return true;
    const { selection, doc, tr } = state;
    const found = atCaret(state) ? findDescendants(doc, isTodo) : findSelected(selection, isTodo);
    for (const { pos, nodeAfter } of found) {
      const checked = value === 'on' || (value !== 'off' && !nodeAfter?.attrs.checked);
      if (checked !== nodeAfter?.attrs.checked) tr.setNodeAttribute(pos, 'checked', checked);
    }
    dispatch(tr);
    return true;
  },
};
