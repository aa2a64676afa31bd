import type { Node } from 'prosemirror-model';
import { AllSelection, NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep, inOneUndoStep } from '../../base/commands/undoSteps';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isList } from '../../base/lists/lists';
import { copyByPlatform } from '../../base/page/browsers';
import { markerGroupAround, markerKind } from '../../base/schema/markerGroupFinder';
import { hasRole } from '../../base/schema/nodeRoles';
import { stayInCell } from '../../base/tables/stayInCell';
import { leaveBlock } from '../../base/writer/leaveSelection';
import { lendSelection } from '../../base/writer/lendSelection';
import { converting } from './converting.carried';

const listCommands: { [type: string]: string } = {
  ul: 'insertunorderedlist',
  ol: 'insertorderedlist',
  todolist: 'inserttodolist',
};

/** The nested list after an item belongs to it. */
function nestedListAfter({ state }: EditorView, node: Node, pos: number): Node | null {
  const after = state.doc.resolve(pos + node.nodeSize).nodeAfter;
  return node.type.name === 'li' && isList(after) ? after : null;
}

export function copyBlockAction(view: EditorView, node: Node, _blockType: string, pos: number) {
  return () => {
    const { tr, doc } = view.state;
    const end = pos + node.nodeSize + (nestedListAfter(view, node, pos)?.nodeSize ?? 0);
    const selectable = node.type.spec.selectable !== false;
    // The handle has selected the block before: it isn't where the writer was.
    const $end = doc.resolve(pos + node.nodeSize);
    lendSelection(view, Selection.findFrom($end, -1, true) ?? Selection.near($end));
    tr.setSelection(
      selectable ? NodeSelection.create(doc, pos) : TextSelection.between(doc.resolve(pos), doc.resolve(end)),
    );
    view.dispatch(tr);
    // The menu had the focus, and is gone.
    view.focus();
    copyByPlatform();
  };
}

export function deleteBlockAction(view: EditorView, node: Node, _blockType: string, pos: number) {
  return () => {
    const { tr, doc } = view.state;
    const group = markerKind(node) ? markerGroupAround(doc.resolve(pos + 1)) : null;
    const nested = nestedListAfter(view, node, pos);
    if (group) tr.delete(group.from, group.to);
    // The only item of a list takes the list with it.
    else tr.deleteRange(pos, pos + node.nodeSize + (nested?.nodeSize ?? 0));
    view.dispatch(asUndoStep(stayInCell(tr, view.state)));
    view.focus();
  };
}

/** The caret goes back to its place in the text: left selected, all of it would be gone with the next key. */
function selectAsBefore(view: EditorView, before: Selection, whole: Selection): void {
  const { tr, doc, selection } = view.state;
  const wasInside = before instanceof TextSelection && before.from >= whole.from && before.to <= whole.to;
  const moved = (pos: number) =>
    doc.resolve(wasInside ? Math.min(selection.from + pos - whole.from, selection.to) : selection.to);
  view.dispatch(tr.setSelection(TextSelection.between(moved(before.anchor), moved(before.head))));
}

/** Whether more is selected than a block that the selection reaches into. */
function goesOnSelected(selection: Selection, pos: number, { nodeSize }: Node): boolean {
  const { from, to } = selection;
  const end = pos + nodeSize;
  return !(selection instanceof NodeSelection) && from < end && to > pos && (from < pos || to > end);
}

/** What a block's menu does: copy, delete, comment on it, and turn it into another kind. */
export function blockActions(view: EditorView, node: Node, blockType: string, pos: number) {
  return {
    copy: copyBlockAction(view, node, blockType, pos),
    del: deleteBlockAction(view, node, blockType, pos),
    comment() {
      const { tr, doc } = view.state;
      const [$start, $end] = [doc.resolve(pos), doc.resolve(pos + node.nodeSize)];
      const isWhole = node.isLeaf || node.type.spec.tableRole === 'table';
      view.dispatch(
        tr.setSelection(isWhole ? NodeSelection.create(doc, pos) : TextSelection.between($start, $end)),
      );
      getEditorInstance()?.execCommand('triggerThreadEditor', {});
      // The comment knows what it is about; what is written in the note next isn't meant to replace it.
      view.dispatch(leaveBlock(view.state.tr).setMeta(pluginKeys.comment, { ignoreSelectionChange: true }));
    },
    convert(target: string) {
      const list = listCommands[target];
      const selected = view.state.selection;
      // The toolbar names the first of several selected lines, and the first block of a whole note: all of them become
      // the list. An item's own menu selects those below it, too, and is only about the item.
      const isAll = selected instanceof AllSelection && !hasRole(node, 'line', 'box', 'code');
      if (list && (isAll || (hasRole(node, 'line') && goesOnSelected(selected, pos, node)))) {
        if (getEditorInstance()?.execCommand(list)) return true;
      }
      // The list commands leave a quote or code as it is.
      if (list && hasRole(node, 'box', 'code') && goesOnSelected(selected, pos, node)) {
        inOneUndoStep(view, () => {
          converting().convertBlock(view, node, blockType, pos, target);
          const editor = getEditorInstance();
          if (editor?.queryCommandValue(list) !== target) editor?.execCommand(list);
        });
        return true;
      }
      // The list commands make lists of paragraphs, and other lists of lists.
      if (!list || !(blockType === 'p' || hasRole(node, 'item', 'list')))
        return converting().convertBlock(view, node, blockType, pos, target);
      const { tr, doc, selection } = view.state;
      const whole = TextSelection.between(doc.resolve(pos + 1), doc.resolve(pos + node.nodeSize - 1));
      // For a line or an item a caret will do: who undoes this writes on there, and not over the text.
      const isWhole = hasRole(node, 'list');
      const isInside = selection.from > pos && selection.to < pos + node.nodeSize;
      if (isInside && !isWhole) return getEditorInstance()?.execCommand(list);
      view.dispatch(tr.setSelection(isWhole ? whole : TextSelection.create(doc, whole.to)));
      const done = getEditorInstance()?.execCommand(list);
      selectAsBefore(view, selection, whole);
      return done;
    },
  };
}
